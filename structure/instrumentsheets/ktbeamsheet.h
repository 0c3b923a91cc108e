#pragma once

#include "editor/sheets/rowrules.h"
#include "ui/sheets/propertysheet.h"

class ktBeamYParameters;

/// Writes into the parameters that it is given.
class ktBeamYParametersPropEditor : public ktPropertyEditor {
public:
    ktBeamYParametersPropEditor(wxWindow* parent, const wxPoint& position, ktBeamYParameters& beam);

private:
    Row* AddParameter(const char* name, const char* help, ktParameter<double>& parameter, const char* units);
    void AddProfileRows();
    void AddGeometryRows();
    void AddPolarisationRows();

    ktBeamYParameters& beam_;
    int polarisationKind_;
    ktRowRules rules_{*this};
};

/// For a row that is bound to a ktBeamYParameters.
class ktBeamYParametersPopUpEditor : public PopEditor {
public:
    explicit ktBeamYParametersPopUpEditor(wxWindow* parent) : PopEditor(parent, "") {}

    bool Execute(bool readOnly) override;
    wxString GetValueString() override;
};
