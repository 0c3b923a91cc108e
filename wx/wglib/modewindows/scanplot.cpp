/*
 * Draws a scan's two curves in one frame and turns mouse gestures into positions on the scan line.
 * ToPixel and FromPixel convert between positions and pixels over the same plot rectangle, so what
 * is drawn and what is clicked agree. The scan is held by pointer and read anew at each paint, so
 * it must outlive its use here. Both conversions need a scan, and ToPixel also needs a range that
 * is not empty, which is why drawing and mouse handling test HasRange first.
 */
#include "wx/wglib/modewindows/scanplot.h"

#include <wx/dcclient.h>
#include <wx/settings.h>

#include <algorithm>
#include <cmath>

#include "common/process/ktrun.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/modewindows/mmscandata.h"

namespace {

const wxColour kDeterminantColour(0x35, 0x84, 0xe4);
const wxColour kPeakColour(0xed, 0x33, 0x3b);

// Asked for at each paint, so the plot follows a change of the system colours.
wxColour TextColour() {
    return wxSystemSettings::GetColour(wxSYS_COLOUR_WINDOWTEXT);
}

wxColour GroundColour() {
    return wxSystemSettings::GetColour(wxSYS_COLOUR_LISTBOX);
}

// Names the part of the eigenvalue that stays fixed: the real one in an imaginary scan, otherwise
// the imaginary one unless it is zero.
KTString CaptionOf(const MMScanData& scan) {
    KTString caption = ktFormat("%s %s", wgCalcEngines.GetName(scan.parms.solvid).Chars(), scan.parms.buff.Chars());
    if (scan.scanImag)
        caption += ktFormat(" Re(eval)=%.7g", scan.fixedPart.real());
    else if (scan.fixedPart.imag() != 0)
        caption += ktFormat(" Im(eval)=%.7g", scan.fixedPart.imag());
    return caption;
}

}  // namespace

ScanPlot::ScanPlot(wxWindow* parent, Listener listener)
    : wxWindow(parent, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxFULL_REPAINT_ON_RESIZE | wxBORDER_THEME),
      listener_(std::move(listener)) {
    // The system then leaves the background alone, so Draw has to clear the whole area; this
    // avoids flicker.
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    SetFont(GetFont().Smaller());
    DisableFocusFromKeyboard();
    Bind(wxEVT_PAINT, [this](wxPaintEvent&) {
        wxPaintDC dc(this);
        Draw(dc);
    });
    for (const auto& type :
         {wxEVT_LEFT_DOWN, wxEVT_LEFT_UP, wxEVT_LEFT_DCLICK, wxEVT_RIGHT_DOWN, wxEVT_RIGHT_UP, wxEVT_MOTION})
        Bind(type, &ScanPlot::OnMouse, this);
}

void ScanPlot::SetScan(const MMScanData* scan) {
    scan_ = scan;
    Refresh();
}

void ScanPlot::SetCursorAt(std::optional<double> position) {
    cursor_ = position;
    Refresh();
}

bool ScanPlot::HasRange() const {
    return scan_ && scan_->HasRange();
}

/// With a line of text above and below.
wxRect ScanPlot::GetPlotRect() const {
    return wxRect(GetClientSize()).Deflate(GetCharHeight(), GetCharHeight() * 3 / 2);
}

wxPoint ScanPlot::ToPixel(double position, double heightFraction) const {
    const wxRect plot = GetPlotRect();
    // Far positions are held within one plot width of either side, which keeps the pixel numbers
    // small. In a plot 201 pixels wide from 1 to 2, position 1.25 falls 50 pixels from the left.
    const double across = std::clamp((position - scan_->start) / (scan_->end - scan_->start), -1.0, 2.0);
    // Pixel rows grow downwards, so the height is turned over.
    return plot.GetTopLeft() +
           wxPoint(std::lround(across * (plot.width - 1)), std::lround((1 - heightFraction) * (plot.height - 1)));
}

