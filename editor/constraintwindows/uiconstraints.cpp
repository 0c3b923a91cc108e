/*
 * Shows constraints on the canvas, tests whether the mouse hits them and turns the user's edits
 * into statements. The base class computes marker positions from the constrained objects, while
 * derived classes supply the alignments, the command names and the figure. Drawing, hit tests and
 * bounding rectangles start from the same points, so they agree with each other. A preview
 * replaces one stored alignment in these points until it is committed or cancelled. An empty list
 * of points stands for a constraint that lacks objects; it is neither drawn nor hit.
 */
#include "editor/constraintwindows/uiconstraints.h"

#include <map>

#include "common/commands/statement.h"
#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "editor/constraints/ktconstraints.h"
#include "editor/constraintwindows/constraintdialogs.h"
#include "editor/document/ktdevice.h"
#include "editor/objects/ktcopymap.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/theme.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiConstraintBase, uiAppPlacedObject)
KT_IMPLEMENT_CLASS(uiLockConstraint, uiConstraintBase)
KT_IMPLEMENT_CLASS_NO_FACTORY(uiABConstraint, uiConstraintBase)
KT_IMPLEMENT_CLASS(uiCartesianConstraint, uiABConstraint)
KT_IMPLEMENT_CLASS(uiStackingConstraint, uiConstraintBase)

namespace {

using Point = PointT<double>;
using Rect = RectT<double>;

// In pixels
constexpr double kHalfLock = 8;
constexpr double kLeaderOvershoot = 10;
// A leader runs past the connector and can leave the rectangle of the markers. With markers 6
// pixels apart it goes 3 pixels to the middle and 10 further, so 7 outside; the 2 extra pixels
// leave room for the pen's width.
constexpr double kRepaintMargin = kLeaderOvershoot + 2;
constexpr double kSheath = 3;
constexpr int kLineReach = 4;
constexpr int kSubmissiveReach = 8;
constexpr int kDominantReach = 10;

wxPen ConnectorPen() {
    // Static because a wxPen refers to the dash array instead of copying it, so the array must
    // outlive the pen.
    static constexpr wxDash kDashes[] = {3, 2};
    return wxPenInfo(uiGetConstraintColour(), 3, wxPENSTYLE_USER_DASH)
        .Dashes(std::size(kDashes), kDashes)
        .Cap(wxCAP_BUTT);
}

wxPen LeaderPen() {
    // Butt caps matter here: other caps would lengthen each dash and close gaps as short as the
    // dashes.
    static constexpr wxDash kDashes[] = {1, 1};
    return wxPenInfo(uiGetConstraintColour(), 2, wxPENSTYLE_USER_DASH)
        .Dashes(std::size(kDashes), kDashes)
        .Cap(wxCAP_BUTT);
}

void DrawGlyph(uiDrawOptions& options, const std::string& name, const Point& point) {
    static std::map<std::string, wxBitmap> glyphs;
    // Inserts an empty bitmap for a new name and reports that it did, so each picture is loaded
    // once and then reused.
    const auto [glyph, isNew] = glyphs.try_emplace(name);
    if (isNew) glyph->second = ktGetBitmap(name, nullptr);
    options.UCS_DrawBitmapCentered(glyph->second, point);
}

Rect GrownBy(Rect rect, double pixels, const RectTransform& transform) {
    ktGrowRect(rect, transform.ToUsrDistanceX(pixels), transform.ToUsrDistanceY(pixels));
    return rect;
}

/// From a marker to its end of the connector line, and a little further. Leaders run along an axis.
void DrawLeader(uiDrawOptions& options, const Point& marker, const Point& end) {
    const double pixels =
        ktGetDistance(options.getRectTransform().ToDevAccurate(marker), options.getRectTransform().ToDevAccurate(end));
    // A leader shorter than a pixel is left out, which also avoids dividing by zero when both
    // points coincide. The overshoot is a fraction of the leader: at 40 pixels, 10 / 40 extends it
    // by a quarter of its length.
    if (pixels >= 1)
        options.UCS_DrawLine(marker, ktGetPointAlong(end, ktGetVector(marker, end), kLeaderOvershoot / pixels));
}

}  // namespace

