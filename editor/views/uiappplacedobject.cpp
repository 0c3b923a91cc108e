/*
 * Draws, tests and edits a placed object together with the copies of its array. Drawing and hit
 * tests both go through AnyCopy, which hands out the offset of each copy that matters for an area.
 * Edits change the object live; the Generate methods then compare it with the state at the start
 * and run a statement for what differs. The edges to snap to are collected at the first need of a
 * drag and dropped with the saved start.
 */
#include "editor/views/uiappplacedobject.h"

#include <wx/brush.h>

#include <algorithm>
#include <cmath>

#include "common/commands/statement.h"
#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "common/text/numbertext.h"
#include "editor/document/ktdevice.h"
#include "editor/placed/arraycopies.h"
#include "editor/placed/ktsection.h"
#include "editor/views/sides.h"
#include "editor/views/snapedges.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"
#include "ui/toolkit/pictures.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiAppPlacedObject, uiAppObject)

namespace {

using Point = PointT<double>;
using Rect = RectT<double>;

// In pixels
constexpr double kHandleMargin = 9;
constexpr double kArrayHandleOffset = 8;

constexpr int kArrayHandle = 1;
/// Of one axis: a careless drag must not make millions of copies.
constexpr double kMostDraggedCopies = 1000;

Verbatim Real(double value) {
    return Verbatim(dtoa(value));
}

KTString SetPositionCall(const ktAppPlacedObject& object) {
    return Call(object.GetPath(), "setposition", Real(object.GetPosition().x), Real(object.GetPosition().y));
}

KTString SetAngleCall(const ktAppPlacedObject& object) {
    return Call(object.GetPath(), "setangle", Real(object.GetPlacement().angle));
}

std::array<int, 2> CountsOf(const ktAppPlacedObject& object) {
    return {object.GetAxis1NumObjects(), object.GetAxis2NumObjects()};
}

std::array<double, 2> StoredSpacingsOf(const ktAppPlacedObject& object) {
    return {object.GetStoredAxisSpacing(1), object.GetStoredAxisSpacing(2)};
}

/// A point of the window, which may show a cut.
Point InPlan(const ktSection* section, const Point& point) {
    return section ? section->GetPointAt(point.x) : point;
}

/// The upright rectangle round what becomes of the area.
Rect Mapped(const Rect& area, const auto& map) {
    // All four corners are needed. When a square is turned by 45 degrees, two opposite corners
    // share a coordinate, and alone they would give a rectangle without width or height.
    Rect mapped = ktGetPointRect(map(Point(area.left, area.top)));
    for (const Point& corner :
         {Point(area.right, area.top), Point(area.right, area.bottom), Point(area.left, area.bottom)})
        ktAccumulatePoint(mapped, map(corner));
    return mapped;
}

}  // namespace

const wxBrush& uiAppPlacedObject::GetLightGreyBrush() {
    // Made at the first call rather than at program start, when wxWidgets is not yet ready for
    // drawing objects.
    static const wxBrush brush(wxColour(192, 192, 192));
    return brush;
}

uiAppPlacedObject::uiAppPlacedObject() = default;

uiAppPlacedObject::~uiAppPlacedObject() {
    // The object may have been given another view meanwhile, whose registration must stay. The
    // pointer is null if the object was deleted first.
    if (prjObject && GetPlacedObject().GetView() == this) GetPlacedObject().SetView(nullptr);
}

ktAppPlacedObject& uiAppPlacedObject::GetPlacedObject() const {
    return *static_cast<ktAppPlacedObject*>(prjObject);
}

void uiAppPlacedObject::SetParentUi(uiAppObject& parent) {
    uiAppObject::SetParentUi(parent);
    // A child view takes over the editor frame of a placed parent. Under a parent of another kind
    // it keeps its own.
    if (const auto* placed = dynamic_cast<uiAppPlacedObject*>(&parent)) SetEditorFrame(placed->frame_);
}

// Drawing and hit tests