double ScanPlot::FromPixel(int column) const {
    const wxRect plot = GetPlotRect();
    // The inverse of ToPixel: column 50 of those 201 gives 1.25 again. The lower limit of 1
    // prevents a division by zero in a very narrow window.
    return std::lerp(scan_->start, scan_->end, (column - plot.x) / std::max(plot.width - 1.0, 1.0));
}

void ScanPlot::OnMouse(wxMouseEvent& event) {
    const wxRect plot = GetPlotRect();
    // Moving is motion without a button, so dragging still carries the cursor along. The row is
    // not tested: a click on the labels above or below counts as well.
    if (running || !HasRange() || event.GetX() < plot.x || event.GetX() > plot.GetRight() || event.Moving())
        return event.Skip();

    const double position = FromPixel(event.GetX());
    // Pressing and dragging move the cursor line alone; the listener hears of a release or a
    // double click.
    SetCursorAt(position);
    if (event.LeftUp())
        listener_(Gesture::kPick, position);
    else if (event.RightUp() || event.LeftDClick())
        listener_(Gesture::kHome, position);
}

void ScanPlot::Draw(wxDC& dc) const {
    const wxRect plot = GetPlotRect();
    const wxPen faint(ktMixColours(GroundColour(), TextColour(), 0.35));
    dc.SetBackground(GroundColour());
    dc.Clear();
    dc.SetPen(faint);
    dc.SetBrush(*wxTRANSPARENT_BRUSH);
    dc.DrawRectangle(plot);
    if (!HasRange()) return;

    // The middle line is the determinant's zero, so a crossing of its curve shows a change of
    // sign.
    dc.DrawLine(ToPixel(scan_->start, 0.5), ToPixel(scan_->end, 0.5));
    DrawLabels(dc);
    DrawCurves(dc);
    // ToPixel puts a position outside the scan beyond the frame, where this test drops the cursor
    // line.
    if (cursor_ && plot.Contains(ToPixel(*cursor_, 0.5))) {
        dc.SetPen(TextColour());
        dc.DrawLine(ToPixel(*cursor_, 0), ToPixel(*cursor_, 1));
    }
}

void ScanPlot::DrawLabels(wxDC& dc) const {
    const int line = GetCharHeight();
    const wxRect plot = GetPlotRect();
    const wxRect above(plot.x, plot.y - line - 2, plot.width, line),
        below(plot.x, plot.GetBottom() + 3, plot.width, line);
    dc.SetFont(GetFont());
    dc.SetTextForeground(kDeterminantColour);
    dc.DrawLabel("determinant", above, wxALIGN_LEFT);
    dc.SetTextForeground(kPeakColour);
    dc.DrawLabel(ToWx("log 1/det²: a peak is a mode"), above, wxALIGN_RIGHT);

    dc.SetTextForeground(TextColour());
    dc.DrawLabel(ToWx(ktFormat("%.7g", scan_->start)), below, wxALIGN_LEFT);
    dc.DrawLabel(ToWx(CaptionOf(*scan_)), below, wxALIGN_CENTRE_HORIZONTAL);
    dc.DrawLabel(ToWx(ktFormat("%.7g", scan_->end)), below, wxALIGN_RIGHT);
}

void ScanPlot::DrawCurves(wxDC& dc) const {
    // A line needs two points.
    if (scan_->GetCount() < 2) return;
    // The heights are computed again for each paint because the scales grow with new samples. The
    // samples are sorted by position, so the line never doubles back.
    for (const auto& [colour, height] : {std::pair(kDeterminantColour, &MMScanData::DeterminantHeight),
                                         std::pair(kPeakColour, &MMScanData::PeakHeight)}) {
        std::vector<wxPoint> points;
        for (const MMScanData::Sample& sample : scan_->GetSamples())
            points.push_back(ToPixel(sample.position, (scan_->*height)(sample)));
        dc.SetPen(colour);
        dc.DrawLines(static_cast<int>(points.size()), points.data());
    }
}
