// Defining and drawing the axes of the chart engine.

#include <wx/dc.h>

#include <numbers>

#include "common/errors/kterror.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/engine/vzplotrane.h"

namespace {

// Turns the limits of an axis into a scale and draws its line, ticks, grid, numbers and title. The
// setters lead to DefineAxis, which stores the record, has vzAxisScale set the factors of the
// axis's pair, and then draws with a short-lived vzAxisPainter. The painter leaves the position of
// the line and its numbers in the widget, where later titles and annotations find it. An axis
// through zero stays pending until the other axis is scaled, since its position depends on that
// scale. An axis with one of the options below is stored but neither scaled nor drawn. Polar axes
// are built from an x and a hidden y axis.
constexpr int kDefineOnly = kvzAxisAutoMin | kvzAxisAutoMax;

/// Makes the selected pen dotted and paler for a scope, so that a grid stays behind the data.
class GridPenScope {
public:
    // Changes the pen under its present number, so drawing calls need not select another one. The
    // destructor restores it by that number, even if a different pen has been selected meanwhile.
    explicit GridPenScope(vzPlotraneW& widget)
        : dc_(widget.DrawingState()), number_(dc_.currentPen), before_(dc_.CurrentPen()) {
        constexpr double kFading = 0.4;
        vzPen pen = before_;
        pen.style = kvzDot;
        pen.ink.rgb = weightColour(pen.ink.rgb, widget.TableColour(kvzPlotBackground), kFading);
        dc_.SetPen(number_, pen);
    }
    ~GridPenScope() { dc_.SetPen(number_, before_); }

private:
    // Declared first because the two members below are initialised from it.
    vzDC& dc_;
    int number_;
    vzPen before_;
};

/// Makes the text style as it was at the end of a scope.
class TextStyleScope {
public:
    // Copies the whole style, so code in the scope may change size, angle and flags, and may
    // return early.
    explicit TextStyleScope(vzDC& dc) : dc_(dc), before_(dc.text) {}
    ~TextStyleScope() {
        dc_.text = before_;
        dc_.SetTextStyle();
    }

private:
    vzDC& dc_;
    vzTextStyle before_;
};

// Never enlarges: a width of 200 in a room of 150 gives 0.75 of the size, and a room of 0 or less
// changes nothing.
void ShrinkToFit(vzTextStyle& style, double width, double room) {
    if (width > room && room > 0) style.size *= static_cast<float>(room / width);
}

// The lower limit is mended first so that the upper one can copy it. NaN to 5 becomes 5 to 5,
// which WidenIfDegenerate then parts. The clamp keeps the difference of the limits from
// overflowing.
void MakeFinite(vzAxisParams& axis) {
    constexpr double kLargest = 1e307;
    if (!std::isfinite(axis.min)) axis.min = std::isfinite(axis.max) ? axis.max : 0;
    if (!std::isfinite(axis.max)) axis.max = axis.min;
    axis.min = std::clamp(axis.min, -kLargest, kLargest);
    axis.max = std::clamp(axis.max, -kLargest, kLargest);
}

// Parts limits that are too close to divide by: 5 to 5 becomes 4 to 6, and 0 to 0 becomes -0.1 to
// 0.1. Equal logarithmic limits move by a fifth of their value, so the lower one stays above zero.
void WidenIfDegenerate(vzAxisParams& axis, bool logarithmic) {
    constexpr double kSmallest = 1e-290;
    if (logarithmic) axis.min = std::max(axis.min, 100 * kSmallest), axis.max = std::max(axis.max, 100 * kSmallest);
    const double size = std::abs(axis.max) + std::abs(axis.min);
    if (std::abs(axis.max - axis.min) > std::max(1e-10 * size, kSmallest)) return;
    const double margin = size < 100 * kSmallest && !logarithmic ? 0.1 : size / 10;
    axis.min -= margin;
    axis.max += margin;
}

}  // namespace

/// Draws the x or the y axis of a widget from its record.
class vzAxisPainter {
public:
    // The record and the place are references into the widget, so what the painter stores there
    // outlives it.
    vzAxisPainter(vzPlotraneW& widget, int axis)
        : w_(widget), axis_(axis), params_(widget.axes_.at(axis)), place_(widget.axisPlaces_.at(axis)) {}

