/*
 * Feeds statements to a command object as remote lines, direct calls, command lines, files and
 * scripts in memory, and checks where results and errors end up. Statements work on app.x and
 * app.call(); a test sets app.onCall to decide what the latter does, often running further
 * statements inside the one in progress. A remote line returns its results and errors as text,
 * while other routes leave an error for TakeError, raise a box or fill the warnings list. Error
 * state, boxes and warnings outlive a single run, so tests that run several in a row clear them in
 * between.
 */
#include <wx/listbox.h>


#include "common/files/fbuff.h"
#include "scripting/scriptingtest.h"
#include "ui/application/runcontrol.h"
#include "ui/dialogs/ddialog.h"
#include "ui/scripting/ktcommandobjectgui.h"

namespace fs = std::filesystem;
using namespace testing;

namespace {

class CommandObject : public ScriptingTest {
protected:
    // The command log is named without an extension but read back as commands.sct, so the tests
    // rely on one being added. The name output.txt stays as it is.
    void UseLogs(ktCommandOptions& options) {
        options.commandLogFile = folder.File("commands");
        options.outputLogFile = folder.File("output.txt");
    }
    // With the extension in capitals the text is run as statements. A name ending in .py would
    // hand it to the Python interpreter.
    void RunFile(const std::string& text) { commands.Runfromfile(folder.Write("batch.PY", text).c_str()); }
};

TEST_F(CommandObject, ARemoteLineGetsOneReplyForAllItsStatements) {
    EXPECT_STREQ(commands.ExecuteFromRemote(""), "RETVAL:\n");
    EXPECT_STREQ(commands.ExecuteFromRemote("app.x=2"), "RETVAL:\n");
    // Reading 2 gives the first RETVAL, App fails because names are case-sensitive, the assignment
    // adds nothing, and the last read gives 3. An error does not end a remote line. The blank line
    // arises because the error text brings its own line end.
    EXPECT_STREQ(commands.ExecuteFromRemote("app.x;App;app.x=3;app.x"),
                 "RETVAL:2\nERROR:could not find item \"App\"\n\nRETVAL:3\n");
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(CommandObject, AReplySurvivesWhatItsStatementsRunThemselves) {
    // The file sets 4, the nested remote line reads it and Execute leaves 5. The outer reply must
    // hold just its own two reads, 0 and 5, so the 4 read twice inside must not leak into it.
    app.onCall = [this] {
        RunFile("app.x=4\napp.x");
        commands.ExecuteFromRemote("app.x");
        commands.Execute("app.x=5;app.x");
    };
    EXPECT_STREQ(commands.ExecuteFromRemote("app.x;app.call();app.x"), "RETVAL:0\nRETVAL:5\n");

    app.onCall = [this] {
        commands.Execute("nothing");
        EXPECT_TRUE(error) << "a function must learn that its own statement failed";
    };
    EXPECT_STREQ(commands.ExecuteFromRemote("app.call()"), "ERROR:could not find item \"nothing\"\n\n");
}

TEST_F(CommandObject, TheOptionsSayWhatAnErrorInACommandFileDoes) {
    for (const bool stop : {true, false}) {
        for (const bool pause : {true, false}) {
            commands.stopOnError = stop;
            commands.pauseOnError = pause;
            app.x = 0;
            boxes.texts.clear();
            // Stopping leaves app.x at 1, going on reaches 2. The error is used up in each of the
            // four combinations, even when no box has shown it. The CRLF line ends must not become
            // part of a statement.
            RunFile("app.x=1\r\nnothing\r\napp.x=2\r\n");
            EXPECT_EQ(app.x, stop ? 1 : 2);
            EXPECT_EQ(boxes.texts.size(), pause ? 1u : 0u);
            EXPECT_FALSE(error);
        }
    }
}

TEST_F(CommandObject, NoStatementWaitsUntilSomebodyClosesABox) {
    app.onCall = [] {
        warnfn("a file was replaced");
        error.set("a profile is missing");
        error.display();
    };
    // Returns the number of entries in the warnings list and the number of boxes. Both are emptied
    // first, so a pair counts one run.
    const auto shown = [this](const std::function<void()>& run) {
        app.ClearWarnings();
        boxes.texts.clear();
        run();
        return std::pair(app.getWarningsListBox()->GetCount(), boxes.texts.size());
    };
    EXPECT_THAT(shown([&] { RunFile("app.call()"); }), Pair(2, 0));
    EXPECT_THAT(shown([&] { EXPECT_STREQ(commands.ExecuteFromRemote("app.call()"), "RETVAL:\n"); }), Pair(2, 0));
    EXPECT_THAT(shown([&] { commands.Execute("app.call()"); }), Pair(0, 2)) << "the user's own action";

    // The file fails inside a remote line, so its error goes to the list as well, as two entries
    // instead of a box.
    app.onCall = [this] { RunFile("nothing"); };
    EXPECT_THAT(shown([&] { commands.ExecuteFromRemote("app.call()"); }), Pair(2, 0)) << "the reason and its line";

    // The warning comes from an event that is handled while the statement is still running, not
    // from the statement itself. It must therefore appear as a box even though a remote line is in
    // progress.
    app.onCall = [this] {
        app.CallAfter([] { warnfn("Please select a signal"); });
        ktPeekMessage();
    };
    EXPECT_THAT(shown([&] { commands.ExecuteFromRemote("app.call()"); }), Pair(0, 1)) << "the user works meanwhile";
}

TEST_F(CommandObject, AFileRunsInItsOwnFolder) {
    const fs::path before = fs::current_path();
    app.onCall = [this] { EXPECT_TRUE(fs::equivalent(fs::current_path(), folder.Path())); };
    // The relative path has to be resolved before the folder changes, or the file would be sought
    // below itself. The last statement fails on purpose, since the old folder must come back after
    // an error too.
    commands.Runfromfile(fs::relative(folder.Write("batch.sct", "app.call();app.x=1;nothing")).c_str());
    EXPECT_EQ(app.x, 1);
    EXPECT_EQ(fs::current_path(), before);

    commands.Runfromfile(folder.File("gone.sct").c_str());
    EXPECT_THAT(TakeError(), HasSubstr("gone.sct"));
    EXPECT_EQ(fs::current_path(), before);
}

TEST_F(CommandObject, AScriptInMemoryNeedsAKnownLanguage) {
    commands.RunScript(ktCommandObject::kCommands, FBuff("app.x=6\n"), "");
    // No language has the number 2, so the text is not run and app.x keeps its 6.
    commands.RunScript(2, FBuff("app.x=7\n"), "");
    EXPECT_EQ(app.x, 6);
    EXPECT_EQ(TakeError(), "unknown language type\n");
}

TEST_F(CommandObject, WhoeverStartsAScriptGetsItsErrorsWithTheirLines) {
    // Keeps the pointer, not a copy, until app.call() runs, so the text must live that long, as a
    // string literal does.
    const auto startScript = [this](const char* text) {
        app.onCall = [this, text] { commands.RunScript(ktCommandObject::kCommands, FBuff(text), ""); };
        app.x = 0;
    };
    startScript("app.x=1\r\n\r\napp.x=2; nothing // why\napp.x=3");
    const std::string failure = "could not find item \"nothing\"\nin line 3: nothing\n";
    EXPECT_EQ(commands.ExecuteFromRemote("app.call();app.x"), "ERROR:" + failure + "\nRETVAL:2\n");
    // Execute leaves the error to its caller and shows no box, whereas the command line shows it
    // itself.
    commands.Execute("app.call()");
    EXPECT_EQ(TakeError(), failure) << "a window has started it";
    EXPECT_THAT(boxes.texts, IsEmpty());
    commands.ExecuteFromCommandLine("app.call()");
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("\nin line 3: nothing")));

