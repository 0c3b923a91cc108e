/*
 * Shows a mode as a colour map, contours, an array chart, vectors or cross-sections, with the
 * guide's outline on top or beneath. The plot functions sample the field first and leave on an
 * error, before a chart is cleared or a window made. The colour map and the contours go into the
 * caller's chart, between OpenGraphOn and CloseGraph. The others make a window of their own around
 * a WithOutline chart, which keeps a copy of the guide so that it can put the outline back after
 * the user's commands redraw the picture.
 */
#include "wx/wglib/plots/modeplots.h"

#include <wx/frame.h>
#include <wx/sizer.h>

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "ui/charts/maps/maplegend.h"
#include "ui/charts/maps/vzarrayw.h"
#include "ui/charts/maps/vzquadsashcanvas.h"
#include "ui/charts/maps/vzvectorw.h"
#include "ui/charts/windows/vzframe.h"
#include "ui/toolkit/windowowner.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/plots/fieldcodes.h"
#include "wx/wglib/plots/guideoutline.h"
#include "wx/wglib/plots/modefields.h"
#include "wx/wglib/shapes/mwguide.h"

namespace {

constexpr int kDefaultPair = -1;
constexpr int kWhitePen = 0, kBlackPen = 1, kBluePen = 2, kRedPen = 4;
constexpr vzColour kWhite(255, 255, 255);
constexpr int kColourLevels = 255;

const char* TitleOrDefault(const char* title) {
    return title ? title : "Mode Profile";
}

KTString ValueTitle(const wgVMProfile& profile, int code) {
    return wgFieldTitle(code, profile.IsComplex());
}

/// Black or white, whichever reads better on the colour.
int PenOn(vzColour ground) {
    // Weighs the channels by how bright they look to the eye. Pure blue comes to 28 and gets the
    // white pen; yellow comes to 227 and gets the black one.
    return 0.30 * ground.red + 0.59 * ground.green + 0.11 * ground.blue > 128 ? kBlackPen : kWhitePen;
}

// Wipes the chart and leaves a graph open with both axes set, which DrawGuide relies on;
// CloseGraph has to follow. The proportions are fixed from the grid's extent, so that a um is as
// long across as it is up.
void OpenGraphOn(vzPlotraneW& chart, const wgGrid& grid) {
    chart.Clear();
    chart.SetTableColour(kvzWidgetBackground, kWhite);
    chart.SetDefaultCursor(0);
    for (const int axis : {kvzX, kvzY}) chart.SetAxisPen(axis, kBlackPen);
    chart.OpenGraph(kvzLayoutBordered | kvzGraphNoOutline | kvzGraphNoFrame | kvzGraphNoPlotFill |
                    kvzGraphXTicksOutside | kvzGraphYTicksOutside);
    vzKeepProportions(chart, grid.xmax - grid.xmin, grid.ymax - grid.ymin);
    chart.SetXAxis(grid.xmin, grid.xmax, 0, kwgHorizontalTitle, 0, kDefaultPair);
    chart.SetYAxis(grid.ymin, grid.ymax, 0, kwgVerticalTitle, 0, kDefaultPair);
}

// The graph is opened without an outline or frame of its own, so this one is drawn by hand, after
// whatever might cover its edge.
void DrawFrame(vzPlotraneW& chart) {
    const auto [left, top, right, bottom] = chart.PlotRect();
    chart.SelectPen(kBlackPen);
    chart.Rectangle(left, top, right, bottom);
}

void CloseGraph(vzPlotraneW& chart) {
    chart.CloseGraph();
    chart.End();
    chart.RefreshWidget();
}

/// Over what the chart's axes span.
void DrawGuide(const WGuide* guide, vzPlotraneW& chart, int flags, int pen) {
    const vzAxisParams &x = chart.AxisParams(kvzX), &y = chart.AxisParams(kvzY);
    // Without both axes there are no limits to draw within, so even the frame is left out.
    if (!x.defined || !y.defined) return;
    // An axis may run backwards, but the limits for clipping have to be in rising order.
    const auto [xmin, xmax] = std::minmax(x.min, x.max);
    const auto [ymin, ymax] = std::minmax(y.min, y.max);
    // In pale shades, on which contours can be read.
    if (const auto* general = dynamic_cast<const MWGuide*>(guide))
        wgPlotMWGuide(*general, chart, xmin, ymin, xmax, ymax, 0, kwgOverlay | flags, pen, 0, 0, kWhite,
                      kwgLowIndexColour);
    else if (const auto* rib = dynamic_cast<const RWGuide*>(guide))
        wgPlotRWGuide(*rib, chart, xmin, ymin, xmax, ymax, 0, kwgOverlay | flags, pen, 0, 0, kWhite, kwgLowIndexColour);
    else
        wgPlotGuideOutline(guide, chart, xmin, ymin, xmax, ymax, 0, kwgOverlay | flags, pen);
    // With a null guide the casts above fail and nothing is outlined, but the plot still gets its
    // frame.
    DrawFrame(chart);
}

void LimitValues(vzPlotraneW& chart, double min, double max) {
    chart.AxisParams(kvzZ) = {min, max, 0, "", kvzAxisHidden, true, false, chart.DefaultPair()};
}

vzValueRange ColourRange(const wgSampledField& field, int code) {
    // Components have a sign, so their range is symmetric and 0 lies in the middle of the colours:
    // values from -2 to 5 are shown over -5 to 5. A field that is 0 everywhere falls through to -1
    // to 1.
    if (wgIsFieldComponent(code) && field.Peak() > 0) return {-field.Peak(), field.Peak()};
    if (wgIsFieldComponent(code)) return {-1, 1};
    // The sampled extremes include 0, which would squeeze an index between 1.45 and 1.5 into a
    // sliver of the scale, so its true minimum is looked up.
    const double smallest = wgQuantityOf(code) == kProfileIndex ? std::ranges::min(field.values) : field.smallest;
    // A constant field gets a width of 1, as callers divide by the width of the range.
    return {smallest, field.largest > smallest ? field.largest : smallest + 1};
}

void DrawContours(vzPlotraneW& chart, wgSampledField& field, double from, double to, double step, int pen) {
    // The contours take the pen of the default axis pair, so it is swapped for the call and put
    // back afterwards.
    const int penBefore = chart.PairPen(kDefaultPair);
    LimitValues(chart, from, to);
    chart.SetPairPen(kDefaultPair, pen);
    chart.Contour(field.Rows().data(), nullptr, nullptr, 0, field.grid.nx, 0, field.grid.ny, step);
    chart.SetPairPen(kDefaultPair, penBefore);
}

// Array and vector charts draw themselves anew at many of their commands.

/// Nothing for a view that is no plan of the cross-section.
std::optional<int> OutlinePenOf(vzArrayW& chart) {
    const vzArrayCfg& look = chart.Config();
    if (look.type3d != kvzFlatView) return std::nullopt;
    return PenOn(look.isColourMapShown ? vzGetMapScheme(look.colMapProp.fillSchemeIdx).GetColour(0)
                                       : look.conProp.graphColour);
}

std::optional<int> OutlinePenOf(vzVectorW& chart) {
    const vzVectorPlotProperties& look = chart.Properties();
    // Contrasts with the scheme's colour at share 0, or with the graph colour when there is no
    // colour map.
    return PenOn(look.hasColourMap ? vzGetMapScheme(look.fillSchemeIdx).GetColour(0) : look.graphColour);
}

/// A chart that puts the outline of its own copy of a guide over each new picture.
template <class Chart>
class WithOutline : public Chart {
public:
    // The chart lives in a window that can outlast the caller's guide, hence the clone. The
    // wavelength and base material are then set on it from the original.
    explicit WithOutline(const WGuide* guide) {
        if (!guide) return;
        guide_ = guide->NewCloneWithoutModes();
        guide_->SetWavelength(guide->lambda, guide->materbase);
    }