bool uiAppPlacedObject::AnyCopy(const Rect& area, const std::function<bool(const Point&)>& visit) const {
    // The visitor gets offsets from the object's position and ends the search by answering true,
    // which then is the answer here too.
    const ktAppPlacedObject& object = GetPlacedObject();
    if (object.GetNumArrayAxes() == 0) return false;
    // A single object is visited once at offset (0, 0), whatever the area.
    if (!object.IsArray()) return visit({});

    // The area is brought into the object's own coordinates, because the rectangle it is compared
    // with below is measured there.
    const Rect local = Mapped(area, [&](const Point& point) { return object.GetPlacement().ToObj(point); });
    const Point columnStep = object.GetAxis1Step(), rowStep = object.GetAxis2Step();
    return ktAnyCopyIn(object, getLocalInvalidateRect(), local, [&](int column, int row) {
        // With steps of (10, 0) for a column and (0, 5) for a row, the copy in column 2 and row 1
        // lies at (20, 5).
        return visit(ktGetPointAlong(ktGetPointAlong({}, rowStep, row), columnStep, column));
    });
}

void uiAppPlacedObject::DrawCopies(uiDrawOptions& options, const std::function<void(const KTPlacement&)>& draw) {
    // The repainted area takes the way back from the window: through the section, if there is one,
    // and then through the matrices of the parents.
    const Rect area = Mapped(options.getRepaintRect(), [&](const Point& point) {
        return options.getMatrixStack().ToObj(InPlan(section_, point));
    });
    // The qualified name bypasses overrides, so the copies are counted from the object's own
    // position even if a derived view reports another.
    const Point position = uiAppPlacedObject::getPosition();
    const KTPlacement& own = GetPlacedObject().GetPlacement();
    KTPlacement placement = own;
    placement.y = own.y.GetValue();
    AnyCopy(area, [&](const Point& offset) {
        // The canvas runs along z horizontally and along x vertically, hence the crossed names.
        placement.z = position.x + offset.x;
        placement.x = position.y + offset.y;
        draw(placement);
        // Answering false keeps the search going, so that every copy in the area is drawn and not
        // just the first.
        return false;
    });
}

void uiAppPlacedObject::Draw(uiDrawOptions& options) {
    DrawCopies(options, [&](const KTPlacement& placement) { DrawAt(options, placement); });
}

void uiAppPlacedObject::DrawLayer(uiDrawOptions& options, int layer) {
    DrawCopies(options, [&](const KTPlacement& placement) { DrawLayerAt(options, layer, placement); });
}

void uiAppPlacedObject::InsidePlacement(uiDrawOptions& options, const std::function<void()>& draw) const {
    const Point position = GetPlacedObject().GetPosition();
    // Whatever is drawn inside is in the object's own coordinates. The push and the pop must stay
    // paired, or all that is drawn afterwards would be displaced.
    options.getMatrixStack().PushMatrix(GetPlacedObject().GetPlacement().angle, position.x, position.y);
    draw();
    options.getMatrixStack().PopMatrix();
}

void uiAppPlacedObject::DrawSelection(uiDrawOptions& options) {
    if (section_) return options.UCS_DrawSelectionRectAbs(getBoundingRect());
    InsidePlacement(options, [&] { options.UCS_DrawSelectionRect(GetPlacedObject().GetBoundingRect()); });
}

void uiAppPlacedObject::DrawChildren(uiDrawOptions& options) {
    InsidePlacement(options, [&] {
        for (const auto& child : GetChildViews()) child->Draw(options);
    });
}

void uiAppPlacedObject::DrawChildrenLayer(uiDrawOptions& options, int layer) {
    InsidePlacement(options, [&] {
        for (const auto& child : GetChildViews()) child->DrawLayer(options, layer);
    });
}

void uiAppPlacedObject::DrawChildrenSelection(uiDrawOptions& options) {
    InsidePlacement(options, [&] {
        for (const auto& child : GetChildViews()) child->DrawSelection(options);
    });
}

