// A chain of linked elements is built by statements, saved, opened, and an edit of it undone. The aim: under a second
// each for 1,000 elements, and no more than 15 times as long for 10,000. Beside them, the bare writing of the file.

#include <benchmark/benchmark.h>

#include "circuit/document/vqdevice.h"
#include "circuit/document/vqdevicenode.h"
#include "support/scriptedprogram.h"

namespace {

/// Of ten elements one is a gain section with a drive and a monitor, and one a facet.
std::vector<std::string> ChainOf(int numElements) {
    std::vector<std::string> statements;
    // Objects are numbered from 1 in the order they are made, so 0 in previous can mean that there
    // is no element to link to yet.
    int numObjects = 0, previous = 0;
    // Returns the number of the object that the statement makes. This holds as long as a statement
    // makes exactly one object; otherwise the links that follow would name the wrong ones.
    const auto add = [&](const KTString& statement) {
        statements.push_back(statement.Str());
        return ++numObjects;
    };
    for (int i = 0; i < numElements; ++i) {
        const bool hasGain = i % 10 == 0;
        const int element = add(i % 10 == 5 ? ktFormat("Ref& e = d.addfacet(1,%d,0); e.reflcoeffte=0.3", 2 * i)
                                            : ktFormat("Ref& e = d.add%swgsection(1,%d,0); e.length=100; e.tsub=30",
                                                       hasGain ? "gain" : "", 2 * i));
        // A link takes a number too, although it is not used. The first gain section is object 1,
        // its drive 2 and its monitor 3; the next element is 4, and the link from 1 to 4 is 5.
        if (previous) add(ktFormat("d.addlink(1,%d,2,%d,1)", previous, element));
        if (hasGain) {
            add(ktFormat("Ref& i = d.addcurrdrive(1,%d,1); i.elecsig.insert(RAMP,1)", element));
            add(ktFormat("Ref& m = d.addmonitor(1,%d,2); m.instrumentlist.insert(facetP,1)", element));
        }
        previous = element;
    }
    return statements;
}

class CircuitProgram : public ScriptedProgram {
public:
    // Defines the reference d, which the statements of ChainOf start from.
    CircuitProgram() { Do("p.addsubnode(VqDevice,C); Ref& c = p.findnode(C); Ref& d = c.vqdevice"); }
    // The delegated constructor runs first, so d exists by the time the chain is built.
    explicit CircuitProgram(const benchmark::State& state) : CircuitProgram() {
        DoAll(ChainOf(static_cast<int>(state.range())));
    }

    void DoAll(const std::vector<std::string>& statements) {
        for (const std::string& statement : statements) Do(statement);
    }
};

void Build(benchmark::State& state) {
    const std::vector<std::string> statements = ChainOf(static_cast<int>(state.range()));
    for (auto _ : state) {
        // The clock stands still while the program is set up and while it is taken down. The inner
        // block ends after the second pause, so the destructor runs untimed as well.
        state.PauseTiming();
        {
            CircuitProgram program;
            state.ResumeTiming();
            program.DoAll(statements);
            state.PauseTiming();
        }
        state.ResumeTiming();
    }
}

void Save(benchmark::State& state) {
    CircuitProgram program(state);
    for (auto _ : state) program.Do("p.savetofile(p.prj)");
}

void WriteSameBytes(benchmark::State& state) {
    CircuitProgram program(state);
    // The text of the saved project, so that this measures the same number of bytes as Save
    // without the work of producing them.
    const std::string text = program.Saved();
    for (auto _ : state) program.folder.Write("bare.txt", text);
    state.SetBytesProcessed(state.iterations() * std::ssize(text));
}

void CloseAndOpen(benchmark::State& state) {
    CircuitProgram program(state);
    // Called for its effect, before the clock starts; the text it returns is not needed.
    program.Saved();
    for (auto _ : state) program.Open();
}

void EditAndUndo(benchmark::State& state) {
    CircuitProgram program(state);
    VqDeviceNode& node = program.At<VqDeviceNode>("c");
    // Done once ahead of the loop, so its cost is not part of an edit.
    node.GetCommandManager().TakeBaseCopy();
    for (auto _ : state) {
        // Object 1 is the first gain section, which has a drive, a monitor and a link attached.
        // The undo puts it back, so each pass edits the same full chain.
        node.GetCommandManager().Execute(node.GetCircuit()->GetPath() + ".removeobject(1)");
        node.GetCommandManager().Undo();
    }
}

void Sizes(benchmark::internal::Benchmark* each) {
    // Ten times the elements: the ratio of the two times is the figure to hold against the limit
    // of 15.
    each->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);
}

BENCHMARK(Build)->Apply(Sizes);
BENCHMARK(Save)->Apply(Sizes);
BENCHMARK(WriteSameBytes)->Apply(Sizes);
BENCHMARK(CloseAndOpen)->Apply(Sizes);
BENCHMARK(EditAndUndo)->Apply(Sizes);

}  // namespace
