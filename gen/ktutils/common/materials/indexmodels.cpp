// The models of the refractive index, and of the band gap on which those of the alloys rest.

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/materials/materb.h"
#include "ktnr/matrices/ktmatrix.h"
#include "ktnr/special/ktcxfunctions.h"

namespace {

constexpr double kZeroCelsius = 273.15;

constexpr double Square(double x) {
    return x * x;
}

constexpr double PhotonEnergy(double lambda) {
    return 1.2398520662732015 / lambda;
}

constexpr double KelvinAbove300(double T) {
    return T + kZeroCelsius - 300;
}

/// Fused silica after Malitson, with terms that move in proportion to the fraction of germania.
double DopedSilicaIndex(double germania, double lambda) {
    struct Term {
        double strength, strengthSlope, resonance, resonanceSlope;
    };
    constexpr Term kSellmeier[] = {{0.6961663, 0.11070012, 0.0684043, 0.000568306},
                                   {0.4079426, 0.31021588, 0.1162414, 0.03772465},
                                   {0.8974794, -0.04331109, 9.896161, 1.94577}};
    double permittivity = 1;
    for (const Term& term : kSellmeier)
        permittivity += (term.strength + term.strengthSlope * germania) * Square(lambda) /
                        (Square(lambda) - Square(term.resonance + term.resonanceSlope * germania));
    return std::sqrt(permittivity);
}

/// Adachi's share of the direct gap and of the split-off gap in the permittivity.
double AdachiDispersion(double energy, double gap, double splitOffGap) {
    const auto f = [](double chi) {
        return (2 - std::sqrt(1 + chi) - std::sqrt(std::max(1 - chi, 0.0))) / Square(chi);
    };
    const double ratio = gap / splitOffGap;
    return f(energy / gap) + 0.5 * ratio * std::sqrt(ratio) * f(energy / splitOffGap);
}

/// Inverts MaterB::AlGaAsEg.
std::complex<double> AluminiumFraction(double gap) {
    std::complex<double> roots[3];
    cxcuberoot((1.424 - gap) / 1.31, 1.721 / 1.31, -1.437 / 1.31, roots);
    return roots[0];
}

}  // namespace

const DStensor& MaterB::StoreIndex(double n, double lambda) const {
    if (!std::isfinite(n)) [[unlikely]] {
        error.append("Material \"%s\" has no refractive index at %g um\n", name.Chars(), lambda);
        return rixTensor;
    }
    for (int i = 0; i < 3; ++i) rixTensor[i + 1] = anisoIndex ? n + dn[i] : n;
    return rixTensor;
}

const DStensor& MaterB::AddPolyX(double mx) const {
    if (anisoPolyX)
        for (int i = 0; i < 3; ++i) rixTensor[i + 1] += rixPolyX[i](mx);
    return rixTensor;
}

const DStensor& MaterB::StoreIndexWithPolyX(double n, double mx, double lambda) const {
    StoreIndex(n, lambda);
    return std::isfinite(n) ? AddPolyX(mx) : rixTensor;
}

// Models that the file fills with numbers

const DStensor& MaterB::polyRIX(double mx, double, double lambda, double T) const {
    const double n = rixPolyL(lambda - lambdaRef) + rixPolyT(T - tRef) + (anisoPolyX ? 0 : rixPolyX[0](mx));
    return StoreIndexWithPolyX(n == 0 ? 1 : n, mx, lambda);
}

const DStensor& MaterB::anal1RIX(double mx, double, double lambda, double) const {
    const double a = rixPolyL.coef[0];
    const double b = rixPolyL.coef[1];
    return StoreIndexWithPolyX(std::sqrt(1 + a * Square(lambda) / (Square(lambda) - b)), mx, lambda);
}

const DStensor& MaterB::anal2RIX(double mx, double, double lambda, double) const {
    const double fromPole = lambda - rixPolyL.coef[0];
    return StoreIndexWithPolyX(poly(1 / fromPole, 2, &rixPolyL.coef[1]), mx, lambda);
}

const DStensor& MaterB::FuncXYRIX(double mx, double my, double lambda, double T) const {
    const double n = rixPolyL(lambda - lambdaRef) + rixPolyT(T - tRef) + rixFuncXY.Value(mx, my);
    return error ? rixTensor : StoreIndex(n, lambda);
}

