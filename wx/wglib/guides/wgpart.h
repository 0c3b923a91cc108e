#pragma once

#include "common/objects/ktobject.h"

class ktNodeObject;

/// A published piece of a guide or slab, such as a layer or a wall. An assignment to one of its members is announced as
/// a change of that document.
class wgPart : public KTObject {
public:
    wgPart() = default;
    /// A copy belongs to no document until it is published.
    wgPart(const wgPart& other) : KTObject(other) {}
    wgPart& operator=(const wgPart& other) {
        KTObject::operator=(other);
        return *this;
    }

    /// Called by the owner before it publishes or reads the part, which then takes expressions in its name space.
    void JoinDocument(ktNodeObject& document);
    void JoinDocumentOf(wgPart& owner);

    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

protected:
    void AnnounceChange();

private:
    ktNodeObject* document_ = nullptr;
};

/// Tells the listeners of a guide or slab that a statement has changed it, unless an error is pending.
void wgAnnounceChange(ktNodeObject& document);
