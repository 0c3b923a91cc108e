#include <gmock/gmock.h>

#include "common/text/utf8.h"
#include "support/errors.h"

using testing::ElementsAre;
using testing::StartsWith;

namespace {

class ErrorRecord : public testing::Test {
protected:
    ErrorRecord() {
        shown.clear();
        _errorDisplayHook = [](const char* text) {
            EXPECT_FALSE(error) << "the hook must be able to open files";
            shown.push_back(text);
        };
    }
    ~ErrorRecord() override { _errorDisplayHook = nullptr; }

    static inline std::vector<std::string> shown;
};

TEST_F(ErrorRecord, AccumulatesAndKeepsTheFirstCode) {
    error.set("one %d, ", 1);
    EXPECT_EQ(error.code, kErrorGeneral);
    error.code = kErrorFileOpen;
    error.set("%s", "100%s");
    EXPECT_EQ(error.code, kErrorFileOpen);
    EXPECT_STREQ(error.chars(true), "one 1, 100%s");
    EXPECT_FALSE(error);
    EXPECT_STREQ(error.chars(true), "");
}

TEST_F(ErrorRecord, UserAbortSilencesSetButNotAppend) {
    error.code = kErrorUserAbort;
    error.set("lost");
    error.append("kept");
    EXPECT_EQ(error.code, kErrorUserAbort);
    EXPECT_EQ(TakeError(), "kept");
}

TEST_F(ErrorRecord, LongTextIsCutBetweenCharacters) {
    for (int i = 0; i < 600; ++i) error.set("µ");
    const std::string text = TakeError();
    EXPECT_EQ(text.size(), 1022u);
    EXPECT_TRUE(IsUtf8(text));
}

TEST_F(ErrorRecord, OverrunShowsWhatWasPendingFirst) {
    error.set("earlier");
    error.set("%s", std::string(4095, 'x').c_str());
    EXPECT_THAT(shown, ElementsAre("earlier\n", StartsWith("Overrun error message buffer")));
    EXPECT_EQ(TakeError(), std::string(1023, 'x'));
}

TEST_F(ErrorRecord, DisplayComposesAndClearsOnRequest) {
    error.set("text");
    error.code = kErrorSyntax;
    error.unit = "Load";
    EXPECT_EQ(error.display(0), kErrorSyntax);
    EXPECT_EQ(error.display(1), kErrorSyntax);
    EXPECT_EQ(error.display(1), kErrorNone);
    const char* expected = "ERROR 504 in unit Load()\nSyntax error - see Message Window\ntext\n";
    EXPECT_THAT(shown, ElementsAre(expected, expected));
}

TEST_F(ErrorRecord, TransferMovesTextAndCodes) {
    Error other;
    other.set("a");
    error.set("b%%d");
    error.code = kErrorOutOfRange;
    error.subcode = 2;
    error.transferto(other);
    EXPECT_STREQ(other.chars(), "ab%d");
    EXPECT_EQ(other.code, kErrorOutOfRange);
    EXPECT_EQ(other.subcode, 2);
    EXPECT_FALSE(error);
}

TEST_F(ErrorRecord, SettingAsideLosesNeitherErrorNorAbort) {
    error.set("outer ");
    {
        const ErrorSetAside aside;
        EXPECT_FALSE(error);
        error.set("inner");
        error.code = kErrorUserAbort;
    }
    EXPECT_EQ(error.code, kErrorUserAbort);
    EXPECT_EQ(TakeError(), "outer inner");
}

TEST_F(ErrorRecord, CodeErrorNamesOnlyTheFile) {
    for (const char* file : {"a/b/unit.cpp", "C:\\a\\unit.cpp", "C:unit.cpp", "unit.cpp"}) {
        error.code = kErrorUserAbort;
        CodeError("oops", file, 7);
        EXPECT_EQ(error.code, kErrorInternal);
        EXPECT_EQ(TakeError(), "Code Error: oops\nAt unit.cpp:7\nPlease contact Velmora") << file;
    }
}

}  // namespace
