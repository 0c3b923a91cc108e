// The best step within the trust region. It solves (H + damping D^2) step = -gradient, with the damping that gives it
// the length of the radius; that is found by Newton's method on the reciprocal of the length (Hebden, More, Sorensen).

#include "ktnr/fitting/nl2state.h"

using namespace nl2;

namespace {

constexpr int kMostTries = 100;

/// The bounds of the damping sought.
struct Bracket {
    double low;
    double high;

    /// The guess if it lies inside, else a point that does.
    double Confine(double guess) const {
        return guess > low && guess < high ? guess : std::max(std::sqrt(low) * std::sqrt(high), 0.001 * high);
    }
};

/// The solution for one damping.
struct Trial {
    double damping = 0;
    double length = 0;
    double descent = 0;      ///< Minus the gradient times the step.
    double sensitivity = 0;  ///< Minus the derivative of the logarithm of the length by the damping.

    double Reduction() const { return (descent + damping * length * length) / 2; }
    double NextDamping(double radius) const { return damping + (length / radius - 1) / sensitivity; }
    bool IsTooLong(const double* v) const { return !(length <= (1 + v[kPHMXFC]) * v[kRadius]); }
    bool IsTooShort(const double* v) const { return length < (1 + v[kPHMNFC]) * v[kRadius]; }
    /// No step within the radius is much better, however short this one is.
    bool IsNearlyBest(const double* v) const {
        return damping * (v[kRadius] - length) * (v[kRadius] + length) <= v[kEPSLON] * descent;
    }

    void Describe(double* v) const {
        v[kStepLength] = length;
        v[kSlope] = -descent;
        v[kDamping] = IsTooShort(v) && v[kNewtonLength] < 0 ? -damping : damping;
        v[kPredictedReduction] = Reduction();
    }
};

void DescribeNewtonStep(const Trial* newton, double* v) {
    v[kNewtonLength] = newton ? newton->length : -1;
    v[kNewtonReduction] = newton ? newton->Reduction() : 0;
}

/// The Gauss-Newton model in the order of the pivots. It works on R, as forming J^T J would lose half the digits.
struct LeastSquaresModel {
    int p;
    const double* d;
    const int* pivots;
    const double* qtr;
    const double* r;
    double* solution;
    double* side;
    double* row;
    double* factor;

    Trial Solve(double damping) const {
        VCOPY(PackedSize(p), factor, r);
        VCOPY(p, side, qtr);
        for (int k = 1; damping > 0 && k <= p; ++k) RotateIn(k, std::sqrt(damping) * d[pivots[k]]);
        LITVMU(p, solution, factor, side);

        for (int k = 1; k <= p; ++k) row[k] = d[pivots[k]] * solution[k];
        const double length = V2NORM(p, row);
        for (int k = 1; length > 0 && k <= p; ++k) row[k] = row[k] / length * d[pivots[k]];
        LIVMUL(p, row, factor, row);
        return {damping, length, DOTPRD(p, side, side), DOTPRD(p, row, row)};
    }

    /// Adds the equation element * solution[column] = 0 by plane rotations.
    void RotateIn(int column, double element) const {
        VSCOPY(p, row, 0);
        row[column] = element;
        double rowSide = 0;
        for (int i = column; i <= p; ++i) {
            if (row[i] == 0) continue;
            const double size = std::hypot(factor[Packed(i, i)], row[i]);
            const auto rotate = [c = factor[Packed(i, i)] / size, s = row[i] / size](double& a, double& b) {
                const double first = c * a + s * b;
                b = c * b - s * a;
                a = first;
            };
            for (int k = i; k <= p; ++k) rotate(factor[Packed(k, i)], row[k]);
            rotate(side[i], rowSide);
        }
    }
};

/// A model with any symmetric Hessian, in scaled variables.
struct QuadraticModel {
    int p;
    const double* gradient;
    const double* hessian;
    double* factor;
    double* solution;
    double* flattest;
    double* scratch;

    /// False, leaving the trial and the solution alone, when the damped Hessian is not positive definite.
    bool Solve(double damping, Trial& trial) const {
        VCOPY(PackedSize(p), factor, hessian);
        for (int i = 1; i <= p; ++i) factor[Packed(i, i)] += damping;
        int badRow = 0;
        LSQRT(1, p, factor, factor, badRow);
        if (badRow != 0) return false;

        LIVMUL(p, scratch, factor, gradient);
        const double descent = DOTPRD(p, scratch, scratch);
        LITVMU(p, solution, factor, scratch);
        const double length = V2NORM(p, solution);
        LIVMUL(p, scratch, factor, solution);
        trial = {damping, length, descent, length > 0 ? std::pow(V2NORM(p, scratch) / length, 2) : 1};
        return true;
    }

