// The chart engine: its life, its graphs and their layout, and painting.

#include "ui/charts/engine/vzplotrane.h"

#include <wx/app.h>
#include <wx/dc.h>
#include <wx/window.h>

#include <unordered_set>

#include "common/errors/kterror.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/engine/vzmenu.h"
#include "ui/toolkit/layouts.h"

namespace {

/// The outline lies so many units inside the widget.
constexpr int kOutlineMargin = 3;

/// Never destroyed, since static widgets may outlive it.
std::unordered_set<const vzWidgetLinks*>& LivingWidgets() {
    static auto& widgets = *new std::unordered_set<const vzWidgetLinks*>;
    return widgets;
}

// A border of 0 counts as given. A negative one asks for the computed size, rounded down.
int GivenOr(int border, double otherwise) {
    return border >= 0 ? border : vzPlotraneW::ToUnit(std::floor(otherwise));
}

}  // namespace

// Each constructor registers the object's address and the destructor removes it, which lets
// IsAlive judge a pointer without following it.
vzWidgetLinks::vzWidgetLinks() {
    LivingWidgets().insert(this);
}

// A copy has an address of its own, so it registers itself; it takes over nothing from its source.
vzWidgetLinks::vzWidgetLinks(const vzWidgetLinks&) : vzWidgetLinks() {}

vzWidgetLinks::~vzWidgetLinks() {
    LivingWidgets().erase(this);
}

wxWindow* vzWidgetLinks::DialogParent() const {
    // Without a message parent this needs an application object.
    return messageParent_ ? messageParent_ : wxTheApp->GetTopWindow();
}

bool vzWidgetLinks::IsAlive(const vzWidgetLinks* links) {
    // Null is never registered, so it gives false.
    return LivingWidgets().contains(links);
}

// aspect_ is initialised from dc_, so dc_ must be declared before it in the class. The digit count
// drops the sign of numspace and is held to 1 to 15: -8 gives 8, 0 gives 1 and 20 gives 15.
vzPlotraneW::vzPlotraneW()
    : viewpoint_(vzp().vpt),
      colourTable_(vzp().componentColour),
      aspect_(dc_.text.aspect),
      textSize_(vzp().fontsize),
      markerSize_(vzp().markerSize),
      font_(vzp().fontnum),
      digits_(std::clamp(std::abs(vzp().numspace), 1, 15)),
      axisPens_(vzp().axisipen),
      defaultIntervals_{vzp().nxano, vzp().nyano, vzp().nzano} {
    if (!vzIsInitialised()) exitfn("Code error: cannot construct widget before call to vzInitialise", 1);

    const vzDefaults& defaults = vzp();
    if (defaults.outticks)
        defaultGraphOptions_ |= kvzGraphXTicksOutside | kvzGraphYTicksOutside | kvzGraphZTicksOutside;
    if (defaults.nowinframe) defaultGraphOptions_ |= kvzGraphNoOutline;
    for (int n = 0; n < kvzPairCount; ++n) {
        pairs_[n].marker = defaults.markstyle[n];
        pairs_[n].lineStyle = defaults.linestyle[n];
        pairs_[n].pen = defaults.cursoripen[n];
    }
}

vzPlotraneW::~vzPlotraneW() = default;

// The widget may be dead, so its type must not be checked on the way to its base.
[[gnu::no_sanitize("vptr")]] bool vzPlotraneW::ValidObject(const vzPlotraneW* widget) {
    return IsAlive(widget);
}

void vzPlotraneW::ReportError(const char* message) const {
    vzError(message, GetMessageParent());
}

