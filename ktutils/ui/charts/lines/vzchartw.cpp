// The data of a line chart, its selection and its commands.

#include "ui/charts/lines/vzchartw.h"

#include <algorithm>
#include <cmath>

#include "common/text/ktstring.h"
#include "ui/charts/engine/vzmenu.h"
#include "ui/charts/lines/chartdialogs.h"
#include "ui/charts/lines/measuretools.h"
#include "ui/charts/lines/vzcharttbar.h"
#include "ui/charts/windows/chartfiles.h"
#include "ui/charts/windows/vzcanvas.h"
#include "ui/charts/windows/vzoverlay.h"
#include "ui/toolkit/layouts.h"

namespace {

// Handles stand at equal steps across the plot, both edges included, which makes 29 steps for 30
// handles.
constexpr int kHandleCount = 30;
constexpr int kHandleRadius = 35;
/// Of the distance in units at which a click still hits a curve.
constexpr double kReachSquared = 15000;

// Interpolates between the ends of a piece: from (100, 10) to (200, 30), x = 150 gives 20. An
// upright piece has no width to divide by and gives the height of its first end.
double HeightAt(const PointT<double>& from, const PointT<double>& to, double x) {
    return to.x > from.x ? std::lerp(from.y, to.y, (x - from.x) / (to.x - from.x)) : from.y;
}

/// Seven digits, or as many as it takes to place a limit within a thousandth of the range.
std::string LimitText(double limit, double range) {
    KTString text = ktFormat("%.7g", limit);
    // For a limit of 1234567.89 and a range of 0.5 the error may be 0.0005. Seven digits give
    // 1234568 and eight give 1234567.9, both too far off; nine are exact. Text that vzLimitValue
    // cannot read counts as exact and ends the loop.
    for (int digits = 8; range > 0 && std::abs(vzLimitValue(text).value_or(limit) - limit) > range / 1000; ++digits) {
        KTString longer = ktFormat("%.*g", digits, limit);
        // A text that would not fit an axis record is dropped and the last shorter one stays. This
        // also bounds the loop.
        if (longer.Length() >= vzChartAxis::kLimitSize) break;
        text = std::move(longer);
    }
    return text.Str();
}

}  // namespace

vzChartW::vzChartW(int first, int last) : first_(first), last_(last), exportFormat_(kDefaultExportFormat) {
    kind_ = kvzLineChart;
}

// Data

template <class Number>
std::vector<Number> vzChartW::CopyRange(const auto* values) const {
    // Both ends belong to the range, so 2 to 5 copies four values. A null pointer gives the same
    // number of NANs: the data set exists and keeps its number, but has no pieces to draw handles
    // on or to click. All data sets thus have equal length, which ForEachSegment needs when it
    // reads x and y with one index.
    if (last_ < first_) return {};
    if (!values) return std::vector<Number>(last_ - first_ + 1, NAN);
    return std::vector<Number>(values + first_, values + last_ + 1);
}

void vzChartW::SetXData(const float* values, const char* title, int registered) {
    if (DataSet* set = AddSet(kvzX, title, registered, CopyRange<double>(values))) set->givenAsFloats = true;
}

void vzChartW::SetXData(const double* values, const char* title, int registered) {
    AddSet(kvzX, title, registered, CopyRange<double>(values));
}

void vzChartW::SetYData(const float* values, const char* title, int registered) {
    if (DataSet* set = AddSet(kvzY, title, registered, CopyRange<double>(values))) set->givenAsFloats = true;
}

void vzChartW::SetYData(const double* values, const char* title, int registered) {
    AddSet(kvzY, title, registered, CopyRange<double>(values));
}

void vzChartW::SetYData(const std::complex<double>* values, const char* title, int registered) {
    if (YSetCount() < kMaxComplexSets) AddComplexSet(title, registered, CopyRange<std::complex<double>>(values));
}

