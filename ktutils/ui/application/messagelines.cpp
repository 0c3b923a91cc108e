#include "ui/application/messagelines.h"

#include <wx/listbox.h>

#include "common/text/utf8.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr unsigned kLinesKept = 400;

}  // namespace

void ktMessageLines::Print(wxListBox& list, std::string_view piece) {
    if (piece.empty()) return;
    while (list.GetCount() > kLinesKept) list.Delete(0);

    const bool endsLine = piece.ends_with('\n');
    if (endsLine) piece.remove_suffix(1);
    const wxString text = ToWx(ToUtf8(std::string(piece)));

    if (atLineStart_ || list.IsEmpty()) {
        list.SetSelection(list.Append(text));
    } else {
        const unsigned last = list.GetCount() - 1;
        list.SetString(last, list.GetString(last) + text);
    }
    atLineStart_ = endsLine;
}