wxColour uiGetConstraintColour() {
    return ktIsDarkTheme() ? wxColour(232, 120, 32) : wxColour(128, 0, 0);
}

// uiConstraintBase

ktConstraint& uiConstraintBase::GetConstraint() const {
    // The cast is unchecked: this view must be attached to a ktConstraint.
    return static_cast<ktConstraint&>(GetPlacedObject());
}

const RectTransform& uiConstraintBase::GetTransform() const {
    // Needs the view to be on a canvas.
    return GetCanvas()->getRectTransform();
}

Rect uiConstraintBase::getBoundingRect() const {
    const std::vector<Point> points = GetFigurePoints();
    if (points.empty()) return {};
    // Starts from the first point, since a default rectangle could draw the origin in. The result
    // may be flat: a lock has one point, and a horizontal stack has no height.
    Rect rect = ktGetPointRect(points.front());
    for (const Point& point : points) ktAccumulatePoint(rect, point);
    return rect;
}

Rect uiConstraintBase::getInvalidateRect() const {
    // Pixels can be converted only with a canvas; without one the plain rectangle has to do.
    return GetCanvas() ? GrownBy(getBoundingRect(), kRepaintMargin, GetTransform()) : getBoundingRect();
}

void uiConstraintBase::OnRemove(uiCanvas&) {
    // The command names the constraint by its place in the document's list, so one without a
    // document has nothing to be removed from.
    if (const ktDevice* document = GetConstraint().GetDevice())
        RunStatement(
            Call(document->GetPath(), "removeconstraint", ktIndexIn(document->GetConstraints(), &GetConstraint())));
}

void uiConstraintBase::OnEditProperties() {
    // The view may be destroyed while the dialog is open, so this is tested before each later use
    // of the constraint.
    const wxWeakRef<UICObject> alive(this);
    // Declared outside the block so that it outlives the dialog, the copy and the map, which are
    // gone before the script runs.
    KTString script;
    {
        ktCopyMap map;
        // The dialog edits this copy. The real constraint changes through the script that
        // GetChangeScript makes from the two.
        const std::unique_ptr<ktConstraint> copy = ktCopyOf(GetConstraint(), map);
        ktConstraintDialog dialog(GetCanvas(), uiGetDialogPosition(), *copy);
        script = dialog.RunFor(GetConstraint(),
                               [&]() -> KTString { return alive ? GetConstraint().GetChangeScript(*copy, map) : ""; });
    }
    if (alive) ktRunConstraintChange(*GetConstraint().GetDevice(), GetCommandManager(), script, GetCanvas());
}

std::array<Point, 9> uiConstraintBase::GetAlignmentCandidates(int marker) const {
    // The marker's number is also the object's number in the constraint, so that object must
    // exist; GetMarkers checks the count first.
    return ktConstraint::GetAlignmentPoints(*GetConstraint().GetConstrainedObject(marker));
}

std::vector<Point> uiConstraintBase::GetMarkers() const {
    // All markers or none: a two-marker constraint with one object gives an empty list. Callers
    // may therefore use every marker once the list is not empty.
    if (GetConstraint().GetNumObjects() < GetNumMarkers()) return {};
    std::vector<Point> markers;
    for (int marker = 1; marker <= GetNumMarkers(); ++marker) {
        // The preview counts for its own marker alone. Whatever is built on this list, such as the
        // connector, follows the drag.
        const int alignment = preview_ && preview_->marker == marker ? preview_->alignment : GetAlignment(marker);
        // Clamping keeps the array index valid: an alignment of 0 shows point 1, at index 0, and
        // 12 shows point 9, at index 8.
        markers.push_back(GetAlignmentCandidates(marker)[std::clamp(alignment, 1, 9) - 1]);
    }
    return markers;
}

void uiConstraintBase::SetPreview(std::optional<Preview> preview) {
    // The repaint area depends on preview_, so the old figure is invalidated before the change and
    // the new one after it.
    Invalidate();
    preview_ = preview;
    Invalidate();
}

