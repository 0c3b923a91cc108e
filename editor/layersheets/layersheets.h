#pragma once

// The sheets of layers. They write into the layer: hand them a copy. `colour` is the default that the colour dialog
// offers; `dimensions` 2 or 3 says which calculations the sheet is for, any other number both.

#include <wx/colour.h>

#include "editor/layersheets/ktspecsheet.h"

class ktLayer;
class ktMaskLayer;
class ktObject3DLayer;
class ktPhysicalLayer;

/// What all have: a name first, and a look last.
class ktLayerPropEditor : public ktMaterialYTopBottomSpecPropEditor {
protected:
    /// With a mask, its boundaries are the sheet's.
    ktLayerPropEditor(wxWindow* parent, const wxString& title, const wxPoint& position, ktLayer& layer,
                      ktMaterialSpec* material, ktMaterialSpec* gradedMaterial, ktMaskLayer* mask = nullptr);

    /// The rows of both materials, under their headings.
    void AddMaterials(const char* prefix, const char* gradedPrefix, const KTString& description, const char* whenFull);
    Row* AddGradingRow(const char* name, const char* help, int& grading);
    /// Locks what such a row says does not count.
    void FollowGrading(const Row* grading);
    void AddAppearanceRows(const wxColour& defaultColour);
    void ApplyRows() override;

private:
    ktLayer& layer_;
    KTString name_;
    wxColour colour_;
    ktShading shading_;
};

class ktPhysicalLayerPropEditor : public ktLayerPropEditor {
public:
    ktPhysicalLayerPropEditor(wxWindow* parent, const wxPoint& position, ktPhysicalLayer& layer,
                              const wxColour& colour);

private:
    void OnRowChanged(Row* row) override;

    Row* graded_;
};

class ktObject3DLayerPropEditor : public ktLayerPropEditor {
public:
    ktObject3DLayerPropEditor(wxWindow* parent, const wxPoint& position, ktObject3DLayer& layer, const wxColour& colour,
                              int dimensions);

private:
    void OnRowChanged(Row*) override { FollowGrading(grading_); }

    Row* grading_;
};

class ktMaskLayerPropEditor : public ktLayerPropEditor {
public:
    ktMaskLayerPropEditor(wxWindow* parent, const wxPoint& position, ktMaskLayer& layer, const wxColour& colour,
                          int dimensions);

private:
    void Add3DRows(ktMaskLayer& layer);
    void Add2DRows(ktMaskLayer& layer, bool inFull);
    Row* AddMaterialPopUp(const KTString& prefix, const KTString& description, const char* remark,
                          ktMaterialSpec& spec);
    void OnRowChanged(Row* row) override;
    void UpdateOperationRows();
    void UpdateMask2DGradedRows();

    /// Null where the sheet lacks them.
    Row* operation_ = nullptr;
    Row* inverse_ = nullptr;
    Row* fillGrading_ = nullptr;
    Row* fill_ = nullptr;
    Row* gradedFill_ = nullptr;
    Row* grading2D_ = nullptr;
    Row* gradedMaterial2D_ = nullptr;
};
