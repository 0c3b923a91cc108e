// Most of the problems are described by More, Garbow and Hillstrom, ACM TOMS 7 (1981), 17-41.

#include "ktnr/fitting/nl2testset.h"

#include <complex>
#include <cstdio>
#include <numbers>
#include <utility>
#include <vector>

#include "ktnr/fitting/nl2state.h"

using namespace nl2;

namespace {

// The residuals take complex parameters: after a tiny imaginary step their imaginary parts are exact derivatives.
using Number = std::complex<double>;
// Dividing the imaginary part by this step gives the derivative with no difference of nearly equal
// values, so nothing cancels. The step can be this small for the same reason: Square(3 + 1e-100i)
// is 9 - 1e-200 + 6e-100i, whose real part rounds to 9 and whose imaginary part gives 6.
constexpr double kImaginaryStep = 1e-100;

/// The parameters, counted from 1.
struct Point {
    int n;
    int p;
    // Holds p numbers from index 0; operator[] shifts the index, so k must lie in 1..p. It is not
    // checked.
    std::vector<Number> values;

    Number operator[](int k) const { return values[k - 1]; }
};

Number Square(Number a) {
    return a * a;
}

// The list is built before one entry is picked, so each call computes all the residuals of its
// problem. `i` is not checked against the length; Problem::Fits guards that by insisting on the
// row count of the table, which must therefore match the list.
Number Nth(int i, std::initializer_list<Number> residuals) {
    return residuals.begin()[i - 1];
}

// Horner's scheme with x[1] as the constant term: for p = 3 it gives x[1] + t * (x[2] + t * x[3]).
Number Polynomial(const Point& x, double t) {
    Number sum = 0;
    for (int k = x.p; k >= 1; --k) sum = sum * t + x[k];
    return sum;
}

Number Rosenbrock(const Point& x, int i) {
    return Nth(i, {10. * (x[2] - Square(x[1])), 1. - x[1]});
}

// The angle of (x[1], x[2]) in turns, by the half-angle formula tan(angle / 2) = x[2] / (radius +
// x[1]). For negative x[1] the mirrored point is used and the result reflected, which keeps the
// divisor away from zero. The start (-1, 0, 0) gives 0.5 turns and the residuals -50, 0, 0.
Number Helix(const Point& x, int i) {
    const Number radius = sqrt(Square(x[1]) + Square(x[2]));
    // The sign is chosen by the real part and the whole number is negated. The absolute value of a
    // complex number would be its modulus, which loses the imaginary part and with it the
    // derivative.
    Number turns = atan(x[2] / (radius + (x[1].real() < 0 ? -x[1] : x[1]))) / std::numbers::pi;
    if (x[1].real() < 0) turns = 0.5 - turns;
    return Nth(i, {10. * (x[3] - 10. * turns), 10. * (radius - 1.), x[3]});
}

Number PowellSingular(const Point& x, int i) {
    return Nth(i, {x[1] + 10. * x[2], std::sqrt(5.) * (x[3] - x[4]), Square(x[2] - 2. * x[3]),
                   std::sqrt(10.) * Square(x[1] - x[4])});
}

Number Wood(const Point& x, int i) {
    return Nth(i, {10. * (x[2] - Square(x[1])), 1. - x[1], std::sqrt(90.) * (x[4] - Square(x[3])), 1. - x[3],
                   std::sqrt(9.9) * (x[2] + x[4] - 2.), std::sqrt(0.2) * (x[2] - 1.), std::sqrt(0.2) * (x[4] - 1.)});
}

Number Zangwill(const Point& x, int i) {
    return Nth(i, {x[1] - x[2] + x[3], x[2] + x[3] - x[1], x[1] + x[2] - x[3]});
}

Number Engvall(const Point& x, int i) {
    const Number circle = Square(x[1]) + Square(x[2]) - 1.;
    return Nth(i, {circle + Square(x[3]), circle + Square(x[3] - 2.), x[1] + x[2] + x[3] - 1., x[1] + x[2] - x[3] + 1.,
                   x[1] * Square(x[1]) + 3. * Square(x[2]) + Square(5. * x[3] - x[1] + 1.) - 36.});
}

Number Branin(const Point& x, int i) {
    const Number first = 4. * (x[1] + x[2]);
    return Nth(i, {first, first + (x[1] - x[2]) * (Square(x[1] - 2.) + Square(x[2]) - 1.)});
}

// Row i is a constant minus x[1] * (1 - x[2]^i). At (3, 0.5) the products are 1.5, 2.25 and 2.625,
// so all three rows vanish.
Number Beale(const Point& x, int i) {
    return Nth(i, {1.5, 2.25, 2.625}) - x[1] * (1. - Nth(i, {x[2], Square(x[2]), x[2] * Square(x[2])}));
}

Number CraggLevy(const Point& x, int i) {
    return Nth(i, {Square(exp(x[1]) - x[2]), 10. * (x[2] - x[3]) * Square(x[2] - x[3]), Square(tan(x[3] - x[4])),
                   Square(Square(x[1])), x[4] - 1.});
}

// Vanishes in each row at (1, 10, 1), but also wherever x[1] equals x[2] and x[3] is 0, so a
// solver may end at different points with a perfect fit.
Number Box(const Point& x, int i) {
    const double t = 0.1 * i;
    return exp(-t * x[1]) - exp(-t * x[2]) - x[3] * (std::exp(-t) - std::exp(-10 * t));
}

Number Davidon(const Point& x, int i) {
    // Zero coefficients would satisfy all the polynomial rows; the last row excludes that by
    // pulling the constant term to 1.
    return i < x.n ? Polynomial(x, i) : x[1] - 1.;
}

// Both cubics in x[2] are nested products. At (5, 4) they give -5 each, which x[1] cancels.
Number FreudensteinRoth(const Point& x, int i) {
    return x[1] + Nth(i, {((5. - x[2]) * x[2] - 2.) * x[2] - 13., ((x[2] + 1.) * x[2] - 14.) * x[2] - 29.});
}

// Fits a polynomial y(t) to the differential equation y' = y^2 + 1 with y(0) = 0. Rows 1 to 29 are
// the error of the equation at t = i / 29, row 30 is y(0), and row 31 is the equation at t = 0.
Number Watson(const Point& x, int i) {
    if (i == 30) return x[1];
    // With a single parameter the polynomial is constant, so its slope is 0 and x[2] must not be
    // read.
    if (i == 31) return (x.p > 1 ? x[2] : 0.) - Square(x[1]) - 1.;
    const double t = i / 29.0;
    Number slope = 0;
    // Horner's scheme again, for the derivative: the coefficient x[k] belongs to t^(k-1) and
    // contributes (k - 1) * x[k] * t^(k-2).
    for (int k = x.p; k >= 2; --k) slope = slope * t + (k - 1.) * x[k];
    return slope - Square(Polynomial(x, t)) - 1.;
}

// Row i compares the mean of the Chebyshev polynomial of degree i over the parameters with its
// integral, both shifted from [-1, 1] to [0, 1].
Number Chebyquad(const Point& x, int i) {
    Number sum = 0;
    for (const Number value : x.values) {
        const Number t = 2. * value - 1.;
        Number lower = 1;
        Number chebyshev = t;
        // The new value is computed from both old ones before either changes; then `lower` takes
        // the old `chebyshev`. The first pass turns 1 and t into t and 2t^2 - 1.
        for (int degree = 1; degree < i; ++degree) lower = std::exchange(chebyshev, 2. * t * chebyshev - lower);
        sum += chebyshev;
    }
    // The integral is -1 / (i^2 - 1) for even degrees and 0 for odd ones, so degree 2 adds 1/3.
    // Testing the parity first also avoids the division by zero at i = 1.
    return sum / static_cast<double>(x.p) + (i % 2 == 0 ? 1 / (i * i - 1.) : 0);
}

Number BrownDennis(const Point& x, int i) {
    const double t = 0.2 * i;
    return Square(x[1] + t * x[2] - std::exp(t)) + Square(x[3] + x[4] * std::sin(t) - std::cos(t));
}

Number Bard(const Point& x, int i) {
    static constexpr double y[] = {.14, .18, .22, .25, .29, .32, .35, .39, .37, .58, .73, .96, 1.34, 2.10, 4.39};
    const double u = i;
    // The last weight climbs to 8 in the middle row and falls again: row 3 divides by 13 * x[2] +
    // 3 * x[3], row 12 by 4 * x[2] + 4 * x[3].
    return y[i - 1] - (x[1] + u / ((16 - u) * x[2] + std::min(u, 16 - u) * x[3]));
}

Number JennrichSampson(const Point& x, int i) {
    const double t = i;
    return 2 + 2 * t - exp(t * x[1]) - exp(t * x[2]);
}

Number KowalikOsborne(const Point& x, int i) {
    static constexpr double y[] = {.1957, .1947, .1735, .1600, .0844, .0627, .0456, .0342, .0323, .0235, .0246};
    static constexpr double rates[] = {4, 2, 1, .5, .25, .167, .125, .1, .0833, .0714, .0625};
    const double u = rates[i - 1];
    return y[i - 1] - x[1] * u * (u + x[2]) / (u * (u + x[3]) + x[4]);
}

Number Osborne1(const Point& x, int i) {
    static constexpr double y[] = {.844, .908, .932, .936, .925, .908, .881, .850, .818, .784, .751,
                                   .718, .685, .658, .628, .603, .580, .558, .538, .522, .506, .490,
                                   .478, .467, .457, .448, .438, .431, .424, .420, .414, .411, .406};
    const double t = 10 * (i - 1);
    return y[i - 1] - (x[1] + x[2] * exp(-t * x[4]) + x[3] * exp(-t * x[5]));
}

Number Osborne2(const Point& x, int i) {
    static constexpr double y[] = {1.366, 1.191, 1.112, 1.013, .991, .885, .831, .847, .786, .725, .746, .679, .608,
                                   .655,  .616,  .606,  .602,  .626, .651, .724, .649, .649, .694, .644, .624, .661,
                                   .612,  .558,  .533,  .495,  .500, .423, .395, .375, .372, .391, .396, .405, .428,
                                   .429,  .523,  .562,  .607,  .653, .672, .708, .633, .668, .645, .632, .591, .559,
                                   .597,  .625,  .739,  .710,  .729, .720, .636, .581, .428, .292, .162, .098, .054};
    const double t = 0.1 * (i - 1);
    Number model = x[1] * exp(-t * x[5]);
    // Three bell curves on top of the decay: x[2..4] are their heights, x[6..8] their sharpness
    // and x[9..11] their centres.
    for (int k = 2; k <= 4; ++k) model += x[k] * exp(-x[k + 4] * Square(t - x[k + 7]));
    return y[i - 1] - model;
}

Number Madsen(const Point& x, int i) {
    return Nth(i, {Square(x[1]) + Square(x[2]) + x[1] * x[2], sin(x[1]), cos(x[2])});
}

Number Meyer(const Point& x, int i) {
    static constexpr double y[] = {34780, 28610, 23650, 19630, 16370, 13720, 11540, 9744,
                                   8261,  7030,  6005,  5147,  4427,  3820,  3307,  2872};
    return x[1] * exp(x[2] / (45. + 5 * i + x[3])) - y[i - 1];
}

// The first p - 1 rows are linear, and any row from p on is the product equation. All ones solve
// it: 1 + p - (p + 1) = 0 and the product is 1.
Number BrownAlmostLinear(const Point& x, int i) {
    Number sum = 0;
    Number product = 1;
    for (const Number value : x.values) {
        sum += value;
        product *= value;
    }
    return i < x.p ? x[i] + sum - (x.p + 1.) : product - 1.;
}

constexpr int kAnySize = 0;

// One row of the table. Several numbers may share a residual function and its start; the number
// itself does not reach the function.
struct Problem {
    std::vector<int> numbers;
    Number (*residual)(const Point& x, int i);
    int n;
    std::vector<double> start;  ///< Empty when p is the caller's.
    // Used when `start` is empty; the default then starts from zeros.
    double (*startAt)(int k, int p) = [](int, int) { return 0.0; };

