/*
 * Reduces a guide's cross-section to one complex index per grid line and writes these as text.
 * Both entry points first turn the mode's power into weights, then gather a weighted mean for each
 * node of the remaining axis, and hand the means to the same writer. Along x the guide is sampled
 * at the grid nodes; along y the layers of the slab at each x are walked, so that thin ones are
 * not missed. A failure while the weights are made ends the work before a file is written.
 */
#include "wx/wglib/modewindows/modecollapse.h"

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/files/replacefile.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/profiles/wgvmprofile.h"

namespace {

using Complex = std::complex<double>;

enum class Axis { kX, kY };

// A running mean of the index, the complex root of eps.xx. A point without a layer adds neither to
// the sum nor to the weights, so it does not pull the mean down.
struct WeightedIndex {
    void Add(const wgLayer* layer, double weight) {
        if (!layer) return;
        sum += weight * std::sqrt(Complex(layer->eps.xx));
        weights += weight;
    }

    Complex sum;
    double weights = 0;
};

Array2d<float> MakeWeights(const wgVMProfile& profile, int weight, Axis resultAxis) {
    Array2d<float> power;
    profile.MakeArray(power, kProfilePowerFlux | kProfileRealPart, true);
    if (error) return {};

    if (weight == kPowerOfLine) {
        // Maps a point to the line it is summed in. For a profile along y that is its x index i,
        // so each column gets one total over y. Applied to the array's dimensions, it gives the
        // number of lines.
        const auto lineOf = [&](int i, int j) { return resultAxis == Axis::kY ? i : j; };
        std::vector<double> sums(lineOf(power.rows(), power.cols()));
        for (int i = 0; i < power.rows(); ++i)
            for (int j = 0; j < power.cols(); ++j) sums[lineOf(i, j)] += power[i][j];
        for (int i = 0; i < power.rows(); ++i)
            for (int j = 0; j < power.cols(); ++j) power[i][j] = static_cast<float>(sums[lineOf(i, j)]);
    }
    // The flux can be negative, hence the magnitude before the root.
    for (float& value : power) value = std::sqrt(std::abs(value));
    return power;
}

/// Where there is no light the index is that of the position before; at the first two it is 1.
void WriteProfile(const std::vector<WeightedIndex>& means, double step, const char* fileName) {
    KTString text;
    // Declared outside the loop so that a dark node can repeat the last index: dark, dark, 3.2,
    // dark gives 1, 1, 3.2, 3.2.
    Complex index;
    for (int k = 0; const WeightedIndex& mean : means) {
        if (mean.weights > 0)
            index = mean.sum / mean.weights;
        else if (k < 2)
            index = 1;
        text += ktFormat("%12.14g %12.7f %12.7f\n", k++ * step, index.real(), index.imag());
    }
    ReplaceFile(fileName, text.Str());
}

/// Every layer counts with its true thickness, however thin it is beside the grid.
WeightedIndex MeanOverStack(const wgSlabWG& stack, const Array1d<float>& weights, const wgGrid& grid) {
    WeightedIndex mean;
    double bottom = 0;
    for (const wgLayer& layer : stack.layers) {
        const double thickness = layer.size;
        // A layer of 0.32 on a grid of 0.1 is cut into 3 steps of about 0.107, and one of 0.02
        // still gets a single step.
        const int steps = std::max(1, static_cast<int>(std::lround(thickness / grid.dy())));
        const double step = thickness / steps;
        for (int k = 0; k < steps; ++k) {
            // The weight comes from the node nearest to the middle of the step; the limit below
            // keeps a stack taller than the grid inside the array.
            const int row = static_cast<int>(std::lround((bottom + (k + 0.5) * step) / grid.dy()));
            mean.Add(&layer, weights[std::min(row, grid.ny)] * step);
        }
        bottom += thickness;
    }
    return mean;
}

}  // namespace

void wgCollapseAlongX(const RWGuide& guide, const wgVMProfile& profile, int weight, const char* fileName) {
    const Array2d<float> weights = MakeWeights(profile, weight, Axis::kY);
    if (error) return;

    const wgGrid& grid = profile.GetGrid();
    std::vector<WeightedIndex> means(grid.ny + 1);
    wgRWGCursor cursor;
    for (int j = 0; j <= grid.ny; ++j) {
        for (int i = 0; i <= grid.nx; ++i) {
            guide.LocatePoint(grid.X(i), grid.Y(j), cursor);
            means[j].Add(cursor.GetLayer(), weights[i][j]);
        }
    }
    WriteProfile(means, grid.dy(), fileName);
}

void wgCollapseAlongY(const RWGuide& guide, const wgVMProfile& profile, int weight, const char* fileName) {
    const Array2d<float> weights = MakeWeights(profile, weight, Axis::kX);
    if (error) return;

    const wgGrid& grid = profile.GetGrid();
    std::vector<WeightedIndex> means(grid.nx + 1);
    wgRWGCursor cursor;
    for (int i = 0; i <= grid.nx; ++i) {
        guide.LocatePoint(grid.X(i), 0, cursor);
        // Without a slab the mean stays empty, and WriteProfile fills the gap.
        if (cursor.slab) means[i] = MeanOverStack(*cursor.slab, weights[i], grid);
    }
    WriteProfile(means, grid.dx(), fileName);
}
