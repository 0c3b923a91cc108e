/*
 * Puts together the sheets of physical, 3D object and mask layers on top of the shared spec sheet.
 * The base constructor adds the name row; the derived constructors add their own rows, then the
 * appearance rows, and end by setting the row states once. After that an accepted edit reaches
 * OnRowChanged, which locks the rows that the grading or the operation makes irrelevant. Many rows
 * are tied directly to fields of the layer, while name, colour and shading wait in members until
 * ApplyRows hands them to the setters.
 */
#include "editor/layersheets/layersheets.h"

#include <wx/pen.h>

#include "editor/layers/ktmasklayer.h"
#include "editor/layersheets/boundcells.h"
#include "editor/layersheets/materialpopups.h"
#include "editor/layersheets/profilesheet.h"
#include "editor/sheets/rowrules.h"

namespace {

// For "Mask Layer", 2 gives "Mask Layer Properties for 2D Calculations"; a number other than 2 or
// 3 gives just "Mask Layer Properties", as the sheet then covers both.
wxString GetTitleFor(const wxString& subject, int dimensions) {
    if (dimensions != 2 && dimensions != 3) return subject + " Properties";
    return subject + wxString::Format(" Properties for %dD Calculations", dimensions);
}

}  // namespace

// ktLayerPropEditor

ktLayerPropEditor::ktLayerPropEditor(wxWindow* parent, const wxString& title, const wxPoint& position, ktLayer& layer,
                                     ktMaterialSpec* material, ktMaterialSpec* gradedMaterial, ktMaskLayer* mask)
    : ktMaterialYTopBottomSpecPropEditor(parent, title, position, layer.GetTypeName(), *layer.GetDevice(), material,
                                         gradedMaterial, nullptr, nullptr, mask ? &mask->top : nullptr,
                                         mask ? &mask->bottom : nullptr, mask ? &mask->etchStop : nullptr,
                                         mask && mask->operation != ktMaskLayer::kGrow),
      layer_(layer),
      name_(layer.GetName()),
      colour_(layer.GetPen().GetColour()),
      shading_(static_cast<ktShading>(layer.GetShading())) {
    // The row edits name_ and not the layer, so that ApplyRows can still turn down an empty name.
    AddProp("Name", ktFormat("name of the %s", layer.GetTypeName()), name_, "");
}

void ktLayerPropEditor::AddMaterials(const char* prefix, const char* gradedPrefix, const KTString& description,
                                     const char* whenFull) {
    // Index 0 is the plain material and 1 the graded one, as the constructors pass them;
    // FollowGrading relies on this. Only the graded one has whenFull in its help, for example "in
    // the physical layer where grading is full".
    AddSubheader("Material");
    AddMaterialSpecRows(0, prefix, description);
    AddSubheader("Graded Material");
    AddMaterialSpecRows(1, gradedPrefix, description + whenFull);
}

wxPropEditorRow* ktLayerPropEditor::AddGradingRow(const char* name, const char* help, int& grading) {
    // The values stand in the order of the labels. FollowGrading compares the choice of the row
    // directly with these constants, so position and value have to agree.
    constexpr int kGradings[] = {kNotGraded, kGradedByWeight, kGradedAbsolutely};
    return AddProp(name, help, grading, "Off;Weighted;Absolute", kGradings);
}

// Off locks the graded material altogether. Weighted opens both materials. Absolute keeps the kind
// of material and the database entry open to choice, but locks the numbers of both.
void ktLayerPropEditor::FollowGrading(const Row* grading) {
    SetMaterialSpecLocked(1, ktGetChoice(grading) == kNotGraded);
    SetGradedAbsolutely(ktGetChoice(grading) == kGradedAbsolutely);
}

void ktLayerPropEditor::AddAppearanceRows(const wxColour& defaultColour) {
    const ktColourData colours(*wxWHITE, defaultColour);
    AddSubheader("Appearance");
    AddColourProp("Colour", ktFormat("colour used to represent the %s", layer_.GetTypeName()), colour_, &colours);
    AddShadingProp("Shading", ktFormat("shading used to represent the %s", layer_.GetTypeName()), shading_);
}