    void Draw() {
        // Cleared before the test for hidden, or a hidden axis would stay pending and be taken up
        // again when the other axis is defined.
        params_.pending = false;
        if (Has(kvzAxisHidden)) return;
        w_.SelectPen(w_.PenOfAxis(axis_));
        w_.SelectGraphFont();
        w_.TextAlign(kvzAlignLeft, kvzAlignTop);
        // Has to come first: both branches set the place from which ticks, numbers and title are
        // measured.
        if (w_.panelMode_)
            DrawPanel();
        else
            DrawLine();

        // A reversed axis has its minimum above its maximum, but the ticks are made from low to
        // high.
        const auto [lo, hi] = std::minmax(params_.min, params_.max);
        double step = params_.step;
        int minorCount = 1;
        vzCalcStep(w_, lo, hi, step, axis_, Has(kvzAxisLog), minorCount);
        Annotate(lo, hi, step, params_.pair);
        WriteTitle(params_.title);
    }

    // Draws ticks and grid lines one by one but collects the numbers, because their common size
    // and spacing can be chosen only when they are all known.
    void Annotate(double lo, double hi, double step, int pair) {
        const vzAxisTicks axis = vzMakeTicks(lo, hi, step, Has(kvzAxisLog), w_.digits_, !IsPolar());
        std::vector<Number> numbers;
        for (const vzTick& tick : axis.ticks) {
            const int position = vzPlotraneW::ToUnit(w_.ToUnits(axis_, tick.value, pair));
            if (tick.major && Has(kvzAxisGrid)) DrawGridLine(position);
            if (!Has(kvzAxisNoTicks)) DrawTick(position, tick.major);
            if (!tick.number.empty()) numbers.push_back({position, tick.number, tick.value == 0});
        }
        WriteNumbers(numbers);
        offset_ = axis.offset;
        // WriteTitle writes nothing in panel mode, so the offset is put inside the plot here.
        if (w_.panelMode_ && !offset_.empty()) w_.OutTextXY(w_.plotRect_.left, TitleRowInPlot(), offset_.c_str());
    }

    // On a polar axis the number is a distance from the centre, so the left half shows no minus
    // signs.
    void WriteNumber(int position, double value, double first, double last, double step) {
        if (IsPolar()) value = std::abs(value);
        WriteNumbers({{position, vzFormatAxisNumber(value, first, last, step, Has(kvzAxisLog), w_.digits_), false}});
    }

    /// The offset of the numbers goes with the title, where it cannot be overlooked.
    void WriteTitle(std::string title) {
        if (Has(kvzAxisNoNumbers) || w_.panelMode_) return;
        if (!offset_.empty()) title += (title.empty() ? "" : "   ") + offset_;

        const TextStyleScope scope(w_.dc_);
        vzTextStyle& style = w_.dc_.text;
        const RectT<int>& plot = w_.plotRect_;
        // An upright title runs along the height of the plot. Dividing by the aspect turns that
        // height into the horizontal units in which text widths are measured.
        const double room = IsX() ? plot.Width() + 8 * w_.charWidth_
                                  : (plot.Height() + 4 * w_.textHeight_) / w_.aspect_ / kvzTextHeadroom;
        ShrinkToFit(style, vzTextWidth(title, style), room);

        const PointT<int> middle = plot.getCentre();
        if (IsX()) {
            // Both terms carry the sign of Outwards, so the same sum leads below a bottom axis and
            // above a top one.
            const int beyondNumbers = place_.numberOffset + Outwards() * (w_.textHeight_ + w_.TextGap());
            w_.TextAlign(kvzAlignCentre, Outwards() > 0 ? kvzAlignTop : kvzAlignBaseline);
            // A polar title is centred on the right half: with the plot from 100 to 500 it stands
            // at 400, clear of the vertical line through the centre.
            w_.OutTextXY(IsPolar() ? (middle.x + plot.right) / 2 : middle.x, place_.line + beyondNumbers,
                         title.c_str());
        } else if (place_.widestNumber + w_.TextGap() + w_.textHeight_ > RoomBesideBox()) {
            // Reached only on a face of the 3D box, as elsewhere the room is infinite.
            WriteTitleAboveBox(title);
        } else {
            // Relies on the width that WriteNumbers stored, so the numbers have to be written
            // before the title.
            const int beyondNumbers = place_.numberOffset + Outwards() * (place_.widestNumber + w_.TextGap());
            TurnUpright();
            w_.TextAlign(kvzAlignCentre, Outwards() > 0 ? kvzAlignLineTop : kvzAlignBottom);
            w_.OutTextXY(place_.line + beyondNumbers, middle.y, title.c_str());
        }
    }

private:
    struct Number {
        int position;
        std::string text;
        bool isZero;
    };