// Takes the axis record from the registered ones when the number is from 1 to the last index, else
// makes one of the chart's own. Record 0 is never taken, since 0 means unregistered. The pointer
// returned holds until the next data set is added, as the vector may then move its elements.
vzChartW::DataSet* vzChartW::AddSet(vzAxis axis, const char* title, int registered, std::vector<double> values) {
    std::vector<DataSet>& sets = axis == kvzX ? xSets_ : ySets_;
    if (std::ssize(sets) >= (axis == kvzX ? kMaxXSets : kMaxYSets)) return nullptr;

    DataSet& set = sets.emplace_back();
    set.title = TextView(title);
    set.values = std::move(values);
    const int k = axis == kvzX ? 1 : YSetCount();
    if (registered >= 1 && registered < std::ssize(registered_)) {
        set.axis = &registered_[registered];
        set.axis->SetName(set.title);
        // Pointing the record at its own data set makes ScaleOf return k. If two data sets share a
        // record, the number of the later one holds for both.
        if (axis == kvzY) set.axis->matchScale = k;
    } else {
        set.axis = NewAxisFor(k, set.title);
    }
    set.axis->registered = registered;
    return &set;
}

vzChartW::DataSet* vzChartW::AddComplexSet(const char* title, int registered,
                                           std::vector<std::complex<double>> values) {
    // The moduli are taken before the complex values are moved away. They serve as the ordinary
    // values of the set, so 3+4i counts as 5.
    std::vector<double> moduli(values.size());
    std::ranges::transform(values, moduli.begin(), [](const std::complex<double>& z) { return std::abs(z); });
    DataSet* set = AddSet(kvzY, title, registered, std::move(moduli));
    if (set) {
        set->isComplex = true;
        set->complexValues = std::move(values);
    }
    return set;
}

vzChartAxis* vzChartW::NewChartAxis(int n) {
    // A deque leaves its elements in place when it grows at the end. The axis pointers in the data
    // sets and the keys of beforeZoom_ depend on that.
    return &ownAxes_.emplace_back(n);
}

vzChartAxis* vzChartW::NewAxisFor(int k, const std::string& title) {
    vzChartAxis* axis = NewChartAxis(k);
    axis->SetName(title);
    axis->SetLabel(title);
    return axis;
}

void vzChartW::Unalloc() {
    // With the data sets gone first, AXUnalloc finds none to renew and makes no new records.
    xSets_.clear();
    ySets_.clear();
    AXUnalloc();
    SelectDataset(0);
}

void vzChartW::AXUnalloc() {
    // The old records live on in this local until the function returns, so their addresses can
    // still be compared while new ones are made. Data sets with a registered axis match none of
    // them and keep it.
    const std::deque<vzChartAxis> old = std::exchange(ownAxes_, {});
    const auto renew = [&](DataSet& set, int k) {
        const auto isUsed = [&](const vzChartAxis& axis) { return &axis == set.axis; };
        if (std::ranges::any_of(old, isUsed)) set.axis = NewAxisFor(k, set.title);
    };
    for (DataSet& set : xSets_) renew(set, 1);
    for (int k = 1; k <= YSetCount(); ++k) renew(ySets_[k - 1], k);
    // Its keys point to records that are about to be destroyed.
    beforeZoom_.clear();
}

void vzChartW::SetExportFormat(const char* format) {
    exportFormat_ = format && vzIsExportFormat(format) ? format : kDefaultExportFormat;
}

int vzChartW::CurrentXSet() const {
    // A setting of 2 with one x data set falls back to 1. The result is 1 even when there is none,
    // so callers test xSets_ before they use it.
    return std::max(1, std::min(currentX_, XSetCount()));
}

int vzChartW::ScaleOf(int k) const {
    if (oneYScale_) return 1;
    // One link is followed, not a chain: if 3 matches 2 and 2 matches 1, data set 3 takes its
    // scale from 2. A match with a data set that does not exist is ignored.
    const int match = ySets_.at(k - 1).axis->matchScale;
    return IsYSet(match) ? match : k;
}

// Drawing and coordinates

