/*
 * Draws a grid of vectors as arrows, and on request their magnitude as colours beneath. SetData
 * fixes the index ranges and copies both components; the coordinates set the limits of the axes
 * through OnCoordinatesSet. CmPlot derives the magnitudes, whose maximum scales the arrows, and
 * draws from the bottom up: colours, arrows, axes, colour bar. DrawArrows thins the grid to a
 * lattice so that the arrows do not crowd.
 */
#include "ui/charts/maps/vzvectorw.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

#include "ui/charts/engine/vzmenu.h"
#include "ui/charts/maps/maplegend.h"
#include "ui/charts/maps/vzarray.h"
#include "ui/dialogs/ddialogb.h"
#include "ui/toolkit/layouts.h"

namespace {

/// Along one side of the plot. More would be too short to show a direction.
constexpr double kMostArrows = 32;

// Needs two values or more: a single one gives 0 / 0. The ends suffice for a mean, and abs allows
// for descending coordinates.
double MeanStep(const std::vector<float>& values) {
    return std::abs(1.0 * values.back() - values.front()) / (std::ssize(values) - 1);
}

/// Every how many grid points an arrow stands in x and in y, for a lattice that is about square.
PointT<int> ArrowStrides(const std::vector<float>& x, const std::vector<float>& y, const SizeT<double>& shown) {
    const double dx = MeanStep(x), dy = MeanStep(y), coarser = std::max(dx, dy);
    // Example: x runs from 0 to 100 in steps of 1 and y from 0 to 100 in steps of 2. The coarser
    // step is 2, and 100 / 2 / 32 is about 1.56, rounded up 2, so the spacing is 4 and the strides
    // are 4 and 2. The 1e-3 keeps rounding errors from pushing a whole number up to the next.
    const double spacing =
        coarser * std::max(1.0, std::ceil(std::max(shown.width, shown.height) / coarser / kMostArrows - 1e-3));
    const auto stride = [&](double step, const std::vector<float>& values) {
        const double wanted = std::floor(spacing / step + 0.5);
        // Capped before the cast: a step of 0 makes wanted infinite, which no int can hold. A NaN
        // fails the comparison and gives 1.
        return wanted >= 1 ? static_cast<int>(std::min<double>(wanted, std::ssize(values) - 1)) : 1;
    };
    return {stride(dx, x), stride(dy, y)};
}

/// The first index of a lattice that keeps off the border and lies about evenly in the grid.
int FirstArrow(int count, int stride) {
    // With 101 points and a stride of 4, 98 % 4 / 2 is 1, so the arrows stand at 2, 6 and so on to
    // 98, two steps from either border.
    return 1 + std::max(count - 3, 0) % stride / 2;
}

void DrawArrow(vzPlotraneW& widget, PointT<int> start, PointT<int> tip) {
    constexpr double kHeadShare = 0.4, kHeadAngle = 20 * std::numbers::pi / 180;
    widget.MoveTo(start.x, start.y);
    widget.LineTo(tip.x, tip.y);
    const std::complex<double> shaft(tip.x - start.x, tip.y - start.y);
    const auto barb = [&](double angle) {
        // The barbs are 0.4 of the shaft, turned by 20 degrees to either side and laid back from
        // the tip, so the head grows with the arrow.
        const std::complex<double> back = shaft * std::polar(kHeadShare, angle);
        return PointT<int>(vzPlotraneW::ToUnit(tip.x - back.real()), vzPlotraneW::ToUnit(tip.y - back.imag()));
    };
    const PointT<int> left = barb(-kHeadAngle), right = barb(kHeadAngle);
    const int head[] = {left.x, left.y, tip.x, tip.y, right.x, right.y};
    widget.Polyline(3, head);
}

}  // namespace

vzVectorW::vzVectorW() : vzGridChart({"vzVectorW", "{%-12.5g,%-12.5g}", 2}) {}

