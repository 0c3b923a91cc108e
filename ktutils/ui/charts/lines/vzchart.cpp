/*
 * Builds the chart window and offers a one-call way to plot arrays. The constructor stacks the
 * toolbar above the canvas, which takes all remaining height and the keyboard focus. Both public
 * quick-plot functions pass on to one template, which serves float and double.
 */
#include "ui/charts/lines/vzchart.h"

#include <wx/app.h>
#include <wx/sizer.h>

#include "ui/charts/lines/vzcharttbar.h"

namespace {

// Needs a running wxWidgets application for the parent window. The data must be set before Plot,
// which draws nothing without an x set.
vzChart* QuickPlot(int first, int last, const auto* x, const auto* y, const char* title, const char* xTitle,
                   const char* yTitle) {
    auto* chart = new vzChart(wxTheApp->GetTopWindow(), title, first, last);
    chart->SetXData(x, xTitle);
    chart->SetYData(y, yTitle);
    chart->Plot();
    return chart;
}

}  // namespace

vzChart::vzChart(wxWindow* parent, const char* title, int first, int last, int width, int height)
    : vzWidgetFrame(parent, title, width, height, first, last) {
    bar_ = new vzChartTBar(this);
    auto* column = new wxBoxSizer(wxVERTICAL);
    column->Add(bar_, wxSizerFlags().Expand());
    column->Add(GetCanvas(), wxSizerFlags(1).Expand());
    SetSizer(column);
    Layout();
    GetCanvas()->SetFocusIgnoringChildren();
}

vzChart* vzQuickPlot(int first, int last, const float* x, const float* y, const char* title, const char* xTitle,
                     const char* yTitle) {
    return QuickPlot(first, last, x, y, title, xTitle, yTitle);
}

vzChart* vzQuickPlot(int first, int last, const double* x, const double* y, const char* title, const char* xTitle,
                     const char* yTitle) {
    return QuickPlot(first, last, x, y, title, xTitle, yTitle);
}