    bool Has(int option) const { return params_.options & option; }
    bool IsX() const { return axis_ == kvzX; }
    // An axis through zero counts as being on the near side even with the top or right option, so
    // Outwards sends its numbers down or to the left.
    bool IsOnFarSide() const { return !Has(kvzAxisThroughZero) && Has(IsX() ? kvzAxisTop : kvzAxisRight); }
    /// The sign of the direction from the axis towards its numbers.
    int Outwards() const { return IsX() != IsOnFarSide() ? 1 : -1; }
    bool TicksPointOutwards() const {
        return w_.graphOptions_ & (IsX() ? kvzGraphXTicksOutside : kvzGraphYTicksOutside);
    }
    bool IsPolar() const {
        const int layout = w_.graphOptions_ & kvzLayoutMask;
        return layout == kvzLayoutSquare || layout == kvzLayoutHalfSquare;
    }
    // Ticks of the x axis run vertically, and the aspect makes them look as long as those of the y
    // axis.
    int TickLength() const { return vzPlotraneW::ToUnit(w_.charWidth_ * (IsX() ? w_.aspect_ : 1) * 2 / 3); }
    int TitleRowInPlot() const { return IsX() ? w_.plotRect_.bottom - w_.textHeight_ : w_.plotRect_.top; }
    // Lets the same drawing code serve both axes: along 120 and across 40 is the point (120, 40)
    // for x and (40, 120) for y.
    PointT<int> At(int along, int across) const { return IsX() ? PointT(along, across) : PointT(across, along); }

    void Line(PointT<int> from, PointT<int> to) {
        w_.MoveTo(from.x, from.y);
        w_.LineTo(to.x, to.y);
    }

    // Changes the style for good, so call it inside a TextStyleScope. On a projected plane the
    // direction comes from the plane.
    void TurnUpright() {
        w_.dc_.text.angle = 90;
        if (!w_.IsProjectPlane()) return;
        int across, down;
        w_.PlaneTextDirection(across, down);
        w_.dc_.text.flags = across | down;
    }

    /// From the numbers of an upright edge of the 3D box to the side of the widget, in units of its face. Other axes
    /// have borders that were made for them, and no limit here.
    double RoomBesideBox() const {
        constexpr double kUpright = 0.01, kEdgeOn = 0.01, kMargin = 20;
        const projectPlaneParms& face = w_.plane_;
        // Its sign tells on which side of the widget the numbers lie, and its size how far one
        // unit of the face reaches there. Near 0 the face is seen edge-on and the division below
        // would blow up.
        const double outwards = Outwards() * face.across.x;
        if (!face.on || std::abs(face.down.x) > kUpright || std::abs(outwards) < kEdgeOn) return HUGE_VAL;
        const double start = face.Project(place_.line + place_.numberOffset, w_.plotRect_.top).x;
        // With a start of 300, a widget 1000 wide and 0.5 outwards, the room is (980 - 300) / 0.5
        // = 1360 units of the face.
        return ((outwards < 0 ? kMargin : w_.UnitWidth() - kMargin) - start) / outwards;
    }

    /// Level, and from the side of the widget inwards.
    void WriteTitleAboveBox(const std::string& title) {
        // With an empty plane the title is written flat on the widget. The old plane still
        // projects the ends of the axis and must be put back before returning.
        const projectPlaneParms face = std::exchange(w_.plane_, {});
        // Units grow downwards, so the smaller y is the higher end of the edge.
        const double top =
            std::min(face.Project(place_.line, w_.plotRect_.top).y, face.Project(place_.line, w_.plotRect_.bottom).y);
        const bool onLeft = Outwards() * face.across.x < 0;
        w_.dc_.text.flags = 0;
        w_.TextAlign(onLeft ? kvzAlignLeft : kvzAlignRight, kvzAlignBottom);
        w_.OutTextXY(onLeft ? w_.TextGap() : w_.UnitWidth() - w_.TextGap(),
                     vzPlotraneW::ToUnit(top - 2 * w_.textHeight_), title.c_str());
        w_.plane_ = face;
    }

