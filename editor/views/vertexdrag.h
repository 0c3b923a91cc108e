#pragma once

#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "editor/document/ktdevice.h"
#include "editor/views/viewstatement.h"

/// The help for the handle of a vertex.
inline KTString uiGetVertexHelp(const ktAppPlacedObject& polygon) {
    KTString help = "Alt or Ctrl+Shift: duplicate the vertex";
    if (polygon.GetNumVertices() > 3) help += ", Shift: remove it";
    if (polygon.GetDevice() && polygon.GetDevice()->GetSnapSettings().enabled) help += ", Ctrl: no snapping";
    return help;
}

/// The handles of a polygon's vertices, in its document's coordinates.
inline std::vector<PointT<double>> uiGetVertexHandles(const ktAppPlacedObject& polygon) {
    std::vector<PointT<double>> handles;
    for (int i = 1, n = polygon.GetNumVertices(); i <= n; ++i)
        handles.push_back(polygon.GetPlacement().ToAbs(polygon.GetVertex(i)));
    return handles;
}

/// One gesture that moves, duplicates or removes a vertex. It changes the polygon live and makes no valid one invalid.
/// An Outline has SetVertex, InsertVertex and RemoveVertex, and may be the polygon itself.
template <class Outline>
class uiVertexDrag {
public:
    using Point = PointT<double>;

    /// A vertex that cannot be removed is dragged instead.
    uiVertexDrag(const ktAppPlacedObject& polygon, Outline& outline, int vertex, bool duplicate, bool remove)
        : polygon_(polygon),
          outline_(outline),
          vertex_(vertex),
          start_(polygon.GetVertex(vertex)),
          state_(duplicate ? kToBeDuplicated : kMoved) {
        if (!remove || polygon.GetNumVertices() <= 3) return;
        outline.RemoveVertex(vertex);
        if (IsAcceptable())
            state_ = kRemoved;
        else
            outline.InsertVertex(vertex, start_);
    }

    /// In the document's coordinates.
    void MoveTo(const Point& point) {
        const Point local = polygon_.GetPlacement().ToObj(point);
        if (state_ == kRemoved) return;
        if (state_ == kToBeDuplicated) return Duplicate(local);
        const Point previous = polygon_.GetVertex(vertex_);
        outline_.SetVertex(vertex_, local);
        if (!IsAcceptable()) outline_.SetVertex(vertex_, previous);
    }

    /// The statement that repeats the gesture; empty when it has changed nothing. What that would do twice is undone.
    KTString Finish() {
        if (state_ == kRemoved) {
            outline_.InsertVertex(vertex_, start_);
            return uiCall(polygon_, "removevertex", vertex_);
        }
        const Point now = polygon_.GetVertex(vertex_);
        if (state_ != kDuplicated)
            return DPointsAreEqual_(now, start_) ? "" : uiCall(polygon_, "setvertex", vertex_, now.x, now.y);
        outline_.RemoveVertex(vertex_);
        return uiCall(polygon_, "insertvertex", vertex_, now.x, now.y);
    }

private:
    enum State { kMoved, kToBeDuplicated, kDuplicated, kRemoved };

    /// Also when the polygon was invalid before the gesture.
    bool IsAcceptable() const { return !wasValid_ || polygon_.IsGeometryValid(); }

    /// The new vertex goes into the side towards which the pointer has moved.
    void Duplicate(const Point& local) {
        if (DPointsAreEqual_(local, start_)) return;
        const int n = polygon_.GetNumVertices(), next = ktGetIncrementInRange(vertex_, 1, n);
        const auto turnTo = [&](int neighbour) {
            return ktGetAngleDifferenceDegrees(ktGetAngleDegrees(start_, local),
                                               ktGetAngleDegrees(start_, polygon_.GetVertex(neighbour)));
        };
        const int index = turnTo(next) > turnTo(ktGetDecrementInRange(vertex_, 1, n)) ? vertex_ : next;
        outline_.InsertVertex(index, local);
        if (!IsAcceptable()) return outline_.RemoveVertex(index);
        vertex_ = index;
        state_ = kDuplicated;
    }

    const ktAppPlacedObject& polygon_;
    Outline& outline_;
    bool wasValid_ = polygon_.IsGeometryValid();
    int vertex_;  ///< the duplicate, once there is one
    Point start_;
    State state_;
};
