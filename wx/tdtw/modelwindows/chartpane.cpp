/*
 * Lays charts out in a grid of equal cells on one canvas, which takes them over from their unique
 * pointers once the previous set is removed.
 */
#include "wx/tdtw/modelwindows/chartpane.h"

#include <wx/sizer.h>

#include "ui/charts/windows/vzcanvas.h"

ChartPane::ChartPane(wxWindow& placeholder)
    : canvas_(new vzCanvas(&placeholder, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxBORDER_THEME)) {
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(canvas_, wxSizerFlags(1).Expand());
    placeholder.SetSizer(sizer);
    placeholder.Layout();
}

void ChartPane::Show(Charts charts, int columns) {
    for (vzPlotraneW* chart : std::exchange(shown_, {})) canvas_->RemoveWidget(chart);

    const int count = static_cast<int>(charts.size());
    // Rounds up, so 5 charts in 2 columns give (5 + 1) / 2 = 3 rows; `columns` must not be 0.
    const int rows = (count + columns - 1) / columns;
    for (int k = 0; k < count; ++k) {
        // Floats keep the divisions below from truncating.
        const float column = k % columns, row = k / columns;
        shown_.push_back(charts[k].release());
        canvas_->InsertWidget(shown_.back(), true, column / columns, row / rows, (column + 1) / columns,
                              (row + 1) / rows);
    }
    canvas_->Refresh();
}

void ChartPane::Show(std::unique_ptr<vzPlotraneW> chart) {
    Charts charts;
    charts.push_back(std::move(chart));
    Show(std::move(charts));
}
