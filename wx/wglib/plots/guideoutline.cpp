/*
 * Draws the cross-section of a guide into a chart, with fills in rectangular and general guides
 * that follow the refractive index where it is known. The entry point picks a drawing function by
 * the guide's type, and that function makes a Drawing, which sets up the axes and restores the pen
 * when it goes out of scope. Corners in um pass through it to be clipped, turned and converted to
 * chart units. The range of indices has to be complete before the first shade is asked for. Later
 * fills cover earlier ones, so the order of drawing decides what stays visible.
 */
#include "wx/wglib/plots/guideoutline.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

#include "common/errors/kterror.h"
#include "ui/charts/engine/vzplotrane.h"
#include "wx/wglib/guides/fwguide.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/plots/crosssection.h"
#include "wx/wglib/shapes/mwgholeyfibre.h"
#include "wx/wglib/shapes/mwguide.h"

namespace {

constexpr int kDefaultPair = -1;
constexpr int kNoPen = -1;
constexpr int kCrossDiagonalHatch = 112;
constexpr int kFibreSegments = 100;

/// A drawing in progress: it gives the chart axes and a pen, and clips and turns what is drawn.
class Drawing {
public:
    // The angle becomes a complex number of length 1, so that turning a point is one
    // multiplication; 90 degrees gives i. The chart's current pen is noted here for the
    // destructor, before anything is drawn.
    Drawing(vzPlotraneW& chart, double xmin, double ymin, double xmax, double ymax, double angle, int flags, int pen,
            double cx, double cy)
        : chart_(chart),
          low_(xmin, ymin),
          high_(xmax, ymax),
          centre_(cx, cy),
          turn_(std::polar(1.0, angle * std::numbers::pi / 180)),
          flags_(flags),
          pen_(pen >= 0 ? pen : chart.PairPen(kDefaultPair)),
          penBefore_(chart.DrawingState().currentPen) {
        if (IsOverlay()) return;
        chart.SetXAxis(xmin, xmax, 0, kwgHorizontalTitle, 0, kDefaultPair);
        chart.SetYAxis(ymin, ymax, 0, kwgVerticalTitle, 0, kDefaultPair);
    }
    Drawing(const Drawing&) = delete;
    // Ending the chart belongs to whoever set up its axes, so an overlay leaves it open for its
    // caller.
    ~Drawing() {
        chart_.SelectPen(penBefore_);
        if (!IsOverlay()) chart_.End();
    }

    bool IsOverlay() const { return flags_ & kwgOverlay; }
    bool IsFilled() const { return !(flags_ & kwgOutlineOnly); }
    wgPolygon Window() const { return {low_, {low_.x, high_.y}, high_, {high_.x, low_.y}}; }

    // Turns every fill transparent for an outline-only drawing, so the drawing functions can set
    // colours without looking at the flag.
    void SetFill(vzColour colour, int style = kvzSolid) {
        chart_.SetFillStyleA(colour, IsFilled() ? style : kvzTransparent, kvzScratchFill);
    }
    void SetNoFill() { SetFill({}, kvzTransparent); }

    void Fill(wgPolygon polygon) { Record(std::move(polygon), kNoPen); }
    void FillAndOutline(wgPolygon polygon) { Record(std::move(polygon), pen_); }
    void Outline(wgPolygon polygon) {
        SetNoFill();
        FillAndOutline(std::move(polygon));
    }

    // An edge wholly outside the limits leaves no points and one that shrinks to a single chart
    // unit leaves one; the loop then draws nothing.
    void Line(const wgEdge& edge) {
        const std::vector<PointT<int>> points = ToUnits({edge.from, edge.to});
        chart_.SelectPen(pen_);
        for (std::size_t k = 1; k < points.size(); ++k) {
            chart_.MoveTo(points[k - 1].x, points[k - 1].y);
            chart_.LineTo(points[k].x, points[k].y);
        }
    }

private:
    // Clips before it turns, so the limits apply to the upright guide and the clipped window turns
    // along with it. With a centre of (0, 0) and 90 degrees, the corner (1, 0) goes to (0, 1).
    std::vector<PointT<int>> ToUnits(wgPolygon polygon) {
        std::vector<PointT<int>> points;
        for (const auto& [x, y] : wgClipPolygon(std::move(polygon), low_.x, low_.y, high_.x, high_.y)) {
            const std::complex<double> turned = centre_ + turn_ * (std::complex(x, y) - centre_);
            PointT<int> point;
            chart_.GetXY(turned.real(), turned.imag(), point.x, point.y, kDefaultPair);
            // Neighbouring corners can fall on the same chart unit after rounding; one of them is
            // enough.
            if (points.empty() || point != points.back()) points.push_back(point);
        }
        return points;
    }

    /// Past the chart's own operations, which take no more than 255 corners.
    void Record(wgPolygon polygon, int pen) {
        // A polygon that is clipped away, or is smaller than one chart unit, is not recorded.
        std::vector<PointT<int>> points = ToUnits(std::move(polygon));
        if (points.size() < 2) return;
        const vzDC& state = chart_.DrawingState();
        chart_.Instructions().Append(vzPrimData::Polygon{state.Pen(pen), state.CurrentFill(), std::move(points)});
    }