    void DrawLine() {
        const auto [left, top, right, bottom] = w_.plotRect_;
        int line = IsX() ? (IsOnFarSide() ? top : bottom) : (IsOnFarSide() ? right : left);
        if (Has(kvzAxisThroughZero)) {
            // Needs the scales of both axes, which is why DefineAxis holds back an axis through
            // zero.
            long x = w_.CalcIX(0, params_.pair), y = w_.CalcIY(0, params_.pair);
            vzBox(w_, &x, &y);
            line = static_cast<int>(IsX() ? y : x);
        }
        // The numbers of the x axis keep clear of the y number in the corner.
        const int clearance = IsX() ? 2 * w_.TextGap() : w_.TextGap();
        // Replaces the whole place, so the number width of an earlier drawing is not carried over.
        // Ticks that point outwards push the numbers beyond their ends.
        place_ = {line, Outwards() * (TicksPointOutwards() ? w_.TextGap() + TickLength() : clearance)};
        Line(At(IsX() ? left : bottom, line), At(IsX() ? right : top, line));
    }

    void DrawPanel() {
        constexpr int kBevelPen = 9, kBevelWidth = 9, kFrameDistance = 3;
        vzAxisPanels& panels = w_.panels_;
        const int margin = IsX() ? panels.m2 : panels.m3;
        const int depth = panels.thickness + panels.spacing + panels.m1 + w_.textHeight_;
        // The outer edge of the panel. With a height of 3000, a margin of 100 and a depth of 200,
        // a bottom panel has its edge at 2900 and its line at 2700.
        const int edge = Outwards() > 0 ? (IsX() ? w_.UnitHeight() : w_.UnitWidth()) - margin : margin;
        place_ = {edge - Outwards() * depth, Outwards() * (panels.thickness + w_.textHeight_ / 2)};

        // The panel drawn second ends at the first.
        RectT<int>& panel = IsX() ? panels.xPanel : panels.yPanel;
        const auto [low, high] = std::minmax(edge, place_.line);
        const RectT<int>& other = IsX() ? panels.yPanel : panels.xPanel;
        panel = IsX() ? RectT(0, low, w_.UnitWidth(), high) : RectT(low, 0, high, w_.UnitHeight());
        // An empty rectangle means that the other panel has not been drawn yet, and this one takes
        // the full length.
        if (other != RectT<int>()) {
            if (IsX() && other.left < w_.UnitWidth() / 2)
                panel.left = other.right;
            else if (IsX())
                panel.right = other.left;
            else if (other.top < w_.UnitHeight() / 2)
                panel.top = other.bottom;
            else
                panel.bottom = other.top;
        }

        // A negative inset lies outside the panel, as for the outer frame below.
        const auto outline = [&](int inset) {
            w_.Rectangle(panel.left + inset, panel.top + inset, panel.right - inset, panel.bottom - inset);
        };
        w_.SetFillStyleA(panels.colour, -1, kvzScratchFill);
        w_.SelectPen(kvzDefaultPen);
        w_.FillRectangle(panel.left, panel.top, panel.right, panel.bottom);
        w_.SelectPen(kBevelPen);
        for (int inset = 1; inset <= kBevelWidth; ++inset) outline(inset);
        w_.SelectPen(kvzDefaultPen);
        outline(-kFrameDistance);
        // Stays selected for the ticks and numbers that follow.
        w_.SelectPen(panels.pen);
    }

    void DrawGridLine(int position) {
        const auto [left, top, right, bottom] = w_.plotRect_;
        // Lines on the border are left out, where the pale dots would run over the edge of the
        // plot.
        if (position == (IsX() ? left : top) || position == (IsX() ? right : bottom)) return;
        const GridPenScope scope(w_);
        Line(At(position, IsX() ? bottom : left), At(position, IsX() ? top : right));
    }

    void DrawTick(int position, bool major) {
        // A negative length turns the tick into the plot. In panel mode ticks cross the thickness
        // of the panel instead.
        const int length = w_.panelMode_ ? w_.panels_.thickness : TicksPointOutwards() ? TickLength() : -TickLength();
        Line(At(position, place_.line + Outwards() * (major ? length : length / 2)), At(position, place_.line));
    }

