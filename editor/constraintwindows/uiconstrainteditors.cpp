/*
 * Turns mouse actions on the canvas into changes of constraints, which reach the document as
 * textual statements. One tool drags a marker: the press picks it, each move previews the nearest
 * alignment point in the view, and the release lets the view commit that preview. The other tool
 * gathers clicked objects in a list, then builds an add command from the list and a prototype
 * constraint. The prototype supplies the kind and options, so it has to be there before the first
 * object is picked.
 */
#include "editor/constraintwindows/uiconstrainteditors.h"

#include <wx/msgdlg.h>

#include <algorithm>

#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "editor/constraints/ktconstraints.h"
#include "editor/constraintwindows/constraintdialogs.h"
#include "editor/constraintwindows/uiconstraints.h"
#include "editor/frame/kteditorframe.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/handles.h"
#include "ui/canvas/uilayer.h"

KT_IMPLEMENT_CLASS(uiConstraintEditor, uiEditorTool)
KT_IMPLEMENT_CLASS_NO_FACTORY(uiConstraintPlacementEditor, uiPlacementEditor)

namespace {

using Point = PointT<double>;

// In pixels
constexpr int kMarkerReach = 10;
constexpr double kPickMargin = 5;

/// On the screen; from 1. Of equally near ones the first.
int NearestOf(std::span<const Point> candidates, const Point& point, const RectTransform& transform) {
    // Distances are compared in device coordinates, so the choice matches what the user sees even
    // if the two axes are scaled differently.
    const auto distance = [&](const Point& candidate) {
        return ktGetDistance(transform.ToDevAccurate(candidate), transform.ToDevAccurate(point));
    };
    // The iterator offset counts from 0 and alignment points from 1: the fourth candidate has
    // offset 3 and yields 4.
    return static_cast<int>(std::ranges::min_element(candidates, {}, distance) - candidates.begin()) + 1;
}

// Builds the text of a call: path "p", command "addlockconstraint" and arguments {3, 5} give
// "p.addlockconstraint( 3, 5 )".
KTString CallWith(const KTString& path, const char* command, const std::vector<int>& arguments) {
    KTString list = "";
    for (const int argument : arguments) list += ktFormat(list.Empty() ? "%d" : ", %d", argument);
    return path + "." + command + "( " + list + " )";
}

}  // namespace

// uiConstraintEditor

uiConstraintBase* uiConstraintEditor::GetView() const {
    // Null without an editee or when it is no constraint, so callers test the result.
    return dynamic_cast<uiConstraintBase*>(getEditee());
}

RectT<double> uiConstraintEditor::getBoundingRect() const {
    return editee ? editee->getInvalidateRect() : RectT<double>();
}

// Markers are tried in their order and the first hit wins: where markers 1 and 2 lie on the same
// spot, marker 1 is found.
std::optional<int> uiConstraintEditor::FindMarker(const Point& point) const {
    if (!GetView()) return std::nullopt;
    for (int marker = 1; const Point& place : GetView()->GetMarkers()) {
        if (ktIsPointHit(point, place, getRectTransform(), kMarkerReach)) return marker;
        ++marker;
    }
    return std::nullopt;
}

bool uiConstraintEditor::OnLeftDown(wxMouseEvent& event, Point& point) {
    const std::optional<int> marker = FindMarker(point);
    if (IsDragging() || !marker) return false;
    BeginGesture();
    marker_ = *marker;
    pressPixel_ = event.GetPosition();
    // Without any motion OnMoving sets no preview, and CommitAlignment then has nothing to do. A
    // plain click on a marker therefore leaves the constraint as it is.
    moved_ = false;
    getCanvas().SetCursor(*wxCROSS_CURSOR);
    getCanvas().DrawTempObjects(nullptr, true);
    return true;
}

bool uiConstraintEditor::OnMoving(wxMouseEvent& event, Point& point) {
    uiConstraintBase* view = GetView();
    // The drag has to end before the code below uses the view; FindMarker copes with there being
    // none.
    if (!view) CancelDrag();
    if (!IsDragging()) {
        getCanvas().SetCursor(FindMarker(point) ? GetNamedCursor("IDC_circle") : *wxSTANDARD_CURSOR);
        return false;
    }
    // Once set it stays set, so a drag that comes back to the pixel of the press still updates the
    // preview.
    moved_ |= event.GetPosition() != pressPixel_;
    if (!moved_) return true;
    view->PreviewAlignment(marker_, NearestOf(view->GetAlignmentCandidates(marker_), point, getRectTransform()));
    getCanvas().RefreshNow();
    return true;
}

