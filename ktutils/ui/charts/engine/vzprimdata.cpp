/*
 * Keeps a drawing as a list of instructions, joining segments or markers of one pen into runs.
 * Taking a mark seals the list so far, so whatever is recorded later lies behind the mark's count.
 * An edition number ties a mark to the contents it was taken from.
 */
#include "ui/charts/engine/vzprimdata.h"

#include <utility>

#include "common/errors/kterror.h"

namespace {

using Point = vzPrimData::Point;

std::uint64_t NextEdition() {
    static std::uint64_t last = 0;
    return ++last;
}

/// Five points with one x draw the same as four: the first, the highest, the lowest and the last.
void Extend(std::vector<Point>& points, Point to) {
    if (points.size() >= 4) {
        Point* const tail = &points.back() - 3;
        if (tail[0].x == to.x && tail[1].x == to.x && tail[2].x == to.x && tail[3].x == to.x) {
            // With y values 5, 2, 9, 4 and a new 7, the tail becomes 5, 2, 9, 7: the old last
            // point only counts towards the extremes.
            const int low = std::min(std::min(tail[1].y, tail[2].y), tail[3].y);
            const int high = std::max(std::max(tail[1].y, tail[2].y), tail[3].y);
            const bool ascending = to.y >= tail[0].y;
            tail[1].y = ascending ? low : high;
            tail[2].y = ascending ? high : low;
            tail[3] = to;
            return;
        }
    }
    points.push_back(to);
}

}  // namespace

vzPrimData::Edition::Edition() : number(NextEdition()) {}

vzPrimData::Edition& vzPrimData::Edition::operator=(const Edition&) {
    // Takes a fresh number instead of the source's, so marks taken before the assignment no longer
    // match.
    number = NextEdition();
    return *this;
}

/// A curve with markers adds to a run of lines and a run of markers in turn, so the run may be the last but one.
template <class Run>
Run* vzPrimData::OpenRun(const vzPen& pen) {
    using Partner = std::conditional_t<std::is_same_v<Run, Lines>, Markers, Lines>;
    std::size_t end = instructions_.size();
    // Sealed runs must not grow, or a replay from the mark would miss the added points.
    if (end > sealed_)
        if (const auto* partner = std::get_if<Partner>(&instructions_[end - 1]); partner && partner->pen == pen) --end;
    Run* const run = end > sealed_ ? std::get_if<Run>(&instructions_[end - 1]) : nullptr;
    return run && run->pen == pen ? run : nullptr;
}

void vzPrimData::Append(Instruction instruction) try {
    instructions_.push_back(std::move(instruction));
} catch (const std::bad_alloc&) {
    DropForLackOfMemory();
}

void vzPrimData::AppendLine(const vzPen& pen, Point from, Point to) try {
    // A segment that starts elsewhere needs its own run, since a run is one connected line.
    if (Lines* const run = OpenRun<Lines>(pen); run && run->points.back() == from)
        Extend(run->points, to);
    else
        instructions_.emplace_back(Lines{pen, {from, to}});
} catch (const std::bad_alloc&) {
    DropForLackOfMemory();
}

void vzPrimData::AppendMarker(const vzPen& pen, int shape, float size, Point at) try {
    if (Markers* const run = OpenRun<Markers>(pen); run && run->shape == shape && run->size == size)
        run->points.push_back(at);
    else
        instructions_.emplace_back(Markers{pen, shape, size, {at}});
} catch (const std::bad_alloc&) {
    DropForLackOfMemory();
}

void vzPrimData::DropForLackOfMemory() {
    Clear();
    wlprintf("Not enough memory for plot\n");
}

void vzPrimData::Clear() {
    *this = vzPrimData();
}

vzPrimData::Mark vzPrimData::End() const {
    // Even this const call closes the current runs.
    sealed_ = instructions_.size();
    return {edition_.number, sealed_};
}

void vzPrimData::SetUndoMark() {
    undoMark_ = End().count;
}

bool vzPrimData::Undo() {
    if (!CanUndo()) return false;
    instructions_.resize(undoMark_);
    // The mark is used up, and the runs that remain stay closed.
    sealed_ = std::exchange(undoMark_, kNoUndo);
    // Older marks may count instructions that are now gone.
    edition_ = Edition();
    return true;
}
