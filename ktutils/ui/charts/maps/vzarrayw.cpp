// The array chart: its data, its flat views and its commands.

#include "ui/charts/maps/vzarrayw.h"

#include <wx/app.h>
#include <wx/msgdlg.h>

#include "common/text/ktstring.h"
#include "ui/charts/engine/vzmenu.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/charts/maps/maplegend.h"
#include "ui/charts/windows/vzcanvas.h"
#include "ui/toolkit/layouts.h"

namespace {

// What the three kinds of flat graph have in common, so that PlotLayer can set up its graph
// without regard to the kind.
struct FlatLook {
    int axisColour;
    vzColour widgetColour, graphColour;
    int graphOptions;
};

// Works for any property type with these five members; the two transparency flags become options
// of OpenGraph.
FlatLook LookOf(const auto& properties) {
    return {properties.axisColour, properties.widgetColour, properties.graphColour,
            (properties.widgetIsTransparent ? kvzGraphNoBackground : 0) |
                (properties.graphIsTransparent ? kvzGraphNoPlotFill : 0)};
}

// Nearest counts from 0, while callers use the indices given to SetData: with a first index of 10,
// position 3 becomes 13.
int IndexOf(const vzGridAxis& axis, double value) {
    const std::optional<int> nearest = axis.Nearest(value);
    return nearest ? axis.first + *nearest : -1;
}

}  // namespace

void vzArrayCfg::SetPlotType(int type) {
    if (type == kvzPlotAsConfigured) return;
    type3d = type == kvzPlotMesh      ? kvzMeshView
             : type == kvzPlotGouraud ? kvzGouraudView
             : type == kvzPlotSlices  ? kvzSliceView
                                      : kvzFlatView;
    // Slices leave the two layer flags as they were.
    if (type3d == kvzSliceView) return;
    // Type 4 sets both flags, type 2 the map alone, and 0 or an unknown number the contours alone.
    // Mesh and Gouraud clear both, so a surface chosen by number starts without layers.
    isColourMapShown = type == kvzPlotColourMap || type == kvzPlotMapAndContours;
    isContourShown = type3d == kvzFlatView && type != kvzPlotColourMap;
}

// Data

vzArrayW::vzArrayW(vzArrayCfg* cfg) : vzGridChart({"vzArrayW", "%-11.5g", 1}) {
    kind_ = kvzArrayChart;
    DataInit(cfg);
}

void vzArrayW::DataInit(vzArrayCfg* cfg) {
    Unalloc();
    // Takes the chart defaults afresh, as the initialisers of vzArrayCfg read them from vzp().
    ownCfg_ = {};
    cfg_ = cfg ? cfg : &ownCfg_;
    // The chart turns its own copy of the viewpoint; OnViewRotated writes it back to the
    // configuration.
    viewpoint_ = cfg_->vpt;
}

// The configuration stays as it is; DataInit is what resets it.
void vzArrayW::Unalloc() {
    ClearGrid();
    z_ = {};
    zTitle_.clear();
    notes_.clear();
}

void vzArrayW::SetData(float** z, int firstX, int lastX, int firstY, int lastY) {
    // The ranges come first because CopyOf takes the extent of the copy from the two axes.
    x_.SetRange(firstX, lastX);
    y_.SetRange(firstY, lastY);
    z_ = vzFloatGrid::CopyOf(z, x_, y_);
}

void vzArrayW::SetData(double** z, int firstX, int lastX, int firstY, int lastY) {
    x_.SetRange(firstX, lastX);
    y_.SetRange(firstY, lastY);
    z_ = vzFloatGrid::CopyOf(z, x_, y_);
}

int vzArrayW::GetXDataIndex(double x) const {
    return IndexOf(x_, x);
}

int vzArrayW::GetYDataIndex(double y) const {
    return IndexOf(y_, y);
}

vzArrayView vzArrayW::View() {
    return {z_.Rows(), 0, 0, x_.Count(), y_.Count()};
}

