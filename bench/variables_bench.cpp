// The variables window with 20,000 variables, each defined by the one before, beside the toolkit's own table.
// Needs a display.

#include <benchmark/benchmark.h>
#include <wx/grid.h>

#include "common/parameters/ktnamespace.h"
#include "toolkit.h"
#include "ui/nodes/ktvariablesframe.h"
#include "ui/projects/ktvariablesnode.h"

namespace {

// A chain this long makes the last value depend on all the others: if x0 is v, x3 is v + 0.3.
constexpr int kVariables = 20000;

// Members are destroyed in reverse order, so the view goes before the tree that owns the node it
// was given.
struct Project {
    Project() {
        StartToolkit();
        top.AddNode(std::make_unique<ktVariablesNode>());
        for (int i = 0; i < kVariables; ++i) {
            // The index i names the new variable at once, so variables must be added in order. x0
            // gets no expression and starts the chain; x1 becomes x0+0.1.
            Node().AddVariable(ktFormat("x%d", i));
            if (i > 0) Node().GetVariable(i)->SetExpression(ktFormat("x%d+0.1", i - 1));
        }
        view.setProjectNode(&Node());
    }
    // The cast is unchecked and holds only while the added node stands second in the tree.
    ktVariablesNode& Node() { return static_cast<ktVariablesNode&>(*top.getNodes()[1]); }

    ktProjectNode top;
    ktVariablesNodeView view;
};

void OpenWindow(benchmark::State& state) {
    Project project;
    // The frame lives for one round, so closing the window is timed too.
    for (auto _ : state) ktVariablesFrame frame(&project.view, nullptr);
}

void FillToolkitTable(benchmark::State& state) {
    StartToolkit();
    for (auto _ : state) {
        wxFrame frame(nullptr, wxID_ANY, "Table");
        auto* table = new wxGrid(&frame, wxID_ANY);
        table->CreateGrid(kVariables, 3);
        for (int row = 0; row < kVariables; ++row) {
            table->SetCellValue(row, 0, wxString::Format("x%d", row));
            table->SetCellValue(row, 1, wxString::Format("x%d+0.1", row - 1));
            // The grid computes nothing, so the value is worked out here: row 3 reads x3, x2+0.1,
            // 0.3.
            table->SetCellValue(row, 2, wxString::Format("%.8g", 0.1 * row));
        }
    }
}

void ChangeAllValues(benchmark::State& state) {
    Project project;
    ktVariablesFrame frame(&project.view, nullptr);
    double value = 0;
    for (auto _ : state) {
        // A new number each round, so that there is a change to pass down the chain from x0.
        project.Node().GetVariable(0)->SetValue(++value);
        frame.HandleVariableChanged();
    }
}

}  // namespace

BENCHMARK(OpenWindow)->Unit(benchmark::kMillisecond);
BENCHMARK(FillToolkitTable)->Unit(benchmark::kMillisecond);
BENCHMARK(ChangeAllValues)->Unit(benchmark::kMillisecond);
