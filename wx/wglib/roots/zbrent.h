#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "common/errors/kterror.h"

/// A point of a function.
struct FunctionSample {
    double x;
    double f;
};

/// The root of f between two points at which it has opposite signs, within `tolerance` or else to rounding, by Brent's
/// method: interpolation for as long as it does well, bisection otherwise. Nothing, with the reason in `error`, when
/// there is none.
template <class Function>
std::optional<double> zbrent(const Function& f, FunctionSample first, FunctionSample second, double tolerance) {
    constexpr int kMostIterations = 300;  // a function with a step takes about twice the 53 of plain bisection
    constexpr double kRounding = 4e-16;

    if (!(std::min(first.f, second.f) <= 0 && std::max(first.f, second.f) >= 0)) {
        error.set("Root must be bracketed in zbrent");
        return std::nullopt;
    }

    FunctionSample best = second, previous = first, opposite = first;
    double step = best.x - previous.x, stepBefore = step;
    for (int iteration = 0; iteration < kMostIterations; ++iteration) {
        if (std::abs(opposite.f) < std::abs(best.f)) {
            previous = best;
            std::swap(best, opposite);
        }
        const double resolution = kRounding * std::abs(best.x) + tolerance / 2;
        const double half = (opposite.x - best.x) / 2;
        if (std::abs(half) <= resolution || best.f == 0) return best.x;

        // The interpolated step is p/q: by the secant, or by an inverse parabola where there are three points.
        double p = 0, q = 0;
        if (std::abs(stepBefore) >= resolution && std::abs(previous.f) > std::abs(best.f)) {
            const double s = best.f / previous.f;
            if (previous.x == opposite.x) {
                p = 2 * half * s;
                q = s - 1;
            } else {
                const double t = previous.f / opposite.f, r = best.f / opposite.f;
                p = s * (2 * half * t * (t - r) - (best.x - previous.x) * (r - 1));
                q = (1 - t) * (r - 1) * (s - 1);
            }
            if (p < 0) p = -p, q = -q;
        }
        const bool interpolates = 2 * p < std::min(3 * half * q - std::abs(resolution * q), std::abs(stepBefore * q));
        stepBefore = interpolates ? step : half;
        step = interpolates ? p / q : half;

        previous = best;
        best.x += std::abs(step) > resolution ? step : std::copysign(resolution, half);
        best.f = f(best.x);
        if ((best.f > 0) == (opposite.f > 0)) {
            opposite = previous;
            step = stepBefore = best.x - previous.x;
        }
    }
    error.set("Maximum number of iterations exceeded in zbrent");
    return std::nullopt;
}
