#include <cmath>
#include <numbers>

#include "formulacases.h"

namespace {

using namespace std::complex_literals;
using std::numbers::pi;

TEST(Functions, KnownValues) {
    ExpectResults({{"sqrt(16)", 4},
                   {"sign(-2)+10*sign(3)+100*sign(0)", 9},
                   {"abs(-2)", 2},
                   {"pow(-2,3)", -8},
                   {"4**0.5", 2},
                   {"2**3==8", 1},
                   {"max(1,5,3)", 5},
                   {"min(2,-1)", -1},
                   {"exp(-100)", std::exp(-100)},
                   {"exp(-100.0001)", 0},
                   {"sin(_PI/6)", 0.5},
                   {"cos(_PI/3)", 0.5},
                   {"tan(_PI/4)", 1},
                   {"sinh(ln(2))", 0.75},
                   {"cosh(ln(2))", 1.25},
                   {"tanh(ln(2))", 0.6},
                   {"log10(1000)==3", 1},
                   {"asin(0.5)", pi / 6},
                   {"acos(0.5)", pi / 3},
                   {"atan(1)", pi / 4},
                   {"max(3)", 0, "too few arguments in function \"max\"\n"}});
}

TEST(Functions, RealOnesRefuseWhatHasNoRealResult) {
    ExpectRealResults({{"1+sqrt(-1)", 1, "negative argument in sqrt\n"},
                       {"(-8)**(1/3)", 0, "negative argument in non-integer power\n"},
                       {"ln(0)", 0, "DOMAIN error in function \"ln\"\n"},
                       {"log10(-1)", 0, "DOMAIN error in function \"log10\"\n"},
                       {"asin(1.0000001)", 0, "DOMAIN error in function \"asin\"\n"},
                       {"acos(-2)", 0, "DOMAIN error in function \"acos\"\n"},
                       {"real(1)", 0, "undefined function \"real\"\n"}});
}

TEST(Functions, ComplexOnesGivePrincipalValues) {
    ExpectComplexResults({{"sqrt(-4)", 2i},
                          {"(-4)**0.5", 2i},
                          {"1j**1j", std::exp(-pi / 2)},
                          {"(1+1j)**2", 2i},
                          {"ln(-1)", pi * 1i},
                          {"real(3+4j)+10*imag(3+4j)+100*abs(3+4j)", 543},
                          {"arg(1j)", pi / 2},
                          {"min(exp(1000),5)", 5},
                          {"arg(exp(-200+3j))", 0},
                          {"asin(1+2j)", std::asin(1. + 2i)},
                          {"acos(1+2j)", std::acos(1. + 2i)},
                          {"atan(1+2j)", std::atan(1. + 2i)},
                          {"sign(1j)", 0, "cannot pass complex number to function \"sign\"\n"},
                          {"min(1,2j)", 0, "cannot pass complex number to function \"min\"\n"}});
}

TEST(Functions, LinearInterpolation) {
    ExpectResults({{"lininterp(1.5,1,10,2,20,4,0)", 15},
                   {"lininterp(3,1,10,2,20,4,0)", 10},
                   {"lininterp(5,1,10,2,20,4,0)", -10},
                   {"lininterp(-1,1,10,2,20,4,0)", -10},
                   {"lininterp(1,1)", 0, "too few arguments in function \"lininterp\"\n"},
                   {"lininterp(1,1,10)", 0, "too few arguments in function \"lininterp\"\n"},
                   {"lininterp(1,1,10,2)", 0, "wrong number of arguments in function \"lininterp\"\n"},
                   {"lininterp(1.5,2,10,1,20)", 15, "the x-arguments must be monotonically increasing"}});
    ExpectComplexResults(
        {{"lininterp(1.5,1,2,2,4j)", 1. + 2i},
         {"lininterp(1,1j,1,2,2)", 0, "cannot pass complex number in this position to function \"lininterp\"\n"}});
}

TEST(Functions, SplineHasNaturalEnds) {
    ExpectResults({{"spline(1.5,1,1,2,4,3,9)", 2.3125},
                   {"spline(1.5,1,1,2,4)", 2.5},
                   {"spline(1,1,1,1,2,2,3)", 0, "spline: the x-arguments must be monotonically increasing"}});
    ExpectComplexResults({{"spline(1.5,1,1+1j,2,2+4j,3,3+9j)", 1.5 + 2.3125i}});
}

TEST(FunctionParser, RegistrationsServeOnlyItsOwnExpressions) {
    KTFuncParserR parser;
    parser.RegisterFunction([](const ParListR& x) { return x[0] - x[1]; }, "f", 2);
    parser.RegisterFunction([](const ParListR&) { return 100.; }, "sin", 1);
    parser.RegisterConstant("k", 7, "");
    KTExpressionR expression = Formula<double>("f(k,a)+sin(0)+cos(0)");
    expression.setFuncParser(parser);
    EXPECT_EQ(expression.Evaluate(), 106);
    EXPECT_FALSE(KTFuncParserR::TheFuncParser.IsFunctionRegistered("f"));
    EXPECT_FALSE(KTFuncParserR::TheFuncParser.IsConstantRegistered("k"));
}

}  // namespace
