/*
 * Keeps the check boxes of each axis exclusive and stores the ticked one as an alignment. One
 * handler serves both groups and finds the axis from the id of the box.
 */
#include "editor/frame/aligndialog.h"

#include <algorithm>

#include "ui/toolkit/placement.h"

namespace {

/// The ids of the check boxes, in the order of the alignments behind kKeep.
using Group = std::array<int, 3>;
constexpr Group kHorizontalBoxes{kCmdAlignLeft, kCmdAlignLeft + 1, kCmdAlignRight};
constexpr Group kVerticalBoxes{kCmdAlignTop, (kCmdAlignTop + kCmdAlignBottom) / 2, kCmdAlignBottom};

}  // namespace

ktAlignDialog::ktAlignDialog(wxWindow* parent, const wxPoint& position) : DDialog(parent, "IDD_ALIGNSELECTION") {
    Bind(wxEVT_CHECKBOX, &ktAlignDialog::OnCheckBox, this);
    FindChild(kCmdAlignLeft)->SetFocus();
    ktPlaceDialog(*this, position);
}

void ktAlignDialog::OnCheckBox(wxCommandEvent& event) {
    const bool isHorizontal = std::ranges::count(kHorizontalBoxes, event.GetId()) > 0;
    Alignment& alignment = isHorizontal ? horizontal_ : vertical_;
    // The code counts along with the boxes, so the second box gives 2. Clearing the ticked box
    // returns the axis to kKeep.
    for (int code = 1; const int box : isHorizontal ? kHorizontalBoxes : kVerticalBoxes) {
        if (box == event.GetId())
            alignment = event.IsChecked() ? static_cast<Alignment>(code) : Alignment::kKeep;
        else
            CheckDlgButton(box, false);
        ++code;
    }
}
