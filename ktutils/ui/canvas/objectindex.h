#pragma once

#include <optional>
#include <span>
#include <vector>

#include "common/containers/points.h"

class UICObject;

/// Remembers where the objects of a layer lie and which have something selected, so that painting and hit tests
/// ask only the objects that concern them. What may have changed is read again by the next query.
/// Positions count from 1; rectangles are in normal order.
class uiObjectIndex {
public:
    void Insert(int position, UICObject& object);
    void Erase(int position);
    void Clear() { *this = {}; }

    /// 0 when the object is not there.
    int PositionOf(const UICObject* object) const;
    /// Where the object was last seen; nothing before a query has read it.
    std::optional<RectT<double>> LastBounds(int position) const;

    void Doubt(const UICObject& object);
    void Doubt(const RectT<double>& area);
    void DoubtAll() { doubtsAll_ = true; }

    /// In rising order. An object whose rectangle is all zero does not say where it is, and meets every area.
    std::vector<int> Meeting(const RectT<double>& area);
    std::vector<int> PartSelectedMeeting(const RectT<double>& area);
    /// In rising order; valid until the next call.
    std::span<const int> PartSelected();

private:
    struct Entry {
        RectT<double> bounds;
        UICObject* object = nullptr;
        bool partSelected = false;
        bool known = false;
    };

    void Update();
    bool IsDoubted(const Entry& entry) const;

    std::vector<Entry> entries_;
    std::vector<int> partSelected_;

    bool reordered_ = false;
    bool doubtsAll_ = false;
    std::optional<RectT<double>> doubtedArea_;
    std::vector<const UICObject*> doubtedObjects_;
};