void vzVectorW::SetData(float** u, float** v, int firstX, int lastX, int firstY, int lastY) {
    // The ranges must be set first, since CopyOf is given the axes to go by.
    x_.SetRange(firstX, lastX);
    y_.SetRange(firstY, lastY);
    u_ = vzFloatGrid::CopyOf(u, x_, y_);
    v_ = vzFloatGrid::CopyOf(v, x_, y_);
}

void vzVectorW::SetData(double** u, double** v, int firstX, int lastX, int firstY, int lastY) {
    x_.SetRange(firstX, lastX);
    y_.SetRange(firstY, lastY);
    u_ = vzFloatGrid::CopyOf(u, x_, y_);
    v_ = vzFloatGrid::CopyOf(v, x_, y_);
}

void vzVectorW::OnCoordinatesSet(int axis) {
    const std::vector<float>& values = (axis == kvzX ? x_ : y_).values;
    ranges_[axis] = values.empty() ? Range() : Range{values.front(), values.back()};
}

void vzVectorW::Unalloc() {
    ClearGrid();
    u_ = {};
    v_ = {};
    ranges_ = {};
}

void vzVectorW::CmPlot() {
    if (!CheckGrid()) return;
    const vzVectorPlotProperties& look = properties_;
    const LookScope scope(*this, look.axisColour, look.widgetColour, look.graphColour);
    vzFloatGrid magnitudes = Magnitudes();
    const vzArrayView view{magnitudes.Rows(), 0, 0, x_.Count(), y_.Count()};
    const double largest = vzFindValueRange(view).max;

    ClearInstructions();
    SetDefaultCursor(1);
    OpenGraph(kvzLayoutBordered);
    // Sets the scales, which the colours and arrows need, without showing the axes. They are drawn
    // after these, or the colours could cover them.
    DefineAxes(kvzAxisHidden);
    if (look.hasColourMap) {
        SetMapscheme(look.fillSchemeIdx, -1);
        ColourMap(magnitudes.Rows(), x_.values.data(), y_.values.data(), 0, view.nx - 1, 0, view.ny - 1,
                  look.noOfColLevels, false);
    }
    // DrawArrows divides by largest and by the number of steps, so a field of zeros or a grid
    // without cells must not reach it.
    if (HasCells() && largest > 0) DrawArrows(magnitudes, largest);

    DefineAxes(0);
    Rectangle(plotRect_.left, plotRect_.top, plotRect_.right, plotRect_.bottom);
    RemarkOnGaps(magnitudes.CountNotFinite(), look.hasColourMap);
    const int levels = vzUsableLevels(look.noOfColLevels);
    if (look.hasColourMap)
        vzDrawColourBar(*this, vzLevelColours(look.fillSchemeIdx, levels), vzFindColourRange(view), "");
    else if (look.usePenScheme)
        vzDrawColourBar(*this, vzLevelColours(look.penSchemeIdx, levels), {0, largest}, "");
    SetGraphTitle(1, kvzAlignCentre, title_.c_str());
    CloseGraph();
    RefreshWidget();
}

void vzVectorW::DefineAxes(int options) {
    SetXAxis(ranges_[kvzX].from, ranges_[kvzX].to, -DefaultIntervals(kvzX), x_.title.c_str(), options, -1);
    SetYAxis(ranges_[kvzY].from, ranges_[kvzY].to, -DefaultIntervals(kvzY), y_.title.c_str(), options, -1);
}

vzFloatGrid vzVectorW::Magnitudes() const {
    vzFloatGrid magnitudes(x_.Count(), y_.Count());
    for (int i = 0; i < x_.Count(); ++i)
        for (int j = 0; j < y_.Count(); ++j) magnitudes[i][j] = std::hypot(u_[i][j], v_[i][j]);
    return magnitudes;
}

