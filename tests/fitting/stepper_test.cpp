#include "ktnr/fitting/stepper.h"

#include <gmock/gmock.h>

#include <cmath>

#include "support/errors.h"

namespace {

/// A continuation of one variable from y(0) = 0, forwards or backwards; the tests speak of t as if it were forwards.
class Continuation : public testing::TestWithParam<double> {
protected:
    Continuation() { stepper.start(variables, 0, 20, 2, 1); }

    double Request(double t) {
        t *= GetParam();
        stepper.request_step(t);
        return t * GetParam();
    }
    void Demand(double t, double corrected) {
        t *= GetParam();
        stepper.demand_step(t);
        y = corrected;
    }
    void Accept(double t, double corrected, double estimate = 0) {
        Demand(t, corrected);
        stepper.step_succeeded(&estimate);
    }

    double y = 0;
    double* variables[1] = {&y};
    Stepper stepper;
};

INSTANTIATE_TEST_SUITE_P(Stepper, Continuation, testing::Values(1.0, -1.0));

TEST_P(Continuation, BeginsCautiouslyAndHalvesAfterAFailure) {
    EXPECT_EQ(Request(100), 1);
    y = 99;
    stepper.step_failed();
    EXPECT_EQ(Request(100), 0.5);
    EXPECT_EQ(y, 0);
    EXPECT_EQ(stepper.Ntries(), 2);
    EXPECT_EQ(stepper.step_length(), 0.5 * GetParam());
}

TEST_P(Continuation, DividesTheIntervalEvenlyAndPredictsAlongALine) {
    Accept(1, 3);
    EXPECT_EQ(stepper.Ntries(), 0);
    EXPECT_EQ(Request(13), 5);
    EXPECT_EQ(y, 15);
    stepper.step_failed();
    EXPECT_EQ(Request(1e6), 3);
}

TEST_P(Continuation, GrowsWithTheEstimateUpToTheMaximum) {
    Accept(1, 0);
    double t = 1;
    for (const auto& [length, estimate, next] :
         {std::array<double, 3>{2, 0.5, 2}, {2, 0.001, 8}, {5, 0, 6}, {10, 0.001, 20}}) {
        Accept(t += length, 0, estimate);
        EXPECT_DOUBLE_EQ(Request(1e6), t + next);
    }
}

TEST_P(Continuation, IsNotStalledByAStepOfNoLength) {
    Accept(0, 4);
    EXPECT_EQ(Request(100), 1);
    EXPECT_EQ(y, 4);
}

TEST_P(Continuation, RejectsAJumpOfSlopeUnlessAnotherTestPasses) {
    Accept(1, 1);
    Demand(2, 100);
    EXPECT_TRUE(stepper.check_gradients());  // too early to tell
    Accept(2, 3);

    double tight = 1, loose = 6, factor = 10;
    const struct {
        double corrected, *toleranceA, *toleranceB, *factor;
        int flags;
        double error;
    } cases[] = {
        {6, nullptr, nullptr, nullptr, Stepper::kSlope, 2.0 / 3},
        {8, nullptr, nullptr, nullptr, Stepper::kSlope, 1.2},
        {8, nullptr, nullptr, &factor, Stepper::kSlope, 2.0 / 3},
        {8, &loose, &tight, nullptr, Stepper::kSlope | Stepper::kToleranceA, 0.5},
        {8, &loose, &tight, nullptr, Stepper::kSlope | Stepper::kToleranceB, 1.2},
        {3.5, nullptr, nullptr, nullptr, Stepper::kSlope | Stepper::kCurvature, 2.0 / 3},
        {8, nullptr, nullptr, nullptr, 0, 0},
        {NAN, nullptr, nullptr, nullptr, Stepper::kSlope, 1e10},
    };
    for (auto c : cases) {
        stepper.gradient_control(c.toleranceA, c.toleranceB, c.factor, &c.flags);
        Demand(3, c.corrected);
        double worst = -1;
        EXPECT_EQ(stepper.check_gradients(&worst), c.error <= 1) << c.corrected;
        EXPECT_NEAR(worst, c.error, 1e-14);
        EXPECT_EQ(stepper.get_gradient_errors()[0], worst);
    }
}

TEST_P(Continuation, ACopyHasAHistoryOfItsOwn) {
    Accept(1, 3);
    const Stepper copy = stepper;
    Accept(2, 100);
    stepper = copy;
    Request(2);
    EXPECT_EQ(y, 6);
}

TEST(Stepper, ReportsFaultySettings) {
    double y = 0, zero = 0;
    double* variables[] = {&y};
    Stepper stepper;
    EXPECT_EQ(stepper.start(variables, 0, 1, 2, 0), 0);
    EXPECT_EQ(stepper.start(variables, 0, 1, 1.005, 1), 1);
    EXPECT_EQ(TakeError(), "Stepper:default_gradtol was too small");
    for (int flags : {Stepper::kToleranceA, Stepper::kToleranceB, Stepper::kSlope, Stepper::kCurvature}) {
        stepper.gradient_control(nullptr, &zero, &zero, &flags);
        EXPECT_THAT(TakeError(), testing::HasSubstr("Code Error"));
    }
}

}  // namespace
