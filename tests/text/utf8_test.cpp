/*
 * Checks the recognition of UTF-8, the conversion of other text into it and cutting between
 * characters.
 */
#include "common/text/utf8.h"

#include <gtest/gtest.h>

namespace {

TEST(Utf8, TellsValidFromInvalidAtEveryOffset) {
    // Up to 69 letters in front move the tested bytes across the borders of any block a fast check
    // might read at once.
    for (std::string lead; lead.size() < 70; lead += 'x') {
        for (const char* valid : {"", "µ", "€", "\xF0\x9F\x98\x80", "\xF4\x8F\xBF\xBF"})
            EXPECT_TRUE(IsUtf8(lead + valid + lead));
        // A lone continuation, a cut character, two overlong forms, a surrogate, one beyond the last character
        for (const char* invalid : {"\xB5", "\xE2\x82", "\xC0\xAF", "\xE0\x80\xAF", "\xED\xA0\x80", "\xF4\x90\x80\x80"})
            EXPECT_FALSE(IsUtf8(lead + invalid + lead));
    }
}

TEST(Utf8, ConvertsOnlyWhatIsNotUtf8Already) {
    EXPECT_EQ(ToUtf8("1 \xB5m, 20 \xB0, \x80\x9F"), "1 µm, 20 °, €Ÿ");
    EXPECT_EQ(ToUtf8("1 µm"), "1 µm");
}

TEST(Utf8, APrefixEndsBetweenCharacters) {
    // The euro sign takes three bytes behind the a, so it fits only from a limit of 4.
    EXPECT_EQ(Utf8Prefix("a€b", 3), "a");
    EXPECT_EQ(Utf8Prefix("a€b", 4), "a€");
    EXPECT_EQ(Utf8Prefix("a€b", 99), "a€b");
}

}  // namespace
