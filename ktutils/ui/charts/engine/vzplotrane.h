#pragma once

#include <array>
#include <memory>

#include "common/containers/points.h"
#include "ui/charts/engine/vzaxis.h"
#include "ui/charts/engine/vzdc.h"

class vzClientDC;
class vzMenu;
class wxMenuBar;
class wxPoint;
class wxWindow;

/// The options of OpenGraph: one layout and any of the bits.
enum vzGraphOption : int {
    kvzLayoutBordered = 0,
    kvzLayoutSquare = 1,
    kvzLayoutHalfSquare = 2,
    kvzLayoutBox3D = 3,
    kvzLayoutMask = 3,
    kvzGraphNoFrame = 0x004,
    kvzGraphNoOutline = 0x008,
    kvzGraphNoClipping = 0x010,
    kvzGraphXTicksOutside = 0x020,
    kvzGraphYTicksOutside = 0x040,
    kvzGraphZTicksOutside = 0x080,
    kvzGraphNoRightNumbers = 0x100,
    kvzGraphNoTitle = 0x200,
    kvzGraphNoBackground = 0x400,
    kvzGraphNoPlotFill = 0x800,
    kvzGraphAxisPanels = 0x1000,
};

enum vzWidgetKind : int { kvzEngineWidget, kvzLineChart, kvzArrayChart };

/// Where a widget is placed. The canvas fills it in.
struct vzWidgetContainer {
    wxWindow* canvas = nullptr;
    double x1 = 0, y1 = 0, x2 = 1, y2 = 1;  ///< Fractions of the canvas, from its top left corner.
    bool maximised = false;

    RectT<double> Fraction() const { return maximised ? RectT<double>(0, 0, 1, 1) : RectT<double>(x1, y1, x2, y2); }
};

/// A box in units; bottom is the larger number.
struct vzBox3D {
    int left = 0, right = 0, bottom = 0, top = 0, nearZ = 0, farZ = 0;
};

/// One of the ten coordinate systems of a widget. Its arrays are indexed by vzAxis.
struct vzAxisPair {
    static constexpr int kNotJoined = -1;

    int marker = 0;  ///< 0 for none.
    int lineStyle = 0;
    int pen = kvzDefaultPen;
    std::array<vzScale, 3> scale, scale3D;
    std::array<bool, 3> defined{}, logarithmic{};
    std::array<bool, 3> reported{};  ///< That the scale is missing.
    std::array<int, 3> last{};       ///< The position last drawn to.
    bool interrupted = false;        ///< The last point was not finite.
};

/// The look of axes that are drawn as panels (kvzGraphAxisPanels), in units.
struct vzAxisPanels {
    int font = kvzSimplex;
    float textSize = 10;
    vzColour colour{200, 200, 200};
    int pen = kvzDefaultPen;
    int m1 = 10, m2 = 10, m3 = 10;
    int thickness = 50, spacing = 20;
    RectT<int> xPanel, yPanel;
    PointT<int> crossHair{-1, -1};
};

/// The part of a widget that ties it to windows. A copy of a widget is on no canvas and builds its own menus.
class vzWidgetLinks {
public:
    vzWidgetContainer widgCon;

    void setCanvas(wxWindow* canvas) { widgCon.canvas = canvas; }
    wxWindow* getCanvas() const { return widgCon.canvas; }
    /// The window over which errors are shown; may be null.
    wxWindow* GetMessageParent() const { return messageParent_; }
    void SetMessageParent(wxWindow* parent) { messageParent_ = parent; }
    /// Null before CreateMenus. The widget owns both: a frame must give the bar back before either dies.
    vzMenu* GetPopupMenu() const { return popupMenu_.get(); }
    wxMenuBar* GetMenuBar() const { return menuBar_.get(); }

protected:
    vzWidgetLinks();
    vzWidgetLinks(const vzWidgetLinks&);
    vzWidgetLinks& operator=(const vzWidgetLinks&) { return *this; }
    ~vzWidgetLinks();

    static bool IsAlive(const vzWidgetLinks* links);
    /// The message parent, or else the main window.
    wxWindow* DialogParent() const;

    std::unique_ptr<vzMenu> popupMenu_;
    std::unique_ptr<wxMenuBar> menuBar_;

private:
    friend class vzClientDC;

    wxWindow* messageParent_ = nullptr;
    vzClientDC* liveContext_ = nullptr;
};

