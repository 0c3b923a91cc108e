#pragma once

// The walks through a tree of objects, and the settings that steer them (see KTMessage).

#include <string>
#include <string_view>

#include "common/objects/ktchecksum.h"

/// A walk that is passing through an object: an entry of the object's event stack.
class KTObjectEvent {
public:
    enum Kind { kMessage = 1, kUpdatedCheckSum = 2, kCurrentCheckSum = 3 };

    /// Meeting the same walk again means that the object is its own descendant.
    virtual bool IsSameEvent(const KTObjectEvent& other) const = 0;

    const Kind kind;
    KTObjectEvent* next = nullptr;

protected:
    explicit KTObjectEvent(Kind kind) : kind(kind) {}
    ~KTObjectEvent() = default;
};

class sendMessageEvent final : public KTObjectEvent {
public:
    sendMessageEvent(KTMessage& message, const char* receivers, int searchMode)
        : KTObjectEvent(kMessage), message(message), receivers(receivers), searchMode(searchMode) {}
    bool IsSameEvent(const KTObjectEvent& other) const override;

    KTMessage& message;
    const char* const receivers;
    const int searchMode;
};

class getCheckSumEvent final : public KTObjectEvent {
public:
    /// A walk that recomputes nothing.
    getCheckSumEvent() : KTObjectEvent(kCurrentCheckSum) {}
    /// A walk that updates the receivers (null: all) on behalf of `root`.
    getCheckSumEvent(KTObject* root, const char* receivers)
        : KTObjectEvent(kUpdatedCheckSum), root(root), receivers(receivers) {}
    bool IsSameEvent(const KTObjectEvent& other) const override;

    CheckSum sum;
    KTObject* const root = nullptr;
    const char* const receivers = nullptr;
};

/// The "RECEIVERS:" setting of a text, which may be null; "*" without one.
std::string ReceiversIn(const char* text);
/// The "SEARCHMODE:" setting of a text; one that is no number is an internal fault.
int SearchModeIn(std::string_view text, int defaultMode);
/// A null or empty list takes in every object.
bool IsReceiver(const KTObject& object, const char* receivers);
