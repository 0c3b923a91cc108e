#pragma once

#include "common/containers/list.h"

/// The stretches of a line that lie inside shapes, as ascending positions along it: start, end, start, end...
/// Stretches may touch and are then kept apart. Every operation expects start <= end.
class ktLineShapeIntersections {
public:
    ktLineShapeIntersections() = default;
    /// Works on the caller's list, which must outlive it.
    explicit ktLineShapeIntersections(List<double>* list) : positions_(*list) {}
    ktLineShapeIntersections(const ktLineShapeIntersections&) = delete;
    ktLineShapeIntersections& operator=(const ktLineShapeIntersections&) = delete;

    void Clear() { positions_.unalloc(); }
    int GetNumIntersections() const { return positions_.size() / 2; }
    /// i counts from 1.
    void GetIntersection(int i, double& start, double& end) const;

    /// The caller keeps the order.
    void Append(double p) { positions_.append(p); }
    void Append(double start, double end);

    void Add(double start, double end);
    void Add(const ktLineShapeIntersections& other);
    void Remove(double start, double end);
    void Remove(const ktLineShapeIntersections& other);
    /// Exclusive or.
    void Toggle(double start, double end, double tol);
    /// Keeps only what lies between a and b.
    void Intersect(double a, double b, double tol);

    /// Whether a stretch covers the position, its ends included.
    bool DoLineShapeIntersect(double x, double tol) const;

private:
    enum class Cover { No, Yes };

    void Paint(double start, double end, Cover cover);
    void PaintAll(const ktLineShapeIntersections& other, Cover cover);
    void ToggleBoundary(double position, double tol);

    List<double> ownPositions_;
    List<double>& positions_ = ownPositions_;
};

/// Goes behind the values equal to it.
void ktAddDoubleToSortedList(List<double>& list, double x);
void ktRemoveDuplicatesFromSortedDoubleList(List<double>& list, double tol);
/// Merges the sorted sources into the sorted target, keeping equal values.
void ktCombineSortedDoubleLists(List<double>& target, const List<List<double>*>& sources);
