/*
 * Shows sections in the plan as a line with a bracket at each end, and lets the generic one be
 * stretched by its ends. GetEnds reads the cut line from the model, and drawing, hit tests and
 * handles all start from it. Sizes meant for the eye are in pixels and are converted with the
 * canvas's transform, so they stay the same at any zoom. Dragging a handle changes the model
 * directly; GenerateEditHandleCommand then states the result as a command.
 */
#include "editor/sections/uisection.h"

#include "common/geometry/rectangles.h"
#include "editor/frame/kteditorframe.h"
#include "editor/placed/ktsection.h"
#include "editor/sections/ktcutline.h"
#include "editor/sections/sectionsheets.h"
#include "editor/tools/uieditortool.h"
#include "editor/views/viewstatement.h"
#include "ui/canvas/drawoptions.h"
#include "ui/toolkit/theme.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiSection, uiAppPlacedObject)
KT_IMPLEMENT_CLASS(uiSideSection, uiSection)
KT_IMPLEMENT_CLASS(uiEndSection, uiSection)
KT_IMPLEMENT_CLASS(uiGenericSection, uiSection)

namespace {

using Point = PointT<double>;
using Sheet = std::unique_ptr<ktPropertyEditor>;

// In pixels
constexpr int kHitReach = 6;
constexpr double kBracketSize = 5;
// Must stay larger than kBracketSize, as the brackets and their thicker pen reach beyond the line.
constexpr double kMargin = 10;

// Handles count from 1, in the order in which GetEditHandles lists the ends.
constexpr int kStartHandle = 1, kEndHandle = 2;

wxColour GetSectionColour() {
    return ktIsDarkTheme() ? wxColour(245, 245, 245) : wxColour(30, 30, 40);
}

/// Open towards the other end. Both points are pixels.
void DrawBracket(uiDrawOptions& options, const Point& end, const Point& otherEnd) {
    // For an end at (0, 0) and the other at (100, 0), along is (5, 0) and across (0, 5). The line
    // then runs through (5, 5), (0, 5), (0, -5) and (5, -5).
    const Point along = ktPolarToCartesian(kBracketSize, ktGetAngleRadians(end, otherEnd)), across(-along.y, along.x);
    const Point left = ktGetPointAlong(end, across, 1), right = ktGetPointAlong(end, across, -1);
    options.Painter().DrawPolyline(
        std::array{ktGetPointAlong(left, along, 1), left, right, ktGetPointAlong(right, along, 1)});
}

}  // namespace

// uiSection

std::array<Point, 2> uiSection::GetEnds() const {
    Point start, end;
    static_cast<const ktSection&>(GetPlacedObject()).GetCutLine(start, end);
    return {start, end};
}

void uiSection::Draw(uiDrawOptions& options) {
    const auto [start, end] = GetEnds();
    options.getDC()->SetPen(wxPen(GetSectionColour()));
    options.UCS_DrawLine(start, end);

    // The brackets are laid out after the conversion to pixels, which keeps them square and
    // equally large at any scale.
    const auto toPixel = [&](const Point& point) { return options.getRectTransform().ToDevAccurate(point); };
    options.getDC()->SetPen(wxPen(GetSectionColour(), 2));
    DrawBracket(options, toPixel(start), toPixel(end));
    DrawBracket(options, toPixel(end), toPixel(start));
}

void uiSection::DrawLayer(uiDrawOptions& options, int layer) {
    // Among the outlines of the structure a section is a bare line, and it vanishes with its
    // overlay.
    if (!GetEditorFrame() || layer != GetEditorFrame()->GetOutlineCanvasLayer() ||
        !GetAppObject().GetDevice()->IsLayerVisible(ktOverlay::kSection))
        return;
    const auto [start, end] = GetEnds();
    options.getDC()->SetPen(wxPen(GetSectionColour()));
    options.UCS_DrawLine(start, end);
}

void uiSection::DrawSelection(uiDrawOptions& options) {
    const auto [start, end] = GetEnds();
    options.UCS_DrawLineSelectionSheath(start, end, 0, 0, 2);
}

bool uiSection::Contains(const Point& point) const {
    const auto [start, end] = GetEnds();
    // The reach is in pixels, so without a canvas there is no scale to measure it and nothing is
    // hit.
    return GetCanvas() && ktIsLineHit(point, start, end, GetCanvas()->getRectTransform(), kHitReach);
}

RectT<double> uiSection::getInvalidateRect() const {
    RectT<double> rect = GetPlacedObject().GetBounds();
    if (!GetCanvas()) return rect;
    const RectTransform& transform = GetCanvas()->getRectTransform();
    ktGrowRect(rect, transform.ToUsrDistanceX(kMargin), transform.ToUsrDistanceY(kMargin));
    return rect;
}

// The handles of a generic section

std::vector<Point> uiGenericSection::GetEditHandles() const {
    const auto [start, end] = GetEnds();
    return {start, end};
}

void uiGenericSection::MoveEditHandle(int handle, const Point& point, bool, bool) {
    if (handle != kStartHandle && handle != kEndHandle) return;
    auto& section = static_cast<ktGenericSection&>(GetPlacedObject());
    const ktCutLine line = ktCutLine::Of(section);
    // Distances run along the cut from its centre. With a width of 10 the end handle has its fixed
    // end at -5; dragged to 9 it gives the width 14 and the centre -5 + 7 = 2.
    const double outwards = handle == kEndHandle ? 1 : -1, fixedEnd = -outwards * section.GetSizeX() / 2;
    // The lower bound also catches a handle dragged past the fixed end, where the difference turns
    // negative. Movement across the line has no effect, so the angle stays.
    const double width = std::max(outwards * (line.Along(point) - fixedEnd), PixelsToDistance(kLeastSize, 90));
    const Point centre = line.At(fixedEnd + outwards * width / 2);

    // The line was taken from the section beforehand, since the setters below move what it was
    // derived from.
    const ktChange change(section);
    section.SetPositionZX(uiWithoutRoundingError(centre.x), uiWithoutRoundingError(centre.y));
    section.SetSectionWidth(uiWithoutRoundingError(width));
}

void uiGenericSection::GenerateEditHandleCommand(int) {
    const ktAppPlacedObject& section = GetPlacedObject();
    // Either handle alters both centre and width, so the statement carries them all and the
    // handle's number is not needed.
    RunStatement(uiCall(section, "setpossectionwidth", getPosition().x, getPosition().y, section.GetSizeX()));
}

// The sheets

Sheet uiSideSection::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    // The cast relies on the caller passing a copy of this view's own kind of object. The sheet
    // edits that copy, not the section in the document.
    return std::make_unique<ktSideSectionPropEditor>(parent, position, static_cast<ktSideSection&>(copy));
}

Sheet uiEndSection::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    return std::make_unique<ktEndSectionPropEditor>(parent, position, static_cast<ktEndSection&>(copy));
}

Sheet uiGenericSection::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    return std::make_unique<ktGenericSectionPropEditor>(parent, position, static_cast<ktGenericSection&>(copy));
}
