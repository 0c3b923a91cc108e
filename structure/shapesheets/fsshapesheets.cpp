/*
 * Builds the property sheets of the shapes. The constructors add the rows for size and geometry,
 * from the base sheet to the most derived one, and Execute then adds the rows for layer and
 * grading before it runs the sheet. The rules that lock and unlock rows are made in that last
 * step, so the size rows have to be in sizeRows_ by then. ApplyRows carries the choices back into
 * the shape.
 */
#include "structure/shapesheets/fsshapesheets.h"

#include "editor/document/ktdevice.h"
#include "editor/sheets/projectfiles.h"
#include "structure/shapes/fsboxes.h"
#include "structure/shapes/fsellipses.h"

namespace {

constexpr int kValueColumnWidth = 200;

// The two lists go together by position, so a grading has to be added at the same place in both.
// The enumerators must also be consecutive in this order, because isGradedBy compares a row's
// choice with the distance from kNoGrading: the last entry is choice 8.
constexpr const char* kGradingNames =
    "None;LinearXPos;LinearXNeg;LinearYPos;LinearYNeg;LinearZPos;LinearZNeg;Generic;GradingFile";
constexpr int kGradings[] = {FsShape::kNoGrading,  FsShape::kLinearXPos,     FsShape::kLinearXNeg,
                             FsShape::kLinearYPos, FsShape::kLinearYNeg,     FsShape::kLinearZPos,
                             FsShape::kLinearZNeg, FsShape::kGenericGrading, FsShape::kGradingFile};

}  // namespace

// What all shapes have

FsShapePropEditor::FsShapePropEditor(wxWindow* parent, const wxPoint& position, FsShape& shape)
    : ktAppPlacedObjectPropEditor(parent, position, shape), shape_(shape), oldGradingFile_(shape.gradingFilePath) {}

bool FsShapePropEditor::Execute(bool readOnly) {
    // The file row stores its path relative to the working folder.
    const WorkingFolderScope inProjectFolder(sPathOnly(shape_.GetProjectFileName()));
    // AddLayerRows runs first because the grading rules need its "Negative" row. Adding these rows
    // here and not in the constructor puts them below those of the derived sheets.
    AddGradingRows(AddLayerRows());
    SetValueColumnWidth(FromDIP(kValueColumnWidth));
    return ktAppPlacedObjectPropEditor::Execute(readOnly);
}

void FsShapePropEditor::ApplyRows() {
    // The base class has to go first: it brings the rows' values into layerChoice_ and the shape,
    // which the steps below read.
    ktAppPlacedObjectPropEditor::ApplyRows();
    // layerChoice_ is a position in offeredLayers_, not a layer number. The list is empty when no
    // layer accepts the shape; there is no layer row then, and the shape stays in its layer.
    if (!offeredLayers_.empty()) shape_.SetObjectLayerIndex(offeredLayers_.at(layerChoice_));
    // The way out for who has chosen a file that cannot be loaded.
    if (shape_.grading != FsShape::kGradingFile) shape_.gradingFilePath = oldGradingFile_;
}

/// Answers the row "Negative".
FsShapePropEditor::Row* FsShapePropEditor::AddLayerRows() {
    const ktDevice& document = *shape_.GetDevice();
    std::vector<KTString> names;
    // Goes from the last layer to the first and leaves out those that do not accept the shape,
    // keeping names and offeredLayers_ in step. If layers 5, 3 and 1 are accepted and the shape is
    // in 3, layerChoice_ becomes 1, which ApplyRows turns back into layer 3.
    for (int i = document.GetObjectLayerList()->GetNumLayers(); i >= 1; --i) {
        if (!document.AcceptsObjectLayer(shape_, i)) continue;
        if (i == shape_.GetObjectLayerIndex()) layerChoice_ = static_cast<int>(names.size());
        offeredLayers_.push_back(i);
        names.push_back(document.GetObjectLayer(i)->GetDescription());
    }
    AddSubheader("Layer");
    if (!names.empty()) AddProp("ObjectLayer", "object layer", layerChoice_, names, nullptr);
    return AddProp("Negative", "true to subtract from other shapes in the same object layer", shape_.negative);
}

void FsShapePropEditor::AddGradingRows(const Row* negative) {
    AddSubheader("Grading");
    Row* grading = AddProp("Grading", "grading (applies only if the shape is positive and in a graded mask layer)",
                           shape_.grading, kGradingNames, kGradings);
    Row* function = AddProp("GradingGenericFunction",
                            "0.0 for the ungraded material through 1.0 for the graded material as a function of x, y "
                            "and z (applies only if the shape is positive and in a graded mask layer and Grading is "
                            "Generic)",
                            shape_.gradingGenericFunction, "");
    Row* file = AddFileProp("GradingFile",
                            "file should contain numbers between 0 and 1 only, Mask2DRIX and Mask2DGradedRix define "
                            "the range (applies only if the shape is positive and in a graded mask layer)",
                            shape_.gradingFilePath, "Grading profiles 2D and 3D (*.prof2d;*.prof3d)|*.prof2d;*.prof3d",
                            ".prof2d;.prof3d", ktGetProjectFileFlags(shape_));
    Row* resize = AddProp("ResizeToGradingFile", "true to resize the shape to fit dimentions from the grading file",
                          shape_.resizeToGradingFile);

    // The lambdas copy the row pointers, because the rules are evaluated after this method has
    // returned. A ticked "Negative" makes each of these conditions false, whatever grading is
    // chosen.
    const auto isGradedBy = [=](FsShape::Grading kind) {
        return !ktIsTicked(negative) && ktGetChoice(grading) == kind - FsShape::kNoGrading;
    };
    rules_.EditableWhen({grading}, [=] { return !ktIsTicked(negative); });
    rules_.EditableWhen({function}, [=] { return isGradedBy(FsShape::kGenericGrading); });
    rules_.EditableWhen({file}, [=] { return isGradedBy(FsShape::kGradingFile); });
    // Resizing is offered only for a shape that has size rows and is graded by a file.
    rules_.EditableWhen({resize}, [=, this] { return !sizeRows_.empty() && isGradedBy(FsShape::kGradingFile); });
    // While the shape follows its grading file, the sizes come from the profile, as in
    // LoadGradingProfile, so typing them is blocked. Without the tick, or with another grading,
    // they can be edited.
    rules_.EditableWhen(sizeRows_, [=] { return !(isGradedBy(FsShape::kGradingFile) && ktIsTicked(resize)); });
}