    /// All in one size, and only so many that they do not touch.
    void WriteNumbers(const std::vector<Number>& numbers) {
        if (Has(kvzAxisNoNumbers) || numbers.empty()) return;
        const TextStyleScope scope(w_.dc_);
        vzTextStyle& style = w_.dc_.text;
        // Numbers of a y axis are level outside panel mode. Their width then has to fit beside the
        // axis, and only their height decides how close they may stand.
        const bool alongAxis = IsX() || w_.panelMode_;
        int widest = 0;
        for (const Number& number : numbers) widest = std::max(widest, vzTextWidth(number.text, style));
        if (!alongAxis) {
            const int room = vzPlotraneW::ToUnit(std::min<double>(w_.digits_ * w_.charWidth_, RoomBesideBox()));
            ShrinkToFit(style, widest, room);
            // Kept for WriteTitle, which places the title of a y axis beyond it.
            place_.widestNumber = std::min(room, widest);
        }

        if (w_.panelMode_) {
            if (!IsX()) TurnUpright();
            w_.TextAlign(kvzAlignCentre, kvzAlignMiddle);
        } else if (IsX()) {
            w_.TextAlign(kvzAlignCentre, Outwards() > 0 ? kvzAlignTop : kvzAlignBaseline);
        } else {
            w_.TextAlign(Outwards() > 0 ? kvzAlignLeft : kvzAlignRight, kvzAlignMiddle);
        }

        // Measured after the shrinking above, so smaller numbers may stand closer together.
        const double needed = alongAxis ? widest + w_.charWidth_ : vzTextHeight(style) * kvzTextHeadroom;
        const std::size_t stride = StrideFor(numbers, needed);
        const auto zero = std::ranges::find_if(numbers, &Number::isZero);
        // Starts so that zero is among the numbers written: with zero at index 5 and a stride of 3
        // it begins at 2 and writes 2, 5 and 8.
        for (std::size_t i = zero == numbers.end() ? 0 : (zero - numbers.begin()) % stride; i < numbers.size();
             i += stride) {
            const auto [x, y] = At(numbers[i].position, place_.line + place_.numberOffset);
            w_.OutTextXY(x, y, numbers[i].text.c_str());
        }
    }

    // Finds the smallest stride that leaves enough distance. Positions 0, 30, 60 and 90 with 50
    // needed fail at 1 and fit at 2. Pairs are tested from any start, since the caller may begin
    // later than 0. The search ends because a stride as long as the list has no pairs to test.
    static std::size_t StrideFor(const std::vector<Number>& numbers, double needed) {
        const auto fits = [&](std::size_t stride) {
            for (std::size_t i = stride; i < numbers.size(); ++i)
                if (std::abs(numbers[i].position - numbers[i - stride].position) < needed) return false;
            return true;
        };
        std::size_t stride = 1;
        while (!fits(stride)) ++stride;
        return stride;
    }

    vzPlotraneW& w_;
    int axis_;
    vzAxisParams& params_;
    vzPlotraneW::AxisPlace& place_;
    // Filled by Annotate and read by WriteTitle, so a title written by a new painter has none.
    std::string offset_;
};

void vzAxisScale(vzPlotraneW& widget, int axis, bool box3d) {
    // Corrected in place, so the painter draws with the mended limits.
    vzAxisParams& params = widget.AxisParams(axis);
    const bool logarithmic = params.options & kvzAxisLog;
    MakeFinite(params);
    if (logarithmic && (params.min <= 0 || params.max <= 0)) {
        // A logarithm needs positive limits: 0 to 100 becomes 1e-10 to 100. The two substitutes
        // differ, so the range is not empty when both are used.
        if (params.min <= 0) params.min = 1e-10;
        if (params.max <= 0) params.max = 2e-10;
        vzError("log axis scale limit <= 0", widget.GetMessageParent());
        vzClearErrorFlag();
    }
    WidenIfDegenerate(params, logarithmic);

    const RectT<int>& plot = widget.PlotRect();
    vzBox3D box = widget.Box3D();
    // A flat plot uses the same formula, with the plot rectangle in place of the box for x and y.
    if (!box3d) box = {plot.left, plot.right, plot.bottom, plot.top, box.nearZ, box.farZ};
    const int from = std::array{box.left, box.bottom, box.nearZ}.at(axis);
    const int to = std::array{box.right, box.top, box.farZ}.at(axis);
    const double min = logarithmic ? std::log10(params.min) : params.min;
    const double max = logarithmic ? std::log10(params.max) : params.max;

    vzAxisPair& pair = widget.Pair(params.pair);
    // Units from value: y from 0 to 10 between bottom 900 and top 100 gives a factor of -80 and an
    // origin of 900, so 5 lands at 500. The divisor is not 0 because the limits were widened
    // above.
    const double factor = (to - from) / (max - min);
    (box3d ? pair.scale3D : pair.scale)[axis] = {from - min * factor, factor};
    // DefineAxis reads this to decide whether an axis through zero can be drawn.
    pair.defined[axis] = true;
    pair.logarithmic[axis] = logarithmic;
    pair.last[axis] = from;
}

