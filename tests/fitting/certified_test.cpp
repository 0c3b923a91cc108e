// The solver against published results: NIST's certified regression sets and the minima of the classic problems.

#include <gtest/gtest.h>

#include <cmath>
#include <complex>

#include "solve.h"

using namespace nl2;

namespace {

using Number = std::complex<double>;
using Values = std::vector<double>;

// One data set with its certified result. The model takes its parameters from b[1] on, while
// starts, certified and deviations count from 0; x and y have one entry for each observation.
struct Regression {
    const char* name;
    // The parameters are complex so that Jacobian can get exact derivatives from the same formula
    // that Residuals uses.
    Number (*model)(const Number* b, double x);
    Values x, y;
    std::vector<Values> starts;
    Values certified;
    // The full sum, while the solver's function value is half of it.
    double sumOfSquares;
    Values deviations;
};

// Multiplies instead of adding up, so rounding doesn't accumulate. Sequence(16, 50, 5) runs from
// 50 to 125.
Values Sequence(int count, double first, double step) {
    Values values(count);
    for (int i = 0; i < count; ++i) values[i] = first + i * step;
    return values;
}

// Starts at 0 and approaches b[1] for a positive b[2]. With the certified values of Misra1a and x
// = 77.6 it gives 238.94 * (1 - exp(-0.0427)), about 9.99, against a measured 10.07.
Number Saturation(const Number* b, double x) {
    return b[1] * (1. - exp(-b[2] * x));
}

// Shared by Misra1a and Misra1b, which fit two different models to the same 14 observations.
const Values kMisraX = {77.6,  114.9, 141.1, 190.8, 239.9, 289.0, 332.8,
                        378.4, 434.8, 477.3, 536.8, 593.1, 689.1, 760.0};
const Values kMisraY = {10.07, 14.73, 17.94, 23.93, 29.61, 35.18, 40.02,
                        44.82, 50.76, 55.05, 61.01, 66.40, 75.47, 81.78};

// clang-format off
const Regression kRegressions[] = {
    {"Misra1a", Saturation, kMisraX, kMisraY, {{500, 1e-4}, {250, 5e-4}},
     {2.3894212918e2, 5.5015643181e-4}, 1.2455138894e-1, {2.7070075241, 7.2668688436e-6}},
    {"Misra1b", [](const Number* b, double x) { return b[1] * (1. - pow(1. + b[2] * x / 2., -2)); }, kMisraX, kMisraY,
     {{500, 1e-4}, {300, 2e-4}}, {3.3799746163e2, 3.9039091287e-4}, 7.5464681533e-2, {3.1643950207, 4.2547321834e-6}},
    {"DanWood", [](const Number* b, double x) { return b[1] * exp(b[2] * std::log(x)); },
     {1.309, 1.471, 1.490, 1.565, 1.611, 1.680}, {2.138, 3.421, 3.597, 4.340, 4.882, 5.660}, {{1, 5}, {0.7, 4}},
     {7.6886226176e-1, 3.8604055871}, 4.3173084083e-3, {1.8281973860e-2, 5.1726610913e-2}},
    {"BoxBOD", Saturation, {1, 2, 3, 5, 7, 10}, {109, 149, 149, 191, 213, 224}, {{1, 1}, {100, 0.75}},
     {2.1380940889e2, 5.4723748542e-1}, 1.1680088766e3, {1.2354515176e1, 1.0455993237e-1}},
    {"Rat42", [](const Number* b, double x) { return b[1] / (1. + exp(b[2] - b[3] * x)); },
     {9, 14, 21, 28, 42, 57, 63, 70, 79}, {8.93, 10.8, 18.59, 22.33, 39.35, 56.11, 61.73, 64.62, 67.08},
     {{100, 1, 0.1}, {75, 2.5, 0.07}}, {7.2462237576e1, 2.6180768402, 6.7359200066e-2}, 8.0565229338,
     {1.7340283401, 8.8295217536e-2, 3.4465663377e-3}},
    {"Rat43", [](const Number* b, double x) { return b[1] / pow(1. + exp(b[2] - b[3] * x), 1. / b[4]); },
     Sequence(15, 1, 1),
     {16.08, 33.83, 65.80, 97.20, 191.55, 326.20, 386.87, 520.53, 590.03, 651.92, 724.93, 699.56, 689.96, 637.56, 717.41},
     {{100, 10, 1, 1}, {700, 5, 0.75, 1.3}}, {6.9964151270e2, 5.2771253025, 7.5962938329e-1, 1.2792483859},
     8.7864049080e3, {1.6302297817e1, 2.0828735829, 1.9566123451e-1, 6.8761936385e-1}},
    {"MGH09", [](const Number* b, double x) { return b[1] * x * (x + b[2]) / (x * (x + b[3]) + b[4]); },
     {4, 2, 1, .5, .25, .167, .125, .1, .0833, .0714, .0625},
     {.1957, .1947, .1735, .1600, .0844, .0627, .0456, .0342, .0323, .0235, .0246},
     {{25, 39, 41.5, 39}, {0.25, 0.39, 0.415, 0.39}},
     {1.9280693458e-1, 1.9128232873e-1, 1.2305650693e-1, 1.3606233068e-1}, 3.0750560385e-4,
     {1.1435312227e-2, 1.9633220911e-1, 8.0842031232e-2, 9.0025542308e-2}},
    {"MGH10", [](const Number* b, double x) { return b[1] * exp(b[2] / (x + b[3])); }, Sequence(16, 50, 5),
     {34780, 28610, 23650, 19630, 16370, 13720, 11540, 9744, 8261, 7030, 6005, 5147, 4427, 3820, 3307, 2872},
     {{2, 400000, 25000}, {0.02, 4000, 250}}, {5.6096364710e-3, 6.1813463463e3, 3.4522363462e2}, 8.7945855171e1,
     {1.5687892471e-4, 2.3309021107e1, 7.8486103508e-1}},
    {"MGH17", [](const Number* b, double x) { return b[1] + b[2] * exp(-x * b[4]) + b[3] * exp(-x * b[5]); },
     Sequence(33, 0, 10),
     {.844, .908, .932, .936, .925, .908, .881, .850, .818, .784, .751, .718, .685, .658, .628, .603, .580,
      .558, .538, .522, .506, .490, .478, .467, .457, .448, .438, .431, .424, .420, .414, .411, .406},
     {{50, 150, -100, 1, 2}, {0.5, 1.5, -1, 0.01, 0.02}},
     {3.7541005211e-1, 1.9358469127, -1.4646871366, 1.2867534640e-2, 2.2122699662e-2}, 5.4648946975e-5,
     {2.0723153551e-3, 2.2031669222e-1, 2.2175707739e-1, 4.4861358114e-4, 8.9471996575e-4}},
    {"Eckerle4", [](const Number* b, double x) { return b[1] / b[2] * exp(-0.5 * pow((x - b[3]) / b[2], 2)); },
     {400, 405, 410, 415, 420, 425, 430, 435, 436.5, 438, 439.5, 441, 442.5, 444, 445.5, 447, 448.5, 450, 451.5, 453,
      454.5, 456, 457.5, 459, 460.5, 462, 463.5, 465, 470, 475, 480, 485, 490, 495, 500},
     {.0001575, .0001699, .0002350, .0003102, .0004917, .0008710, .0017418, .0046400, .0065895, .0097302, .0149002,
      .0237310, .0401683, .0712559, .1264458, .2073413, .2902366, .3445623, .3698049, .3668534, .3106727, .2078154,
      .1164354, .0616764, .0337200, .0194023, .0117831, .0074357, .0022732, .0008800, .0004579, .0002345, .0001586,
      .0001143, .0000710},
     {{1, 10, 500}, {1.5, 5, 450}}, {1.5543827178, 4.0888321754, 4.5154121844e2}, 1.4635887487e-3,
     {1.5408051163e-2, 4.6803020753e-2, 4.6800518816e-2}},
    {"Thurber", [](const Number* b, double x) {
         // A cubic over a cubic, both nested to save powers. The constant term below is fixed at
         // 1, as a common factor of all coefficients could not be determined; that leaves seven
         // parameters.
         return (b[1] + x * (b[2] + x * (b[3] + x * b[4]))) / (1. + x * (b[5] + x * (b[6] + x * b[7]))); },
     {-3.067, -2.981, -2.921, -2.912, -2.840, -2.797, -2.702, -2.699, -2.633, -2.481, -2.363, -2.322, -1.501, -1.460,
      -1.274, -1.212, -1.100, -1.046, -0.915, -0.714, -0.566, -0.545, -0.400, -0.309, -0.109, -0.103, 0.010, 0.119,
      0.377, 0.790, 0.963, 1.006, 1.115, 1.572, 1.841, 2.047, 2.200},
     {80.574, 84.248, 87.264, 87.195, 89.076, 89.608, 89.868, 90.101, 92.405, 95.854, 100.696, 101.060, 401.672,
      390.724, 567.534, 635.316, 733.054, 759.087, 894.206, 990.785, 1090.109, 1080.914, 1122.643, 1178.351, 1260.531,
      1273.514, 1288.339, 1327.543, 1353.863, 1414.509, 1425.208, 1421.384, 1442.962, 1464.350, 1468.705, 1447.894,
      1457.628},
     {{1000, 1000, 400, 40, 0.7, 0.3, 0.03}, {1300, 1500, 500, 75, 1, 0.4, 0.05}},
     {1.2881396800e3, 1.4910792535e3, 5.8323836877e2, 7.5416644291e1, 9.6629502864e-1, 3.9797285797e-1,
      4.9727297349e-2}, 5.6427082397e3,
     {4.6647963344, 3.9571156086e1, 2.8698696102e1, 5.5675370270, 3.1333340687e-2, 1.4984928198e-2, 6.5842344623e-3}},
};
// clang-format on

void Residuals(int n, int p, double* x, int&, double* r, int* set, double*, NL2UserFunction) {
    // The integer argument that the solver hands through carries the index of the data set.
    const Regression& data = kRegressions[*set];
    // Takes p + 1 values, the unused x[0] included, so that b counts from 1 just as x does.
    const std::vector<Number> b(x, x + p + 1);
    // Observation i, counted from 0, belongs to residual i + 1. With no imaginary part in b, the
    // real part is the whole model value.
    for (int i = 0; i < n; ++i) r[i + 1] = data.model(b.data(), data.x[i]).real() - data.y[i];
}

// Differentiates by a complex step: moving b[k] by 1e-50 along the imaginary axis leaves the
// derivative times 1e-50 in the imaginary part. For a square, (b + ih)^2 has the imaginary part
// 2bh. Nothing is subtracted, so the tiny step costs no digits, unlike a real difference. The
// measured values are constants and drop out. This holds only for models built from analytic
// functions; an abs() or a comparison in one would break it.
void Jacobian(int n, int p, double* x, int&, double** j, int* set, double*, NL2UserFunction) {
    const Regression& data = kRegressions[*set];
    for (int k = 1; k <= p; ++k) {
        // A fresh copy for each column, so that one parameter at a time has an imaginary part.
        std::vector<Number> b(x, x + p + 1);
        b[k].imag(1e-50);
        for (int i = 0; i < n; ++i) j[i + 1][k] = data.model(b.data(), data.x[i]).imag() / 1e-50;
    }
}

// Fits one data set from one start, with the Jacobian above or with differences, and compares the
// minimum, the parameters and their deviations with the certified ones. The start counts from 0 on
// entry and is shifted for the solver.
void ExpectCertifiedFit(int set, Values x, bool analytic) {
    const Regression& data = kRegressions[set];
    SCOPED_TRACE(testing::Message() << data.name << " from " << x[0] << (analytic ? "" : " by differences"));
    const int n = static_cast<int>(data.x.size());
    // Has to be taken before the insertion below makes x one longer.
    const int p = static_cast<int>(x.size());
    // The solver counts from 1, so an unused element goes in front.
    x.insert(x.begin(), 0);
    std::vector<int> iv(NL2IntCount(p));
    Values v(NL2RealCount(n, p));
    // Fills in the defaults, so it has to come before the settings that follow.
    DFAULT(iv.data(), v.data());
    iv[kPrintSwitch] = 0;
    // Kind 3 rests on the product of the Jacobian with itself and leaves out second derivatives,
    // as the certified deviations do.
    iv[kCovarianceKind] = 3;
    iv[kEvaluationLimit] = iv[kIterationLimit] = 5000;
    // Works on x, iv and v by reference, so a second call sees whatever was changed in between.
    const auto solve = [&] {
        if (analytic)
            NL2SOL(n, p, x.data(), Residuals, Jacobian, iv.data(), v.data(), &set, nullptr, nullptr);
        else
            NL2SNO(n, p, x.data(), Residuals, iv.data(), v.data(), &set, nullptr, nullptr);
    };
    // The solver overwrites x with its result, and the second attempt needs the original.
    const Values start = x;
    solve();

    // From three of the far starts the Jacobian is a bad guide to the scale. The solver must not claim success then,
    // and must succeed when the starting values give the scale.
    const std::string_view name = data.name;
    // MGH17 belongs here only with differences; with the exact Jacobian the first attempt has to
    // succeed.
    const bool misleading = name == "BoxBOD" || name == "MGH10" || (name == "MGH17" && !analytic);
    // Allows the second attempt just for the first start of a set, and only if the solver admitted
    // failure. A false claim of success goes on to the comparisons below and fails there.
    if (misleading && start[1] == data.starts[0][0] && !HasConverged(iv[kStatus])) {
        x = start;
        // Makes the solver begin anew instead of resuming from the state it stopped in.
        iv[kStatus] = kStart;
        // Zero keeps the solver from adapting the scale to the Jacobian, so the values stored
        // below stay in force.
        iv[kScaleChoice] = 0;
        v[kDINIT] = -1;
        v[kLMAX0] = 1;
        // Makes all scaled parameters start at size 1. For MGH10 the factors are 0.5, 2.5e-6 and
        // 4e-5 for starting values of 2, 400000 and 25000. A starting value of 0 would give an
        // infinite factor, so these sets must not have one. The stored place is that of the first
        // parameter, hence k - 1.
        for (int k = 1; k <= p; ++k) v[iv[kScaleAt] + k - 1] = 1 / std::abs(x[k]);
        solve();
    }

    // Fatal, like the next one, as parameters and deviations say nothing at a point that is no
    // minimum.
    ASSERT_TRUE(HasConverged(iv[kStatus])) << iv[kStatus];
    // The solver keeps half the sum of squares: for Misra1a about 0.0622757, which doubled gives
    // the certified 0.1245514.
    ASSERT_NEAR(2 * v[kF] / data.sumOfSquares, 1, 1e-9);
    for (int k = 1; k <= p; ++k) {
        // Compares ratios because the parameters differ by many powers of ten. No certified value
        // is 0.
        EXPECT_NEAR(x[k] / data.certified[k - 1], 1, 1e-5);
        // The covariance is stored as a lower triangle by rows, where the diagonal element k is
        // number k * (k + 1) / 2: 1, 3, 6 and so on. The index goes through at(), so a negative
        // place, which means that there is no covariance, throws instead of reading outside v.
        const double variance = v.at(iv[kCovarianceAt] - 1 + k * (k + 1) / 2);
        EXPECT_NEAR(std::sqrt(variance) / data.deviations[k - 1], 1, 1e-3);
    }
}

// Eleven sets with two starts and two kinds of Jacobian make 44 fits.
TEST(Certified, RegressionsGiveTheCertifiedParametersAndDeviationsFromBothStarts) {
    for (int set = 0; set < std::ssize(kRegressions); ++set) {
        for (const Values& start : kRegressions[set].starts) {
            for (bool analytic : {true, false}) ExpectCertifiedFit(set, start, analytic);
        }
    }
}

TEST(Certified, ClassicProblemsReachTheirKnownMinimaWithinTheDefaultLimits) {
    // The sums left at 0 are exact fits. A size of 0 is handed to Solve as it is, and the sizes
    // given pick a variant: problem 17 has a remainder with 8 residuals and parameters but none
    // with 9.
    const struct {
        int problem;
        double sumOfSquares = 0;
        int n = 0;
        int p = 0;
    } cases[] = {{1},
                 {2},
                 {3},
                 {4},
                 {5},
                 {6},
                 {7},
                 {8},
                 {9},
                 {10},
                 {12, 48.9842},
                 {13, 2.28767e-3, 31, 6},
                 {14, 1.39976e-6, 31, 9},
                 {15, 4.72238e-10, 31, 12},
                 {17, 3.51687e-3, 8, 8},
                 {17, 0, 9, 9},
                 {18, 85822.2, 20},
                 {19, 8.21487e-3},
                 {20, 124.362},
                 {21, 3.07505e-4},
                 {22, 5.46489e-5},
                 {23, 4.01377e-2},
                 {24, 0.773199},
                 {25, 87.9458},
                 {26, 0, 5, 5},
                 {27, 0, 10, 10}};
    for (const auto& [problem, sumOfSquares, n, p] : cases) {
        // The empty pointer makes the solver form the Jacobian by differences.
        for (NL2Jacobian jacobian : {&TESTJ, NL2Jacobian()}) {
            SCOPED_TRACE(testing::Message() << "problem " << problem << (jacobian ? "" : " by differences"));
            // A new object for each run, so no state or limit carries over from the previous one.
            Solve solve(problem, n, p);
            const int status = solve.Run(TESTR, jacobian);
            // Where the Jacobian is nearly singular, differences are too coarse to prove the minimum.
            EXPECT_TRUE(HasConverged(status) || (!jacobian && status == kFalseConvergence)) << status;
            // The relative part serves the large sums, about 0.86 for the 85822.2 of problem 18,
            // and the absolute 1e-15 serves those that are 0.
            EXPECT_NEAR(solve.SumOfSquares(), sumOfSquares, 1e-5 * sumOfSquares + 1e-15);
        }
    }
}

TEST(Certified, LargeResidualsNeedFewEvaluations) {
    // The Gauss-Newton model alone takes hundreds for this problem of Brown and Dennis.
    Solve solve(18, 20);
    EXPECT_TRUE(HasConverged(solve.Run()));
    // The total includes the evaluations spent on the covariance after the minimum was found; they
    // say nothing about the search and are taken off.
    EXPECT_LT(solve.iv[kEvaluations] - solve.iv[kCovarianceEvaluations], 40);
}

}  // namespace
