#pragma once

// Every class derived from KTObject that is created by name, or asked for its kind, has a class record:
//
//     class Taper : public Section {                 // taper.h
//         KT_DECLARE_CLASS(Taper)
//     public:
//         ...
//     };
//
//     KT_IMPLEMENT_CLASS(Taper, Section)             // taper.cpp; a second base may follow the first
//
// The record gets a factory when the class has a public default constructor and is not abstract.
// KT_IMPLEMENT_CLASS_NO_FACTORY is for a class that could be, but must not be, created by name.

#include <memory>
#include <type_traits>
#include <vector>

class KTObject;

/// The run-time record of a class: its name, its bases and how to create an object of it.
class ktClassInfo {
public:
    using Factory = std::unique_ptr<KTObject> (*)();

    /// Registers the record for the life of the process. The bases' records need not be constructed yet.
    ktClassInfo(const char* name, const ktClassInfo* base1, const ktClassInfo* base2, Factory factory);
    ktClassInfo(const ktClassInfo&) = delete;
    ktClassInfo& operator=(const ktClassInfo&) = delete;

    template <class Base1, class Base2 = void>
    static ktClassInfo WithBases(const char* name, Factory factory) {
        if constexpr (std::is_void_v<Base2>) {
            return {name, Base1::getStaticClassInfo(), nullptr, factory};
        } else {
            return {name, Base1::getStaticClassInfo(), Base2::getStaticClassInfo(), factory};
        }
    }

    template <class T>
    static constexpr Factory FactoryOf() {
        if constexpr (std::is_default_constructible_v<T>) {
            return []() -> std::unique_ptr<KTObject> { return std::make_unique<T>(); };
        } else {
            return nullptr;
        }
    }

    bool IsKindOf(const ktClassInfo* c) const;
    bool IsKindOf(const char* className) const;

    /// Null when the class has no factory.
    std::unique_ptr<KTObject> CreateObject() const;
    Factory GetConstructor() const { return factory_; }

    const char* const name;
    const ktClassInfo* const base1;
    const ktClassInfo* const base2;

private:
    Factory factory_;
};

/// In the order of their registration.
const std::vector<const ktClassInfo*>& ktAllClasses();

/// The first record registered under exactly this name, or null.
const ktClassInfo* FindClass(const char* name);

/// Null, with nothing reported, when the class is unknown or has no factory.
std::unique_ptr<KTObject> ktCreateDynamicObject(const char* name);

/// Stands first in a class's body; what follows it is private.
#define KT_DECLARE_CLASS(Class)                        \
public:                                                \
    static const ktClassInfo* getStaticClassInfo() {   \
        return &cinfo_##Class;                         \
    }                                                  \
    const ktClassInfo* getClassInfo() const override { \
        return &cinfo_##Class;                         \
    }                                                  \
    static ktClassInfo cinfo_##Class;                  \
                                                       \
private:

#define KT_IMPLEMENT_CLASS(Class, ...) \
    ktClassInfo Class::cinfo_##Class = ktClassInfo::WithBases<__VA_ARGS__>(#Class, ktClassInfo::FactoryOf<Class>());

#define KT_IMPLEMENT_CLASS_NO_FACTORY(Class, ...) \
    ktClassInfo Class::cinfo_##Class = ktClassInfo::WithBases<__VA_ARGS__>(#Class, nullptr);
