#include "wx/tdtw/resultwindows/peaktrackerdlg.h"

#include <wx/app.h>

#include <algorithm>
#include <limits>

#include "common/errors/kterror.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/dialogs/controls.h"
#include "ui/mainwindow/exportfile.h"
#include "wx/tdtw/peaktrack/peaktracker.h"
#include "wx/tdtw/resultwindows/resultcharts.h"
#include "wx/tdtw/resultwindows/resultcontrols.h"

namespace {

constexpr int kPlotWidth = 560, kPlotHeight = 640;
constexpr int kLinePen = 20;
constexpr int kDefaultPair = -1;

// The next export offers them again.
KTString exportFile;
KTString exportFormat = "%-12.7g";

using PeakValue = float (PeakData::*)(int) const;

struct Axis {
    double minimum, maximum;
    const char* label;
};

Axis WithLimits(const Axis& automatic, const auto& limits) {
    return {vzLimitValue(limits.minimum.Str()).value_or(automatic.minimum),
            vzLimitValue(limits.maximum.Str()).value_or(automatic.maximum), automatic.label};
}

Axis AxisOver(const ktPeakTracker& tracker, PeakValue value, const char* label) {
    Axis axis{std::numeric_limits<double>::max(), std::numeric_limits<double>::lowest(), label};
    for (const PeakData& line : tracker.GetLines()) {
        for (int i = line.GetFirst(); i <= line.GetLast(); ++i) {
            axis.minimum = std::min<double>(axis.minimum, (line.*value)(i));
            axis.maximum = std::max<double>(axis.maximum, (line.*value)(i));
        }
    }
    return axis;
}

void DrawLines(vzPlotraneW& widget, const ktPeakTracker& tracker, PeakValue value, const Axis& x, const Axis& y) {
    widget.OpenGraph(kvzLayoutBordered | kvzGraphNoRightNumbers | kvzGraphNoTitle);
    widget.SetXAxis(x.minimum, x.maximum, 0, x.label, 0, kDefaultPair);
    widget.SetYAxis(y.minimum, y.maximum, 0, y.label, 0, kDefaultPair);
    constexpr std::array kColours{2, 4, 3, 6, 1, 5, 11, 13};  // of the palette: those that read on the plot's ground
    for (std::size_t number = 0; const PeakData& line : tracker.GetLines()) {
        widget.SetPenStyle(kLinePen, kColours[number++ % kColours.size()], kvzSolid, 1);
        widget.SetPairPen(kDefaultPair, kLinePen);
        widget.Move(tracker.GetX()[line.GetFirst()], (line.*value)(line.GetFirst()), kDefaultPair);
        for (int i = line.GetFirst() + 1; i <= line.GetLast(); ++i)
            widget.Draw(tracker.GetX()[i], (line.*value)(i), kDefaultPair);
    }
    widget.CloseGraph();
    widget.RefreshWidget();
}

}  // namespace

ktPeakTrackerDlg::ktPeakTrackerDlg(wxWindow* parent, ktPeakTracker& tracker)
    : DDialog(parent, "IDD_PEAKTRACKDLG"), tracker_(tracker), numPeaks_(tracker.GetNPeaks()) {
    DConnect(numPeaks_, "IDC_NPEAKS");
    DConnect(tracker.pwidth, "IDC_MINPEAKWIDTH", "%.7g");
    DConnect(tracker.resptime, "IDC_TCONST", "%.7g");
    DConnect(tracker.minlength, "IDC_MINLENGTH", "%.7g");
    DConnect(tracker.xlabel, "IDC_XLABEL");
    DConnect(tracker.ylabel, "IDC_YLABEL");
    DConnect(tracker.dlabel, "IDC_DLABEL");
    DConnectLimit(x_.minimum, "IDC_XMIN");
    DConnectLimit(x_.maximum, "IDC_XMAX");
    DConnectLimit(positions_.minimum, "IDC_YMIN");
    DConnectLimit(positions_.maximum, "IDC_YMAX");
    DConnectLimit(heights_.minimum, "IDC_DMIN");
    DConnectLimit(heights_.maximum, "IDC_DMAX");
    DConnect(plotLife_, "IDC_PLOTLIFE");
}

void ktPeakTrackerDlg::GetData() {
    DDialog::GetData();
    tracker_.SetNPeaks(numPeaks_);
}

void ktPeakTrackerDlg::SetData() {
    SetDlgItemText("IDC_RESPTIMELABEL", "respTime (" + tracker_.xlabel + ")");
    SetDlgItemText("IDC_MINLENGTHLABEL", "minLength (" + tracker_.xlabel + ")");
    DDialog::SetData();
}

bool ktPeakTrackerDlg::CheckEntries() {
    if (!DDialog::CheckEntries()) return false;
    return GetDlgItemInt("IDC_NPEAKS") >= 1 || RefuseEntry(*FindChild("IDC_NPEAKS"), "NPeaks: At least 1 is needed.");
}

void ktPeakTrackerDlg::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name == "IDC_PLOT")
        PlotLines();
    else if (name == "IDC_SMSR")
        PlotSMSR();
    else if (name == "IDC_EXPORT")
        Export();
    else if (name == "IDCLOSE")
        CloseWindow(kDialogCancel);
    else
        DDialog::OnCommand(control, name, event);
    error.display();
}

void ktPeakTrackerDlg::PlotLines() {
    if (!TakeEntries(*this)) return;
    tracker_.Scan();
    if (error) return;
    if (tracker_.GetLines().empty()) return warnfn("No results to plot");

    if (ownPlot_ && !plotLife_) ownPlot_->Close();
    auto* frame = new vzFrame(plotLife_ ? wxTheApp->GetTopWindow() : this, "Peak Data Plots", kPlotWidth, kPlotHeight);
    if (!plotLife_) ownPlot_ = frame;
    const auto addWidget = [&](float top, float bottom) -> vzPlotraneW& {
        auto* widget = new vzPlotraneW;
        frame->GetCanvas()->InsertWidget(widget, true, 0, top, 1, bottom);
        frame->ShowMenuBarOf(*widget);
        return *widget;
    };

    const Array1d<float>& times = tracker_.GetX();
    const Axis x = WithLimits({times[times.get_lbd()], times[times.get_ubd()], tracker_.xlabel}, x_);
    DrawLines(addWidget(0, 0.5), tracker_, &PeakData::GetPosition, x,
              WithLimits(AxisOver(tracker_, &PeakData::GetPosition, tracker_.ylabel), positions_));
    DrawLines(addWidget(0.5, 1), tracker_, &PeakData::GetHeight, x,
              WithLimits(AxisOver(tracker_, &PeakData::GetHeight, tracker_.dlabel), heights_));
}

void ktPeakTrackerDlg::PlotSMSR() {
    if (!TakeEntries(*this)) return;
    tracker_.CalcSMSR();
    if (error) return;
    NewResultChart(plotLife_ ? wxTheApp->GetTopWindow() : this, "Side Mode Suppression Ratio",
                   {tracker_.xlabel, tracker_.GetX()}, {{"SMSR (dB)", tracker_.GetSMSR()}})
        .Plot();
}

void ktPeakTrackerDlg::Export() {
    if (tracker_.GetLines().empty()) return error.set("no data to return");
    DDialog dialog(this, "IDD_DTEXPORT");
    dialog.DConnect(exportFile, "IDC_FILENAME");
    dialog.DConnect(exportFormat, "IDC_FORMAT");
    if (dialog.DoExecute() != kDialogOk) return;
    if (const std::optional<KTString> path = ktAskExportPath(*this, exportFile)) tracker_.Export(*path, exportFormat);
}
