#pragma once

#include <vector>

#include "ktnr/functions/ktspline.h"
#include "wx/tdtw/gain/lorentzian.h"

/// Fitted spectra on a grid of temperatures and carrier densities. Gains are in 1/um times kFitGainUnit.
struct LorentzTable {
    /// Keeps the gains of a fit so small that the Lorentzians simply add up.
    static constexpr double kFitGainUnit = 1e-3;

    LorentzSpectrum& At(int t, int n) { return spectra[t * densities.size() + n]; }
    /// Both indices count from 0.
    const LorentzSpectrum& At(int t, int n) const { return spectra[t * densities.size() + n]; }

    std::vector<double> temperatures;  ///< Celsius, rising
    std::vector<double> densities;     ///< rising
    std::vector<LorentzSpectrum> spectra;
};

/// `count` values from `first` to `last`; a single one lies halfway.
std::vector<double> EvenlySpaced(double first, double last, int count);

/// Natural bicubic splines through all ten numbers of a table at once: the cell is looked up once, and the numbers
/// lie side by side.
class LorentzSplines {
public:
    explicit LorentzSplines(const LorentzTable& table);

    /// With the gains in 1/um. The point must lie in the table.
    LorentzSpectrum At(double temperature, double density) const;

private:
    static constexpr int kNumbers = 1 + 3 * kNumLorentzians;
    using Numbers = std::array<double, kNumbers>;

    /// The weights of the values and second derivatives at the two ends of an interval.
    struct Weights {
        std::array<int, 2> index{};
        std::array<double, 2> value{1, 0};
        std::array<double, 2> curvature{};
    };

    struct Axis {
        explicit Axis(const std::vector<double>& points);
        Weights WeightsAt(double x) const;

        int size;
        IntervalFinder intervals;
    };

    std::vector<Numbers> SecondDerivatives(const std::vector<Numbers>& values, const Axis& axis, int stride) const;

    Axis temperatures_;
    Axis densities_;
    // By [temperature][density]: the numbers, and their second derivatives by N, by T, and by both.
    std::vector<Numbers> values_, byN_, byT_, byBoth_;
};
