// A remote client should get 10,000 replies a second, and 100,000 statements of a command file should run in 5 s with
// echo, log and a live window. Needs a display: tools/with-display build/strict/bin/scripting_bench

#include <benchmark/benchmark.h>
#include <wx/evtloop.h>
#include <wx/wx.h>

#include <cstdio>
#include <iostream>
#include <thread>

#include "common/commands/ktcommand.h"
#include "common/files/replacefile.h"
#include "common/network/ktclient.h"
#include "common/network/ktserver.h"
#include "common/process/ktrun.h"
#include "ui/application/ktapp.h"
#include "ui/mainwindow/ktmainframe.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcommandobject.h"

namespace {

constexpr int kRequests = 20'000;
constexpr int kStatements = 100'000;

class BenchApp : public ktApp {
public:
    bool OnInit() override {
        wxInitAllImageHandlers();
        InitialiseKTUtils("Bench", "1.0", 1, nullptr, nullptr, nullptr, printLineHookGUI, nullptr);
        setProjectManager(std::make_unique<ktProjectManager>());
        // The frame is not deleted here, since wxWidgets destroys top-level windows itself. A
        // false result from Show makes main return 1.
        return (new ktMainFrame(nullptr, wxID_ANY, "Bench"))->Show();
    }
    void PopulateToolBar(wxToolBar* toolBar) override {
        CreateRunCtrl(toolBar, wxID_ANY, wxDefaultPosition, wxDefaultSize);
    }

protected:
    void OnPublish() override {
        ktApp::OnPublish();
        // Makes app.x known to the commands that the benchmarks send.
        PublishVar("x", x_, "");
    }

private:
    double x_ = 0;
};

/// The command language without echo, logs or window.
class BareInterpreter : public KTCommandBase {
    // Every name resolves to the application, so app.x reaches the x that BenchApp publishes.
    KTObject* FindInApp(const char*) override { return static_cast<ktAppBase*>(ktApp::getInstance()); }
    bool IsKeyword(const char*) override { return false; }
    bool OnParseCommand(const char*, const char*, int) override { return true; }
};

void Converse(int port) {
    Client client;
    if (!client.Connect(port, "127.0.0.1")) return;
    for (int i = 0; i < kRequests; ++i) benchmark::DoNotOptimize(client.sendMessage("app.x"));
}

KTString Statements() {
    // Two statements a copy, an assignment and a query, so 50,000 copies make kStatements.
    return KT_Replicate("app.x=1.5\napp.x\n", kStatements / 2);
}

// The floor for a reply: a message is received and a fixed answer sent, with nothing interpreted.
// Port 0 lets the system choose a free port, which localport() then tells the client.
void RepliesOfABareSocketLoop(benchmark::State& state) {
    Server server;
    server.Init(0);
    for (auto _ : state) {
        const std::jthread client(Converse, server.localport());
        for (int served = 0; served < kRequests;) {
            // A turn without a message is not counted, so the loop ends after kRequests replies.
            if (!server.getMessage(1, 0)) continue;
            server.sendMessage("RETVAL:0\n");
            ++served;
        }
        server.DropClient();
    }
    state.SetItemsProcessed(state.iterations() * kRequests);
}

void RepliesOfTheApplication(benchmark::State& state) {
    ktApp::getCommandObj()->InitConnection(0);
    for (auto _ : state) {
        wxEventLoop loop;
        // The thread is declared after the loop and so is joined before the loop it refers to is
        // destroyed. The port is read on the main thread, before the client starts.
        const std::jthread client([&loop, port = commandServer.localport()] {
            Converse(port);
            // CallAfter hands Exit to the main thread, on which the loop runs. This is reached
            // even when Converse could not connect, so Run() still returns.
            wxTheApp->CallAfter([&loop] { loop.Exit(); });
        });
        loop.Run();
    }
    state.SetItemsProcessed(state.iterations() * kRequests);
}

void StatementsOfABareInterpreter(benchmark::State& state) {
    const KTString statements = Statements();
    // A fresh interpreter in each pass, so its construction is timed too, once per 100,000
    // statements.
    for (auto _ : state) BareInterpreter().Execute(statements);
    state.SetItemsProcessed(state.iterations() * kStatements);
}

void StatementsOfACommandFile(benchmark::State& state) {
    ktCommandObject& commands = *ktApp::getCommandObj();
    const KTString file = ktGetTempFileName("bench");
    ReplaceFile(file, Statements());
    commands.Execute("app.x=0");  // before there is a log that it would ask about
    commands.commandLogFile = file + ".log";
    for (auto _ : state) commands.Runfromfile(file);
    state.SetItemsProcessed(state.iterations() * kStatements);
    std::remove(file);
    std::remove(commands.commandLogFile);
    commands.commandLogFile = "";
}

void ClockReading(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(std::chrono::steady_clock::now());
}

void SpinOfACalculation(benchmark::State& state) {
    // Held through the loop, so that Spin is called while a RunSignal exists.
    const RunSignal run;
    for (auto _ : state) RunSignal::Spin();
}

// Wall time, since the client works on a thread of its own, which the main thread's CPU time
// leaves out.
BENCHMARK(RepliesOfABareSocketLoop)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(RepliesOfTheApplication)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(StatementsOfABareInterpreter)->Unit(benchmark::kMillisecond);
BENCHMARK(StatementsOfACommandFile)->Unit(benchmark::kMillisecond);
BENCHMARK(ClockReading);
BENCHMARK(SpinOfACalculation);

}  // namespace

// Lets wxEntryStart create a BenchApp but leaves main to be written by hand.
wxIMPLEMENT_APP_NO_MAIN(BenchApp);

int main(int argc, char** argv) {
    // Takes its own flags out of argv before wxWidgets reads the rest.
    benchmark::Initialize(&argc, argv);
    // The application takes the standard streams over.
    std::ostream console(std::cout.rdbuf());
    benchmark::ConsoleReporter reporter(benchmark::ConsoleReporter::OO_None);
    reporter.SetOutputStream(&console);
    reporter.SetErrorStream(&console);

    if (!wxEntryStart(argc, argv) || !wxTheApp->CallOnInit()) return 1;
    {
        wxEventLoop loop;
        // Makes the loop the active one without running it. The block ends before wxEntryCleanup,
        // so the loop is gone by then.
        const wxEventLoopActivator active(&loop);
        benchmark::RunSpecifiedBenchmarks(&reporter);
    }
    wxEntryCleanup();
}
