// A sheet of 1,000 rows from its construction to its first painting, beside the toolkit's own table. Needs a display.

#include <benchmark/benchmark.h>
#include <wx/app.h>
#include <wx/grid.h>

#include "common/parameters/ktnamespace.h"
#include "common/parameters/ktparameter.h"
#include "toolkit.h"
#include "ui/grid/propertygrid.h"
#include "ui/sheets/propertysheet.h"

namespace {

constexpr int kRows = 1000;

struct Values {
    double number = 1.55;
    int choice = 1;
    bool flag = true;
    ktParameter<double> parameter = 0.22;
};

// Four properties for each of 250 Values make the 1,000 rows. Members are destroyed in reverse
// order, so the sheet goes before the values and names it was filled from.
struct FilledSheet {
    FilledSheet() {
        for (Values& each : values) {
            const std::string name = "parameter " + std::to_string(&each - values.data());
            sheet.AddProp(name.c_str(), "a number", each.number, "[um]", "%.7g");
            sheet.AddProp(name.c_str(), "a choice", each.choice, "sinusoid;trapezoid;userfile", nullptr);
            sheet.AddProp(name.c_str(), "a flag", each.flag);
            sheet.AddProp(name.c_str(), "an expression", each.parameter, "[um]", &names);
        }
    }

    ktNameSpace names;
    std::vector<Values> values{kRows / 4};
    ktPropertyEditor sheet{nullptr, "Sheet"};
    wxPropEditor& grid = sheet.GetPanel().GetGrid();
};

// Skip() lets the window's own painting follow, and CallAfter queues the action until the event
// has been dealt with, so it finds the window painted. The handler keeps done between events, so
// later paintings do not queue the action again.
void AfterFirstPaint(wxWindow& window, std::function<void()> action) {
    window.Bind(wxEVT_PAINT, [&window, action, done = false](wxPaintEvent& event) mutable {
        event.Skip();
        if (!std::exchange(done, true)) window.CallAfter(action);
    });
}

void OpenSheet(benchmark::State& state) {
    StartToolkit();
    for (auto _ : state) {
        FilledSheet filled;
        // Bound before Execute, during which the first painting leads to the sheet being closed.
        AfterFirstPaint(filled.grid, [&] { filled.sheet.Close(); });
        filled.sheet.Execute();
    }
}

void OpenToolkitTable(benchmark::State& state) {
    StartToolkit();
    for (auto _ : state) {
        wxDialog dialog(nullptr, wxID_ANY, "Table", wxDefaultPosition, wxSize(400, 850));
        auto* table = new wxGrid(&dialog, wxID_ANY);
        table->CreateGrid(kRows, 3);
        for (int row = 0; row < kRows; ++row) {
            // Four rows share a number, as in FilledSheet.
            table->SetCellValue(row, 0, wxString::Format("parameter %d", row / 4));
            table->SetCellValue(row, 1, wxString::Format("%.7g", 1.55));
            table->SetCellValue(row, 2, "[um]");
        }
        table->AutoSizeColumns();
        // wxGrid draws its cells in a child window, so that is the one whose painting counts.
        AfterFirstPaint(*table->GetGridWindow(), [&] { dialog.EndModal(wxID_OK); });
        dialog.ShowModal();
    }
}

/// One step is a page down, painted. Read the CPU time: the wall time waits for the screen's next frame.
void ScrollSheet(benchmark::State& state) {
    StartToolkit();
    FilledSheet filled;
    int paintings = 0;
    filled.grid.Bind(wxEVT_PAINT, [&](wxPaintEvent& event) {
        ++paintings;
        event.Skip();
    });
    // The timed loop runs inside Execute, from the action queued after the first painting, when
    // the sheet is on the screen.
    AfterFirstPaint(filled.grid, [&] {
        for (auto _ : state) {
            // When there is no further page, it starts again from the top.
            if (!filled.grid.PageDown()) filled.grid.Scroll(0, 0);
            filled.grid.Refresh();
            // Waits until the counter shows a painting; the sleep keeps the waiting out of the CPU
            // time.
            for (const int before = paintings; paintings == before; wxMilliSleep(1)) wxYield();
        }
        filled.sheet.Close();
    });
    filled.sheet.Execute();
}

}  // namespace

BENCHMARK(OpenSheet)->Unit(benchmark::kMillisecond);
BENCHMARK(OpenToolkitTable)->Unit(benchmark::kMillisecond);
// With a fixed count the function, which opens a sheet, is not called again just to find a
// suitable number.
BENCHMARK(ScrollSheet)->Unit(benchmark::kMillisecond)->Iterations(100);
