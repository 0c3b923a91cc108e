#include <numbers>
#include <optional>

#include "common/objects/ktchecksum.h"
#include "support/errors.h"
#include "variables.h"

namespace {

using namespace std::complex_literals;
using testing::ElementsAre;

class Scopes : public testing::Test {
protected:
    Scopes() { inner.setParent(&outer); }
    void TearDown() override { EXPECT_EQ(lines.warnings, ""); }
    std::string TakeWarnings() { return std::exchange(lines.warnings, ""); }

    CapturedLines lines;
    ktNameSpace outer;
    ktNameSpace inner;
};

TEST_F(Scopes, CodesNameTheScopeAndAPositionThatNeverMoves) {
    ktNamedVariable* hidden = Define(outer, "a", "1");
    ktNamedVariable* b = Define(outer, "b", "2");
    Define(inner, "a", "3");
    EXPECT_EQ(inner.FindVariable("a", true), 0);
    EXPECT_EQ(inner.FindVariable("b", false), -1);
    delete hidden;
    EXPECT_EQ(inner.FindVariable("b", true), 0x10001);
    EXPECT_EQ(inner.GetVariable(0x10000), nullptr);
    EXPECT_EQ(inner.GetVariable(0x20001), b);
}

TEST_F(Scopes, EmptiedSlotsAreUsedAgainBeforeCodesOverflow) {
    for (int i = 0; i < ktNameSpace::kParentStep + 10; ++i) delete new ktNamedVariable(&inner);
    ktNamedVariable* late = Define(inner, "late", "1");
    EXPECT_EQ(inner.GetVariable(inner.FindVariable("late")), late);
}

TEST_F(Scopes, NamesMustBeValidAndUnique) {
    Define(inner, "taken", "1");
    ktNamedVariable* variable = Define(inner, "x_1", "1");
    for (const char* name : {"taken", "1x", "_x", "a b", "a.b", "sin", "if", "real"})
        EXPECT_FALSE(variable->SetName(name)) << name;
    EXPECT_EQ(variable->GetName(), "x_1");
}

TEST_F(Scopes, OnlyTrueVariablesOfAnExpressionAreLookedUp) {
    Define(outer, "sum", "2");
    Define(outer, "i", "3");
    Define(outer, "λ0", "1.5");
    const std::pair<const char*, std::complex<double>> cases[] = {
        {"sum(k=1:4,k)", 10}, {"sum+prod (k=1:sum,k)", 4}, {"sum(i=1:i,i)+i", 9},
        {"2*λ0", 3},          {"1e2+2.E1+3j", 120. + 3i},  {"abs(_PI)", std::numbers::pi}};
    for (const auto& [text, value] : cases) {
        ktNamedVariable formula(&inner, ktNamedVariable::kUnregistered);
        formula.SetExpression(text);
        EXPECT_EQ(formula.GetValue(), value) << text;
    }
}

TEST_F(Scopes, AFormulaFollowsValuesAndNames) {
    ktNamedVariable* a = Define(outer, "a", "1");
    Define(outer, "b", "a*2");
    ktNamedVariable* result = Define(inner, "result", "b+a");
    EXPECT_EQ(result->GetValue(), 3.);
    a->SetValue(2);
    EXPECT_EQ(result->GetValue(), 6.);
    a->SetExpression("1+2");
    EXPECT_EQ(result->GetValue(), 9.);

    ktNamedVariable* hiding = Define(inner, "a", "100");
    EXPECT_EQ(result->GetValue(), 106.);
    hiding->SetName("b");
    EXPECT_EQ(result->GetValue(), 103.);
    delete hiding;
    EXPECT_EQ(result->GetValue(), 9.);
}

TEST_F(Scopes, AFormulaFollowsAVariableThatRaisesNoEvents) {
    auto* z = new ktNamedVariable(&outer, ktNamedVariable::kNotProperty);
    z->SetName("Z");
    ktNamedVariable* result = Define(inner, "result", "2*Z");
    for (double position : {1., 1 + 1e-15, 2.}) {
        z->SetValue(position);
        EXPECT_EQ(result->GetValue(), 2 * position);
    }
}

TEST_F(Scopes, AParentMayBeReplacedOrDieFirst) {
    Define(outer, "a", "1");
    ktNamedVariable* result = Define(inner, "result", "a+1");
    EXPECT_EQ(result->GetValue(), 2.);
    {
        ktNameSpace other;
        Define(other, "a", "5");
        inner.setParent(&other);
        EXPECT_EQ(result->GetValue(), 6.);
    }
    EXPECT_EQ(inner.getParent(), nullptr);
    EXPECT_EQ(result->GetValue(), 1.);
    EXPECT_EQ(TakeWarnings(), "Variable result = a+1 refers to undefined variable a\n");
}

TEST_F(Scopes, AScopeCannotBecomeItsOwnAncestor) {
    outer.setParent(&inner);
    EXPECT_NE(TakeError(), "");
    EXPECT_EQ(inner.FindVariable("missing"), -1);
}

TEST_F(Scopes, ACircleIsReportedOnceAndCutWithZero) {
    ktNamedVariable* x = Define(inner, "x", "y+1");
    ktNamedVariable* y = Define(inner, "y", "x+10");
    EXPECT_EQ(x->GetValue(), 11.);
    EXPECT_EQ(y->GetValue(), 10.);
    EXPECT_EQ(TakeWarnings(), "Variable x = y+1 is directly or indirectly circular\n");
    y->SetExpression("2+2");
    EXPECT_EQ(x->GetValue(), 5.);
}

TEST_F(Scopes, AllThatDependOnACircleOrOnAnEmptyVariableAreFaultyUntilItIsMended) {
    ktNamedVariable* x = Define(inner, "x", "y+1");
    ktNamedVariable* y = Define(inner, "y", "x+10");
    ktNamedVariable* last = Define(inner, "last", "2*x");
    for (const char* text : {"x+10", "", "x-x"}) {
        y->SetExpression(text);
        for (const ktNamedVariable* each : {last, y, x, last}) {
            EXPECT_THAT(each->GetFault().Str(), testing::HasSubstr(*text ? "circular" : "Variable y has no value"));
            Define(outer, "", "1");  // time goes on
        }
    }
    y->SetValue(0);  // what it counted as in the circle
    EXPECT_EQ(last->GetFault(), "");
    EXPECT_EQ(last->GetValue(), 2.);
    TakeWarnings();
}

TEST_F(Scopes, WithinItsOwnDefinitionANameIsThatOfTheScopeAround) {
    Define(outer, "len", "30");
    ktNamedVariable* length = Define(inner, "len", "len+100");
    EXPECT_EQ(length->GetValue(), 130.);
    EXPECT_EQ(Define(inner, "result", "2*len")->GetValue(), 260.);
    inner.setParent(nullptr);
    EXPECT_THAT(length->GetFault().Str(), testing::HasSubstr("circular"));
    TakeWarnings();
}

TEST_F(Scopes, DefinitionsMayBeNestedToAnyDepth) {
    constexpr int kDepth = 10000;
    ktNamedVariable* first = Define(inner, "v0", "0");
    ktNamedVariable* last = nullptr;
    for (int i = 1; i <= kDepth; ++i) last = Define(inner, ktFormat("v%d", i), ktFormat("v%d+1", i - 1));
    EXPECT_EQ(last->GetValue().real(), kDepth);
    first->SetValue(1);
    EXPECT_EQ(last->GetValue().real(), kDepth + 1);
}

TEST_F(Scopes, UndefinedNamesAreListedAndCountAsZero) {
    ktNamedVariable formula(&inner, ktNamedVariable::kUnregistered);
    formula.SetExpression("p+q+p+1");
    EXPECT_EQ(formula.GetValue(), 1.);
    ktNameSpace unrelated;
    Define(unrelated, "p", "1");
    EXPECT_EQ(formula.GetValue(), 1.);
    EXPECT_EQ(TakeWarnings(), "Expression \"p+q+p+1\" refers to undefined variables p, q\n");
    Define(outer, "p", "1");
    Define(outer, "q", "2");
    EXPECT_EQ(formula.GetValue(), 5.);
}

TEST_F(Scopes, EvaluationLeavesAPendingErrorAlone) {
    error.set("stopped");
    error.code = kErrorUserAbort;
    EXPECT_EQ(Define(inner, "good", "1+2")->GetValue(), 3.);
    EXPECT_EQ(Define(inner, "bad", "1+")->GetValue(), 0.);
    EXPECT_EQ(TakeWarnings(), "Variable bad = 1+ could not be evaluated: parse error\n");
    EXPECT_EQ(error.code, kErrorUserAbort);
    EXPECT_EQ(TakeError(), "stopped");
}

TEST_F(Scopes, AValueIsShownWithEightDigitsAndStoredWithAll) {
    const char* cases[][3] = {{"1234567890", "1234567890", "1234567890"},
                              {"2.50", "2.5", "2.5"},
                              {"1e10", "1e+10", "1e+10"},
                              {"(1,2)", "(1, 2)", "(1, 2)"},
                              {"0.1234567891", "0.12345679", "0.1234567891"}};
    ktNamedVariable* variable = Define(inner, "x", "1+1");
    for (const auto& [given, shown, stored] : cases) {
        EXPECT_TRUE(variable->SetValue(given));
        EXPECT_FALSE(variable->SetValue("nan"));
        EXPECT_EQ(variable->GetValueString(), shown);
        EXPECT_EQ(variable->GetExpression(), stored);
    }
}

TEST_F(Scopes, TheChecksumCoversTheTextAndTheValuesUsed) {
    ktNamedVariable* a = Define(outer, "a", "1");
    ktNamedVariable* result = Define(inner, "result", "a*0");
    result->GetValue();
    a->SetValue(2. + 3i);
    CheckSum sum, expected;
    result->AppendCheckSum(sum, ktNamedVariable::kRealParts);
    a->AppendCheckSum(sum, ktNamedVariable::kComplexValues);
    expected.Append("a*0");
    expected.Append(2.);
    expected.Append(2. + 3i);
    EXPECT_EQ(sum, expected);
}

/// Notes each event with the value that a variable has at that moment.
struct Observer : ktEventListener {
    Observer(ktNameSpace& scope, const ktNamedVariable* watched) : watched(watched) {
        ListenTo(scope.GetEventSource(), KTEVT_NAME_SPACE_VARIABLE_WILL_CHANGE);
        ListenTo(scope.GetEventSource(), KTEVT_NAME_SPACE_VARIABLE_CHANGED);
    }
    void OnEvent(ktEvent& event, int) override {
        const char* when = event.id == KTEVT_NAME_SPACE_VARIABLE_CHANGED ? "after " : "before ";
        seen.push_back(when + watched->GetValueString().Str());
    }

