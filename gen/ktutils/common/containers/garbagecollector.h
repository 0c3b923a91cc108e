#pragma once

#include "common/containers/chunkedarray.h"

/// An address registered with a collector.
struct ktGarbagePointer {
    void* address = nullptr;
    bool live = false;
};
using ktGarbageArray = ktGarbagePointer;
using ktGarbagePointerArray = ktChunkedArray<ktGarbagePointer>;
using ktGarbageArrayArray = ktChunkedArray<ktGarbageArray>;

/// Frees, when it goes out of scope, the memory still registered with it. It runs no destructors.
class ktGarbageCollector {
public:
    ktGarbageCollector() = default;
    ktGarbageCollector(const ktGarbageCollector&) = delete;
    ktGarbageCollector& operator=(const ktGarbageCollector&) = delete;
    ~ktGarbageCollector();

    /// Takes memory from `new`.
    void RegisterPointer(void* p);
    /// Takes memory from `new[]`.
    void RegisterArray(void* p);
    /// Each undoes the newest registration of the address, if there is one.
    void UnregisterPointer(void* p);
    void UnregisterArray(void* p);
    /// From now on the destructor frees nothing.
    void Disarm() { armed_ = false; }

private:
    bool armed_ = true;
    ktGarbagePointerArray pointers_;
    ktGarbageArrayArray arrays_;
};
