#include "ktnr/special/ktcxfunctions.h"

#include <cmath>
#include <numbers>
#include <span>

#include "common/errors/kterror.h"
#include "common/numbers/ktnumeric.h"

namespace {

using std::numbers::pi;

using LongComplex = std::complex<long double>;

constexpr long double kLongPi = std::numbers::pi_v<long double>;
constexpr long double kLogPi = 1.14472988584940017414L;
constexpr long double kHalfLogTwoPi = 0.91893853320467274178L;

// From these real parts on, the asymptotic series have full precision.
constexpr double kStirlingFrom = 10;
constexpr double kDigammaSeriesFrom = 15;

/// B(2k) / (2k (2k - 1)), with the Bernoulli numbers B.
constexpr double kStirlingSeries[] = {1.0 / 12,         -1.0 / 360,        1.0 / 1260, -1.0 / 1680,
                                      1.0 / 1188,       -691.0 / 360360,   1.0 / 156,  -3617.0 / 122400,
                                      43867.0 / 244188, -174611.0 / 125400};
/// B(2k) / 2k
constexpr double kDigammaSeries[] = {1.0 / 12, -1.0 / 120, 1.0 / 252, -1.0 / 240, 1.0 / 132, -691.0 / 32760};

constexpr double kLargestResidual = 1e-8;

template <class Number>
Number SumSeries(std::span<const double> coefficients, Number x) {
    Number sum = 0;
    for (std::size_t k = coefficients.size(); k-- > 0;) sum = sum * x + Number(coefficients[k]);
    return sum;
}

bool IsPole(LongComplex z) {
    return z.imag() == 0 && z.real() <= 0 && z.real() == std::floor(z.real());
}

LongComplex LogGammaRightHalf(LongComplex w) {
    // A sum of logarithms stays on the continuous branch, which the logarithm of the product would leave.
    LongComplex shift = 0;
    for (; w.real() < kStirlingFrom; w += 1) shift += std::log(w);
    const LongComplex inverse = 1.0L / w;
    return (w - 0.5L) * std::log(w) - w + kHalfLogTwoPi + inverse * SumSeries(kStirlingSeries, inverse * inverse) -
           shift;
}

/// ln sin(pi z) for Re z < 0 <= Im z, continued from one strip of unit width to the next.
LongComplex LogSinPi(LongComplex z) {
    const long double stripStart = std::trunc(z.real()) - 1;
    const long double fromStart = z.real() - stripStart;
    const long double toEnd = stripStart + 1 - z.real();
    const long double sine = std::sin(kLongPi * std::min(fromStart, toEnd));  // exact also close to a pole
    const long double height = kLongPi * z.imag();
    return {std::log(std::hypot(std::exp(-height) * sine, std::expm1(-2 * height) / 2)) + height,
            std::atan2(std::tanh(height) * std::cos(kLongPi * fromStart), sine) - kLongPi * stripStart};
}

Complex DigammaRightHalf(Complex w) {
    Complex shift = 0;
    for (; w.real() < kDigammaSeriesFrom; w += 1) shift += 1.0 / w;
    const Complex inverse = 1.0 / w;
    const Complex inverseSquare = inverse * inverse;
    return std::log(w) - 0.5 * inverse - inverseSquare * SumSeries(kDigammaSeries, inverseSquare) - shift;
}

Complex CotPi(Complex z) {
    const double angle = pi * std::remainder(z.real(), 1.0);
    const double slope = std::tanh(pi * z.imag());
    return Complex(std::cos(angle), -slope * std::sin(angle)) / Complex(std::sin(angle), slope * std::cos(angle));
}

/// Turns an imaginary part of -0 into 0, so that roots of negative numbers take their principal value.
Complex OnUpperSide(Complex z) {
    return z.imag() == 0 ? z.real() : z;
}

/// The cube of Cardano's S: r + sqrt(r^2 + q^3), or the difference where that sum is 0.
Complex CardanoCube(Complex q, Complex r) {
    const Complex qCubed = q * q * q;
    const Complex d = std::sqrt(OnUpperSide(r * r + qCubed));
    if (std::norm(r + d) >= std::norm(r - d)) return r + d;
    return qCubed == 0.0 ? r - d : -qCubed / (r - d);  // the sum again, without its cancellation
}

}  // namespace

Complex cxLogGamma(const Complex& z) {
    return Complex(cxLogGammaLong(z));
}

LongComplex cxLogGammaLong(const LongComplex& z) {
    if (IsPole(z)) return 0;
    const LongComplex upper(z.real(), std::abs(z.imag()));
    const LongComplex value =
        z.real() < 0 ? kLogPi - LogSinPi(upper) - LogGammaRightHalf(1.0L - upper) : LogGammaRightHalf(upper);
    return z.imag() < 0 ? std::conj(value) : value;
}

Complex cxDigamma(const Complex& z) {
    if (IsPole(z)) return 0;
    return z.real() < 0 ? DigammaRightHalf(1.0 - z) - pi * CotPi(z) : DigammaRightHalf(z);
}

void cxcuberoot(Complex p0, Complex p1, Complex p2, Complex roots[3]) {
    const Complex q = p1 / 3.0 - p2 * p2 / 9.0;
    const Complex r = (p1 * p2 - 3.0 * p0) / 6.0 - p2 * p2 * p2 / 27.0;
    const Complex cube = OnUpperSide(CardanoCube(q, r));
    const Complex s = std::cbrt(std::abs(cube)) * std::polar(1.0, std::arg(cube) / 3);
    const Complex t = s == 0.0 ? 0.0 : -q / s;

    const Complex middle = -(s + t) / 2.0 - p2 / 3.0;
    const Complex offset = Complex(0, std::numbers::sqrt3 / 2) * (s - t);
    roots[0] = s + t - p2 / 3.0;
    roots[1] = middle + offset;
    roots[2] = middle - offset;

    for (const Complex& root : std::span(roots, 3))
        if (!(std::abs(((p2 + root) * root + p1) * root + p0) <= kLargestResidual))
            CodeError("Code error in cxcuberoot", __FILE__, __LINE__);
}