void vzChartW::Redraw() {
    // Plot adds to what is recorded, so the old record has to go first. The readout comes last
    // because it belongs to the scales that Plot has set.
    ClearInstructions();
    Plot();
    RefreshWidget();
    UpdateReadout();
}

void vzChartW::DoPaint(wxDC* dc) {
    vzPlotraneW::DoPaint(dc);
    // On a page or in an image the handles would pass for measured points.
    if (DrawingState().onScreen) DrawSelHandles(dc);
}

PointT<double> vzChartW::ToChartUserPt(PointT<int> p, int k) const {
    if (!IsYSet(k)) return {};
    return {drawnX_.ToValue(p.x), ySets_[k - 1].drawn.ToValue(p.y)};
}

PointT<int> vzChartW::ToChartWicPt(PointT<double> v, int k) const {
    if (!IsYSet(k)) return {};
    return {ToUnit(drawnX_.ToUnits(v.x)), ToUnit(ySets_[k - 1].drawn.ToUnits(v.y))};
}

void vzChartW::ZoomIn(const PointT<int>& corner, const PointT<int>& opposite) {
    if (xSets_.empty()) return;
    const auto narrow = [&](vzChartAxis& axis, const DrawnScale& drawn, int from, int to) {
        // try_emplace keeps an existing entry, so a second zoom does not replace the limits from
        // before the first.
        beforeZoom_.try_emplace(&axis, axis.minText, axis.maxText);
        // The rectangle may be dragged in any direction, and units may run against the values, so
        // the ends are sorted here.
        const auto [low, high] = std::minmax({drawn.ToValue(from), drawn.ToValue(to)});
        // On a logarithmic axis the low end needs its own precision. From 1 to 1000 a thousandth
        // of the difference would be almost 1, as large as the limit itself; with the lower limit
        // as range it is 0.001.
        const double range = drawn.logarithmic ? std::min(low, high - low) : high - low;
        axis.SetLimits(LimitText(low, range), LimitText(high, range));
    };
    narrow(XAxis(CurrentXSet()), drawnX_, corner.x, opposite.x);
    // Data sets may share a record. Each pass converts with the scale as last drawn, not with the
    // limits just set, so a repeated pass does not narrow the axis further.
    for (int k = 1; k <= YSetCount(); ++k) narrow(YAxis(ScaleOf(k)), ySets_[k - 1].drawn, corner.y, opposite.y);
    Redraw();
}

void vzChartW::ZoomOut() {
    if (xSets_.empty()) return;
    // Without a zoom to undo, the limit texts are emptied instead.
    if (beforeZoom_.empty()) {
        XAxis(CurrentXSet()).SetLimits("", "");
        for (int k = 1; k <= YSetCount(); ++k) YAxis(ScaleOf(k)).SetLimits("", "");
    }
    for (const auto& [axis, limits] : beforeZoom_) axis->SetLimits(limits.min, limits.max);
    Redraw();
}

// Selection

bool vzChartW::IsSelectable(int k) const {
    // The order matters: a number out of range is rejected before it is used as an index.
    // ForEachSegment needs the test for x data, as it would otherwise ask for an x data set that
    // does not exist.
    return IsYSet(k) && !xSets_.empty() && !IsComplex(k) && ySets_[k - 1].axis->included &&
           ySets_[k - 1].drawn.scale.factor != 0;
}

void vzChartW::ForEachSegment(int k, auto visit) const {
    const std::span<const double> x = XValues(CurrentXSet()), y = YValues(k);
    const DrawnScale& drawnY = ySets_[k - 1].drawn;
    PointT<double> before;
    bool joined = false;
    for (std::size_t i = 0; i < y.size(); ++i) {
        const bool finite = std::isfinite(x[i]) && std::isfinite(y[i]);
        const PointT<double> point(drawnX_.ToUnits(x[i]), drawnY.ToUnits(y[i]));
        // A value that is not finite breaks the curve: of the points 1, 2, NAN, 4, 5 the pieces
        // 1-2 and 4-5 are visited. Where x falls, the ends are swapped to keep the promised order
        // from left to right.
        if (joined && finite) before.x <= point.x ? visit(before, point) : visit(point, before);
        before = point;
        joined = finite;
    }
}

