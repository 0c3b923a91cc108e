/*
 * Remembers the bounds and selection state of objects in list order, so that a search by area need
 * not ask each object again. Changes are only noted: Doubt records objects, an area or everything,
 * while Insert and Erase mark the order as changed. The next search runs Update, which asks the
 * doubted objects anew and rebuilds the list of selected positions. Positions count from 1.
 */
#include "ui/canvas/objectindex.h"

#include <algorithm>
#include <limits>

#include "common/geometry/rectangles.h"
#include "ui/canvas/uicobject.h"

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr RectT<double> kEverywhere(-kInfinity, kInfinity, kInfinity, -kInfinity);

/// An object that gives no rectangle, or none of numbers, may be anywhere.
RectT<double> BoundsOf(const UICObject& object) {
    const RectT<double> rect = object.getInvalidateRect();
    // One sum tests all four sides, because an infinity or NaN in any of them carries through.
    const bool tellsPlace = rect != RectT<double>() && std::isfinite(rect.Width() + rect.Height());
    return tellsPlace ? ktGetNormalRect(rect) : kEverywhere;
}

}  // namespace

void uiObjectIndex::Insert(int position, UICObject& object) {
    entries_.insert(entries_.begin() + (position - 1), {.bounds = {}, .object = &object});
    reordered_ = true;
}

void uiObjectIndex::Erase(int position) {
    entries_.erase(entries_.begin() + (position - 1));
    reordered_ = true;
}

// Gives 0 for an object that is not in the index: the search then ends at rend(), and the
// difference is zero.
int uiObjectIndex::PositionOf(const UICObject* object) const {
    // From the end, where a selection is deleted first.
    return static_cast<int>(entries_.rend() -
                            std::ranges::find(entries_.rbegin(), entries_.rend(), object, &Entry::object));
}

std::optional<RectT<double>> uiObjectIndex::LastBounds(int position) const {
    const Entry& entry = entries_[position - 1];
    // Does not update first, so a doubted object still reports the place it had before its change.
    if (!entry.known || entry.bounds == kEverywhere) return std::nullopt;
    return entry.bounds;
}

void uiObjectIndex::Doubt(const UICObject& object) {
    // Repeated doubts are not filtered out, so this limit keeps the list no longer than the index.
    if (doubtedObjects_.size() < entries_.size())
        doubtedObjects_.push_back(&object);
    else
        DoubtAll();
}

void uiObjectIndex::Doubt(const RectT<double>& area) {
    if (doubtedArea_)
        ktAccumulateRectBasic(*doubtedArea_, area);
    else
        doubtedArea_ = area;
}

std::vector<int> uiObjectIndex::Meeting(const RectT<double>& area) {
    Update();
    std::vector<int> positions;
    int position = 0;
    for (const Entry& entry : entries_) {
        ++position;
        if (ktRectsCollide(entry.bounds, area)) positions.push_back(position);
    }
    return positions;
}

std::vector<int> uiObjectIndex::PartSelectedMeeting(const RectT<double>& area) {
    std::vector<int> positions;
    for (const int position : PartSelected())
        if (ktRectsCollide(entries_[position - 1].bounds, area)) positions.push_back(position);
    return positions;
}

std::span<const int> uiObjectIndex::PartSelected() {
    // The returned span views a member and holds only until Update rebuilds it.
    Update();
    return partSelected_;
}

void uiObjectIndex::Update() {
    if (!reordered_ && !doubtsAll_ && !doubtedArea_ && doubtedObjects_.empty()) return;
    // IsDoubted looks objects up by binary search, which needs this order.
    std::ranges::sort(doubtedObjects_);
    for (Entry& entry : entries_)
        if (IsDoubted(entry)) entry.known = false;
    reordered_ = doubtsAll_ = false;
    doubtedArea_.reset();
    doubtedObjects_.clear();

    // The doubts are cleared first, because an object may report a change while it is being asked.
    partSelected_.clear();
    int position = 0;
    for (Entry& entry : entries_) {
        ++position;
        if (UICObject* object = entry.object; !entry.known)
            entry = {BoundsOf(*object), object, object->IsSelected() || object->IsPartSelected(), true};
        // Wholly selected objects are listed here too.
        if (entry.partSelected) partSelected_.push_back(position);
    }
}

bool uiObjectIndex::IsDoubted(const Entry& entry) const {
    // The area is compared with the last known bounds, not with where the object is now.
    return doubtsAll_ || (doubtedArea_ && ktRectsCollide(entry.bounds, *doubtedArea_)) ||
           std::ranges::binary_search(doubtedObjects_, entry.object);
}
