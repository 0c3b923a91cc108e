#pragma once

#include "common/objects/ktevents.h"

/// Points at an event source for as long as that exists, and is null afterwards.
class ktWeakEventSource : private ktEventListener {
public:
    ktWeakEventSource() = default;
    ktWeakEventSource(const ktWeakEventSource&) = delete;
    ktWeakEventSource& operator=(const ktWeakEventSource&) = delete;

    /// The source may be null.
    void reset(ktEventSource* source) {
        RemoveAllSources();
        source_ = source;
        ListenTo(source, KTEVT_DELETING);
    }
    ktEventSource* get() const { return source_; }

private:
    void OnEvent(ktEvent&, int) override { source_ = nullptr; }

    ktEventSource* source_ = nullptr;
};
