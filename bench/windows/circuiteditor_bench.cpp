// A circuit of 1,000 elements, all in view in its editor. The aims: a repaint in 50 ms, 25 pictures a second while 100
// are dragged, and all selected and deleted in under a second. Beside them, the toolkit drawing as many plain figures.

#include <benchmark/benchmark.h>
#include <wx/dcmemory.h>

#include "circuit/document/vqdevice.h"
#include "circuit/frame/vqeditorframe.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "support/windows.h"

namespace {

constexpr int kColumns = 40, kRows = 25, kElements = kColumns * kRows;
constexpr double kPitch = 1.7;
const wxSize kWindowSize(1500, 950);

/// Rows of linked elements. Of ten, one is a gain section on a waveguide with a drive and a monitor, and one a facet.
class LargeCircuit : public CircuitIn<RunningProgram> {
public:
    // The guide ends up on the clipboard, from where AddElement pastes it into the gain sections.
    // Nothing else may be copied before they are all made.
    LargeCircuit() {
        Do("p.addsubnode(rwguideNode,G); Ref& g = p.findnode(G); g.insertslice(1); g.slices[1].insertlayer(1);"
           "g.copy()");
        // One cell of 1.7 by 1.7 for each element, so 68 by 42.5.
        Do(ktFormat("d.setdimensions(0,%g,0,%g)", kColumns * kPitch, kRows * kPitch).Str());
        // Elements come before links, drives and monitors, as those refer to them by number.
        for (int i = 0; i < kElements; ++i) AddElement(i);
        // Statements count from 1, so i and i + 1 are neighbours. Multiples of 40 end a row and
        // get no link: 40 and 41 lie on different rows.
        for (int i = 1; i < kElements; ++i)
            if (i % kColumns != 0) Do(ktFormat("d.addlink(1,%d,2,%d,1)", i, i + 1).Str());
        // Numbers 1, 11, 21 are the indices 0, 10, 20 that AddElement turned into gain sections.
        for (int i = 1; i <= kElements; i += 10)
            Do(ktFormat("d.addcurrdrive(1,%d,1); d.addmonitor(1,%d,2)", i, i).Str());

        frame = &OpenWindow<VqEditorFrame>("c");
        canvas = frame->GetCanvas();
        frame->SetSize(wxRect(wxPoint(0, 0), kWindowSize));
        // The window system may apply the new size later. Zooming before the canvas has grown
        // would fit the circuit to the old size.
        WaitFor([&] { return canvas->GetSize().x > kWindowSize.x - 50; });
        frame->ZoomToFit();
        wxTheApp->Yield();
    }

    // Takes a point in the circuit's coordinates and hands the event straight to the canvas, so
    // its handlers have run when this returns.
    void Mouse(wxEventType type, double z, double x) const {
        wxMouseEvent event(type);
        event.SetPosition(canvas->ToDev(z, x));
        // A motion carries the button only while the canvas holds the mouse capture. That makes
        // the same call a drag after a press and a hover otherwise.
        event.SetLeftDown(type != wxEVT_LEFT_UP && (type == wxEVT_LEFT_DOWN || canvas->HasCapture()));
        canvas->ProcessWindowEvent(event);
    }

