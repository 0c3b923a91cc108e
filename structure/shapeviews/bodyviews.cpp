/*
 * Connects the views of the bodies with FsBodyCut and with their property sheets. The section
 * functions serve the template uiFsBody: its hit test and its drawing each build the cut afresh
 * through FsGetSectionCut, so no cut is stored that could go stale when the shape or section
 * changes. In the plan, the footprint comes from the inherited figure, and the relief arrows show
 * which way the surface falls.
 */
#include "structure/shapeviews/bodyviews.h"

#include "common/geometry/vectors.h"
#include "editor/frame/kteditorframe.h"
#include "editor/placed/ktsection.h"
#include "structure/shapes/fsboxes.h"
#include "structure/shapes/fsellipses.h"
#include "structure/shapesheets/fsshapesheets.h"
#include "ui/canvas/drawoptions.h"

// The parent named is the view of the footprint, as the template uiFsBody between them declares no
// class of its own.
KT_IMPLEMENT_CLASS(uiFsCuboid, uiFsRectangle)
KT_IMPLEMENT_CLASS(uiFsCylinder, uiFsRectangle)
KT_IMPLEMENT_CLASS(uiFsRightPrism, uiFsRectangle)
KT_IMPLEMENT_CLASS(uiFsPyramid, uiFsRectangle)
KT_IMPLEMENT_CLASS(uiFsEllipsoid, uiFsEllipse)
KT_IMPLEMENT_CLASS(uiFsTruncatedEllipsoidZX, uiFsEllipsoid)
KT_IMPLEMENT_CLASS(uiFsTruncatedEllipsoidY, uiFsEllipsoid)

using Point = PointT<double>;
using Sheet = std::unique_ptr<ktPropertyEditor>;

// Along a section

FsBodyCut FsGetSectionCut(const uiFsShape& view, const ktMatrixStack& stack) {
    const ktSection* section = view.GetSection();
    // A section of length 0 has no direction to cut along.
    if (!section || section->GetAxisLength() == 0) return {};
    const auto localPointAt = [&](double distance) {
        return view.GetShape().GetPlacement().ToObj(stack.ToObj(section->GetPointAt(distance)));
    };
    // The points at distances 0 and 1 give the direction. FsBodyCut needs a unit vector, so the
    // two transforms must keep these points 1 apart.
    return {view.GetShape(), localPointAt(0), ktGetVector(localPointAt(0), localPointAt(1))};
}

bool FsIsSectionCutHit(const uiFsShape& view, const ktMatrixStack& stack, const Point& point) {
    const ktEditorFrame* frame = view.GetEditorFrame();
    // Without a frame there is no preview to hide the body. The cut is worked out only if the
    // preview is not shown.
    return !(frame && frame->IsPreviewShown()) && FsGetSectionCut(view, stack).Contains(point);
}

void FsDrawSectionCut(const uiFsShape& view, uiDrawOptions& options) {
    const FsBodyCut cut = FsGetSectionCut(view, options.getMatrixStack());
    // An ellipse cut off by a window fails this test and is drawn as a polygon. So does a missing
    // cut, whose outline is empty.
    if (cut.IsEllipse()) return options.UCS_DrawEllipseAbs(cut.GetBounds());
    const RectTransform& transform = options.getRectTransform();
    std::vector<Point> outline = cut.GetOutline(uiGetHitTolerance(transform));
    for (Point& point : outline) point = transform.ToDevAccurate(point);
    // Tells straight figures from curves. A pyramid has at most 6 corners, two on its face and
    // four on its slopes, while one arc of an ellipse has at least 7 points, because GetOutline
    // takes no fewer than 6 steps. Lowering that limit would break the distinction.
    constexpr std::size_t kMostCorners = 6;
    options.Painter().DrawPolygon(outline, outline.size() > kMostCorners ? ktPixelPainter::Vertices::kExact
                                                                         : ktPixelPainter::Vertices::kOnPixels);
}

// In the plan

void uiFsCylinder::DrawRelief(uiDrawOptions& options) {
    // A quarter of the size lies halfway between the middle and the edge. The axis runs along z,
    // so the arrows point away from it on both sides.
    const double z = GetShape().GetSizeZ() / 4, x = GetShape().GetSizeX() / 4;
    for (const Point& point : {Point(-z, x), Point(z, x), Point(-z, -x), Point(z, -x)})
        DrawDownhillArrow(options, point, point.y > 0 ? 90 : 270);
}

void uiFsRightPrism::DrawRelief(uiDrawOptions& options) {
    // The slope has one direction, so the four arrows agree. The height of an upward prism grows
    // with x, as in CutPointedBox, so downhill is 270.
    const double z = GetShape().GetSizeZ() / 4, x = GetShape().GetSizeX() / 4;
    for (const Point& point : {Point(-z, x), Point(z, x), Point(-z, -x), Point(z, -x)})
        DrawDownhillArrow(options, point, static_cast<FsRightPrism&>(GetShape()).upward ? 270 : 90);
}

void uiFsPyramid::DrawFigure(uiDrawOptions& options) {
    uiFsRectangle::DrawFigure(options);
    // The diagonals are the edges between the four slopes, which meet at the apex.
    options.UCS_DrawLine(GetShape().GetCorner(1), GetShape().GetCorner(3));
    options.UCS_DrawLine(GetShape().GetCorner(2), GetShape().GetCorner(4));
}

void uiFsPyramid::DrawRelief(uiDrawOptions& options) {
    const double z = GetShape().GetSizeZ() / 4, x = GetShape().GetSizeX() / 4;
    // Downhill leads away from the centre on an upward pyramid. The half turn points the arrows
    // inwards for a downward one: the arrow at (0, x) changes from 90 to 270.
    const double turn = static_cast<FsPyramid&>(GetShape()).upward ? 0 : 180;
    for (const Point& point : {Point(z, 0), Point(0, x), Point(-z, 0), Point(0, -x)})
        DrawDownhillArrow(options, point, ktGetAngleDegrees(point) + turn);
}

// The sheets

Sheet uiFsCuboid::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    return NewSheet<FsCuboidPropEditor, FsCuboid>(parent, position, copy);
}

Sheet uiFsCylinder::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    return NewSheet<FsCylinderPropEditor, FsCylinder>(parent, position, copy);
}

Sheet uiFsRightPrism::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    return NewSheet<FsRightPrismPropEditor, FsRightPrism>(parent, position, copy);
}

Sheet uiFsPyramid::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    return NewSheet<FsPyramidPropEditor, FsPyramid>(parent, position, copy);
}

Sheet uiFsEllipsoid::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    return NewSheet<FsEllipsoidPropEditor, FsEllipsoid>(parent, position, copy);
}

// A lens needs its own override as well, or it would open the sheet of the whole ellipsoid.
Sheet uiFsTruncatedEllipsoidZX::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    return NewSheet<FsTruncatedEllipsoidZXPropEditor, FsTruncatedEllipsoidZX>(parent, position, copy);
}

Sheet uiFsTruncatedEllipsoidY::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    return NewSheet<FsTruncatedEllipsoidYPropEditor, FsTruncatedEllipsoidY>(parent, position, copy);
}
