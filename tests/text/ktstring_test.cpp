/*
 * Pins down the rules of the string class, its regular expressions and its tokenizer, chiefly at
 * the edges: null against empty, positions outside the text, overlapping matches and bytes beyond
 * ASCII. The editing methods change their own object and return it for chaining, so tests that
 * start from a constant string edit a copy. Two tests capture standard error before the faulty
 * call, because that is where a bad index or pattern is reported.
 */
#include "common/text/ktstring.h"

#include <gmock/gmock.h>

#include <climits>

#include "common/text/ktregex.h"
#include "common/text/tokenizer.h"

using testing::ElementsAre;

namespace {

// Has the type const char*, so that the overload for C strings is chosen where a bare nullptr
// could fit others.
const char* const kNull = nullptr;

TEST(KTString, NullDiffersFromEmpty) {
    const KTString never;
    EXPECT_TRUE(never.IsNull());
    EXPECT_TRUE(never.Copy().IsNull());
    EXPECT_STREQ(never, "");
    // Four ways to a string that is empty yet defined, even from a null pointer or from two null
    // strings. Equality does not tell the two states apart; IsNull does.
    for (const KTString& empty : {KTString(""), KTString(kNull), never + never, KT_Replicate('x', 0)}) {
        EXPECT_TRUE(empty.IsDefined());
        EXPECT_TRUE(empty.Empty());
        EXPECT_EQ(empty, never);
    }
}

TEST(KTString, JoinsEveryKindOfText) {
    const KTString word = "wave";
    // Before(2) stops ahead of position 2 and gives "wa", whereas Through(0) below includes its
    // position. Adding a null pointer adds nothing.
    EXPECT_EQ("<" + word + ' ' + word.Before(2) + std::string("!") + kNull, "<wave wa!");
    EXPECT_EQ(word.From(2) + word.Through(0), "vew");
    EXPECT_EQ(KTString().Prepend("ab").Prepend('-', 2).Append('+', 3), "--ab+++");
    EXPECT_EQ(KT_Replicate(word, 2), "wavewave");
}

TEST(KTString, TakesPiecesOfItself) {
    const std::string half(40, 'a');
    KTString text = half + "b";
    // Source and target are the same string in each step of this test, so the source has to be
    // read before its buffer is changed or released.
    text += text;
    EXPECT_EQ(text, half + "b" + half + "b");
    text = text.After('b');
    EXPECT_EQ(text, half + "b");
    // The text is 41 long, so From(39) is "ab"; put in at 1 it yields "aab", the other 39 letters
    // and the b.
    text.Insert(1, text.From(39));
    EXPECT_EQ(text, "aab" + half.substr(1) + "b");
    // Now 43 long, the text is replaced by its own last two characters, "ab".
    text = text.Chars() + 41;
    text.sprintf("%s-%s", text.Chars(), text.Chars());
    EXPECT_EQ(text, "ab-ab");
}

TEST(KTString, EditsStayWithinTheString) {
    const KTString abc = "abc";
    // Insert clips its position: 99 becomes the end and -1 the start.
    EXPECT_EQ(abc.Copy().Insert(99, "x").Insert(-1, "y"), "yabcx");
    // Replace overwrites and keeps the length: from 1 there is room for two letters of XYZ. A
    // shorter new text limits it too, so in the next line only one letter changes.
    EXPECT_EQ(abc.Copy().Replace(1, 5, "XYZ"), "aXY");
    EXPECT_EQ(abc.Copy().Replace(0, 3, "X"), "Xbc");
    EXPECT_EQ(abc.Copy().Replace(3, 1, "X").Replace(-1, 1, "X"), "abc");
    // Del does not clip; a range that is not wholly inside deletes nothing. With INT_MAX the sum
    // of position and count would overflow an int, so the range test has to do without it.
    EXPECT_EQ(abc.Copy().Del(1, 3).Del(-1, 1).Del(1, INT_MAX).Remove(7), "abc");
    EXPECT_EQ(abc.Copy().Del('b').Del("q"), "ac");
    EXPECT_EQ(abc.Copy().Remove(1).RemoveLast().RemoveLast(), "");
}

TEST(KTString, ReportsABadIndexAndChangesNothing) {
    KTString text = "abc";
    testing::internal::CaptureStderr();
    // Index 3 is the place of the terminator. The write has to go elsewhere, or the text would
    // lose its end.
    text[3] = 'x';
    EXPECT_EQ(text.Elem(-1), 0);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "KTString: invalid index\nKTString: invalid index\n");
    EXPECT_STREQ(text, "abc");
}

