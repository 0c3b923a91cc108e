/*
 * Lets the user edit a colour scheme point by point, with positions and colours kept in parallel
 * arrays whose first `count` entries are in use. The commands work on scheme_, and the caller's
 * scheme changes when the dialog closes with OK. The entry field belongs to the point current_:
 * GetData takes the field into the arrays and SetData fills the field and the list from them.
 * Commands that change the arrays or current_ therefore call GetData before the change and SetData
 * after it. OnPaint draws the colours beside the lines of the list.
 */
#include "ui/charts/maps/schemeeditor.h"

#include <wx/dcclient.h>
#include <wx/listbox.h>

#include <algorithm>

#include "common/text/ktstring.h"
#include "ui/charts/engine/vzcolouredit.h"
#include "ui/charts/maps/colourpatches.h"
#include "ui/dialogs/controls.h"
#include "ui/toolkit/wxtext.h"

EditMapScheme::EditMapScheme(wxWindow* parent, vzMapScheme& scheme)
    : DDialog(parent, "IDD_EDITMAPSCHEME"),
      edited_(scheme),
      scheme_(scheme),
      list_(DDTrapClass<wxListBox>(*FindChild("IDC_POINTLIST"))),
      colourColumn_(*FindChild("IDC_COLOURPATCH")) {
    // At least one point must exist, because current_ starts at 0 and SetData reads that entry.
    scheme_.count = std::clamp(scheme_.count, 1, vzMapScheme::kMaxPoints);
    DConnect(scheme_.name, "IDC_NAME");
    DConnect(scheme_.distortion, "IDC_DISTORTION", "%.6g");
    // The field is tied to position_ and not to an array element, since the element it stands for
    // changes with current_.
    DConnect(position_, "IDC_FVALUE", "%.6g");
    colourColumn_.Bind(wxEVT_PAINT, &EditMapScheme::OnPaint, this);
}

// Must run while current_ is still the point shown, or the entry would be stored under another
// one.
void EditMapScheme::GetData() {
    DDialog::GetData();
    scheme_.positions[current_] = position_;
}

void EditMapScheme::SetData() {
    position_ = scheme_.positions[current_];
    DDialog::SetData();
    // Lines are changed in place: this also runs while the list reports a click on one of them.
    const auto count = static_cast<unsigned>(scheme_.count);
    // Keeps selection events raised by these changes from coming back to OnCommand.
    const wxEventBlocker blocker(&list_, wxEVT_LISTBOX);
    while (list_.GetCount() > count) list_.Delete(count);
    while (list_.GetCount() < count) list_.Append("");
    for (int i = 0; i < scheme_.count; ++i)
        list_.SetString(
            i,
            ToWx(
                ktFormat("%d %-6.4f %06X", i + 1, scheme_.positions[i], scheme_.colours[i].Packed() & 0xFFFFFF).Str()));
    list_.SetSelection(current_);
    colourColumn_.Refresh();
}

void EditMapScheme::CleanupWindow() {
    DDialog::CleanupWindow();
    if (getCloseCode() == kDialogOk) edited_ = scheme_;
}

void EditMapScheme::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name == "IDC_POINTLIST") {
        // The list has already moved to the clicked line, so a failed check puts the selection
        // back on the point being edited.
        if (!CheckEntries()) return list_.SetSelection(current_);
        GetData();
        if (event.GetInt() != wxNOT_FOUND) current_ = event.GetInt();
        SetData();
    } else if (name == "IDC_INSERT") {
        // With current_ at 2, Insert makes the new point 2 and Append makes it 3. As current_
        // stays 2, Insert leaves the new point selected and Append the old one.
        CmAdd(current_);
    } else if (name == "IDC_APPEND") {
        CmAdd(current_ + 1);
    } else if (name == "IDC_DELETE") {
        CmDelete();
    } else if (name == "IDC_SETCOLOUR") {
        GetData();
        vzColourEdit(this, scheme_.colours[current_]);
        SetData();
    } else {
        DDialog::OnCommand(control, name, event);
    }
}

void EditMapScheme::CmAdd(int k) {
    if (scheme_.count == vzMapScheme::kMaxPoints || !CheckEntries()) return;
    GetData();
    // At either end both neighbours are the same point: k = 0 copies the first and k = count the
    // last. In between, positions 0.2 and 0.6 give 0.4.
    const int before = std::max(k - 1, 0), after = std::min(scheme_.count - 1, k);
    const auto insert = [&](auto& values, auto value) {
        // The entry that drops off the end is an unused one, because a full scheme was turned away
        // above.
        std::shift_right(values.begin() + k, values.end(), 1);
        values[k] = value;
    };
    insert(scheme_.positions, (scheme_.positions[before] + scheme_.positions[after]) / 2);
    insert(scheme_.colours, weightColour(scheme_.colours[before], scheme_.colours[after], 0.5));
    ++scheme_.count;
    SetData();
}

void EditMapScheme::CmDelete() {
    GetData();
    if (scheme_.count == 1) return;
    std::shift_left(scheme_.positions.begin() + current_, scheme_.positions.end(), 1);
    std::shift_left(scheme_.colours.begin() + current_, scheme_.colours.end(), 1);
    // The count goes down first, so deleting the last of three points gives min(2, 1) and selects
    // the new last one.
    current_ = std::min(current_, --scheme_.count - 1);
    SetData();
}

void EditMapScheme::OnPaint(wxPaintEvent&) {
    // The height of a line depends on the theme, and only the list's hit test tells it.
    const wxSize size = colourColumn_.GetClientSize();
    const auto lineAt = [&](int y) { return list_.HitTest(list_.GetClientSize().x / 2, y); };
    wxPaintDC dc(&colourColumn_);
    // `top` is the first pixel row of the present line, and a patch is painted once the hit test
    // changes or the column ends. A line in rows 0 to 15 is painted in rows 1 to 15, which leaves
    // a gap of one row between patches.
    for (int top = 0, y = 1; y <= size.y; ++y) {
        const int line = lineAt(top);
        if (y < size.y && lineAt(y) == line) continue;
        // Below the last line the hit test gives wxNOT_FOUND, which is negative, so nothing is
        // painted there.
        if (line >= 0 && line < scheme_.count)
            vzPaintPatch(dc, {0, top + 1, size.x, y - top - 1}, scheme_.colours[line]);
        top = y;
    }
}

void DoSchemeEditor(const char* /*controlName*/, DDialogB* dialog, void* schemeIndex) {
    // Brings in the entries of the calling dialog before the scheme number is read, so that a
    // number connected to it is up to date.
    dialog->GetData();
    EditMapScheme(dialog->getWindow(), vzGetMapScheme(*static_cast<int*>(schemeIndex))).DoExecute();
}
