#include "editor/overlays/uioverlay.h"

#include <wx/msgdlg.h>

#include "common/geometry/rectangles.h"
#include "editor/options/kteditoroptions.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"
#include "ui/charts/maps/vzarray.h"
#include "ui/toolkit/busycursor.h"

namespace {

constexpr int kBlackOnWhiteScheme = 7;

std::vector<float*> RowsOf(ktGriddedValues& grid) {
    std::vector<float*> rows;
    if (!grid.values.empty())
        for (std::size_t i = 0; i < grid.across.size(); ++i) rows.push_back(grid.values.data() + i * grid.up.size());
    return rows;
}

RectT<double> ExtentOf(const ktGriddedValues& grid) {
    return {grid.across.front(), grid.up.back(), grid.across.back(), grid.up.front()};
}

/// Without those that would run together.
std::vector<double> ChooseMeshLines(const std::vector<float>& places, double leastDistance) {
    std::vector<double> lines;
    for (const double place : places)
        if (lines.empty() || place - lines.back() >= leastDistance) lines.push_back(place);
    return lines;
}

}  // namespace

uiOverlay::uiOverlay(ktOverlay kind, const ktDevice& document, UICClassData* classData)
    : kind_(kind), document_(document) {
    setUIClassData(classData);
    canSelect = canMultiSelect = canCopy = false;
    kind == ktOverlay::kStructure ? SetTitles("Refractive Index", "RIX") : SetTitles("Field", "");
}

void uiOverlay::SetTitles(const KTString& title, const KTString& valueTitle) {
    title_ = title;
    valueTitle_ = valueTitle;
}

// The values

bool uiOverlay::AddValues(ktGriddedValues grid) {
    if (!grid.IsComplete()) return false;
    for (const float value : grid.values)
        if (std::isfinite(value)) peak_ = std::max<double>(peak_, std::abs(value));
    numValues_ += grid.values.size();
    RectT<double> extent = getBoundingRect();
    ktAccumulateRect(extent, ExtentOf(grid));
    Resize(extent);
    grids_.push_back(std::move(grid));
    UICVZMultiObject::Clear();
    if (canvas_) canvas_->InvalidateRect(extent);
    return true;
}

void uiOverlay::Clear() {
    UICVZMultiObject::Clear();
    grids_.clear();
    peak_ = 0;
    numValues_ = 0;
    if (canvas_) canvas_->InvalidateRect(getBoundingRect());
    Resize(RectT<double>());
}

// On the canvas

uiOverlay::Colours uiOverlay::GetColours() const {
    if (kind_ == ktOverlay::kStructure) return {kBlackOnWhiteScheme, -1, ktGetRixWhiteLevel(), ktGetRixBlackLevel()};
    return {EditorOptions.fieldSchemePositive, EditorOptions.fieldSchemeNegative, 0, peak_ > 0 ? peak_ : 1};
}

void uiOverlay::Draw(uiDrawOptions& options) {
    constexpr std::size_t kManyValues = 0x20000;
    if (kind_ == ktOverlay::kComputational) return DrawMesh(options);
    // Carriers lie in the field's canvas layer.
    if (kind_ == ktOverlay::kCarrier && !document_.IsLayerVisible(kind_)) return;
    std::optional<BusyCursor> busy;
    if (numValues_ > kManyValues) busy.emplace();
    if (const Colours wanted = GetColours(); getElements().empty() || drawn_ != wanted) DrawMaps(wanted);
    UICVZMultiObject::Draw(options);
}

void uiOverlay::DrawMaps(const Colours& colours) {
    constexpr int kLevels = 100;
    UICVZMultiObject::Clear();
    drawn_ = colours;
    for (ktGriddedValues& grid : grids_) {
        if (grid.values.empty()) continue;
        const RectT<double> extent = ExtentOf(grid);
        auto chart = std::make_unique<vzPlotraneW>();
        chart->SetBorders(0, 0, 0, 0);
        chart->OpenGraph(kvzGraphNoFrame | kvzGraphNoOutline | kvzGraphNoBackground | kvzGraphNoPlotFill);
        chart->SetXAxis(extent.left, extent.right, 0, "", kvzAxisHidden, -1);
        chart->SetYAxis(extent.bottom, extent.top, 0, "", kvzAxisHidden, -1);
        chart->AxisParams(kvzZ) = {colours.from, colours.to, 0, "", kvzAxisHidden, true};
        chart->SetMapscheme(colours.scheme, colours.negativeScheme);
        chart->ColourMap(RowsOf(grid).data(), grid.across.data(), grid.up.data(), 0, int(grid.across.size()) - 1, 0,
                         int(grid.up.size()) - 1, kLevels, true);
        chart->End();
        AddElement(std::move(chart), extent);
    }
    SetAccurate(true);
}

void uiOverlay::DrawMesh(uiDrawOptions& options) const {
    constexpr double kLeastPixels = 3;
    const RectTransform& transform = options.getRectTransform();
    options.getDC()->SetPen(ktMakeStructureOutlinePen());
    for (const ktGriddedValues& grid : grids_) {
        const auto [left, top, right, bottom] = ExtentOf(grid);
        for (const double s : ChooseMeshLines(grid.across, transform.ToUsrDistanceX(kLeastPixels)))
            options.UCS_DrawLine(s, bottom, s, top);
        for (const double y : ChooseMeshLines(grid.up, transform.ToUsrDistanceY(kLeastPixels)))
            options.UCS_DrawLine(left, y, right, y);
    }
}

// In windows of their own

bool uiOverlay::CanPlot() const {
    return numValues_ > 0;
}

void uiOverlay::Plot(const char* across, const char* up) {
    wxWindow* window = wxGetTopLevelParent(canvas_);
    std::vector<vzArray*> charts;
    for (ktGriddedValues& grid : grids_) {
        if (grid.values.empty()) continue;
        vzArray& chart = *charts.emplace_back(new vzArray(window, title_));
        chart.SetGraphTitle(title_);
        chart.SetData(RowsOf(grid).data(), 0, int(grid.across.size()) - 1, 0, int(grid.up.size()) - 1);
        chart.SetXData(grid.across.data(), across);
        chart.SetYData(grid.up.data(), up);
        chart.SetZTitle(valueTitle_);
        chart.CmPlot(1, kvzPlotColourMap, true);
    }
    if (!error) return;
    for (vzArray* chart : charts) chart->Close(true);
    wlprintf("%s\n", error.chars(true));
    wxMessageBox("Failed to plot field.\n\nSee the Warnings window for details.", "Plot Field",
                 wxOK | wxCENTRE | wxICON_EXCLAMATION, window);
}
