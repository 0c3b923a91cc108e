// The chart engine's axes along the edges of the 3D box.

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>

#include "ui/charts/maps/projection.h"

namespace {

// Draws the axes of a 3D chart on its box, with ticks, grid lines, numbers and titles. XAxis3D,
// YAxis3D and ZAxis3D pass their settings to DefineAxis3D, which stores and scales the axis, draws
// the frame if it is still due, and has an AxisPainter draw each axis whose place is known. An
// axis placed by a value waits until all three are defined. The intersection and the grid planes
// are shared by all widgets and must be set before the axes that use them are drawn.
constexpr std::array kAxes{kvzX, kvzY, kvzZ};
/// For each coordinate, the option that puts an axis at its far end.
constexpr std::array<int, 3> kAtEnd{kvzAxisRight, kvzAxisTop, kvzAxisFar};
constexpr int kPlacedByValue = int{kvzAxisThroughIntersection} | kvzAxisThroughZero;

vzPoint3D intersection{};
std::array<int, 3> axisPlanes{};

vzPoint3D With(vzPoint3D point, int axis, double units) {
    point[axis] = units;
    return point;
}

void DrawLine(vzPlotraneW& widget, const vzPoint3D& from, const vzPoint3D& to) {
    const vzProjection projection(widget);
    const PointT<int> a = projection.OnWidget(from), b = projection.OnWidget(to);
    widget.MoveToW(a.x, a.y);
    widget.LineToW(b.x, b.y);
}

// Each pass draws the four edges parallel to one axis, one from each corner of the face at its
// start, so the three passes draw all twelve edges once.
void DrawBox(vzPlotraneW& widget) {
    const vzPoint3D start = vzBoxStart(widget.Box3D()), end = vzBoxEnd(widget.Box3D());
    for (const int axis : kAxes) {
        const int second = (axis + 1) % 3, third = (axis + 2) % 3;
        for (const double u : {start[second], end[second]})
            for (const double v : {start[third], end[third]}) {
                const vzPoint3D corner = With(With(start, second, u), third, v);
                DrawLine(widget, corner, With(corner, axis, end[axis]));
            }
    }
}

// Draws one axis, once: the widest number and the place of the last one build up during Draw and
// are not reset.
class AxisPainter {
public:
    AxisPainter(vzPlotraneW& widget, int axis)
        : w_(widget),
          axis_(axis),
          params_(widget.AxisParams(axis)),
          start_(vzBoxStart(widget.Box3D())),
          end_(vzBoxEnd(widget.Box3D())),
          base_(FindBase()) {}

    void Draw() {
        DrawLine(w_, With(base_, axis_, start_[axis_]), With(base_, axis_, end_[axis_]));
        // A step of 0 asks for an automatic one. The default number of intervals is then passed
        // with a minus sign, which tells it from a real step.
        const double step = params_.step != 0 ? params_.step : -w_.DefaultIntervals(axis_);
        const vzAxisTicks axis = vzMakeTicks(params_.min, params_.max, step, Has(kvzAxisLog), w_.SignificantDigits());
        for (const vzTick& tick : axis.ticks) DrawTick(tick);

        // Must follow the ticks, since the distance of the title depends on the widest number
        // found there.
        WriteTitle(axis.offset.empty() ? params_.title : params_.title + "   " + axis.offset);
        w_.TextAlign(kvzAlignLeft, kvzAlignTop);
    }

private:
    bool Has(int option) const { return params_.options & option; }
    /// The axis along which the ticks point: to the side, except below an x axis that is seen from the front.
    int Across() const {
        if (axis_ != kvzX) return kvzX;
        const vzProjection projection(w_);
        // When the z axis runs more sideways on the widget than the x axis does, the box is seen
        // from the side, and ticks along z point away from the x axis more clearly than vertical
        // ones.
        return std::abs(projection.Step(kvzZ)[kvzX]) > std::abs(projection.Step(kvzX)[kvzX]) ? kvzZ : kvzY;
    }
    double TickLength() const { return w_.CharWidth() * 2 / 3.0; }

