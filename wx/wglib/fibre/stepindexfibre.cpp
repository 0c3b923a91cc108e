#include "wx/wglib/fibre/stepindexfibre.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/numbers/constants.h"
#include "wx/wglib/roots/zbrent.h"

namespace {

/// Just beyond the first zero of J0. The fundamental mode is the only one below it.
constexpr double kLargestU = 2.404826;

/// K(x) exp(x), which does not underflow.
double ScaledBesselK(int order, double x) {
    constexpr double kLarge = 30;  // from here on the asymptotic series is exact to rounding, and faster
    if (x < kLarge) return std::cyl_bessel_k(order, x) * std::exp(x);

    double sum = 0, term = 1;
    for (int k = 1; std::abs(term) > 1e-17; ++k) {
        sum += term;
        term *= (4 * order * order - (2 * k - 1) * (2 * k - 1)) / (8 * k * x);
    }
    return sum * std::sqrt(physics::kPi / (2 * x));
}

struct ScaledK {
    explicit ScaledK(double x) : k0(ScaledBesselK(0, x)), k1(ScaledBesselK(1, x)) {}

    double k0;
    double k1;
};

/// w K1(w)/K0(w)
double CladdingTerm(double wSquared) {
    if (wSquared <= 0) return 0;
    const double w = std::sqrt(wSquared);
    const ScaledK k(w);
    return w * k.k1 / k.k0;
}

}  // namespace

bool StepIndexFibre::IsFundamental(double betaSquared) const {
    return USquared(betaSquared) < kLargestU * kLargestU;
}

double StepIndexFibre::Mismatch(double betaSquared) const {
    const double u = std::sqrt(USquared(betaSquared));
    return u * j1(u) / j0(u) - CladdingTerm(WSquared(betaSquared));
}

std::optional<double> StepIndexFibre::FindFundamental() const {
    const double vSquared = USquared(LowestBetaSquared());
    if (!(vSquared > 0 && std::isfinite(vSquared))) return std::nullopt;

    // The mismatch times J0, which has no pole: in a thick fibre that lies very close to the root.
    const auto f = [&](double u) { return u * j1(u) - j0(u) * CladdingTerm(vSquared - u * u); };
    const double largest = std::min(std::sqrt(vSquared), kLargestU);
    if (!(f(largest) > 0)) return std::nullopt;
    const std::optional<double> u = zbrent(f, {0, f(0)}, {largest, f(largest)}, 0);
    if (!u) return std::nullopt;

    const double betaSquared = HighestBetaSquared() - *u * *u / (radius * radius);
    const double resolution = 100 * std::numeric_limits<double>::epsilon() * betaSquared;
    return IsGuided(betaSquared) && IsGuided(betaSquared - resolution) ? std::optional(betaSquared) : std::nullopt;
}

RoundModeField::RoundModeField(const StepIndexFibre& fibre, double betaSquared)
    : radius_(fibre.radius),
      u_(std::sqrt(fibre.USquared(betaSquared))),
      w_(std::sqrt(fibre.WSquared(betaSquared))),
      toLongitudinal_(1 / (fibre.k0 * fibre.ncore * fibre.radius)) {
    // Of the field that is 1 at the edge of the core.
    const ScaledK k(w_);
    const double area = physics::kPi * std::pow(radius_ * std::hypot(u_, w_) * k.k1 / (u_ * k.k0), 2);
    const double atEdge = 1 / std::sqrt(area * fibre.ncore / physics::kVacuumImpedance);
    inCore_ = atEdge / j0(u_);
    inCladding_ = atEdge / k.k0;
}

RoundModeField::Value RoundModeField::At(double r) const {
    const double rho = r / radius_;
    if (rho < 1) return {inCore_ * j0(u_ * rho), inCore_ * u_ * j1(u_ * rho) * toLongitudinal_};

    const double amplitude = inCladding_ * std::exp(w_ * (1 - rho));
    if (!(std::abs(amplitude) > 0)) return {0, 0};
    const ScaledK k(w_ * rho);
    return {amplitude * k.k0, amplitude * w_ * k.k1 * toLongitudinal_};
}

RoundModeField::Value RoundModeField::IntegrateSquares(double from, double to) const {
    const bool inCore = from + to <= 2 * radius_;
    const Value low = Antiderivative(from, inCore), high = Antiderivative(to, inCore);
    return {high.transverse - low.transverse, high.longitudinal - low.longitudinal};
}

/// With Z = J or K, the integral of x Zn^2 is x^2/2 (Zn^2 - Zn-1 Zn+1).
RoundModeField::Value RoundModeField::Antiderivative(double r, bool inCore) const {
    if (r <= 0) return {0, 0};
    const double half = r * r / 2, wavenumber = (inCore ? u_ : w_) / radius_, x = wavenumber * r;
    double amplitude, z0, z1, z2, sign;
    if (inCore) {
        amplitude = inCore_, z0 = j0(x), z1 = j1(x), z2 = 2 * z1 / x - z0, sign = 1;
    } else {
        const ScaledK k(x);
        amplitude = inCladding_ * std::exp(w_ - x), z0 = k.k0, z1 = k.k1, z2 = 2 * z1 / x + z0, sign = -1;
    }
    const double longitudinal = amplitude * wavenumber * radius_ * toLongitudinal_;
    return {half * amplitude * amplitude * (z0 * z0 + sign * z1 * z1),
            half * longitudinal * longitudinal * (z1 * z1 - z0 * z2)};
}
