/*
 * Edits a fraction of a power in a small dialog, as a plain number or expression or in decibels.
 * SetData writes the text for the current form, and ReadEntry turns it back into a fraction, both
 * for the check and for GetData. Execute stores the fraction and the form only after OK, and
 * GetValueString then writes the row's text in that form.
 */
#include "circuit/popups/linordbeditor.h"

#include <wx/textctrl.h>

#include <cmath>

#include "common/errors/kterror.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/ddialog.h"
#include "ui/dialogs/entries.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

namespace {

using Form = VqLinOrDBEditor::Form;
using enum Form;
using Fraction = ktParameter<double>;

constexpr char kMinusInfinity[] = "-oo";

// Ten times the decimal logarithm, so 0.5 gives -3.0103 with %g. Zero has no logarithm and is
// written as -oo, which ReadDecibels takes back as 0.
wxString DecibelText(double fraction, const char* format) {
    return fraction > 0 ? wxString::Format(format, 10 * std::log10(fraction)) : wxString(kMinusInfinity);
}

wxString EntryFor(const Fraction& fraction, Form form) {
    return form == kLinear ? ToWx(fraction.GetExpression()) : DecibelText(fraction, "%g");
}

std::nullopt_t Refuse(const KTString& reason) {
    error.set("%s", reason.Chars());
    return std::nullopt;
}

// These two answer nothing, with the reason in `error`, for what is no share of a power.

std::optional<Fraction> ReadLinear(const wxString& entry, ktNameSpace* nameSpace) {
    Fraction fraction;
    fraction.SetValueOrExpression(nameSpace, FromWx(entry));
    if (const KTString fault = fraction.GetFault(); !fault.Empty()) return Refuse(fault);
    // The test is negated so that a NaN, which fails both comparisons, is refused too.
    if (!(fraction >= 0 && fraction <= 1)) return Refuse("Value should be between 0 and 1!\n");
    return fraction;
}

std::optional<Fraction> ReadDecibels(const wxString& entry) {
    constexpr double kLeastLevel = -3000;  // a lower one would underflow
    if (entry == kMinusInfinity) return 0.0;
    const std::optional<double> level = ktReadNumberEntry(entry);
    if (!level) return Refuse("dB supports editing of values only, not expressions\n");
    if (!(*level <= 0)) return Refuse("Value should <0!\n");
    // An entry of -3 gives 10^-0.3, about 0.501; one below -3000 gives 0 outright.
    return *level < kLeastLevel ? 0 : std::pow(10.0, *level / 10);
}

/// A text that the user has left as it was shown changes no digit of the value.
class VqLinOrDBDlg : public DDialog {
public:
    VqLinOrDBDlg(wxWindow* parent, const Fraction& fraction, ktNameSpace* nameSpace, Form form)
        : DDialog(parent, "IDD_LIN_OR_DB_EDITOR"),
          initial_(fraction),
          fraction_(fraction),
          field_(static_cast<wxTextCtrl*>(FindChild("IDC_VAL"))),
          form_(form) {
        SetNameSpace(nameSpace);
        CheckRadioButton(kFormBox, form);
        DConnect([this](auto...) { OnFormChosen(); }, kFormBox);
    }

    const Fraction& GetFraction() const { return fraction_; }
    Form GetForm() const { return form_; }

    void SetData() override {
        field_->ChangeValue(EntryFor(fraction_, form_));
        field_->SetFocus();
        field_->SelectAll();
        FindChild("IDC_TEXT")->Show(form_ == kDecibel);
    }

    void GetData() override { fraction_ = ReadEntry().value_or(fraction_); }

    bool CheckEntries() override {
        return ReadEntry() || RefuseEntry(*field_, ToWx(error.chars(true)).Strip(wxString::both));
    }

private:
    static constexpr char kFormBox[] = "IDC_VALTYPE";

    /// Nothing, with the reason in `error`, for what is no share of a power.
    std::optional<Fraction> ReadEntry() const {
        const wxString entry = field_->GetValue().Strip(wxString::both);
        // Six digits do not bring a value back: 0.3 is shown as -5.22879, which would be read as
        // about 0.2999998. An entry equal to the text of the current or the initial fraction
        // therefore yields that fraction itself, along with its expression.
        for (const Fraction& shown : {std::cref(fraction_), std::cref(initial_)})
            if (entry == EntryFor(shown, form_)) return shown;
        return form_ == kLinear ? ReadLinear(entry, GetNameSpace()) : ReadDecibels(entry);
    }

    /// An entry that is refused stays as it is, in its form.
    void OnFormChosen() {
        // The button already shows the new choice while form_ still holds the old one, so the
        // entry is checked in the form it was typed in.
        if (!CheckEntries()) {
            CheckRadioButton(kFormBox, form_);
            return;
        }
        // Must run before form_ changes, or -3 dB would be read as the linear value -3.
        GetData();
        form_ = Form{GetRadioButtonSel(kFormBox)};
        SetData();
    }

    // Refers to the edited variable itself, which Execute assigns only after the dialog has ended.
    const Fraction& initial_;
    Fraction fraction_;
    wxTextCtrl* field_;
    Form form_;
};

}  // namespace

VqLinOrDBEditor::VqLinOrDBEditor(wxWindow* sheet, ktNameSpace* nameSpace, const char* title)
    : VqPopEditor(sheet, title), nameSpace_(nameSpace) {}

bool VqLinOrDBEditor::Execute(bool) {
    VqLinOrDBDlg dialog(getParent(), GetEdited(), nameSpace_, form_);
    dialog.SetTitle(getTitle());
    ktPlaceDialog(dialog, GetEditorPosn());
    if (dialog.DoExecute() != kDialogOk) return false;
    GetEdited() = dialog.GetFraction();
    form_ = dialog.GetForm();
    return true;
}

wxString VqLinOrDBEditor::GetValueString() {
    const Fraction& fraction = GetEdited();
    // An expression is shown with its value and not in dB; a plain 0.5 appears as 0.5 or as -3.01
    // dB.
    if (!fraction.IsValue()) return ToWx(fraction.GetExpression() + " = " + fraction.GetValueString());
    return form_ == kLinear ? wxString::Format("%.3g", fraction.GetValue()) : DecibelText(fraction, "%.3g") + " dB";
}
