// Programs that drive ours through the command server: real Python scripts, and clients that misbehave.

#include <signal.h>
#include <wx/evtloop.h>
#include <wx/filedlg.h>
#include <wx/modalhook.h>

#include <cfenv>
#include <cstdlib>

#include "common/files/fbuff.h"
#include "common/files/runcommand.h"
#include "common/network/ktclient.h"
#include "common/network/ktserver.h"
#include "scripting/scriptingtest.h"
#include "ui/application/runcontrol.h"
#include "ui/scripting/ktcommandobjectgui.h"
#include "ui/toolkit/modalloop.h"

namespace fs = std::filesystem;
using namespace testing;

namespace {

// An upper limit for slow machines, not a delay: a wait ends as soon as its condition holds.
constexpr int kPatienceMs = 60000;

// Gives each test a listening server and ways to reach it: a script file run by the application, a
// program started separately, or a client within the test. Server and tests share one thread, so a
// line is served only while events are handled, as WaitFor does.
class Remote : public ScriptingTest {
protected:
    // Port 0 lets the system pick a free one; localport() tells which.
    Remote() { commands.InitConnection(0); }

    /// A script that can call `connect()` for an object with `run(line)`.
    static std::string Script(const std::string& body) {
        return *ReadTextFile("data/client.py") + "\nimport os, sys, time\ndef connect(): return Application(" +
               std::to_string(commandServer.localport()) + ")\n" + body + "\n";
    }
    // The blank in the file name also checks that the path reaches the interpreter as one
    // argument.
    void RunFile(const std::string& body) { commands.Runfromfile(folder.Write("a script.py", Script(body)).c_str()); }
    /// As a program that the user started elsewhere.
    std::unique_ptr<ChildProcess> StartOutside(const std::string& body) {
        return ktRunCommand("python3", {"-c", Script(body)});
    }
    // Returns -1 when there is no exit status, for example because the program is still running
    // when time is up.
    static int StatusAtEnd(ChildProcess& program) {
        WaitFor([&] { return !program.IsRunning(); }, kPatienceMs);
        return program.ExitStatus().value_or(-1);
    }
    void Connect(Client& client) {
        ASSERT_TRUE(client.Connect(commandServer.localport(), "127.0.0.1"));
        // Connecting succeeds before the server has taken the client on, so wait for its side too.
        ASSERT_TRUE(WaitFor([this] { return commands.IsConnectionActive(); }, kPatienceMs));
    }
};

TEST_F(Remote, AScriptFileIsServedUntilItLeaves) {
    // While a Python script runs, its statements do see a calculation, unlike those of a command
    // file.
    app.onCall = [] { EXPECT_EQ(running, 1); };
    // Each round adds i to the value just read back, which gives 0 + 1 + ... + 99 = 4950. A lost,
    // repeated or swapped reply would change the sum.
    RunFile(R"py(
app = connect()
for i in range(100):
    app.run("app.x=%d" % (int(app.run("app.x")[len("RETVAL:"):]) + i))
open("replies.txt", "w").write(app.run("app.call()") + app.run("nothing"))
)py");
    EXPECT_EQ(app.x, 4950);
    EXPECT_EQ(running, 0);
    // The interpreter may still be writing the file after RunFile has returned. Its relative name
    // leads to the test folder because the script runs there.
    EXPECT_TRUE(WaitFor([this] { return !folder.Read("replies.txt").empty(); }, kPatienceMs));
    EXPECT_EQ(folder.Read("replies.txt"), "RETVAL:\nERROR:could not find item \"nothing\"\n\n");
}

TEST_F(Remote, AScriptInMemoryGetsItsParametersUntouchedByAnyShell) {
    // Reports the arguments through a file, and the access rights of the script's folder through
    // app.x if the script lies there alone. Otherwise app.x becomes 0.
    const std::string body = "with open('" + folder.File("seen") + "', 'w') as f: print(*sys.argv, sep='|', file=f)\n" +
                             "folder = os.path.dirname(sys.argv[0])\n"
                             "connect().run('app.x=%d' % (os.listdir(folder) == ['script.py'] and "
                             "os.stat(folder).st_mode & 0o777))";
    // Quotes keep two words together, the shell characters arrive literally, and the blank at the
    // end adds no empty argument.
    commands.RunScript(ktCommandObject::kPython, FBuff(Script(body)), "1.5 \"two words\" $(id);* ");
    const std::string seen = folder.Read("seen");
    EXPECT_THAT(seen, EndsWith("|1.5|two words|$(id);*\n"));
    EXPECT_EQ(app.x, 0700) << "Python imports whatever lies beside the script";

    // After another script has run, the temporary folder of the first must be gone.
    commands.RunScript(ktCommandObject::kPython, FBuff(Script("connect()")), "");
    EXPECT_FALSE(fs::exists(fs::path(seen.substr(0, seen.find('|'))).parent_path()));
}

TEST_F(Remote, AScriptFindsThePortInItsEnvironment) {
    commands.RunScript(ktCommandObject::kPython,
                       FBuff(Script("Application(int(os.environ['TRELION_PORT'])).run('app.x=9')")), "");
    EXPECT_EQ(app.x, 9);
}

TEST_F(Remote, AScriptInMemoryStartsTheServerOnTheFirstPortItCanGet) {
    const int freed = commandServer.localport();
    commands.CloseConnection();
    Server other;
    ASSERT_TRUE(other.Init(0));
    // The first port is held by the other server, the second has just been released. The failed
    // attempt must be passed over without a box.
    commands.scriptNodePorts = {other.localport(), freed};
    commands.RunScript(ktCommandObject::kPython, FBuff(""), "");
    TakeError();
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_EQ(commandServer.localport(), freed);
}

TEST_F(Remote, AnInterpreterThatDiesIsNotWaitedFor) {
    RunFile("os._exit(3)");
    EXPECT_EQ(TakeError(), "python script failed with exit status 3\n");

    // The script dies after the first three bytes of a message, so the server must not wait for
    // the rest. Signal 9 is reported as 128 + 9 = 137.
    RunFile("app = connect(); app.run('app.x=1'); app.connection.sendall(b'500'); os.kill(os.getpid(), 9)");
    EXPECT_EQ(TakeError(), "python script failed with exit status 137\n");
    EXPECT_EQ(app.x, 1);
    EXPECT_EQ(running, 0);
}

TEST_F(Remote, TheExitStatusDecidesAndWhatAScriptPrintsIsShown) {
    // The second text has no line end, so one is added before anything else is shown.
    RunFile("print('hello'); print('no line end', end='')");
    EXPECT_EQ(TakeError(), "");
    EXPECT_THAT(Shown(), HasSubstr("hello\nno line end\n"));

    // The statement has succeeded and the connection worked, yet the exit status alone makes the
    // run a failure.
    RunFile("connect().run('app.x=1'); raise ValueError('too wide')");
    EXPECT_EQ(TakeError(), "python script failed with exit status 1\n");
    EXPECT_THAT(Shown(), AllOf(HasSubstr("Traceback"), HasSubstr("ValueError: too wide")));
}

TEST_F(Remote, WhatKeepsAScriptFromStartingIsSaid) {
    commands.Runfromfile(folder.File("gone.py").c_str());
    EXPECT_EQ(TakeError(), "could not open file:\n" + folder.File("gone.py") + "\n");

    // Copied into a string, because setenv may invalidate what getenv points to. PATH is restored
    // right after the run so that later tests find Python again.
    const std::string searchPath = std::getenv("PATH");
    setenv("PATH", folder.Path().c_str(), 1);
    RunFile("");
    setenv("PATH", searchPath.c_str(), 1);
    EXPECT_EQ(TakeError(), "unable to run python script\nmake sure the python executable is in your path\n");

    commands.CloseConnection();
    RunFile("");
    EXPECT_EQ(TakeError(), "Script server not running");
}

TEST_F(Remote, TheGearStopsAScriptThatStalls) {
    // The click is queued and so arrives after the statement has ended, while the script sleeps
    // and sends nothing.
    app.onCall = [this] { app.CallAfter([this] { ClickSignal(*app.getRunCtrl()); }); };
    RunFile("app = connect(); app.run('app.x=%d;app.call()' % os.getpid()); time.sleep(600)");
    EXPECT_EQ(TakeError(), "Kill pressed");
    EXPECT_FALSE(commands.IsConnectionActive());
    ASSERT_GT(app.x, 0);
    // Signal 0 sends nothing and just tests whether the process exists. Its id came through app.x.
    EXPECT_TRUE(WaitFor([this] { return kill(app.x, 0) != 0; }, kPatienceMs));
}

TEST_F(Remote, AScriptTakesAnotherClientsPlaceOnlyWithConsent) {
    Client other;
    Connect(other);
    // Cancel comes first and keeps the other client, which is then still there to be displaced
    // after OK. That script leaves no connection behind when it ends.
    for (const int answer : {wxID_CANCEL, wxID_OK}) {
        boxes.answer = answer;
        RunFile("connect().run('app.x=1')");
        EXPECT_EQ(app.x, answer == wxID_OK ? 1 : 0);
        EXPECT_EQ(commands.IsConnectionActive(), answer == wxID_CANCEL);
    }
    EXPECT_THAT(boxes.texts, Each(HasSubstr("another program talking")));
}

TEST_F(Remote, AClientThatAsksForAScriptIsRefusedAndKept) {
    Client client;
    Connect(client);
    // The script would need the connection that the calling client holds. The call is refused in
    // the reply, with no question to the user.
    app.onCall = [this] { commands.RunScript(ktCommandObject::kPython, FBuff(Script("connect()")), ""); };
    EXPECT_THAT(commands.ExecuteFromRemote("app.call()"), HasSubstr("ERROR:a client cannot run a python script"));
    EXPECT_TRUE(commands.IsConnectionActive());
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(Remote, OutsideProgramsAreServedInTurnEvenAfterOneThatStallsInAFrame) {
    // The first connection announces 100 bytes in a field of 20 but sends six, then stays open
    // until the file appears. The second has to wait its turn and reports its result as the exit
    // status.
    const auto program = StartOutside(R"py(
stalling = connect().connection
stalling.sendall(b"100".ljust(20, b"\0") + b"app.x=")
app = connect()
while not os.path.exists(")py" + folder.File("go on") +
                                      R"py("): time.sleep(0.01)
stalling.close()
sys.exit(int(app.run("app.x=42;app.x")[len("RETVAL:"):]))
)py");
    const int clients = commandServer.clientCount();
    ASSERT_TRUE(WaitFor([=] { return commandServer.clientCount() == clients + 1; }, kPatienceMs));
    // Half a message must give false at once instead of blocking the window until the rest
    // arrives.
    EXPECT_FALSE(commands.PeekMsg());
    folder.Write("go on", "");
    EXPECT_EQ(StatusAtEnd(*program), 42);
}

TEST_F(Remote, ALineWaitsWhileACalculationOrAStatementRuns) {
    Client client;
    Connect(client);
    // Sent without waiting for a reply, which could not come while this same thread is busy here.
    client.sendMessageBlind("app.x=1");
    const auto staysUnserved = [this] { EXPECT_FALSE(WaitFor([this] { return app.x == 1; }, 300)); };
    {
        const RunSignal calculation;
        staysUnserved();
    }
    // Events are handled for 300 ms inside the statement, so the line has every chance to slip in
    // and must still wait.
    app.onCall = staysUnserved;
    commands.Execute("app.call()");
    EXPECT_TRUE(WaitFor([this] { return app.x == 1; }, kPatienceMs));
}

TEST_F(Remote, ALineWaitsWhileADialogIsOpen) {
    Client client;
    Connect(client);
    // Covers both ways of running a modal dialog, the one of wxWidgets and our own loop. Each must
    // hold lines back and release them on closing.
    for (const bool loopOfToolkit : {true, false}) {
        app.x = 0;
        wxDialog dialog(app.GetTopWindow(), wxID_ANY, "");
        ktModalLoop loop;
        dialog.CallAfter([&] {
            client.sendMessageBlind("app.x=1");
            EXPECT_FALSE(WaitFor([this] { return app.x == 1; }, 300));
            loopOfToolkit ? dialog.EndModal(wxID_OK) : loop.End();
        });
        loopOfToolkit ? void(dialog.ShowModal()) : loop.Run(dialog);
        EXPECT_TRUE(WaitFor([this] { return app.x == 1; }, kPatienceMs));
    }
}

TEST_F(Remote, ALineWaitsForADragAndForABoxOfTheDesktop) {
    Client client;
    Connect(client);
    client.sendMessageBlind("app.x=1");
    const auto isServed = [this](int ms) { return WaitFor([this] { return app.x == 1; }, ms); };
    {
        const CommandTimer::Hold drag;
        EXPECT_FALSE(isServed(300));
    }
    wxFileDialog chooser(nullptr);
    // Tells the hooks that a dialog opens without showing one. It has to be paired with CallExit,
    // or lines would stay blocked.
    ASSERT_EQ(wxModalDialogHook::CallEnter(&chooser), wxID_NONE);
    EXPECT_FALSE(isServed(300));
    wxModalDialogHook::CallExit(&chooser);
    EXPECT_TRUE(isServed(kPatienceMs));
}

TEST_F(Remote, ADialogNeitherLeavesNorClearsAFloatingPointFault) {
    // A fault raised by the dialog must not be blamed on the statement, and one raised by the
    // statement must survive the dialog clearing the flags. The reply is therefore an error
    // exactly when the fault is the statement's own.
    for (const bool ownFault : {false, true}) {
        app.onCall = [&] {
            if (ownFault) std::feraiseexcept(FE_DIVBYZERO);
            wxDialog dialog(nullptr, wxID_ANY, "Question");
            dialog.CallAfter([&] {
                ownFault ? std::feclearexcept(FE_ALL_EXCEPT) : std::feraiseexcept(FE_DIVBYZERO);
                dialog.EndModal(wxID_CANCEL);
            });
            dialog.ShowModal();
        };
        EXPECT_EQ(std::string_view(commands.ExecuteFromRemote("app.call()")).starts_with("ERROR:"), ownFault);
    }
}

TEST_F(Remote, AClientThatNeverPausesLeavesTheWindowItsTurn) {
    const auto program = StartOutside("app = connect()\nwhile app.run('app.call();app.x') != 'RETVAL:1\\n': pass");
    wxEventLoop loop;
    constexpr int kLinesThatFillTheWindow = 5000;
    int lines = 0;
    app.onCall = [&] { ++lines; };
    const auto onIdle = [&](wxIdleEvent& event) {
        // The program ends once it reads 1, and that value is set only in idle time. If its lines
        // starved the window, the loop would go on for ever.
        if (lines > kLinesThatFillTheWindow) app.x = 1;
        if (!program->IsRunning()) loop.Exit();
        // Asks for further idle events, so the end of the program is noticed even when no more
        // lines come in.
        event.RequestMore();
    };
    app.Bind(wxEVT_IDLE, onIdle);
    loop.Run();
    // Unbind finds a handler by the identity of the function object, hence the named lambda. It
    // refers to local variables and must be gone before they are.
    app.Unbind(wxEVT_IDLE, onIdle);
    EXPECT_EQ(program->ExitStatus(), 0);
}

TEST_F(Remote, ALineMayCloseTheConnectionThatItCameThrough) {
    Client client;
    Connect(client);
    app.onCall = [this] { commands.CloseConnection(); };
    // The first statement removes the connection while its line is being served. The second must
    // still run although no reply can be delivered.
    client.sendMessageBlind("app.call();app.x=1");
    EXPECT_TRUE(WaitFor([this] { return app.x == 1; }, kPatienceMs));
    EXPECT_FALSE(commands.IsConnectionInitialised());
}

TEST_F(Remote, ATakenPortIsShownAndLeavesNoServer) {
    Server other;
    ASSERT_TRUE(other.Init(0));
    // The fixture's own server was running until now; the failed attempt must not leave it or a
    // half-opened one behind.
    commands.InitConnection(other.localport());
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Could not bind to port number")));
    EXPECT_FALSE(commands.IsConnectionInitialised());
}

}  // namespace
