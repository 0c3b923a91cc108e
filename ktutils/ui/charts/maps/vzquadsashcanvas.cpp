/*
 * Shows a map at the top left with one section below it and one to its right, and optionally a
 * panel of numbers in the remaining corner. CreateQuadSash builds the panes, and fractions_ then
 * says where the two sashes divide the window. A click on the map leads to BuildCrossSections,
 * which cuts the grid there, replots both sections and fills the panel. Dragging a sash moves no
 * pane until the button is released; EndDrag then places the panes and cuts again at the
 * remembered point. Painting adds the sashes and markers over the widgets.
 */
#include "ui/charts/maps/vzquadsashcanvas.h"

#include <wx/dc.h>
#include <wx/pen.h>
#include <wx/radiobox.h>
#include <wx/settings.h>
#include <wx/sizer.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <cmath>

#include "common/text/ktstring.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/lines/peakwidth.h"
#include "ui/charts/lines/vzchartw.h"
#include "ui/charts/maps/vzarrayw.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/ddialogb.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/theme.h"

namespace {

constexpr int kWideBorder = 1000, kNarrowBorder = 200;
// A sash is drawn 2 * 3 + 1 = 7 pixels wide; the reach is compared with <, so it can be grabbed up
// to 4 pixels from its middle, one beyond the drawn edge.
constexpr int kSashHalfWidth = 3, kSashReach = 5;
// The least share of the window on either side of a sash. It also keeps the divisors in PlacePanes
// away from 0.
constexpr double kSmallestPane = 0.05;
constexpr vzColour kPaneColour(255, 255, 255, true), kPlotColour(220, 220, 220);
constexpr char kCodeError[] = "Code Error in vzQuadSashCanvas::CreateQuadSash. ";

void UsePaneLook(vzPlotraneW& widget) {
    widget.SetDefaultGraphOptions(widget.DefaultGraphOptions() | kvzGraphNoOutline);
    widget.SetTableColour(kvzWidgetBackground, kPaneColour);
    widget.SetTableColour(kvzPlotBackground, kPlotColour);
}

/// The axis is not drawn, so it must be exactly that of the map beside it.
void MatchMapAxis(vzChartAxis& axis, const vzAxisParams& map) {
    // Nine significant digits carry a float through text unchanged; fewer could shift the section
    // against the map.
    axis.SetLimits(ktFormat("%.9g", map.min).Str(), ktFormat("%.9g", map.max).Str());
    axis.logarithmic = (map.options & kvzAxisLog) != 0;
}

// The vectors are handed over without their lengths, so they must have as many values as the
// chart's index range, fixed when it was constructed. BuildCrossSections checks this first.
void FillSection(vzChartW& chart, const std::vector<float>& x, const char* xTitle, const std::vector<float>& y,
                 const char* yTitle) {
    constexpr int kBlue = 2;
    chart.Unalloc();
    chart.Clear();
    chart.SetXData(x.data(), xTitle);
    chart.SetYData(y.data(), yTitle);
    chart.YAxis(1).colour = kBlue;
}

}  // namespace

/// Reads out the sections. It scrolls when its pane is too small.
class QuadPanel : public wxScrolledWindow {
public:
    explicit QuadPanel(vzQuadSashCanvas& canvas) : wxScrolledWindow(&canvas), canvas_(canvas) {}

    bool Load() {
        constexpr int kPlotHorizontalId = 6213, kPlotVerticalId = 6214, kScrollStep = 10;
        auto content = std::make_unique<wxPanel>();
        ktUseCompactStyle(*this);
        if (!ktCreateFromLayout(*content, this, "IDD_CROSSPLOT")) return false;
        SetBackgroundColour(wxSystemSettings::GetColour(wxSYS_COLOUR_BTNFACE));
        SetCursor(wxCursor(wxCURSOR_ARROW));
        SetSizer(new wxBoxSizer(wxVERTICAL));
        // The panel is by now a child of this window, which will destroy it, so the unique_ptr
        // must let go. On the early return above it still deletes the panel.
        GetSizer()->Add(content.release(), wxSizerFlags().Expand());
        SetScrollRate(kScrollStep, kScrollStep);

        for (const char* name : {"IDC_HPOS", "IDC_VPOS", "IDC_FWHMH", "IDC_EWIDTHH", "IDC_E2WIDTHH", "IDC_FWHMV",
                                 "IDC_EWIDTHV", "IDC_E2WIDTHV", "IDC_AMPLITUDE"})
            FindChild(this, name)->SetBackgroundColour(ktReadOnlyFieldColour());
        Bind(
            wxEVT_BUTTON, [this](wxCommandEvent&) { OpenSection(false); }, kPlotHorizontalId);
        Bind(
            wxEVT_BUTTON, [this](wxCommandEvent&) { OpenSection(true); }, kPlotVerticalId);
        return true;
    }

