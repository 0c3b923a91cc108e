#include <gmock/gmock.h>

#include "common/containers/list.h"
#include "common/numbers/ktalloc.h"
#include "common/numbers/ktnumeric.h"
#include "common/text/ktstring.h"
#include "support/errors.h"

namespace {

template <class T>
std::optional<T> Parse(const char* text) {
    T value{};
    return ktStringToNumber(text, value) ? std::optional(value) : std::nullopt;
}

TEST(Comparisons, DefaultRuleIsRelativeAndAToleranceIsInclusive) {
    EXPECT_TRUE(DoublesAreEqual(1e20, 1e20 * (1 + 1e-15)));
    EXPECT_FALSE(DoublesAreEqual(1e-20, 1e-20 * (1 + 1e-13)));
    EXPECT_TRUE(DoublesAreEqual(0, 0));
    EXPECT_TRUE(DoublesAreEqual(1, 1.5, 0.5));
    EXPECT_FALSE(DoubleIsZero(1e-300));
    EXPECT_TRUE(DoubleIsZero(1e-300, 1e-200));
    EXPECT_FALSE(DoubleIsLess(1, 1 + 1e-15));
    EXPECT_TRUE(DoubleIsLessOrEqual(1 + 1e-15, 1));
    EXPECT_TRUE(FloatsAreEqual(1, 1.000005f));
    EXPECT_TRUE(FloatIsMore(1.00002f, 1));
    EXPECT_FALSE(ComplexesAreEqual({1, 1e-20}, {1, 2e-20}));
    EXPECT_TRUE(DRectIsZeroSize({0, 1, 5, 1 + 1e-15}));
}

TEST(Rounding, ToIntegers) {
    EXPECT_EQ(ktRoundDoubleToNearestInt(2.5), 3);
    EXPECT_EQ(ktRoundDoubleToNearestInt(-2.5), -3);
    EXPECT_EQ(ktRoundDoubleToNearestInt(1e300), kLargestInt);
    EXPECT_EQ(ktRoundDoubleToNearestInt(NAN), 0);
    EXPECT_EQ(ktRoundDoubleDownToInt(2.9999999, 1e-6), 3);
    EXPECT_EQ(ktRoundDoubleDownToInt(-2.5, 1e-6), -3);
    EXPECT_EQ(ktRoundDoubleDownToInt(-2, 0), -2);
    EXPECT_EQ(ktRoundDoubleUpToInt(3.0000001, 1e-6), 3);
    EXPECT_EQ(ktRoundDoubleUpToInt(-2.5, 1e-6), -2);
}

TEST(Rounding, ToSimpleNumbers) {
    const std::pair<double, double> cases[] = {{0.013, 0.012}, {37, 40},   {95, 100},    {-2.4, -2.5},
                                               {0, 0},         {1e3, 1e3}, {1e-3, 1e-3}, {6.9e-7, 6e-7}};
    for (const auto& [x, simple] : cases) EXPECT_DOUBLE_EQ(ktRoundToSimpleNumber(x), simple) << x;
}

TEST(Numbers, AnglesAndGuardedFunctions) {
    EXPECT_EQ(ktLimitAngle(-90, 360), 270);
    EXPECT_EQ(ktLimitAngle(-360, 360), 360);
    EXPECT_EQ(ktExp(-720), 0);
    EXPECT_NEAR(ktLog10(-1), -307.47, 0.01);
    EXPECT_EQ(ktMean(1, 2), 1.5);
}

TEST(Numbers, PrimeFactors) {
    const std::pair<int, std::vector<int>> cases[] = {
        {12, {2, 2, 3}}, {1, {}}, {49, {7, 7}}, {kLargestInt, {kLargestInt}}};
    List<int> factors;
    for (const auto& [n, expected] : cases) {
        ktFindPrimeFactors(n, factors);
        EXPECT_EQ(std::vector(factors.begin(), factors.end()), expected);
    }
}

TEST(StrictParser, RoundsCorrectlyAndAcceptsMissingDigits) {
    const std::pair<const char*, double> cases[] = {{"0.3", 0.3},   {" 2.5e15 ", 2.5e15}, {"1e", 1},    {".", 0},
                                                    {"-.5E+1", -5}, {"+7.", 7},           {"1e-400", 0}};
    for (const auto& [text, value] : cases) EXPECT_EQ(Parse<double>(text), value) << text;
}

TEST(StrictParser, RefusesAllButOneNumber) {
    for (const char* text : {"", " ", "-", "1 2", "1e1.5", "--1", "1..", "e5", "1e309", "9e308", "nan", "inf", "0x1F"})
        EXPECT_EQ(Parse<double>(text), std::nullopt) << text;
}

TEST(StrictParser, OtherTypes) {
    EXPECT_EQ(Parse<int>("-2147483647"), -kLargestInt);
    EXPECT_EQ(Parse<int>("-2147483648"), -kLargestInt);  // a record may hold it
    EXPECT_EQ(Parse<int>("2.5"), 3);
    EXPECT_EQ(Parse<int>("3000000000"), std::nullopt);
    EXPECT_EQ(Parse<float>("1e39"), std::nullopt);
    EXPECT_EQ(Parse<Complex>(" ( 1, -2 ) "), Complex(1, -2));
    EXPECT_EQ(Parse<Complex>("4"), Complex(4));
    EXPECT_EQ(Parse<Complex>("(1,2"), std::nullopt);
}

TEST(OffsetArrays, CoverTheirBounds) {
    double** table = darray2D(-1, 1, 1, 3);
    table[-1][1] = 4;
    table[1][3] = 5;
    EXPECT_EQ(table[-1][1] + table[0][2] + table[1][3], 9);
    free_darray2D(table, -1, 1, 1, 3);
}

TEST(OffsetArrays, RefuseWhileAnErrorIsPending) {
    void* block = emalloc(8);
    error.set("pending");
    EXPECT_EQ(farray1D(1, 3), nullptr);
    EXPECT_EQ(cxarray2D(1, 2, 1, 2), nullptr);
    EXPECT_EQ(erealloc(block, 16), nullptr);
    EXPECT_EQ(TakeError(), "pending");
    std::free(block);
}

}  // namespace