bool uiAppPlacedObject::Contains(const Point& point) const {
    // In a cut the point must first be translated into the plan, which HitTest does. It starts
    // from an empty stack, since there is no parent to account for.
    if (ktMatrixStack stack; section_) return HitTest(stack, point);
    // The point is shifted back instead of the object: for a copy at (20, 5) the point (23, 6) is
    // tested as (3, 1).
    return AnyCopy(ktGetPointRect(point), [&](const Point& offset) { return ContainsAt(ktGetVector(offset, point)); });
}

bool uiAppPlacedObject::ContainsInLayer(const Point& point, int layer) const {
    if (ktMatrixStack stack; section_) return HitTestInLayer(stack, point, layer);
    return AnyCopy(ktGetPointRect(point),
                   [&](const Point& offset) { return ContainsInLayerAt(ktGetVector(offset, point), layer); });
}

bool uiAppPlacedObject::HitTest(ktMatrixStack& stack, const Point& point) const {
    // The translated point only selects the copies. HitTestAt gets the original one, as the stack
    // already carries the shift of the copy.
    return AnyCopy(ktGetPointRect(stack.ToObj(InPlan(section_, point))), [&](const Point& offset) {
        stack.PushMatrix(0, offset.x, offset.y);
        const bool hit = HitTestAt(stack, point);
        // Popped before the answer is returned, so the caller finds its stack unchanged after a
        // hit as well.
        stack.PopMatrix();
        return hit;
    });
}

bool uiAppPlacedObject::HitTestInLayer(ktMatrixStack& stack, const Point& point, int layer) const {
    return AnyCopy(ktGetPointRect(stack.ToObj(InPlan(section_, point))), [&](const Point& offset) {
        stack.PushMatrix(0, offset.x, offset.y);
        const bool hit = HitTestInLayerAt(stack, point, layer);
        stack.PopMatrix();
        return hit;
    });
}

bool uiAppPlacedObject::ContainsInChildren(const Point& point) const {
    // Child views measure in this object's coordinates, so the point is converted once for all of
    // them.
    const Point local = GetPlacedObject().GetPlacement().ToObj(point);
    return std::ranges::any_of(GetChildViews(), [&](const auto& child) { return child->Contains(local); });
}

bool uiAppPlacedObject::ContainsInChildrenLayer(const Point& point, int layer) const {
    const Point local = GetPlacedObject().GetPlacement().ToObj(point);
    return std::ranges::any_of(GetChildViews(),
                               [&](const auto& child) { return child->ContainsInLayer(local, layer); });
}

// Geometry

Point uiAppPlacedObject::getPosition() const {
    return GetPlacedObject().GetPosition();
}

double uiAppPlacedObject::getAngle() const {
    return GetPlacedObject().GetPlacement().angle;
}

Rect uiAppPlacedObject::getObjBoundingRect() const {
    return GetPlacedObject().GetBoundingRect();
}

Rect uiAppPlacedObject::getBoundingRect() const {
    return GetPlacedObject().GetPlacedBoundingRect();
}

double uiAppPlacedObject::getBoundingCircle() const {
    return GetPlacedObject().GetSize();
}

double uiAppPlacedObject::PixelsToDistance(double pixels, double direction) const {
    // The direction counts from the object's own first axis, so its angle is added to get the one
    // on the canvas; this matters where the two canvas axes have different scales. Without a
    // canvas the answer is 0, and margins and least sizes vanish.
    return GetCanvas() ? GetCanvas()->getRectTransform().ToUsrDistanceDegrees(pixels, getAngle() + direction) : 0;
}

Rect uiAppPlacedObject::getLocalInvalidateRect() const {
    Rect rect = GetPlacedObject().GetBoundingRect();
    // Leaves room for handles that stick out beyond the object. The margin is converted for each
    // axis separately.
    ktGrowRect(rect, PixelsToDistance(kHandleMargin, 0), PixelsToDistance(kHandleMargin, 90));
    return rect;
}

