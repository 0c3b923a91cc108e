/*
 * Carries one solution of the wave equation, as value and slope, to neighbouring orders and along
 * straight lines in x. Each move is a linear step of four coefficients, from Ladder for a change
 * of order and from TaylorSeries for a change of x, and Apply puts it on the wave. A sampled error
 * goes through the same steps, so it grows or shrinks as a real one would. Result compares the two
 * at the end. The current equation is always first_ raised by ordersRaised_, at the point x_.
 */
#include "ktnr/special/wavetransport.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace waves {
namespace {

constexpr int kMostTaylorSteps = 20000;
constexpr int kMostTaylorTerms = 200;
/// As a part of the distance to the singular point at the origin.
constexpr Real kLongestStep = 0.4L;
/// In radians, or powers of e, of the solutions.
constexpr Real kLargestPhaseStep = 4;
constexpr Real kLostWave = 1e-4L;
/// A turn that never repeats, so that the sampled errors do not fall in step with the wave.
constexpr Wide kNoiseTurn(-0.6L, 0.8L);

/// The coefficients that join an order and the next:  r w(upper) = a w(lower) - slope(lower)  and
/// r w(lower) = b w(upper) + slope(upper).
struct Ladder {
    // With eta = 0 and p = 1/2 these are the Bessel recurrences, such as x J(s+1) = s J(s) - x
    // J'(s). Both x and r must differ from 0.
    Ladder(const Equation& lower, Wide x) : a(lower.s), b(lower.s + 2 * lower.p), r(x) {
        if (lower.eta != 0.0L) {
            const Wide order = lower.s + lower.p;
            a += lower.eta * x / order;
            b += lower.eta * x / order;
            // Two separate roots, because the root of the product can have the opposite sign for
            // complex orders.
            r *= std::sqrt(AboveCut(order + kI * lower.eta)) * std::sqrt(AboveCut(order - kI * lower.eta)) / order;
        }
        inverseR = std::conj(r) / std::norm(r);
        cancellation = 1 + Size(a - lower.s) / (1 + Size(x) + Size(lower.s));
    }

    Wide a, b, r, inverseR;
    Real cancellation;
};

/// The Taylor series of a solution from x to x (1 + ratio).
class TaylorSeries {
public:
    struct Sum {
        Wide value, slope;
        Real cancellation;
    };

    TaylorSeries(const Equation& equation, Wide x, Wide ratio) : p_(equation.p), ratio_(ratio), square_(ratio * ratio) {
        const Wide step = x * ratio;
        // These three are ratio^2 times the factor of w in the equation, as a polynomial in the
        // part t of the step. For x = 2, ratio = 0.5 and eta = 0 they are 1 - Barrier / 4, 1 and
        // 0.25; their sum is 0.25 * (9 - Barrier), as it must be at the end point 3.
        potential_ = square_ * (x * (x - 2.0L * equation.eta) - equation.Barrier());
        gradient_ = 2.0L * square_ * step * (x - equation.eta);
        curvature_ = square_ * step * step;
    }

    Sum From(Wide value, Wide slope) const {
        // Holds the last four terms, with the step already multiplied in; the two zeros stand for
        // the terms before the first.
        std::array<Wide, 4> last = {0, 0, value, ratio_ * slope};
        Wide sum = last[2] + last[3];
        Wide weightedSum = last[3];
        Real weightedSize = Size(last[3]);
        for (int k = 0; k < kMostTaylorTerms; ++k) {
            const Wide term =
                (2 * (k + 1) * (k + p_) * ratio_ * last[3] + (k * (k - 1 + 2 * p_) * square_ + potential_) * last[2] +
                 gradient_ * last[1] + curvature_ * last[0]) *
                (-1.0L / ((k + 1) * (k + 2)));
            last = {last[1], last[2], last[3], term};
            sum += term;
            weightedSum += Real(k + 2) * term;
            weightedSize += (k + 2) * Size(term);
            // Three small terms in a row are asked for, since a single one can vanish by chance
            // while later ones do not.
            if (k > 2 && k * (Size(last[1]) + Size(last[2]) + Size(term)) <= kRounding * weightedSize) break;
        }
        // The weighted sum is the derivative by t at t = 1; the factor turns it into x w' at the
        // new point.
        return {sum, weightedSum * (1.0L + ratio_) / ratio_, 1 + weightedSize / (Size(sum) + Size(weightedSum))};
    }

private:
    Real p_;
    Wide ratio_, square_, potential_, gradient_, curvature_;
};

}  // namespace

