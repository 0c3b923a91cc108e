/*
 * Turns the preview window as typed into a grid of indices or losses. wgSampleRixPicture evaluates
 * a copy of the guide, has GetGrid check the window and complete it from the copy's size, samples
 * the copy and converts losses to 1/cm. A step that fails leaves its reason in error and ends the
 * path with an empty result.
 */
#include "wx/wglib/frames/rixpreview.h"

#include "common/numbers/constants.h"
#include "common/text/numbertext.h"
#include "wx/wglib/guides/wguide.h"
#include "wx/wglib/modes/wgevlist.h"

namespace {

constexpr double kMicronsPerCentimetre = 1e4;

double LimitOr(const KTString& text, double edge) {
    int failed = 0;
    const double limit = atoD(text, failed);
    return failed ? edge : limit;
}

/// So that no sample lies on the very edge of the guide.
void Narrow(double& from, double& to) {
    // From 0 to 10 the samples run from 1e-6 to 9.999999.
    const double margin = (to - from) / 1e7;
    from += margin;
    to -= margin;
}

}  // namespace

std::optional<wgGrid> wgRixWindow::GetGrid(const WGuide& guide) const {
    if (std::min(nx, ny) < 2 || std::max(nx, ny) > kMostSegments) {
        error.set("the number of segments must be from 2 to %d\n", kMostSegments);
        return std::nullopt;
    }
    double width, height;
    guide.GetSize(width, height);
    wgGrid grid{nx, ny, LimitOr(xMin, 0), LimitOr(xMax, width), LimitOr(yMin, 0), LimitOr(yMax, height)};

    // Charts keep their coordinates in single precision.
    const auto isRange = [](double from, double to) {
        constexpr double kFarthest = 1e30;
        // Two limits may differ as doubles and yet be the same float, as 1 and 1.000000001 are;
        // such a window counts as empty. NaN fails these comparisons too.
        return from > -kFarthest && to < kFarthest && from < to && static_cast<float>(from) < static_cast<float>(to);
    };
    if (!isRange(grid.xmin, grid.xmax) || !isRange(grid.ymin, grid.ymax)) {
        error.set("the plot window is empty: x from %g to %g, y from %g to %g\n", grid.xmin, grid.xmax, grid.ymin,
                  grid.ymax);
        return std::nullopt;
    }
    Narrow(grid.xmin, grid.xmax);
    Narrow(grid.ymin, grid.ymax);
    return grid;
}

wgRef<WGuide> wgEvaluatedCopy(const WGuide& guide) {
    const double wavelength = guide.evlist->svp.lambda;
    // Written with a negation so that NaN is refused as well.
    if (!(wavelength > 0)) error.set("invalid wavelength\n");
    if (error || !guide.CheckFormulas() || !guide.CheckSizes()) return {};

    const wgRef<WGuide> copy = guide.NewCloneWithoutModes();
    copy->SetWavelength(wavelength, guide.materbase);
    return error ? wgRef<WGuide>() : copy;
}

std::optional<wgRixPicture> wgSampleRixPicture(const WGuide& guide, const wgRixWindow& window) {
    const wgRef<WGuide> evaluated = wgEvaluatedCopy(guide);
    const std::optional<wgGrid> grid = evaluated ? window.GetGrid(*evaluated) : std::nullopt;
    if (!grid) return std::nullopt;

    wgRixPicture picture{*grid, {}};
    // The remainder comes first: component 4, the loss yy, gives 4 % 3 + 1 = 2, the same as
    // component 1, the index yy.
    const int tensorComponent = window.component % wgRixWindow::kFirstLoss + 1;
    evaluated->SampleRixGrid(picture.values, *grid, window.ShowsLoss(), tensorComponent, false);
    if (error) return std::nullopt;

    if (window.ShowsLoss()) {
        // Loss is 4 pi k / lambda. At 1.55 um an extinction k of 1e-5 gives about 8.1e-5 per um,
        // or 0.81 per cm.
        const double lossPerExtinction = 4 * physics::kPi / evaluated->lambda * kMicronsPerCentimetre;
        for (float& value : picture.values) value = static_cast<float>(value * lossPerExtinction);
    }
    return picture;
}