    // The residual functions index their lists and data tables by row without a check, so a fixed
    // `n` must match exactly. A fixed start likewise fixes p, even where any number of rows will
    // do.
    bool Fits(int rows, int p) const {
        return (n == kAnySize || rows == n) && (start.empty() || p == std::ssize(start));
    }
};

const Problem* FindProblem(int number) {
    // Static, so the pointers and references handed out stay valid after the call.
    static const Problem problems[] = {
        {{1}, Rosenbrock, 2, {-1.2, 1}},
        {{2}, Helix, 3, {-1, 0, 0}},
        {{3}, PowellSingular, 4, {3, -1, 0, 1}},
        {{4}, Wood, 7, {-3, -1, -3, -1}},
        {{5}, Zangwill, 3, {100, -1, 2.5}},
        {{6}, Engvall, 5, {1, 2, 0}},
        {{7}, Branin, 2, {2, 0}},
        {{8}, Beale, 3, {0.1, 0.1}},
        {{9}, CraggLevy, 5, {1, 2, 2, 2}},
        {{10}, Box, 10, {0, 10, 20}},
        {{11}, Davidon, kAnySize, {}},
        {{12}, FreudensteinRoth, 2, {15, -2}},
        {{13, 14, 15, 16, 33, 34, 35, 36}, Watson, 31, {}},
        {{17}, Chebyquad, kAnySize, {}, [](int k, int p) { return k / (p + 1.0); }},
        {{18}, BrownDennis, kAnySize, {25, 5, -5, -1}},
        {{19, 30}, Bard, 15, {1, 1, 1}},
        {{20}, JennrichSampson, 10, {0.3, 0.4}},
        {{21, 31}, KowalikOsborne, 11, {0.25, 0.39, 0.415, 0.39}},
        {{22}, Osborne1, 33, {0.5, 1.5, -1, 0.01, 0.02}},
        {{23}, Osborne2, 65, {1.3, 0.65, 0.65, 0.7, 0.6, 3, 5, 7, 2, 4.5, 5.5}},
        {{24}, Madsen, 3, {3, 1}},
        {{25, 32}, Meyer, 16, {0.02, 4000, 250}},
        {{26, 27, 28, 29}, BrownAlmostLinear, kAnySize, {}, [](int, int) { return 0.5; }},
    };
    const auto found = std::ranges::find_if(
        problems, [number](const Problem& problem) { return std::ranges::count(problem.numbers, number) > 0; });
    return found != std::end(problems) ? found : nullptr;
}

// Relies on number 1 staying in the table, as the second lookup is dereferenced unchecked.
const Problem& ProblemOrFirst(int number) {
    const Problem* problem = FindProblem(number);
    return problem ? *problem : *FindProblem(1);
}

// Null has two meanings here: an unknown number leaves `nf` as it was, while sizes that do not fit
// set it to 0, which tells the solver that the evaluation failed.
const Problem* ProblemToEvaluate(int number, int n, int p, int& nf) {
    const Problem* problem = FindProblem(number);
    if (!problem || problem->Fits(n, p)) return problem;
    nf = 0;
    return nullptr;
}

void PrintSummaryLine(int n, int p, const int* iv, const double* v) {
    // Reductions are printed as a fraction of the previous function value; when that is 0 the
    // ratio is shown as 1 instead of dividing by it.
    const auto relative = [v](RealSlot slot) { return v[kPreviousF] > 0 ? v[slot] / v[kPreviousF] : 1; };
    constexpr double kStartScale = 1;
    std::printf(" %2d %2d %5d %3d %3d %3d%9.1lf%13.3le%11.3le%11.3le%11.3le\n", n, p, iv[kIterations],
                iv[kEvaluations] - iv[kCovarianceEvaluations], iv[kJacobians] - iv[kCovarianceJacobians], iv[kStatus],
                kStartScale, v[kF], relative(kPredictedReduction), relative(kNewtonReduction), v[kRelativeStep]);
}

}  // namespace

