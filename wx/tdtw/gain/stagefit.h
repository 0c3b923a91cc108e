#pragma once

// Fits three Lorentzians to one spectrum: the right flank, the left flank and the top one after the other, each to what
// the earlier ones have left, and then together.

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "common/text/ktstring.h"
#include "wx/tdtw/gain/lorentzian.h"

class TdtwGainFitSettings;

/// Gains at evenly spaced normalised frequencies from -pi to pi, less their largest.
struct FitTarget {
    std::vector<double> x;
    std::vector<double> gain;
};

enum class FitStart { kFromGuesses, kFromGivenTerms };

/// Gives the sum of the squared residuals of the last stage; nothing, and the reason in `message`, on failure.
std::optional<double> FitLorentzians(const FitTarget& target, const TdtwGainFitSettings& settings, FitStart start,
                                     std::array<Lorentzian, kNumLorentzians>& terms, KTString& message);

/// The last index, from 0, whose value lies above both of its neighbours.
std::optional<int> LastLocalMaximum(std::span<const double> values);

/// y = a x^2 + b x + c.
struct Parabola3 {
    static Parabola3 FitThroughPoints(std::span<const double, 3> x, std::span<const double, 3> y);
    /// False for a straight line.
    bool Vertex(double& x, double& y) const;

    double a = 0;
    double b = 0;
    double c = 0;
};
