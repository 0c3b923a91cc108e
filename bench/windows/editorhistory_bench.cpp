// Undo and the clipboard in an open editor, on a chain of linked elements, each with the repaint. The aim for 5,000
// elements: undo in 0.5 s, however full the history is. Beside them, one copy of the document, which undo cannot beat.

#include <benchmark/benchmark.h>

#include "editor/frame/kteditorframe.h"
#include "editor/objects/ktcopymap.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"

namespace {

constexpr int kColumns = 100;

class OpenCircuit : public CircuitIn<RunningProgram> {
public:
    explicit OpenCircuit(const benchmark::State& state)
        : numElements(static_cast<int>(state.range())), frame(Build()) {}

    // Goes through the frame's handlers as a menu choice would, then repaints at once, so the
    // caller's time includes the painting.
    void Choose(int id) const {
        wxCommandEvent command(wxEVT_MENU, id);
        frame.ProcessWindowEvent(command);
        frame.GetCanvas()->RefreshNow();
    }

    /// As many steps as the history holds; each moves the first so many elements.
    void FillHistory(int numMoved) const {
        // The offset grows by 0.125 with each step, so every step really changes the positions. At
        // step 8 element 206 (i = 205: column 5, row 2) goes to (15, 4 + 1).
        for (int step = 1; step <= ktCommandManager::kDefaultHistoryLimit; ++step) {
            KTString script = "";
            for (int i = 0; i < numMoved; ++i)
                script += ktFormat("%s.objects[%d].setposition(%d,%g)\n", frame.GetDevice()->GetPath().Chars(), i + 1,
                                   3 * (i % kColumns), 2 * (i / kColumns) + 0.125 * step);
            // All moves of a step are executed as one script, not one by one.
            frame.GetCommandManager()->Execute(script);
        }
    }

    // Must stay declared before frame: Build makes the frame and reads this count, and members are
    // initialised in the order of declaration.
    const int numElements;
    ktEditorFrame& frame;

private:
    ktEditorFrame& Build() {
        // Room for 5,000 elements: the last column is at 297 and the last row at 98.
        std::string script = "d.setdimensions(-2,302,-2,110);";
        for (int i = 0; i < numElements; ++i)
            script += ktFormat("d.addwgsection(1,%d,%d);", 3 * (i % kColumns), 2 * (i / kColumns)).Str();
        // Every hundredth element ends its row, so the links form one chain per row.
        for (int i = 1; i < numElements; ++i)
            if (i % kColumns != 0) script += ktFormat("d.addlink(1,%d,2,%d,1);", i, i + 1).Str();
        Do(script);
        return OpenWindow<ktEditorFrame>("c");
    }
};

void UndoAndRedoOfMoves(benchmark::State& state, bool ofAll) {
    const OpenCircuit circuit(state);
    circuit.FillHistory(ofAll ? circuit.numElements : 1);
    int step = 0;
    // Undo and redo take turns, so the history keeps its depth however many rounds are run, and
    // the reported time is the mean of both.
    for (auto _ : state) circuit.Choose(step++ % 2 == 0 ? kCmdUndo : kCmdRedo);
}

void UndoAfterMovingOne(benchmark::State& state) {
    UndoAndRedoOfMoves(state, false);
}

void UndoAfterMovingAll(benchmark::State& state) {
    UndoAndRedoOfMoves(state, true);
}

// Times one command on a full selection and a full clipboard. Cut needs the first and paste the
// second; both are renewed in each round, as the command and its undo may change them.
void TimeOnEverything(benchmark::State& state, int command) {
    const OpenCircuit circuit(state);
    for (auto _ : state) {
        state.PauseTiming();
        circuit.Choose(kCmdSelectAll);
        circuit.Choose(kCmdCopy);
        state.ResumeTiming();
        circuit.Choose(command);
        state.PauseTiming();
        // Takes the command back, so that each round starts with the same number of elements.
        circuit.Choose(kCmdUndo);
        state.ResumeTiming();
    }
}

void CutAll(benchmark::State& state) {
    TimeOnEverything(state, kCmdCut);
}

void PasteAll(benchmark::State& state) {
    TimeOnEverything(state, kCmdPaste);
}

void CopyOfDocument(benchmark::State& state) {
    const OpenCircuit circuit(state);
    for (auto _ : state) {
        // A fresh map for each round, so none starts with what an earlier one left in it.
        ktCopyMap map;
        benchmark::DoNotOptimize(ktCopyOf(*circuit.frame.GetDevice(), map));
    }
}

void Sizes(benchmark::internal::Benchmark* each) {
    // The argument is the number of elements that OpenCircuit builds. An even number of rounds
    // gives as many undos as redos.
    each->Arg(500)->Arg(5'000)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(4);
}

BENCHMARK(UndoAfterMovingOne)->Apply(Sizes);
BENCHMARK(UndoAfterMovingAll)->Apply(Sizes);
BENCHMARK(CutAll)->Apply(Sizes);
BENCHMARK(PasteAll)->Apply(Sizes);
BENCHMARK(CopyOfDocument)->Apply(Sizes);

}  // namespace