/// The engine of every chart: open a graph, define axes, then draw. Everything is recorded in widget units, 8000 across
/// and 6000 down, and replayed at each paint. A pair number n outside 0 to 9 means the default pair.
class vzPlotraneW : public vzWidgetLinks {
public:
    static constexpr int kMaxPolygonPoints = 255;

    /// Ends the program unless vzInitialise was called.
    vzPlotraneW();
    vzPlotraneW(const vzPlotraneW&) = default;
    vzPlotraneW& operator=(const vzPlotraneW&) = default;
    virtual ~vzPlotraneW();

    /// Replays the recording onto a context prepared by SetupDC.
    virtual void DoPaint(wxDC* dc);
    virtual void CreateMenus();
    virtual bool DoCommand(int /*id*/) { return false; }
    virtual void OnLeftDown(const PointT<int>& /*units*/) {}
    virtual void OnLeftDown(const wxPoint& /*pixel*/) {}

    /// Whether a living widget has this address.
    static bool ValidObject(const vzPlotraneW* widget);
    bool ValidObject() const { return ValidObject(this); }
    vzWidgetKind Kind() const { return kind_; }

    // Painting.

    /// Maps the widget onto a fraction of an area of pixels.
    void SetupDC(wxDC* dc, const RectT<int>& area, const RectT<double>& fraction);
    /// Maps it onto its place in the context's window, or else on its canvas; false when there is neither.
    bool SetupDC(wxDC* dc);
    /// Paints only what was recorded after the mark, over a picture that holds the rest: see vzPrimData::Continues.
    void PaintSince(wxDC* dc, const vzPrimData::Mark& mark);
    void RefreshWidget();
    /// The canvas's client area; all zero when the widget is on none.
    RectT<int> GetCVSRect() const;
    void SetMonochrome(bool monochrome) { dc_.monochrome = monochrome; }
    vzPrimData& Instructions() { return instructions_; }
    const vzPrimData& Instructions() const { return instructions_; }
    vzDC& DrawingState() { return dc_; }
    const vzDC& DrawingState() const { return dc_; }

    // The graph.

    /// With keepLayout, graphs keep the plot rectangle they find, until End.
    void InitGraph(bool keepLayout);
    /// Takes vzGraphOption bits. Paints the backgrounds and forgets all axes.
    void OpenGraph(int options);
    void CloseGraph();
    void End();
    bool IsGraphOpen() const { return graphOpen_; }
    int GraphOptions() const { return graphOptions_; }
    /// Empties the recording, closes the graph and forgets the borders.
    void Clear();
    /// Empties the recording; pens and fills are as new.
    void ClearInstructions();
    /// Units; OpenGraph works out those that are negative.
    void SetBorders(int left, int right, int bottom, int top);
    void SetDefaultCursor(int n);

    // Axes. The options are vzAxisOption bits; the step is as in vzAxisParams.

    void SetXAxis(double min, double max, double step, const char* title, int options, int n);
    void SetYAxis(double min, double max, double step, const char* title, int options, int n);
    void SetPAxis(double radius, double step, const char* title, int options, int n);
    void SetAxisLabel(int axis, const char* title);
    /// Line 1 is next to the plot; the justification is a vzHorizontalAlign. The graph must be open.
    void SetGraphTitle(int line, int justification, const char* text);
    /// A locked axis is left as it is by the auto plots.
    void XAxisLock(int lock) { locks_[kvzX] = lock ? Lock::kFixed : Lock::kFree; }
    void YAxisLock(int lock) { locks_[kvzY] = lock ? Lock::kFixed : Lock::kFree; }

    bool HasAxisPanels() const { return panelMode_; }
    vzAxisPanels& AxisPanels() { return panels_; }
    /// Marks the pointer's position in the panels, and refreshes the canvas when that changes anything.
    void MovePanelCrossHair(const PointT<int>& units);
    /// For the canvas, after it has painted its picture: the cross-hair is no part of the recording.
    void DrawPanelCrossHair(wxDC* dc) const;

    // Auto plots: they scale the axes that are not locked and draw on pair 0, each in the style of the next pair.

    void AutoXY(const float* x, const float* y, int n) { DoAuto(x, y, n, true, false, false); }
    void AutoXY(const double* x, const double* y, int n) { DoAuto(x, y, n, true, true, true); }
    void AutoXY(const float* x, const double* y, int n) { DoAuto(x, y, n, true, false, true); }
    void AutoXY(const double* x, const float* y, int n) { DoAuto(x, y, n, true, true, false); }
    void AutoY(const float* y, int n) { DoAuto(nullptr, y, n, false, false, false); }
    void AutoY(const double* y, int n) { DoAuto(nullptr, y, n, false, false, true); }
    /// Angles in radians; the mode is kvzLayoutSquare or kvzLayoutHalfSquare.
    void AutoP(const float* angle, const float* radius, int mode, int n);

