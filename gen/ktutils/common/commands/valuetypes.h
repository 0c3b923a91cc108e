#pragma once

#include <complex>
#include <concepts>

#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"

/// The type codes of published values.
enum KTValueType : int {
    kTypeNone = 0,
    kTypeBool = 1,
    kTypeChar = 2,
    kTypeShort = 3,
    kTypeInt = 4,
    kTypeFloat = 5,
    kTypeDouble = 6,
    kTypeComplex = 7,
    kTypeCharArray = 8,
    kTypeString = 9,
    kTypeObject = 10,
    kTypeIntParameter = 11,
    kTypeFloatParameter = 12,
    kTypeDoubleParameter = 13,
    kTypeComplexParameter = 14,
    kTypeFunction = 15,
};

template <class T>
inline constexpr KTValueType kValueTypeOf = std::derived_from<T, KTObject> ? kTypeObject : kTypeNone;
// clang-format off
template <> inline constexpr KTValueType kValueTypeOf<bool> = kTypeBool;
template <> inline constexpr KTValueType kValueTypeOf<char> = kTypeChar;
template <> inline constexpr KTValueType kValueTypeOf<short> = kTypeShort;
template <> inline constexpr KTValueType kValueTypeOf<int> = kTypeInt;
template <> inline constexpr KTValueType kValueTypeOf<float> = kTypeFloat;
template <> inline constexpr KTValueType kValueTypeOf<double> = kTypeDouble;
template <> inline constexpr KTValueType kValueTypeOf<std::complex<double>> = kTypeComplex;
template <> inline constexpr KTValueType kValueTypeOf<KTString> = kTypeString;
template <> inline constexpr KTValueType kValueTypeOf<ktParameter<int>> = kTypeIntParameter;
template <> inline constexpr KTValueType kValueTypeOf<ktParameter<float>> = kTypeFloatParameter;
template <> inline constexpr KTValueType kValueTypeOf<ktParameter<double>> = kTypeDoubleParameter;
template <> inline constexpr KTValueType kValueTypeOf<ktParameter<std::complex<double>>> = kTypeComplexParameter;
// clang-format on

template <class T>
concept Publishable = (kValueTypeOf<T> != kTypeNone);

/// The address under which a value is published. That of an object is always the address of its KTObject part.
template <Publishable T>
void* PublishedAddress(T* value) {
    if constexpr (kValueTypeOf<T> == kTypeObject) {
        return static_cast<KTObject*>(value);
    } else {
        return value;
    }
}

/// Reads a value of the given type code as a T: bool, char, short, int, float, double, complex or KTString.
/// Only widening is allowed; anything else is an internal fault and leaves `out` as it is.
template <class T>
void SafeCast(T& out, void* value, int type);

/// The value as a statement prints it; "????" and false for null and for a type without text.
bool ToString(KTString& out, void* value, int type);
/// "INTEGER", "FLOAT" and so on, as help shows it.
const char* TypeName(int type);
