#include "wx/wglib/shapes/grading.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

double Gaussian(double z, double length) {
    if (!(length > 0)) return z == 0 ? 1 : 0;
    return std::exp(-(z / length) * (z / length));
}

/// A source of that width around 0, after diffusing over that length.
double DiffusedStrip(double z, double width, double length) {
    if (!(length > 0)) return std::abs(z) <= width / 2 ? 1 : 0;
    return (std::erf((width / 2 + z) / length) + std::erf((width / 2 - z) / length)) / 2;
}

/// t runs from 0 to 1 along an axis of that size.
double AlongAxis(int function, double t, double size, double sigma, double separation) {
    enum { kFalling = 1, kRising = 2, kFirstGaussian = 3, kFirstStrip = 6, kParabola = 9, kInvertedParabola = 10 };
    // Gaussians and strips come in threes: centred on the start, the middle and the end.
    const auto fromCentre = [&](int first) { return (t - (function - first) / 2.0) * size; };
    const double length = std::numbers::sqrt2 * sigma;
    const double squared = (2 * t - 1) * (2 * t - 1);

    if (function == kFalling) return 1 - t;
    if (function == kRising) return t;
    if (function >= kFirstGaussian && function < kFirstStrip) return Gaussian(fromCentre(kFirstGaussian), length);
    if (function >= kFirstStrip && function < kParabola)
        return DiffusedStrip(fromCentre(kFirstStrip), separation, length);
    if (function == kParabola) return 1 - squared;
    return function == kInvertedParabola ? squared : 1;
}

double AlongRadius(int function, double rho, double radius, double sigma) {
    enum { kCone = 0, kGaussian = 1, kParabola = 2 };
    switch (function) {
        case kCone: return 1 - rho;
        case kGaussian: return Gaussian(rho * radius, std::numbers::sqrt2 * sigma);
        case kParabola: return 1 - rho * rho;
        default: return 1;
    }
}

}  // namespace

double wgRadialFraction(double u, double v) {
    return std::min(1.0, std::sqrt((2 * u - 1) * (2 * u - 1) + (2 * v - 1) * (2 * v - 1)));
}

double wgGrading::Factor(double u, double v, double width, double height) const {
    switch (profiletype) {
        case kCircular: return AlongRadius(hfunctype, wgRadialFraction(u, v), width / 2, hsigma);
        case kDiffuse:  // from a source in the middle of the top edge
            return DiffusedStrip((u - 0.5) * width, vsigma, hsigma) * Gaussian((1 - v) * height, hseparation);
        default:
            return AlongAxis(hfunctype, u, width, hsigma, hseparation) *
                   AlongAxis(vfunctype, v, height, vsigma, vseparation);
    }
}