    void AddOutline() {
        // A view without a pen, such as a 3D one, gets no outline but is still refreshed.
        if (const std::optional<int> pen = OutlinePenOf(*this)) DrawGuide(guide_.get(), *this, kwgOutlineOnly, *pen);
        this->RefreshWidget();
    }

    bool DoCommand(int id) override {
        // Remembers where the drawing instructions end. If they no longer continue from there
        // after the command, the picture was built anew and its outline is gone; if they do, the
        // old outline is still there and a second would only pile up.
        const vzPrimData::Mark before = this->Instructions().End();
        const bool isKnown = Chart::DoCommand(id);
        if (!this->Instructions().Continues(before)) AddOutline();
        return isKnown;
    }

private:
    wgRef<WGuide> guide_;
};

void SetCoordinates(vzGridChart& chart, const wgGrid& grid, const char* xTitle, const char* yTitle) {
    chart.SetXData(vzNarrow(grid.xmin), vzNarrow(grid.xmax), xTitle);
    chart.SetYData(vzNarrow(grid.ymin), vzNarrow(grid.ymax), yTitle);
}

PointT<double> FindPeak(const wgSampledField& field) {
    const auto peak = std::ranges::max_element(field.values, {}, [](float value) { return std::abs(value); });
    // Values lie in rows of ny + 1 nodes, one row for each x. With ny = 4, place 13 is row 2,
    // column 3. Of several equal peaks the first is taken.
    const auto [i, j] = std::div(static_cast<int>(peak - field.values.begin()), field.grid.ny + 1);
    return {vzNarrow(field.grid.X(i)), vzNarrow(field.grid.Y(j))};
}

}  // namespace

