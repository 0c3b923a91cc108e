#include "common/objects/ktobject.h"
#include "common/parameters/ktparameter.h"
#include "support/errors.h"
#include "variables.h"

namespace {

using namespace std::complex_literals;
using Complex = std::complex<double>;

class Parameters : public testing::Test {
protected:
    template <class T = double>
    ktParameter<T> Expression(const char* text) {
        ktParameter<T> parameter;
        parameter.SetExpression(&scope, text);
        return parameter;
    }

    template <class T>
    void ExpectWrittenAndReadBack(const ktParameter<T>& parameter, const char* written) {
        EXPECT_EQ(parameter.Write(), written);
        KTString line = " " + parameter.Write() + " rest";
        ktParameter<T> read;
        EXPECT_TRUE(read.Read(&scope, line));
        EXPECT_TRUE(read == parameter) << written;
        EXPECT_EQ(line, " rest");
    }

    ktNameSpace scope;
    ktNamedVariable* w = Define(scope, "w", "2");
};

TEST_F(Parameters, AnExpressionGivesItsValueInTheParametersType) {
    EXPECT_EQ(Expression("w+1j").GetValue(), 2);
    EXPECT_EQ(Expression<Complex>("w+1j").GetValue(), 2. + 1i);
    EXPECT_EQ(Expression<float>("w/8").GetValue(), 0.25f);
    EXPECT_EQ(Expression<int>("-w-0.5").GetValue(), -3);
    EXPECT_EQ(Expression<int>("w*1e20").GetValue(), 2147483647);
    EXPECT_EQ(Expression("w/3").GetValueString(), "0.66666667");
    EXPECT_TRUE(Expression("").IsUndefined());
    EXPECT_EQ(Expression("").GetValueString(), "");
}

TEST_F(Parameters, WhatIsWrittenReadsBackExactly) {
    ExpectWrittenAndReadBack<double>(1.5, "1.500000");
    ExpectWrittenAndReadBack<double>(1e-9, "1e-09");
    ExpectWrittenAndReadBack<double>(0.1 + 0.2, "0.30000000000000004");
    ExpectWrittenAndReadBack<float>(0.1f, "0.100000");
    ExpectWrittenAndReadBack<int>(-7, "-7");
    ExpectWrittenAndReadBack<Complex>(1. - 1e-9i, "(1.000000, -1e-09)");
    ExpectWrittenAndReadBack(Expression("max(w, 1) * 2"), "\"max(w, 1) * 2\"");
}

TEST_F(Parameters, AnExpressionCannotBreakOutOfItsQuotesOrItsLine) {
    EXPECT_EQ(Expression("w\n+1").Write(), "\"w +1\"");
    EXPECT_EQ(Expression("w\" 5").Write(), "\"w' 5\"");
}

TEST_F(Parameters, AConstantThatIsNoNumberLeavesItsLineReadable) {
    for (const double value : {HUGE_VAL, std::nan("")}) {
        ktParameter<double> parameter = value;
        KTString line = parameter.Write() + " 2";
        EXPECT_TRUE(parameter.Read(&scope, line));
        EXPECT_EQ(line, " 2");
    }
}

TEST_F(Parameters, AFailedReadKeepsTheValue) {
    const char* cases[][2] = {{"", ""},       {"\"w", "\"w"},  {"(1,2)", "(1,2)"}, {"(1", "(1"},
                              {"nan", "nan"}, {"1-1 2", " 2"}, {"3000000000", ""}};
    for (const auto& [given, left] : cases) {
        ktParameter<int> parameter = 7;
        KTString text = given;
        EXPECT_FALSE(parameter.Read(&scope, text)) << given;
        EXPECT_EQ(text, left);
        EXPECT_EQ(parameter.GetValue(), 7);
    }
}

TEST_F(Parameters, ReadTakesOneItemAtATime) {
    KTString line = "\"w\"2.5 1e2,";
    ktParameter<int> parameter = 7;
    EXPECT_TRUE(parameter.Read(nullptr, line));
    EXPECT_EQ(parameter.GetValue(), 7);
    EXPECT_TRUE(parameter.Read(nullptr, line));
    EXPECT_EQ(parameter.GetValue(), 3);
    double number = 0;
    EXPECT_TRUE(ktParameter<double>::Read(number, line));
    EXPECT_EQ(number, 100);
    EXPECT_EQ(line, ",");
}

TEST_F(Parameters, ACopyLivesInTheGivenScopeOrIsFrozen) {
    ktNameSpace other;
    Define(other, "w", "10");
    const ktParameter<double> original = Expression("w+1");
    const ktParameter<double> copy(original), moved(&other, original);
    const ktParameter<double> frozen[] = {{nullptr, original}, {kNoNameSpace, original}, {kQueryNameSpace, original}};
    w->SetValue(5);
    EXPECT_EQ(copy.GetValue(), 6);
    EXPECT_EQ(moved.GetValue(), 11);
    for (const ktParameter<double>& constant : frozen) EXPECT_TRUE(constant == ktParameter<double>(3));
}

TEST_F(Parameters, ParametersCompareByTextAndNumbersByValue) {
    ktParameter<double> parameter;
    parameter.SetValueOrExpression(&scope, "w");
    EXPECT_TRUE(parameter == Expression("w"));
    EXPECT_TRUE(parameter != ktParameter<double>(2));
    EXPECT_TRUE(parameter.ValueEquals(Expression("w+0")));
    EXPECT_TRUE(parameter == 2);
    EXPECT_TRUE(ktParameter<int>(2) != 2.5);
    parameter.SetValueOrExpression(&scope, " 2 ");
    EXPECT_TRUE(parameter.IsValue());
}

TEST_F(Parameters, ArithmeticLeavesAConstant) {
    ktParameter<int> parameter = Expression<int>("w");
    parameter /= 0;
    EXPECT_EQ(TakeError(), "division by zero");
    EXPECT_FALSE(parameter.IsValue());
    (((parameter += 3) *= 3) -= 22) /= 2;
    EXPECT_TRUE(parameter == ktParameter<int>(-3));
}

TEST_F(Parameters, MarkersAskForAndClearAnObjectsNameSpace) {
    struct Owner : KTObject {
    } owner;
    ktNameSpace* argument = &scope;
    SetNameSpace(&owner, argument);
    SetNameSpace(&owner, argument = kQueryNameSpace);
    EXPECT_EQ(argument, &scope);
    SetNameSpace(&owner, argument = kNoNameSpace);
    EXPECT_EQ(owner.GetNameSpace(), nullptr);
}

}  // namespace