    vzPoint3D FindBase() const {
        // This changes the shared intersection, so later axes that pass through it use the origin
        // too, until AxisIntersect3D sets another.
        if (Has(kvzAxisThroughZero)) intersection = {};
        vzPoint3D base;
        // The entry for the painted axis itself does not matter, because its users replace it with
        // a position along the axis.
        for (const int axis : kAxes)
            base[axis] = Has(kPlacedByValue)
                             ? vzHoldInBox(w_.Box3D(), axis, vzToBox(w_, axis, intersection[axis], params_.pair))
                             : (Has(kAtEnd[axis]) ? end_ : start_)[axis];
        return base;
    }

    // Moves away from the box on the side chosen by the options. With a box from 0 to 100 and a
    // distance of 5, this adds 5 at the far end and takes off 5 at the start. The sign of toEnd
    // keeps that right for a box whose end is below its start.
    vzPoint3D Outwards(const vzPoint3D& point, double distance) const {
        const double toEnd = end_[Across()] - start_[Across()];
        return With(point, Across(), point[Across()] + std::copysign(distance, Has(kAtEnd[Across()]) ? toEnd : -toEnd));
    }

    // Plane 0, the default, gives grid lines along z for the x axis and along x for the other two.
    // Plane 1 chooses the remaining direction.
    int GridDirection() const {
        if (axis_ == kvzX) return axisPlanes[kvzX] == 1 ? kvzY : kvzZ;
        if (axisPlanes[axis_] == 0) return kvzX;
        return axis_ == kvzY ? kvzZ : kvzY;
    }

    void DrawTick(const vzTick& tick) {
        const double position = vzToBox(w_, axis_, tick.value, params_.pair);
        const vzPoint3D at = With(base_, axis_, position);
        // Within one unit of a face of the box, a grid line would fall on the face's own edge or
        // beside it.
        const bool onFace = std::abs(position - start_[axis_]) < 1 || std::abs(position - end_[axis_]) < 1;
        if (const int along = GridDirection(); tick.major && Has(kvzAxisGrid) && !onFace)
            DrawLine(w_, With(at, along, start_[along]), With(at, along, end_[along]));
        if (!Has(kvzAxisNoTicks)) DrawLine(w_, Outwards(at, TickLength() / (tick.major ? 1 : 2)), at);
        // Counts numbers that WriteNumber then leaves out as well. It has to come first, because
        // that method uses the width for its spacing.
        widestNumber_ = std::max(widestNumber_, vzTextWidth(tick.number, w_.DrawingState().text));
        if (!tick.number.empty()) WriteNumber(at, tick.number);
    }

    /// Upright, on the outer side of a point of the axis. Left out where it would run into the one before.
    void WriteNumber(const vzPoint3D& at, const std::string& text) {
        if (Has(kvzAxisNoNumbers)) return;
        const vzProjection projection(w_);
        const PointT<int> from = projection.OnWidget(at);
        const PointT<int> to = projection.OnWidget(Outwards(at, TickLength() + w_.TextGap()));
        // Compares with the last number written, not with the last tick. If the widest number is
        // 40 and the gap 5, numbers 30 units apart on one line appear at 0, 60 and 120. A
        // sufficient distance in either direction is enough.
        if (lastNumber_ && std::abs(to.x - lastNumber_->x) < widestNumber_ + w_.TextGap() &&
            std::abs(to.y - lastNumber_->y) < w_.TextHeight())
            return;
        lastNumber_ = to;

        if (std::abs(to.x - from.x) > std::abs(to.y - from.y))
            w_.TextAlign(to.x < from.x ? kvzAlignRight : kvzAlignLeft, kvzAlignMiddle);
        else
            w_.TextAlign(kvzAlignCentre, to.y < from.y ? kvzAlignBaseline : kvzAlignTop);
        w_.OutTextXY(to.x, to.y, text.c_str());
    }

