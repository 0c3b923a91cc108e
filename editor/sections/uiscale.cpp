/*
 * Paints a grey scale with ticks, numbers and a title, and keeps it at the bottom of the editor
 * frame while the structure overlay is what the window shows. Painting works column by column: a
 * column becomes a value, GetColour turns that into a grey, and ticks and texts choose black or
 * white against it. ktScaleTicks supplies the positions for the present width.
 */
#include "editor/sections/uiscale.h"

#include <wx/dcclient.h>

#include "editor/frame/kteditorframe.h"
#include "editor/options/kteditoroptions.h"
#include "editor/sections/scaleticks.h"

namespace {

constexpr int kLeastHeight = 18;
// Pixels from the upper edge, where the ticks begin.
constexpr int kMinorTickEnd = 3, kMajorTickEnd = 5, kTextTop = 4;
constexpr int kMiddleGrey = 128;

uiScale* FindScale(const wxWindow& frame) {
    // Looks at direct children only, which suffices as the scale is created with the frame as its
    // parent.
    for (wxWindow* child : frame.GetChildren())
        if (auto* scale = dynamic_cast<uiScale*>(child)) return scale;
    return nullptr;
}

}  // namespace

// The place of each value depends on the width, so a resize must repaint everything, not just the
// strip that was uncovered.
uiScale::uiScale(const wxString& title, wxWindow* parent, const wxPoint& position, const wxSize& size, long style)
    : wxWindow(parent, wxID_ANY, position, size, style | wxFULL_REPAINT_ON_RESIZE), title_(title) {
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    SetCanFocus(false);
    Bind(wxEVT_PAINT, &uiScale::OnPaint, this);
}

void uiScale::SetRange(double minimum, double maximum) {
    minimum_ = minimum;
    maximum_ = maximum;
    Refresh();
}

wxColour uiScale::GetColour(double value) const {
    if (!(maximum_ > minimum_)) return *wxBLACK;
    // With a range from 0 to 1 the value 0.25 gives 255 - 64 = 191. Values outside the range get
    // the colour of the nearer limit.
    const double share = std::clamp((value - minimum_) / (maximum_ - minimum_), 0.0, 1.0);
    const auto level = static_cast<unsigned char>(255 - std::lround(255 * share));
    return {level, level, level};
}

void uiScale::OnPaint(wxPaintEvent&) {
    wxPaintDC dc(this);
    const wxSize size = GetClientSize();
    const ktScaleTicks ticks(minimum_, maximum_, size.x);
    const auto colourAt = [&](int x) {
        if (ticks.GetScaleWidth() <= 0) return *wxBLACK;
        // A window 233 wide has a scale of 200: column 16 is the minimum and column 216 the
        // maximum. Columns beyond them extrapolate, and the clamp in GetColour makes them the
        // caps.
        return GetColour(std::lerp(minimum_, maximum_, double(x - ktScaleTicks::kCapWidth) / ticks.GetScaleWidth()));
    };
    const auto drawColumn = [&](int x, int height, const wxColour& colour) {
        dc.SetBrush(wxBrush(colour));
        dc.DrawRectangle(x, 0, 1, height);
    };
    // No one colour can be read on all greys.
    const auto inkAt = [&](int x) { return colourAt(x).Red() < kMiddleGrey ? *wxWHITE : *wxBLACK; };
    const auto write = [&](const wxString& text, int centre) {
        dc.SetTextForeground(inkAt(centre));
        dc.DrawText(text, centre - dc.GetTextExtent(text).x / 2, kTextTop);
    };

    // Without a pen the rectangle is just its fill, one pixel wide.
    dc.SetPen(*wxTRANSPARENT_PEN);
    for (int x = 0; x < size.x; ++x) drawColumn(x, size.y, colourAt(x));
    if (ticks.GetScaleWidth() <= 0) return;

    dc.SetFont(wxFontInfo(8).Family(wxFONTFAMILY_SWISS));
    for (const int x : ticks.minorTicks) drawColumn(x, kMinorTickEnd, inkAt(x));
    for (const auto& [x, text] : ticks.labels) {
        drawColumn(x, kMajorTickEnd, inkAt(x));
        write(wxString::FromUTF8(text), x);
    }
    // Measured after the font is set. The title then ends where the right cap begins.
    const int atRightEnd = size.x - ktScaleTicks::kCapWidth - dc.GetTextExtent(title_).x / 2;
    write(title_, ticks.titleCentre < 0 ? atRightEnd : ticks.titleCentre);
}

void ktUpdateStructureScale(ktEditorFrame& frame) {
    if (!frame.GetSizer() || !frame.GetDevice()) return;
    const ktDevice& document = *frame.GetDevice();
    if (!document.IsLayerVisible(ktOverlay::kStructure) || document.IsLayerVisible(ktOverlay::kField))
        return frame.DetachBottomPanel();

    uiScale* scale = FindScale(frame);
    if (!scale) {
        // A status bar 24 high gives 22, but never less than kLeastHeight, scaled to the display.
        const int height = frame.GetStatusBar() ? frame.GetStatusBar()->GetSize().y - 2 : 0;
        scale = new uiScale("RIX", &frame, wxDefaultPosition, {0, std::max(height, frame.FromDIP(kLeastHeight))});
    }
    // Set on each call, so a scale that already exists follows new levels.
    scale->SetRange(ktGetRixWhiteLevel(), ktGetRixBlackLevel());
    frame.AttachBottomPanel(*scale);
}
