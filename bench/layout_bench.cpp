// A document of many boxes is edited by a recorded statement, the edit undone, and the project opened. The aims for
// 5,000 objects: under 1 ms, 0.5 s and 1 s, all growing no faster than the document. Beside them, the same statement
// without the history, and the bare reading of the file into a block.

#include <benchmark/benchmark.h>

#include "support/scriptedprogram.h"
#include "support/testdocument.h"

namespace {

class LayoutProgram : public ScriptedProgram {
public:
    explicit LayoutProgram(const benchmark::State& state) : node(TestDocumentNode::AddTo(*this)) {
        for (int i = 0; i < state.range(); ++i) Do(ktFormat("n.device.addbox(1,%d,%d,1,1)", i % 100, i / 100).Str());
        node.GetCommandManager().TakeBaseCopy();
    }

    /// Each differs from the one before.
    KTString NextMove() { return node.GetDevice()->GetPath() + ktFormat(".objects[7].setposition(%d,0)", ++moves_); }

    TestDocumentNode& node;

private:
    int moves_ = 0;
};

void RecordedStatement(benchmark::State& state) {
    LayoutProgram program(state);
    for (auto _ : state) program.node.GetCommandManager().Execute(program.NextMove());
}

void BareStatement(benchmark::State& state) {
    LayoutProgram program(state);
    for (auto _ : state) program.Do(program.NextMove().Str());
}

void EditAndUndo(benchmark::State& state) {
    LayoutProgram program(state);
    for (auto _ : state) {
        program.node.GetCommandManager().Execute(program.NextMove());
        program.node.GetCommandManager().Undo();
    }
}

void CloseAndOpen(benchmark::State& state) {
    LayoutProgram program(state);
    program.Saved();
    for (auto _ : state) program.Open();
}

void LoadBareBlock(benchmark::State& state) {
    const std::string text = LayoutProgram(state).Saved();
    for (auto _ : state) benchmark::DoNotOptimize(TextBlock().LoadBlock(text.c_str()));
}

void Sizes(benchmark::internal::Benchmark* each) {
    each->Arg(500)->Arg(5'000)->Unit(benchmark::kMillisecond);
}

BENCHMARK(RecordedStatement)->Apply(Sizes);
BENCHMARK(BareStatement)->Apply(Sizes);
BENCHMARK(EditAndUndo)->Apply(Sizes);
BENCHMARK(CloseAndOpen)->Apply(Sizes);
BENCHMARK(LoadBareBlock)->Apply(Sizes);

}  // namespace