    /// From Gershgorin's bound of the eigenvalues.
    Bracket FirstBracket(double radius) const {
        double spread = 0;
        double low = 0;
        for (int i = 1; i <= p; ++i) {
            double sum = 0;
            for (int k = 1; k <= p; ++k) sum += std::abs(hessian[PackedSymmetric(i, k)]);
            spread = std::max(spread, sum);
            low = std::max(low, -hessian[Packed(i, i)]);
        }
        const double pull = V2NORM(p, gradient) / radius;
        return {std::max(low, pull - spread), 2 * (pull + spread)};
    }

    /// When the gradient has no part in the direction of most negative curvature, no damping reaches the radius. Goes
    /// the rest of the way in that direction, if this gives nearly the best step, and describes it.
    bool ExtendToRadius(const Trial& trial, Bracket& bracket, double* v) const {
        const double curvature = std::pow(LSVMIN(p, factor, flattest, scratch), 2);
        bracket.low = std::max(bracket.low, trial.damping - curvature);
        const double radius = v[kRadius];
        const double along = DOTPRD(p, solution, flattest);
        const double room = (radius - trial.length) * (radius + trial.length);
        const double distance = room / (along + std::copysign(std::sqrt(along * along + room), along));
        const double twiceBest = trial.descent + trial.damping * radius * radius;
        const double twiceLoss = distance * distance * curvature;
        if (!(twiceLoss < v[kEPSLON] * twiceBest)) return false;

        VAXPY(p, solution, distance, flattest, solution);
        v[kStepLength] = radius;
        v[kSlope] = -DOTPRD(p, gradient, solution);
        v[kDamping] = -trial.damping;
        v[kPredictedReduction] = (twiceBest - twiceLoss) / 2;
        return true;
    }

    /// Leaves minus the step in `solution`; returns the number of factorisations.
    int Minimise(double* v) const {
        VSCOPY(p, solution, 0);
        Trial trial;
        const bool convex = Solve(0, trial);
        DescribeNewtonStep(convex ? &trial : nullptr, v);
        int tries = 1;
        if (!convex || trial.IsTooLong(v)) {
            Bracket bracket = FirstBracket(v[kRadius]);
            for (double guess = convex ? trial.NextDamping(v[kRadius]) : 0; tries < kMostTries;) {
                ++tries;
                const double damping = guess = bracket.Confine(guess);
                if (!Solve(damping, trial)) {
                    bracket.low = damping;
                    continue;
                }
                if (trial.IsTooLong(v)) {
                    bracket.low = damping;
                } else {
                    if (!trial.IsTooShort(v) || (!convex && trial.IsNearlyBest(v))) break;
                    bracket.high = damping;
                    if (!convex && ExtendToRadius(trial, bracket, v)) return tries;
                }
                guess = trial.NextDamping(v[kRadius]);
            }
            if (trial.IsTooLong(v)) Solve(bracket.high, trial);
        }
        trial.Describe(v);
        return tries;
    }
};

}  // namespace

void GQTSTP(const double* d, const double* scaledGradient, const double* scaledHessian, int& tries, double* l, int p,
            double* step, double* v, double* work) {
    const QuadraticModel model{p, scaledGradient, scaledHessian, l, work, work + p, work + 2 * p};
    tries = std::max(tries, 0) + model.Minimise(v);
    for (int i = 1; i <= p; ++i) step[i] = -model.solution[i] / d[i];
}

void LMSTEP(const double* d, const double* gradient, int& firstDependent, const int* pivots, int& tries, int p,
            const double* qtr, const double* r, double* step, double* v, double* work) {
    const LeastSquaresModel model{p, d, pivots, qtr, r, work, work + p, work + 2 * p, work + 3 * p};
    const bool fullRank = firstDependent == 0;
    VSCOPY(p, model.solution, 0);
    Trial trial = fullRank ? model.Solve(0) : Trial{};
    DescribeNewtonStep(fullRank ? &trial : nullptr, v);
    tries = std::max(tries, 0) + fullRank;

    for (int i = 1; i <= p; ++i) step[i] = gradient[i] / d[i];
    Bracket bracket{0, 2 * V2NORM(p, step) / v[kRadius]};
    if (bracket.high > 0 && (!fullRank || trial.IsTooLong(v))) {
        double guess = fullRank ? trial.NextDamping(v[kRadius]) : 0;
        for (const int last = tries + kMostTries; tries < last;) {
            ++tries;
            trial = model.Solve(bracket.Confine(guess));
            const bool tooLong = trial.IsTooLong(v);
            if (!tooLong && (!trial.IsTooShort(v) || (!fullRank && trial.IsNearlyBest(v)))) break;
            (tooLong ? bracket.low : bracket.high) = trial.damping;
            guess = trial.NextDamping(v[kRadius]);
        }
    }
    trial.Describe(v);
    for (int k = 1; k <= p; ++k) step[pivots[k]] = -model.solution[k];
}
