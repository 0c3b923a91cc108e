#pragma once

// The sheet of a whole document never changes it:
//
//     ktDevicePropEditor sheet(frame, position, device);
//     ktRunSheet(sheet, device, [&] { return sheet.GetChangeScript(); })

#include <array>

#include "common/parameters/ktparameter.h"
#include "ui/sheets/propertysheet.h"

class ktDevice;

/// What the sheets of all kinds of documents have: the name of a sub-document, and the extents.
class ktDevicePropEditorBase : public ktPropertyEditor {
public:
    /// The statements that give the document what was entered; empty when nothing differs.
    KTString GetChangeScript() const;

protected:
    /// How the sheet calls the document's axes, such as 'z' and 'x', and the thing that has the extents.
    struct Wording {
        char horizontal;
        char vertical;
        const char* subject;
        const char* units;
    };

    ktDevicePropEditorBase(wxWindow* parent, const wxPoint& position, ktDevice& device, const Wording& wording);

    ktDevice& GetDevice() const { return device_; }
    virtual KTString GetFurtherStatements() const { return ""; }

private:
    /// Refuses extents that leave no size.
    void ApplyRows() override;
    bool IsAxisChanged(int axis) const;

    ktDevice& device_;
    KTString name_;
    std::array<ktParameter<double>, 4> extents_;  ///< zmin, zmax, xmin, xmax
};

/// The sheet of a structure: also its temperature and its materials.
class ktDevicePropEditor : public ktDevicePropEditorBase {
public:
    ktDevicePropEditor(wxWindow* parent, const wxPoint& position, ktDevice& device);

    bool Execute(bool readOnly = false) override;

protected:
    KTString GetFurtherStatements() const override;

private:
    double temperature_;
    KTString database_;
};