void vzPlotraneW::CreateMenus() {
    // Both menus are made once and kept, so calling this again adds no second set of items.
    if (!popupMenu_) {
        popupMenu_ = std::make_unique<vzMenu>();
        popupMenu_->Append(kvzCmDrawOptions, "Draw &Options");
        popupMenu_->Append(kvzCmAddText, "Add &Text");
        popupMenu_->Append(kvzCmAddLine, "Add &Line");
        popupMenu_->Append(kvzCmAddArrow, "Add &Arrow");
        popupMenu_->Append(kvzCmUndo, "&Undo");
        popupMenu_->Append(kvzCmExportImage, "&Export image");
        popupMenu_->AppendCheckItem(kvzCmMaximise, "&Maximise");
    }
    if (!menuBar_) menuBar_ = ktCreateMenuBar("VZMenuBar");
}

void vzPlotraneW::DoPaint(wxDC* dc) {
    if (dc) dc_.Play(*dc, &instructions_);
}

void vzPlotraneW::PaintSince(wxDC* dc, const vzPrimData::Mark& mark) {
    // Paints what was recorded after the mark. If the recording no longer continues from it, the
    // mark's count means nothing and painting starts at instruction 0.
    if (dc) dc_.Play(*dc, &instructions_, instructions_.Continues(mark) ? mark.count : 0);
}

// Maps widget units onto the widget's fraction of the area. With an area 800 pixels wide, a
// fraction from 0.5 to 1 and, say, 10000 units of width, the scale is 800 * 0.5 / 10000 = 0.04 and
// the origin lies 400 pixels from the area's left edge.
void vzPlotraneW::SetupDC(wxDC* dc, const RectT<int>& area, const RectT<double>& fraction) {
    if (!dc) return ReportError("Code error: - DC was null");
    // A window can have a client size of 0; with 1 instead, the size cannot make the scale 0.
    const int width = std::max(area.Width(), 1), height = std::max(area.Height(), 1);
    dc->SetUserScale(width * fraction.Width() / UnitWidth(), height * fraction.Height() / UnitHeight());
    dc->SetDeviceOrigin(static_cast<int>(area.left + width * fraction.left),
                        static_cast<int>(area.top + height * fraction.top));
    // Only an area equal to the whole canvas counts as the screen; other areas get the proportions
    // of paper.
    dc_.onScreen = getCanvas() && area == GetCVSRect();
}

bool vzPlotraneW::SetupDC(wxDC* dc) {
    // The context's own window decides the size. A memory context, such as the one vzClientDC
    // makes, has none, so the canvas is used.
    const wxWindow* const window = dc && dc->GetWindow() ? dc->GetWindow() : getCanvas();
    if (!dc || !window) return false;
    const wxSize size = window->GetClientSize();
    SetupDC(dc, {0, 0, size.x, size.y}, widgCon.Fraction());
    return true;
}

void vzPlotraneW::RefreshWidget() {
    if (getCanvas()) getCanvas()->Refresh();
}

RectT<int> vzPlotraneW::GetCVSRect() const {
    const wxSize size = getCanvas() ? getCanvas()->GetClientSize() : wxSize();
    return {0, 0, size.x, size.y};
}

// Goes from values to units through GetXY, then from units to canvas pixels, dropping fractions of
// a pixel.
PointT<int> vzPlotraneW::ToDevice(const PointT<double>& p, int n) {
    if (!getCanvas()) return {};
    const RectT<int> canvas = GetCVSRect();
    const RectT<double> place = widgCon.Fraction();
    int x, y;
    GetXY(p.x, p.y, x, y, n);
    return {static_cast<int>(canvas.Width() * (place.left + x * place.Width() / UnitWidth())),
            static_cast<int>(canvas.Height() * (place.top + y * place.Height() / UnitHeight()))};
}