    // Without stopping, both failures are collected in order, each with its own line, and the
    // script still reaches app.x=3.
    commands.stopOnError = false;
    startScript("nothing\nRef& r=app.x\napp.x=3");
    EXPECT_EQ(commands.ExecuteFromRemote("app.call();app.x"),
              std::string("ERROR:could not find item \"nothing\"\nin line 1: nothing\n"
                          "only allowed to reference a ktobject!\nin line 2: Ref& r=app.x\n\nRETVAL:3\n"));
}

TEST_F(CommandObject, ALongFileKeepsTheWindowAliveAndCanBeStopped) {
    app.onCall = [this] {
        EXPECT_EQ(running, 0) << "to its statements a batch is no calculation";
        ++app.x;
        wxMilliSleep(5);
    };
    // Queued before the file starts, so it can run only if the batch handles events between its
    // statements.
    app.CallAfter([this] {
        EXPECT_GT(running, 0) << "to the window it is";
        ClickSignal(*app.getRunCtrl());
    });
    // At 5 ms a call, 2000 calls take at least ten seconds, which leaves ample time for the click
    // to cut the run short.
    RunFile(KT_Replicate("app.call()\n", 2000).Str());
    EXPECT_LT(app.x, 2000);
    EXPECT_EQ(TakeError(), "Kill pressed");
    EXPECT_EQ(running, 0);
}

