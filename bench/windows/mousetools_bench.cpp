// The circuit editor with many elements, all of them in view. The aims for 5,000: select all in 50 ms, a step of a drag
// in 30 ms, hovering in 1 ms, undo in 0.5 s. Each time includes the repaint. Beside them, the toolkit drawing as many
// plain rectangles.

#include <benchmark/benchmark.h>
#include <wx/dcmemory.h>

#include "circuit/frame/vqeditorframe.h"
#include "support/canvasuser.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"

namespace {

constexpr int kColumns = 100;

class LargeCircuit : public CircuitIn<RunningProgram> {
public:
    explicit LargeCircuit(const benchmark::State& state) : frame(Build(state.range())), user(Canvas()) {
        user.ShowFrom({-2, -2}, 3.5);
        // Done here, so that it falls outside all the timed loops.
        frame.GetCommandManager()->TakeBaseCopy();
    }

    uiCanvas& Canvas() const { return *frame.GetCanvas(); }
    void Choose(int id) const {
        wxCommandEvent command(wxEVT_MENU, id);
        frame.ProcessWindowEvent(command);
        Canvas().RefreshNow();
    }

    // Must stay declared before user, which is made from the canvas of this frame.
    VqEditorFrame& frame;
    CanvasUser user;

private:
    VqEditorFrame& Build(long count) {
        std::string script = "d.setdimensions(-2,210,-2,110);";
        // Rows of 100 at a distance of 2: i = 205 is at (10, 4). For 5,000 the last is at (198,
        // 98), inside the dimensions.
        for (int i = 0; i < count; ++i)
            script += ktFormat("d.addgainwgsection(1,%d,%d);", 2 * (i % kColumns), 2 * (i / kColumns)).Str();
        Do(script);
        return OpenWindow<VqEditorFrame>("c");
    }
};

void SelectAll(benchmark::State& state) {
    LargeCircuit circuit(state);
    for (auto _ : state) {
        circuit.Choose(kCmdSelectAll);
        state.PauseTiming();
        // Each round has to start with nothing selected, or the next select all would have nothing
        // to do.
        circuit.Canvas().UnselectAll();
        state.ResumeTiming();
    }
}

void Hover(benchmark::State& state) {
    LargeCircuit circuit(state);
    circuit.Choose(kCmdSelectAll);
    int step = 0;
    // Follows the row at height 4 from 0 to 149.7 in steps of 0.3, over elements and the gaps
    // between them.
    for (auto _ : state) circuit.user.MoveTo({++step % 500 * 0.3, 4});
}

void DragStep(benchmark::State& state) {
    LargeCircuit circuit(state);
    circuit.Choose(kCmdSelectAll);
    // An element lies at (4, 4), in column 2 of row 2. As all are selected, pressing on it drags
    // them all.
    circuit.user.Press({4, 4});
    int step = 0;
    // Goes through 6 to 12, then 5, so no step repeats the place of the last.
    for (auto _ : state) circuit.user.MoveTo({5.0 + ++step % 8, 5});
    // Ends the drag without a drop, so the circuit stays as it was built.
    circuit.frame.CancelDrag();
}

void DragStepOfOne(benchmark::State& state) {
    LargeCircuit circuit(state);
    // The same press as in DragStep but with nothing selected before, so the difference between
    // the two is the cost of the other elements.
    circuit.user.Press({4, 4});
    int step = 0;
    for (auto _ : state) circuit.user.MoveTo({5.0 + ++step % 8, 5});
    circuit.frame.CancelDrag();
}

/// A drag of everything, which is one statement for each element, and its undo.
void DropAndUndo(benchmark::State& state, bool timesDrop) {
    LargeCircuit circuit(state);
    for (auto _ : state) {
        // The timer runs when a round begins, and must run again when it ends. In between it is on
        // for just one part: the release, or the undo with its repaint.
        state.PauseTiming();
        circuit.Choose(kCmdSelectAll);
        circuit.user.Press({4, 4});
        circuit.user.MoveTo({6, 5});
        if (timesDrop) state.ResumeTiming();
        circuit.user.Release();
        // Here the timer changes over: a timed drop ends, or a timed undo begins.
        timesDrop ? state.PauseTiming() : state.ResumeTiming();
        circuit.Choose(kCmdUndo);
        // When the undo is timed, the timer is still running and must not be started again.
        if (timesDrop) state.ResumeTiming();
    }
}

void Drop(benchmark::State& state) {
    DropAndUndo(state, true);
}

void Undo(benchmark::State& state) {
    DropAndUndo(state, false);
}

void PlainRectangles(benchmark::State& state) {
    wxBitmap picture(800, 600, 24);
    for (auto _ : state) {
        wxMemoryDC dc(picture);
        dc.SetBrush(*wxBLUE_BRUSH);
        // At 7 pixels apart, 5,000 rectangles reach to 697 by 347, inside the picture.
        for (int i = 0; i < state.range(); ++i) dc.DrawRectangle(7 * (i % kColumns), 7 * (i / kColumns), 4, 4);
    }
}

void Sizes(benchmark::internal::Benchmark* each) {
    // Sets no number of rounds. The registrations below add their own, fewer where a round is
    // long, and PlainRectangles leaves it to the library.
    each->Arg(500)->Arg(5'000)->Unit(benchmark::kMillisecond)->UseRealTime();
}

BENCHMARK(SelectAll)->Apply(Sizes)->Iterations(10);
BENCHMARK(Hover)->Apply(Sizes)->Iterations(1000);
BENCHMARK(DragStep)->Apply(Sizes)->Iterations(100);
BENCHMARK(DragStepOfOne)->Apply(Sizes)->Iterations(100);
BENCHMARK(Drop)->Apply(Sizes)->Iterations(5);
BENCHMARK(Undo)->Apply(Sizes)->Iterations(5);
BENCHMARK(PlainRectangles)->Apply(Sizes);

}  // namespace
