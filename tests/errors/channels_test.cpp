#include <gmock/gmock.h>

#include <cstdio>

#include "common/errors/kterror.h"
#include "common/text/ktstring.h"
#include "support/scratchfolder.h"

using testing::ElementsAre;
using testing::Pair;

namespace {

class Channels : public testing::Test {
protected:
    Channels() {
        calls.clear();
        InitialiseKTUtils(
            "Title", "1.2", 34, [](const char* text, int) { std::fputs(text, stderr); },
            [](const char* text) { calls.emplace_back(-1, text); },
            [](int kind, const char*) { return kind == kAskYesNo; },
            [](int channel, const char* line) { calls.emplace_back(channel, line); }, nullptr);
    }
    ~Channels() override { InitialiseKTUtils("", "", 0, nullptr, nullptr, nullptr, nullptr, nullptr); }

    static inline std::vector<std::pair<int, std::string>> calls;
};

TEST_F(Channels, StartUpNamesTheProgram) {
    EXPECT_EQ(ktProgTitle, "Title");
    EXPECT_EQ(ktApplicationInfo, "1.2 34");
}

TEST_F(Channels, LinesGoOutOneByOneAndOfAnyLength) {
    const std::string longLine(10000, 'x');
    EXPECT_EQ(lprintf("%s\n\nb", "%s"), 5);
    wlprintf("%s", longLine.c_str());
    EXPECT_THAT(calls, ElementsAre(Pair(0, "%s\n"), Pair(0, "\n"), Pair(0, "b"), Pair(1, longLine)));
}

TEST_F(Channels, SyntaxErrorsAreCutAndCounted) {
    SyntaxErr("%s", std::string(5000, 'x').c_str());
    SyntaxErr("y");
    EXPECT_THAT(calls, ElementsAre(Pair(1, std::string(999, 'x')), Pair(1, "y")));
    EXPECT_EQ(GetSyntaxErrCount(), 2);
    EXPECT_TRUE(GetSyntaxErrFlag());
    ResetSyntaxErrFlag();
    EXPECT_FALSE(GetSyntaxErrFlag());
}

TEST_F(Channels, BoxesReachTheirHooks) {
    warnfn("%s", std::string(600, 'w').c_str());
    EXPECT_THAT(calls, ElementsAre(Pair(-1, std::string(499, 'w'))));
    EXPECT_TRUE(ktWarnfn(kAskYesNo, "?"));
    EXPECT_FALSE(ktWarnfn(kAskOkCancel, "?"));
}

TEST_F(Channels, ExitEndsTheProgramEvenWhenTheHookReturns) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(exitfn(3, "fatal %d", 9), testing::ExitedWithCode(3), "fatal 9");
}

TEST(DebugLog, WritesAtOnceAndIgnoresSlotsThatAreOff) {
    const ScratchFolder folder;
    const std::string path = folder.Write("log", "old");
    DbgLogInit(9, path.c_str());
    DbgLogWrite(9, "a%d", 1);
    for (int slot : {-1, 10}) DbgLogInit(slot, path.c_str());
    for (int slot : {-1, 0, 10}) DbgLogWrite(slot, "lost");
    DbgLogWrite(9, "b");
    DbgLogInit(9, nullptr);
    DbgLogWrite(9, "lost");
    EXPECT_EQ(folder.Read("log"), "a1b");
}

}  // namespace
