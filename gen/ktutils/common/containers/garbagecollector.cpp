/*
 * Notes each registered address with a live flag and releases the addresses still flagged when the
 * collector is destroyed. Unregistering clears a flag and leaves the record in place, so the
 * arrays only grow.
 */
#include "common/containers/garbagecollector.h"

#include <ranges>
#include <unordered_set>

namespace {

void Unregister(ktGarbagePointerArray& records, void* address) {
    // An address registered twice stays live through its older record after one call.
    for (ktGarbagePointer& record : records | std::views::reverse) {
        if (record.live && record.address == address) {
            record.live = false;
            return;
        }
    }
}

/// An address that is still registered twice is freed once.
void FreeLive(const ktGarbagePointerArray& records, void (*release)(void*)) {
    std::unordered_set<void*> freed;
    for (const ktGarbagePointer& record : records) {
        if (record.live && freed.insert(record.address).second) release(record.address);
    }
}

}  // namespace

ktGarbageCollector::~ktGarbageCollector() {
    if (!armed_) return;
    // The parameter type of FreeLive selects the overload that takes just an address.
    FreeLive(pointers_, ::operator delete);
    FreeLive(arrays_, ::operator delete[]);
}

void ktGarbageCollector::RegisterPointer(void* p) {
    pointers_.Add({p, true});
}

void ktGarbageCollector::RegisterArray(void* p) {
    arrays_.Add({p, true});
}

void ktGarbageCollector::UnregisterPointer(void* p) {
    Unregister(pointers_, p);
}

void ktGarbageCollector::UnregisterArray(void* p) {
    Unregister(arrays_, p);
}
