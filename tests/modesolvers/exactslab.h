#pragma once

#include <cmath>
#include <numbers>

/// The effective index of a mode of a film between two endless claddings, by bisection of its textbook equation. For
/// TM, `film` is the index across the film, and that along the light's path is `filmAlong`, unless it is 0.
inline double ExactSlabIndex(double below, double film, double above, double thickness, double lambda, bool tm,
                             int order = 0, double filmAlong = 0) {
    if (!tm || filmAlong == 0) filmAlong = film;
    const double k0 = 2 * std::numbers::pi / lambda;
    double low = std::max(below, above), high = film;
    for (int i = 0; i < 100; ++i) {
        const double n = (low + high) / 2, inside = filmAlong / film * std::sqrt(film * film - n * n);
        const auto reflection = [&](double outside) {
            return std::atan((tm ? std::pow(filmAlong / outside, 2) : 1) * std::sqrt(n * n - outside * outside) /
                             inside);
        };
        const double phase = k0 * inside * thickness - reflection(below) - reflection(above);
        (phase > order * std::numbers::pi ? low : high) = n;
    }
    return low;
}