    // Coordinates. Results in units are held within a range that is safe to add and subtract in.

    /// These take no logarithm.
    int CalcIX(double x, int n) const { return ToUnit(Pair(n).scale[kvzX].ToUnits(x)); }
    int CalcIY(double y, int n) const { return ToUnit(Pair(n).scale[kvzY].ToUnits(y)); }
    int CalcIZ(double z, int n) const { return ToUnit(Pair(n).scale[kvzZ].ToUnits(z)); }
    int CalcIX3D(double x, int n) const { return ToUnit(Pair(n).scale3D[kvzX].ToUnits(x)); }
    int CalcIY3D(double y, int n) const { return ToUnit(Pair(n).scale3D[kvzY].ToUnits(y)); }
    int CalcIZ3D(double z, int n) const { return ToUnit(Pair(n).scale3D[kvzZ].ToUnits(z)); }
    /// Rounds; what is no number goes to the lower limit.
    static int ToUnit(double units) {
        constexpr double kLimit = 1 << 28;
        return static_cast<int>((units > -kLimit ? (units < kLimit ? units : kLimit) : -kLimit) + 0.5);
    }
    /// A value in units, unrounded, with the logarithm where the axis has one.
    double ToUnits(int axis, double value, int n) const;
    /// Zeros for a pair without scales.
    void GetXY(double x, double y, int& ix, int& iy, int n);
    /// The position last drawn to.
    void GetXY(int& ix, int& iy, int n) const;
    /// Between user coordinates and pixels of the canvas; zero when the widget is on none.
    PointT<int> ToDevice(const PointT<double>& p, int n);
    PointT<double> ToUser(const PointT<int>& pixel, int n);
    /// Make n a pair number and tell whether it has the scales; a missing one is reported once for each graph.
    bool _xysok(int& n);
    bool _zsok(int& n);

    // Drawing in user coordinates. A point that is not finite leaves a gap in its curve.

    void Move(double x, double y, int n);
    void Draw(double x, double y, int n);
    void DrawArc(double cx, double cy, double rx, double ry, double a0, double a1, int n);
    void UserLine(double x0, double y0, double x1, double y1, int n);
    void UserLine(const PointT<double>& a, const PointT<double>& b, int n) { UserLine(a.x, a.y, b.x, b.y, n); }
    void UserRectangle(double x0, double y0, double x1, double y1, int n);
    void UserRectangle(const RectT<double>& r, int n) { UserRectangle(r.left, r.top, r.right, r.bottom, n); }
    void UserPolyline(int count, const PointT<double>* points, int n);
    void UserPolygon(int count, const PointT<double>* points, int n);
    void UserTextXY(double x, double y, const char* text, int n);

    // Drawing in units, on the projection plane while there is one. `xy` holds x0, y0, x1, y1...

    void MoveTo(int x, int y);
    void LineTo(int x, int y);
    void MoveRel(int dx, int dy) { MoveTo(planePoint_.x + dx, planePoint_.y + dy); }
    void LineRel(int dx, int dy) { LineTo(planePoint_.x + dx, planePoint_.y + dy); }
    void Rectangle(int x0, int y0, int x1, int y1);
    void FillRectangle(int x0, int y0, int x1, int y1);
    void Polygon(int count, const int* xy);
    void Polyline(int count, const int* xy);
    /// Markers 1 to 6: octagon, square, diamond, triangle, plus, cross.
    void SetMarker(int marker, int x, int y);
    /// A whole colour map as one instruction.
    void FillCells(vzCellImage cells);

    // The same without projection.

    void MoveToW(int x, int y);
    void LineToW(int x, int y);
    void MoveRelW(int dx, int dy) { MoveToW(point_.x + dx, point_.y + dy); }
    void LineRelW(int dx, int dy) { LineToW(point_.x + dx, point_.y + dy); }
    void RectangleW(int x0, int y0, int x1, int y1);
    void FillRectangleW(int x0, int y0, int x1, int y1);
    void PolygonW(int count, const int* xy);
    void PolylineW(int count, const int* xy);
    /// A square of so many pixels at the current point.
    void PutPixelW(int size);

    // Pens and fills. Redefining the selected one takes effect at once.

