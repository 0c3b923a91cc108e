#include "common/commands/statement.h"

#include "common/commands/ktcommand.h"
#include "common/parameters/ktnamespace.h"
#include "support/scriptedproject.h"

namespace {

using Statements = ScriptedProject;

TEST_F(Statements, CarryAnyTextAndEveryDigit) {
    const KTString name = "a \"b\", (c); d";
    Do(Call("p", "addsubnode", Verbatim("ktVariablesNode"), name).Str() + "; Ref& v = p.subnodes[1]");
    EXPECT_THAT(Do("v.nodename"), testing::HasSubstr(name.Str()));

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

}  // namespace
