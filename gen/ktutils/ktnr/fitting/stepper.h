#pragma once

#include <vector>

/// Chooses the steps of a continuation in a parameter t, in either direction, and predicts the caller's variables at
/// each. After `start`, every step is: request_step or demand_step, the caller's correction of its variables,
/// check_gradients, and step_succeeded or step_failed.
class Stepper {
public:
    /// The bits of gradient_control's flags. A variable fails when its slope test and all its tolerance tests do.
    enum Check : int {
        kToleranceA = 1,  ///< It is within toleranceA of its prediction.
        kToleranceB = 2,
        kSlope = 4,      ///< Its slope changed by no more than its factor.
        kCurvature = 8,  ///< A greater change of slope passes if the curvature changed by no more than the factor.
    };

    Stepper() = default;
    Stepper(const Stepper&) = default;
    Stepper& operator=(const Stepper&) = default;
    virtual ~Stepper() = default;

    /// The n variables stay the caller's. default_gradtol is the slope factor, from 1.01 up; 0 switches the check off.
    /// Returns 0 when there are no variables, else 1.
    int start(double** variables, double t0, double maxStep, double default_gradtol, int n);
    /// Arrays of n values that stay the caller's; any may be null. A variable whose flags are 0 is not checked.
    void gradient_control(double* toleranceA, double* toleranceB, double* factors, int* flags);

    /// Steps towards t, and writes back how far it goes.
    void request_step(double& t);
    /// Steps to t, however far that is.
    void demand_step(double& t);
    void step_failed(double* unused = nullptr);
    /// An error estimate of 0.5 keeps the step length; a smaller one lengthens it.
    void step_succeeded(double* error = nullptr);

    /// 1 when the corrected variables continue smoothly: no error measure is above 1. `worst` may be null.
    virtual int check_gradients(double* worst = nullptr);

    /// Attempts since the last success.
    int Ntries() const { return tries_; }
    double step_length() const { return trial_ - t0_; }
    /// The error measures of the last check, one for each variable.
    const double* get_gradient_errors() const { return errors_.data(); }

protected:
    void unalloc();

private:
    struct Variable {
        double* current;
        double predicted;
        double y0, y1 = 0, y2 = 0;  ///< At t0_, t1_ and t2_.
    };

    void BeginTrial(double t);
    double GradientError(std::size_t j) const;
    double SlopeError(const Variable& variable, double factor, bool withCurvature) const;

    std::vector<Variable> variables_;
    std::vector<double> errors_;
    double t0_ = 0, t1_ = 0, t2_ = 0;  ///< The last accepted values, newest first.
    double trial_ = 0;
    const double* toleranceA_ = nullptr;
    const double* toleranceB_ = nullptr;
    const double* factors_ = nullptr;
    const int* flags_ = nullptr;
    double step_ = 0;  ///< A length; the direction is that of each request.
    double maxStep_ = 0;
    double defaultFactor_ = 0;
    int acceptedPoints_ = 1;
    int tries_ = 0;
};