    /// Negative for none.
    void SelectPen(int pen) { dc_.currentPen = pen < kvzPenCount ? pen : kvzDefaultPen; }
    void SetPenStyle(unsigned pen, int colourIndex, int style, int width);
    /// Also selects the pen.
    void SetPenStyleA(unsigned pen, vzColour colour, int style, int width);
    /// Both also select the fill. Style -1 is solid, or transparent for a transparent colour.
    void SetFillStyle(int colourIndex, int style, int brush);
    void SetFillStyleA(vzColour colour, int style, int brush);
    void SelectFill(int brush);
    void SetLogicalFunction(int function) { dc_.logicalFunction = function; }

    // Text.

    /// A negative font, a size of 0 and negative flags keep what is set.
    void SetTextStyle(int font, float angleDegrees, float size, int flags);
    void SetTextStyle() { dc_.SetTextStyle(); }
    void TextAlign(int h, int v) { dc_.SetTextAlignment(h, v); }
    void OutTextXY(int x, int y, const char* text);
    /// At the current point.
    void OutText(const char* text) { OutTextXY(planePoint_.x, planePoint_.y, text); }
    /// In character cells, counted from 1.
    void TextTextXY(int column, int row, const char* text);
    /// The text flags, to be added, that keep text readable on the projection plane.
    void PlaneTextDirection(int& across, int& down) const;

    // The 3D box (charts/maps).

    void ViewPoint3D(float thetaX, float thetaY, float thetaZ);
    void BoxSize3D(float x, float y, float z);
    void AxisIntersect3D(float x, float y, float z);
    void SetAxisPlane(int axis, int plane);
    void SetAxisScale3D(float min, float max, int axis, int options);
    void XAxis3D(float min, float max, float step, const char* title, int options, int n);
    void YAxis3D(float min, float max, float step, const char* title, int options, int n);
    void ZAxis3D(float min, float max, float step, const char* title, int options, int n);
    void MoveDraw3D(float x, float y, float z, int n, int mode, bool clipToBox);
    void MoveTo3D(int x, int y, int z);
    void LineTo3D(int x, int y, int z);
    void SetProjectPlane(int a, int b, int c, int code);
    void DeselectProjectPlane();
    bool IsProjectPlane() const { return plane_.on; }
    const projectPlaneParms& GetProjectPlaneRef() const { return plane_; }

    // Colour maps and contours (charts/maps).

    void SetMapscheme(int scheme, int negativeScheme);
    int GetMapscheme() const { return mapScheme_; }
    void ColourMap(float** z, float* x, float* y, int i0, int i1, int j0, int j1, int levels, bool nodeCells);
    void Contour(float** z, float* x, float* y, int i0, int i1, int j0, int j1, double interval);

    // Settings and layout.

    int UnitWidth() const { return unitSize_.width; }
    int UnitHeight() const { return unitSize_.height; }
    void SetUnitSize(int width, int height) { unitSize_ = {width, height}; }
    const RectT<int>& PlotRect() const { return plotRect_; }
    /// For axes defined afterwards. Curves are then held within the new rectangle.
    void SetPlotRect(const RectT<int>& rect);
    const vzBox3D& Box3D() const { return box_; }
    const vzBox3D& ClipBox() const { return clip_; }
    vzColour TableColour(int i) const { return colourTable_.at(i); }
    void SetTableColour(int i, vzColour colour) { colourTable_.at(i) = colour; }
    int DefaultPair() const { return defaultPair_; }
    int PairNumber(int n) const { return n >= 0 && n < kvzPairCount ? n : defaultPair_; }
    vzAxisPair& Pair(int n) { return pairs_[PairNumber(n)]; }
    const vzAxisPair& Pair(int n) const { return pairs_[PairNumber(n)]; }
    int PairPen(int n) const { return Pair(n).pen; }
    void SetPairPen(int n, int pen) { Pair(n).pen = pen, lastPair_ = kNoPair; }
    /// Makes Move and Draw on pair n go on with the selected pen instead of the pair's.
    void KeepPenFor(int n) { lastPair_ = PairNumber(n); }
    vzAxisParams& AxisParams(int axis) { return axes_.at(axis); }
    const vzAxisParams& AxisParams(int axis) const { return axes_.at(axis); }
    /// -1 stands for the pen of the axis's pair.
    int AxisPen(int axis) const { return axisPens_.at(axis); }
    void SetAxisPen(int axis, int pen) { axisPens_.at(axis) = pen; }
    int DefaultIntervals(int axis) const { return defaultIntervals_.at(axis); }
    /// Bits that are added to the options of every graph, or of every such axis.
    int DefaultGraphOptions() const { return defaultGraphOptions_; }
    void SetDefaultGraphOptions(int options) { defaultGraphOptions_ = options; }
    void SetDefaultAxisOptions(int axis, int options) { defaultAxisOptions_.at(axis) = options; }
    int SignificantDigits() const { return digits_; }
    float Aspect() const { return aspect_; }
    /// The font and size with which each graph begins.
    int Font() const { return font_; }
    float TextSize() const { return textSize_; }
    void SetGraphFont(int font, float size) { font_ = font, textSize_ = size; }
    /// In units, as measured by OpenGraph.
    int CharWidth() const { return charWidth_; }
    int TextHeight() const { return textHeight_; }
    int TextGap() const { return (3 * textHeight_ + 4) / 10; }
    vzViewpoint& Viewpoint() { return viewpoint_; }
    const vzViewpoint& Viewpoint() const { return viewpoint_; }

protected:
    static constexpr int kNoPair = -1;