PointT<double> vzPlotraneW::ToUser(const PointT<int>& pixel, int n) {
    const RectT<int> canvas = GetCVSRect();
    // An empty canvas would mean dividing by 0.
    if (canvas.Width() <= 0 || canvas.Height() <= 0 || !_xysok(n)) return {};
    const RectT<double> place = widgCon.Fraction();
    const auto toValue = [&](int axis, double units) {
        const double value = pairs_[n].scale[axis].ToValue(units);
        // A logarithmic scale works in exponents, so 2 becomes 100.
        return pairs_[n].logarithmic[axis] ? std::pow(10.0, value) : value;
    };
    // Undoes the steps of ToDevice. On a canvas 1000 pixels wide with the widget from 0.5 to 1,
    // pixel 750 gives (0.75 - 0.5) * UnitWidth() / 0.5, the middle of the widget.
    return {toValue(kvzX, (1.0 * pixel.x / canvas.Width() - place.left) * UnitWidth() / place.Width()),
            toValue(kvzY, (1.0 * pixel.y / canvas.Height() - place.top) * UnitHeight() / place.Height())};
}

void vzPlotraneW::SetBorders(int left, int right, int bottom, int top) {
    borders_ = {left, right, bottom, top};
}

void vzPlotraneW::SetDefaultCursor(int n) {
    defaultPair_ = std::clamp(n, 0, kvzPairCount - 1);
}

void vzPlotraneW::SetPlotRect(const RectT<int>& rect) {
    plotRect_ = rect;
    // The clip box is derived from the rectangle, so it must follow at once. The next OpenGraph
    // computes the rectangle anew unless the layout is kept, and for a 3D box even then.
    SetClipBox();
}

void vzPlotraneW::Clear() {
    ClearInstructions();
    graphOpen_ = false;
    borders_ = {};
    RefreshWidget();
}

// BeginDrawing puts back the stock pens and fills, so lastPair_ and loadedLevels_, which tell of
// earlier state, are reset with it.
void vzPlotraneW::ClearInstructions() {
    instructions_.Clear();
    dc_.BeginDrawing();
    lastPair_ = kNoPair;
    loadedLevels_ = -1;
}

// The flag is taken from each call, but text flags and pen are reset only when a drawing begins.
// CloseGraph ends the drawing unless the layout is kept; after InitGraph(true) it goes on over
// several graphs until End.
void vzPlotraneW::InitGraph(bool keepLayout) {
    keepLayout_ = keepLayout;
    if (std::exchange(drawingBegun_, true)) return;
    dc_.text.flags = 0;
    SelectPen(kvzDefaultPen);
}

// The order of steps matters. panelMode_ decides the font, the font must be selected before its
// character width and height are measured, and LayOut computes the borders from those. The plot
// area, the clip box and the axis places in turn need the finished plotRect_.
void vzPlotraneW::OpenGraph(int options) {
    if (!drawingBegun_) InitGraph(false);
    graphOptions_ = options | defaultGraphOptions_;
    const int layout = graphOptions_ & kvzLayoutMask;
    panelMode_ = (graphOptions_ & kvzGraphAxisPanels) && layout != kvzLayoutBox3D && !keepLayout_;
    panels_.xPanel = panels_.yPanel = {};

    SelectGraphFont();
    TextAlign(kvzAlignLeft, kvzAlignTop);
    charWidth_ = vzTextWidth("M", dc_.text);
    textHeight_ = vzTextHeight(dc_.text);

    // Recorded before the rest of the graph, because it covers the whole widget.
    if (!IsProjectPlane() && !(graphOptions_ & kvzGraphNoBackground)) PaintBackground();
    LayOut();
    if (layout == kvzLayoutBordered) PaintPlotArea();
    SetClipBox();
    ForgetAxes();
    SelectPen(kvzDefaultPen);
    // Cleared at the end, so that vzErrorFlag then tells of errors raised after the opening.
    vzClearErrorFlag();
    graphOpen_ = true;
}

void vzPlotraneW::CloseGraph() {
    graphOpen_ = false;
    SelectPen(kvzDefaultPen);
    lastPair_ = kNoPair;
    // Puts back the widget's own font, which panel mode may have replaced.
    SetTextStyle(font_, 0, textSize_, -1);
    if (!keepLayout_) drawingBegun_ = false;
    plane_.on = false;
}

void vzPlotraneW::End() {
    keepLayout_ = drawingBegun_ = false;
}

