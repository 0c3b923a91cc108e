/*
 * Holds what grid charts share: coordinates, titles, the export format and the checks before a
 * plot, while the derived class owns the data and answers for it through HasData. Data come first,
 * because the coordinate setters need the index range they establish; each setter then tells the
 * derived class through OnCoordinatesSet. CheckGrid decides whether there is enough to plot, and
 * RemarkOnGaps explains in the graph what could not be drawn. Two helpers adjust a drawing: one
 * fits the plot to true proportions, the other lends the widget colours for a scope.
 */
#include "ui/charts/maps/vzgridchart.h"

#include <algorithm>

#include "common/text/ktstring.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/engine/vzmenu.h"
#include "ui/charts/maps/maplegend.h"
#include "ui/charts/windows/chartfiles.h"
#include "ui/charts/windows/vzcanvas.h"

void vzKeepProportions(vzPlotraneW& chart, double width, double height) {
    constexpr double kMostSlender = 3;
    auto* owner = dynamic_cast<vzCanvas*>(chart.getCanvas());
    if (!owner) return;
    const double wanted = width / height;
    // Written as a negation so that a ratio that is not a number, as from 0 / 0, also counts as
    // slender.
    const bool isSlender = !(wanted > 1 / kMostSlender && wanted < kMostSlender);
    // Its parent's: a new frame has not laid the canvas out yet.
    const wxSize canvas = owner->GetParent()->GetClientSize();
    owner->KeepProportions(isSlender ? wxSize() : canvas);
    if (canvas.x < 1 || canvas.y < 1 || isSlender) return;

    const RectT<int> plot = chart.PlotRect();
    // Width to height of the plot as seen on the canvas: its share of the widget in each direction
    // times the canvas size.
    const double present =
        (1.0 * plot.Width() / chart.UnitWidth() * canvas.x) / (1.0 * plot.Height() / chart.UnitHeight() * canvas.y);
    // Only the direction that is too long shrinks, by equal parts on both sides. If the plot looks
    // twice as wide as high and a square is wanted, a quarter of the width goes from each side,
    // and the height term is negative and becomes 0.
    const int dx = vzPlotraneW::ToUnit(plot.Width() * std::max(1 - wanted / present, 0.0) / 2);
    const int dy = vzPlotraneW::ToUnit(plot.Height() * std::max(1 - present / wanted, 0.0) / 2);
    chart.SetPlotRect({plot.left + dx, plot.top + dy, plot.right - dx, plot.bottom - dy});
}

// Runs before the constructor of vzPlotraneW because vzGridChart names this base first. A library
// already set up is left alone.
vzLibraryUser::vzLibraryUser() {
    if (!vzIsInitialised()) vzInitialise(nullptr, nullptr);
}

// The old pens and colours are read in the initialisers, before the body replaces them.
vzGridChart::LookScope::LookScope(vzPlotraneW& widget, int axisColour, vzColour widgetColour, vzColour graphColour)
    : widget_(widget),
      pens_{widget.AxisPen(kvzX), widget.AxisPen(kvzY), widget.AxisPen(kvzZ)},
      widgetColour_(widget.TableColour(kvzWidgetBackground)),
      graphColour_(widget.TableColour(kvzPlotBackground)) {
    for (const int axis : {kvzX, kvzY, kvzZ}) widget.SetAxisPen(axis, axisColour);
    widget.SetTableColour(kvzWidgetBackground, widgetColour);
    widget.SetTableColour(kvzPlotBackground, graphColour);
}

vzGridChart::LookScope::~LookScope() {
    for (const int axis : {kvzX, kvzY, kvzZ}) widget_.SetAxisPen(axis, pens_[axis]);
    widget_.SetTableColour(kvzWidgetBackground, widgetColour_);
    widget_.SetTableColour(kvzPlotBackground, graphColour_);
}

void vzGridChart::RequireData(bool present, const char* operation) const {
    const char* name = gridKind_.className;
    if (!present)
        ReportError(ktFormat("Code error in %s::%s(), %s::SetData() must be called first", name, operation, name));
}

void vzGridChart::SetXData(const float* x, const char* title) {
    // A null array is reported with the same message as missing data.
    RequireData(x && HasData(), "SetXData");
    x_.Assign(x, title);
    OnCoordinatesSet(kvzX);
}

void vzGridChart::SetYData(const float* y, const char* title) {
    RequireData(y && HasData(), "SetYData");
    y_.Assign(y, title);
    OnCoordinatesSet(kvzY);
}

void vzGridChart::SetXData(float first, float last, const char* title) {
    RequireData(HasData(), "SetXData");
    // Spreads the values over the index range of the data, hence the check for data first.
    x_.Spread(first, last, title);
    OnCoordinatesSet(kvzX);
}

void vzGridChart::SetYData(float first, float last, const char* title) {
    RequireData(HasData(), "SetYData");
    y_.Spread(first, last, title);
    OnCoordinatesSet(kvzY);
}

void vzGridChart::ClearGrid() {
    x_ = y_ = {};
    title_.clear();
    // A format set by the user is lost here too, so it must be set again after new data are begun.
    exportFormat_ = gridKind_.defaultFormat;
}

// Does not stop at the first gap, so one call reports whatever is missing.
bool vzGridChart::CheckGrid() const {
    const char* name = gridKind_.className;
    if (y_.values.empty()) ReportError(ktFormat("Code error - %s::SetYData() not called", name));
    if (x_.values.empty()) ReportError(ktFormat("Code error - %s::SetXData() not called", name));
    if (!HasData()) ReportError(ktFormat("Code error - %s has no data", name));
    return HasData() && !x_.values.empty() && !y_.values.empty();
}

void vzGridChart::RemarkOnGaps(std::size_t notFinite, bool inTopColour) {
    // At least two points each way are needed to form a cell; 1 x 20 points get this remark, which
    // goes before the one on values that are not finite.
    if (!HasCells())
        vzWriteRemark(*this, ktFormat("%d x %d points are too few to draw", x_.Count(), y_.Count()).Str());
    else if (notFinite > 0)
        vzWriteRemark(*this, ktFormat("not finite: %zu %s, %s", notFinite, notFinite == 1 ? "value" : "values",
                                      inTopColour ? "shown in the top colour" : "left out")
                                 .Str());
}

void vzGridChart::SetExportFormat(const char* format) {
    exportFormat_ = format && vzIsExportFormat(format, gridKind_.numbersInFormat) ? format : gridKind_.defaultFormat;
}

void vzGridChart::CmExportData() {
    const std::optional<std::string> path = vzAskChartFile(DialogParent());
    // Cancelling either question ends the command before anything is written.
    if (!path || !vzAskExportFormat(DialogParent(), exportFormat_, gridKind_.numbersInFormat)) return;
    ExportData(path->c_str());
    // A failed export leaves no error flag behind for later operations.
    vzClearErrorFlag();
}

// Adds to popupMenu_, which the caller must have created.
void vzGridChart::AppendExportMenu(const char* dataLabel, const char* imageLabel) {
    constexpr int kId = 4;
    popupMenu_->AppendGroup(kId, "&Export", {{kvzCmExportData, dataLabel}, {kvzCmExportImage, imageLabel}});
}
