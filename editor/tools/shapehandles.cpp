// The handles of a shape editor: where they lie, how they look, and the cursor and help over each.

#include <wx/bitmap.h>
#include <wx/dc.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "editor/tools/uishapeeditor.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"

namespace {

using Point = PointT<double>;

// In pixels
constexpr int kHalfHandle = 3;
constexpr int kHandleGap = 5;  ///< from a corner; the handles of the sides lie one further out
// How far a handle extends from the rectangle: a side handle lies 5 + 1 = 6 pixels out, and half
// its width adds 3, which makes 9.
constexpr int kHandleMargin = 9;
// The radius of a circle, whereas kEditReach is measured along each axis and so describes a
// square.
constexpr int kResizeReach = 7;
constexpr int kEditReach = 6;
/// A minor handle has to be nearer by this than others are.
constexpr int kMinorHandicap = 3;

/// Which way each resize handle lies from the centre.
constexpr std::array<Point, 8> kOutwards{{{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}}};

/// For a direction on the screen [degrees].
const char* DoubleArrowFor(double direction) {
    // Upper limits of the sectors, in rising order, so the first that exceeds the angle decides.
    // Half a turn is enough because a double arrow looks the same when turned by 180 degrees.
    constexpr std::pair<double, const char*> kUpTo[] = {
        {13.3, "IDC_double_arrow_0"},    {35.8, "IDC_double_arrow_27"},   {54.2, "IDC_double_arrow_45"},
        {76.7, "IDC_double_arrow_63"},   {103.3, "IDC_double_arrow_90"},  {125.8, "IDC_double_arrow_117"},
        {144.2, "IDC_double_arrow_135"}, {166.7, "IDC_double_arrow_153"},
    };
    for (const auto& [limit, name] : kUpTo)
        if (ktLimitAngle(direction, 180) < limit) return name;
    // Angles from 166.7 up to 180 are close to horizontal again: 170 passes every limit and gets
    // the first arrow.
    return kUpTo[0].second;
}

/// `pixel` is the length of one pixel along each axis of the rectangle.
Point HandlePlace(const RectT<double>& rect, int handle, const Point& pixel) {
    // Even handles belong to sides, odd ones to corners. For a rectangle from (0, 0) to (100, 40)
    // and pixels of 0.5, handle 0 lies at (103, 20) and handle 1 at (102.5, 42.5). The rectangle
    // must be normalized, or a negative width would pull the handles inwards.
    const Point outwards = kOutwards[handle], centre = rect.getCentre();
    const double gap = handle % 2 ? kHandleGap : kHandleGap + 1;
    return {centre.x + outwards.x * (rect.Width() / 2 + gap * pixel.x),
            centre.y + outwards.y * (rect.Height() / 2 + gap * pixel.y)};
}

// Stores the place twice: hit tests and upright handles use the pixel, turned handles are drawn
// from the exact position.
void PlaceHandle(uiResizeHandleInfo& handle, const Point& position, const RectTransform& transform) {
    const DevPoint pixel = transform.ToDev(position);
    handle.position = position;
    handle.x = pixel.x;
    handle.y = pixel.y;
}

// Both limits are exclusive: 5 pixels off along either axis still counts, 6 does not.
bool IsWithinEditReach(const wxPoint& a, const wxPoint& b) {
    return std::abs(a.x - b.x) < kEditReach && std::abs(a.y - b.y) < kEditReach;
}

void DrawEditHandles(uiDrawOptions& options, const uiAppObject& view) {
    wxDC& dc = *options.getDC();
    // Changes nothing yet, but puts the present pen back at the end, whatever pens the handles are
    // drawn with.
    const wxDCPenChanger keepPen(dc, dc.GetPen());
    for (int handle = 0; const Point& point : view.GetEditHandles()) {
        const wxPoint pixel = options.getRectTransform().ToDev(point);
        // Handles count from 1, so the number is raised before its first use. A disabled handle is
        // marked as such even if the view has a picture for it.
        if (!view.IsEditHandleEnabled(++handle))
            ktDrawDisabledHandle(&dc, pixel);
        else if (const wxBitmap picture = view.GetEditHandleBitmap(handle); picture.IsOk())
            options.UCS_DrawBitmapCentered(picture, point);
        else
            ktDrawDeformHandle(&dc, pixel);
    }
}

}  // namespace

// Where they lie

bool uiShapeEditorBase::IsEditeeTurned() const {
    // The remainder is taken to the nearest multiple of 90, so 270 gives 0 and 89.999999 gives
    // about -0.000001; both count as upright. Without a sole editee the answer is false, and the
    // handles surround the common upright rectangle.
    constexpr double kTolerance = 1e-5;
    const UICObject* object = GetSoleEditee();
    return object && std::abs(std::remainder(object->getAngle(), 90)) > kTolerance;
}