    VqEditorFrame* frame;
    uiCanvas* canvas;

private:
    void AddElement(int i) {
        const char* kind = i % 10 == 0 ? "gainwgsection" : i % 10 == 5 ? "facet" : "wgsection";
        // The middle of the cell, filled row by row: i = 42 is column 2, row 1, so z = 2.5 * 1.7 =
        // 4.25 and x = 1.5 * 1.7 = 2.55. The row relies on integer division.
        const double z = (i % kColumns + 0.5) * kPitch, x = (i / kColumns + 0.5) * kPitch;
        Do(ktFormat("Ref& e = d.add%s(1,%g,%g)", kind, z, x).Str());
        if (i % 10 == 0) Do("e.pastewgref()");
    }
};

void Repaint(benchmark::State& state) {
    LargeCircuit circuit;
    for (auto _ : state) circuit.canvas->RefreshNow(true);
}

void DrawPlainFigures(benchmark::State& state) {
    wxBitmap bitmap(kWindowSize, 24);
    wxMemoryDC dc(bitmap);
    for (auto _ : state) {
        for (int i = 0; i < kElements; ++i) {
            // At 35 pixels apart the figures take 1400 by 875, inside the bitmap.
            const int x = 35 * (i % kColumns), y = 35 * (i / kColumns);
            dc.SetBrush(*wxBLUE_BRUSH);
            dc.DrawRectangle(x, y, 20, 14);
            dc.SetBrush(*wxYELLOW_BRUSH);
            dc.DrawRectangle(x + 4, y + 6, 12, 3);
            dc.SetBrush(*wxBLACK_BRUSH);
            dc.DrawCircle(x, y + 7, 2);
            dc.DrawCircle(x + 20, y + 7, 2);
            dc.DrawLine(x + 20, y + 7, x + 35, y + 7);
        }
    }
}

void Hover(benchmark::State& state) {
    LargeCircuit circuit;
    int step = 0;
    // Runs along the middle of row 10, from z = 0 to 59.9 in steps of 0.1, then starts again.
    for (auto _ : state) circuit.Mouse(wxEVT_MOTION, ++step % 600 * 0.1, 10.5 * kPitch);
}

/// One picture: ten by ten elements move, with all that sits on them.
void DragHundred(benchmark::State& state) {
    LargeCircuit circuit;
    // A selection box from (16.75, 8.49) to (34, 25.6). It holds the centres of columns 10 to 19
    // (17.85 to 33.15) and of rows 5 to 14 (9.35 to 24.65), which are the hundred elements.
    circuit.Mouse(wxEVT_LEFT_DOWN, 10 * kPitch - 0.25, 5 * kPitch - 0.01);
    circuit.Mouse(wxEVT_MOTION, 20 * kPitch, 15 * kPitch + 0.1);
    circuit.Mouse(wxEVT_LEFT_UP, 20 * kPitch, 15 * kPitch + 0.1);
    state.counters["selected"] = circuit.canvas->GetNumSelectedObjects();

    // The centre of column 12, row 7, which is in the selection, so pressing there takes hold of
    // the whole group.
    const double z = 12.5 * kPitch, x = 7.5 * kPitch;
    circuit.Mouse(wxEVT_LEFT_DOWN, z, x);
    int step = 0;
    for (auto _ : state) {
        // The offset in z runs 2, 3, 4, 1 and round again, so no two steps in a row are at the
        // same place and each has something to move.
        circuit.Mouse(wxEVT_MOTION, z + ++step % 4 + 1, x + 1);
        circuit.canvas->RefreshNow();
    }
    // The element under the mouse has index 292, so number 293. It should be 1 further in x, which
    // its position keeps in y; the check asks for half of that. It comes before the release, so it
    // sees what the drag itself has done.
    if (circuit.frame->GetCircuit()->GetObjectAt(7 * kColumns + 13)->GetPosition().y < x + 0.5)
        state.SkipWithError("nothing was dragged");
    circuit.Mouse(wxEVT_LEFT_UP, z, x);
}

void SelectAllAndDelete(benchmark::State& state) {
    LargeCircuit circuit;
    for (auto _ : state) {
        circuit.frame->ProcessCommand(kCmdSelectAll);
        circuit.canvas->RefreshNow();
        circuit.frame->ProcessCommand(kCmdDelete);
        circuit.canvas->RefreshNow();
        state.PauseTiming();
        // Checking and restoring are not timed. The undo brings the circuit back, so the next
        // round again has everything to delete.
        if (circuit.frame->GetCircuit()->GetNumObjects() > 0) state.SkipWithError("something was left");
        circuit.frame->Undo();
        state.ResumeTiming();
    }
}

// Real time includes waiting for the window system, which the processor time of this thread would
// leave out.
void InRealTime(benchmark::internal::Benchmark* each) {
    each->Unit(benchmark::kMillisecond)->UseRealTime();
}

BENCHMARK(Repaint)->Apply(InRealTime)->Iterations(30);
BENCHMARK(DrawPlainFigures)->Apply(InRealTime)->Iterations(30);
BENCHMARK(Hover)->Apply(InRealTime)->Iterations(1000);
BENCHMARK(DragHundred)->Apply(InRealTime)->Iterations(40);
BENCHMARK(SelectAllAndDelete)->Apply(InRealTime)->Iterations(3);

}  // namespace