// Takes the place that the last drawing of the axis left in the widget, and the pen and font in
// force at the call.
void vzAxisAnnotate(vzPlotraneW& widget, double lo, double hi, double step, int axis, int n) {
    vzAxisPainter(widget, axis).Annotate(lo, hi, step, n);
}

void vzAxNum(vzPlotraneW& widget, int position, double value, double first, double last, double step, int axis) {
    vzAxisPainter(widget, axis).WriteNumber(position, value, first, last, step);
}

int vzPlotraneW::PenOfAxis(int axis) const {
    // A negative number means that the axis has no pen of its own and uses its pair's, where pair
    // 0 borrows from pair 1.
    return axisPens_[axis] >= 0 ? axisPens_[axis] : PairPen(std::max(axes_[axis].pair, 1));
}

void vzPlotraneW::SetXAxis(double min, double max, double step, const char* title, int options, int n) {
    // A null title becomes an empty one, because a string must not be made from a null pointer.
    // Whether the axis is pending is settled in DefineAxis.
    DefineAxis(kvzX, {min, max, step, title ? title : "", options, true, false, PairNumber(n)});
}

void vzPlotraneW::SetYAxis(double min, double max, double step, const char* title, int options, int n) {
    DefineAxis(kvzY, {min, max, step, title ? title : "", options, true, false, PairNumber(n)});
}

void vzPlotraneW::DefineAxis(int axis, vzAxisParams params) {
    if (!graphOpen_) OpenGraph(IsProjectPlane() ? kvzLayoutBox3D : kvzLayoutBordered);
    params.options |= defaultAxisOptions_[axis];
    params.pending = !(params.options & kDefineOnly);
    // AutoScale replaces just the limits marked as automatic in a partly automatic axis, while the
    // automatic plots leave a fixed one alone.
    locks_[axis] = params.pending ? Lock::kFixed : Lock::kPartlyAutomatic;
    axes_[axis] = std::move(params);
    if (!axes_[axis].pending) return;

    // Comes before drawing, which turns values into units with the factors set here.
    vzAxisScale(*this, axis, false);
    lastPair_ = kNoPair;
    const int other = axis == kvzX ? kvzY : kvzX;
    // The other axis was waiting for the scale just set. After SetXAxis through zero, for example,
    // the x line appears during SetYAxis.
    if (axes_[other].pending) vzAxisPainter(*this, other).Draw();
    const bool waits = (axes_[axis].options & kvzAxisThroughZero) && !Pair(axes_[axis].pair).defined[other];
    if (!waits) vzAxisPainter(*this, axis).Draw();
}

void vzPlotraneW::SetAxisLabel(int axis, const char* title) {
    // Writes where the last drawing of the axis put its line and numbers, so the axis should have
    // been drawn before.
    if (title && (axis == kvzX || axis == kvzY)) vzAxisPainter(*this, axis).WriteTitle(title);
    lastPair_ = kNoPair;
}

void vzPlotraneW::SetGraphTitle(int line, int justification, const char* text) {
    if (!graphOpen_) exitfn("Must call OpenGraph first", 1);
    if (!text) return;
    if (axisPens_[kvzX] >= 0) SelectPen(axisPens_[kvzX]);
    lastPair_ = kNoPair;

    const TextStyleScope scope(dc_);
    const bool centred = justification == kvzAlignCentre;
    // A centred title may reach beyond the plot, so it is measured against the widget instead.
    ShrinkToFit(dc_.text, vzTextWidth(text, dc_.text), centred ? 0.82 * UnitWidth() : plotRect_.Width());
    TextAlign(justification, kvzAlignBottom);
    const int x = centred ? plotRect_.getCentre().x : justification == kvzAlignRight ? plotRect_.right : plotRect_.left;
    OutTextXY(x, plotRect_.top - (line - 1) * textHeight_ - TextGap(), text);
}

