#include <cmath>
#include <numbers>
#include <random>

#include "common/parameters/ktnamespace.h"
#include "formulacases.h"

namespace {

using namespace std::complex_literals;

std::string Repeated(const std::string& text, int times) {
    return KT_Replicate(text, times).Str();
}

TEST(Grammar, OperatorsBindAndAssociateInTheirOrder) {
    ExpectResults({{"a-b-c", -6},     {"30/a/b", 5}, {"a+b*c", 17}, {"(a+b)*c", 25}, {"2**3**2", 512},
                   {"-2**2", -4},     {"-a+b", 1},   {"+a*b", 6},   {"2*(-3)", -6},  {"a*b**2", 18},
                   {"a<-1", 0},       {"b<a<=0", 1}, {"a<=b<1", 0}, {"0<b>a", 1},    {"a==b!=c", 0},
                   {"1==a!=b", 1},    {"b>=b", 1},   {"b>b", 0},    {"a+1==b", 1},   {"1 0\t0\n0", 1000},
                   {"s q r t (4)", 2}});
}

TEST(Grammar, NumbersKeepTheirExponents) {
    ExpectResults({{"1e-3", 1e-3},
                   {"1.E+2", 100},
                   {".5", 0.5},
                   {"1.5d2", 150},
                   {"a*1e-3-1e+1", -9.998},
                   {"1.5d-2", 0, "undefined variable \"1.5d\"\n"},
                   {"x1e-3", 0, "undefined variable \"x1e\"\n"},
                   {"inf", 0, "undefined variable \"inf\"\n"},
                   {"0x10", 0, "undefined variable \"0x10\"\n"}});
}

TEST(Grammar, MalformedFormulasAreNamed) {
    for (const char* text :
         {"",    "()", "2*-3", "a+-1",    "a**-1",   "a--b",    "a+",       "*a",  "a//b",       "a***b",
          "a**", "a<", "f()",  "max(1,)", "max(,1)", "if(1,2)", "if(1,,2)", "v[]", "sum(i=1,i)", "sum(i=1:3)"})
        ExpectResults({{text, 0, "parse error\n"}});
    ExpectResults({{"(a", 0, "missing bracket\n"},
                   {"a)", 0, "missing bracket\n"},
                   {"(a)b", 0, "missing bracket\n"},
                   {"a]", 0, "missing square bracket\n"},
                   {"if(1,2,3,4)", 0, "too many arguments to if function\n"},
                   {"A+1", 0, "undefined variable \"A\"\n"},
                   {"a^2", 0, "undefined variable \"a^2\"\n"},
                   {"w[1]", 0, "undefined variable \"w\"\n"},
                   {"a[0]", 0, "variable \"a\" is not a vector\n"},
                   {"v", 0, "variable \"v\" needs an index\n"},
                   {"%s(1)", 0, "undefined function \"%s\"\n"},
                   {"sin(1,2)", 0, "wrong number of arguments in function \"sin\"\n"}});
}

TEST(Grammar, SizeAndDepthAreLimited) {
    const std::string tooComplicated = "expression too complicated\n";
    ExpectResults({{Repeated("1+", 2499) + "1", 2500},
                   {Repeated("1+", 2500) + "1", 0, tooComplicated},
                   {Repeated("1**", 4999) + "1", 1},
                   {Repeated("a*a+(", 200) + "1" + Repeated(")", 200), 801}});
    for (const char* opening : {"(", "sin(", "sum(i=1:1,"})
        ExpectRealResults({{Repeated(opening, 2000) + "1" + Repeated(")", 2000), 0, tooComplicated}});
}

TEST(Grammar, AnEndlessNameDoesNotOverrunTheMessage) {
    ExpectResults({{Repeated("q", 5000), 0, "undefined variable \"" + Repeated("q", 400) + "...\"\n"}});
}

TEST(Grammar, AnyTextGivesAValueOrAMessage) {
    const std::vector<std::string> pieces = {"a", "v[", "]",   "(",      ")",    "1", "e", "+", "-", "*",   "**",
                                             "/", ",",  "if(", "sum(i=", "max(", ":", "<", "=", "!", "\xff"};
    std::mt19937 random(1);
    for (int trial = 0; trial < 10000; ++trial) {
        std::string text;
        for (int length = random() % 9; length >= 0; --length) text += pieces[random() % pieces.size()];
        KTExpressionR expression = Formula<double>(text);
        expression.Evaluate();
        ASSERT_TRUE(expression.IsCompiled() || error) << text;
        error.reset();
    }
}

TEST(Evaluation, OnlyTheChosenBranchRuns) {
    ExpectResults({{"if(0,1/0,2)", 2},
                   {"if(0.0001,1,1/0)", 1},
                   {"if(1,if(0,3,4),5)", 4},
                   {"if(0,if(1,3,4),5)", 5},
                   {"10-if(if(a>b,1,0),a,b)*2", 4}});
}

TEST(Evaluation, SumsAndProducts) {
    ExpectResults({{"sum(i=1:4,i)", 10},
                   {"sum(i=3:1,i)", 6},
                   {"prod(i=1:5,i)", 120},
                   {"sum(i=1.9:3.9,i)", 6},
                   {"1+sum(a=1:b,v[a])+a", 63},
                   {"sum(i=1:3,sum(k=1:i,i*k))", 25},
                   {"sum(i=2147483646:2147483647,1)", 2},
                   {"sum(i=1:3,i/(i-2))", 2, "division by zero"},
                   {"sum(i=1:1e10,i)", 0, "bound out of range in function \"sum\"\n"}});
}

TEST(Evaluation, FaultsGiveZeroAndAMessage) {
    for (const char* text : {"1+1/0", "1/(a-2)", "(a+b)/(a-2)"}) ExpectResults({{text, 0, "division by zero"}});
    ExpectResults({{"v[2.7]+v[1]", 30},
                   {"1+v[4]", 0, "index 4 out of range (1 3) in variable \"v\"\n"},
                   {"v[1e30]", 0, "index 2147483647 out of range (1 3) in variable \"v\"\n"}});
}

TEST(Evaluation, AResultThatIsNoNumberIsAnError) {
    Formula<double>("exp(1000)-exp(1000)").Evaluate();
    EXPECT_EQ(error.code, kErrorArithmetic);
    EXPECT_EQ(TakeError(), "Math error!\n");
}

TEST(Evaluation, WithoutBoundsCheckAMissingElementIsZero) {
    KTExpressionR expression = Formula<double>("1+v[4]");
    expression.Compile();
    expression.EnableBoundsCheck(false);
    EXPECT_EQ(expression.Evaluate(), 1);
}

TEST(Evaluation, ComplexRules) {
    ExpectComplexResults({{"3+4j", 3. + 4i},
                          {"1e-3j*1j", -1e-3},
                          {"j", 0, "undefined variable \"j\"\n"},
                          {"(1+5j)<2", 1},
                          {"(1+2j)==(1+2j)", 1},
                          {"(1+2j)==1", 0},
                          {"if(1j,7,8)", 7},
                          {"1/2j", -0.5i},
                          {"1/(0*1j)", 0, "division by zero"}});
    ExpectRealResults({{"2j", 0, "undefined variable \"2j\"\n"}});
}

struct Term {
    std::string text;
    double value;
};

Term RandomTerm(std::mt19937& random, int depth) {
    const Term leaves[] = {{"a", 2}, {"b", 3}, {"0", 0}, {"0.7", 0.7}, {"v[2]", 20}};
    if (depth == 0 || random() % 5 == 0) return leaves[random() % std::size(leaves)];
    const auto [x, p] = RandomTerm(random, depth - 1);
    const auto [y, q] = RandomTerm(random, depth - 1);
    const auto [z, r] = RandomTerm(random, depth / 2);
    switch (random() % 9) {
        case 0: return {"(" + x + "+" + y + ")", p + q};
        case 1: return {"(" + x + "*" + y + ")", p * q};
        case 2: return {"(" + x + "<" + y + ")", p < q ? 1. : 0.};
        case 3: return {"if(" + x + "," + y + "," + z + ")", p != 0 ? q : r};
        case 4: return {"max(" + x + "," + y + "," + z + ")", std::max({p, q, r})};
        case 5: return {"(-" + x + "**2)", -(p * p)};
        case 6: return {"sum(i=1:2,i*" + x + ")", 2 * p + p};
        case 7:
            if (q != 0) return {"(" + x + "/" + y + ")", p / q};
            [[fallthrough]];
        default: return {"(" + x + "-" + y + ")", p - q};
    }
}

TEST(Evaluation, RandomFormulasAgreeWithDirectArithmetic) {
    std::mt19937 random(2);
    for (int trial = 0; trial < 1000; ++trial) {
        const Term term = RandomTerm(random, 4);
        ASSERT_EQ(Formula<double>(term.text).Evaluate(), term.value) << term.text;
    }
}

TEST(Binding, NewValuesNeedNoCompilation) {
    KTExpressionR expression = Formula<double>("a+sum(i=1:2,a*v[i])");
    EXPECT_EQ(expression.Evaluate(), 62);
    expression.paramList[1].values[0] = 1;
    expression.paramList[4].values[2] = 0;
    EXPECT_EQ(expression.Evaluate(), 11);
    expression.setExpression("b");
    EXPECT_EQ(expression.Evaluate(), 3);
}

TEST(Binding, ConstantsBeatDeclaredBeatBorrowedBeatNameSpace) {
    List<KTParameterR> borrowed;
    ktNameSpace scope;
    for (const char* name : {"first", "a", "d"}) {
        borrowed.append({name, "", 0, -1});
        borrowed.last_cpt().values[0] = 100;
        auto* variable = new ktNamedVariable(&scope);
        variable->SetName(name);
        variable->SetValue(1000. + 1i);
    }
    KTExpressionR expression = Formula<double>("_PI+a+d+first");
    expression.DeclareParam("_PI", "", 0, -1);
    expression.DeclareParam("a", "", 0, -1);
    expression.setNameSpace(borrowed, 2, 0);
    expression.setNameSpace(&scope);
    EXPECT_EQ(expression.Evaluate(), std::numbers::pi + 2 + 100 + 1000);

    delete scope.GetVariable(scope.FindVariable("first"));
    EXPECT_EQ(expression.Evaluate(), 0);
    EXPECT_EQ(TakeError(), "undesolved variable \"first\"\n");
}

TEST(Binding, ACopyHasParametersOfItsOwn) {
    KTExpressionR assigned;
    assigned.DeclareParam("other", "", 5, 5);
    {
        KTExpressionR original = Formula<double>("a*b");
        original.Compile();
        assigned = original;
        KTExpressionR copy(original);
        original.paramList[1].values[0] = 0;
        EXPECT_EQ(copy.Evaluate(), 6);
    }
    EXPECT_EQ(assigned.Evaluate(), 6);
}

TEST(Binding, NothingIsCompiledWhileAnErrorIsPending) {
    KTExpressionR expression = Formula<double>("a");
    error.set("earlier");
    EXPECT_EQ(expression.Evaluate(), 0);
    EXPECT_EQ(TakeError(), "earlier");
    EXPECT_EQ(expression.Evaluate(), 2);
}

}  // namespace