void vzVectorW::DrawArrows(const vzFloatGrid& magnitudes, double largest) {
    const auto shown = [&](int axis) { return std::abs(1.0 * ranges_[axis].to - ranges_[axis].from); };
    const PointT<int> stride = ArrowStrides(x_.values, y_.values, {shown(kvzX), shown(kvzY)});
    // Lets the largest vector span one lattice step. With steps of 4 in x and y and a largest
    // magnitude of 10 this is 0.2, so the vector (10, 0) reaches 2 to either side of its grid
    // point.
    const double halfScale = std::min(stride.x * MeanStep(x_.values), stride.y * MeanStep(y_.values)) / largest / 2;
    const auto isInside = [&](PointT<int> p) {
        return p.x > plotRect_.left && p.x < plotRect_.right && p.y > plotRect_.top && p.y < plotRect_.bottom;
    };

    for (int i = FirstArrow(x_.Count(), stride.x); i < x_.Count(); i += stride.x)
        for (int j = FirstArrow(y_.Count(), stride.y); j < y_.Count(); j += stride.y) {
            const double share = magnitudes[i][j] / largest, a = halfScale * u_[i][j], b = halfScale * v_[i][j];
            PointT<int> start, tip;
            GetXY(x_.values[i] - a, y_.values[j] - b, start.x, start.y, -1);
            GetXY(x_.values[i] + a, y_.values[j] + b, tip.x, tip.y, -1);
            // An arrow with an end on or beyond the frame is left out whole, not clipped, as is
            // one too short to have a direction.
            if (!std::isfinite(share) || start == tip || !isInside(start) || !isInside(tip)) continue;

            const vzColour colour = properties_.usePenScheme
                                        ? vzGetMapScheme(properties_.penSchemeIdx).GetColour(static_cast<float>(share))
                                        : properties_.penColour;
            // The product is cut down to a whole number: a share of 0.55 with 4 thicknesses gives
            // 2. The weakest arrows still get 1.
            SetPenStyleA(kvzScratchPen, colour, kvzSolid,
                         std::max(1, static_cast<int>(share * properties_.noOfThicknesses)));
            DrawArrow(*this, start, tip);
        }
}

void vzVectorW::CreateMenus() {
    if (!menuBar_) menuBar_ = ktCreateMenuBar("VZVectorMenuBar");
    if (popupMenu_) return;

    popupMenu_ = std::make_unique<vzMenu>("Vector Plot");
    popupMenu_->AppendAnnotations();
    popupMenu_->Append(kvzCmEditAxes, "&Axes");
    popupMenu_->Append(kvzCmHorizontalComponent, "Plot Horizontal Component");
    popupMenu_->Append(kvzCmVerticalComponent, "Plot Vertical Component");
    popupMenu_->Append(kvzCmVectorOptions, "&Display Options");
    AppendExportMenu("&Data", "&Image");
    popupMenu_->AppendCheckItem(kvzCmMaximise, "Maximise");
}

bool vzVectorW::DoCommand(int id) {
    switch (id) {
        case kvzCmEditAxes: CmEdAxes(); break;
        case kvzCmExportData: CmExportData(); break;
        case kvzCmVectorOptions: CmPlotOptions(); break;
        case kvzCmHorizontalComponent: CmPlotComponent(false); break;
        case kvzCmVerticalComponent: CmPlotComponent(true); break;
        default: return false;
    }
    return true;
}

void vzVectorW::CmPlotOptions() {
    if (EditVectorPlotProps(DialogParent(), properties_) == kDialogOk) CmPlot();
}

void vzVectorW::CmPlotComponent(bool vertical) {
    if (!CheckGrid()) return;
    auto* chart = new vzArray(GetMessageParent(), vertical ? "Vertical Component" : "Horizontal Component");
    // The copies count from 0 whatever range SetData was given, hence 0 to Count() - 1.
    chart->SetData((vertical ? v_ : u_).Rows(), 0, x_.Count() - 1, 0, y_.Count() - 1);
    chart->SetXData(x_.values.data(), x_.title.c_str());
    chart->SetYData(y_.values.data(), y_.title.c_str());
    chart->SetZTitle(title_.c_str());
    chart->CmPlot(1, kvzPlotAsConfigured, true);
}
