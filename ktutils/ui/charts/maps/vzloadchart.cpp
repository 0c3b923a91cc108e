/*
 * Reads a chart file once to find its signature word, then has the matching kind of window import
 * the same path again and plot itself. The library's error flag links the steps: vzLoadChart
 * clears it, ImportFile may set it, and the openers plot only while it is clear.
 */
#include "ui/charts/maps/vzloadchart.h"

#include "common/text/ktstring.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/charts/maps/vzarray.h"
#include "ui/charts/maps/vzvector.h"
#include "ui/charts/windows/chartfiles.h"
#include "ui/toolkit/wxtext.h"

namespace {

void OpenArrayChart(wxWindow* parent, const char* path) {
    auto* chart = new vzArray(parent, "");
    chart->ImportFile(path);
    if (vzErrorFlag()) return;

    // A file need not have coordinates: the points are then counted.
    if (const vzGridAxis x = chart->XData(); x.values.empty())
        chart->SetXData(1.0f * x.first, 1.0f * x.last, x.title.c_str());
    if (const vzGridAxis y = chart->YData(); y.values.empty())
        chart->SetYData(1.0f * y.first, 1.0f * y.last, y.title.c_str());
    chart->SetTitle(ToWx(chart->GetGraphTitle()));
    chart->CmPlot(1, kvzPlotAsConfigured, true);
}

void OpenLineChart(wxWindow* parent, const char* path) {
    auto* chart = new vzChart(parent, "VZ Chart", 0, 0);
    chart->ImportFile(path);
    if (!vzErrorFlag()) chart->Plot();
}

void OpenVectorChart(wxWindow* parent, const char* path) {
    auto* chart = new vzVector(parent, "Vector Plot");
    chart->ImportFile(path);
    if (!vzErrorFlag()) chart->CmPlot();
}

}  // namespace

void vzLoadChart(wxWindow* parent, const char* path) {
    // A flag left over from an earlier error would look like a failed import to the openers, and a
    // good file would stay unplotted.
    vzClearErrorFlag();
    const std::optional<std::string> text = vzReadChartFile(path);
    if (!text) return vzError(ktFormat("failed to open file %s", path), parent);

    const std::string_view signature = vzTextCursor(*text).Word();
    // VZCHART2D contains VZCHART, so it has to be tested first, or array files would open as line
    // charts.
    if (signature.find("VZCHART2D") != signature.npos)
        OpenArrayChart(parent, path);
    else if (signature.find("VZCHART") != signature.npos)
        OpenLineChart(parent, path);
    else if (signature.find("VZVECTORCHART") != signature.npos)
        OpenVectorChart(parent, path);
    else
        vzError("unrecognised chart file, corrupt?", parent);
}