void XINIT(int& n, int& p, double* x, int number) {
    const Problem& problem = ProblemOrFirst(number);
    if (problem.n != kAnySize) n = problem.n;
    if (!problem.start.empty()) p = static_cast<int>(problem.start.size());
    // Comes after p is settled, since a computed start depends on it: problem 17 with p = 3 gives
    // 0.25, 0.5, 0.75. Element 0 is not written, so x needs room for p + 1.
    for (int k = 1; k <= p; ++k) x[k] = problem.start.empty() ? problem.startAt(k, p) : problem.start[k - 1];
}

void TESTR(int n, int p, double* x, int& nf, double* r, int* userInts, double*, NL2UserFunction) {
    const Problem* problem = ProblemToEvaluate(userInts[1], n, p, nf);
    if (!problem) return;
    // Copies x[1..p] into complex numbers with zero imaginary parts; the caller's x is not
    // changed.
    const Point point{n, p, {x + 1, x + p + 1}};
    for (int i = 1; i <= n; ++i) r[i] = problem->residual(point, i).real();
}

// Fills the Jacobian column by column, marking one parameter at a time with the imaginary step.
// This costs n * p residual calls.
void TESTJ(int n, int p, double* x, int& nf, double** j, int* userInts, double*, NL2UserFunction) {
    const Problem* problem = ProblemToEvaluate(userInts[1], n, p, nf);
    if (!problem) return;
    Point point{n, p, {x + 1, x + p + 1}};
    for (int k = 1; k <= p; ++k) {
        point.values[k - 1].imag(kImaginaryStep);
        for (int i = 1; i <= n; ++i) j[i][k] = problem->residual(point, i).imag() / kImaginaryStep;
        // Without this the next column would also contain the derivatives by this parameter.
        point.values[k - 1].imag(0);
    }
}

