/*
 * Checks the conversions between numbers and text in both directions, among them a scanner that
 * reports how much it took and a counterpart of sscanf. Values are compared exactly, without a
 * tolerance, because correct rounding is part of what is promised. Flags and targets start with a
 * value other than the expected one wherever a test has to prove that they were written.
 */
#include "common/text/numbertext.h"

#include <gmock/gmock.h>

#include <bit>
#include <cmath>
#include <cstdio>
#include <random>

namespace {

TEST(ScanDecimal, TakesTheLongestNumberCorrectlyRounded) {
    // The length shows where the number ends: "1e+" has no exponent digits and counts as 1, and
    // "0x1F" gives only its zero. The d of "1d3" is no exponent unless asked for. Too small a
    // number becomes 0, while one too large is refused in the test after next.
    const struct {
        const char* text;
        double value;
        std::size_t length;
    } cases[] = {{"0.3", 0.3, 3},  {"2.5e15", 2.5e15, 6}, {"+.5x", 0.5, 3},     {"-5.", -5, 3},
                 {"1e", 1, 1},     {"1e+", 1, 1},         {"1d3", 1, 1},        {"0x1F", 0, 1},
                 {"1e-999", 0, 6}, {"1.2.3", 1.2, 3},     {"5e-324", 5e-324, 6}};
    for (const auto& c : cases) {
        const auto number = ScanDecimal(c.text);
        ASSERT_TRUE(number) << c.text;
        EXPECT_EQ(number->value, c.value) << c.text;
        EXPECT_EQ(number->length, c.length) << c.text;
    }
    EXPECT_EQ(ScanDecimal("1.5D-2", ExponentLetters::eOrD)->value, 0.015);
    // The view covers two characters, so the scan must stop there although more digits follow in
    // memory.
    EXPECT_EQ(ScanDecimal(std::string_view("12345", 2))->value, 12);
}

TEST(ScanDecimal, RefusesWhatIsNoNumber) {
    // The leading blank is refused here, whereas atoD skips it.
    for (const char* text : {"", " 1", ".", "-", "+-1", "e5", ".e5", "inf", "nano", "1e999"})
        EXPECT_FALSE(ScanDecimal(text)) << text;
}

TEST(LosslessText, KeepsThePreferredFormatWhereThatLosesNothing) {
    EXPECT_EQ(LosslessText(1.0), "1.000000");
    // Six decimals would turn this into 0.000000 and lose the value, so another form is chosen.
    // The sum below needs 17 digits to differ from 0.3.
    EXPECT_EQ(LosslessText(1e-9), "1e-09");
    EXPECT_EQ(LosslessText(0.1 + 0.2), "0.30000000000000004");
    EXPECT_EQ(LosslessText(1.55, "%.7g"), "1.55");
    EXPECT_EQ(LosslessText(0.1f), "0.100000");
}

TEST(LosslessText, EveryNumberReadsBackEqual) {
    // The fixed seed repeats the same numbers in each run. Random bits instead of a range bring in
    // huge, tiny and subnormal values; NaN has to be skipped, being unequal even to itself.
    std::mt19937_64 random(1);
    for (int i = 0; i < 5000; ++i) {
        const auto wide = std::bit_cast<double>(random());
        const auto narrow = std::bit_cast<float>(static_cast<std::uint32_t>(random()));
        if (!std::isfinite(wide) || !std::isfinite(narrow)) continue;
        ASSERT_EQ(atoD(LosslessText(wide)), wide);
        ASSERT_EQ(atoF(LosslessText(narrow)), narrow);
    }
}

TEST(TextToNumber, SetsTheFlag) {
    int failed = 1;
    // Text behind the number is no failure, nor is a missing closing parenthesis in the complex
    // number below.
    EXPECT_EQ(atoD(" 1.5e3xyz", failed), 1500);
    EXPECT_EQ(failed, 0);
    EXPECT_EQ(atoI("\t+12.7", failed), 12);
    EXPECT_EQ(atoL("-5000000000", failed), -5000000000);
    EXPECT_EQ(atoCx("(1.5, -2", failed), std::complex(1.5, -2.0));
    EXPECT_EQ(failed, 0);

    const auto fails = [](auto convert, const char* text) {
        int flag = 0;
        convert(text, flag);
        return flag == 1;
    };
    using IntConversion = int (*)(TextView, int&);
    using FloatConversion = float (*)(TextView, int&);
    // The casts pick one overload, since an overloaded name cannot be passed to a generic lambda.
    // The last text exceeds an int, as 1e39 exceeds a float.
    for (const char* text : {"", "x", "+-1", "5000000000"}) EXPECT_TRUE(fails(IntConversion(atoI), text)) << text;
    for (const char* text : {"nan", "1e39"}) EXPECT_TRUE(fails(FloatConversion(atoF), text)) << text;
    for (const char* text : {" (1,2)", "(1 ,2)", "(1,)", "1"}) EXPECT_TRUE(fails(atoCx, text)) << text;
}

TEST(TextToNumber, HexadecimalNeverFails) {
    int failed = 1;
    // A result of 0 with the flag cleared may thus come from text without any digit.
    EXPECT_EQ(hexatoI("zz", failed), 0);
    EXPECT_EQ(failed, 0);
    EXPECT_EQ(hexatoI(" 0xFf"), 255);
    EXPECT_EQ(hexatoI(hexnumtoA(-2)), -2);
}

TEST(NumberToText, Formats) {
    EXPECT_EQ(numtoA(1.0 / 3), "0.3333333333333333");
    EXPECT_EQ(numtoA(1.0f / 3), "0.333333");
    EXPECT_EQ(numtoA(std::complex(0.1, -1e20)), "(0.1,-1e+20)");
    // Only the low 32 bits are written, whatever the width of a long.
    EXPECT_EQ(hexnumtoA(-1L), "ffffffff");
    EXPECT_EQ(int_to_str(-7), "-7");
    EXPECT_EQ(dtoa(2.5), "2.500000");
}

TEST(ktScan, AgreesWithTheCLibraryOnOrdinaryText) {
    constexpr char kFormat[] = "%d %lf,%f \"%15[^\"]\" %*s %3s%% %x %c%n";
    struct Fields {
        // Both sets start out equal, so the comparison also shows a target that only one of the
        // scanners has touched.
        int whole = 0, taken = 0;
        double wide = 0;
        float narrow = 0;
        char name[16] = {}, word[4] = {}, letter = 0;
        unsigned hex = 0;
        bool operator==(const Fields&) const = default;
    };
    const std::string line = " -12 1.25, 3.5 \"a b;c\" skip abc% ff z rest";
    // Cutting the line at each length ends the input inside every field and between them, where
    // the number of conversions is easiest to get wrong.
    for (std::size_t length = 0; length <= line.size(); ++length) {
        const std::string text = line.substr(0, length);
        if (text.ends_with('-')) continue;
        Fields a, b;
        EXPECT_EQ(
            ktScan(text.c_str(), kFormat, &a.whole, &a.wide, &a.narrow, a.name, a.word, &a.hex, &a.letter, &a.taken),
            sscanf(text.c_str(), kFormat, &b.whole, &b.wide, &b.narrow, b.name, b.word, &b.hex, &b.letter, &b.taken))
            << text;
        EXPECT_TRUE(a == b) << text;
    }
}

TEST(ktScan, LeavesTheTargetOfANonNumberAlone) {
    double value = 7;
    int count = 7;
    EXPECT_EQ(ktScan("nano", "%lf", &value), 0);
    EXPECT_EQ(ktScan("99999999999", "%d", &count), 0);
    EXPECT_EQ(ktScan(nullptr, "%lf", &value), EOF);
    // The same text is accepted below by a format that names the comma itself, as the two numbers
    // 40 and 5.
    EXPECT_EQ(ktScan("40,5", "%lf", &value), 0) << "which is not 40";
    EXPECT_EQ(ktScan("40,5", "%d", &count), 0);
    EXPECT_EQ(value, 7);
    EXPECT_EQ(count, 7);
    EXPECT_EQ(ktScan("40,5", "%d ,%lf", &count, &value), 2);
    EXPECT_EQ(value, 5);
}

}  // namespace
