#include "wx/wglib/roots/brentminimiser.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "common/errors/kterror.h"

namespace {

constexpr double kGoldenSection = 0.381966;
constexpr double kAbsoluteTolerance = 1e-10;

/// The step from the best point to the vertex of the parabola through the three, when that lies between `low` and
/// `high` and the step is shorter than `longest`.
std::optional<double> ParabolicStep(const wgMinimum& best, const wgMinimum& second, const wgMinimum& third, double low,
                                    double high, double longest) {
    const double toSecond = best.x - second.x, toThird = best.x - third.x;
    const wgBigReal r = toSecond * Difference(best.value, third.value);
    const wgBigReal s = toThird * Difference(best.value, second.value);
    const wgBigReal q = 2 * Difference(r, s);
    if (q == 0) return std::nullopt;

    const double step = ToDouble(Difference(toThird * s, toSecond * r) / q);
    if (std::abs(step) < longest && best.x + step > low && best.x + step < high) return step;
    return std::nullopt;
}

}  // namespace

wgMinimum wgBrentMinimise(double a, double b, double c, const std::function<wgBigReal(double)>& f, double tolerance,
                          int maxIterations) {
    double low = std::min(a, c), high = std::max(a, c);
    wgMinimum best{b, f(b)}, second = best, third = best;
    double step = 0, stepBefore = 0;

    for (int iteration = 0; iteration < maxIterations; ++iteration) {
        const double middle = (low + high) / 2;
        const double resolution = tolerance * std::abs(best.x) + kAbsoluteTolerance;
        if (std::abs(best.x - middle) <= 2 * resolution - (high - low) / 2) return best;

        std::optional<double> parabolic;
        if (std::abs(stepBefore) > resolution)
            parabolic = ParabolicStep(best, second, third, low, high, std::abs(stepBefore) / 2);
        if (parabolic) {
            const double target = best.x + *parabolic;
            const bool nearEnd = target - low < 2 * resolution || high - target < 2 * resolution;
            stepBefore = std::exchange(step, nearEnd ? std::copysign(resolution, middle - best.x) : *parabolic);
        } else {
            stepBefore = (best.x >= middle ? low : high) - best.x;
            step = kGoldenSection * stepBefore;
        }

        const double x = best.x + (std::abs(step) >= resolution ? step : std::copysign(resolution, step));
        const wgMinimum trial{x, f(x)};
        if (trial.value <= best.value) {
            (x >= best.x ? low : high) = best.x;
            third = std::exchange(second, std::exchange(best, trial));
        } else {
            (x < best.x ? low : high) = x;
            if (trial.value <= second.value || second.x == best.x)
                third = std::exchange(second, trial);
            else if (trial.value <= third.value || third.x == best.x || third.x == second.x)
                third = trial;
        }
    }
    error.set("Too many iterations in BRENT");
    return best;
}