void vzPlotraneW::SelectGraphFont() {
    SetTextStyle(panelMode_ ? panels_.font : font_, 0, panelMode_ ? panels_.textSize : textSize_, -1);
}

void vzPlotraneW::PaintBackground() {
    SetFillStyleA(colourTable_[kvzWidgetBackground], -1, kvzScratchFill);
    // A negative pen means none, so the fill gets no edge; the outline is drawn separately in the
    // default pen.
    SelectPen(-1);
    FillRectangleW(0, 0, UnitWidth(), UnitHeight());
    SelectPen(kvzDefaultPen);
    if (!(graphOptions_ & kvzGraphNoOutline))
        RectangleW(0, 0, UnitWidth() - kOutlineMargin, UnitHeight() - kOutlineMargin);
}

void vzPlotraneW::LayOut() {
    const int layout = graphOptions_ & kvzLayoutMask;
    // A box is laid out even when the layout is kept, so it follows the viewpoint. The flat
    // layouts then leave plotRect_ untouched.
    if (layout == kvzLayoutBox3D) return LayOutBox();
    if (keepLayout_) return;

    plotRect_ = layout == kvzLayoutSquare       ? SquarePlot()
                : layout == kvzLayoutHalfSquare ? HalfSquarePlot()
                                                : BorderedPlot();
    // Borders that leave no room must not turn the axes round.
    plotRect_.right = std::max(plotRect_.right, plotRect_.left + 1);
    plotRect_.bottom = std::max(plotRect_.bottom, plotRect_.top + 1);
}

// Leaves room on each side for numbers, titles, ticks and gaps. With characters 100 wide and 200
// high, a gap of 50, 6 digits, a margin of 3 and inside ticks, beside is 200 + 150 + 3 = 353. The
// left edge is then 353 + 616.7, rounded down to 969, and the top edge with a title is 53 + 400 =
// 453.
RectT<int> vzPlotraneW::BorderedPlot() const {
    const int margin = graphOptions_ & kvzGraphNoOutline ? 0 : kOutlineMargin;
    // A horizontal length times aspect_ gives the vertical units that look equally long.
    const double xTicks = graphOptions_ & kvzGraphXTicksOutside ? charWidth_ * aspect_ : 0;
    const double yTicks = graphOptions_ & kvzGraphYTicksOutside ? charWidth_ : 0;
    const int rightDigits = graphOptions_ & kvzGraphNoRightNumbers ? 0 : digits_;
    const double beside = yTicks + textHeight_ + 3 * TextGap() + margin;
    const double above = xTicks + TextGap() + margin;

    return {GivenOr(borders_.left, beside + (digits_ + 1.0 / 6) * charWidth_),
            GivenOr(borders_.top, above + (graphOptions_ & kvzGraphNoTitle ? TextGap() : 2 * textHeight_)),
            UnitWidth() - GivenOr(borders_.right, beside + (rightDigits + 0.5) * charWidth_),
            UnitHeight() - GivenOr(borders_.bottom, above + 2 * textHeight_ + 4 * TextGap())};
}

// The height left between the borders sets the size, and the left and right borders play no part.
// With top 100, bottom 9100 and an aspect of 1.5, halfWidth is 9000 / 1.5 / 2 = 3000, so the plot
// is 6000 units wide about the middle.
RectT<int> vzPlotraneW::SquarePlot() const {
    const int top = GivenOr(borders_.top, textHeight_ / 4);
    const int bottom = UnitHeight() - GivenOr(borders_.bottom, TextGap() + textHeight_);
    const int halfWidth = ToUnit((bottom - top) / aspect_ / 2);
    return {UnitWidth() / 2 - halfWidth, top, UnitWidth() / 2 + halfWidth, bottom};
}