const DStensor& MaterB::SplineRIX(double, double, double lambda, double) const {
    const double n = metalTable->CalcY1(lambda);
    return error ? rixTensor : StoreIndex(n, lambda);
}

const DStensor& MaterB::ExpressionRIX(double mx, double my, double lambda, double T) const {
    const double n = rixExpr(mx, my, lambda, T);
    return error ? rixTensor : StoreIndex(n, lambda);
}

const DStensor& MaterB::RIXFromEpsMu(double mx, double my, double lambda, double T) const {
    const double n = ComplexIndex(mx, my, lambda, T).real();
    return error ? rixTensor : rixTensor = n;
}

// III-V alloys

double MaterB::AlGaAsEg(double mx, double, double, double) const {
    return bandgapInput ? PhotonEnergy(mx) : 1.424 + 1.594 * mx + mx * (1 - mx) * (0.127 - 1.31 * mx);
}

/// Adachi, J. Appl. Phys. 58, R1 (1985)
const DStensor& MaterB::AlGaAsRIX(double mx, double, double lambda, double T) const {
    constexpr double kLargestImaginaryPart = 1e-8;
    const double gap = Eg(mx, 0, 0, T);
    const std::complex<double> fraction = bandgapInput ? AluminiumFraction(gap) : mx;
    if (!(std::abs(fraction.imag()) <= kLargestImaginaryPart)) {
        error.append("Code error in MaterB::AlGaAsRIX()");
        return rixTensor;
    }
    const double energy = PhotonEnergy(lambda);
    if (energy > gap) {
        error.append("Photon energy was above bandgap of AlGaAs(%.16g)", mx);
        return rixTensor;
    }
    const double x = fraction.real();
    const double dispersion = AdachiDispersion(energy, gap, 1.765 + 1.115 * x + 0.37 * x * x);
    return StoreIndex(std::sqrt((6.3 + 19.0 * x) * dispersion + 9.4 - 10.2 * x), lambda);
}

double MaterB::InGaAsP1Eg(double mx, double, double, double T) const {
    const double y = ArsenicFraction(mx);
    const double heat = KelvinAbove300(Actual(T)) / 1e4;
    return 1.35 - 0.72 * y + 0.12 * y * y + heat * (-3.18 + 0.41 * y - 0.61 * y * y);
}

/// When mx is a band-gap wavelength, it is that at the material's own temperature: heat changes the gap, and not what
/// the layer is made of.
double MaterB::ArsenicFraction(double mx) const {
    if (!bandgapInput) return mx;
    const double heat = KelvinAbove300(temperature) / 1e4;
    const double a = 0.12 - 0.61 * heat;
    const double b = 0.41 * heat - 0.72;
    const double c = 1.35 - PhotonEnergy(mx) - 3.18 * heat;
    return (-b - std::sqrt(b * b - 4 * a * c)) / (2 * a);
}

const DStensor& MaterB::ReportAboveBandGap(double mx) const {
    error.append("Photon energy was above bandgap in %s(%.16g)", name.Chars(), mx);
    return rixTensor;
}

/// Adachi's form, for the alloys that match the lattice of InP.
const DStensor& MaterB::InGaAsP1RIX(double mx, double, double lambda, double T) const {
    constexpr double kPermittivityPerKelvin = 4.56876091512e-15 / 8.85418782e-12;
    if (bandgapInput && mx <= 0) {
        error.append("Request of bandgap wavelength <= zero in %s(%.16g) ", name.Chars(), mx);
        return rixTensor;
    }
    const double gap = Eg(mx, 0, 0, T);
    const double energy = PhotonEnergy(lambda);
    if (!(energy <= gap)) return ReportAboveBandGap(mx);

    const double y = ArsenicFraction(mx);
    const double dispersion = AdachiDispersion(energy, gap, gap + 0.118 + 0.225 * y);
    const double background = 6.621 + 3.461 * y + KelvinAbove300(T) * kPermittivityPerKelvin;
    return StoreIndex(std::sqrt((8.616 - 3.886 * y) * dispersion + background), lambda);
}