    void DoAuto(const void* x, const void* y, int n, int hasX, int xIsDouble, int yIsDouble);
    /// Selects the pair's pen unless it was the last one drawn with.
    void UsePair(int n);
    /// The axis's own pen, or else that of its pair.
    int PenOfAxis(int axis) const;
    void ReportError(const char* message) const;

    vzWidgetKind kind_ = kvzEngineWidget;
    int lastPair_ = kNoPair;
    std::array<int, 3> defaultAxisOptions_{};
    RectT<int> plotRect_;
    vzBox3D box_, clip_;
    vzViewpoint viewpoint_;
    projectPlaneParms plane_;
    bool boxDrawn_ = false;  ///< OpenGraph lowers it.
    int mapScheme_ = -1, negativeMapScheme_ = -1, loadedLevels_ = -1;
    int contourLabelSpacing_ = 0;

private:
    friend class vzAxisPainter;
    enum class Lock { kFree, kFixed, kPartlyAutomatic };

    struct Borders {
        int left = -1, right = -1, bottom = -1, top = -1;
    };
    /// Where the x or the y axis was last drawn.
    struct AxisPlace {
        int line = 0;
        int numberOffset = 0;  ///< From the line to the near edge of the numbers.
        int widestNumber = 0;
    };

    void SelectGraphFont();
    void PaintBackground();
    void LayOut();
    RectT<int> BorderedPlot() const;
    RectT<int> SquarePlot() const;
    RectT<int> HalfSquarePlot() const;
    void LayOutBox();
    void PaintPlotArea();
    void SetClipBox();
    void ForgetAxes();

    void DefineAxis(int axis, vzAxisParams params);
    void DefineAxis3D(int axis, vzAxisParams params);
    void DrawPolarGrid(double radius, double step, double sweep, int n);
    void AutoScale(int axis, double lo, double hi, bool hasData);
    void BeginAutoPlot(int layout);

    bool HasScale(int axis, int n);
    void PlotPoint(double x, double y, int n, bool joined);
    PointT<int> Projected(int x, int y) const;
    std::shared_ptr<const projectPlaneParms> RecordedPlane() const;
    std::vector<int> ToUnitPairs(int count, const PointT<double>* points, int n);
    std::vector<int> ProjectedPairs(int count, const int* xy) const;
    bool AcceptsPointCount(int count) const;

    vzDC dc_;
    vzPrimData instructions_;
    PointT<int> point_, planePoint_;  ///< The current point after and before projection.

    SizeT<int> unitSize_{8000, 6000};
    Borders borders_;
    std::array<vzColour, kvzColourTableSize> colourTable_;
    float aspect_, textSize_, markerSize_;
    int font_, digits_;
    int charWidth_ = 0, textHeight_ = 0;
    int defaultGraphOptions_ = 0, graphOptions_ = 0;
    bool graphOpen_ = false, keepLayout_ = false, drawingBegun_ = false, panelMode_ = false;

    std::array<vzAxisPair, kvzPairCount> pairs_;
    int defaultPair_ = 0;
    std::array<vzAxisParams, 4> axes_;
    std::array<int, 4> axisPens_;
    std::array<int, 3> defaultIntervals_;
    std::array<AxisPlace, 2> axisPlaces_;
    vzAxisPanels panels_;

    std::array<Lock, 2> locks_{};
    std::array<int, 2> autoScaledCount_{};
    int autoPlotPair_ = 1;
};

/// Holds a position within the plot rectangle.
void vzBox(const vzPlotraneW& widget, long* x, long* y);
inline void vzNTrap(const vzPlotraneW& widget, int& n) {
    n = widget.PairNumber(n);
}
