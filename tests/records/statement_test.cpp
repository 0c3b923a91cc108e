#include "common/commands/statement.h"

#include "common/commands/ktcommand.h"
#include "common/parameters/ktnamespace.h"
#include "support/scriptedproject.h"

namespace {

using Statements = ScriptedProject;

TEST_F(Statements, CarryAnyTextAndEveryDigit) {
    const KTString text = "a \"b\", (c); d // e";
    EXPECT_THAT(FailureOf(Call("app", "setwdir", text).Str()), testing::HasSubstr(text.Str()));

    EXPECT_EQ(Call("v", "f", 0.1 + 0.2, 0.1f, true, std::complex(1.0, -2.5)).Str(),
              "v.f(0.30000000000000004,0.1,1,\"(1,-2.5)\")");
    EXPECT_EQ(Call("", "f").Str(), "f()");
}

TEST_F(Statements, GiveAParameterAsItsExpressionOrItsValue) {
    ktNameSpace scope;
    ktParameter<double> length = 1.0 / 3;
    EXPECT_EQ(Assign("s", "length", length).Str(), "s.length=0.3333333333333333");
    length.SetExpression(&scope, "max(a,b)");
    EXPECT_EQ(Assign("s", "length", length).Str(), "s.length=max(a,b)");
    EXPECT_EQ(Call("s", "set", length).Str(), "s.set(\"max(a,b)\")");
    length.SetExpression(&scope, "1;app.exit()");
    EXPECT_EQ(Assign("s", "length", length).Str(), "s.length=\"1;app.exit()\"");
}

TEST_F(Statements, RefuseAFormulaThatCannotBeEvaluatedOnlyWhereItsValueIsWanted) {
    Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(a); v.addvariable(b); "
       "v.setvariable(b,a+1)");
    for (const auto& [formula, reason] : {std::pair{"2*later", "undefined variable later"}, {"1/0", "1/0"}}) {
        Do(Call("v", "setvariable", Verbatim("a"), formula).Str());
        EXPECT_THAT(FailureOf("v.getvariable(b)"), testing::HasSubstr(reason));
    }
    Do("v.setvariable(a,2*later); v.addvariable(later); v.setvariable(later,4)");
    EXPECT_EQ(Do("v.getvariable(b)"), "9");

    EXPECT_THAT(FailureOf("v.setvariable(c,1)"), testing::HasSubstr("Variable c not found"));
    EXPECT_THAT(FailureOf("v.setvariable(later,\"8//2\")"), testing::HasSubstr("must not contain"));
    EXPECT_EQ(Do("v.getvariable(b)"), "9");
}

TEST_F(Statements, AParameterNamesItselfAndItsOwnerWithItsFault) {
    ktNameSpace scope;
    ktParameter<double> length;
    length.SetExpression(&scope, "");
    EXPECT_FALSE(length.CheckEvaluates("length", "arm"));
    EXPECT_THAT(TakeError(), testing::HasSubstr("length of \"arm\": A blank has no value"));
    EXPECT_EQ(lines.warnings, "");
    length.SetExpression(&scope, "2*w");
    EXPECT_FALSE(length.CheckEvaluates("length", "arm"));
    EXPECT_THAT(TakeError(), testing::ContainsRegex("length of \"arm\".*undefined variable w"));
}

}  // namespace