// A limit given as text goes before the one from the data. The axis is logarithmic only if both
// ends are positive, so 0 to 100 is drawn linearly even when a logarithm is asked for. The span
// keeps just the pointer to the label, so the text must outlive it.
vzArrayW::Span vzArrayW::MakeSpan(const char* minText, const char* maxText, double min, double max, bool logarithmic,
                                  const char* label) {
    const double from = vzLimitValue(minText).value_or(min), to = vzLimitValue(maxText).value_or(max);
    return {from, to, logarithmic && from > 0 && to > 0, label};
}

// Needs coordinates, since front() and back() of an empty vector are undefined; callers of the
// flat views run Check first.
vzArrayW::Span vzArrayW::XSpan() const {
    return MakeSpan(cfg_->xMin, cfg_->xMax, x_.values.front(), x_.values.back(), cfg_->logX,
                    *cfg_->xLabel ? cfg_->xLabel : x_.title.c_str());
}

// The caller chooses the flag because the y of the data lies along different axes: flat views pass
// logY, while in the box that flag belongs to the value.
vzArrayW::Span vzArrayW::YSpan(bool logarithmic) const {
    return MakeSpan(cfg_->yMin, cfg_->yMax, y_.values.front(), y_.values.back(), logarithmic,
                    *cfg_->yLabel ? cfg_->yLabel : y_.title.c_str());
}

vzArrayW::Span vzArrayW::ValueSpan() {
    const vzValueRange data = vzFindValueRange(View());
    return MakeSpan(cfg_->zMin, cfg_->zMax, data.min, data.max, cfg_->logY, ValueLabel());
}

// Flat views

void vzArrayW::CmPlot(int mode3D, int plotType, bool full) {
    ClearInstructions();
    // Only a flat view sets them, and they must not outlast it.
    if (auto* canvas = dynamic_cast<vzCanvas*>(getCanvas()); canvas && trueToScale_) canvas->KeepProportions(wxSize());
    // The type is stored in the configuration, so a later Replot shows the same kind of chart.
    cfg_->SetPlotType(plotType);
    if (Shows3DView()) {
        Plot3D(mode3D);
    } else if (cfg_->type3d == kvzSliceView) {
        // Slices are drawn with axes whatever `full` says.
        Plot2D(kvzPlotSlices, true);
    } else if (Check()) {
        if (cfg_->isColourMapShown) Plot2D(kvzPlotColourMap, full);
        // Contours over a map must not paint a background, which would cover the map. They also go
        // without axes and remarks, which the map has if `full` is set.
        if (cfg_->isContourShown && cfg_->isColourMapShown)
            PlotLayer(kvzPlotContours, false, Ground::kSeeThrough, XSpan(), YSpan(cfg_->logY));
        else if (cfg_->isContourShown)
            Plot2D(kvzPlotContours, full);
    }
    RefreshWidget();
}

// Earlier instructions are kept, so the graph is added to what the widget already shows.
void vzArrayW::Plot2D(int kind, bool full) {
    if (Check()) PlotLayer(kind, full, Ground::kOwn, XSpan(), YSpan(cfg_->logY));
    RefreshWidget();
}

