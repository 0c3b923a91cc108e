/*
 * Checks small records and helpers used around the geometry code: tensors, a polynomial, tick
 * steps and calculation messages. Tensor components count from 1, with xx, yy and zz first and the
 * off-diagonal ones after them. Messages pass through set, which echoes them unless silent, and
 * Present, which shows the collected lines and empties the store.
 */
#include "common/geometry/calcdiagnostics.h"
#include "common/geometry/ticksteps.h"
#include "common/parameters/tensors.h"
#include "geometrysupport.h"
#include "support/errors.h"

TEST(Tensors, FollowVariablesUntilSomethingIsAdded) {
    Variables names(2);
    ktParameter<double> index;
    index.SetExpression(&names, "w");
    DStensor tensor(index);
    names.w->SetValue(3.0);
    EXPECT_EQ(tensor[3].GetValue(), 3);
    // Adding replaces the link to w by a number: 3 + 0.5 = 3.5 stays when w becomes 4.
    tensor += 0.5;
    names.w->SetValue(4.0);
    EXPECT_EQ(tensor[2].GetValue(), 3.5);

    // A difference of 1e-11 still counts as isotropic, 1e-9 doesn't.
    tensor.yy += 1e-11;
    EXPECT_TRUE(IsIsotropic(tensor));
    tensor.zz += 1e-9;
    EXPECT_FALSE(IsIsotropic(tensor));
}

TEST(Tensors, OffDiagonalComponentsStayZero) {
    CStensor tensor(std::complex(1.0, 0.0));
    tensor[5] = 7;
    // The value written to component 5 must not surface in a newly made tensor.
    EXPECT_EQ(CStensor()[4], 0.0);
    EXPECT_TRUE(IsIsotropic(tensor));
    tensor[2] += std::complex(0.0, 2e-10);
    EXPECT_FALSE(IsIsotropic(tensor));
}

TEST(Tensors, ComponentsAreFoundByName) {
    // The prefix ignores case but the component letters don't. Letters after the first two are
    // ignored, so dnyyz reads as yy; 0 means no match.
    const std::pair<const char*, int> cases[] = {{"DNxx", 1}, {"dnyyz", 2}, {"dnyz", 6}, {"dnXX", 0},
                                                 {"rixx", 0}, {"dnx", 0},   {"d", 0}};
    for (const auto& [name, index] : cases) EXPECT_EQ(getSTensorIdx(name, "dn"), index) << name;
}

TEST(Polynomial, HasItsLowestPowerFirst) {
    const double coefficients[] = {1, 3, 0, 2};
    // 1 + 3 * 2 + 0 * 4 + 2 * 8 = 23. The second argument is the highest power, not the number of
    // coefficients.
    EXPECT_EQ(poly(2, 3, coefficients), 23);
    EXPECT_EQ(poly(2, 0, coefficients), 1);
}

TEST(TickSteps, AreRoundAndAlwaysPositive) {
    const struct {
        double span, count, step;
    } cases[] = {{10, 5, 2},       {1, 5, 0.2}, {7, 10, 1}, {100, 4, 20},
                 {3e-9, 6, 5e-10}, {0, 5, 1},   {5, 0, 1},  {INFINITY, 5, 1}};
    // 100 / 4 = 25 becomes the round step 20. A zero span, zero count or infinite span falls back
    // to 1.
    for (const auto& c : cases) EXPECT_EQ(vzIncrement(c.span, c.count), c.step) << c.span;

    const std::pair<double, int> minors[] = {{2, 4},    {5, 5},    {0.25, 5}, {-20, 4},
                                             {0.07, 7}, {9.99, 5}, {0, 5},    {NAN, 5}};
    // The leading digits decide, not the sign or power of ten: -20 gives 4 like 2, while 0.25
    // gives 5.
    for (const auto& [step, count] : minors) EXPECT_EQ(vzSubIncrement(step), count) << step;
}

TEST(CalcDiagnostics, ShowsEachEntryOnceAndEchoesEvery) {
    CapturedLines captured;
    CalcDiagnostics diagnostics;
    // The argument itself contains %s, which must come through as plain text.
    for (int i = 0; i < 2; ++i) diagnostics.set("%s", "100%s lost\n");
    diagnostics.set("one \n two\n\n");
    std::vector<std::string> shown;
    diagnostics.Present([&](const std::vector<std::string>& lines) { shown = lines; });
    // The repeated entry appears once here but twice in the warnings.
    EXPECT_EQ(shown, (std::vector<std::string>{"100%s lost", "one ", " two", ""}));
    EXPECT_EQ(captured.warnings, "100%s lost\n100%s lost\none \n two\n\n");
    EXPECT_TRUE(diagnostics.GetLines().empty());
}

TEST(CalcDiagnostics, SilentLevelOnlyCollects) {
    CapturedLines captured;
    CalcDiagnostics diagnostics;
    diagnostics.level = CalcDiagnostics::Silent;
    diagnostics.set("frag");
    // Without a line break, the next text continues the same line.
    diagnostics.set("ment");
    EXPECT_EQ(diagnostics.GetLines(), std::vector<std::string>{"fragment"});
    diagnostics.Present([](const auto&) { ADD_FAILURE(); });
    // Present empties the store even when it shows nothing.
    EXPECT_TRUE(diagnostics.GetLines().empty());
    EXPECT_EQ(captured.warnings, "");
}