    void ShowNumber(const std::string& field, std::optional<double> value) {
        SetControlText(*FindChild(this, field), value ? ktFormat("%7.5g", *value).Str() : "");
    }

    /// The suffix is that of the fields' names. A section that never rises above 0 has no widths.
    void ShowWidths(const char* suffix, const std::vector<float>& positions, const std::vector<float>& values) {
        const std::vector<double> x(positions.begin(), positions.end()), y(values.begin(), values.end());
        // Values that are not finite rank lowest, so a NaN or an infinity cannot pass for the peak
        // while the section has a finite value.
        const auto top = std::ranges::max_element(y, {}, [](double v) { return std::isfinite(v) ? v : -HUGE_VAL; });
        for (const auto& [field, fraction] :
             {std::pair("IDC_FWHM", 0.5), {"IDC_EWIDTH", std::exp(-1.0)}, {"IDC_E2WIDTH", std::exp(-2.0)}}) {
            const vzPeak peak = vzMeasurePeak(x, y, top - y.begin(), fraction);
            ShowNumber(std::string(field) + suffix, peak.edges ? std::optional(peak.edges->Width()) : std::nullopt);
        }
    }

private:
    void OpenSection(bool vertical) {
        if (!canvas_.HasPanes()) return;
        // Before the first click there is no section, and the origin is used. A vertical section
        // is fixed by its x, a horizontal one by its y.
        const PointT<double> at = canvas_.section_.value_or(PointT<double>());
        const bool longLived = GetSelectedItem(*FindChild(this, "IDC_PLOTLIFE")) == 1;
        canvas_.array_->CmPlotSection(vertical ? at.x : at.y, vertical, longLived);
    }

    vzQuadSashCanvas& canvas_;
};

// clang-format off
wxBEGIN_EVENT_TABLE(vzQuadSashCanvas, vzCanvas)
    EVT_MOUSE_EVENTS(vzQuadSashCanvas::OnMouseEvent)
wxEND_EVENT_TABLE();
// clang-format on

bool vzQuadSashCanvas::CreateQuadSash(vzArrayW* array, bool owned, bool withPanel) {
    if (array_ || !InsertWidget(array, owned, 0)) return false;
    if (array->XData().values.empty() || array->YData().values.empty()) {
        vzError(ktFormat("%svzArrayW::Set%cData MUST be called before calling this function", kCodeError,
                         array->XData().values.empty() ? 'X' : 'Y'),
                GetParent());
        return false;
    }
    if (withPanel && !CreatePanel()) return false;

    // Set after the steps that can fail; from here on the test at the top refuses a second call.
    array_ = array;
    horizontal_ = new vzChartW(0, array->XData().Count() - 1);
    vertical_ = new vzChartW(0, array->YData().Count() - 1);
    for (vzChartW* section : {horizontal_, vertical_}) {
        InsertWidget(section, true, 0);
        UsePaneLook(*section);
    }
    horizontal_->ShowAxis(kvzX, false);
    vertical_->ShowAxis(kvzY, false);

    UsePaneLook(*array);
    array->Config().conProp.widgetColour = kPaneColour;
    array->Config().conProp.graphColour = kPlotColour;
    array->SetBorders(kWideBorder, kNarrowBorder, kWideBorder, kNarrowBorder);
    array->CmPlot(1, kvzPlotContours, true);

    PlacePanes();
    Bind(wxEVT_SIZE, [this](wxSizeEvent& event) {
        PlacePanes();
        event.Skip();
    });
    // wxWidgets demands a handler for this event from a window that captures the mouse. The drag
    // is dropped and the sashes stay where they were.
    Bind(wxEVT_MOUSE_CAPTURE_LOST, [this](wxMouseCaptureLostEvent&) {
        dragged_ = {};
        Refresh(false);
    });
    return true;
}

bool vzQuadSashCanvas::CreatePanel() {
    panel_ = new QuadPanel(*this);
    if (panel_->Load()) return true;
    delete std::exchange(panel_, nullptr);
    vzError(ktFormat("%sCould not create FWHM panel", kCodeError), GetParent());
    return false;
}

// A non-null array_ is not enough: the map may have gone or moved to another canvas. Painting,
// mouse handling and cutting ask here before they use it.
bool vzQuadSashCanvas::HasPanes() const {
    return vzPlotraneW::ValidObject(array_) && array_->getCanvas() == this;
}

