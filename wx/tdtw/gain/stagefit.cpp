#include "wx/tdtw/gain/stagefit.h"

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/numbers/constants.h"
#include "common/process/ktprocess.h"
#include "ktnr/fitting/nl2sol.h"
#include "ktnr/special/nearestmath.h"
#include "wx/tdtw/gain/gainfitsettings.h"

using physics::kPi;

namespace {

using Terms = std::array<Lorentzian, kNumLorentzians>;

enum Term { kRightFlank, kLeftFlank, kTop };

struct OffsetRange {
    double from, to;
};
constexpr OffsetRange kOffsetRanges[kNumLorentzians] = {
    {0.6 * kPi, 0.85 * kPi}, {-0.8 * kPi, 0}, {-0.2 * kPi, 0.2 * kPi}};

constexpr double kWeightedRange = 0.8 * kPi;  // samples further out do not count
constexpr double kPeakRange = 0.1;            // in x, where the curvature is compared
constexpr double kLargestPenalty = 1e100;     // its square must stay finite
/// How strongly terms that are varied together are held to where they began. They can share out a spectrum in many
/// ways; those of neighbouring densities must do so alike, or what lies between them is wrong.
constexpr double kHold = 0.1;
constexpr int kJointStagesPerPass = 2;  // so that they can still get where they must
constexpr int kNumbersPerTerm = 3;

/// The samples from lo to hi, both included.
struct Window {
    int lo, hi;
};

/// One call of the solver: it varies some terms, with the first `numActive` in the model.
struct FitStage {
    std::vector<Term> varied;
    int numActive;
    std::vector<Window> windows;
};

int FindMaxIndex(std::span<const double> values) {
    return static_cast<int>(std::ranges::max_element(values) - values.begin());
}

double WidthOf(double halfWidth) {
    return 1 / NearestTan(halfWidth / 2);
}

double WholePower(double x, int exponent) {
    double power = 1;
    for (; exponent > 0; exponent /= 2, x *= x)
        if (exponent % 2) power *= x;
    return power;
}

/// Nearly 1 while the term is neither flat nor narrower than the samples resolve, and near its own part of the range.
double Penalty(const Lorentzian& term, OffsetRange range, int numSamples) {
    const double widthLimit = numSamples / (2 * kPi);
    const double width = std::abs((2 * term.width - 0.5 - widthLimit) / (widthLimit - 0.5));
    const double offset = (2 * term.offset - range.from - range.to) / (range.to - range.from);
    return (1 + WholePower(std::min(width, 10.0), 100)) * (1 + WholePower(offset, 4));
}

/// The residuals of a stage, and the solver that makes them small. It sees gains in units of the target's depth, so
/// that all its numbers are near 1.
class StageSolver {
public:
    StageSolver(const FitTarget& target, double curvatureWeight, const FitStage& stage, Terms& terms)
        : target_(target), stage_(stage), terms_(terms), curvatureWeight_(curvatureWeight) {
        const double depth = -std::ranges::min(target.gain);
        gainUnit_ = depth > 0 ? depth : 1;
        const double xPeak = target.x[FindMaxIndex(target.gain)];
        const bool comparesCurvature = stage.varied.size() > 1 && curvatureWeight != 0;
        for (const auto [lo, hi] : stage.windows)
            for (int i = lo; i <= hi && lo < hi; ++i)
                points_.push_back(
                    {i, comparesCurvature && i > lo && i < hi && std::abs(target.x[i] - xPeak) < kPeakRange});
    }

    /// Leaves the best terms and gives their sum of squared residuals; nothing when the solver refuses the problem.
    std::optional<double> Run() {
        std::vector<double> unknowns{0};  // the solver's arrays count from 1
        for (const Term k : stage_.varied)
            unknowns.insert(unknowns.end(), {terms_[k].peak / gainUnit_, terms_[k].width, terms_[k].offset});
        if (stage_.varied.size() > 1) held_ = unknowns;
        const int n = static_cast<int>(points_.size() + std::max<std::size_t>(held_.size(), 1)) - 1;
        const int p = static_cast<int>(unknowns.size()) - 1;
        if (std::ssize(points_) < p) return std::nullopt;

        std::vector<int> iv(NL2IntCount(p));
        std::vector<double> v(NL2RealCount(n, p));
        DFAULT(iv.data(), v.data());
        const FPFlagsKeeper trialSteps;
        NL2SOL(n, p, unknowns.data(), FitResiduals, FitJacobian, iv.data(), v.data(), nullptr,
               reinterpret_cast<double*>(this), nullptr);
        // Every outcome up to the limits on iterations leaves the best point found.
        if (iv[nl2::kStatus] > nl2::kOutOfIterations) return std::nullopt;

        held_.clear();
        std::vector<double> residuals(n + 1);
        Residuals(unknowns.data(), residuals.data());
        double squares = 0;
        for (const double residual : residuals) squares += residual * residual;
        return squares * gainUnit_ * gainUnit_;
    }

private:
    struct Point {
        int sample;
        bool comparesCurvature;
    };