    const ktNamedVariable* watched;
    std::vector<std::string> seen;
};

TEST_F(Scopes, ListenersSeeTheOldValueBeforeAndTheNewOneAfter) {
    ktNamedVariable* a = Define(outer, "a", "1");
    Observer above(outer, a);
    Observer below(inner, Define(inner, "result", "10*a"));
    a->SetValue(2);
    (new ktNamedVariable(&outer, ktNamedVariable::kNotProperty))->SetValue(1);
    inner.setParent(nullptr);
    a->SetValue(3);
    EXPECT_THAT(above.seen, ElementsAre("before 1", "after 2", "before 2", "after 3"));
    EXPECT_THAT(below.seen, ElementsAre("after 20"));
}

TEST_F(Scopes, ASnapshotStandsInForThePresent) {
    ktNamedVariable* changed = Define(outer, "changed", "1");
    ktNamedVariable* removed = Define(outer, "removed", "changed*10");
    ktNamedVariable* result = Define(inner, "result", "changed+removed");
    std::optional<ktNameSpaceSnapshot> snapshot(&outer);
    changed->SetValue(2);
    delete removed;
    Define(outer, "removed", "100");
    Define(outer, "added", "0");
    EXPECT_EQ(result->GetValue(), 102.);

    snapshot->Restore();
    EXPECT_EQ(result->GetValue(), 11.);
    EXPECT_EQ(outer.FindVariable("added"), -1);
    snapshot->Unrestore();
    EXPECT_EQ(result->GetValue(), 102.);

    snapshot->Restore();
    EXPECT_EQ(result->GetValue(), 11.);
    snapshot.reset();
    EXPECT_EQ(result->GetValue(), 102.);
    EXPECT_EQ(outer.GetVariable(outer.FindVariable("changed")), changed);
}

TEST(Snapshot, MayOutliveItsNameSpaceWhileRestored) {
    auto scope = std::make_unique<ktNameSpace>();
    ktNamedVariable* setAside = Define(*scope, "a", "1");
    ktNameSpaceSnapshot snapshot(scope.get());
    setAside->SetValue(2);
    snapshot.Restore();
    delete setAside;
    EXPECT_EQ(scope->GetVariable(0)->GetValue(), 1.);
    scope.reset();
}

}  // namespace