void vzQuadSashCanvas::PlacePanes() {
    if (!HasPanes()) return;
    const auto [x, y] = fractions_;
    array_->widgCon = {this, 0, 0, x, y};
    horizontal_->widgCon = {this, 0, y, x, 1};
    vertical_->widgCon = {this, x, 0, 1, y};
    // With units of one size in all panes, their text is of one size too.
    horizontal_->SetUnitSize(array_->UnitWidth(), vzPlotraneW::ToUnit(array_->UnitHeight() * (1 - y) / y));
    // With x at 0.7 a map 7000 units wide gives this section 7000 * 0.3 / 0.7 = 3000 units, which
    // is also the ratio of their widths in the window.
    vertical_->SetUnitSize(vzPlotraneW::ToUnit(array_->UnitWidth() * (1 - x) / x), array_->UnitHeight());

    const wxSize size = GetClientSize();
    const wxPoint corner = SashPosition(size) + wxPoint(kSashHalfWidth + 1, kSashHalfWidth + 1);
    if (panel_) panel_->SetSize(corner.x, corner.y, std::max(size.x - corner.x, 1), std::max(size.y - corner.y, 1));
    Refresh(false);
}

void vzQuadSashCanvas::BuildCrossSections(double x, double y) {
    if (!HasPanes() || !array_->HasData()) return;
    const vzGridAxis &across = array_->XData(), &up = array_->YData();
    const std::optional<int> i = across.Nearest(x), j = up.Nearest(y);
    // The sections have as many points as the axes had when the panes were built. If the map has
    // since been given other data, FillSection could read past a vector's end or leave points out.
    if (!i || !j || across.Count() != horizontal_->LastIndex() + 1 || up.Count() != vertical_->LastIndex() + 1) return;
    section_ = {x, y};

    const std::vector<float> row = array_->ZData().AlongX(*j), column = array_->ZData().AlongY(*i);
    FillSection(*horizontal_, across.values, across.title.c_str(), row, array_->GetZTitle());
    MatchMapAxis(horizontal_->XAxis(1), array_->AxisParams(kvzX));
    horizontal_->SetBorders(kWideBorder, kNarrowBorder, kNarrowBorder, kNarrowBorder);
    horizontal_->Plot();

    // This section lies on its side: values run along x and the coordinate along y, to line up
    // with the map's y axis.
    FillSection(*vertical_, column, array_->GetZTitle(), up.values, up.title.c_str());
    MatchMapAxis(vertical_->YAxis(1), array_->AxisParams(kvzY));
    // The last two borders repeat the map's, as the first two of the horizontal section do, so
    // that the plots line up across the sashes.
    vertical_->SetBorders(2 * kNarrowBorder, 2 * kNarrowBorder, kWideBorder, kNarrowBorder);
    vertical_->Plot();
    Refresh(false);

    if (!panel_) return;
    panel_->ShowNumber("IDC_HPOS", x);
    panel_->ShowNumber("IDC_VPOS", y);
    panel_->ShowNumber("IDC_AMPLITUDE", std::abs(row[*i]));
    panel_->ShowWidths("H", across.values, row);
    panel_->ShowWidths("V", up.values, column);
}

// Painting

wxPoint vzQuadSashCanvas::SashPosition(const wxSize& size) const {
    return {static_cast<int>(fractions_.x * size.x), static_cast<int>(fractions_.y * size.y)};
}

void vzQuadSashCanvas::DoPaint(wxDC* dc, RectT<int>& target, bool mono) {
    if (!HasPanes()) return;
    vzCanvas::DoPaint(dc, target, mono);
    // Sashes and markers belong to the window, not to a page or an image.
    if (target != array_->GetCVSRect()) return;

    const wxSize size = GetClientSize();
    DrawSashes(*dc, size);
    if (section_) {
        const PointT<int> at = array_->ToDevice(*section_, -1);
        DrawIntersectionMarkers(*dc, at.x, at.y, false, false);
    }
    // During a drag a line across the window shows where the sash would go; the panes stay put
    // until the button is released.
    if (pointer_ && dragged_.Any()) {
        dc->SetPen(*wxBLACK_PEN);
        if (dragged_.vertical) dc->DrawLine(pointer_->x, 0, pointer_->x, size.y);
        if (dragged_.horizontal) dc->DrawLine(0, pointer_->y, size.x, pointer_->y);
    } else if (pointer_) {
        DrawIntersectionMarkers(*dc, pointer_->x, pointer_->y, true, true);
    }
}

