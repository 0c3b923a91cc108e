#pragma once

#include <optional>
#include <vector>

#include "common/containers/points.h"

class RectTransform;
class UICObject;
class uiCanvas;

/// A point on an edge, and the edge's ends.
struct uiEdgePoint {
    PointT<double> point, start, end;
};

/// The edges that a drag can snap to. They stay where they are, so a drag collects them once.
class uiSnapEdges {
public:
    /// An edge attracts from less than so many pixels.
    static constexpr double kReach = 8;

    /// Those of the visible objects but `excluded`, then those of the document's extent.
    uiSnapEdges(uiCanvas& canvas, const UICObject* excluded);

    bool IsExcluded(const UICObject* view) const { return view == excluded_; }
    void Add(const PointT<double>& start, const PointT<double>& end);
    /// With an angle [degrees], among the edges that are parallel to it. Of two equally near ones the first wins.
    std::optional<uiEdgePoint> FindNearest(const PointT<double>& point, std::optional<double> angle = {}) const;

private:
    struct Edge {
        PointT<double> start, end;
    };

    const RectTransform& transform_;
    const UICObject* excluded_;
    std::vector<Edge> edges_;
};

/// For a single question.
inline std::optional<uiEdgePoint> uiSnapToObjects(uiCanvas& canvas, const PointT<double>& point,
                                                  std::optional<double> angle, const UICObject* excluded) {
    return uiSnapEdges(canvas, excluded).FindNearest(point, angle);
}
