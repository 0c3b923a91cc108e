#pragma once

// The pop-up editors of rows whose variable is a ktMaterialSpec. The prefix stands before the names of their own rows,
// the description in their help.

#include "common/text/ktstring.h"
#include "ui/sheets/propertysheet.h"

class ktMaterialSpec;

class ktMaterialPopUpBase : public PopEditor {
public:
    ktMaterialPopUpBase(wxWindow* parent, KTString prefix, KTString description)
        : PopEditor(parent, ""), prefix_(std::move(prefix)), description_(std::move(description)) {}

protected:
    ktMaterialSpec& GetSpec() const { return *static_cast<ktMaterialSpec*>(getProp()); }

    const KTString prefix_;
    const KTString description_;
};

/// The whole material.
class ktMaterialSpecPopUp : public ktMaterialPopUpBase {
public:
    using ktMaterialPopUpBase::ktMaterialPopUpBase;

    bool Execute(bool readOnly) override;
    wxString GetValueString() override;
};

/// Its index tensor.
class ktMaterialSpecAnisotropicPopUp : public ktMaterialPopUpBase {
public:
    using ktMaterialPopUpBase::ktMaterialPopUpBase;

    bool Execute(bool readOnly) override;
    wxString GetValueString() override;
};

class ktMaterialSpecAnisotropicPropEditor : public ktPropertyEditor {
public:
    ktMaterialSpecAnisotropicPropEditor(wxWindow* parent, const wxPoint& position, const KTString& prefix,
                                        const KTString& description, ktMaterialSpec& spec);
};