// Measures straight up or down, not to the nearest point of the curve. The reach is about 122
// units: 100 away gives 10000 and hits, 130 gives 16900 and misses. At equal distance the data set
// with the lower number wins.
int vzChartW::LocateDataset(const PointT<int>& p) const {
    double least = kReachSquared;
    int nearest = 0;
    for (int k = 1; k <= YSetCount(); ++k) {
        if (!IsSelectable(k)) continue;
        ForEachSegment(k, [&](const PointT<double>& from, const PointT<double>& to) {
            if (p.x < from.x || p.x > to.x) return;
            const double distance = HeightAt(from, to, p.x) - p.y;
            if (distance * distance >= least) return;
            least = distance * distance;
            nearest = k;
        });
    }
    return nearest;
}

void vzChartW::RefreshSelHandles() {
    handles_.clear();
    if (!IsSelectable(selected_)) return;

    const RectT<int>& plot = PlotRect();
    // A plot without width still gives a positive spacing to divide by.
    const double spacing = std::max(plot.Width(), 1) / (kHandleCount - 1.0);
    std::array<bool, kHandleCount> placed{};
    ForEachSegment(selected_, [&](const PointT<double>& from, const PointT<double>& to) {
        constexpr double kSlack = 1e-6;  // lets the first and last handle meet the ends of the curve
        // Finds the handles that fall on this piece. With a spacing of 100, a piece from 150 to
        // 420 units right of the plot's left edge gets numbers 2 to 4.
        const int first = std::max(0, static_cast<int>(std::ceil((from.x - plot.left) / spacing - kSlack)));
        const int last =
            std::min(kHandleCount - 1, static_cast<int>(std::floor((to.x - plot.left) / spacing + kSlack)));
        for (int n = first; n <= last; ++n) {
            // Neighbouring pieces share a point, and a curve may run back over the same x; the
            // first piece to reach a handle places it.
            if (std::exchange(placed[n], true)) continue;
            const double x = plot.left + n * spacing;
            const PointT<int> handle(ToUnit(x), ToUnit(HeightAt(from, to, x)));
            if (plot.Contains(handle)) handles_.push_back(handle);
        }
    });
}

void vzChartW::DrawSelHandles(wxDC* dc) const {
    if (!IsSelectable(selected_)) return;
    vzOverlay overlay(*dc);
    for (const PointT<int>& handle : handles_) overlay.Disc(handle, kHandleRadius);
}

void vzChartW::SelectDataset(int k) {
    // Any number without a data set becomes 0, so callers may step past the ends.
    const int before = std::exchange(selected_, IsYSet(k) ? k : 0);
    RefreshSelHandles();
    if (bar_) bar_->ShowDataset(selected_);
    UpdateReadout();
    // The picture holds the handles of the old selection. Choosing the same data set again leaves
    // it alone.
    if (vzCanvas* canvas = ChartCanvas(); canvas && selected_ != before) canvas->DiscardPicture();
}

int vzChartW::getDatasetIdx() const {
    if (YSetCount() == 1) return 1;
    const vzCanvas* canvas = ChartCanvas();
    const std::optional<PointT<int>> click = canvas ? canvas->GetPopupPoint(*this) : std::nullopt;
    // A pop-up click that hits no curve gives 0 and not the selected set, so the command then does
    // nothing.
    return click ? LocateDataset(*click) : selected_;
}

void vzChartW::OnLeftDown(const PointT<int>& p) {
    SelectDataset(LocateDataset(p));
}

void vzChartW::CmToolPrevSet() {
    // From the first data set this goes to 0, which deselects; from 0 it stays there.
    SelectDataset(selected_ - 1);
}