TEST_F(CommandObject, StatementsResultsAndErrorsAreEchoedUnlessSwitchedOff) {
    // The result is indented by four blanks and repeats the comment of its statement. An indented
    // empty line and a new prompt follow.
    commands.ExecuteFromCommandLine("app.x // why");
    EXPECT_EQ(Shown(), "app.x  // why\n    0  // why\n    \n>>>");

    window.ClearOutput();
    // EnableEcho returns the previous setting, hence true here and false below. It silences the
    // statement but not its error, while ktEnableCommandWindowOutput(false) keeps the result of
    // app.x out as well.
    EXPECT_TRUE(ktCommandObject::EnableEcho(false));
    commands.ExecuteFromRemote("app.x=1;nothing");
    EXPECT_FALSE(ktCommandObject::EnableEcho(true));
    ktEnableCommandWindowOutput(false);
    commands.ExecuteFromRemote("app.x");
    ktEnableCommandWindowOutput(true);
    EXPECT_EQ(Shown(), "    could not find item \"nothing\"\n    \n>>>");
}

TEST_F(CommandObject, TheLogsGetEveryStatementAsItRuns) {
    UseLogs(commands);
    commands.Execute("app.x=1");
    // The line must be in the log while its statement is still running, not just afterwards.
    app.onCall = [this] { EXPECT_THAT(folder.Read("commands.sct"), EndsWith("app.call()\n")); };
    // The marker in the comment suppresses the line end after the result 1, so the error follows
    // on the same line. The failing statement goes to the output log but not to the command log.
    commands.ExecuteFromCommandLine("app.x // \\nocr\napp.call()\nnothing");
    commands.Record("not recorded");
    commands.enableRecord = true;
    commands.Record("recorded");
    EXPECT_EQ(folder.Read("commands.sct"), "app.x=1\napp.x  // \\nocr\napp.call()\nrecorded;\n");
    EXPECT_EQ(folder.Read("output.txt"), "1  ERROR: could not find item \"nothing\"\n");

    // A log deleted between two statements is created anew and holds just the later one.
    fs::remove(folder.File("commands.sct"));
    commands.Execute("app.x=2");
    EXPECT_EQ(folder.Read("commands.sct"), "app.x=2\n");
}

TEST_F(CommandObject, TheCommandLogIsAMacroOfWhatHasHappened) {
    std::strcpy(commands.commandLogFile, folder.File("commands.sct").c_str());
    const auto logged = [this](const std::function<void()>& run) {
        folder.Write("commands.sct", "");
        run();
        return folder.Read("commands.sct");
    };
    // Of the file, app.x=2 is logged, nothing fails and app.x=9 is not reached. The line for
    // app.call() is dropped because the file's statement stands in its place, and app.y=1 fails
    // and leaves no line.
    app.onCall = [this] { RunFile("app.x=2\nnothing\napp.x=9"); };
    EXPECT_EQ(logged([this] { commands.ExecuteFromRemote("app.x=1; app.call(); app.y=1; app.x"); }),
              "app.x=1\napp.x=2\napp.x\n")
        << "the call would run the file's statements a second time";

    // The function replaces the log while its own statement is being logged. Bookkeeping for
    // app.call() and for the failing app.y=1 must neither cut nor extend the new text.
    app.onCall = [this] { folder.Write("commands.sct", "the user's own\n"); };
    EXPECT_EQ(logged([this] { commands.Execute("app.call(); app.y=1"); }), "the user's own\n");
    TakeError();
}

TEST_F(CommandObject, ALogThatCannotBeWrittenIsReportedOnce) {
    // This device can be opened, but every write fails for lack of space. Two statements must
    // still give a single warning.
    commands.outputLogFile = "/dev/full";
    app.ClearWarnings();
    commands.ExecuteFromCommandLine("app.x;app.x");
    EXPECT_EQ(app.getWarningsListBox()->GetCount(), 1);
    // A log that cannot be opened is refused with an error, and the option keeps its old value,
    // which the second statement reads back.
    EXPECT_THAT(commands.ExecuteFromRemote("app.outputlogfile=\"/gone/log.txt\"; app.outputlogfile"),
                AllOf(HasSubstr("ERROR:The log file \"/gone/log.txt\""), HasSubstr("/dev/full")));
}

TEST_F(CommandObject, ALogMayLieAtAnyDepth) {
    std::string path = folder.Path();
    // Adds three times 151 characters to the path. Each folder name stays below the usual limit of
    // 255, so just the total length is put to the test.
    for (const char letter : {'a', 'b', 'c'}) path += "/" + std::string(150, letter);
    fs::create_directories(path);
    commands.ExecuteFromRemote(("app.outputlogfile=\"" + path + "/log.txt\"; app.x").c_str());
    EXPECT_TRUE(fs::exists(path + "/log.txt"));
}