    /// Along the axis, beyond its numbers.
    void WriteTitle(const std::string& title) {
        if (Has(kvzAxisNoNumbers)) return;
        const vzProjection projection(w_);
        const vzPoint3D step = projection.Step(axis_);
        // Widget units grow downwards, hence the minus sign. The arctangent stays within 90
        // degrees either way, so the title is not upside down; a vertical axis would divide by 0
        // and gets 90 degrees directly.
        const double angle = step[kvzX] != 0 ? std::atan(-step[kvzY] / step[kvzX]) : std::numbers::pi / 2;
        // Numbers above or below the axis take up only their height, those beside it also their
        // width.
        const double distance = TickLength() + 2 * w_.TextHeight() + (Across() == kvzY ? 0 : widestNumber_);
        const vzPoint3D middle = With(base_, axis_, (start_[axis_] + end_[axis_]) / 2);
        const PointT<int> at = projection.OnWidget(Outwards(middle, distance));
        w_.SetTextStyle(-1, static_cast<float>(angle * 180 / std::numbers::pi), 0, -1);
        w_.TextAlign(kvzAlignCentre, kvzAlignMiddle);
        w_.OutTextXY(at.x, at.y, title.c_str());
        w_.SetTextStyle(-1, 0, 0, -1);
    }

    vzPlotraneW& w_;
    int axis_;
    const vzAxisParams& params_;
    // base_ must stay behind the members above, because FindBase reads them during construction.
    vzPoint3D start_, end_, base_;
    int widestNumber_ = 0;
    std::optional<PointT<int>> lastNumber_;
};

}  // namespace

void vzPlotraneW::AxisIntersect3D(float x, float y, float z) {
    intersection = {x, y, z};
}

void vzPlotraneW::SetAxisPlane(int axis, int plane) {
    if (axis >= kvzX && axis <= kvzZ) axisPlanes[axis] = plane;
}

void vzPlotraneW::SetAxisScale3D(float min, float max, int axis, int options) {
    if (axis < kvzX || axis > kvzZ) return;
    // Sets the scale alone: with both flags false the axis neither counts as defined nor waits to
    // be drawn.
    axes_[axis] = {min, max, 0, "", options, false, false, defaultPair_};
    vzAxisScale(*this, axis, true);
}

void vzPlotraneW::XAxis3D(float min, float max, float step, const char* title, int options, int n) {
    DefineAxis3D(kvzX, {min, max, step, title ? title : "", options, true, true, PairNumber(n)});
}

void vzPlotraneW::YAxis3D(float min, float max, float step, const char* title, int options, int n) {
    DefineAxis3D(kvzY, {min, max, step, title ? title : "", options, true, true, PairNumber(n)});
}

void vzPlotraneW::ZAxis3D(float min, float max, float step, const char* title, int options, int n) {
    DefineAxis3D(kvzZ, {min, max, step, title ? title : "", options, true, true, PairNumber(n)});
}

void vzPlotraneW::DefineAxis3D(int axis, vzAxisParams params) {
    if (!graphOpen_) OpenGraph(kvzLayoutBox3D);
    const int options = params.options |= defaultAxisOptions_[axis];
    params.pending = !(options & kvzAxisHidden);
    // params is empty after the move, so everything below reads the stored axis.
    axes_[axis] = std::move(params);
    vzAxisScale(*this, axis, true);

    lastPair_ = kNoPair;
    SelectPen(PenOfAxis(axis));
    // The exchange comes last in the condition, so boxDrawn_ is set only when the frame is really
    // drawn. A hidden axis leaves the frame to a later one.
    if (axes_[axis].pending && !(graphOptions_ & kvzGraphNoFrame) && !std::exchange(boxDrawn_, true)) DrawBox(*this);

    const bool complete = std::ranges::all_of(kAxes, [&](int each) { return axes_[each].defined; });
    for (const int each : kAxes) {
        // If x is placed by a value and y and z are not, y is drawn at once, while x waits and is
        // drawn together with z.
        const bool due = complete || (each == axis && !(options & kPlacedByValue));
        // Clearing pending here keeps an axis from being drawn twice. The flag of an axis that is
        // not yet due stays set, as the test stops before the exchange.
        if (!due || !std::exchange(axes_[each].pending, false)) continue;
        SelectPen(PenOfAxis(each));
        AxisPainter(*this, each).Draw();
    }
}