Rect uiAppPlacedObject::getInvalidateRect() const {
    const ktAppPlacedObject& object = GetPlacedObject();
    // The plain bounds are enough for an unselected single object that draws nothing outside them,
    // and in a cut.
    if (section_ || (!IsSelected() && !object.IsArray() && DrawsWithinBounds())) return getBoundingRect();
    Rect rect = ktGetPlacedRect(getLocalInvalidateRect(), object.GetPlacement());
    // The position need not lie within the object's outline, so it is included explicitly.
    ktAccumulatePoint(rect, object.GetPosition());
    // Widened last, so that every copy gets the same margin.
    return object.WithArrayCopies(rect);
}

// Moving, resizing and turning

void uiAppPlacedObject::Move(const Point& position) {
    GetPlacedObject().SetPositionZX(position.x, position.y);
}

void uiAppPlacedObject::Rotate(double angle) {
    GetPlacedObject().SetPosition(ktUnchanged, ktUnchanged, angle);
}

void uiAppPlacedObject::Resize(double width, double height, const Point& position) {
    GetPlacedObject().SetRotBounds(width, height, position.x, position.y);
}

void uiAppPlacedObject::Resize(const Rect& bounds) {
    // One axis after the other, so that constraints which hold the one do not take back the other.
    GetPlacedObject().SetBounds(bounds.left, bounds.right, ktUnchanged, ktUnchanged);
    GetPlacedObject().SetBounds(ktUnchanged, ktUnchanged, bounds.bottom, bounds.top);
}

void uiAppPlacedObject::GenerateMoveCommand(const Point& startPosition) {
    // The present angle is passed as the start angle, so only the position can differ.
    // GenerateRotateCommand does the reverse.
    GenerateMoveRotateCommand(startPosition, getAngle());
}

void uiAppPlacedObject::GenerateRotateCommand(double startAngle) {
    GenerateMoveRotateCommand(getPosition(), startAngle);
}

void uiAppPlacedObject::GenerateMoveRotateCommand(const Point& startPosition, double startAngle) {
    KTString statements = "";
    // Both calls are joined by a line break and run as one statement text. If neither value has
    // changed beyond the tolerance, nothing runs at all.
    if (!DoublesAreEqual(getAngle(), startAngle)) statements = SetAngleCall(GetPlacedObject());
    if (!DPointsAreEqual_(getPosition(), startPosition))
        statements += (statements.Empty() ? "" : "\n") + SetPositionCall(GetPlacedObject());
    if (!statements.Empty()) RunStatement(statements);
}

void uiAppPlacedObject::GenerateResizeCommand(const Rect& startBounds) {
    const Rect bounds = GetPlacedObject().GetBounds();
    if (DRectsAreEqual_(bounds, startBounds)) return;
    RunStatement(Call(GetPlacedObject().GetPath(), "setbounds", Real(bounds.left), Real(bounds.right),
                      Real(bounds.bottom), Real(bounds.top)));
}

void uiAppPlacedObject::GenerateResizeCommand(double startWidth, double startHeight, const Point& startPosition) {
    const ktAppPlacedObject& object = GetPlacedObject();
    // The width is the extent along z and the height that along x, in the same order as the start
    // values.
    const Point position = object.GetPosition(), size(object.GetExtentZ(), object.GetExtentX());
    if (DPointsAreEqual_(size, {startWidth, startHeight}) && DPointsAreEqual_(position, startPosition)) return;
    RunStatement(
        Call(object.GetPath(), "setrotbounds", Real(size.x), Real(size.y), Real(position.x), Real(position.y)) + ";");
}

// A document reports the change of a whole group once. Constraints, though, must see each object that is resized.
void uiAppPlacedObject::RaiseStartPropertyChanges(bool* abandon) {
    ktDevice* document = GetPlacedObject().GetDevice();
    if (!document) return;
    // The listeners receive the caller's flag through the event, before any notice of a change
    // goes out.
    document->GetEventNode().RaiseEvent(KTEVT_START_PROP_CHANGES, document, abandon);
    if (document->HasConstraints()) return;
    document->NotifyWillChange(true);
    document->NotifyPropWillChange(true);
}

