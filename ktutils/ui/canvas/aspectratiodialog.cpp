/*
 * Asks for two numbers and turns them into one ratio. Validate and GetAspectRatio read the fields
 * through the same helper, so they agree on what counts as a number above 0. The ratio is computed
 * from the fields on each call and is not stored.
 */
#include "ui/canvas/aspectratiodialog.h"

#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <cmath>

#include "common/numbers/ktnumeric.h"
#include "ui/dialogs/buttonrow.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/entries.h"

namespace {

wxTextCtrl* NewField(wxWindow* parent, long style) {
    constexpr int kWidth = 80;
    return new wxTextCtrl(parent, wxID_ANY, "1", wxDefaultPosition, {kWidth, wxDefaultCoord}, style);
}

std::optional<double> PositiveNumberIn(const wxTextCtrl& field) {
    const std::optional<double> number = ktReadNumberEntry(field.GetValue());
    // An empty optional compares as less than 0, so the number is read only when there is one.
    return number > 0 && !DoubleIsZero(*number) ? number : std::nullopt;
}

}  // namespace

ktZoomToAspectRatioDialog::ktZoomToAspectRatioDialog(wxWindow* parent, const wxPoint& position)
    : wxDialog(parent, wxID_ANY, "Zoom to Aspect Ratio"),
      first_(NewField(this, wxTE_RIGHT)),
      second_(NewField(this, 0)) {
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(first_, wxSizerFlags(1).CentreVertical());
    row->Add(new wxStaticText(this, wxID_ANY, ":"), wxSizerFlags().CentreVertical().DoubleHorzBorder());
    row->Add(second_, wxSizerFlags(1).CentreVertical());
    row->SetMinSize(GetTextExtent(GetTitle()).x * 2, wxDefaultCoord);  // room for the title
    ktFinishDialog(*this, row, position, {{wxID_OK, "&OK"}, {wxID_CANCEL, "&Cancel"}});
    first_->SetFocus();
    first_->SelectAll();
}

bool ktZoomToAspectRatioDialog::Validate() {
    // Stops at the first wrong field, so the user sees one message at a time.
    for (wxTextCtrl* field : {first_, second_})
        if (!PositiveNumberIn(*field))
            return RefuseEntry(*field, "\"" + field->GetValue() + "\" is no number above 0.");
    return true;
}

double ktZoomToAspectRatioDialog::GetAspectRatio() const {
    const auto first = PositiveNumberIn(*first_);
    const auto second = PositiveNumberIn(*second_);
    // Two valid numbers can still divide to infinity or to almost nothing; isnormal turns both
    // into kInvalidRatio. 16 and 10 give 1.6.
    return first && second && std::isnormal(*first / *second) ? *first / *second : kInvalidRatio;
}