// Draws in a fixed order: open the graph, fit the plot area, set hidden axes for the scale, draw
// the layer, and then put visible axes and remarks on top.
void vzArrayW::PlotLayer(int kind, bool full, Ground ground, const Span& x, const Span& y) {
    if (kind != kvzPlotContours && kind != kvzPlotSlices) kind = kvzPlotColourMap;
    const FlatLook look = kind == kvzPlotColourMap  ? LookOf(cfg_->colMapProp)
                          : kind == kvzPlotContours ? LookOf(cfg_->conProp)
                                                    : LookOf(cfg_->sliceProp);
    // Holds until the function returns, so the closing of the graph still has these colours.
    const LookScope scope(*this, look.axisColour, look.widgetColour, look.graphColour);
    contourLabelSpacing_ = cfg_->conProp.contourLabels ? cfg_->conProp.contourlabelspace : 0;

    SetDefaultCursor(1);
    // A ratio of lengths has a meaning only on linear axes, and on a face of the box the
    // projection decides the shape.
    const bool narrowed = trueToScale_ && !IsProjectPlane() && !x.logarithmic && !y.logarithmic;
    // When the plot is to be narrowed, its frame and fill are left out here, as they would take
    // the size it has before narrowing.
    OpenGraph(look.graphOptions | (full && !narrowed ? 0 : kvzGraphNoFrame) |
              (ground == Ground::kSeeThrough ? kvzGraphNoBackground | kvzGraphNoPlotFill : 0) |
              (narrowed ? kvzGraphNoPlotFill : 0));
    if (narrowed) vzKeepProportions(*this, std::abs(x.to - x.from), std::abs(y.to - y.from));
    // Fills the narrowed plot in place of the fill held back above; a see-through layer must leave
    // what lies below visible.
    if (narrowed && ground == Ground::kOwn) {
        SetFillStyleA(look.graphColour, -1, kvzScratchFill);
        SelectPen(-1);
        FillRectangle(plotRect_.left, plotRect_.top, plotRect_.right, plotRect_.bottom);
        SelectPen(kvzDefaultPen);
    }
    DefineFlatAxes(x, y, kvzAxisHidden);
    DefineValueAxis();
    if (kind == kvzPlotContours)
        DoContour();
    else if (kind == kvzPlotSlices)
        DoSlicePlot();
    else
        DoColourMap();

    // The axes are defined a second time, now visible, so that their lines lie over the layer and
    // are not covered by it.
    if (full) {
        DefineFlatAxes(x, y, 0);
        Rectangle(plotRect_.left, plotRect_.top, plotRect_.right, plotRect_.bottom);
        ExplainLayer(kind);
    }
    CloseGraph();
}

void vzArrayW::DefineFlatAxes(const Span& x, const Span& y, int options) {
    SetXAxis(x.from, x.to, -DefaultIntervals(kvzX), x.label, x.LogOption() | options, -1);
    SetYAxis(y.from, y.to, -DefaultIntervals(kvzY), y.label, y.LogOption() | options, -1);
}

// A limit left empty is found by the library: with a minimum of 10 and no maximum, only
// kvzAxisAutoMax is set, and the 0 passed as maximum does not count.
void vzArrayW::DefineValueAxis() {
    const std::optional<double> min = vzLimitValue(cfg_->zMin), max = vzLimitValue(cfg_->zMax);
    const int options = kvzAxisHidden | (min ? 0 : kvzAxisAutoMin) | (max ? 0 : kvzAxisAutoMax);
    AxisParams(kvzZ) = {min.value_or(0), max.value_or(0), 0, "", options, true, false, DefaultPair()};
}

// Must follow DefineValueAxis, because the range of the colour bar depends on the parameters of
// the value axis.
void vzArrayW::ExplainLayer(int kind) {
    const std::size_t notFinite = z_.CountNotFinite();
    RemarkOnGaps(notFinite, kind == kvzPlotColourMap);
    if (!HasCells()) return;

    if (kind == kvzPlotColourMap) {
        const vzColourMapProperties& map = cfg_->colMapProp;
        vzDrawColourBar(*this, vzLevelColours(map.fillSchemeIdx, vzUsableLevels(map.nlevels)),
                        vzFindColourRange(View(), AxisParams(kvzZ)), ValueLabel());
    } else if (const vzValueRange data = vzFindValueRange(View()); data.IsEmpty() && notFinite == 0) {
        // Constant data have no contours to show, so the graph says why it is empty. With values
        // that are not finite, RemarkOnGaps has already written a remark.
        vzWriteRemark(*this, ktFormat("all values are %g", data.min).Str());
    }
}