    vzPlotraneW& chart_;
    PointT<double> low_, high_;
    std::complex<double> centre_, turn_;
    int flags_;
    int pen_;
    int penBefore_;
};

/// The fills that stand for indices, from the lowest to the highest of a guide and of air.
class IndexShades {
public:
    IndexShades(vzColour lowIndex, vzColour highIndex) : lowColour_(lowIndex), highColour_(highIndex) {}

    // Has to be called for all indices before Of is used, as each new extreme shifts the shades of
    // the others.
    void Include(double index) {
        low_ = std::min(low_, index);
        high_ = std::max(high_, index);
    }
    vzColour Of(double index) const { return WeightColourInRange(index, low_, high_, lowColour_, highColour_); }

private:
    vzColour lowColour_, highColour_;
    // Both ends start at 1, which keeps air in the range. After 1.5 and 3.5 are included the range
    // is 1 to 3.5, and 1.5 lies at 0.2 of the way between the colours.
    double low_ = 1, high_ = 1;
};

/// The index of a material is known once there is a wavelength.
bool IsIndexKnown(const WGuide& guide, const wgRegion& region) {
    return region.material.Empty() || guide.lambda > 0;
}

// Graded shapes are hatched rather than shaded, and an index that is not known yet would distort
// the range, so both are passed over. A holey fibre adds the index of its holes as well.
IndexShades ShadesOf(const MWGuide& guide, vzColour lowIndex, vzColour highIndex) {
    IndexShades shades(lowIndex, highIndex);
    for (const auto& shape : guide.shapes) {
        if (shape->IsGraded() || !IsIndexKnown(guide, *shape)) continue;
        shades.Include(shape->nr.xx);
        if (const auto* fibre = dynamic_cast<const MWGHoleyFibre*>(shape.get())) shades.Include(fibre->holerix.xx);
    }
    return shades;
}

/// Of sub-shape k of n, from 1.
double IndexOfPart(const MWGShape& shape, int k, int n) {
    // In a holey fibre the first outline is the glass body and the others are holes, except that a
    // hollow core with a wall has the wall as its last but one. With n = 5 and a wall, parts 1 and
    // 4 are glass and 2, 3 and 5 are holes.
    const auto* fibre = dynamic_cast<const MWGHoleyFibre*>(&shape);
    const bool isGlass = !fibre || k == 1 || (k == n - 1 && fibre->hollowcorewallthickness > 0.0);
    return isGlass ? shape.nr.xx.GetValue() : fibre->holerix.xx.GetValue();
}

void DrawShape(Drawing& drawing, const MWGuide& guide, const MWGShape& shape, const IndexShades& shades) {
    std::vector<MWGShape::Outline> outlines = shape.GetOutlines();
    if (outlines.empty()) return CodeError("Invalid shape", __FILE__, __LINE__);

    // Outlines are painted in their given order, so the holes of a fibre land on top of its glass.
    for (int k = 1, n = std::ssize(outlines); k <= n; ++k) {
        if (!IsIndexKnown(guide, shape))
            drawing.SetNoFill();
        else if (shape.IsGraded())
            drawing.SetFill({0, 0, 0}, kCrossDiagonalHatch);
        else
            drawing.SetFill(shades.Of(IndexOfPart(shape, k, n)));
        drawing.FillAndOutline(std::move(outlines[k - 1]));
    }
}

}  // namespace

vzColour WeightColourInRange(double value, double low, double high, vzColour c1, vzColour c2) {
    // The test keeps a range of no width from dividing by zero. The share is not limited here: a
    // value outside the range gives one below 0 or above 1.
    return weightColour(c1, c2, high == low ? 0 : (value - low) / (high - low));
}

void wgPlotGuideOutline(const KTObject* guide, vzPlotraneW& chart, double xmin, double ymin, double xmax, double ymax,
                        double angle, int flags, int pen) {
    // A null guide fails all three casts, so it draws nothing, like an object that is no guide.
    const double cx = (xmin + xmax) / 2, cy = (ymin + ymax) / 2;
    if (const auto* rib = dynamic_cast<const RWGuide*>(guide))
        wgPlotRWGuide(*rib, chart, xmin, ymin, xmax, ymax, angle, flags, pen, cx, cy);
    else if (const auto* general = dynamic_cast<const MWGuide*>(guide))
        wgPlotMWGuide(*general, chart, xmin, ymin, xmax, ymax, angle, flags, pen, cx, cy, kwgLowIndexColour,
                      kwgHighIndexColour);
    else if (const auto* fibre = dynamic_cast<const FWGuide*>(guide))
        wgPlotFWGuide(*fibre, chart, xmin, ymin, xmax, ymax, angle, flags, pen, cx, cy);
}