void uiAppPlacedObject::RaiseFinishPropertyChanges() {
    ktDevice* document = GetPlacedObject().GetDevice();
    if (!document) return;
    // Mirrors RaiseStartPropertyChanges in reverse order. The document is asked again about
    // constraints, so the answer must not change between the two calls, or the notices would not
    // pair up.
    if (!document->HasConstraints()) {
        document->NotifyPropChanged(true);
        document->NotifyChanged(true);
    }
    document->GetEventNode().RaiseEvent(KTEVT_FINISH_PROP_CHANGES, document);
}

void uiAppPlacedObject::SaveDragStart() {
    uiAppObject::SaveDragStart();
    // Edges from an earlier drag may be out of date, since other objects can have moved since
    // then.
    snapEdges_.reset();
}

void uiAppPlacedObject::RestoreDragStart() {
    uiAppObject::RestoreDragStart();
    Move(getPosition());  // a derived view brings along what hangs on the object
}

void uiAppPlacedObject::ForgetDragStart() {
    uiAppObject::ForgetDragStart();
    snapEdges_.reset();
}

// The handle of an array

bool uiAppPlacedObject::IsArrayHandle(int handle) const {
    return handle == kArrayHandle && GetPlacedObject().GetNumArrayAxes() > 0;
}

std::vector<Point> uiAppPlacedObject::GetEditHandles() const {
    const ktAppPlacedObject& object = GetPlacedObject();
    if (object.GetNumArrayAxes() == 0) return {};
    // In an array the handle lies at the far end of both spans. Otherwise it stands 8 pixels from
    // the rotation centre at 45 degrees to the object's axes, about 5.7 pixels along each, so that
    // it does not cover the centre.
    const Point offset = object.IsArray()
                             ? ktGetPointAlong(object.GetAxis1Span(), object.GetAxis2Span(), 1)
                             : ktRotateDegrees({PixelsToDistance(kArrayHandleOffset, 45), 0}, getAngle() + 45);
    return {ktGetPointAlong(getRotationCentre(), offset, 1)};
}

void uiAppPlacedObject::OnStartEditHandleDrag(int handle, bool alt, bool) {
    // Alt is read at the press and settles for the whole drag whether spacing or number changes.
    // The start values are what GenerateEditHandleCommand compares with.
    if (IsArrayHandle(handle)) arrayDrag_ = {alt, CountsOf(GetPlacedObject()), StoredSpacingsOf(GetPlacedObject())};
}

void uiAppPlacedObject::MoveEditHandle(int handle, const Point& point, bool ctrl, bool) {
    if (!IsArrayHandle(handle)) return;
    ktAppPlacedObject& object = GetPlacedObject();
    // Both points are taken into the object's own coordinates, so x runs along the first axis and
    // y along the second even when the object is turned.
    const Point span =
        ktGetVector(object.GetPlacement().ToObj(getRotationCentre()), object.GetPlacement().ToObj(point));
    if (arrayDrag_.changesSpacing) {
        DragArraySpacing(1, span.x, !ctrl);
        DragArraySpacing(2, span.y, !ctrl);
        return;
    }

    const Point spacing(object.GetAxis1Spacing(), object.GetAxis2Spacing());
    // The number of copies comes from a division by the spacing.
    if (spacing.x == 0 || spacing.y == 0) return;
    const auto setCount = [&](int axis, double steps) {
        // With a spacing of 10, a span of 27 gives 2.7 steps, rounded to 3, and so 4 copies. A
        // span of -12 gives 0, which is raised to 1. The limits apply before the cast, so a huge
        // span cannot overflow the integer.
        const int count = static_cast<int>(std::clamp(std::round(steps) + 1, 1.0, kMostDraggedCopies));
        // An axis that the object lacks is skipped, and so is a count that stays the same, since
        // most moves of the pointer do not reach the next step.
        if (axis <= object.GetNumArrayAxes() && count != CountsOf(object)[axis - 1])
            object.SetAxisNumObjects(axis, count);
    };
    setCount(1, span.x / spacing.x);
    setCount(2, span.y / spacing.y);
}

