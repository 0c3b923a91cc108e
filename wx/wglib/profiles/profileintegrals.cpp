/*
 * Integrates products of the transverse fields of two profiles over their common grid, to get a
 * mode's norm or the overlap of two modes. Both public functions first check that the grids and
 * components fit, then hand over to Integrate, which fetches the rows in step and pairs samples
 * purely by index. IntegWeight supplies the weights for both directions, in units of one grid
 * step.
 */
#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/profiles/wgvmprofile.h"

namespace {

/// The sum over a column of weight * a.first * b.second, with b conjugated or not.
std::complex<double> SumOfProducts(const wgVMPRowBuffer& a, FieldComponent first, const wgVMPRowBuffer& b,
                                   FieldComponent second, bool conjugate, const std::vector<double>& weights) {
    const int count = std::ssize(weights);
    // Conjugation changes nothing for real samples, so this case ignores the flag and avoids
    // complex arithmetic. The products are still summed in double, though the samples are floats.
    if (a.IsReal(first) && b.IsReal(second)) {
        const float *f = a.re[first].data(), *g = b.re[second].data();
        double sum = 0;
        for (int j = 0; j < count; ++j) sum += weights[j] * f[j] * g[j];
        return sum;
    }
    std::complex<double> sum;
    for (int j = 0; j < count; ++j)
        sum += weights[j] * a.At(first, j) * (conjugate ? std::conj(b.At(second, j)) : b.At(second, j));
    return sum;
}

std::complex<double> Integrate(const wgVMProfile& a, const wgVMProfile& b, OverlapType type) {
    const bool conjugate = type == OverlapType::kEHConjugate || type == OverlapType::kHEConjugate;
    const bool electricFirst = type == OverlapType::kEH || type == OverlapType::kEHConjugate;
    // Picks the factors of ax * by - ay * bx, the component of a cross product along the guide.
    // Electric first gives Ex * Hy - Ey * Hx; magnetic first gives Hx * Ey - Hy * Ex. The first
    // factor is from `a`, the second, which may be conjugated, from `b`.
    const auto [ax, ay, bx, by] = electricFirst ? std::array{kEx, kEy, kHx, kHy} : std::array{kHx, kHy, kEx, kEy};

    const wgGrid& grid = a.GetGrid();
    const std::vector<double> xWeights = IntegWeight(grid.nx), yWeights = IntegWeight(grid.ny);
    wgVMPRowBuffer rowA, rowB;
    std::complex<double> sum;
    for (int i = 0; i <= grid.nx; ++i) {
        if (!a.GetRow(rowA, i) || !b.GetRow(rowB, i)) return 0;
        sum += xWeights[i] * (SumOfProducts(rowA, ax, rowB, by, conjugate, yWeights) -
                              SumOfProducts(rowA, ay, rowB, bx, conjugate, yWeights));
    }
    // The weights assume unit spacing, so the sum is scaled here by the area of one grid cell.
    return sum * ((grid.xmax - grid.xmin) / grid.nx * (grid.ymax - grid.ymin) / grid.ny);
}

}  // namespace

std::vector<double> IntegWeight(int n) {
    if (n < 1) {
        CodeError("IntegWeight::IntegWeight", __FILE__, __LINE__);
        return {};
    }
    // Short lines use the trapezoidal rule: n = 2 gives 0.5, 1, 0.5. From n = 8 on, four corrected
    // weights stand at each end, mirrored by the reverse copy. For n = 8 the nine weights add up
    // to 2 * 168 / 48 + 1 = 8, the length of the line.
    const std::vector<double> ends = n < 8 ? std::vector{0.5} : std::vector{17 / 48.0, 59 / 48.0, 43 / 48.0, 49 / 48.0};
    std::vector<double> weights(n + 1, 1.0);
    std::ranges::copy(ends, weights.begin());
    std::ranges::copy(ends, weights.rbegin());
    return weights;
}

std::complex<double> wgVMProfile::normalise(bool conjugate) const {
    if (!MatchesGrid(grid_, kTransverseFields)) {
        CodeError("wgVMProfile::normalise 1", __FILE__, __LINE__);
        return 0;
    }
    const std::complex<double> power =
        Integrate(*this, *this, conjugate ? OverlapType::kEHConjugate : OverlapType::kEH);
    // The result is a divisor for the fields, hence the root of the power. Here it may be complex:
    // a power of -4 gives 2i. In the ordinary real case below, the sign is dropped and -4 gives 2.
    if (IsComplex() || (beta_ * beta_).real() < 0) return std::sqrt(power);

    if (power.real() < 0 && WgSolverSettings.TracesEvaluations())
        lprintf("***WARNING***: normalization stange behaviour!\n");
    return std::sqrt(std::abs(power.real()));
}

std::complex<double> wgCalcVMPOverlap(const wgVMProfile& a, const wgVMProfile& b, OverlapType type) {
    // `b` is checked against the grid of `a`, since Integrate takes equal indices to mean equal
    // points.
    if (!a.MatchesGrid(a.GetGrid(), kTransverseFields) || !b.MatchesGrid(a.GetGrid(), kTransverseFields)) {
        CodeError("wgVMProfile::wgCalcVMPOverlap 1", __FILE__, __LINE__);
        return 0;
    }
    return Integrate(a, b, type);
}
