/*
 * Checks how a KTCommandElt, a typed handle on a value, converts what is assigned to it, and how
 * long it keeps a value it owns. The conversion tests go through After, which wraps a fresh
 * variable, assigns to it and prints the outcome with ToString. SafeCast is tested separately, as
 * it reads a typed value into a variable and accepts fewer conversions. The last tests deal with
 * ownership.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sample.h"
#include "support/errors.h"

namespace {

using Complex = std::complex<double>;

/// What a variable that was T() prints after SetVal, or "refused".
template <class T, class Value>
std::string After(const Value& value) {
    // A refused value must leave the variable as it was, which is why it is compared with a
    // default one afterwards.
    T variable{};
    KTCommandElt element = KTCommandElt::Of(PublishContainerScalar(variable));
    if (!element.SetVal(value)) return variable == T{} ? "refused" : "refused but changed";
    KTString text;
    ToString(text, element.getScalarPtr(), element.getType());
    return text.Str();
}

// Fractions are cut towards zero, and any nonzero number is true, even -0.5. Out of range values
// are refused rather than wrapped: 3e9 exceeds an int and 1e39 a float. A complex number does not
// become a real one even if its imaginary part is 0.
TEST(SetVal, ConvertsNumbers) {
    EXPECT_EQ(After<int>(-2.7), "-2");
    EXPECT_EQ(After<bool>(-0.5), "1");
    EXPECT_EQ(After<float>(0.1), "0.1");
    EXPECT_EQ(After<Complex>(2.0), "(2,0)");
    EXPECT_EQ(After<KTString>(Complex(1, 0.25)), "(1,0.25)");
    EXPECT_EQ(After<ktParameter<int>>(2.7), "2");
    EXPECT_EQ(After<double>(Complex(1, 0)), "refused");
    EXPECT_EQ(After<int>(3e9), "refused");
    EXPECT_EQ(After<short>(std::nan("")), "refused");
    EXPECT_EQ(After<float>(1e39), "refused");
}

TEST(SetVal, ParsesTexts) {
    EXPECT_EQ(After<int>(" 1e3 "), "1000");
    EXPECT_EQ(After<int>("-2.9"), "-2");
    EXPECT_EQ(After<bool>("1.000000"), "1");
    EXPECT_EQ(After<ktParameter<double>>(" \"2.5\""), "2.5");
    EXPECT_EQ(After<char>("-65"), "-65");
    // A detour through an 8-bit type would turn 256 into 0 and so into false.
    EXPECT_EQ(After<bool>("256"), "1");
    EXPECT_EQ(After<Complex>(" (1, -2e3)"), "(1,-2000)");
    EXPECT_EQ(After<KTString>(R"( "a\n\\")"), "a\n\\");
    EXPECT_EQ(After<KTString>(R"( a\n )"), R"(a\n)");
    EXPECT_EQ(After<ktParameter<double>>(" 1e-9"), "1e-09");
    for (const char* text : {"", "abc", "12abc", "1+1", "99999999999"}) EXPECT_EQ(After<int>(text), "refused") << text;
    for (const char* text : {"2*w", "nano", "inf", "1e999"}) EXPECT_EQ(After<double>(text), "refused") << text;
    EXPECT_EQ(After<char>("300"), "refused");
    EXPECT_EQ(After<ktParameter<double>>("w/2"), "refused") << "there is no name space to keep an expression";
}

// The member code keeps three bytes. In UTF-8 the last character takes two, so the text needs
// four, and the whole character goes instead of leaving half of it.
TEST(SetVal, CutsACStringBetweenCharacters) {
    Console console;
    EXPECT_EQ(console.Run("app.code=abµ; app.code"), "ab\n");
}

TEST(SafeCast, OnlyWidens) {
    char small = -3;
    ktParameter<double> parameter = 2.5;
    Complex z;
    SafeCast(z, &small, kTypeChar);
    EXPECT_EQ(z, -3.0);
    SafeCast(z, &parameter, kTypeDoubleParameter);
    EXPECT_EQ(z, 2.5);

    // Double to float would narrow, so an error is reported and the target keeps its value.
    float narrow = 1;
    SafeCast(narrow, &parameter, kTypeDoubleParameter);
    EXPECT_THAT(TakeError(), testing::HasSubstr("SafeCast"));
    EXPECT_EQ(narrow, 1);

    char characters[] = "ab";
    KTString text;
    SafeCast(text, characters, kTypeCharArray);
    EXPECT_EQ(text, "ab");
}

TEST(Elements, KeepAnOwnedValueUntilTheLastCopyGoes) {
    struct Mortal : KTObject {
        std::shared_ptr<int> life = std::make_shared<int>();
    };
    auto* mortal = new Mortal;
    // The weak pointer watches the object without keeping it alive: it expires when the object is
    // deleted.
    const std::weak_ptr<int> life = mortal->life;
    KTCommandElt first;
    first.Init(static_cast<KTObject*>(mortal), kTypeObject, true);
    KTCommandElt second = first;
    // Giving the first element another value drops only its share, so the copy still holds the
    // object.
    first.Init(new char[2]{}, kTypeCharArray, true);
    EXPECT_FALSE(life.expired());
    second = {};
    EXPECT_TRUE(life.expired());
}

TEST(Elements, WithoutTheFirstCellAreNotAllocated) {
    Array1d<int> array(2, {5, 6});
    EXPECT_FALSE(KTCommandElt::Of(PublishContainerArray1d(array)).alloced());
}

}  // namespace
