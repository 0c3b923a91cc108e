#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>

#include "solver.h"
#include "support/errors.h"

namespace {

using Words = CheckSum::Words;

template <class... Values>
Words SumOf(const Values&... values) {
    CheckSum sum;
    (sum.Append(values), ...);
    return sum.GetWords();
}

TEST(CheckSum, TellsTheStepsOfASweepApart) {
    std::set<Words> sums{Words{}};
    for (int nx = 20; nx <= 300; nx += 10)
        for (int ny = 20; ny <= 300; ny += 10) EXPECT_TRUE(sums.insert(SumOf(nx, ny)).second) << nx << " x " << ny;
    for (double width = 1; width < 4; width += 0.25)
        for (double etch = 0; etch < 2; etch += 0.25) EXPECT_TRUE(sums.insert(SumOf(width, etch)).second);
    for (const double index : {3.0, 3.5}) {
        CheckSum mirror;
        for (int layer = 0; layer < 64; ++layer) mirror.Append(layer % 2 ? index : 1.5);
        EXPECT_TRUE(sums.insert(mirror.GetWords()).second);
    }
    EXPECT_NE(SumOf("ab", "c"), SumOf("a", "bc"));
}

TEST(CheckSum, WritesTheWordsThatFit) {
    const CheckSum sum({0xA, 1, 2, 0xFFFFFFFF});
    for (const auto& [size, expected] :
         {std::pair{33, "0000000A0000000100000002FFFFFFFF"}, {20, "0000000A00000001"}, {8, ""}}) {
        std::vector<char> buffer(size, 'x');
        sum.WriteString(buffer.data(), size);
        EXPECT_STREQ(buffer.data(), expected);
    }
}

class Updating : public testing::Test {
protected:
    Updating() { root.children = {&left, &right}; }

    Solver left, right, root;
};

TEST_F(Updating, RecomputesOnlyWhatDependsOnAChange) {
    EXPECT_TRUE(root.IsOutOfDate());
    EXPECT_EQ(root.Update(), root.getCurrCheckSum());
    EXPECT_FALSE(root.IsOutOfDate());

    left.input = 5;
    EXPECT_TRUE(root.IsOutOfDate());
    root.Update();
    EXPECT_EQ(root.result, 7);
    EXPECT_EQ(left.outcome, KTMessage::kRecomputed);
    EXPECT_EQ(right.outcome, KTMessage::kUpToDate);

    root.ResetAll();
    root.Update();
    EXPECT_EQ(right.outcome, KTMessage::kRecomputed);
}

TEST_F(Updating, PassesOverWhatIsNoReceiver) {
    EXPECT_TRUE(root.Update("RECEIVERS:-Updatable,*;").IsZero());
    EXPECT_EQ(left.outcome, KTMessage::kNotAReceiver);
    EXPECT_EQ(root.result, 0);
}

TEST_F(Updating, AFailureReachesTheRootAndIsTriedAgain) {
    left.failsToEvaluate = true;
    EXPECT_TRUE(root.Update().IsZero());
    EXPECT_EQ(root.outcome, KTMessage::kUpdateFailed);
    EXPECT_TRUE(root.IsOutOfDate());
    EXPECT_EQ(TakeError(), "diverged");

    left.failsToEvaluate = false;
    root.Update();
    EXPECT_EQ(left.outcome, KTMessage::kRecomputed);
    EXPECT_EQ(root.result, 3);
}

TEST_F(Updating, RefusesACircle) {
    left.children = {&root};
    EXPECT_TRUE(root.Update().IsZero());
    EXPECT_THAT(TakeError(), testing::StartsWith("Updatable::getUpdatedCheckSum. Recursive structure!"));
    root.getCurrCheckSum();
    EXPECT_THAT(TakeError(), testing::StartsWith("Updatable::getCurrCheckSum. Recursive structure!"));
}

}  // namespace
