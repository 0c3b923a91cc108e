/*
 * Checks how statement text is taken apart into arguments, a trailing call and the two sides of an
 * assignment. Quotes and brackets shield the separators inside them. Failures leave a message that
 * TakeError fetches, so an expected message is taken before the next can arise.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/commands/ktcommand.h"
#include "support/errors.h"

namespace {

using Texts = std::vector<KTString>;

TEST(Arguments, AreSplitTrimmedAndUnquoted) {
    // An empty text has no arguments, but a lone comma separates two empty ones. Backslash
    // sequences are replaced only within quotes: the unquoted C:\new keeps its backslash.
    const std::pair<const char*, Texts> cases[] = {
        {"", {}},
        {",", {"", ""}},
        {" a ,\t\"b,c\" ,d,", {"a", "b,c", "d", ""}},
        {R"("x\",\n",y)", {"x\",\n", "y"}},
        {R"("C:\\",C:\new)", {"C:\\", "C:\\new"}},
    };
    for (const auto& [text, expected] : cases) {
        const KTCommandArgList call(text);
        Texts found;
        for (int i = 1; i <= call.nargs(); ++i) found.push_back(call[i].Text());
        EXPECT_EQ(found, expected) << text;
    }
}

TEST(Arguments, ConvertOrReport) {
    const KTCommandArgList call("1.55e1,2*w");
    EXPECT_EQ(call[1].to_int(), 15);
    EXPECT_EQ(call[1].to_double(), 15.5);
    EXPECT_EQ(call[2].to_double(), 0);
    EXPECT_EQ(TakeError(), "parse error: \"2*w\" is no number\n");
    EXPECT_STREQ(call[3].to_charp(), "0");
    EXPECT_EQ(call[4].to_int(), 0);
    EXPECT_EQ(TakeError(), "insufficient arguments\n");
    call[0];
    EXPECT_THAT(TakeError(), testing::HasSubstr("KTCommandArgList::operator[]"));
}

TEST(ParseFunc, FindsTheLastCall) {
    // Only a call at the very end counts, so a.f(1).y is all name. The list keeps quotes and
    // escapes, which KTCommandArgList would remove.
    const std::tuple<const char*, const char*, const char*, Texts> cases[] = {
        {" a.b ( 1, (2,3) ) ", "a.b", "1, (2,3)", {"1", "(2,3)"}},
        {"a.f(1).y", "a.f(1).y", "", {}},
        {"f(1).g()", "f(1).g", "", {}},
        {R"x(f(",(\\",))x", "f", R"(",(\\",)", {R"(",(\\")", ""}},
    };
    for (const auto& [text, expectedName, expectedText, expectedList] : cases) {
        KTString name, argText;
        ParseFunc(name, argText, text);
        EXPECT_EQ(name, expectedName);
        EXPECT_EQ(argText, expectedText);
        List<KTString> args = {"stale"};
        // With name as both source and result, the text must be read before it is overwritten.
        name = text;
        ParseFunc(name, args, name);
        EXPECT_EQ(name, expectedName);
        EXPECT_EQ(Texts(args.begin(), args.end()), expectedList) << text;
    }
}

TEST(ParseAssignment, SplitsAtTheFirstEqualsSignOutsideQuotes) {
    KTString lhs, rhs;
    EXPECT_FALSE(ParseAssignment(lhs, rhs, R"(f("a=b"))"));
    EXPECT_TRUE(ParseAssignment(lhs, rhs, R"( x = "a=b")"));
    EXPECT_EQ(lhs, "x");
    EXPECT_EQ(rhs, R"( "a=b")");
    // An empty left side still counts as an assignment, but leaves an error.
    EXPECT_TRUE(ParseAssignment(lhs, rhs, "=5"));
    EXPECT_EQ(TakeError(), "parse error\n");
}

}  // namespace