uiResizeHandlesInfo uiShapeEditorBase::ComputeResizeHandles(const RectTransform& transform) const {
    if (IsEditeeTurned()) return ComputeTurnedHandles(transform);
    const RectT<double> rect = ktGetNormalRect(GetEditeeResizeRect());
    // Taken for each axis separately, because the two scales may differ.
    const Point pixel(transform.ToUsrDistanceX(1), transform.ToUsrDistanceY(1));
    uiResizeHandlesInfo info;
    for (int i = 0; uiResizeHandleInfo & handle : info.handles) {
        PlaceHandle(handle, HandlePlace(rect, i, pixel), transform);
        // The step of i comes last, after HandlePlace has used it. Handle 5 asks for 225 degrees
        // and shares its arrow with handle 1, opposite.
        handle.cursor = &GetNamedCursor(DoubleArrowFor(45 * i++));
    }
    return info;
}

// Needs a sole editee, which IsEditeeTurned has made sure of. The places are worked out in the
// object's own coordinates, where its rectangle is upright, and then turned and moved by toAbs.
uiResizeHandlesInfo uiShapeEditorBase::ComputeTurnedHandles(const RectTransform& transform) const {
    const UICObject& object = *GetSoleEditee();
    const double angle = object.getAngle();
    const ktTransformMatrix toAbs(angle, object.getPosition().x, object.getPosition().y);
    const RectT<double> rect = ktGetNormalRect(object.getObjBoundingRect());
    // The length of a pixel along the object's own axes, so that the gaps keep their size on the
    // screen at any angle.
    const Point pixel(transform.ToUsrDistanceDegrees(1, angle), transform.ToUsrDistanceDegrees(1, angle + 90));
    // The axes may have different scales, so a corner's direction on the screen is the mean of its neighbours'.
    const auto directionOfSide = [&](int handle) { return transform.ToDevAngle(angle + 45 * handle); };

    uiResizeHandlesInfo info;
    info.rotated = 1;
    info.angle = angle;
    // One rectangle serves all eight handles; DrawResizeHandles moves and turns it to each
    // position.
    ktGrowRect(info.handleRect, kHalfHandle * pixel.x, kHalfHandle * pixel.y);
    for (int i = 0; i < std::ssize(info.handles); ++i) {
        PlaceHandle(info.handles[i], toAbs.Multiply(HandlePlace(rect, i, pixel)), transform);
        // For the last corner i + 1 is 8, a full turn on from side 0 and therefore the same
        // direction.
        info.handles[i].cursor = &GetNamedCursor(DoubleArrowFor(
            i % 2 ? ktGetMeanDegrees(directionOfSide(i - 1), directionOfSide(i + 1)) : directionOfSide(i)));
    }
    return info;
}

// Finds the nearest handle in reach. Resize handles are numbered from 0 and edit handles from 1,
// so an index means something only together with its kind. With nothing in reach the default Grip
// is returned.
uiShapeEditorBase::Grip uiShapeEditorBase::HitHandle(const wxPoint& pixel) const {
    const RectTransform& transform = getRectTransform();
    Grip nearest;
    double leastDistance = std::numeric_limits<double>::infinity();
    // Of two in one place the first is taken, such as a polygon's vertex and not the origin beneath it.
    const auto consider = [&](const Grip& grip, const wxPoint& place, int handicap = 0) {
        // The handicap only matters in a contest: a minor handle 2 pixels away counts as 5 and
        // loses to another at 4, but alone it is still taken.
        const double distance = ktGetDistance(pixel, place) + handicap;
        if (distance < leastDistance) nearest = grip, leastDistance = distance;
    };

    if (CanResizeEditee()) {
        const uiResizeHandlesInfo info = ComputeResizeHandles(transform);
        for (int i = 0; const uiResizeHandleInfo& handle : info.handles) {
            const wxPoint place(handle.x, handle.y);
            if (ktGetDistance(pixel, place) < kResizeReach)
                consider({Grip::kResizeHandle, i, true, handle.position, handle.cursor}, place);
            ++i;
        }
    }
    const uiAppObject* view = GetHandleOwner();
    if (!view) return nearest;
    for (int handle = 1; const Point& point : view->GetEditHandles()) {
        if (const wxPoint place = transform.ToDev(point); IsWithinEditReach(pixel, place))
            consider({Grip::kEditHandle, handle, view->IsEditHandleEnabled(handle), point}, place,
                     view->IsMinorEditHandle(handle) ? kMinorHandicap : 0);
        ++handle;
    }
    if (const wxPoint place = transform.ToDev(view->getPosition());
        view->ShowsRotationCentre() && IsWithinEditReach(pixel, place))
        consider({Grip::kRotationCentre, 0, true, view->getPosition()}, place);
    return nearest;
}

