#include "structure/grading/profilegrid.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "ktnr/functions/ktspline.h"
#include "ktnr/functions/splinemath.h"

namespace {

/// Within so many um of its size, a profile of cells still gives its last cell and not the first of the next period.
constexpr double kFarEdgeTolerance = 1e-8;

std::size_t CellOn(const FsProfileAxis& axis, double coordinate) {
    if (axis.count == 1 || !std::isfinite(coordinate)) return 0;
    if (std::abs(coordinate - axis.size) < kFarEdgeTolerance) return axis.count - 1;
    const double cell = std::fmod(std::trunc(coordinate / (axis.size / axis.count)), axis.count);
    return cell >= 0 ? cell : cell < 0 ? cell + axis.count : 0;
}

/// The second derivatives of the natural splines through all lines of a flat table: along its rows, or its columns.
std::vector<double> BendsOf(const std::vector<double>& table, std::size_t rowLength, bool alongRows) {
    const std::size_t numRows = table.size() / rowLength;
    const std::size_t length = alongRows ? rowLength : numRows, numLines = alongRows ? numRows : rowLength;
    const auto at = [&](std::size_t line, std::size_t i) {
        return alongRows ? line * rowLength + i : i * rowLength + line;
    };
    std::vector<double> bends(table.size()), steps(length), values(length), lineBends(length), work(length);
    std::iota(steps.begin(), steps.end(), 0.0);
    for (std::size_t line = 0; line < numLines; ++line) {
        for (std::size_t i = 0; i < length; ++i) values[i] = table[at(line, i)];
        SplineSecondDerivatives(steps, values, kNaturalEnd, kNaturalEnd, lineBends, work);
        for (std::size_t i = 0; i < length; ++i) bends[at(line, i)] = lineBends[i];
    }
    return bends;
}

/// A spline within one step, from the values and second derivatives at its two ends.
double Cubic(const double* values, const double* bends, double fraction) {
    constexpr double kStep[] = {0, 1};
    return SplineValue(kStep, values, bends, 0, fraction);
}

}  // namespace

FsProfileGrid::FsProfileGrid(const Axes& axes, FsInterpolation interpolation, std::vector<double> values)
    : axes_(axes), interpolation_(interpolation), values_(std::move(values)) {
    if (interpolation_ != kBicubicSpline) return;
    bendsX_ = BendsOf(values_, axes_[0].count, true);
    bendsY_ = BendsOf(values_, axes_[0].count, false);
    bendsXY_ = BendsOf(bendsX_, axes_[0].count, false);
}

double FsProfileGrid::ValueAt(double x, double y, double z) const {
    if (interpolation_ == kCellValue)
        return values_[IndexOf(CellOn(axes_[0], x), CellOn(axes_[1], y), CellOn(axes_[2], z))];
    const Place alongX = PlaceOn(axes_[0], x), alongY = PlaceOn(axes_[1], y);
    if (interpolation_ == kBicubicSpline) return Bicubic(alongX, alongY);
    if (axes_[2].count == 1) return Bilinear(alongX, alongY, 0);
    const auto [k, fraction] = PlaceOn(axes_[2], z);
    return std::lerp(Bilinear(alongX, alongY, k), Bilinear(alongX, alongY, k + 1), fraction);
}

/// The size itself belongs to the first period, and lies at the end of its last step.
FsProfileGrid::Place FsProfileGrid::PlaceOn(const FsProfileAxis& axis, double coordinate) {
    if (!std::isfinite(coordinate)) return {0, 0};
    if (coordinate > axis.size) coordinate = std::fmod(coordinate, axis.size);
    if (coordinate < 0) coordinate = std::fmod(coordinate, axis.size) + axis.size;
    const double steps = coordinate / axis.size * (axis.count - 1);
    const double index = std::min(std::trunc(steps), axis.count - 2.0);
    return {static_cast<std::size_t>(index), steps - index};
}

double FsProfileGrid::Bilinear(const Place& x, const Place& y, std::size_t k) const {
    const auto inRow = [&](std::size_t j) {
        const std::size_t first = IndexOf(x.index, j, k);
        return std::lerp(values_[first], values_[first + 1], x.fraction);
    };
    return std::lerp(inRow(y.index), inRow(y.index + 1), y.fraction);
}

/// A spline is linear in its data, so the bends along y can be interpolated along x just as the values are.
double FsProfileGrid::Bicubic(const Place& x, const Place& y) const {
    double values[2], bends[2];
    for (std::size_t row = 0; row < 2; ++row) {
        const std::size_t first = IndexOf(x.index, y.index + row, 0);
        values[row] = Cubic(&values_[first], &bendsX_[first], x.fraction);
        bends[row] = Cubic(&bendsY_[first], &bendsXY_[first], x.fraction);
    }
    return Cubic(values, bends, y.fraction);
}
