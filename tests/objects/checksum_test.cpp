#include <gmock/gmock.h>
#include <gtest/gtest.h>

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

TEST(CheckSum, HasTheLayoutThatFilesStore) {
    EXPECT_EQ(SumOf(1, 2), (Words{0xA, 0, 0, 0}));
    EXPECT_EQ(SumOf(-1, false), (Words{0xFFFFFFF8, 7, 0, 0}));
    EXPECT_EQ(SumOf(0x500000001L), SumOf(true));
    EXPECT_EQ(SumOf(1.0), (Words{0, 0x3FF00000, 0, 0}));
    EXPECT_EQ(SumOf(std::complex(1.0, -2.0), 0), (Words{6, 0xFF800000, 1, 0}));
    EXPECT_EQ(SumOf("abc"), (Words{0xFE636261, 0, 0, 0}));
    EXPECT_EQ(SumOf("abcd"), (Words{0x64636261, 0xFEFEFEFE, 0, 0}));
    EXPECT_EQ(SumOf("aaaabbbbccccddddaaa"), (Words{0x9F000000, 0x62626262, 0x63636363, 0x64646464}));
    // 161 & 0x7F rotates the other sum by 33 bits.
    EXPECT_EQ(SumOf(161, CheckSum({1, 0, 0, 0x80000000})), (Words{161 << 3, 3, 0, 0}));
    EXPECT_EQ(SumOf(CheckSum({1, 2, 3, 4})), (Words{1, 2, 3, 4}));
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
