// The 3D view of an array chart: the box with its walls and numbers, and the flat layers in it.

#include <algorithm>
#include <cmath>

#include "ui/charts/maps/vzarrayw.h"

namespace {

// Both graphs that Plot3D opens use these options, so that the surface lands in the same box as
// the walls.
constexpr int kBoxGraph =
    kvzLayoutBox3D | kvzGraphNoFrame | kvzGraphNoClipping | kvzGraphXTicksOutside | kvzGraphYTicksOutside;
// The walls carry grid lines alone; LabelBox adds the numbers on edges that it picks.
constexpr int kGridOnly = kvzAxisGrid | kvzAxisNoTicks | kvzAxisNoNumbers;

void OutlinePlot(vzPlotraneW& widget) {
    const auto [left, top, right, bottom] = widget.PlotRect();
    widget.SelectPen(widget.AxisPen(kvzX));
    widget.Rectangle(left, top, right, bottom);
}

}  // namespace

vzArrayW::FaceShow vzArrayW::CalcFaceShow() const {
    const vzProjection projection(*this);
    // The signed area that a face covers on the widget.
    const auto area = [&](int firstAxis, int firstSide, int secondAxis, int secondSide) {
        const vzPoint3D u = projection.Step(firstAxis), v = projection.Step(secondAxis);
        // The cross product of two projected steps. Its sign flips when the face is seen from its
        // other side, and its size tells how openly the face lies to the viewer. Steps of (2, 0)
        // and (0, 3) with sides of 1 give 6.
        return (u[kvzX] * v[kvzY] - u[kvzY] * v[kvzX]) * firstSide * secondSide;
    };
    const int width = box_.right - box_.left, height = box_.bottom - box_.top, depth = box_.farZ - box_.nearZ;
    const double top = area(kvzX, -width, kvzZ, depth);
    const double front = area(kvzX, -width, kvzY, height);
    const double right = area(kvzY, -height, kvzZ, depth);

    // The signs pick the three faces behind the contents; seen from below, the floor is the top
    // face. The sizes decide which of two faces has more room for the numbers of a shared axis.
    // With areas of 500 for front, 300 for top and 400 for right, all three flags are true.
    return {.floor = top < 0 ? kvzTopFace : kvzBottomFace,
            .backWall = front < 0 ? kvzFarFace : kvzNearFace,
            .sideWall = right < 0 ? kvzRightFace : kvzLeftFace,
            .xUpright = std::abs(front) > std::abs(top),
            .valueOnFront = std::abs(front) > std::abs(right),
            .yUpright = std::abs(right) > std::abs(top)};
}

void vzArrayW::Plot3D(int drawSurface) {
    if (!Check()) return;
    const vzMeshProperties& mesh = cfg_->meshProp;
    const vzGouraudProperties& shaded = cfg_->gorProp;
    const bool isMesh = cfg_->type3d == kvzMeshView;
    const LookScope look(*this, isMesh ? mesh.axisPlanesColour : shaded.axisPlanesColour,
                         isMesh ? mesh.widgetColour : shaded.widgetColour, TableColour(kvzPlotBackground));
    vzColour wall = isMesh ? mesh.wallColour : shaded.wallColour;
    // Either setting is enough: a wall colour that is transparent already stays so.
    wall.transparent |= isMesh ? mesh.areWallsTransparent : shaded.wallsAreTransparent;

    BoxSpans spans{XSpan(), ValueSpan(), YSpan(cfg_->logZ)};
    // Swapping the ends inverts an axis. Walls, labels, layers and surface all take these spans,
    // so it has to happen before the first of them is drawn.
    if (cfg_->invertX) std::swap(spans.x.from, spans.x.to);
    if (cfg_->invertY) std::swap(spans.value.from, spans.value.to);
    if (cfg_->invertZ) std::swap(spans.y.from, spans.y.to);

    InitGraph(true);
    SetDefaultCursor(1);
    OpenGraph(kBoxGraph | ((isMesh ? mesh.isTransparent : shaded.widgetIsTransparent) ? kvzGraphNoBackground : 0));
    const FaceShow faces = CalcFaceShow();
    DrawWalls(faces, spans, wall);
    LabelBox(faces, spans);
    RemarkOnGaps(z_.CountNotFinite(), false);
    CloseGraph();

    // What is drawn later covers what came before, so the order runs from back to front: walls,
    // bottom layers, surface, lid, top layers.
    DrawLayers(kvzLayerAtBottom, faces.floor, spans);

    // A background here would paint over the walls and the bottom layers.
    OpenGraph(kBoxGraph | kvzGraphNoBackground);
    // The values run up the box along kvzY, and the y of the array runs into its depth along kvzZ.
    // The order in the list must follow that of the axis numbers.
    for (int axis = kvzX; const Span& span : {spans.x, spans.value, spans.y})
        SetAxisScale3D(vzNarrow(span.from), vzNarrow(span.to), axis++, span.LogOption());
    if (drawSurface) cfg_->type3d == kvzGouraudView ? DoGouraud() : DoMesh();
    DrawLid(faces);
    CloseGraph();

    DrawLayers(kvzLayerOnTop, vzOpposite(faces.floor), spans);
    End();
    RefreshWidget();
}

/// The edges of the box are shorter than flat axes and get fewer numbers.
double vzArrayW::BoxStep(int axis) const {
    // Ten default intervals become -7.
    return -0.7 * DefaultIntervals(axis);
}