void ktLayerPropEditor::ApplyRows() {
    // The base writes the materials and boundaries; only the values held in this class are left to
    // do.
    ktMaterialYTopBottomSpecPropEditor::ApplyRows();
    // Without a name it could not be told from others, and would get one when the project is opened.
    if (!name_.Empty()) layer_.SetName(name_);
    // Red, green and blue are handed over, an alpha value is not.
    layer_.SetColour({colour_.Red(), colour_.Green(), colour_.Blue()});
    layer_.SetShading(shading_);
}

// ktPhysicalLayerPropEditor

ktPhysicalLayerPropEditor::ktPhysicalLayerPropEditor(wxWindow* parent, const wxPoint& position, ktPhysicalLayer& layer,
                                                     const wxColour& colour)
    : ktLayerPropEditor(parent, "Physical Layer Properties", position, layer, &layer.material, &layer.gradedMaterial) {
    // Thickness and the graded flag are bound to the layer itself, so this class needs no
    // ApplyRows of its own.
    AddProp("Thickness", "thickness of the physical layer", layer.thickness, ktMicronsString, layer.GetNameSpace());
    graded_ = AddProp("Graded", "true if the material in the physical layer is graded or false if it is uniform",
                      layer.graded);
    AddMaterials("", "Graded", "in the physical layer", " where grading is full");
    AddAppearanceRows(colour);
    // A virtual call in a constructor runs the override of this class. It needs graded_ and the
    // material rows, so it comes last.
    OnRowChanged(graded_);
}

void ktPhysicalLayerPropEditor::OnRowChanged(Row*) {
    SetMaterialSpecLocked(1, !ktIsTicked(graded_));
}

// ktObject3DLayerPropEditor

ktObject3DLayerPropEditor::ktObject3DLayerPropEditor(wxWindow* parent, const wxPoint& position, ktObject3DLayer& layer,
                                                     const wxColour& colour, int dimensions)
    : ktLayerPropEditor(parent, GetTitleFor("3D Object Layer", dimensions), position, layer, &layer.material,
                        &layer.gradedMaterial) {
    grading_ = AddGradingRow("Grading",
                             "1 if the material for 3D objects in this layer is graded with weights, 2 if it is with "
                             "absolute values or 0 if it is uniform",
                             layer.graded);
    AddMaterials("", "Graded", "for 3D objects in this layer", " where grading is full");
    AddAppearanceRows(colour);
    // Must follow AddMaterials: before that there are no material rows, and the locks would have
    // no effect.
    FollowGrading(grading_);
}

// ktMaskLayerPropEditor

ktMaskLayerPropEditor::ktMaskLayerPropEditor(wxWindow* parent, const wxPoint& position, ktMaskLayer& layer,
                                             const wxColour& colour, int dimensions)
    : ktLayerPropEditor(parent, GetTitleFor("Mask Layer", dimensions), position, layer, &layer.material2D,
                        &layer.gradedMaterial2D, &layer) {
    // 2 leaves out the 3D rows and 3 the 2D rows. Any other number gets both groups, and then the
    // 2D materials are edited in pop-ups to keep the sheet short of full material rows.
    if (dimensions != 2) Add3DRows(layer);
    if (dimensions != 3) Add2DRows(layer, dimensions == 2);
    AddAppearanceRows(colour);
    // No row has been edited yet; the argument is ignored and the states of both groups are worked
    // out from the layer's initial values.
    OnRowChanged(nullptr);
}

void ktMaskLayerPropEditor::Add3DRows(ktMaskLayer& layer) {
    constexpr int kOperations[] = {ktMaskLayer::kGrow, ktMaskLayer::kEtch, ktMaskLayer::kEtchAndFill};
    const KTString toFill = "with which to fill for etch & fill operations in 3D calculations";

    AddSubheader("Operation");
    operation_ = AddProp("Operation", "grow, etch or etch & fill in 3D calculations", layer.operation,
                         "Grow;Etch;Etch & Fill", kOperations);
    inverse_ = AddProp("Inverse",
                       "false to perform operation over unmasked regions or true to perform operation over masked "
                       "regions of the device in 3D calculations",
                       layer.inverse);
    fillGrading_ = AddGradingRow("FillGrading",
                                 "true if the material " + toFill +
                                     " is graded or false if it is uniform (ignored if Operation is not Etch & Fill or "
                                     "Inverse is false)",
                                 layer.fillGraded);
    fill_ = AddMaterialPopUp("Fill", toFill, " (ignored if Operation is not Etch & Fill)", layer.fill);
    gradedFill_ = AddMaterialPopUp(
        "FillGraded", toFill + " where grading is full",
        " (ignored if Operation is not Etch & Fill or Inverse is false or FillGraded is False)", layer.gradedFill);
    AddTopBoundaryRows();
    AddBottomBoundaryRows();
    AddProp("Profile", "profile of etch or grow in 3D calculations", &layer,
            std::make_unique<ktMaskLayerProfilePopUpEditor>(this));
}

