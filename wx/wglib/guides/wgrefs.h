#pragma once

// Counted references, as guides and slabs hold them.

#include "ui/projects/ktnodeobject.h"

class Materbase;

/// A counted reference to a guide or slab that knows its class.
template <class T>
class wgRef : public ktBaseRefPtr {
public:
    wgRef() = default;
    /// The object, which may be null, must come from `new`.
    explicit wgRef(T* object) { setPtr(object); }

    template <class Kind = T>
    static wgRef New() {
        return wgRef(new Kind);
    }

    T* get() const { return static_cast<T*>(getPtr()); }
    T* operator->() const { return get(); }
    T& operator*() const { return *get(); }
    explicit operator bool() const { return getPtr() != nullptr; }
};

/// A counted reference to a material database, or null. It is used like the pointer.
class wgMaterbaseRef {
public:
    wgMaterbaseRef() = default;
    wgMaterbaseRef(const wgMaterbaseRef& other) { *this = other.database_; }
    ~wgMaterbaseRef() { *this = nullptr; }

    wgMaterbaseRef& operator=(const wgMaterbaseRef& other) { return *this = other.database_; }
    wgMaterbaseRef& operator=(Materbase* database);

    Materbase* get() const { return database_; }
    operator Materbase*() const { return database_; }
    Materbase* operator->() const { return database_; }

private:
    Materbase* database_ = nullptr;
};