bool uiShapeEditorBase::IsEditeeHandleHit(const wxPoint& pixel) {
    return HitHandle(pixel).kind != Grip::kBody;
}

// A disabled edit handle is hit without being enabled, so this can be false where
// IsEditeeHandleHit is true.
bool uiShapeEditorBase::IsEditeeHandleEnabled(const wxPoint& pixel) {
    const Grip grip = HitHandle(pixel);
    return grip.kind != Grip::kBody && grip.enabled;
}

// How they look

RectT<double> uiShapeEditorBase::getInvalidateRect() const {
    RectT<double> rect = GetEditeeBoundingRect();
    // With no bounding rectangle there is nothing to put handles around, and growing an empty one
    // would add a patch that belongs to no object.
    if (rect == RectT<double>()) return GetEditeeInvalidateRect();
    ktGrowRect(rect, getRectTransform().ToUsrDistanceX(kHandleMargin),
               getRectTransform().ToUsrDistanceY(kHandleMargin));
    // The editee may paint beyond its handles, so both areas are joined.
    ktAccumulateRect(rect, GetEditeeInvalidateRect());
    return rect;
}

void uiShapeEditorBase::Draw(uiDrawOptions& options) {
    // Painted first, so that edit handles and the rotation centre end up on top where they
    // overlap.
    if (CanResizeEditee()) DrawResizeHandles(options);
    const uiAppObject* view = GetHandleOwner();
    if (!view) return;
    if (!view->HidesEditHandles()) DrawEditHandles(options, *view);
    if (view->ShowsRotationCentre())
        ktDrawRotationCentre(options.getDC(), options.getRectTransform().ToDev(view->getRotationCentre()));
}

void uiShapeEditorBase::DrawResizeHandles(uiDrawOptions& options) const {
    const uiResizeHandlesInfo info = ComputeResizeHandles(options.getRectTransform());
    // Too small for the dashes of a mark.
    const wxDCPenChanger rim(*options.getDC(), *wxBLACK_PEN);
    const wxDCBrushChanger fill(*options.getDC(), *wxWHITE_BRUSH);
    for (const uiResizeHandleInfo& handle : info.handles) {
        // Upright handles are drawn straight in pixels, 6 wide and 6 high. Turned ones go through
        // the matrix stack, and each push needs its pop, or the next handle would be placed
        // relative to this one.
        if (!info.rotated) {
            options.getDC()->DrawRectangle(handle.x - kHalfHandle, handle.y - kHalfHandle, 2 * kHalfHandle,
                                           2 * kHalfHandle);
            continue;
        }
        options.getMatrixStack().PushMatrix(info.angle, handle.position.x, handle.position.y);
        options.UCS_DrawRect(info.handleRect);
        options.getMatrixStack().PopMatrix();
    }
}

// Cursor and help

void uiShapeEditorBase::UpdateCursor(const wxPoint& pixel) {
    const Grip grip = HitHandle(pixel);
    // The editee itself is tested only when no handle is hit, since handles take precedence over
    // the body.
    ShowGrip(grip, grip.kind == Grip::kBody && IsEditeeHit(getCanvas().ToUsr(pixel)));
}

void uiShapeEditorBase::ShowGrip(const Grip& grip, bool overEditee) const {
    uiCanvas& canvas = getCanvas();
    const bool snaps = canvas.getSnapObjects();
    // Resize handles and the rotation centre keep this text; an edit handle replaces it with its
    // own.
    KTString help = snaps ? kSnappingHelp : "";
    switch (grip.kind) {
        // HitHandle gives a cursor to resize grips only, so the pointer may be followed here but
        // not for the other kinds.
        case Grip::kResizeHandle: canvas.SetCursor(*grip.cursor); break;
        case Grip::kRotationCentre: canvas.SetCursor(GetNamedCursor("IDC_circle")); break;
        case Grip::kEditHandle:
            canvas.SetCursor(grip.enabled ? GetNamedCursor("IDC_circle") : wxCursor(wxCURSOR_NO_ENTRY));
            // The index is looked up in the present handle owner, so the grip must have been found
            // on that same view. A disabled handle shows its help too.
            help = GetHandleOwner()->GetEditHandleHelp(grip.index);
            break;
        case Grip::kBody:
            canvas.SetCursor(overEditee ? *wxCROSS_CURSOR : *wxSTANDARD_CURSOR);
            // During a drag the text about selecting does not apply, so only the snapping help
            // remains, or none.
            if (IsDragging()) break;
            help = kSelectionHelp;
            if (snaps) help += kAndNoSnappingHelp;
            break;
    }
    ShowStatus(help);
}
