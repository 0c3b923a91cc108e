// Instruments as the window of a section shows them.

#include "structure/sectionviews/instrumentsinsection.h"

#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "editor/placed/ktsection.h"
#include "structure/instruments/ktinstrument.h"
#include "structure/instrumentviews/uiinstrument.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"

namespace {

using Point = PointT<double>;
using Rect = RectT<double>;

// In pixels
constexpr double kHitReach = 6;
constexpr double kSelectionMargin = 3;

bool HasWidth(const Rect& cut) {
    return cut.right - cut.left > ktCutTolerance;
}

bool HasHeight(const Rect& cut) {
    return cut.top - cut.bottom > ktCutTolerance;
}

Rect GrownByPixels(Rect rect, const RectTransform& transform, double pixels) {
    ktGrowRect(rect, transform.ToUsrDistanceX(pixels), transform.ToUsrDistanceY(pixels));
    return rect;
}

/// The direction of the plan [degrees] that points to the right in the section's window.
double GetRightwardAngle(const ktSection& section) {
    const double angle = ktGetAngleDegrees(ktCutLine::Of(section).direction);
    return dynamic_cast<const ktEndSection*>(&section) ? angle - 180 : angle;
}

}  // namespace

std::optional<Rect> ktCutInstrument(const ktInstrument& instrument, const ktCutLine& line) {
    Point first, second;
    instrument.GetLineEnds(first, second);
    const auto stretch = instrument.IsFlat() ? line.Meet(first, second) : line.Meet(instrument.GetBounds());
    if (!stretch) return {};
    Rect cut = ktGetNormalRect({stretch->from, instrument.GetYMax(), stretch->to, instrument.GetYMin()});
    if (!HasWidth(cut)) cut.left = cut.right = cut.getCentre().x;
    if (!HasHeight(cut)) cut.top = cut.bottom = cut.getCentre().y;
    return cut;
}

void uiDrawInstrumentCut(uiDrawOptions& options, const Rect& cut, const wxColour& colour, bool outline) {
    if (!HasWidth(cut) && !HasHeight(cut))
        return uiInstrument::DrawPointMark(options, cut.getCentre(), colour, outline);
    options.getDC()->SetPen(outline ? wxPen(colour) : uiInstrument::MakeLinePen(colour));
    options.getDC()->SetBrush(*wxTRANSPARENT_BRUSH);
    const Point low(cut.left, cut.bottom), high(cut.right, cut.top);
    if (!HasWidth(cut) || !HasHeight(cut)) return options.UCS_DrawLine(low, high);
    const RectTransform& transform = options.getRectTransform();
    options.Painter().DrawRectangle(transform.ToDevAccurate(low), transform.ToDevAccurate(high));
}

bool uiInstrument::GetSectionRect(Rect& rect) const {
    // Like the plan, a section leaves out the instruments inside references.
    const auto cut = getParentUi() ? std::nullopt : ktCutInstrument(GetInstrument(), ktCutLine::Of(*GetSection()));
    rect = cut.value_or(Rect());
    return cut.has_value();
}

void uiInstrument::DrawInSection(uiDrawOptions& options) {
    Rect cut;
    if (!GetSectionRect(cut)) return;
    const bool wide = HasWidth(cut), high = HasHeight(cut);
    if (wide == high) {
        uiDrawInstrumentCut(options, cut, GetColour(), false);
    } else {
        options.getDC()->SetPen(GetLinePen());
        DrawInstrumentLine(options, {cut.left, cut.bottom}, {cut.right, cut.top});
        options.getDC()->SetPen(GetLinePen());
        if (HasEndTicks()) DrawEndTicks(options, {cut.left, cut.bottom}, {cut.right, cut.top});
    }
    if (!ShowsDirection() || (!wide && !high)) return;

    const Point centre = cut.getCentre();
    const double turn = getAngle() - GetRightwardAngle(*GetSection());
    const bool outOfScreen = ktLimitAngle(turn, 360) >= 180;
    if (GetShape() == Shape::kArea) {
        if (wide != high) DrawDirectionMark(options, centre, GetYDirection() ? 90 : 270);
    } else if (!wide) {
        DrawDirectionMark(options, centre, ktLimitAngle(turn + 90, 360) < 180 ? 0 : 180);
    } else if (!high) {
        DrawDepthMark(options, centre, outOfScreen);
    } else {
        for (const Point& middle : {Point(cut.left, centre.y), Point(cut.right, centre.y), Point(centre.x, cut.bottom),
                                    Point(centre.x, cut.top)})
            DrawDepthMark(options, middle, outOfScreen);
    }
}

void uiInstrument::DrawSectionOutline(uiDrawOptions& options) {
    if (Rect cut; GetSectionRect(cut)) uiDrawInstrumentCut(options, cut, GetOutlineColour(), true);
}

void uiInstrument::DrawSectionSelection(uiDrawOptions& options) {
    Rect cut;
    if (!GetSectionRect(cut)) return;
    if (HasWidth(cut) != HasHeight(cut))
        options.UCS_DrawLineSelectionSheath({cut.left, cut.bottom}, {cut.right, cut.top}, 0, 0, kSelectionMargin);
    else
        options.UCS_DrawSelectionRect(HasWidth(cut) ? cut
                                                    : GrownByPixels(cut, options.getRectTransform(), kSelectionMargin));
}

bool uiInstrument::SectionContains(const Point& point) const {
    Rect cut;
    return GetCanvas() && GetSectionRect(cut) &&
           ktRectsCollide(GrownByPixels(cut, GetCanvas()->getRectTransform(), kHitReach), ktGetPointRect(point));
}
