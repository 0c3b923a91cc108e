#pragma once

#include <memory>
#include <unordered_map>

#include "editor/objects/ktappobject.h"

/// From originals to their copies, so that references among the objects of one deep copy stay among them.
class ktCopyMap {
public:
    enum Purpose { kWithinDocument, kForClipboard };

    explicit ktCopyMap(Purpose purpose = kWithinDocument) : purpose_(purpose) {}

    /// Such copies outlive their document, so they remember by number what they would point at.
    bool IsForClipboard() const { return purpose_ == kForClipboard; }

    void Add(const ktAppObject& original, ktAppObject& copy) { copies_[&original] = &copy; }
    bool Holds(const ktAppObject* original) const { return copies_.contains(original); }

    /// Its copy, or the object itself when it was not copied; null for null.
    template <class T>
    T* Map(T* original) const {
        const auto found = copies_.find(original);
        return found == copies_.end() ? original : static_cast<T*>(found->second);
    }
    /// Its copy, which is made now if need be. The map keeps such a one until the object's Copy asks for it.
    template <class T>
    T* MapOrCopy(T* original) {
        if (original && !Holds(original)) {
            std::unique_ptr<ktAppObject> copy = original->Copy(*this);
            madeAhead_[original] = std::move(copy);
        }
        return Map(original);
    }

private:
    friend class ktAppObject;

    std::unique_ptr<ktAppObject> TakeCopyMadeAhead(const ktAppObject& original) {
        auto entry = madeAhead_.extract(&original);
        return entry ? std::move(entry.mapped()) : nullptr;
    }

    Purpose purpose_;
    std::unordered_map<const ktAppObject*, ktAppObject*> copies_;
    std::unordered_map<const ktAppObject*, std::unique_ptr<ktAppObject>> madeAhead_;
};

/// ktAppObject::Copy with the type of the original.
template <class T>
std::unique_ptr<T> ktCopyOf(const T& original, ktCopyMap& map, KTObject* parent = nullptr) {
    return ktDowncast<T>(original.Copy(map, parent));
}
