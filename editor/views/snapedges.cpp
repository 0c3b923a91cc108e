/*
 * Gathers straight edges in the constructor and then answers which of them lies nearest to a
 * point. The visible views add their own edges by calling back, and the outline of the container
 * follows. Distances are compared in pixels, but the answer is in user coordinates.
 */
#include "editor/views/snapedges.h"

#include <cmath>

#include "common/geometry/lines.h"
#include "common/numbers/ktnumeric.h"
#include "editor/views/uiappplacedobject.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"

namespace {

bool AreParallel(double degrees1, double degrees2) {
    constexpr double kTolerance = 1e-5;
    // Edges have no sense of direction here: 10 and 190 degrees differ by 180, leave the remainder
    // 0 and are parallel.
    return std::abs(std::remainder(degrees1 - degrees2, 180)) < kTolerance;
}

}  // namespace

uiSnapEdges::uiSnapEdges(uiCanvas& canvas, const UICObject* excluded)
    : transform_(canvas.getRectTransform()), excluded_(excluded) {
    List<UICObject*> visible;
    canvas.FindObjectsInRect(visible, canvas.getVisibleRect(), false, uiCanvas::kAllLayers, uiLayer::kVisible);
    ktMatrixStack stack;
    // The views call IsExcluded and Add while this constructor still runs. That works because all
    // members are initialised before its body.
    for (const UICObject* object : visible)
        if (const auto* view = dynamic_cast<const uiAppPlacedObject*>(object)) view->SnapToEdges(stack, *this);

    // Added last, so that an object's edge wins over the outline when both are equally near.
    const auto [left, top, right, bottom] = canvas.getContainerRect();
    Add({right, bottom}, {left, bottom});
    Add({left, bottom}, {left, top});
    Add({left, top}, {right, top});
    Add({right, top}, {right, bottom});
}

void uiSnapEdges::Add(const PointT<double>& start, const PointT<double>& end) {
    // An edge without length has no angle that could be compared.
    if (!DPointsAreEqual_(start, end)) edges_.push_back({start, end});
}

std::optional<uiEdgePoint> uiSnapEdges::FindNearest(const PointT<double>& point, std::optional<double> angle) const {
    // In pixels, since the two axes may have different scales.
    const PointT<double> pixel = transform_.ToDevAccurate(point);
    double leastSquare = kReach * kReach;
    std::optional<uiEdgePoint> nearest;
    for (const auto& [start, end] : edges_) {
        const PointT<double> foot =
            ktGetNearestPointOnLine(pixel, transform_.ToDevAccurate(start), transform_.ToDevAccurate(end));
        const PointT<double> way = ktGetVector(pixel, foot);
        // Squares are compared: 5 pixels give 25, which is below 64, and exactly 8 are too far.
        // The negated form also rejects a distance that is not a number.
        if (!(ktDot(way, way) < leastSquare)) continue;
        if (angle && !AreParallel(ktGetAngleDegrees(start, end), *angle)) continue;
        leastSquare = ktDot(way, way);
        nearest = {transform_.ToUsrAccurate(foot), start, end};
    }
    return nearest;
}