    static void FitResiduals(int, int, double* unknowns, int&, double* residuals, int*, double* self, NL2UserFunction) {
        reinterpret_cast<StageSolver*>(self)->Residuals(unknowns, residuals);
    }

    static void FitJacobian(int n, int p, double* unknowns, int&, double** jacobian, int*, double* self,
                            NL2UserFunction) {
        constexpr double kStep = 1e-4;
        std::vector<double> trial(unknowns, unknowns + p + 1), above(n + 1), below(n + 1);
        for (int k = 1; k <= p; ++k) {
            trial[k] = unknowns[k] + kStep;
            reinterpret_cast<StageSolver*>(self)->Residuals(trial.data(), above.data());
            trial[k] = unknowns[k] - kStep;
            reinterpret_cast<StageSolver*>(self)->Residuals(trial.data(), below.data());
            trial[k] = unknowns[k];
            for (int j = 1; j <= n; ++j) jacobian[j][k] = (above[j] - below[j]) / (2 * kStep);
        }
    }

    void Residuals(const double* unknowns, double* residuals) {
        for (std::size_t k = 1; k < held_.size(); ++k) *++residuals = kHold * (unknowns[k] - held_[k]);
        double penalty = 1;
        for (const Term k : stage_.varied) {
            terms_[k] = {unknowns[1] * gainUnit_, unknowns[2], unknowns[3]};
            unknowns += kNumbersPerTerm;
            penalty = std::min(penalty * Penalty(terms_[k], kOffsetRanges[k], std::ssize(target_.x)), kLargestPenalty);
        }
        const auto active = std::span(terms_).first(stage_.numActive);
        for (const auto [i, comparesCurvature] : points_) {
            const double x = target_.x[i];
            const double weight = std::abs(x) < kWeightedRange ? 1 - 0.5 * std::pow(x / kWeightedRange, 2) : 0;
            double residual = (LorentzSumGain(active, x, 1) - target_.gain[i]) * penalty * weight;
            if (comparesCurvature)
                residual += curvatureWeight_ * std::abs(TargetCurvature(i) - LorentzSumCurvature(active, x));
            *++residuals = residual / gainUnit_;
        }
    }

    double TargetCurvature(int i) const {
        const auto around = [i](const std::vector<double>& values) {
            return std::span(values).subspan(i - 1).first<3>();
        };
        return 2 * Parabola3::FitThroughPoints(around(target_.x), around(target_.gain)).a;
    }