bool uiConstraintEditor::OnLeftUp(wxMouseEvent& event, Point& point) {
    // Runs the move once more so that the preview fits the place of the release. If the view has
    // gone, that call cancels the drag and returns false, which keeps the code below from using a
    // null view.
    if (!IsDragging() || !OnMoving(event, point)) return false;
    EndGesture();
    getCanvas().ResetMouseCursor();
    getCanvas().DrawTempObjects(nullptr, true);
    // Comes last, when the gesture is over and the canvas restored, because the statement it runs
    // may destroy the view.
    GetView()->CommitAlignment();
    return true;
}

void uiConstraintEditor::OnDragCancelled() {
    // Dropping the preview puts the marker back on the alignment that the constraint itself holds.
    if (uiConstraintBase* view = GetView()) view->CancelAlignment();
}

/// Where the marker can go.
void uiConstraintEditor::Draw(uiDrawOptions& options) {
    // Outside a drag marker_ may still be 0 or left over from an earlier one, so it must not be
    // used to look up an object.
    if (!IsDragging() || !GetView()) return;
    for (const Point& candidate : GetView()->GetAlignmentCandidates(marker_))
        ktDrawDeformHandle(options.getDC(), options.ToDev(candidate));
}

// uiConstraintPlacementEditor

uiConstraintPlacementEditor::uiConstraintPlacementEditor(ktEditorFrame& frame) : uiPlacementEditor(frame) {}
// Defined here because the header merely declares ktConstraint, and unique_ptr needs the complete
// type to delete the prototype.
uiConstraintPlacementEditor::~uiConstraintPlacementEditor() = default;

void uiConstraintPlacementEditor::SetPrototype(std::unique_ptr<ktConstraint> prototype) {
    prototype_ = std::move(prototype);
}

bool uiConstraintPlacementEditor::IsStacking() const {
    return dynamic_cast<const ktStackingConstraint*>(prototype_.get());
}

void uiConstraintPlacementEditor::OnEditeeSet() {
    SetCursor(wxCursor(wxCURSOR_HAND));
}

void uiConstraintPlacementEditor::OnEditeeUnset() {
    uiPlacementEditor::OnEditeeUnset();
    // The picks are emptied in any case; the redraw that wipes their frames is needed just when
    // there were some.
    if (!std::exchange(picks_, {}).empty() && layer) getCanvas().DrawTempObjects(nullptr, true);
}

bool uiConstraintPlacementEditor::OnMoving(wxMouseEvent& event, Point& point) {
    ShowStatus(IsStacking() ? "Click on the objects in their order, then on empty space"
                            : "Click on each object near the point that is to be held");
    return uiPlacementEditor::OnMoving(event, point);
}

const char* uiConstraintPlacementEditor::GetObjection(const UICObject& clicked) const {
    // Must precede the next test: views of constraints are placed object views too and would pass
    // it.
    if (dynamic_cast<const uiConstraintBase*>(&clicked))
        return "You have clicked on a constraint, which cannot be constrained";
    const auto* view = dynamic_cast<const uiAppPlacedObject*>(&clicked);
    if (!view) return "This object cannot be constrained";
    // The add command names objects by their index in the document, so an object inside another
    // one cannot be given.
    if (view->GetPlacedObject().GetParent() != GetFrame().GetDevice())
        return "This object is part of another object so cannot be constrained";
    if (std::ranges::any_of(picks_, [&](const Pick& pick) { return pick.view.get() == view; }))
        return "This object has already been selected to be constrained";
    return nullptr;
}