void ktMaskLayerPropEditor::Add2DRows(ktMaskLayer& layer, bool inFull) {
    const KTString toUse = "to be used in 2D calculations where a shape in this mask layer is topmost";
    const char* whenFull = " and grading is full";

    AddSubheader("2D Calculations");
    AddProp("Perform2D", "perform the operation in 2D calculations", layer.perform2D);
    grading2D_ = AddGradingRow(
        "Mask2DGrading", "true if the material " + toUse + " is graded or false if it is uniform", layer.mask2DGraded);
    // material2D and gradedMaterial2D are the specs 0 and 1 of the base, so full rows can be added
    // for them. With pop-ups instead, the base has no material rows, and its ApplyRows leaves
    // alone what the pop-ups wrote.
    if (inFull) return AddMaterials("Mask2D", "Mask2DGrading", toUse, whenFull);
    AddMaterialPopUp("Mask2D", toUse, "", layer.material2D);
    gradedMaterial2D_ = AddMaterialPopUp("Mask2DGraded", toUse + whenFull, " (ignored if Mask2DGraded is False)",
                                         layer.gradedMaterial2D);
}

wxPropEditorRow* ktMaskLayerPropEditor::AddMaterialPopUp(const KTString& prefix, const KTString& description,
                                                         const char* remark, ktMaterialSpec& spec) {
    // The variable of the row is the spec itself. The remark on when the row is ignored goes only
    // into the help of this row; the pop-up gets the description without it.
    return AddProp(prefix + "Material", "material " + description + remark, &spec,
                   std::make_unique<ktMaterialSpecPopUp>(this, prefix, description));
}

void ktMaskLayerPropEditor::OnRowChanged(Row*) {
    // Each of these two rows stands for its whole group: it is null when the sheet was built
    // without that group.
    if (operation_) UpdateOperationRows();
    if (grading2D_) UpdateMask2DGradedRows();
}

void ktMaskLayerPropEditor::UpdateOperationRows() {
    // Choices count from 0 and operations from 1: "Etch & Fill" is choice 2 and becomes 3. The
    // constants therefore have to be consecutive and in the order of the labels.
    const int operation = ktGetChoice(operation_) + 1;
    const bool fills = operation == ktMaskLayer::kEtchAndFill;
    const bool canBeGraded = fills && ktIsTicked(inverse_);
    // A grading left in the row does not count while it cannot apply. With Etch & Fill, Inverse
    // unticked and FillGrading still on Weighted, this gives kNotGraded: fill_ stays open and
    // gradedFill_ is closed.
    const int grading = canBeGraded ? ktGetChoice(fillGrading_) : kNotGraded;
    ktEnableRow(*this, fillGrading_, canBeGraded);
    ktEnableRow(*this, fill_, fills && grading != kGradedAbsolutely);
    ktEnableRow(*this, gradedFill_, grading == kGradedByWeight);
    // Growing has a bottom boundary, both kinds of etching have an etch stop. On the first call,
    // from the constructor, the mode already agrees with the operation and nothing is switched.
    SwitchBottomMode(operation != ktMaskLayer::kGrow);
}

void ktMaskLayerPropEditor::UpdateMask2DGradedRows() {
    ktEnableRow(*this, gradedMaterial2D_, ktGetChoice(grading2D_) != kNotGraded);
    // Acts on full material rows, which only the sheet for 2D alone has; in the sheet for both it
    // finds none and the pop-up row above is what follows the grading.
    FollowGrading(grading2D_);
}