void uiConstraintBase::PreviewAlignment(int marker, int alignment) {
    SetPreview(Preview{marker, alignment});
}

void uiConstraintBase::CancelAlignment() {
    SetPreview(std::nullopt);
}

void uiConstraintBase::CommitAlignment() {
    if (!preview_) return;
    // A copy, because CancelAlignment clears preview_ before the values are used.
    const auto [marker, alignment] = *preview_;
    CancelAlignment();
    // GetAlignment reads the constraint and not the preview, so a marker dropped on its old point
    // runs no statement.
    if (alignment != GetAlignment(marker))
        RunStatement(Call(GetConstraint().GetPath(), GetAlignmentCommand(marker), alignment) + ";");
}

// uiLockConstraint

int uiLockConstraint::GetAlignment(int) const {
    return static_cast<ktLockConstraint&>(GetConstraint()).GetAlignment();
}

void uiLockConstraint::Draw(uiDrawOptions& options) {
    for (const Point& marker : GetMarkers()) DrawGlyph(options, "IDB_constraint_lock", marker);
}

void uiLockConstraint::DrawSelection(uiDrawOptions& options) {
    // One pixel wider than the area that Contains accepts.
    options.UCS_DrawSelectionRect(GrownBy(getBoundingRect(), kHalfLock + 1, options.getRectTransform()));
}

bool uiLockConstraint::Contains(const Point& point) const {
    // The markers are tested first because the rectangle of an incomplete lock is a default one,
    // which could still be hit once it is grown.
    return !GetMarkers().empty() && GrownBy(getBoundingRect(), kHalfLock, GetTransform()).Contains(point);
}

// uiABConstraint

int uiABConstraint::GetAlignment(int marker) const {
    const auto& constraint = static_cast<ktABConstraint&>(GetConstraint());
    // The numbering has to agree with GetAlignmentCommand, or a drag would change the other end.
    return marker == 1 ? constraint.GetSubAlignment() : constraint.GetDomAlignment();
}

const char* uiABConstraint::GetAlignmentCommand(int marker) const {
    return marker == 1 ? "setsubalignment" : "setdomalignment";
}

// uiCartesianConstraint

const ktCartesianConstraint& uiCartesianConstraint::GetCartesian() const {
    return static_cast<ktCartesianConstraint&>(GetConstraint());
}

std::array<Point, 2> uiCartesianConstraint::GetConnectorLine(const Point& submissive, const Point& dominant) const {
    // For a submissive point (0, 0) and a dominant point (10, 4), a horizontal constraint gives
    // the line (0, 2) to (10, 2), and a vertical one (5, 0) to (5, 4). A dual one joins the points
    // themselves; its leaders then have no length, and DrawLeader skips them.
    const Point middle = ktGetMidpoint(submissive, dominant);
    if (GetCartesian().IsHorizontal()) return {Point(submissive.x, middle.y), Point(dominant.x, middle.y)};
    if (GetCartesian().IsVertical()) return {Point(middle.x, submissive.y), Point(middle.x, dominant.y)};
    return {submissive, dominant};
}

void uiCartesianConstraint::Draw(uiDrawOptions& options) {
    const std::vector<Point> markers = GetMarkers();
    if (markers.empty()) return;
    const auto [from, to] = GetConnectorLine(markers[0], markers[1]);
    options.getDC()->SetPen(LeaderPen());
    DrawLeader(options, markers[0], from);
    DrawLeader(options, markers[1], to);
    options.getDC()->SetPen(ConnectorPen());
    options.UCS_DrawLine(from, to);

    const std::string direction = GetCartesian().IsHorizontal() ? "horiz"
                                  : GetCartesian().IsVertical() ? "vert"
                                                                : "dual";
    // The glyphs come after the lines so that they lie on top of them. The submissive one is drawn
    // last and covers the other where they overlap.
    DrawGlyph(options, "IDB_constraint_dom_" + direction, markers[1]);
    DrawGlyph(options, "IDB_constraint_sub_" + direction, markers[0]);
}