TEST_F(CommandObject, ClearingOldLogsIsOfferedOnceAndNeverToARemoteClient) {
    for (const int answer : {wxID_YES, wxID_NO}) {
        // The offer is made once for each object, so each answer needs a new one.
        ktCommandObjectGUI fresh(static_cast<ktAppBase*>(&app));
        UseLogs(fresh);
        folder.Write("commands.sct", "old\n");
        folder.Write("output.txt", "old\n");
        boxes.texts.clear();
        boxes.answer = answer;

        // A remote line must neither ask nor use up the offer, which the command line below still
        // makes.
        fresh.ExecuteFromRemote("app.x=0");
        EXPECT_THAT(boxes.texts, IsEmpty());
        fresh.ExecuteFromCommandLine("app.x;app.x");
        EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("COMMAND log"), HasSubstr("OUTPUT log")));
        // Each app.x writes one 0. After a yes they stand alone, after a no they follow the old
        // text.
        EXPECT_EQ(folder.Read("output.txt"), answer == wxID_YES ? "0\n0\n" : "old\n0\n0\n");
    }
}

TEST_F(CommandObject, RunningTheCommandLogNeedsAYes) {
    commands.Execute("app.x=0");
    const std::string log = folder.Write("log.sct", "app.x=8\n");
    // The same file spelled differently: the check must recognise the file itself, since comparing
    // the two texts would miss it.
    commands.commandLogFile = folder.File("./log.sct");
    for (const int answer : {wxID_NO, wxID_YES}) {
        boxes.answer = answer;
        commands.Runfromfile(log.c_str());
        EXPECT_EQ(app.x, answer == wxID_YES ? 8 : 0);
    }
}

TEST_F(CommandObject, StepByStepAsksForTypedStatementsOnly) {
    commands.stepByStep = true;
    std::vector<wxString> asked;
    // Returning wxID_NONE lets the dialog open as usual. The click is queued and arrives once the
    // dialog's own loop is running.
    const ModalAnswers<DDialog> user([&](DDialog& dialog) {
        asked.push_back(dialog.FindChild("IDC_COMMAND")->GetLabel());
        dialog.CallAfter([&] {
            KeepScreenshot(dialog, "stepbystep");
            // The first question is accepted and the second cancelled. This drops app.x=4 and ends
            // the line, so app.x=5 is not asked for and app.x stays 3.
            Click(*dialog.FindWindow(asked.size() == 1 ? wxID_OK : wxID_CANCEL));
        });
        return wxID_NONE;
    });
    commands.Execute("app.x=1");
    commands.ExecuteFromRemote("app.x=2");
    commands.ExecuteFromCommandLine("app.x=3;app.x=4;app.x=5");
    EXPECT_THAT(asked, ElementsAre("app.x=3", "app.x=4"));
    EXPECT_EQ(app.x, 3);
    EXPECT_FALSE(error);

    // Emptied so that the count starts again and the second question is once more the cancelled
    // one. A script's statements are asked for even when a remote line starts it, and here
    // cancelling is an error that names its line.
    asked.clear();
    app.onCall = [this] { commands.RunScript(ktCommandObject::kCommands, FBuff("app.x=6\napp.x=7"), ""); };
    EXPECT_STREQ(commands.ExecuteFromRemote("app.call();app.x"),
                 "ERROR:stopped by the user\nin line 2: app.x=7\n\nRETVAL:6\n");
}

TEST_F(CommandObject, TheApplicationPublishesItsFolderItsOptionsAndTheProjectManager) {
    const fs::path before = fs::current_path();
    EXPECT_STREQ(commands.ExecuteFromRemote("app.setwdir(/);app.wdir;app.numsubnodes()"), "RETVAL:/\nRETVAL:0\n");
    EXPECT_THAT(commands.ExecuteFromRemote("app.setwdir(/no/such/folder)"), StartsWith("ERROR:"));
    // Moves the process behind the application's back. The single RETVAL below shows that
    // getwdir() returns nothing itself but brings app.wdir up to date.
    fs::current_path(before);
    EXPECT_EQ(commands.ExecuteFromRemote("app.getwdir();app.wdir"), "RETVAL:" + before.string() + "\n");

    commands.ExecuteFromRemote("app.stoponerror=0");
    EXPECT_FALSE(commands.stopOnError);
}

TEST_F(CommandObject, ExitEndsTheProgramFromAFileButNotDuringACalculation) {
    // In this style the child process runs the test again from its start instead of continuing a
    // fork of a process that may have threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    {
        // While this object lives, exit() must have no effect; otherwise the test program would
        // end here.
        const RunSignal calculation;
        commands.Execute("app.exit()");
    }
    const auto run = [this] {
        // Runs in the child as it ends. EXPECT_EXIT matches what goes to stderr, and the folder is
        // removed by hand because exiting does not run the fixture's destructor.
        app.onExit = [this] {
            std::fprintf(stderr, "last work at %d", app.x);
            fs::remove_all(folder.Path());
        };
        RunFile("app.x=1\napp.exit()\napp.x=2");
    };
    EXPECT_EXIT(run(), ExitedWithCode(0), "last work at 1");
}

}  // namespace
