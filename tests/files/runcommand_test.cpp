/*
 * Checks how other programs are started, with and without waiting, and how a running child is
 * watched. Waiting returns the command's exit code, while the other forms return at once, so their
 * effects have to be polled for. The reading of command line options and the timers are checked
 * here too.
 */
#include "common/files/runcommand.h"

#include <gtest/gtest.h>
#include <signal.h>

#include <thread>

#include "common/files/ktfiles.h"
#include "common/files/timers.h"
#include "support/scratchfolder.h"

using namespace std::chrono_literals;

namespace {

// Asks about every 2 ms for up to 60 seconds. The condition is evaluated once more at the end, so
// one that comes true during the last sleep still counts.
bool Eventually(const auto& condition) {
    const auto deadline = std::chrono::steady_clock::now() + 60s;
    while (!condition() && std::chrono::steady_clock::now() < deadline) std::this_thread::sleep_for(2ms);
    return condition();
}

// The exit code 7 can only come about if a shell interprets the "&&".
TEST(RunCommand, WaitingGoesThroughTheShell) {
    EXPECT_EQ(ktRunCommand("true", "&& exit 7", true), 7);
}

// The blank, quotes, semicolon and "$(c)" must all end up in one file name. A result of 0 tells
// that the program was started, not that it is done, hence the polling.
TEST(RunCommand, NotWaitingPassesOneArgumentAndNoShell) {
    const ScratchFolder folder;
    const std::string name = folder.File("a \"b\"; $(c)");
    EXPECT_EQ(ktRunCommand("touch", name, false), 0);
    EXPECT_TRUE(Eventually([&] { return ktFileExists(name.c_str()); }));
    EXPECT_EQ(ktRunCommand(folder.File("missing"), "", false), 1);
}

TEST(RunCommand, AChildInheritsNoOpenFile) {
    const FilePtr file(std::tmpfile());
    // /proc/self is the child here, so `test` looks for the number among its own descriptors. The
    // 1 it exits with means that the file is not open there.
    const auto child = ktRunCommand("test", {"-e", ktFormat("/proc/self/fd/%d", fileno(file.get()))});
    ASSERT_TRUE(child);
    EXPECT_EQ(child->Wait(), 1);
}

TEST(RunCommand, AChildIsWatchedAndEnded) {
    const auto child = ktRunCommand("sleep", {"600"});
    ASSERT_TRUE(child);
    EXPECT_TRUE(child->IsRunning());
    child->Terminate();
    EXPECT_TRUE(Eventually([&] { return !child->IsRunning(); }));
    // A child ended by a signal reports 128 plus the signal's number, as shells do.
    EXPECT_EQ(child->ExitStatus(), 128 + SIGTERM);
}

// The returned object is gone after this statement, so nobody waits for the child. Signal 0 only
// asks whether the process exists, and it still does as a zombie, so the call fails only once the
// child has been reaped.
TEST(RunCommand, AForgottenChildLeavesNoZombie) {
    const int id = ktRunCommand("sleep", {"600"})->Id();
    ASSERT_EQ(kill(id, SIGKILL), 0);
    EXPECT_TRUE(Eventually([&] { return kill(id, 0) != 0; }));
}

// "-1" is taken as a value, not as an option, and the values are joined with a blank. An option
// without values gives an empty string, and a missing one gives null. The first element is the
// program's name and is not searched, and case matters.
TEST(CommandLine, AnOptionHasTheArgumentsUpToTheNext) {
    const char* const argv[] = {"-self", "-pt", "5000", "-range", "-1", "2", "-flag"};
    const int argc = std::ssize(argv);
    EXPECT_STREQ(ktGetOSCmdLineOpt("-pt", argc, argv), "5000");
    EXPECT_STREQ(ktGetOSCmdLineOpt("-range", argc, argv), "-1 2");
    EXPECT_STREQ(ktGetOSCmdLineOpt("-flag", argc, argv), "");
    EXPECT_EQ(ktGetOSCmdLineOpt("-PT", argc, argv), nullptr);
    EXPECT_EQ(ktGetOSCmdLineOpt("-self", argc, argv), nullptr);
}

// The two timers differ in unit: 5 ms are 5000 for ktTimer and 5 for myTimer.
TEST(Timers, CountAtLeastTheTimeSlept) {
    myTimer();
    const unsigned start = ktTimer();
    std::this_thread::sleep_for(5ms);
    EXPECT_GE(ktTimer() - start, 5000u);
    EXPECT_GE(myTimer(), 5);
}

}  // namespace
