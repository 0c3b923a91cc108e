#include "ktnr/fitting/stepper.h"

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"

namespace {

constexpr double kFirstStepsPerMaximum = 20;
constexpr double kSmallestFactor = 1.01;
/// A step may be this much too long if it then divides the requested interval evenly.
constexpr double kStepSlack = 1.01;
constexpr int kMostEqualParts = 99;

constexpr double kFirstGrowth = 5;
constexpr double kUsualGrowth = 1.2;
constexpr double kLargestGrowth = 4;
constexpr double kGrowthPower = -0.33;

/// The measure of a tolerance test that is not made, and so cannot pass.
constexpr double kUntested = 1e10;

/// Above 1 when a and b differ by more than the factor.
double Mismatch(double a, double b, double factor) {
    return (1 - std::min(a, b) / std::max(a, b)) / (1 - 1 / factor);
}

double Growth(const double* estimate) {
    return estimate && *estimate > 0 ? std::min(kLargestGrowth, std::pow(2 * *estimate, kGrowthPower)) : kUsualGrowth;
}

}  // namespace

int Stepper::start(double** variables, double t0, double maxStep, double default_gradtol, int n) {
    unalloc();
    toleranceA_ = toleranceB_ = factors_ = nullptr;
    flags_ = nullptr;
    if (n <= 0) return 0;

    for (int j = 0; j < n; ++j) variables_.push_back({variables[j], *variables[j], *variables[j]});
    errors_.assign(n, 0);
    t0_ = t1_ = t2_ = trial_ = t0;
    acceptedPoints_ = 1;
    tries_ = 0;
    maxStep_ = std::abs(maxStep);
    step_ = maxStep_ / kFirstStepsPerMaximum;
    defaultFactor_ = std::abs(default_gradtol);
    if (defaultFactor_ != 0 && defaultFactor_ < kSmallestFactor) error.set("Stepper:default_gradtol was too small");
    return 1;
}

void Stepper::unalloc() {
    variables_.clear();
    errors_.clear();
}

void Stepper::gradient_control(double* toleranceA, double* toleranceB, double* factors, int* flags) {
    toleranceA_ = toleranceA;
    toleranceB_ = toleranceB;
    factors_ = factors;
    flags_ = flags;
    if (!flags) return;
    for (std::size_t j = 0; j < variables_.size(); ++j) {
        if (flags[j] & kToleranceA && (!toleranceA || toleranceA[j] < 0)) return CodeError("", __FILE__, __LINE__);
        if (flags[j] & kToleranceB && (!toleranceB || toleranceB[j] <= 0)) return CodeError("", __FILE__, __LINE__);
        if (flags[j] & (kSlope | kCurvature) && factors && factors[j] <= kSmallestFactor)
            return CodeError("", __FILE__, __LINE__);
    }
}

void Stepper::request_step(double& t) {
    const double interval = t - t0_;
    const double length = std::abs(interval);
    if (acceptedPoints_ == 1) {
        if (length > step_)
            t = t0_ + std::copysign(step_, interval);
        else if (length > 0)
            step_ = length;
    } else {
        int parts = 1;
        while (parts <= kMostEqualParts && length / parts > kStepSlack * step_) ++parts;
        if (parts > kMostEqualParts)
            t = t0_ + std::copysign(step_, interval);
        else if (parts > 1)  // a last step ends at t itself, not a rounding error beside it
            t = t0_ + interval / parts;
    }
    BeginTrial(t);
}

void Stepper::demand_step(double& t) {
    if (t != t0_) step_ = std::abs(t - t0_);  // a length of 0 could never grow again
    BeginTrial(t);
}

void Stepper::BeginTrial(double t) {
    trial_ = t;
    ++tries_;
    if (acceptedPoints_ > 1 && t0_ == t1_) return error.set("Code error in Stepper");
    for (Variable& v : variables_) {
        v.predicted = acceptedPoints_ == 1 ? v.y0 : ((t - t1_) * v.y0 - (t - t0_) * v.y1) / (t0_ - t1_);
        *v.current = v.predicted;
    }
}

void Stepper::step_failed(double*) {
    if (trial_ != t0_) step_ = (acceptedPoints_ == 1 ? step_ : std::abs(trial_ - t0_)) / 2;
}

void Stepper::step_succeeded(double* estimate) {
    if (trial_ != t0_) {
        step_ = std::min(maxStep_, step_ * (acceptedPoints_ == 1 ? kFirstGrowth : Growth(estimate)));
        for (Variable& v : variables_) {
            v.y2 = v.y1;
            v.y1 = v.y0;
        }
        t2_ = t1_;
        t1_ = t0_;
        ++acceptedPoints_;
    }
    for (Variable& v : variables_) v.y0 = *v.current;
    t0_ = trial_;
    tries_ = 0;
}

int Stepper::check_gradients(double* worst) {
    if (defaultFactor_ == 0) return 1;
    double largest = 0;
    if (acceptedPoints_ >= 3 && trial_ != t0_) {
        for (std::size_t j = 0; j < variables_.size(); ++j) {
            errors_[j] = GradientError(j);
            largest = std::max(largest, errors_[j]);
        }
    }
    if (worst) *worst = largest;
    return largest <= 1;
}

double Stepper::GradientError(std::size_t j) const {
    const int checks = flags_ ? flags_[j] : kToleranceB | kSlope;
    if (checks == 0) return 0;
    const Variable& variable = variables_[j];
    if (!std::isfinite(*variable.current)) return kUntested;

    const double miss = std::abs(*variable.current - variable.predicted);
    const auto toleranceError = [&](const double* tolerances, Check check) {
        if (!tolerances || !(checks & check)) return kUntested;
        if (miss == 0) return 0.0;
        return tolerances[j] > 0 ? miss / tolerances[j] : kUntested;
    };
    const double slopeError =
        checks & kSlope ? SlopeError(variable, factors_ ? factors_[j] : defaultFactor_, checks & kCurvature) : 1;
    return std::min({slopeError, toleranceError(toleranceA_, kToleranceA), toleranceError(toleranceB_, kToleranceB)});
}

double Stepper::SlopeError(const Variable& v, double factor, bool withCurvature) const {
    const double slope0 = std::abs((*v.current - v.y0) / (trial_ - t0_));
    const double slope1 = std::abs((v.y0 - v.y1) / (t0_ - t1_));
    const double slope2 = std::abs((v.y1 - v.y2) / (t1_ - t2_));
    if (std::max(slope0, slope1) == 0) return 1;
    const double mismatch = Mismatch(slope0, slope1, factor);
    // A continuation that has turned back may have no curvature to compare.
    if (mismatch <= 1 || !withCurvature || trial_ == t1_ || t0_ == t2_) return mismatch;

    const double curvature0 = std::abs((slope0 - slope1) / (trial_ - t1_));
    const double curvature1 = std::abs((slope1 - slope2) / (t0_ - t2_));
    return std::min(mismatch, Mismatch(curvature0, curvature1, factor));
}