void vzArrayW::DrawWalls(const FaceShow& faces, const BoxSpans& spans, vzColour wall) {
    const auto draw = [&](vzFace face, const Span& across, int acrossAxis, const Span& up, int upAxis) {
        // Until DeselectProjectPlane, flat drawing within plotRect_ lands on this face, so the
        // same calls serve all three walls. The fill comes first, as it would hide grid and
        // outline.
        SelectFace(face);
        SetFillStyleA(wall, -1, kvzScratchFill);
        SelectPen(-1);
        FillRectangle(plotRect_.left, plotRect_.top, plotRect_.right, plotRect_.bottom);
        SetXAxis(across.from, across.to, BoxStep(acrossAxis), "", across.LogOption() | kGridOnly, -1);
        SetYAxis(up.from, up.to, BoxStep(upAxis), "", up.LogOption() | kGridOnly, -1);
        OutlinePlot(*this);
        DeselectProjectPlane();
    };
    draw(faces.floor, spans.x, kvzX, spans.y, kvzZ);
    draw(faces.backWall, spans.x, kvzX, spans.value, kvzY);
    draw(faces.sideWall, spans.y, kvzZ, spans.value, kvzY);
}

void vzArrayW::LabelBox(const FaceShow& faces, const BoxSpans& spans) {
    // An axis runs across or up its face, at the near or the far side of it.
    const auto label = [&](const Span& span, int boxAxis, vzFace face, bool across, bool farSide) {
        SelectFace(face);
        int mirrorAcross, mirrorDown;
        // Text on a face that is seen from behind would appear mirrored; these flags turn it
        // round. The style is reset below so that later text is not affected.
        PlaneTextDirection(mirrorAcross, mirrorDown);
        SetTextStyle(-1, 0, 0, mirrorAcross | mirrorDown);
        if (across)
            SetXAxis(span.from, span.to, BoxStep(boxAxis), span.label, span.LogOption() | (farSide ? kvzAxisTop : 0),
                     -1);
        else
            SetYAxis(span.from, span.to, BoxStep(boxAxis), span.label, span.LogOption() | (farSide ? kvzAxisRight : 0),
                     -1);
        SetTextStyle(-1, 0, 0, 0);
        DeselectProjectPlane();
    };
    // The faces towards the viewer, opposite the walls.
    const vzFace front = vzOpposite(faces.backWall), side = vzOpposite(faces.sideWall);
    const bool floorOnTop = faces.floor == kvzTopFace;

    // If the numbers of both x and y hung below the box, they would collide at its front corner.
    const bool xHangs = faces.xUpright && faces.valueOnFront;
    // At most one of x and y hangs on an upright face. With areas of 500 for front, 300 for top
    // and 400 for right, x goes on the front face and y along the edge of the box through ZAxis3D.
    // With 600 for right, the roles change: x goes through XAxis3D and y on the side face. If the
    // top is the largest, both lie on the floor.
    if (xHangs)
        label(spans.x, kvzX, front, true, floorOnTop);
    else if (faces.yUpright)
        XAxis3D(vzNarrow(spans.x.from), vzNarrow(spans.x.to), vzNarrow(BoxStep(kvzX)), spans.x.label,
                spans.x.LogOption() | (floorOnTop ? kvzAxisTop : 0) | (front == kvzFarFace ? kvzAxisFar : 0), -1);
    else
        label(spans.x, kvzX, faces.floor, true, front == kvzFarFace);
    if (xHangs)
        ZAxis3D(vzNarrow(spans.y.from), vzNarrow(spans.y.to), vzNarrow(BoxStep(kvzZ)), spans.y.label,
                spans.y.LogOption() | (floorOnTop ? kvzAxisTop : 0) | (side == kvzRightFace ? kvzAxisRight : 0), -1);
    else if (faces.yUpright)
        label(spans.y, kvzZ, side, true, floorOnTop);
    else
        label(spans.y, kvzZ, faces.floor, false, side == kvzRightFace);
    // The numbers stand where the chosen face meets a wall, at the outline of the box, and not at
    // the corner nearest to the viewer.
    if (faces.valueOnFront)
        label(spans.value, kvzY, front, false, faces.sideWall == kvzRightFace);
    else
        label(spans.value, kvzY, side, false, faces.backWall == kvzFarFace);
}

void vzArrayW::DrawLayers(int position, vzFace face, const BoxSpans& spans) {
    const bool withMap = cfg_->isColourMapShown && cfg_->colourMapPosition == position;
    if (withMap) {
        SelectFace(face);
        PlotLayer(kvzPlotColourMap, false, Ground::kOwn, spans.x, spans.y);
    }
    if (cfg_->isContourShown && cfg_->contourPosition == position) {
        SelectFace(face);
        // Contours must not cover the colour map just drawn on the same face, and on top they must
        // leave the view into the box open.
        const Ground ground = withMap || position == kvzLayerOnTop ? Ground::kSeeThrough : Ground::kOwn;
        PlotLayer(kvzPlotContours, false, ground, spans.x, spans.y);
    }
    DeselectProjectPlane();
}

/// The edges that carry the layers on top, if there are any.
void vzArrayW::DrawLid(const FaceShow& faces) {
    const bool mapOnTop = cfg_->isColourMapShown && cfg_->colourMapPosition == kvzLayerOnTop;
    const bool contoursOnTop = cfg_->isContourShown && cfg_->contourPosition == kvzLayerOnTop;
    if (!mapOnTop && !contoursOnTop) return;
    // The back wall is left out: outlining the face opposite it would add nothing that carries the
    // lid's side and top edges.
    for (const vzFace face : {faces.sideWall, faces.floor}) {
        SelectFace(vzOpposite(face));
        OutlinePlot(*this);
    }
    DeselectProjectPlane();
}