void vzChartW::CmToolNextSet() {
    // Stops at the last data set, since one beyond it would deselect.
    SelectDataset(std::min(selected_ + 1, YSetCount()));
}

// Commands

vzCanvas* vzChartW::ChartCanvas() const {
    return dynamic_cast<vzCanvas*>(getCanvas());
}

void vzChartW::CreateMenus() {
    if (popupMenu_) return;
    menuBar_ = ktCreateMenuBar("VZChartMenuBar");
    popupMenu_ = std::make_unique<vzMenu>("2D Chart");
    popupMenu_->AppendAnnotations();
    popupMenu_->AppendGroup(
        2, "&Options",
        {{kvzCmEditChart, "&Chart..."}, {kvzCmEditDataset, "&Dataset..."}, {kvzCmHideDataset, "&Hide dataset"}});
    popupMenu_->AppendGroup(3, "&Export",
                            {{kvzCmChartToFile, "&Chart to file"},
                             {kvzCmChartToClipboard, "C&hart to clipboard"},
                             {kvzCmDataToClipboard, "&Data to clipboard"},
                             {kvzCmExportImage, "&Image"}});
    popupMenu_->AppendCheckItem(kvzCmMaximise, "&Maximise");
}

bool vzChartW::DoCommand(int id) {
    switch (id) {
        case kvzCmEditChart: CmEdAxes(); break;
        case kvzCmEditDataset: CmEdDataset(getDatasetIdx()); break;
        case kvzCmChartToFile: CmExport(true, true); break;
        case kvzCmChartToClipboard: CmExport(false, true); break;
        case kvzCmDataToClipboard: CmExport(false, false); break;
        case kvzCmHideDataset: CmHideDataset(getDatasetIdx()); break;
        case kvzCmToolPointer: CmToolPointer(); break;
        case kvzCmToolZoom: CmToolZoom(); break;
        case kvzCmToolPeak: CmToolPeak(); break;
        case kvzCmToolDistance: CmToolDistance(); break;
        case kvzCmToolCrosshair: CmToolCrosshair(); break;
        case kvzCmPreviousSet: CmToolPrevSet(); break;
        case kvzCmNextSet: CmToolNextSet(); break;
        // False tells the caller that the command is not one of these.
        default: return false;
    }
    return true;
}

int vzChartW::CmEdAxes() {
    if (const int result = vzEdChart(DialogParent(), this).DoExecute(); result != kDialogOk) return result;
    Redraw();
    return 0;
}

int vzChartW::CmEdDataset(int k) {
    if (!IsYSet(k)) return 0;
    if (const int result = vzEditChartAxis(DialogParent(), this, &YAxis(k), k); result != kDialogOk) return result;
    Redraw();
    return 0;
}

int vzChartW::CmHideDataset(int k) {
    if (!IsYSet(k)) return 0;
    // A hidden data set fails IsSelectable, so clicks pass it by and its handles are not drawn.
    YAxis(k).included = 0;
    Redraw();
    return 0;
}

template <class Tool>
void vzChartW::UseTool() {
    // The canvas owns the tool, and setting another one replaces it. Without a vzCanvas the
    // command has no effect.
    if (vzCanvas* canvas = ChartCanvas()) canvas->setUiTool(std::make_unique<Tool>(*canvas, *this));
}

void vzChartW::CmToolPointer() {
    if (vzCanvas* canvas = ChartCanvas()) canvas->setUiTool(nullptr);
}

void vzChartW::CmToolZoom() {
    UseTool<ZoomUITool>();
}

void vzChartW::CmToolCrosshair() {
    UseTool<CrosshairUITool>();
}

void vzChartW::CmToolDistance() {
    UseTool<DistanceUITool>();
}

void vzChartW::CmToolPeak() {
    UseTool<PeakUITool>();
}

void vzChartW::UpdateReadout() {
    if (const vzCanvas* canvas = ChartCanvas(); canvas && canvas->getUiTool()) canvas->getUiTool()->UpdateReadout();
}