Transport::Transport(const Equation& equation, Wide x, const Wave& start)
    : first_(equation),
      x_(x),
      wave_(start),
      // At right angles to the wave, where an error does most harm.
      valueNoise_(-start.error * std::conj(start.slope) / start.rate),
      slopeNoise_(start.error * std::conj(start.value) * start.rate) {}

void Transport::RaiseOrder() {
    // Ladder wants the lower order of the pair: the present one here, hence the increment
    // afterwards, and the new one in LowerOrder, hence the decrement before.
    const Ladder l(first_.Raised(ordersRaised_++), x_);
    Apply({l.a * l.inverseR, -l.inverseR, l.r - l.a * l.b * l.inverseR, l.b * l.inverseR, l.cancellation});
}

void Transport::LowerOrder() {
    const Ladder l(first_.Raised(--ordersRaised_), x_);
    Apply({l.b * l.inverseR, l.inverseR, l.a * l.b * l.inverseR - l.r, l.a * l.inverseR, l.cancellation});
}

bool Transport::MoveTo(Wide target) {
    const Equation equation = first_.Raised(ordersRaised_);
    for (int steps = 0; x_ != target; ++steps) {
        const Real radius = std::abs(x_);
        const Real distance = std::abs(target - x_);
        // No step is longer than kLargestPhaseStep, so this is a lower bound for the total. A
        // target more than 80000 away is refused at once. After a failure the wave stays valid at
        // the last x_ reached.
        if (steps + distance / kLargestPhaseStep > kMostTaylorSteps) return false;
        const Real fastestRate = std::sqrt(radius * (radius + 2 * Size(equation.eta)) + Size(equation.Barrier()));
        // With eta and Barrier 0, a radius of 5 gives a step of 2, by the first limit, and a
        // radius of 100 one of 4, by the second.
        const Real length = radius * std::min(kLongestStep, kLargestPhaseStep / fastestRate);
        // The last step takes the target itself, since a rounded sum could miss it and the loop
        // would not end.
        const Wide next = length >= distance ? target : x_ + (target - x_) * (length / distance);
        Apply(TaylorStep(next));
        x_ = next;
    }
    return true;
}

Transport::Step Transport::TaylorStep(Wide next) const {
    const TaylorSeries series(first_.Raised(ordersRaised_), x_, (next - x_) / x_);
    // The equation is linear, so the solutions that start as (1, 0) and (0, 1) give the
    // coefficients for the wave and the noise alike.
    const TaylorSeries::Sum fromValue = series.From(1, 0);
    const TaylorSeries::Sum fromSlope = series.From(0, 1);
    return {fromValue.value, fromSlope.value, fromValue.slope, fromSlope.slope,
            std::max(fromValue.cancellation, fromSlope.cancellation)};
}

void Transport::Apply(const Step& step) {
    noisePhase_ *= kNoiseTurn;
    const Wide rounding = kRounding * step.cancellation * noisePhase_;
    const Wide valueParts[] = {step.valueFromValue * wave_.value, step.valueFromSlope * wave_.slope};
    const Wide slopeParts[] = {step.slopeFromValue * wave_.value, step.slopeFromSlope * wave_.slope};
    // Both need the old noise, so they are formed before either member is overwritten.
    const Wide carriedToValue = step.valueFromValue * valueNoise_ + step.valueFromSlope * slopeNoise_;
    const Wide carriedToSlope = step.slopeFromValue * valueNoise_ + step.slopeFromSlope * slopeNoise_;
    valueNoise_ = carriedToValue + rounding * (Size(valueParts[0]) + Size(valueParts[1]));
    slopeNoise_ = carriedToSlope + std::conj(rounding) * (Size(slopeParts[0]) + Size(slopeParts[1]));
    wave_.value = valueParts[0] + valueParts[1];
    wave_.slope = slopeParts[0] + slopeParts[1];
    wave_.error += kRounding * step.cancellation;

    // The noise has no exponent of its own and must shrink or grow with the mantissas, or its
    // ratio to the wave would be wrong.
    const Real factor = wave_.Rescale();
    valueNoise_ *= factor;
    slopeNoise_ *= factor;
}

Wave Transport::Result() const {
    Wave result = wave_;
    result.rate = first_.Raised(ordersRaised_).Rate(x_);
    // Adds the carried noise, relative to the envelope, to the error charged step by step. A start
    // that was not found has an infinite error and so comes out as not found again.
    result.error += (Size(valueNoise_) + Size(slopeNoise_) / result.rate) / result.Envelope();
    // Where the noise has overtaken the wave, the two grow alike and their ratio says no more.
    return result.error < kLostWave ? result : Wave{};
}

}  // namespace waves
