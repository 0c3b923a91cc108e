/*
 * Shows the collected diagnostic lines in a modal list dialog, which is built and run inside the
 * callback handed to Present.
 */
#include "ui/dialogs/diagnosticsdialog.h"

#include <wx/listbox.h>
#include <wx/utils.h>

#include "common/geometry/calcdiagnostics.h"
#include "ui/dialogs/ddialog.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr char kLayout[] = "IDD_CALCDIAGNOSTICS";

void ShowLines(wxWindow* parent, const std::vector<std::string>& lines) {
    DDialog dialog(parent, kLayout);
    // The constructor creates no window without a parent, so it is made here; if that fails, the
    // lines are not shown.
    if (!parent && !ktCreateFromLayout(dialog, nullptr, kLayout)) return;

    wxArrayString items;
    for (const std::string& line : lines) items.Add(ToWx(line));
    if (auto* list = dynamic_cast<wxListBox*>(dialog.FindChild("IDC_MSGBOX"))) list->Set(items);
    wxBell();
    dialog.DoExecute();
}

}  // namespace

void DisplayCalcDiagnostics(wxWindow* parent) {
    calcDiagnostics.Present([parent](const std::vector<std::string>& lines) { ShowLines(parent, lines); });
}
