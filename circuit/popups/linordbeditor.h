#pragma once

#include "circuit/popups/vqpopeditor.h"
#include "common/parameters/ktparameter.h"

/// Edits a share of the power, from 0 to 1, as it is or in dB. The row shows it in the form that was used last.
class VqLinOrDBEditor : public VqPopEditor<ktParameter<double>> {
public:
    /// In the order of the dialog's choices.
    enum Form : int { kLinear, kDecibel };

    VqLinOrDBEditor(wxWindow* sheet, ktNameSpace* nameSpace, const char* title);

    bool Execute(bool readOnly) override;
    wxString GetValueString() override;

private:
    ktNameSpace* nameSpace_;
    Form form_ = kLinear;
};
