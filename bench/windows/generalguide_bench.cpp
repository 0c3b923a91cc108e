// A drag in a holey fibre of ten rings, beside drawing its picture anew.

#include <benchmark/benchmark.h>

#include "support/canvasuser.h"
#include "support/runningprogram.h"
#include "support/windows.h"
#include "wx/wglib/generalwindows/mwgcanvas.h"
#include "wx/wglib/generalwindows/mwguideframe.h"

namespace {

// The canvas belongs to a window of the given program, so the reference must not outlive it.
MwgCanvas& OpenHoleyFibre(RunningProgram& program) {
    program.Do(
        "p.addsubnode(mwguideNode,G); Ref& g = p.findnode(G); g.width=50; g.height=50;"
        "g.insertshape(1,holeyfibre,25,25); g.shapes[1].numrings=10; g.shapes[1].claddingradius=23");
    return *FindInside<MwgCanvas>(program.OpenWindow<MWGuideFrame>("g"));
}

void HoleyFibreDragStep(benchmark::State& state) {
    RunningProgram program;
    MwgCanvas& canvas = OpenHoleyFibre(program);
    CanvasUser user(canvas);
    // The middle of the guide, where the fibre was placed, so the press takes hold of it.
    user.Press({25, 25});
    for (int step = 0; [[maybe_unused]] auto _ : state) {
        // Goes through 27 to 35, then 26, so each step differs from the last and is a real move.
        user.MoveTo({26.0 + ++step % 10, 25});
        // Paints what the move has invalidated now. Otherwise it would wait for the event loop,
        // outside the time.
        canvas.Update();
    }
    user.Release();
}
BENCHMARK(HoleyFibreDragStep)->Unit(benchmark::kMillisecond)->UseRealTime();

void HoleyFibrePicture(benchmark::State& state) {
    RunningProgram program;
    MwgCanvas& canvas = OpenHoleyFibre(program);
    for ([[maybe_unused]] auto _ : state) {
        canvas.RefreshView();
        canvas.RefreshNow(true);
    }
}
BENCHMARK(HoleyFibrePicture)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