// Sets the list of size rows anew, so it has to be called before AddHeightRow, which appends to
// it.
void FsShapePropEditor::AddSizeRows(FsSizedShape& shape) {
    AddSubheader("Size");
    sizeRows_ = {
        AddParameter("SizeZ", OfThis("size") + " in the object-coordinates z-direction", shape.sizeZ, ktMicronsString),
        AddParameter("SizeX", OfThis("size") + " in the object-coordinates x-direction", shape.sizeX, ktMicronsString)};
}

// The height joins sizeRows_ and is therefore locked together with the other two sizes. The name
// is passed in because not every sheet uses the shape's type name in the description.
void FsShapePropEditor::AddHeightRow(FsSizedShape& shape, const char* bodyName) {
    sizeRows_.push_back(
        AddParameter("SizeY", ktFormat("size of the %s in the y-direction", bodyName), shape.sizeY, ktMicronsString));
}

// Boxes

FsRectanglePropEditor::FsRectanglePropEditor(wxWindow* parent, const wxPoint& position, FsRectangle& shape)
    : FsShapePropEditor(parent, position, shape) {
    AddSizeRows(shape);
}

FsCuboidPropEditor::FsCuboidPropEditor(wxWindow* parent, const wxPoint& position, FsCuboid& shape)
    : FsRectanglePropEditor(parent, position, shape) {
    // The constructor of the rectangle sheet has already added SizeZ and SizeX, so the height
    // becomes the third size row. The other bodies based on that sheet rely on the same order.
    AddHeightRow(shape, shape.GetTypeName());
}

FsCylinderPropEditor::FsCylinderPropEditor(wxWindow* parent, const wxPoint& position, FsCylinder& shape)
    : FsRectanglePropEditor(parent, position, shape) {
    AddHeightRow(shape, shape.GetTypeName());
}

FsRightPrismPropEditor::FsRightPrismPropEditor(wxWindow* parent, const wxPoint& position, FsRightPrism& shape)
    : FsRectanglePropEditor(parent, position, shape) {
    AddHeightRow(shape, shape.GetTypeName());
    AddSubheader("Geometry");
    AddProp("Upward",
            "prism upward (i.e. apex of the right-angled triangle is in the positive y-direction) or downward (i.e. "
            "apex of the right-angled triangle is in the negative y-direction)",
            shape.upward);
}

FsPyramidPropEditor::FsPyramidPropEditor(wxWindow* parent, const wxPoint& position, FsPyramid& shape)
    : FsRectanglePropEditor(parent, position, shape) {
    AddHeightRow(shape, shape.GetTypeName());
    AddSubheader("Geometry");
    AddProp("Upward",
            "pyramid upward (i.e. apex is in the positive y-direction) or downward (i.e. apex is in the negative "
            "y-direction)",
            shape.upward);
}

// Does not build on the rectangle sheet, so it adds the two size rows itself.
FsRightTrianglePropEditor::FsRightTrianglePropEditor(wxWindow* parent, const wxPoint& position, FsRightTriangle& shape)
    : FsShapePropEditor(parent, position, shape) {
    AddSizeRows(shape);
}

// Ellipses

FsEllipsePropEditor::FsEllipsePropEditor(wxWindow* parent, const wxPoint& position, FsEllipse& shape)
    : FsShapePropEditor(parent, position, shape) {
    AddSizeRows(shape);
}

// The fixed name also serves the truncated sheets below, which inherit this row: their SizeY is
// described as that of the ellipsoid and not by their own type names.
FsEllipsoidPropEditor::FsEllipsoidPropEditor(wxWindow* parent, const wxPoint& position, FsEllipsoid& shape)
    : FsEllipsePropEditor(parent, position, shape) {
    AddHeightRow(shape, "ellipsoid");
}

FsTruncatedEllipsoidZXPropEditor::FsTruncatedEllipsoidZXPropEditor(wxWindow* parent, const wxPoint& position,
                                                                   FsTruncatedEllipsoidZX& shape)
    : FsEllipsoidPropEditor(parent, position, shape) {
    AddSubheader("Geometry");
    // The truncation is not one of the sizeRows_, so it stays editable while the sizes are taken
    // from a grading file.
    AddParameter("TruncationZ", "position in the object-coordinates z-direction at which the ellipsoid is truncated",
                 shape.truncationZ, ktMicronsString);
}

FsTruncatedEllipsoidYPropEditor::FsTruncatedEllipsoidYPropEditor(wxWindow* parent, const wxPoint& position,
                                                                 FsTruncatedEllipsoidY& shape)
    : FsEllipsoidPropEditor(parent, position, shape) {
    AddSubheader("Geometry");
    AddProp("Upward",
            "truncated ellipsoid lens upward (i.e. in the positive y-direction) or downward (i.e. in the negative "
            "y-direction)",
            shape.upward);
    // As with TruncationZ, this row is outside the rule that locks the sizes.
    AddParameter("TruncationY", "position in the object-coordinates y-direction at which the ellipsoid is truncated",
                 shape.truncationY, ktMicronsString);
}