void uiAppPlacedObject::DragArraySpacing(int axis, double span, bool snap) {
    ktAppPlacedObject& object = GetPlacedObject();
    const int count = CountsOf(object)[axis - 1];
    // A single copy has no gap to stretch, and the division below would be by zero.
    if (count < 2) return;
    const double direction = axis == 1 ? 0 : 90;
    const double ownSize = axis == 1 ? object.GetDefaultAxis1Spacing() : object.GetDefaultAxis2Spacing();
    const double startSpacing = arrayDrag_.startSpacings[axis - 1];
    // Without snapping the reach is 0, and no distance is less than that, so both tests below
    // fail.
    const double reach = snap ? PixelsToDistance(uiSnapEdges::kReach, direction) : 0;

    // Four copies have three gaps, so a span of 30 gives a spacing of 10. The least size keeps the
    // copies from collapsing onto each other or changing sides.
    double spacing = std::max(span / (count - 1), PixelsToDistance(kLeastSize, direction));
    // The own size is tried first and wins when the start spacing is within reach too. With an own
    // size of 10 and a reach of 0.8, a spacing of 10.5 becomes 0 and one of 11 stays.
    if (std::abs(spacing - ownSize) < reach)
        spacing = 0;  // which stands for the object's own size
    else if (std::abs(spacing - startSpacing) < reach)
        spacing = startSpacing;
    object.SetAxisSpacing(axis, spacing);
}

void uiAppPlacedObject::GenerateEditHandleCommand(int handle) {
    if (!IsArrayHandle(handle)) return;
    const ktAppPlacedObject& object = GetPlacedObject();
    // Builds the name of the call from what has changed. Counts that go from 1 and 1 to 4 and 1
    // run "setaxis1numobjects" with 4; if they end at 4 and 3, one "setaxisnumobjects" sets both.
    // Without a difference nothing runs.
    const auto run = [&](const KTString& what, const auto& start, const auto& now, const auto& write) {
        const bool first = !DoublesAreEqual(start[0], now[0]), second = !DoublesAreEqual(start[1], now[1]);
        if (first && second)
            RunStatement(Call(object.GetPath(), "setaxis" + what, write(now[0]), write(now[1])));
        else if (first || second)
            RunStatement(Call(object.GetPath(), (first ? "setaxis1" : "setaxis2") + what, write(now[first ? 0 : 1])));
    };
    if (arrayDrag_.changesSpacing)
        run("spacing", arrayDrag_.startSpacings, StoredSpacingsOf(object), Real);
    else
        run("numobjects", arrayDrag_.startCounts, CountsOf(object), std::identity());
}

KTString uiAppPlacedObject::GetEditHandleHelp(int handle) const {
    if (GetPlacedObject().GetNumArrayAxes() == 0) return uiAppObject::GetEditHandleHelp(handle);
    return handle == kArrayHandle ? "Alt or Ctrl+Shift: change the array spacing, Ctrl: no snapping" : "";
}

wxBitmap uiAppPlacedObject::GetEditHandleBitmap(int handle) const {
    return IsArrayHandle(handle) ? ktGetBitmap("IDB_array", nullptr) : wxBitmap();
}

// Snapping and aligning

void uiAppPlacedObject::SnapToEdges(ktMatrixStack& stack, uiSnapEdges& edges) const {
    // An object that is being dragged must not snap to its own edges.
    if (edges.IsExcluded(this)) return;
    const KTPlacement& placement = GetPlacedObject().GetPlacement();
    for (int side = 1; side <= GetSnapEdgeCount(); ++side) {
        Point start, end;
        GetSnapEdge(side, start, end);
        // An edge is given in the object's coordinates. The placement takes it to those of the
        // parent, and the stack from there to the canvas.
        edges.Add(stack.ToAbs(placement.ToAbs(start)), stack.ToAbs(placement.ToAbs(end)));
    }
}

