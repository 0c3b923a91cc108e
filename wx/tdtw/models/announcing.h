#pragma once

#include <functional>

#include "common/errors/kterror.h"
#include "common/objects/ktobject.h"

/// A published part of a document that tells its owner when a statement has changed it. The owner sets `onChange` when
/// it publishes the part; copies do not take it along.
template <class Base = KTObject>
class Announcing : public Base {
public:
    Announcing() = default;
    Announcing(const Announcing& other) : Base(other) {}
    Announcing& operator=(const Announcing& other) {
        Base::operator=(other);
        return *this;
    }

    void SetParam(KTCommandElt& element, const char* value, const char* path) override {
        Base::SetParam(element, value, path);
        AnnounceChange();
    }
    void AnnounceChange() const {
        if (onChange && !error) onChange();
    }

    std::function<void()> onChange;
};
