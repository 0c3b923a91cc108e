/*
 * Checks the helpers that trim, pad, uncomment and split text. Those for char buffers edit in
 * place, so the tests give them arrays instead of literals.
 */
#include "common/text/splittext.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Copies the linked list into a vector while first still owns the nodes. The count reported by
// sliceup is the index of the last slice, one less than their number.
std::vector<std::string> Slices(const char* text, const char* pattern) {
    int count = -1;
    const auto first = sliceup(text, pattern, count);
    std::vector<std::string> slices;
    for (const StringTok* node = first.get(); node; node = node->next.get()) slices.push_back(node->str.Str());
    EXPECT_EQ(count + 1, std::ssize(slices));
    return slices;
}

TEST(SplitText, TrimsAndPads) {
    char text[16] = " \tµm 00 ";
    RemoveLeadSpace(text);
    EXPECT_STREQ(text, "µm 00 ");
    minimisestring(text, '0');
    EXPECT_STREQ(text, "µm");

    char field[8] = "a b ";
    // The final blank gives way to the filler: three characters and four dots make 7, which leaves
    // room for the terminator.
    maximisestring(field, '.', 7);
    EXPECT_STREQ(field, "a b....");

    KTString line = "\r\n a b\t\n";
    minimisestring(line);
    EXPECT_EQ(line, "a b");
}

TEST(SplitText, RemovesCommentsAndJoinsLines) {
    KTString text = "a//x\nb/c\r\nd//y";
    RemoveComments(text);
    EXPECT_EQ(text, "ab/c\rd");
}

TEST(SplitText, ParsesAFunctionCall) {
    // The result is the position behind the call: two blanks and ten characters give 12. It is 0
    // for an unclosed or detached parenthesis. Name and arguments are cut to 7 characters to fit
    // their buffers.
    const struct {
        const char* text;
        int result;
        const char* name;
        const char* args;
    } cases[] = {{"  f(g(1), 2)+3", 12, "f", "g(1), 2"},
                 {"plain", 5, "plain", ""},
                 {"much_too_long(123456789)", 24, "much_to", "1234567"},
                 {"f(g(1)", 0, "f", ""},
                 {"f (1)", 0, "", ""}};
    for (const auto& c : cases) {
        char name[8] = "old", args[8] = "old";
        EXPECT_EQ(parsefunc(c.text, name, args, sizeof name), c.result) << c.text;
        EXPECT_STREQ(name, c.name);
        EXPECT_STREQ(args, c.args);
    }
}

TEST(SplitText, SlicesOutsideQuotesAndBrackets) {
    EXPECT_THAT(Slices("  a   \"b c\",f(1,(2,3));rest", "% %,%,;%"),
                ElementsAre("  ", "a", "\"b c\"", "f(1,(2,3))", "rest"));
    // The first slice is what precedes the first token, here nothing; the double comma leaves an
    // empty one.
    EXPECT_THAT(Slices("a,,b", "%,%,%,%,"), ElementsAre("", "a", "", "b"));
    EXPECT_THAT(Slices("[a,b", "%,%"), ElementsAre("", "[a,b"));
}

}  // namespace
