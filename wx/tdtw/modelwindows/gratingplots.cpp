/*
 * Draws a grating set either as one picture for each profile or as its period or apodisation along
 * the section. Profiles come from the outline that GetOutline gives, repeated over two periods;
 * functions are evaluated point by point by moving the Z of the set. GratingCharts chooses between
 * them and returns charts for a pane, while ShowProfileChart opens the boundary of a single
 * profile as a line chart.
 */
#include "wx/tdtw/modelwindows/gratingplots.h"

#include "ui/charts/lines/vzchart.h"
#include "wx/tdtw/gratings/gratingset.h"
#include "wx/tdtw/models/couplingparms.h"

namespace {

constexpr char kPositionTitle[] = "z position/period";
constexpr int kPeriods = 2;

/// The boundary over kPeriods, without the two corners that close an outline.
std::vector<PointT<double>> Boundary(const std::vector<GratingDef::Point>& outline) {
    // An outline of 6 points gives 4 for each period, 8 in all, with the second four shifted by 1.
    // The test k + 2 < size() also holds for outlines of fewer than two points, where size() - 2
    // would wrap round.
    std::vector<PointT<double>> points;
    for (int period = 0; period < kPeriods; ++period)
        for (std::size_t k = 0; k + 2 < outline.size(); ++k)
            points.emplace_back(outline[k].position + period, outline[k].height);
    return points;
}

/// The layer's own material lies between the boundary and the far side. In strips, since a polygon has its limit.
void FillTeeth(vzPlotraneW& chart, const std::vector<PointT<double>>& boundary, double farSide) {
    // A strip has at most kStrip + 1 boundary points and 2 on the far side, one less than the
    // limit. With a limit of 100 the first strip takes points 0 to 96 and the next starts again at
    // 96, so no gap is left between them.
    constexpr std::size_t kStrip = vzPlotraneW::kMaxPolygonPoints - 4;
    constexpr vzColour kMaterial{120, 165, 230};
    chart.SetPenStyleA(kvzScratchPen, kMaterial, kvzSolid, 1);
    chart.SetFillStyleA(kMaterial, kvzSolid, kvzScratchFill);
    for (std::size_t first = 0; first + 1 < boundary.size(); first += kStrip) {
        std::vector strip(boundary.begin() + first, boundary.begin() + std::min(first + kStrip + 1, boundary.size()));
        strip.emplace_back(strip.back().x, farSide);
        strip.emplace_back(strip.front().x, farSide);
        chart.UserPolygon(static_cast<int>(strip.size()), strip.data(), 0);
    }
}

std::unique_ptr<vzPlotraneW> ProfilePicture(GratingDef& profile, int number, int count) {
    auto chart = std::make_unique<vzPlotraneW>();
    // The factor is 1 for one picture and 2.2 for three, and stops at 2.5 where four would give
    // 2.8.
    chart->SetGraphFont(chart->Font(),
                        chart->TextSize() * std::min(1 + 0.6f * (count - 1), 2.5f));  // each has less room
    const auto setAxes = [&](int options) {
        chart->SetYAxis(0, 1, 0.5, ktFormat("height %d", number), options, 0);
        chart->SetXAxis(0, kPeriods, 0.5, kPositionTitle, options, 0);
    };
    chart->SetAxisPen(kvzY, kvzDefaultPen);
    chart->OpenGraph(kvzLayoutBordered | kvzGraphNoRightNumbers | kvzGraphNoTitle);
    // The axes are set twice: hidden now, to give the scale in which FillTeeth draws, and visibly
    // after it, so that their lines lie over the fill.
    setAxes(kvzAxisHidden);
    const std::vector<GratingDef::Point> outline = profile.GetOutline();
    // Comes after GetOutline, so that its error is out of the way while the picture is finished. A
    // profile without an outline still gets its axes.
    const ErrorSetAside noOutline;
    if (!outline.empty()) FillTeeth(*chart, Boundary(outline), outline.back().height);
    setAxes(0);
    chart->End();
    return chart;
}

std::unique_ptr<vzPlotraneW> FunctionChart(GratingSet& set, int kind, int numPoints) {
    std::vector<double> positions, values;
    for (int i = 0; i < numPoints && !error; ++i) {
        // Needs at least 2 points, which the clamp in GratingCharts sees to. Five points give 0,
        // 0.25, 0.5, 0.75 and 1.
        positions.push_back(i / (numPoints - 1.0));
        // The functions take their Z from the set, so it is moved before each evaluation.
        set.SetZ(positions.back());
        values.push_back(kind == kGratingPeriod ? GetChirpFuncValue(set.chirpFunc) * set.gPeriod
                                                : GetApodFuncValue(set.apodFunc));
    }
    // One point that fails drops the whole chart, rather than showing a curve cut short.
    if (error) return nullptr;
    auto chart = std::make_unique<vzChartW>(0, numPoints - 1);
    chart->SetXData(positions.data(), "z/SectionLength");
    chart->SetYData(values.data(), kind == kGratingPeriod ? "period/µm" : "Apodisation Function");
    chart->Plot();
    return chart;
}

}  // namespace

ChartPane::Charts GratingCharts(GratingSet& set, int kind, int numPoints) {
    constexpr int kMostPoints = 1'000'000;
    ChartPane::Charts charts;
    // The two functions have to pass CheckEvaluates before they are sampled. A kind that is
    // neither kGratingProfiles nor kGratingPeriod is plotted as the apodisation.
    if (kind == kGratingProfiles) {
        for (int k = 1; k <= set.profiles.size(); ++k)
            charts.push_back(ProfilePicture(*set.GetProfile(k), k, set.profiles.size()));
    } else if (kind == kGratingPeriod ? set.chirpFunc.CheckEvaluates("chirpFunc", "the grating set")
                                      : set.apodFunc.CheckEvaluates("apodFunc", "the grating set")) {
        if (auto chart = FunctionChart(set, kind, std::clamp(numPoints, 2, kMostPoints)))
            charts.push_back(std::move(chart));
    }
    return charts;
}

void ShowProfileChart(GratingDef& profile) {
    std::vector<double> positions, heights;
    for (const auto& [position, height] : Boundary(profile.GetOutline())) {
        positions.push_back(position);
        heights.push_back(height);
    }
    // The chart takes a first and a last index, so an empty boundary has no valid range and opens
    // nothing.
    if (!positions.empty())
        vzQuickPlot(0, static_cast<int>(positions.size()) - 1, positions.data(), heights.data(), "Grating Profile",
                    kPositionTitle, "grating amplitude/-");
}
