/*
 * Converts between stored eigenvalues and the numbers the user sees, by dividing or multiplying by
 * a unit that is 2 pi / lambda for effective indices and 1 otherwise.
 */
#include "wx/wglib/modes/shownvalues.h"

#include "common/numbers/constants.h"
#include "wx/wglib/engines/wgsolversettings.h"

namespace {

/// The propagation constant that is shown as 1.
double ShownUnit(double lambda) {
    return wgShowsIndices() && lambda > 0 ? physics::kTwoPi / lambda : 1;
}

}  // namespace

bool wgShowsIndices() {
    return WgSolverSettings.evaltype != 0;
}

double wgBetaToShown(double beta, double lambda) {
    return beta / ShownUnit(lambda);
}

double wgNeffToShown(double neff, double lambda) {
    // The input is an index already, so it is scaled only when propagation constants are shown:
    // 1.5 at 1.5 um becomes 6.283.
    return wgShowsIndices() || !(lambda > 0) ? neff : neff * physics::kTwoPi / lambda;
}

double wgEvToShown(double eigenvalue, double lambda) {
    const double unit = ShownUnit(lambda);
    return eigenvalue / (unit * unit);
}

double wgShownToEv(double shown, double lambda) {
    const double unit = ShownUnit(lambda);
    return shown * (unit * unit);
}

std::complex<double> wgWithoutRounding(std::complex<double> z) {
    constexpr double kRounding = 1e-10;
    // For (2, 1e-11), 2e-10 exceeds 1e-11 and the imaginary part goes.
    if (std::abs(z.real()) * kRounding > std::abs(z.imag())) return z.real();
    if (std::abs(z.imag()) * kRounding > std::abs(z.real())) return {0, z.imag()};
    return z;
}
