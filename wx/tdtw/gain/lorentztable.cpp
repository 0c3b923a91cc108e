/*
 * Turns a table of fitted spectra into bicubic splines and evaluates them at a temperature and
 * density. The constructor flattens each spectrum into a row of ten numbers and prepares the
 * second derivatives along both axes. At then only finds the cell and blends its four corners, and
 * does not touch the table again. Rows are stored density by density within each temperature, and
 * every stride and corner index relies on that order.
 */
#include "wx/tdtw/gain/lorentztable.h"

#include <bit>
#include <cmath>

#include "ktnr/functions/splinemath.h"

std::vector<double> EvenlySpaced(double first, double last, int count) {
    std::vector<double> values(count);
    for (int i = 0; i < count; ++i) values[i] = std::lerp(first, last, count > 1 ? i / (count - 1.0) : 0.5);
    return values;
}

LorentzSplines::Axis::Axis(const std::vector<double>& points) : size(static_cast<int>(points.size())) {
    if (size > 1) intervals.Prepare(points);
}

LorentzSplines::Weights LorentzSplines::Axis::WeightsAt(double x) const {
    // The default weights put everything on index 0; the intervals were not prepared for a single
    // point.
    if (size == 1) return {};
    const int i = intervals.Find(x);
    const double* bounds = &intervals.Bounds()[i];
    const double h = bounds[1] - bounds[0];
    const double b = (x - bounds[0]) / h;
    const double a = 1 - b;
    // With h = 2 and b = 0.25 the values weigh 0.75 and 0.25, the second derivatives -0.21875 and
    // -0.15625.
    return {{i, i + 1}, {a, b}, {(a * a - 1) * a * h * h / 6, (b * b - 1) * b * h * h / 6}};
}

LorentzSplines::LorentzSplines(const LorentzTable& table)
    : temperatures_(table.temperatures), densities_(table.densities) {
    for (LorentzSpectrum spectrum : table.spectra) {
        spectrum.background /= LorentzTable::kFitGainUnit;
        for (Lorentzian& term : spectrum.terms) term.peak /= LorentzTable::kFitGainUnit;
        values_.push_back(std::bit_cast<Numbers>(spectrum));
    }
    byN_ = SecondDerivatives(values_, densities_, 1);
    byT_ = SecondDerivatives(values_, temperatures_, densities_.size);
    byBoth_ = SecondDerivatives(byN_, temperatures_, densities_.size);
}

/// Along every line of the grid that runs with the axis, whose points lie `stride` apart.
std::vector<LorentzSplines::Numbers> LorentzSplines::SecondDerivatives(const std::vector<Numbers>& values,
                                                                       const Axis& axis, int stride) const {
    std::vector<Numbers> derivatives(values.size());
    // Two points or fewer leave zeros, which makes the interpolation linear.
    if (axis.size < 3) return derivatives;
    std::vector<double> line(axis.size), second(axis.size), work(axis.size);
    for (int start = 0; start < std::ssize(values); ++start) {
        // Only the first point of each line passes. With 3 temperatures and 4 densities, the
        // temperature lines (stride 4) start at 0 to 3, the density lines (stride 1) at 0, 4 and
        // 8.
        if (start / stride % axis.size != 0) continue;
        for (int k = 0; k < kNumbers; ++k) {
            for (int i = 0; i < axis.size; ++i) line[i] = values[start + i * stride][k];
            SplineSecondDerivatives(axis.intervals.Bounds(), line, kNaturalEnd, kNaturalEnd, second, work);
            for (int i = 0; i < axis.size; ++i) derivatives[start + i * stride][k] = second[i];
        }
    }
    return derivatives;
}

LorentzSpectrum LorentzSplines::At(double temperature, double density) const {
    const Weights t = temperatures_.WeightsAt(temperature);
    const Weights n = densities_.WeightsAt(density);
    Numbers sum{};
    for (int i = 0; i < 2; ++i) {
        for (int j = 0; j < 2; ++j) {
            // On an axis of one point both indices are 0, so the corner stays inside the grid and
            // its second weight is zero.
            const int corner = t.index[i] * densities_.size + n.index[j];
            const double *value = values_[corner].data(), *byN = byN_[corner].data();
            const double *byT = byT_[corner].data(), *byBoth = byBoth_[corner].data();
            for (int k = 0; k < kNumbers; ++k)
                sum[k] += t.value[i] * (n.value[j] * value[k] + n.curvature[j] * byN[k]) +
                          t.curvature[i] * (n.value[j] * byT[k] + n.curvature[j] * byBoth[k]);
        }
    }
    return std::bit_cast<LorentzSpectrum>(sum);
}