const uiSnapEdges& uiAppPlacedObject::GetEdgesToSnapTo() {
    // Needs a canvas, so it may only be called for a view that lies on one. Later moves of the
    // same drag reuse the collected edges.
    if (!snapEdges_) snapEdges_ = std::make_unique<uiSnapEdges>(*GetCanvas(), this);
    return *snapEdges_;
}

void uiAppPlacedObject::MoveSnapPoint(int side, const Point& target) {
    const std::optional<uiEdgePoint> edge = GetEdgesToSnapTo().FindNearest(target);
    Point start, end;
    GetSnapEdge(side, start, end);
    double angle = getAngle();
    // Half a turn is added so that the side runs against the edge that it meets. For an edge at 90
    // degrees and a side at 0 the angle is 270, which turns the side to 270, opposite to 90.
    if (edge && !DPointsAreEqual_(start, end))
        angle = ktGetAngleDegrees(edge->start, edge->end) - ktGetAngleDegrees(start, end) + 180;
    // The position is chosen so that the turned snap point falls on the target. A snap point of
    // (2, 0) turned by 180 degrees becomes (-2, 0), so a target of (10, 10) needs the position
    // (12, 10).
    const Point position = ktGetVector(ktRotateDegrees(GetSnapPoint(side), angle), edge ? edge->point : target);
    GetPlacedObject().SetPosition(position.x, position.y, angle);
}

void uiAppPlacedObject::MoveSide(int side, const Point& point) {
    ktAppPlacedObject& object = GetPlacedObject();
    const int corners = object.GetNumCorners();
    if (side < 1 || side > corners) return;
    const KTPlacement& placement = object.GetPlacement();
    // The pointer is taken into the object's coordinates, moved onto the way of the side, and
    // brought back to the canvas.
    const Point proposed = placement.ToAbs(uiSide(object, corners, side).ProjectOnWay(placement.ToObj(point)));
    const double leastZ = PixelsToDistance(kLeastSize, 0), leastX = PixelsToDistance(kLeastSize, 90);

    std::optional<double> direction;
    // A side that cannot turn may only snap to edges parallel to it, so its angle on the canvas is
    // given. Otherwise the direction stays empty and edges of any angle are considered.
    if (!object.CanTurnSides())
        direction = getAngle() + ktGetAngleDegrees(object.GetCorner(side),
                                                   object.GetCorner(ktGetIncrementInRange(side, 1, corners)));
    const std::optional<uiEdgePoint> edge = GetEdgesToSnapTo().FindNearest(proposed, direction);
    // A side that keeps its angle just moves to the point on the edge. One that can turn is laid
    // onto the edge by the call inside the condition below; only if that is refused, or no edge is
    // near, does the side go to the proposed point.
    if (edge && direction)
        object.MoveSide(side, edge->point, leastZ, leastX);
    else if (!edge ||
             !object.MoveSideOntoEdge(side, edge->point, ktGetAngleDegrees(edge->start, edge->end), leastZ, leastX))
        object.MoveSide(side, proposed, leastZ, leastX);
}

// Menus

void uiAppPlacedObject::OnRemove(uiCanvas&) {
    const ktDevice* document = GetPlacedObject().GetDevice();
    // The view does not detach the object itself but runs a statement that names it by its index.
    // The statement may delete this view, so nothing may follow it.
    if (document) RunStatement(Call(document->GetPath(), "removeobject", document->GetObjectIndex(&GetPlacedObject())));
}

wxMenu* uiAppPlacedObject::GetRightClickMenu(const Point& point) {
    // Stored before the menu is fetched. In a cut it is the point of the plan, not that of the
    // window.
    msRightClickPosition = GetMenuPosition(point);
    return getMenu();
}

Point uiAppPlacedObject::GetMenuPosition(const Point& point) const {
    return InPlan(section_, point);
}