void vzPlotraneW::SetPAxis(double radius, double step, const char* title, int options, int n) {
    constexpr int kPolarOptions = 0x3D60;
    const bool half = (graphOptions_ & kvzLayoutMask) == kvzLayoutHalfSquare;
    if (!graphOpen_) OpenGraph(half ? kvzLayoutHalfSquare : kvzLayoutSquare);
    n = PairNumber(n);
    options = (options | defaultAxisOptions_[kvzZ]) & kPolarOptions;
    if (options & kDefineOnly) {
        // Kept for AutoP, which takes the record out and finds the radius from its data.
        axes_[kvzParameterAxis] = {0, radius, step, title ? title : "", options, true, false, n};
        return;
    }

    // Written as a negation so that NaN, which fails each comparison, is replaced by 1 as well.
    if (!(radius > 0 && std::isfinite(radius))) radius = 1;
    int minorCount = 1;
    vzCalcStep(*this, 0, radius, step, kvzParameterAxis, false, minorCount);
    // The straight grid is taken off because DrawPolarGrid draws circles and spokes instead.
    SetXAxis(-radius, radius, step, title, (options & ~kvzAxisGrid) | (half ? 0 : kvzAxisThroughZero), n);
    // Needed for its scale alone, though defining it also draws the x axis if that was waiting for
    // its zero.
    SetYAxis(half ? 0 : -radius, radius, step, "", kvzAxisHidden, n);

    // The grid is drawn with the axis's pen, joined and without markers, whatever the pair's style.
    const vzAxisPair style = pairs_[n];
    pairs_[n].pen = PenOfAxis(kvzX);
    pairs_[n].marker = pairs_[n].lineStyle = 0;
    const double sweep = (half ? 1 : 2) * std::numbers::pi;
    // Stands in for the hidden y axis.
    UserLine(0, half ? 0 : -radius, 0, radius, n);
    if (options & kvzAxisGrid) DrawPolarGrid(radius, step, sweep, n);
    if (!(graphOptions_ & kvzGraphNoFrame)) DrawArc(0, 0, radius, radius, 0, sweep, n);
    Move(0, 0, n);
    // Just the borrowed fields go back, so that other changes made to the pair since the copy are
    // kept.
    pairs_[n].marker = style.marker;
    pairs_[n].lineStyle = style.lineStyle;
    SetPairPen(n, style.pen);
}

// The step must be above 0, or the circles would not end.
void vzPlotraneW::DrawPolarGrid(double radius, double step, double sweep, int n) {
    constexpr double kSpokeAngle = std::numbers::pi / 8;
    const GridPenScope scope(*this);
    // Stopping short of the sweep leaves out the spoke that would fall on the axis again: 15 are
    // drawn in a full circle and 7 in a half.
    for (double angle = kSpokeAngle; angle < 0.99 * sweep; angle += kSpokeAngle)
        UserLine(0, 0, radius * std::cos(angle), radius * std::sin(angle), n);
    // The circle at the full radius is left to the frame: radius 10 with step 2.5 gives 2.5, 5 and
    // 7.5.
    for (int k = 1; k * step < 0.999 * radius; ++k) DrawArc(0, 0, k * step, k * step, 0, sweep, n);
}

void vzPlotraneW::MovePanelCrossHair(const PointT<int>& units) {
    const auto within = [](int value, int from, int to) { return value > from && value < to ? value : -1; };
    // The coordinates are tested separately, x against the x panel and y against the y panel, so
    // one line can show without the other.
    const PointT<int> at(within(units.x, panels_.xPanel.left, panels_.xPanel.right),
                         within(units.y, panels_.yPanel.top, panels_.yPanel.bottom));
    // Repaints only when the cross-hair has changed, so moving about outside both panels costs
    // nothing.
    if (std::exchange(panels_.crossHair, at) != at) RefreshWidget();
}

void vzPlotraneW::DrawPanelCrossHair(wxDC* dc) const {
    constexpr int kRed = 4;
    if (!dc || !panelMode_) return;
    const vzPen pen{vzInk::OfPalette(kRed)};
    const auto [x, y] = panels_.crossHair;
    vzPrimData lines;
    // The coordinate is -1 when the pointer is outside the panel, and then this line is left out.
    if (x >= 0) lines.AppendLine(pen, {x, panels_.xPanel.top}, {x, panels_.xPanel.bottom});
    if (y >= 0) lines.AppendLine(pen, {panels_.yPanel.left, y}, {panels_.yPanel.right, y});
    dc_.Play(*dc, &lines);
}