void vzQuadSashCanvas::DrawSashes(wxDC& dc, const wxSize& size) const {
    constexpr int kWidth = 2 * kSashHalfWidth + 1;
    const wxPoint corner = SashPosition(size) - wxPoint(kSashHalfWidth, kSashHalfWidth);
    const wxColour face = wxSystemSettings::GetColour(wxSYS_COLOUR_BTNFACE);
    dc.SetPen(*wxTRANSPARENT_PEN);
    // The first pass draws both bars 7 pixels wide in the edge colour, the second both 5 wide in
    // the face colour. Finishing one bar before the other would leave an edge running through the
    // crossing.
    for (const int inset : {0, 1}) {
        dc.SetBrush(inset ? face : ktMixColours(face, wxSystemSettings::GetColour(wxSYS_COLOUR_BTNTEXT), 0.3));
        dc.DrawRectangle(corner.x + inset, 0, kWidth - 2 * inset, size.y);
        dc.DrawRectangle(0, corner.y + inset, size.x, kWidth - 2 * inset);
    }
}

void vzQuadSashCanvas::DrawIntersectionMarkers(wxDC& dc, int x, int y, bool following, bool dashed) const {
    // The lines end at the axes, so that numbers and titles stay clear.
    const wxPoint end = SashPosition(GetClientSize());
    // Converts from the map's units to pixels: with a pane 700 pixels and 7000 units wide, a plot
    // that begins at unit 1000 has its axis at pixel 100.
    const int left = end.x * array_->PlotRect().left / array_->UnitWidth();
    const int bottom = end.y * array_->PlotRect().bottom / array_->UnitHeight();
    wxPen pen(wxColour(3, 96, 188), following ? 1 : 2, dashed ? wxPENSTYLE_LONG_DASH : wxPENSTYLE_SOLID);
    pen.SetCap(wxCAP_BUTT);
    dc.SetPen(pen);
    dc.DrawLine(x, 0, x, bottom);
    dc.DrawLine(left, y, end.x - kSashHalfWidth, y);
}

// The mouse

vzQuadSashCanvas::Sashes vzQuadSashCanvas::SashesAt(const wxPoint& pixel) const {
    const wxPoint sash = SashPosition(GetClientSize());
    // Only the distance across a sash counts, so it can be grabbed anywhere along its length. Near
    // the crossing both are true and both move together.
    return {std::abs(pixel.x - sash.x) < kSashReach, std::abs(pixel.y - sash.y) < kSashReach};
}

bool vzQuadSashCanvas::IsOverMap(const wxPoint& pixel) const {
    return GetWidget(pixel.x, pixel.y) == array_ && !SashesAt(pixel).Any();
}

void vzQuadSashCanvas::ShowSashCursor(Sashes sashes) {
    if (std::exchange(underPointer_, sashes) == sashes) return;
    const char* name = !sashes.vertical    ? "IDB_VZ_quadcanvvertical"
                       : sashes.horizontal ? "IDB_VZ_quadcanvdouble"
                                           : "IDB_VZ_quadcanvhoriz";
    SetCursor(sashes.Any() ? ktGetCursor(name, ktCoreDLLInstanceHandle) : wxNullCursor);
}

void vzQuadSashCanvas::OnMouseEvent(wxMouseEvent& event) {
    if (!HasPanes()) return event.Skip();
    const wxPoint pixel = event.GetPosition();
    if (event.LeftDown()) {
        dragged_ = SashesAt(pixel);
        if (dragged_.Any()) {
            HoldMouse();
        } else if (IsOverMap(pixel)) {
            const PointT<double> at = array_->ToUser({pixel.x, pixel.y}, -1);
            BuildCrossSections(at.x, at.y);
        }
    } else if (event.LeftUp() && dragged_.Any()) {
        EndDrag(pixel);
    }

    // The cursor is left alone during a drag. After EndDrag the sashes have moved, so it is looked
    // up afresh.
    if (!dragged_.Any()) ShowSashCursor(SashesAt(pixel));
    const bool marked = dragged_.Any() || (!event.Leaving() && IsOverMap(pixel));
    const std::optional<wxPoint> pointer = marked ? std::optional(pixel) : std::nullopt;
    if (std::exchange(pointer_, pointer) != pointer) Refresh(false);
}

void vzQuadSashCanvas::EndDrag(const wxPoint& pixel) {
    const auto fraction = [](int at, int extent) {
        // A captured mouse can report positions outside the window, so the result is clamped:
        // pixel 20 of 1000 gives 0.05, not 0.02. An extent of 0 is taken as 1 to avoid dividing by
        // 0.
        return std::clamp(1.0 * at / std::max(extent, 1), kSmallestPane, 1 - kSmallestPane);
    };
    if (dragged_.vertical) fractions_.x = fraction(pixel.x, GetClientSize().x);
    if (dragged_.horizontal) fractions_.y = fraction(pixel.y, GetClientSize().y);
    dragged_ = {};
    LetGoOfMouse();
    PlacePanes();
    // PlacePanes gave the sections other unit sizes, so their plots have to be made again.
    if (section_) BuildCrossSections(section_->x, section_->y);
}