TEST(KTString, SearchesForwardsAndBackwards) {
    const KTString text = "abcabc";
    // A negative start searches backwards, and -1 lets a match end with the string. With -2 it
    // must end one character earlier, which excludes the "bc" at 4 and finds the one at 1.
    const struct {
        const char* pattern;
        int start;
        int position;
    } cases[] = {{"bc", 0, 1},   {"bc", 2, 4}, {"bc", 5, -1}, {"bc", 99, -1}, {"bc", -1, 4},     {"bc", -2, 1},
                 {"bc", -5, -1}, {"a", -6, 0}, {"a", -7, -1}, {"", 0, -1},    {"a", INT_MIN, -1}};
    for (const auto& c : cases) EXPECT_EQ(text.Index(c.pattern, c.start), c.position) << c.pattern << ' ' << c.start;

    EXPECT_EQ(text.Index("CA", 0, KTString::ignoreCase), 2);
    EXPECT_EQ(text.Index("CA", 0, KTString::exact), -1);
    // Given a compare mode, an empty pattern matches at the start position; the plain search above
    // finds none.
    EXPECT_EQ(text.Index("", 1, KTString::exact), 1);
    EXPECT_EQ(text.Search(3, 5, 'c'), -1);
    EXPECT_EQ(text.Last('a'), 3);
    EXPECT_EQ(text.First('\0'), 6);
    // Freq counts overlapping places, here 0, 1 and 2, whereas GSub steps over each match.
    EXPECT_EQ(KTString("aaaa").Freq("aa"), 3);
}

TEST(KTString, TestsAtAPosition) {
    const KTString text = "hello";
    EXPECT_TRUE(text.Contains("lo", -1));
    EXPECT_TRUE(text.Contains('e', 1));
    EXPECT_FALSE(text.Contains("lo", 2));
    EXPECT_TRUE(text.Contains("ELL", KTString::ignoreCase));
    EXPECT_FALSE(text.Contains(""));
    // Matches wants the pattern to fill everything from the position to the end, so "ll" fails by
    // the o left over. With -2 the text ends at its last but one character, leaving "hell".
    EXPECT_TRUE(text.Matches("llo", 2));
    EXPECT_TRUE(text.Matches("hell", -2));
    EXPECT_FALSE(text.Matches("ll", 2));
}

TEST(KTString, CutsPiecesAroundAPattern) {
    const KTString text = "a.b.c";
    EXPECT_EQ(text.Before('.'), "a");
    EXPECT_EQ(text.Through(".b"), "a.b");
    EXPECT_EQ(text.After('.'), "b.c");
    EXPECT_EQ(text.From('.', -1), ".c");
    // The second number is the last position, not a length.
    EXPECT_EQ(text.SubString(2, 4), "b.c");
    EXPECT_EQ(KTString("  x  ").Strip(KTString::both), "x");
    EXPECT_EQ(KTString("  x  ").Strip(), "  x");
    for (const KTSubString none : {text.Before('x'), text.Through('x'), text.After('x'), text.From('x'), text.At('x'),
                                   text.At(4, 2), text.At(-1, 2), text.At(1, INT_MAX), text.After(INT_MAX)})
        EXPECT_EQ(none, "");
}

TEST(KTString, SubstitutesWithoutOverlap) {
    KTString text = "aaaaa";
    // The search goes on behind each replacement: two pairs change and the fifth letter stays. The
    // a of a new "ba" is not searched again.
    EXPECT_EQ(text.GSub("aa", "ba"), 2);
    EXPECT_EQ(text, "babaa");
    EXPECT_EQ(text.GSub("", "x"), 0);
    text = "x12y-3";
    EXPECT_EQ(text.GSub(KTRegexInt, "#"), 2);
    // This pattern also matches the empty string, which would never use up any text, so nothing is
    // replaced.
    EXPECT_EQ(text.GSub(KTRegex("z*"), "endless"), 0);
    EXPECT_EQ(text, "x#y#");
}