// Returns a reference into the settings, so assigning to it changes the scheme for later plots.
// Quantities with a sign have a scheme of their own.
int& wgMapSchemeOf(int code) {
    return wgIsFieldComponent(code) ? WgSolverSettings.wgsolvermapschemebipolar : WgSolverSettings.wgsolvermapscheme;
}

vzVectorPlotProperties& wgVectorPlotProps() {
    // Copied from the general settings at the first call and shared from then on: changes made
    // through the reference apply to later vector plots, while later changes to the general
    // settings do not arrive here.
    static vzVectorPlotProperties properties = vzp().vecProp;
    return properties;
}

void wgPlotModeColourMap(const wgVMProfile& profile, vzPlotraneW& chart, int code, const WGuide* guide) {
    wgSampledField field = wgSampleField(profile, code);
    if (error) return;
    const vzValueRange range = ColourRange(field, code);
    const int scheme = wgMapSchemeOf(code);

    OpenGraphOn(chart, field.grid);
    LimitValues(chart, range.min, range.max);
    chart.SetMapscheme(scheme, -1);
    chart.ColourMap(field.Rows().data(), nullptr, nullptr, 0, field.grid.nx, 0, field.grid.ny, kColourLevels, true);

    // Where 0 lies on the colour scale: 0.5 for -5 to 5. An index range of 1.45 to 1.5 gives -29,
    // which is limited to 0. ColourRange never returns an empty range, so the division holds.
    const double shareOfZero = std::clamp(-range.min / (range.max - range.min), 0.0, 1.0);
    // Far from the core a field fades to 0, so the outline is made to stand out against the colour
    // of 0.
    DrawGuide(guide, chart, kwgOutlineOnly, PenOn(vzGetMapScheme(scheme).GetColour(vzNarrow(shareOfZero))));
    // The bar needs the scheme, number of levels and range used for the map, or its colours would
    // not match the values.
    vzDrawColourBar(chart, vzLevelColours(scheme, kColourLevels), range, ValueTitle(profile, code).Str());
    CloseGraph(chart);
}