void vzArrayW::DoContour() {
    // The pair's own pen is put back at the end, so the contour colour does not carry over to
    // later drawing.
    const int pen = PairPen(-1);
    SetPenStyleA(kvzScratchPen, cfg_->conProp.penColour, kvzSolid, 1);
    SetPairPen(-1, kvzScratchPen);
    Contour(z_.Rows(), x_.values.data(), y_.values.data(), 0, x_.Count() - 1, 0, y_.Count() - 1,
            cfg_->conProp.interval);
    SetPairPen(-1, pen);
}

void vzArrayW::DoColourMap() {
    SetMapscheme(cfg_->colMapProp.fillSchemeIdx, -1);
    // The ranges are positions in the copied grid and not the indices of SetData: 5 to 14 goes in
    // as 0 to 9.
    ColourMap(z_.Rows(), x_.values.data(), y_.values.data(), 0, x_.Count() - 1, 0, y_.Count() - 1,
              cfg_->colMapProp.nlevels, /*nodeCells=*/true);
}

// Commands

void vzArrayW::OnViewRotated() {
    cfg_->vpt = viewpoint_;
    Replot();
}

void vzArrayW::CreateMenus() {
    constexpr int kOptionsId = 3;
    if (!menuBar_) menuBar_ = ktCreateMenuBar("VZArrayMenuBar");
    // The popup menu is built once; later calls keep it.
    if (popupMenu_) return;

    popupMenu_ = std::make_unique<vzMenu>("3D Chart");
    popupMenu_->AppendAnnotations();
    popupMenu_->AppendGroup(kOptionsId, "&Options", {{kvzCmEditViewpoint, "3D &Viewpoint"}, {kvzCmEditAxes, "&Axes"}});
    popupMenu_->Append(kvzCmPlotSection, "Plot Cross Section");
    popupMenu_->Append(kvzCmDisplayOptions, "&Display Options");
    AppendExportMenu("&Chart to file", "&Image to file");
    popupMenu_->AppendCheckItem(kvzCmMaximise, "Maximise");
}

// False means that the number was not handled here, as with kvzCmExportImage, which the export
// menu offers too.
bool vzArrayW::DoCommand(int id) {
    switch (id) {
        case kvzCmEditAxes: CmEdAxes(); break;
        case kvzCmExportData: CmExportData(); break;
        case kvzCmEditViewpoint: CmEdViewpoint(); break;
        case kvzCmDisplayOptions: CmDisplOpt(); break;
        case kvzCmPlotSection: CmPlotSection(); break;
        default: return false;
    }
    return true;
}

void vzArrayW::CmPlotSection(double position, int direction, bool longLived) {
    const bool vertical = direction != 0;
    // A vertical section holds x fixed and runs along y, so the position is looked up on one axis
    // and the curve takes its coordinates from the other.
    const std::optional<int> index = (vertical ? x_ : y_).Nearest(position);
    if (!index) {
        wxMessageBox("Position out of range", wxMessageBoxCaptionStr, wxOK, DialogParent());
        return;
    }
    if (!Check()) return;

    const vzGridAxis& along = vertical ? y_ : x_;
    // The title gives the position asked for, not that of the grid line used: with columns at 1, 2
    // and 3, a position of 2.2 is named in the title but shows the values at 2.
    const KTString title = vertical ? ktFormat("vertical cross-section plot: x = %-5.7g", position)
                                    : ktFormat("horizontal cross-section plot: y = %-5.7g", position);
    // The frame deletes itself when it is closed, so no pointer is kept. Its parent decides how
    // long it can live: under the top window it outlasts the window of this chart.
    auto* chart = new vzChart(longLived ? wxTheApp->GetTopWindow() : GetMessageParent(), title, 0, along.Count() - 1);
    chart->SetXData(along.values.data(), along.title.c_str());
    chart->SetYData((vertical ? z_.AlongY(*index) : z_.AlongX(*index)).data(), zTitle_.c_str());
    chart->Plot();
}