TEST(KTString, OrdersBytesAsUnsigned) {
    // In UTF-8 é begins with a byte above 0x7F, which a signed char would take for negative and
    // sort before z.
    EXPECT_LT(KTString("z"), "é");
    EXPECT_LT(FCompare("z", "é"), 0);
    EXPECT_LT(FCompare("ab", "ABC"), 0);
    EXPECT_LT(FCompare("a", "_"), 0);  // letters compare as capitals
    EXPECT_EQ(KTString("Gain").CompareTo("gAIN", KTString::ignoreCase), 0);
    EXPECT_TRUE("abc" == KTString("abc"));
}

TEST(KTString, ChangesTheCaseOfAsciiOnly) {
    EXPECT_EQ(Upcase("µm é"), "µM é");
    EXPECT_EQ(Downcase("ÉA"), "Éa");
    // Digits and apostrophes continue a word; a space or a hyphen ends it.
    EXPECT_EQ(Capitalize("hELLO wORLD it'S a1B-c"), "Hello World It's A1b-C");
}

TEST(KTString, FormatsAnyLength) {
    for (const int length : {0, 511, 512, 5000}) {
        const std::string text(length, 'x');
        EXPECT_EQ(ktFormat("%s", text.c_str()), text);
    }
}

TEST(KTString, DuplicatesCStrings) {
    EXPECT_STREQ(strdupnew(ktMicronsString).get(), "\xC2\xB5m");
    EXPECT_EQ(strdupnew(nullptr), nullptr);
}

TEST(KTRegex, UsesEmacsSyntax) {
    const KTString text = "x = -1.5e-3; (y|z)";
    EXPECT_EQ(text.At(KTRegexDouble), "-1.5e-3");
    EXPECT_EQ(text.Index(KTRegexAlpha, -1), 16);
    // In this syntax plain parentheses and bars are ordinary characters; with a backslash they
    // group and separate alternatives.
    EXPECT_EQ(text.At(KTRegex("(y|z)")), "(y|z)");
    EXPECT_EQ(text.At(KTRegex(R"(\(q\|z\))")), "z");
    EXPECT_TRUE(KTString("_a1").Matches(KTRegexIdentifier));
    EXPECT_FALSE(KTString("a-1").Matches(KTRegexIdentifier));
}

TEST(KTString, ThePrimitivesOfDerivedClassesKeepToTheirLengths) {
    struct Derived : KTString {
        using KTString::_gsub, KTString::KTString, KTString::Match;
    } text("a1b22");
    // The second number is where the text ends: up to 3 it is exactly "1b", up to 4 the exact
    // match fails. The last one cuts the pattern to two characters, so its x is not compared.
    EXPECT_EQ(text.Match(1, 3, true, "1bx", 2), 2);
    EXPECT_EQ(text.Match(1, 4, true, "1b"), -1);
    EXPECT_EQ(text.Match(-1, 4, false, "b2"), 2);
    // Both texts are cut to one character, so each 2 becomes 3 and leaves "a1b33", with the two
    // integers replaced next.
    EXPECT_EQ(text._gsub("2x", 1, "3y", 1), 2);
    EXPECT_EQ(text._gsub(KTRegexInt, "#", -1), 2);
    EXPECT_STREQ(text, "a#b#");
}

TEST(KTRegex, AFaultyPatternIsReportedAndMatchesNothing) {
    testing::internal::CaptureStderr();
    const KTRegex faulty("\\(a", true);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::StartsWith("KTRegex: "));
    EXPECT_FALSE(KTString("(a").Contains(faulty));
}

TEST(KTStringTokenizer, GivesNoEmptyTokens) {
    EXPECT_THAT(KTStringTokenizer("a=(b)", "=()|", true), ElementsAre("a", "=", "(", "b", ")"));
    EXPECT_THAT(KTStringTokenizer("a b", ""), ElementsAre("a b"));

    // Neither the leading delimiter nor two in a row give an empty token, so an empty result can
    // only mean the end.
    KTStringTokenizer tokens("=a=(bc", "=(");
    EXPECT_EQ(tokens.GetNextToken(), "a");
    EXPECT_EQ(tokens.GetNextToken(), "bc");
    EXPECT_FALSE(tokens.HasMoreTokens());
    EXPECT_EQ(tokens.GetNextToken(), "");
}

}  // namespace