/// The modified single oscillator of Broberg and Lindgren, J. Appl. Phys. 55, 3376 (1984)
const DStensor& MaterB::InGaAsP2RIX(double mx, double, double lambda, double T) const {
    const double gap = Eg(mx, 0, 0, T);
    const double energy = PhotonEnergy(lambda);
    if (!(energy < gap)) return ReportAboveBandGap(mx);

    const double y = ArsenicFraction(mx);
    const double x = 0.1894 * y / (0.4184 - 0.013 * y);
    const double e0 = 0.595 * x * x * (1 - y) + 1.626 * x * y - 1.891 * y + 0.524 * x + 3.391;
    const double ed = (12.36 * x - 12.71) * y + 7.54 * x + 28.91;
    const double etaOverPi = ed / (2 * e0 * e0 * e0 * (Square(e0) - Square(gap)));
    const double edge = std::log((2 * Square(e0) - Square(gap) - Square(energy)) / (Square(gap) - Square(energy)));
    return StoreIndex(std::sqrt(1 + ed / e0 * (1 + Square(energy / e0)) + etaOverPi * Square(Square(energy)) * edge),
                      lambda);
}

double MaterB::InGaAlAs1Eg(double mx, double, double, double) const {
    const double y = 0.48 * mx;
    return 0.76 + 1.04 * y + 0.87 * y * y;
}

/// Mondry et al., IEEE Photon. Technol. Lett. 4, 627 (1992)
const DStensor& MaterB::InGaAlAs1RIX(double mx, double, double lambda, double) const {
    const double resonance = 1.1024 - 0.702 * mx + 0.3304 * mx * mx;
    const double dispersion = (1.59 - 0.376 * mx) * Square(lambda) / (Square(lambda) - Square(resonance));
    return StoreIndex(std::sqrt(9.689 - 1.012 * mx + dispersion), lambda);
}

// Silicon, glasses and crystals

/// Li, J. Phys. Chem. Ref. Data 9, 561 (1980)
const DStensor& MaterB::Silicon1RIX(double mx, double, double lambda, double T) const {
    constexpr double kPermittivity[] = {11.4445, 2.7739e-4, 1.705e-6, -8.1347e-10};
    constexpr double kDispersion[] = {0.8948, 4.3977e-4, 7.3835e-8};
    constexpr double kColdExpansion[] = {-2.1e-4, -4.149e-7, -4.62e-10, 1.482e-11};
    constexpr double kWarmExpansion[] = {-7.1e-4, 1.887e-6, 1.934e-9, -4.544e-13};
    constexpr double kWarmFrom = 293;

    const double kelvin = T + kZeroCelsius;
    const double expansion = poly(kelvin, 3, kelvin < kWarmFrom ? kColdExpansion : kWarmExpansion);
    const double dispersion = std::exp(-3 * expansion) * poly(kelvin, 2, kDispersion) / Square(lambda);
    return StoreIndexWithPolyX(std::sqrt(poly(kelvin, 3, kPermittivity) + dispersion), mx, lambda);
}

const DStensor& MaterB::Silica1RIX(double mx, double, double lambda, double) const {
    return StoreIndexWithPolyX(DopedSilicaIndex(0, lambda), mx, lambda);
}

const DStensor& MaterB::SiGe02_Sel3RIX(double mx, double, double lambda, double) const {
    return StoreIndex(DopedSilicaIndex(mx, lambda), lambda);
}

const DStensor& MaterB::SiGe02_Sel3TRIX(double mx, double, double lambda, double T) const {
    return StoreIndex(DopedSilicaIndex(mx, lambda) * (1 + 8.3e-6 * (Actual(T) - 25)), lambda);
}

/// Edwards and Lawrence, Opt. Quantum Electron. 16, 373 (1984)
const DStensor& MaterB::LiNbO3RIX(double mx, double, double lambda, double T) const {
    const double f = (T - 24.5) * (T + 570.5);
    const double nm2 = Square(1000 * lambda);
    const double extraordinary = std::sqrt(
        4.582 + 2.2971e-7 * f + (99210 + 0.052716 * f) / (nm2 - Square(210.9 - 4.9143e-5 * f)) - 2.194e-8 * nm2);
    const double ordinary = std::sqrt(
        4.9048 + 2.1429e-8 * f + (117750 + 0.022314 * f) / (nm2 - Square(218.02 - 2.9671e-5 * f)) - 2.7153e-8 * nm2);
    if (!std::isfinite(ordinary + extraordinary)) return StoreIndex(NAN, lambda);

    rixTensor = ordinary;
    if (crystalCut == kCrystalXCut) rixTensor.xx = extraordinary;
    if (crystalCut == kCrystalZCut) rixTensor.yy = extraordinary;
    return AddPolyX(mx);
}
