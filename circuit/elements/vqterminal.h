#pragma once

#include <vector>

#include "circuit/elements/vqobject.h"

class VqAttachment;
class VqElement;

/// A port or a contact: a place on an element, which is its parent, where attachments sit.
class VqTerminal : public VqObject {
public:
    ~VqTerminal() override;

    /// Null for one that no element owns.
    VqElement* GetElement() const { return element_; }
    /// Among the ports, or the contacts, of its element; 0 without one.
    virtual int GetIndex() const = 0;
    /// The unit vector (dz, dx) in which it faces away from its element.
    virtual ktPlanPoint GetDirection() const = 0;
    /// Whether it stands for one that its building block no longer has.
    virtual bool IsLost() const { return false; }
    /// In the order in which they came.
    const std::vector<VqAttachment*>& GetAttachments() const { return attachments_; }

    int GetVersionMinor() const override { return 1; }

protected:
    void UpdateRunMembers() override;

    /// The first of that class, or null.
    template <class Attachment>
    Attachment* Find() const {
        for (VqAttachment* each : attachments_)
            if (auto* found = dynamic_cast<Attachment*>(each)) return found;
        return nullptr;
    }
    /// Whether its element is turned by an odd multiple of 90 degrees.
    bool IsElementUpright() const;
    /// From its element to it.
    ktPlanPoint GetOffset() const;

private:
    friend class VqAttachment;
    friend class VqElement;

    VqElement* element_ = nullptr;
    std::vector<VqAttachment*> attachments_;
};