void wgPlotModeContour(const wgVMProfile& profile, vzPlotraneW& chart, int code, int contours, const WGuide* guide) {
    wgSampledField field = wgSampleField(profile, code);
    if (error) return;

    OpenGraphOn(chart, field.grid);
    // The guide is filled here, so it must come before the contours.
    DrawGuide(guide, chart, 0, kBlackPen);
    KTString remark = ValueTitle(profile, code) + ktFormat(": peak %.4g", field.Peak());
    if (contours > 0 && field.Peak() > 0) {
        // There is no contour at 0, which would trace the rounding errors where the field has died away.
        const double step = static_cast<double>(field.Peak()) / contours;
        // A sign whose extreme stays within one step gets no contours. With a peak of 10 and 5
        // contours the step is 2, and the band from -1 to 1 is kept free of lines.
        const bool hasNegative = field.smallest < -step;
        if (field.largest > step) DrawContours(chart, field, step / 2, field.largest, step, kBluePen);
        if (hasNegative) DrawContours(chart, field, field.smallest, -step / 2, step, kRedPen);
        remark += ktFormat(", step %.4g%s", step, hasNegative ? ", red < 0" : "");
    }
    // Drawn a second time because contours may have run over the first frame.
    DrawFrame(chart);
    vzWriteRemark(chart, remark.Str());
    CloseGraph(chart);
}

wxFrame* wgPlotModeArray(const wgVMProfile& profile, wxWindow* parent, int code, const char* title,
                         const WGuide* guide) {
    wgSampledField field = wgSampleField(profile, code);
    if (error) return nullptr;

    auto* chart = new vzWidgetFrame<WithOutline<vzArrayW>>(parent, TitleOrDefault(title), 0, 0, guide);
    chart->SetData(field.Rows().data(), 0, field.grid.nx, 0, field.grid.ny);
    SetCoordinates(*chart, field.grid, "x axis/\\mm", "y axis/\\mm");
    chart->SetZTitle(ValueTitle(profile, code));
    chart->CmPlot(1, kvzPlotAsConfigured, true);
    // The first picture is made by a direct call rather than through DoCommand, so its outline has
    // to be added here.
    chart->AddOutline();
    return chart;
}

wxFrame* wgPlotModeVectors(const wgVMProfile& profile, wxWindow* parent, int code, const char* title,
                           const WGuide* guide) {
    wgTransverseField field = wgSampleTransverseField(profile, code);
    if (error) return nullptr;

    const wgGrid& grid = profile.GetGrid();
    auto* chart = new vzWidgetFrame<WithOutline<vzVectorW>>(parent, TitleOrDefault(title), 0, 0, guide);
    // Has to precede CmPlot, and AddOutline reads the same properties to choose its pen.
    chart->Properties() = wgVectorPlotProps();
    chart->SetData(field.x.Rows().data(), field.y.Rows().data(), 0, grid.nx, 0, grid.ny);
    SetCoordinates(*chart, grid, "x-axis (\\mm)", "y-axis (\\mm)");
    chart->SetGraphTitle(field.isMagnetic ? "(H_x, H_y) [mA/m]" : "(E_x, E_y) [V/m]");
    chart->CmPlot();
    chart->AddOutline();
    return chart;
}

wxFrame* wgPlotModeSections(const wgVMProfile& profile, wxWindow* parent, int code, const char* title,
                            const WGuide* guide) {
    wgSampledField field = wgSampleField(profile, code);
    if (error) return nullptr;

    auto* chart = new WithOutline<vzArrayW>(guide);
    chart->SetData(field.Rows().data(), 0, field.grid.nx, 0, field.grid.ny);
    SetCoordinates(*chart, field.grid, "x/\\mm", "y/\\mm");
    chart->SetZTitle(ValueTitle(profile, code));

    auto* frame = new wxFrame(parent, wxID_ANY, ToWx(TitleOrDefault(title)), wxDefaultPosition, wxDefaultSize,
                              ktFrameStyle(parent));
    frame->SetExtraStyle(frame->GetExtraStyle() | wxWS_EX_BLOCK_EVENTS);  // else Escape would close the parent
    frame->SetClientSize(frame->FromDIP(wxSize(760, 600)));
    frame->Move(getSuggestedPosition(parent, frame->GetSize()));
    auto* canvas = new vzQuadSashCanvas(frame, wxID_ANY, wxDefaultPosition, frame->GetClientSize());
    if (canvas->CreateQuadSash(chart, true, false)) {
        chart->AddOutline();
        // The sections pass through the point of largest magnitude, so a strong negative lobe
        // counts as much as a positive one.
        const auto [x, y] = FindPeak(field);
        canvas->BuildCrossSections(x, y);
    }
    frame->Show();
    return frame;
}