bool uiConstraintPlacementEditor::OnLeftDown(wxMouseEvent& event, Point& point) {
    uiCanvas& canvas = getCanvas();
    if (!canvas.IsPointOnCanvas(event.GetPosition())) return false;
    // The weak references turn null when a view is destroyed. Such picks must go before the list
    // is counted or its views are used.
    std::erase_if(picks_, [](const Pick& pick) { return !pick.view; });
    uiObjRef found;
    canvas.FindObject(found, point, uiCanvas::kAllLayers, uiLayer::kDefaultFlags);

    // A click on empty space ends a stack from two picks on; with fewer it brings the hint below.
    if (!found.object && IsStacking() && picks_.size() > 1) {
        PlaceConstraint();
    } else if (!found.object) {
        wxMessageBox("Please click on the objects to be constrained\nor press escape to abort", "Constraint Placement",
                     wxOK | wxICON_INFORMATION, &canvas);
    } else if (const char* objection = GetObjection(*found.object)) {
        wxMessageBox(objection, "Constraint Placement", wxOK | wxICON_ERROR, &canvas);
    } else {
        // GetObjection has already confirmed this type with a dynamic_cast.
        auto* view = static_cast<uiAppPlacedObject*>(found.object);
        picks_.push_back(
            {view, NearestOf(ktConstraint::GetAlignmentPoints(view->GetPlacedObject()), point, getRectTransform())});
        canvas.DrawTempObjects(nullptr, true);
        if (std::ssize(picks_) == prototype_->GetNumNeeded()) PlaceConstraint();
    }
    return true;
}

KTString uiConstraintPlacementEditor::GetAddCommand() const {
    const ktDevice& document = *GetFrame().GetDevice();
    const auto numberOf = [&](const Pick& pick) { return document.GetObjectIndex(&pick.view->GetPlacedObject()); };
    if (const auto* stack = dynamic_cast<const ktStackingConstraint*>(prototype_.get())) {
        // The flag becomes 1 or 0, and the objects follow in the order of the clicks.
        std::vector<int> arguments{stack->IsHorizontal(), stack->GetAlignment()};
        std::ranges::transform(picks_, std::back_inserter(arguments), numberOf);
        return CallWith(document.GetPath(), "addstackingconstraint", arguments);
    }
    // Each direction flag negates the query for the other direction: a horizontal constraint gives
    // 1, 0, a vertical one 0, 1 and a dual one 1, 1. Picking object 3 at point 5 and then object 7
    // at point 1 gives, for a dual one, "1, 1, 7, 1, 3, 5". For a lock with its single pick, first
    // and last are the same.
    const Pick &first = picks_.front(), &last = picks_.back();
    // The second object follows the first.
    if (const auto* cartesian = dynamic_cast<const ktCartesianConstraint*>(prototype_.get()))
        return CallWith(document.GetPath(), "addcartesianconstraint",
                        {!cartesian->IsVertical(), !cartesian->IsHorizontal(), numberOf(last), last.alignment,
                         numberOf(first), first.alignment});
    return CallWith(document.GetPath(), "addlockconstraint", {numberOf(first), first.alignment});
}

void uiConstraintPlacementEditor::PlaceConstraint() {
    // Built before the tool is reset, as OnEditeeUnset empties picks_. After the reset just the
    // local statement and frame are used.
    const KTString statement = GetAddCommand();
    ktEditorFrame& frame = GetFrame();
    frame.ResetTool();
    // Only a stack can be refused: the other kinds hold their objects where they are.
    if (ktIsRefusedBySolver(*frame.GetDevice(), frame.GetCommandManager(), statement))
        wxMessageBox("The stacking constraint could not be added because\nit was inconsistent with other constraints.",
                     "Stacking Constraint Placement", wxOK | wxICON_EXCLAMATION, &frame);
}

void uiConstraintPlacementEditor::Draw(uiDrawOptions& options) {
    const RectTransform& transform = options.getRectTransform();
    const wxDCPenChanger pen(*options.getDC(), wxPen(uiGetConstraintColour(), 1, wxPENSTYLE_SHORT_DASH));
    for (const Pick& pick : picks_) {
        // A view may have gone since the last click, which is when dead picks are removed.
        if (!pick.view) continue;
        RectT<double> rect = pick.view->getBoundingRect();
        // The margin is converted from pixels for each axis, so the frame keeps its gap at any
        // zoom.
        ktGrowRect(rect, transform.ToUsrDistanceX(kPickMargin), transform.ToUsrDistanceY(kPickMargin));
        options.UCS_DrawRectAbs(rect);
    }
}