void uiCartesianConstraint::DrawSelection(uiDrawOptions& options) {
    const std::vector<Point> markers = GetMarkers();
    if (markers.empty()) return;
    const auto [from, to] = GetConnectorLine(markers[0], markers[1]);
    // Just a dual connector runs from marker to marker; the ends of the others lie on the leaders,
    // away from the glyphs, and get 0.
    const bool endsInGlyphs = GetCartesian().IsDual();
    options.UCS_DrawLineSelectionSheath(from, to, endsInGlyphs ? 4 : 0, endsInGlyphs ? 6 : 0, kSheath);
}

bool uiCartesianConstraint::Contains(const Point& point) const {
    const std::vector<Point> markers = GetMarkers();
    if (markers.empty()) return false;
    const auto [from, to] = GetConnectorLine(markers[0], markers[1]);
    // Reaches are in pixels: 4 beside the connector and the leaders, 8 around the submissive
    // marker and 10 around the dominant one.
    const auto isOnLine = [&](const Point& a, const Point& b) {
        return ktIsLineHit(point, a, b, GetTransform(), kLineReach);
    };
    return ktIsPointHit(point, markers[0], GetTransform(), kSubmissiveReach) ||
           ktIsPointHit(point, markers[1], GetTransform(), kDominantReach) || isOnLine(markers[0], from) ||
           isOnLine(from, to) || isOnLine(to, markers[1]);
}

// uiStackingConstraint

const ktStackingConstraint& uiStackingConstraint::GetStack() const {
    return static_cast<ktStackingConstraint&>(GetConstraint());
}

std::vector<Point> uiStackingConstraint::GetFigurePoints() const {
    const ktStackingConstraint& stack = GetStack();
    if (stack.GetObjects().empty()) return {};
    // Starts from a real object so that the origin does not get into the rectangle.
    Rect all = stack.GetObjects().front()->GetPlacedBoundingRect();
    for (const ktAppPlacedObject* object : stack.GetObjects())
        ktAccumulateRectBasic(all, object->GetPlacedBoundingRect());

    // The share places the line across the stack. If the objects span y from 10 to 30, a
    // horizontal stack has its line at 10 for the low edge and at 30 for the high edge; other
    // alignments put it at 20. A vertical stack uses x in the same way.
    double share = 0.5;
    if (stack.GetAlignment() == ktStackingConstraint::kLowEdge) share = 0;
    if (stack.GetAlignment() == ktStackingConstraint::kHighEdge) share = 1;
    const Point shared(std::lerp(all.left, all.right, share), std::lerp(all.bottom, all.top, share));
    if (stack.IsHorizontal()) return {{all.left, shared.y}, {all.right, shared.y}};
    return {{shared.x, all.top}, {shared.x, all.bottom}};
}

void uiStackingConstraint::Draw(uiDrawOptions& options) {
    const std::vector<Point> line = GetFigurePoints();
    if (line.empty()) return;
    options.getDC()->SetPen(ConnectorPen());
    options.UCS_DrawLine(line[0], line[1]);
    for (const ktAppPlacedObject* object : GetStack().GetObjects()) {
        // The sign takes its place along the stack from the object and its other coordinate from
        // the line, so it stays on the line even when the object's centre does not.
        const Point centre = object->GetPlacedBoundingRect().getCentre();
        if (GetStack().IsHorizontal())
            DrawGlyph(options, "IDB_constraint_stack_horiz", {centre.x, line[0].y});
        else
            DrawGlyph(options, "IDB_constraint_stack_vert", {line[0].x, centre.y});
    }
}

void uiStackingConstraint::DrawSelection(uiDrawOptions& options) {
    if (const std::vector<Point> line = GetFigurePoints(); !line.empty())
        options.UCS_DrawLineSelectionSheath(line[0], line[1], 0, 0, kSheath);
}

bool uiStackingConstraint::Contains(const Point& point) const {
    const std::vector<Point> line = GetFigurePoints();
    // The line alone can be hit; the signs add no reach of their own.
    return !line.empty() && ktIsLineHit(point, line[0], line[1], GetTransform(), kLineReach);
}
