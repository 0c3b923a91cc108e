/*
 * Draws, moves, resizes and hit-tests a rectangle held in user coordinates, with top above bottom.
 * Changes of geometry replace rect and then call ReportChange, so that the layer's index asks for
 * the bounds again. Drawing goes through one helper that works in device pixels.
 */
#include "ui/canvas/uicrectangle.h"

#include <wx/dc.h>

#include <cmath>

#include "common/geometry/rectangles.h"
#include "ui/canvas/classdata.h"
#include "ui/canvas/drawoptions.h"

KT_IMPLEMENT_CLASS(UICRectangle, UICObject)
KT_IMPLEMENT_CLASS(uiBackgroundObject, UICRectangle)

namespace {

constexpr double kPlaneLimit = 1e7;

/// Draws the rectangle, grown by so many pixels on every side.
void DrawGrown(const uiDrawOptions& options, const RectT<double>& rect, double pixels) {
    const PointT<double> a = options.getRectTransform().ToDevAccurate(rect.left, rect.top);
    const PointT<double> b = options.getRectTransform().ToDevAccurate(rect.right, rect.bottom);
    RectT<double> box = ktGetNormalRect({a.x, a.y, b.x, b.y});
    // Growing happens after the transform, so the margin is the same number of pixels at every
    // scale.
    ktGrowRect(box, pixels);
    options.Painter().DrawRectangle({box.left, box.top}, {box.right, box.bottom});
}

}  // namespace

void UICRectangle::Draw(uiDrawOptions& options) {
    options.getDC()->SetPen(classData ? options.getLayerPen(classData->pen) : *wxGREY_PEN);
    options.getDC()->SetBrush(classData ? options.getLayerBrush(classData->brush) : *wxGREY_BRUSH);
    DrawGrown(options, rect, 0);
}

void UICRectangle::DrawSelection(uiDrawOptions& options) {
    // Sets no pen or brush, because the caller runs this once for each pen of a mark.
    DrawGrown(options, rect, 1);
}

double UICRectangle::getBoundingCircle() const {
    return std::hypot(rect.Width(), rect.Height());
}

void UICRectangle::Move(const PointT<double>& position) {
    // Position is the lower left corner: {10, 50, 40, 20} moved to (0, 0) becomes {0, 30, 30, 0}.
    rect = {position.x, position.y + (rect.top - rect.bottom), position.x + rect.Width(), position.y};
    ReportChange();
}

void UICRectangle::Resize(double width, double height, const PointT<double>& origin) {
    rect = {origin.x, origin.y + height, origin.x + width, origin.y};
    ReportChange();
}

void UICRectangle::Resize(const RectT<double>& newRect) {
    rect = newRect;
    ReportChange();
}

bool UICRectangle::ContainedBy(const RectT<double>& band) const {
    return ktRectIsEnclosed(rect, band);
}

bool UICRectangle::IsOutsideOf(const RectT<double>& band) const {
    // Only corners count, so a band lying wholly inside the rectangle still gives true.
    return !band.Contains({rect.left, rect.top}) && !band.Contains({rect.right, rect.top}) &&
           !band.Contains({rect.left, rect.bottom}) && !band.Contains({rect.right, rect.bottom});
}

uiBackgroundObject::uiBackgroundObject(UICClassData* classData)
    : UICRectangle(classData, {-kPlaneLimit, kPlaneLimit, kPlaneLimit, -kPlaneLimit}) {}

void uiBackgroundObject::Draw(uiDrawOptions& options) {
    options.getDC()->SetPen(*wxTRANSPARENT_PEN);
    // The brush comes straight from the class data, without the getLayerBrush step of
    // UICRectangle::Draw.
    options.getDC()->SetBrush(classData ? classData->brush : *wxGREY_BRUSH);
}
