#pragma once

#include <type_traits>

#include "common/commands/valuetypes.h"
#include "common/parameters/ktparameter.h"

/// The characters of a published C string.
struct CharArray {
    char* characters;
};

template <class T>
concept ParameterValue = (kValueTypeOf<T> >= kTypeIntParameter && kValueTypeOf<T> <= kTypeComplexParameter);

/// Calls a visitor with the value under its own type, and returns its answer; false for a type code without values.
template <class Visitor>
bool VisitValue(void* value, int type, Visitor visit) {
    using Complex = std::complex<double>;
    CharArray charArray{static_cast<char*>(value)};
    switch (type) {
        case kTypeBool: return visit(*static_cast<bool*>(value));
        case kTypeChar: return visit(*static_cast<char*>(value));
        case kTypeShort: return visit(*static_cast<short*>(value));
        case kTypeInt: return visit(*static_cast<int*>(value));
        case kTypeFloat: return visit(*static_cast<float*>(value));
        case kTypeDouble: return visit(*static_cast<double*>(value));
        case kTypeComplex: return visit(*static_cast<Complex*>(value));
        case kTypeCharArray: return visit(charArray);
        case kTypeString: return visit(*static_cast<KTString*>(value));
        case kTypeObject: return visit(*static_cast<KTObject*>(value));
        case kTypeIntParameter: return visit(*static_cast<ktParameter<int>*>(value));
        case kTypeFloatParameter: return visit(*static_cast<ktParameter<float>*>(value));
        case kTypeDoubleParameter: return visit(*static_cast<ktParameter<double>*>(value));
        case kTypeComplexParameter: return visit(*static_cast<ktParameter<Complex>*>(value));
        default: return false;
    }
}
