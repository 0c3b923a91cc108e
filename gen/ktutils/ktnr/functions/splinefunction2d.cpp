#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

#include "common/errors/kterror.h"
#include "common/files/textblock.h"
#include "common/records/blocktypes.h"
#include "ktnr/functions/function2d.h"
#include "ktnr/functions/ktspline.h"
#include "ktnr/functions/splinemath.h"

namespace {

using Grid = std::vector<double>;

void SpaceEvenly(Grid& grid, double first, double last) {
    const double intervals = std::max<double>(grid.size() - 1, 1);
    for (std::size_t i = 0; i < grid.size(); ++i) grid[i] = std::lerp(first, last, i / intervals);
}

/// The number of grid values up to x: 0 before the grid, its size behind it. Both ends count as inside.
int Bracket(const Grid& grid, double x) {
    if (x == grid.back()) return static_cast<int>(grid.size()) - 1;
    const auto next = grid.back() >= grid.front() ? std::ranges::upper_bound(grid, x)
                                                  : std::ranges::upper_bound(grid, x, std::greater());
    return static_cast<int>(next - grid.begin());
}

/// The interval, from 0, that holds x. A grid of one value has the interval 0 everywhere.
std::optional<int> FindInterval(const Grid& grid, double x) {
    const int size = static_cast<int>(grid.size());
    if (size == 1) return 0;
    const int bracket = Bracket(grid, x);
    if (bracket == 0 || bracket == size) {
        error.set("Error in CSplineFunction2D: %d out of bound(1,%d) \n", bracket, size);
        return std::nullopt;
    }
    if (grid[bracket - 1] == grid[bracket]) {
        error.set("Bad data calculating Splint");
        return std::nullopt;
    }
    return bracket - 1;
}

}  // namespace

CSplineFunction2D::CSplineFunction2D() {
    valueName = "functionValue";
    funcKind = kFunction2DSpline;
    enLims = true;
}

void CSplineFunction2D::alloc(int count1, int count2) {
    PolyOrSplineFunc2DBase::alloc(count1, count2);
    x1Grid.resize(numCoef1);
    x2Grid.resize(numCoef2);
    d2Rows.resize(RowStart(numCoef1));
    work_.resize(std::max(3 * numCoef1, numCoef2));
    prepared = false;
}

void CSplineFunction2D::Load(const double* x1, const double* x2, const double* const* values, int count1, int count2,
                             int newType) {
    prepared = false;
    type = newType;
    autoGrid1 = autoGrid2 = false;
    if (!IsReadableSize(count1, count2)) return;

    alloc(count1, count2);
    std::copy_n(x1 + 1, count1, x1Grid.begin());
    std::copy_n(x2 + 1, count2, x2Grid.begin());
    for (int i = 0; i < count1; ++i) std::copy_n(values[i + 1] + 1, count2, Row(i).begin());
    Prepare();
}

void CSplineFunction2D::Prepare() {
    prepared = PrepareLimits(true) && CheckSizes("csplinefunc");
    if (!prepared) return;
    if (autoGrid1) SpaceEvenly(x1Grid, x1min, x1max);
    if (autoGrid2) SpaceEvenly(x2Grid, x2min, x2max);
    for (int i = 0; i < numCoef1; ++i)
        SplineSecondDerivatives(x2Grid, Row(i), kNaturalEnd, kNaturalEnd, std::span(d2Rows).subspan(RowStart(i)),
                                work_);
}

double CSplineFunction2D::Value(double x1, double x2) const {
    if (!prepared || error || !CheckLimits("CSplineFunction2D", x1, x2)) return 0;
    if (enLims) {
        x1 = std::min(std::max(x1, x1min), x1max);
        x2 = std::min(std::max(x2, x2min), x2max);
    }
    if (numCoef1 == 1) {
        const auto interval2 = FindInterval(x2Grid, x2);
        return interval2 ? RowValue(0, *interval2, x2) : 0;
    }
    switch (type) {
        case kBicubic: return BicubicValue(x1, x2);
        case kLinearInX1: return LinearValue(x1, x2);
        default: return 0;
    }
}

double CSplineFunction2D::RowValue(int row, int interval2, double x2) const {
    if (numCoef2 == 1) return Row(row).front();
    return SplineValue(x2Grid.data(), Row(row).data(), &d2Rows[RowStart(row)], interval2, x2);
}

double CSplineFunction2D::BicubicValue(double x1, double x2) const {
    const auto interval2 = FindInterval(x2Grid, x2);
    const auto interval1 = interval2 ? FindInterval(x1Grid, x1) : std::nullopt;
    if (!interval1) {
        error.set("Failure in 2D spline \"%s\"", name);
        return 0;
    }
    const auto column = std::span(work_).first(numCoef1);
    const auto d2Column = std::span(work_).subspan(numCoef1, numCoef1);
    for (int i = 0; i < numCoef1; ++i) column[i] = RowValue(i, *interval2, x2);
    SplineSecondDerivatives(x1Grid, column, kNaturalEnd, kNaturalEnd, d2Column, std::span(work_).last(numCoef1));
    return SplineValue(x1Grid.data(), column.data(), d2Column.data(), *interval1, x1);
}

double CSplineFunction2D::LinearValue(double x1, double x2) const {
    if (Bracket(x1Grid, x1) == numCoef1) {
        error.set("CSplineFunction2D::CalcY() x1= %.7g out of bounds \n", x1);
        return 0;
    }
    const auto interval1 = FindInterval(x1Grid, x1);
    const auto interval2 = interval1 ? FindInterval(x2Grid, x2) : std::nullopt;
    if (!interval2) return 0;
    const int i = *interval1;
    const double share = (x1 - x1Grid[i]) / (x1Grid[i + 1] - x1Grid[i]);
    return (1 - share) * RowValue(i, *interval2, x2) + share * RowValue(i + 1, *interval2, x2);
}

bool CSplineFunction2D::ReadTB(TextBlock& block) {
    const bool complete =
        ReadTable(block, &type) && ReadRow(block, x1Grid) && ReadRow(block, x2Grid) && ktCheckAllRead(block, "spline");
    block.EndRead();
    if (!complete) return false;
    autoGrid1 = autoGrid2 = false;
    Prepare();
    return true;
}

bool CSplineFunction2D::WriteTB(TextBlock& block) const {
    // Before Prepare an automatic grid is not filled in yet, and the reader takes the grids as they are written.
    const auto writeGrid = [&](Grid grid, bool automatic, double first, double last) {
        if (automatic) SpaceEvenly(grid, first, last);
        WriteRow(block, grid);
    };
    WriteTable(block, ktFormat("%d ", type), "type, ");
    writeGrid(x1Grid, autoGrid1, x1min, x1max);
    writeGrid(x2Grid, autoGrid2, x2min, x2max);
    block.EndWrite();
    return true;
}
