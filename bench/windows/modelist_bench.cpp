// From a key in the mode list to the painted preview, for a silicon wire; the argument is the number of cells each way.
// The aim is 0.1 s. Beside it, the toolkit painting a plain picture of as many cells into the same canvas.

#include <benchmark/benchmark.h>
#include <wx/dcmemory.h>
#include <wx/listbox.h>

#include <chrono>

#include "support/runningprogram.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "wx/wglib/modewindows/previewcanvas.h"
#include "wx/wglib/modewindows/wgmodefindersettings.h"
#include "wx/wglib/modewindows/wgrootscannerdlg.h"

namespace {

constexpr int kModes = 6;

// A wire of 0.9 by 0.22 in the middle of a window of 3 by 2.22. The update comes last, when shape,
// indices and grid are set. The guide belongs to the program, which must outlive the reference.
WGuide& SolveWire(RunningProgram& program, int cells) {
    program.Do("p.addsubnode(mwguideNode,G); Ref& g = p.findnode(G); Ref& e = g.evlist; g.width=3; g.height=2.22");
    program.Do("g.insertshape(1,rectangle,1.5,1.11); Ref& c = g.shapes[1]; c.setSize(0.9,0.22)");
    program.Do("c.nr11=3.48; c.nr22=3.48; c.nr33=3.48");
    program.Do(ktFormat("e.rvp.nx=%d; e.rvp.ny=%d; e.rvp.maxnmodes=%d; e.update()", cells, cells, kModes).Str());
    return *program.At<wgEVlist>("g.evlist").guide;
}

double MillisecondsOf(auto work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

void StepThroughList(benchmark::State& state) {
    const int cells = static_cast<int>(state.range(0));
    RunningProgram program;
    WGuide& guide = SolveWire(program, cells);
    wgModeFinderSettings settings;
    settings.parms = guide.evlist->svp;
    wgRootScannerDlg finder(wxTheApp->GetTopWindow(), &settings, &guide, true, true, nullptr);
    finder.SetupWindow();
    ShowAndActivate(finder);

    auto& list = *FindInside<wxListBox>(finder);
    auto& preview = *FindInside<PreviewCanvas>(finder);
    int row = 0;
    const auto step = [&] {
        // Starts at row 1 and wraps round: 1, 2, 3, 4, 5, 0.
        list.SetSelection(++row % kModes);
        // Setting the selection from code sends no event, so the dialog has to be told separately.
        SendCommand(list, wxEVT_LISTBOX);
        preview.GetPicture();
        // Lets the pending paint events run, so that the painting falls within the step.
        wxTheApp->Yield();
    };

    double slowest = 0;
    // Rows 1 to 5 are each chosen for the first time here, and the slowest is kept. The timed loop
    // goes on from row 0 and comes back to rows already visited, so a first visit that costs more
    // shows only in this counter.
    for (int mode = 1; mode < kModes; ++mode) slowest = std::max(slowest, MillisecondsOf(step));
    state.counters["first_visit_ms"] = slowest;
    state.counters["plain_picture_ms"] = MillisecondsOf([&] {
        wxBitmap picture(preview.GetClientSize());
        // Points bound the cells, so 60 cells make an image of 61 by 61, stretched to the size of
        // the preview.
        wxMemoryDC(picture).DrawBitmap(wxImage(cells + 1, cells + 1).Scale(picture.GetWidth(), picture.GetHeight()), 0,
                                       0);
    });
    for (auto _ : state) step();
}
// Thirty rounds go through the six modes five times, so each mode counts equally.
BENCHMARK(StepThroughList)->Arg(60)->Arg(200)->Arg(400)->Iterations(30)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