    const FitTarget& target_;
    const FitStage& stage_;
    Terms& terms_;
    double curvatureWeight_;
    double gainUnit_;
    std::vector<Point> points_;
    std::vector<double> held_;  // the first unknowns, counted from 1; empty when there is one term
};

/// The share of the samples around the middle.
Window CentralWindow(int numSamples, double fraction) {
    const int middle = numSamples / 2;
    const double half = fraction * numSamples / 2;
    return {std::max(static_cast<int>(middle - half), 1) - 1,
            std::min(static_cast<int>(middle + half), numSamples) - 1};
}

/// The three samples at the target's top, if that is the last local maximum within the share around the middle.
std::optional<Window> FindFitWindow(std::span<const double> gain, double fraction) {
    const auto size = static_cast<double>(gain.size());
    const int lo = static_cast<int>(std::max(1.0, size * (1 - fraction) / 2)) - 1;
    const int hi = static_cast<int>(std::min(size, size * (1 + fraction) / 2)) - 1;
    const std::optional<int> found = LastLocalMaximum(gain.subspan(lo, std::max(hi - lo + 1, 0)));
    if (!found) return std::nullopt;
    const int top = lo + *found;
    if (gain[top] < 0 || gain[top] == gain.front()) return std::nullopt;
    return Window{top - 1, top + 1};
}

/// A dip whose bottom lies at nine tenths of the range. `window` becomes the stretch from the top to there.
Lorentzian GuessRightTail(const FitTarget& target, Window& window) {
    const int bottom = static_cast<int>(0.9 * std::ssize(target.x)) - 1;
    int top = bottom;
    while (top > 0 && target.gain[top] < 0) --top;
    if (top == bottom) return {0, 0, target.x[bottom]};
    window = {top, bottom};
    return {target.gain[bottom], WidthOf((target.x[bottom] - target.x[top]) / 2), target.x[bottom]};
}

/// The highest local maximum of the magnitude inside the window, else the larger of its ends.
int FindLargestAbsPeak(std::span<const double> values, Window window) {
    const auto magnitude = [&](int i) { return std::abs(values[i]); };
    std::optional<int> best;
    for (int i = window.lo + 1; i < window.hi; ++i)
        if (magnitude(i - 1) < magnitude(i) && magnitude(i) > magnitude(i + 1) &&
            (!best || magnitude(i) > magnitude(*best)))
            best = i;
    return best.value_or(magnitude(window.lo) > magnitude(window.hi) ? window.lo : window.hi);
}

/// The most prominent feature of `rest` in the window, with its width at half height.
Lorentzian GuessCentre(std::span<const double> x, std::span<const double> rest, Window window) {
    const int centre = FindLargestAbsPeak(rest, window);
    const int last = static_cast<int>(x.size()) - 1;
    const auto isHigh = [&](int i) { return i == centre || std::abs(rest[i]) > std::abs(rest[centre]) / 2; };
    int left = centre, right = centre;
    while (left > 0 && isHigh(left)) --left;
    while (right < last && isHigh(right)) ++right;

    double halfWidth = (x[right] - x[left]) / 2;
    if (left == 0 && right < last) halfWidth = x[right] - x[centre];
    if (left > 0 && right == last) halfWidth = x[centre] - x[left];
    return {rest[centre], WidthOf(halfWidth), x[centre]};
}

std::vector<double> WhatIsLeft(const FitTarget& target, std::span<const Lorentzian> fitted) {
    std::vector<double> rest = target.gain;
    for (std::size_t i = 0; i < rest.size(); ++i) rest[i] -= LorentzSumGain(fitted, target.x[i], 1);
    return rest;
}

}  // namespace

std::optional<double> FitLorentzians(const FitTarget& target, const TdtwGainFitSettings& settings, FitStart start,
                                     Terms& terms, KTString& message) {
    const int numSamples = static_cast<int>(target.x.size());
    const int middle = numSamples / 2 - 1;
    const Window sides = CentralWindow(numSamples, settings.fitFrac);
    const Window left{sides.lo, middle}, right{middle, sides.hi};
    const Window centre = CentralWindow(numSamples, settings.peakFitFrac);
    const Window top = FindFitWindow(target.gain, settings.fitFrac).value_or(centre);

    std::optional<double> squares = 0;
    const auto solve = [&](const FitStage& stage) {
        if (squares) squares = StageSolver(target, settings.peakCurveWeight, stage, terms).Run();
    };
    if (start == FitStart::kFromGuesses) {
        Window tail = right;
        terms[kRightFlank] = GuessRightTail(target, tail);
        solve({{kRightFlank}, 1, {tail.hi - tail.lo >= 2 ? tail : right}});
        terms[kRightFlank].width = std::abs(terms[kRightFlank].width);
        terms[kLeftFlank] = GuessCentre(target.x, WhatIsLeft(target, std::span(terms).first(1)), left);
        solve({{kLeftFlank}, 2, {left}});
        terms[kTop] = GuessCentre(target.x, WhatIsLeft(target, std::span(terms).first(2)), centre);
        solve({{kTop}, 3, {top}});
    }
    for (int stage = 0; stage < kJointStagesPerPass * settings.numLoopSteps; ++stage)
        solve({{kRightFlank, kLeftFlank, kTop}, 3, {right, left, top}});
    if (!squares)
        message = "The fit could not start: its windows hold too few samples, or the spectrum is no number.\n";
    return squares;
}

std::optional<int> LastLocalMaximum(std::span<const double> values) {
    for (int i = static_cast<int>(values.size()) - 2; i > 0; --i)
        if (values[i - 1] < values[i] && values[i] > values[i + 1]) return i;
    return std::nullopt;
}

Parabola3 Parabola3::FitThroughPoints(std::span<const double, 3> x, std::span<const double, 3> y) {
    const double slope01 = (y[1] - y[0]) / (x[1] - x[0]);
    const double slope12 = (y[2] - y[1]) / (x[2] - x[1]);
    const double a = (slope12 - slope01) / (x[2] - x[0]);
    const double b = slope01 - a * (x[0] + x[1]);
    return {a, b, y[0] - (a * x[0] + b) * x[0]};
}

bool Parabola3::Vertex(double& x, double& y) const {
    if (a == 0) return false;
    x = -b / (2 * a);
    y = (a * x + b) * x + c;
    return true;
}