void NLTEST(int& n, int& p, int problem, const char* title, int restart) {
    static std::vector<double> x;
    static int summaryRow = 0;
    // Must come before XINIT, which writes up to the length of the problem's start even if the
    // caller's p is smaller. The vector never shrinks, so a restart finds its old values; the 1 is
    // for the unused element 0. A first run of problem 3 with p = 2 gets max(-1, 4, 2) + 1 = 5
    // elements.
    x.resize(std::max({std::ssize(x) - 1, std::ssize(ProblemOrFirst(problem).start), std::ptrdiff_t{p}}) + 1);
    if (!restart) XINIT(n, p, x.data(), problem);

    // Sized after XINIT, which may have changed n and p. Both arrays are new and zeroed in a
    // restart too, so only x carries over from the run before.
    std::vector<int> iv(NL2IntCount(std::max(p, 0)));
    std::vector<double> v(NL2RealCount(std::max(n, 0), std::max(p, 0)));
    // The callbacks find the problem number in element 1; element 0 is padding for counting from
    // 1.
    int userInts[] = {0, problem};
    NL2SOL(n, p, x.data(), TESTR, TESTJ, iv.data(), v.data(), userInts, nullptr, nullptr);

    if (!restart) ++summaryRow;
    if (summaryRow <= 1)
        std::printf(
            "\n  NL2SOL TEST SUMMARY.....          \n(* = FINITE-DIFFERENCE JACOBIAN) PROBLEM  %s\n"
            "  N  P NITER  NF  NG IV1  X0SCAL     FINAL F     PRELDF     NRELDF     RELDX\n",
            title);
    PrintSummaryLine(n, p, iv.data(), v.data());
}