std::vector<std::vector<wgLayerFill>> wgLayerFills(const RWGuide& guide, vzColour lowIndex, vzColour highIndex) {
    const std::vector<RWGuide::Stack> stacks = guide.GetStacks();
    // The first pass over the stacks only collects indices; colours are chosen in the second, once
    // the range is final.
    IndexShades shades(lowIndex, highIndex);
    for (const RWGuide::Stack& stack : stacks)
        for (const RWGuide::StackLayer& layer : stack)
            if (IsIndexKnown(guide, *layer.layer)) shades.Include(layer.layer->nr.xx);

    std::vector<std::vector<wgLayerFill>> slices;
    double left = 0;
    // Slices of the guide count from 1 while the stacks are simply walked in step with them.
    // Widths of 2 and 3 um give slices from 0 to 2 and from 2 to 5.
    for (int slice = 1; const RWGuide::Stack& stack : stacks) {
        const double right = left + guide.slices[slice++].width.GetValue();
        std::vector<wgLayerFill>& fills = slices.emplace_back();
        for (double bottom = 0; const auto& [layer, size] : stack) {
            // The black is never seen: the transparent mark makes wgPlotRWGuide choose a fill that
            // shows nothing.
            const vzColour colour = IsIndexKnown(guide, *layer) ? shades.Of(layer->nr.xx) : vzColour(0, 0, 0, true);
            fills.push_back({{left, bottom + size, right, bottom}, colour});
            bottom += size;
        }
        left = right;
    }
    return slices;
}

void wgPlotRWGuide(const RWGuide& guide, vzPlotraneW& chart, double xmin, double ymin, double xmax, double ymax,
                   double angle, int flags, int pen, double cx, double cy, vzColour lowIndex, vzColour highIndex) {
    Drawing drawing(chart, xmin, ymin, xmax, ymax, angle, flags, pen >= 0 ? pen : kvzDefaultPen, cx, cy);
    if (drawing.IsFilled()) {
        // Whatever no layer covers, above the stacks or beside them, keeps this ground colour.
        drawing.SetFill(lowIndex);
        drawing.Fill(drawing.Window());
        for (const std::vector<wgLayerFill>& slice : wgLayerFills(guide, lowIndex, highIndex)) {
            for (const auto& [place, colour] : slice) {
                drawing.SetFill(colour, colour.transparent ? kvzTransparent : kvzSolid);
                drawing.Fill({{place.left, place.bottom},
                              {place.left, place.top},
                              {place.right, place.top},
                              {place.right, place.bottom}});
            }
        }
    }
    // The lines follow the fills, which would otherwise cover them.
    for (const wgEdge& edge : wgLayerTops(guide)) drawing.Line(edge);
    for (const wgEdge& edge : wgSliceBoundaries(guide)) drawing.Line(edge);
    // Outline switches the fill off first, so the frame does not paint over the picture. It is
    // drawn on an overlay too.
    drawing.Outline(drawing.Window());
}

void wgPlotMWGuide(const MWGuide& guide, vzPlotraneW& chart, double xmin, double ymin, double xmax, double ymax,
                   double angle, int flags, int pen, double cx, double cy, vzColour lowIndex, vzColour highIndex) {
    Drawing drawing(chart, xmin, ymin, xmax, ymax, angle, flags, pen, cx, cy);
    const IndexShades shades = ShadesOf(guide, lowIndex, highIndex);
    // The ground is air, so it takes the shade of index 1 within the guide's own range.
    drawing.SetFill(shades.Of(1));
    drawing.Fill(drawing.Window());
    // Shapes count from 1 and are drawn from the last to the first, which leaves shape 1 on top
    // where they overlap.
    for (int n = guide.shapes.size(); n >= 1; --n) DrawShape(drawing, guide, *guide.shapes[n], shades);
    if (!drawing.IsOverlay()) drawing.Outline(drawing.Window());
}

void wgPlotFWGuide(const FWGuide& guide, vzPlotraneW& chart, double xmin, double ymin, double xmax, double ymax,
                   double angle, int flags, int pen, double cx, double cy) {
    Drawing drawing(chart, xmin, ymin, xmax, ymax, angle, flags, pen, cx, cy);
    double width, height;
    guide.GetSize(width, height);
    const double aspect = guide.GetAspect();

    drawing.SetFill(kwgLowIndexColour);
    double radius = guide.GetOuterRadius();
    // Starts with the outermost layer, so that the smaller ellipses inside stay visible. With an
    // outer radius of 10 and an outer layer of 6, the next ellipse has a radius of 4.
    for (int n = guide.layers.size(); n >= 1; --n) {
        // Multiplying one half-axis by the aspect and dividing the other by it keeps the area: a
        // radius of 4 with an aspect of 2 gives 8 and 2, and 8 * 2 = 4 * 4.
        drawing.FillAndOutline(
            wgEllipseOutline({width / 2, height / 2}, radius * aspect, radius / aspect, kFibreSegments));
        // Only a step-index fibre has an edge at each layer; for the other subtypes the outer edge
        // is all that is drawn.
        if (guide.subtype != FWGuide::kStepIndex) break;
        radius -= guide.layers[n].size.GetValue();
    }
    if (!drawing.IsOverlay()) drawing.Outline(drawing.Window());
}
