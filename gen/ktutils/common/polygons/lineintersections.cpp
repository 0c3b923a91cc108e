/*
 * Keeps a set of stretches on a line as one sorted list of boundaries, in which odd places are
 * starts and even ones ends. Whether a position is covered thus follows from the parity of the
 * number of boundaries before it. Adding and removing both go through Paint, which compares
 * exactly, while Toggle, Intersect and the query take a tolerance. The list counts from 1, so a
 * count of boundaries is also the place of the last one counted.
 */
#include "common/polygons/lineintersections.h"

#include <algorithm>

#include "common/numbers/ktnumeric.h"

namespace {

int CountBelow(const List<double>& sorted, double x) {
    return int(std::lower_bound(sorted.begin(), sorted.end(), x) - sorted.begin());
}

int CountUpTo(const List<double>& sorted, double x) {
    return int(std::upper_bound(sorted.begin(), sorted.end(), x) - sorted.begin());
}

bool IsOdd(int n) {
    return n % 2 != 0;
}

}  // namespace

void ktLineShapeIntersections::GetIntersection(int i, double& start, double& end) const {
    start = positions_[2 * i - 1];
    end = positions_[2 * i];
}

void ktLineShapeIntersections::Append(double start, double end) {
    Append(start);
    Append(end);
}

void ktLineShapeIntersections::Add(double start, double end) {
    Paint(start, end, Cover::Yes);
}

void ktLineShapeIntersections::Add(const ktLineShapeIntersections& other) {
    PaintAll(other, Cover::Yes);
}

void ktLineShapeIntersections::Remove(double start, double end) {
    Paint(start, end, Cover::No);
}

void ktLineShapeIntersections::Remove(const ktLineShapeIntersections& other) {
    PaintAll(other, Cover::No);
}

void ktLineShapeIntersections::PaintAll(const ktLineShapeIntersections& other, Cover cover) {
    const List<double> stretches = other.positions_;  // it may be our own list
    for (int i = 2; i <= stretches.size(); i += 2) Paint(stretches[i - 1], stretches[i], cover);
}

void ktLineShapeIntersections::Paint(double start, double end, Cover cover) {
    // The boundaries between start and end go, and so does a start at our start and an end at our end. A stretch that
    // only touches ours keeps its boundary.
    int before = CountBelow(positions_, start);
    // An odd count here means that a stretch ends exactly at our start. Counting its end as before
    // us keeps it: adding 3 to 5 to the stretch 1 to 3 gives 1, 3, 3, 5.
    if (IsOdd(before) && before < positions_.size() && positions_[before + 1] == start) ++before;
    int upToEnd = CountUpTo(positions_, end);
    if (IsOdd(upToEnd) && positions_[upToEnd] == end) --upToEnd;
    for (int i = upToEnd; i > before; --i) positions_.erase(i);

    // An odd count of boundaries means covered; a new boundary is needed where the neighbourhood differs from us.
    const bool covered = cover == Cover::Yes;
    // Both counts date from before the erasing. With 1, 3, 5, 8, painting 2 to 6 gives counts 1
    // and 3 and erases 3 and 5: adding needs no new boundary and leaves 1, 8, while removing gives
    // 1, 2, 6, 8. The end goes in first, as the start then takes the same place and pushes it
    // back.
    if (IsOdd(upToEnd) != covered) positions_.insert(before + 1, end);
    if (IsOdd(before) != covered) positions_.insert(before + 1, start);
}

void ktLineShapeIntersections::Toggle(double start, double end, double tol) {
    // Flipping a boundary inverts everything behind it, so two flips invert just the part between:
    // 1 to 5 toggled with 3 to 5 leaves 1 to 3. Between the calls the list holds an unpaired
    // boundary.
    ToggleBoundary(start, tol);
    ToggleBoundary(end, tol);
}

void ktLineShapeIntersections::ToggleBoundary(double position, double tol) {
    const auto same = std::ranges::find_if(positions_, [&](double p) { return DoublesAreEqual(p, position, tol); });
    if (same != positions_.end())
        positions_.erase(int(same - positions_.begin()) + 1);
    else
        ktAddDoubleToSortedList(positions_, position);
}

void ktLineShapeIntersections::Intersect(double a, double b, double tol) {
    List<double> kept;
    for (int i = 2; i <= positions_.size(); i += 2) {
        const double start = positions_[i - 1], end = positions_[i];
        // A stretch that merely touches a or b within the tolerance is dropped, so no stretch
        // without length remains of it.
        if (DoubleIsLessOrEqual(end, a, tol) || DoubleIsMoreOrEqual(start, b, tol)) continue;
        kept.append(DoubleIsLessOrEqual(start, a, tol) ? a : start);
        kept.append(DoubleIsMoreOrEqual(end, b, tol) ? b : end);
    }
    positions_ = std::move(kept);
}

bool ktLineShapeIntersections::DoLineShapeIntersect(double x, double tol) const {
    for (int i = 2; i <= positions_.size() && DoubleIsMoreOrEqual(x, positions_[i - 1], tol); i += 2)
        if (DoubleIsLessOrEqual(x, positions_[i], tol)) return true;
    return false;
}

void ktAddDoubleToSortedList(List<double>& list, double x) {
    list.insert(CountUpTo(list, x) + 1, x);
}

void ktRemoveDuplicatesFromSortedDoubleList(List<double>& list, double tol) {
    List<double> kept;
    for (const double x : list)
        if (kept.empty() || !DoublesAreEqual(kept.last_cpt(), x, tol)) kept.append(x);
    list = std::move(kept);
}

void ktCombineSortedDoubleLists(List<double>& target, const List<List<double>*>& sources) {
    for (const List<double>* source : sources) {
        // The count is fixed before appending, so the loop ends even if a source is the target
        // itself.
        const int merged = target.size(), count = source->size();
        for (int i = 1; i <= count; ++i) target.append((*source)[i]);
        std::inplace_merge(target.begin(), target.begin() + merged, target.end());
    }
}
