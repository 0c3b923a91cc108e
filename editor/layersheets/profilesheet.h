#pragma once

// The walls of what a mask layer grows or etches.

#include "editor/sheets/rowrules.h"
#include "ui/sheets/propertysheet.h"

class ktMaskLayer;

class ktMaskLayerProfilePropEditor : public ktPropertyEditor {
public:
    ktMaskLayerProfilePropEditor(wxWindow* parent, const wxPoint& position, ktMaskLayer& layer);

private:
    ktRowRules rules_{*this};
};

/// For a row whose variable is a ktMaskLayer.
class ktMaskLayerProfilePopUpEditor : public PopEditor {
public:
    explicit ktMaskLayerProfilePopUpEditor(wxWindow* parent) : PopEditor(parent, "") {}

    bool Execute(bool readOnly) override;
    wxString GetValueString() override;

private:
    ktMaskLayer& GetLayer() const { return *static_cast<ktMaskLayer*>(getProp()); }
};
