#include "wx/tdtw/launcher/joinmatrices.h"

#include <algorithm>
#include <cmath>

#include "circuit/joins/vqfacet.h"
#include "circuit/joins/vqpowercoupler.h"
#include "circuit/joins/vqpowersplitter.h"
#include "wx/tdtw/launcher/parameterchecks.h"

namespace {

using Complex = std::complex<double>;
using std::sqrt;
constexpr Complex kI{0, 1};

VqSMatrix MatrixOf(std::initializer_list<std::initializer_list<Complex>> rows) {
    VqSMatrix matrix(static_cast<int>(rows.size()));
    for (int i = 1; const auto& row : rows) {
        for (int j = 1; const Complex& element : row) matrix(i, j++) = element;
        ++i;
    }
    return matrix;
}

std::optional<VqSMatrix> Couplings(const VqFacet& facet, const VqFacet::Coefficients& of) {
    if (facet.type == VqFacet::kDefined) return MatrixOf({{of.rll, of.tlr}, {of.tlr, of.rrr}});
    if (facet.type == VqFacet::kNatural) return VqSMatrix(2);
    if (facet.type != VqFacet::kLossless && facet.type != VqFacet::kLossy) {
        error.set("The type of facet \"%s\" must be 0, 1, 2 or 3.\n", facet.GetName().Chars());
        return std::nullopt;
    }
    const double reflection = of.reflcoeff, loss = facet.type == VqFacet::kLossy ? of.insloss.GetValue() : 0;
    if (!CheckShares(facet, {reflection, loss})) return std::nullopt;
    const Complex r = kI * sqrt(reflection * (1 - loss));
    const Complex t = sqrt((1 - reflection) * (1 - loss));
    return MatrixOf({{r, t}, {t, r}});
}

/// Port 1 is on the left. Of the light reflected on the right, the share q stays in its port.
std::optional<VqSMatrix> Couplings(const VqPowerSplitter& splitter, const VqPowerSplitter::Coefficients& of) {
    const double c = of.couplingcoeffl1r1, q = of.reflcoupcoeff;
    const double reflection = splitter.isreflecting ? of.reflcoeff.GetValue() : 0;
    const double loss = splitter.islossy ? of.insloss.GetValue() : 0;
    if (!CheckShares(splitter, {c, q, reflection, loss})) return std::nullopt;
    constexpr double kRounding = 1e-12;
    if (std::abs(q - 0.5) < std::abs(c - 0.5) - kRounding) {
        error.set(
            "wrong parameters in PowerSplitter \"%s\": reflcoupcoeff must not lie between the shares of its two "
            "outputs.\n",
            splitter.GetName().Chars());
        return std::nullopt;
    }
    // The split x, followed by the coupling q, gives the split c.
    const double x = q == 0.5 ? 0.5 : std::clamp((q + c - 1) / (2 * q - 1), 0.0, 1.0);
    const double a = sqrt(1 - loss), r = sqrt(reflection), t = sqrt(1 - reflection);
    const Complex back = -r * sqrt(q) - 2.0 * kI * a * r * sqrt((1 - q) * x * (1 - x));
    const Complex upper = a * t * (sqrt(x * q) + kI * sqrt((1 - x) * (1 - q)));
    const Complex lower = a * t * (sqrt((1 - x) * q) + kI * sqrt(x * (1 - q)));
    const Complex same = a * r * sqrt(q), other = kI * a * r * sqrt(1 - q);
    return MatrixOf({{back, upper, lower}, {upper, same, other}, {lower, other, same}});
}

/// Ports 1 and 2 are on the left, 3 and 4 on the right, each from the top.
std::optional<VqSMatrix> Couplings(const VqPowerCoupler& coupler, const VqPowerCoupler::Coefficients& of) {
    const double c = of.coupcoeffl1r2;
    const double reflection = coupler.isreflecting ? of.reflcoeff.GetValue() : 0;
    const double loss = coupler.islossy ? of.insloss.GetValue() : 0;
    if (!CheckShares(coupler, {c, reflection, loss})) return std::nullopt;
    const Complex straight = sqrt((1 - loss) * (1 - c)), across = kI * sqrt((1 - loss) * c);
    const double r = sqrt(reflection), t = sqrt(1 - reflection);
    return MatrixOf({{-r * straight, -r * across, t * straight, t * across},
                     {-r * across, -r * straight, t * across, t * straight},
                     {t * straight, t * across, r * straight, r * across},
                     {t * across, t * straight, r * across, r * straight}});
}

template <class Join>
std::optional<PortCouplings> BothPolarisations(const Join& join) {
    const std::optional<VqSMatrix> te = Couplings(join, join.te);
    const std::optional<VqSMatrix> tm = te ? Couplings(join, join.tm) : std::nullopt;
    if (!tm) return std::nullopt;
    return PortCouplings{*te, *tm};
}

std::optional<PortCouplings> GeneralCouplings(const VqJoinMma& join) {
    const int ports = join.GetNumPorts();
    if (join.matrixTE.GetSize() == ports && join.matrixTM.GetSize() == ports)
        return PortCouplings{join.matrixTE, join.matrixTM};
    error.set("The dimension of the scattering matrices in join \"%s\" must be equal to the number of ports (%d).\n",
              join.GetName().Chars(), ports);
    return std::nullopt;
}

}  // namespace

std::optional<PortCouplings> CalcPortCouplings(const VqJoinMma& join) {
    if (join.IsGeneral()) return GeneralCouplings(join);
    if (const auto* facet = dynamic_cast<const VqFacet*>(&join)) return BothPolarisations(*facet);
    if (const auto* splitter = dynamic_cast<const VqPowerSplitter*>(&join)) return BothPolarisations(*splitter);
    return BothPolarisations(dynamic_cast<const VqPowerCoupler&>(join));
}

PortCouplings PlainTransmission() {
    const VqSMatrix crossed = MatrixOf({{0, 1}, {1, 0}});
    return {crossed, crossed};
}
