#pragma once

// The sheets of what surrounds a structure. They never change the document:
//
//     if (sheet.Execute()) ... run sheet.GetChangeScript() unless it is empty

#include "editor/layers/ktmaterialspec.h"
#include "editor/layersheets/ktspecsheet.h"

class ktBackgroundPropEditor : public ktMaterialYTopBottomSpecPropEditor {
public:
    /// The statements that give the document what was entered; empty when nothing differs.
    KTString GetChangeScript();

protected:
    /// `dimensions` is 2 or 3.
    ktBackgroundPropEditor(wxWindow* parent, const wxPoint& position, ktDevice& device, int dimensions);

    bool growAll_;

private:
    ktDevice& root_;
    ktMaterialSpec& original_;
    ktMaterialSpec copy_;
};

class ktDeviceBackgroundPropEditor2D : public ktBackgroundPropEditor {
public:
    ktDeviceBackgroundPropEditor2D(wxWindow* parent, const wxPoint& position, ktDevice& device);
};

class ktDeviceBackgroundPropEditor3D : public ktBackgroundPropEditor {
public:
    ktDeviceBackgroundPropEditor3D(wxWindow* parent, const wxPoint& position, ktDevice& device);

private:
    void OnRowChanged(Row* row) override;

    Row* growAllRow_;
};