// Makes a plot twice as wide as it looks high. The half width is the smaller of what the sides and
// the height allow: with 10000 units of width, sides of 400 in all, bottom 8000 and an aspect of
// 1.6, it is min(4800, 5000) = 4800, and the top lies at 8000 - 7680 = 320.
RectT<int> vzPlotraneW::HalfSquarePlot() const {
    const double ticks = graphOptions_ & kvzGraphXTicksOutside ? charWidth_ * aspect_ : 0;
    const int bottom = UnitHeight() - GivenOr(borders_.bottom, ticks + 5 * TextGap() + 2 * textHeight_);
    const int sides = GivenOr(borders_.left, 2 * charWidth_) + GivenOr(borders_.right, 2 * charWidth_);
    const int halfWidth = std::min((UnitWidth() - sides) / 2, ToUnit(bottom / aspect_));
    return {UnitWidth() / 2 - halfWidth, bottom - ToUnit(aspect_ * halfWidth), UnitWidth() / 2 + halfWidth, bottom};
}

void vzPlotraneW::LayOutBox() {
    // All three sides are fractions of the widget's width, the height and depth too. With 10000
    // units of width, a side of 0.6 reaches 3000 units each way from the centre.
    const auto half = [&](float side) { return ToUnit(UnitWidth() * 0.5 * side); };
    const int x = UnitWidth() / 2, y = UnitHeight() / 2;
    const int width = half(viewpoint_.xside3d), height = half(viewpoint_.yside3d), depth = half(viewpoint_.zside3d);
    box_ = {x - width, x + width, y + height, y - height, -depth, depth};
    plotRect_ = {box_.left, box_.top, box_.right, box_.bottom};
}

void vzPlotraneW::PaintPlotArea() {
    const auto [left, top, right, bottom] = plotRect_;
    if (!(graphOptions_ & kvzGraphNoPlotFill)) {
        // The fill comes before the frame, which it would otherwise cover.
        SetFillStyleA(colourTable_[kvzPlotBackground], -1, kvzScratchFill);
        SelectPen(-1);
        FillRectangle(left, top, right, bottom);
    }
    SelectPen(kvzDefaultPen);
    if (!(graphOptions_ & kvzGraphNoFrame)) Rectangle(left, top, right, bottom);
}

// Turning clipping off widens the box to four widgets beyond each edge, so there are still limits.
// Otherwise min and max put the edges in order, since SetPlotRect takes a rectangle as it is
// given.
void vzPlotraneW::SetClipBox() {
    const int width = UnitWidth(), height = UnitHeight();
    const auto [left, top, right, bottom] = plotRect_;
    if (graphOptions_ & kvzGraphNoClipping)
        clip_ = {-4 * width, 5 * width, 5 * height, -4 * height, -4 * width, 5 * width};
    else
        clip_ = {std::min(left, right),
                 std::max(left, right),
                 std::max(top, bottom),
                 std::min(top, bottom),
                 box_.nearZ,
                 box_.farZ};
}

void vzPlotraneW::ForgetAxes() {
    for (vzAxisPair& pair : pairs_) {
        pair.defined = pair.reported = pair.logarithmic = {};
        pair.interrupted = false;
    }
    axes_ = {};
    // Uses the new plotRect_: the x axis starts at its bottom edge and the y axis at its left.
    // Units grow downwards and to the right, so the opposite signs of the gaps both lead away from
    // the plot.
    axisPlaces_ = {AxisPlace{plotRect_.bottom, TextGap()}, AxisPlace{plotRect_.left, -TextGap()}};
    locks_ = {};
    autoScaledCount_ = {};
    autoPlotPair_ = 1;
    lastPair_ = kNoPair;
    loadedLevels_ = -1;
    boxDrawn_ = false;
}

// Moves a point outside the plot rectangle to the nearest place on its edge and leaves one inside
// as it is. The edges may be given in either order.
void vzBox(const vzPlotraneW& widget, long* x, long* y) {
    const auto [left, top, right, bottom] = widget.PlotRect();
    *x = std::clamp<long>(*x, std::min(left, right), std::max(left, right));
    *y = std::clamp<long>(*y, std::min(top, bottom), std::max(top, bottom));
}
