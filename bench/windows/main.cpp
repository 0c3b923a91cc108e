/*
 * Runs the benchmarks inside a started wxWidgets application with an active event loop, so that
 * they can open windows and wait for events, and reports on a console stream set up before the
 * application starts.
 */
#include <benchmark/benchmark.h>
#include <wx/app.h>
#include <wx/evtloop.h>
#include <wx/init.h>

#include <clocale>
#include <iostream>

int main(int argc, char** argv) {
    std::setlocale(LC_CTYPE, "C.UTF-8");
    // Takes the benchmark flags out of the arguments, so the toolkit sees only the rest.
    benchmark::Initialize(&argc, argv);

    // The program takes the standard streams over for the replies to its statements.
    std::ostream console(std::cout.rdbuf());
    benchmark::ConsoleReporter reporter(benchmark::ConsoleReporter::OO_Tabular);
    reporter.SetOutputStream(&console);
    reporter.SetErrorStream(&console);

    if (!wxEntryStart(argc, argv) || !wxTheApp->CallOnInit()) return EXIT_FAILURE;
    {
        wxEventLoop loop;
        const wxEventLoopActivator active(&loop);
        benchmark::RunSpecifiedBenchmarks(&reporter);
    }
    wxTheApp->OnExit();
    wxEntryCleanup();
}
