#include "common/commands/valuetypes.h"

#include "common/commands/visitvalue.h"
#include "common/errors/kterror.h"
#include "common/text/numbertext.h"

namespace {

/// The codes of the numbers ascend from the narrowest type to the widest.
template <class From, class To>
concept Widens = Publishable<From> &&(kValueTypeOf<From> <= kValueTypeOf<To>)&&(kValueTypeOf<To> <= kTypeComplex);

template <class To, class From>
bool Widen(To& out, const From& value) {
    if constexpr (ParameterValue<From>) {
        return Widen(out, value.GetValue());
    } else if constexpr (Widens<From, To> || (std::same_as<From, KTString> && std::same_as<To, KTString>)) {
        out = static_cast<To>(value);
        return true;
    } else if constexpr (std::same_as<From, CharArray> && std::same_as<To, KTString>) {
        out = value.characters;
        return true;
    } else {
        return false;
    }
}

template <class T>
KTString TextOf(const T& value) {
    if constexpr (ParameterValue<T>)
        return value.GetExactText();
    else if constexpr (std::same_as<T, KTObject>)
        return "";
    else if constexpr (std::same_as<T, CharArray>)
        return value.characters;
    else if constexpr (std::same_as<T, KTString>)
        return value;
    else if constexpr (std::same_as<T, std::complex<double>>)
        return "(" + TextOf(value.real()) + "," + TextOf(value.imag()) + ")";
    else if constexpr (std::floating_point<T>)
        return LosslessText(value, std::same_as<T, float> ? "%g" : "%.16lg");
    else
        return numtoA(value);
}

}  // namespace

template <class T>
void SafeCast(T& out, void* value, int type) {
    if (!value || !VisitValue(value, type, [&](const auto& source) { return Widen(out, source); }))
        CodeError("SafeCast", __FILE__, __LINE__);
}

template void SafeCast(bool&, void*, int);
template void SafeCast(char&, void*, int);
template void SafeCast(short&, void*, int);
template void SafeCast(int&, void*, int);
template void SafeCast(float&, void*, int);
template void SafeCast(double&, void*, int);
template void SafeCast(std::complex<double>&, void*, int);
template void SafeCast(KTString&, void*, int);

bool ToString(KTString& out, void* value, int type) {
    const auto write = [&](const auto& source) {
        out = TextOf(source);
        return true;
    };
    if (value && VisitValue(value, type, write)) return true;
    out = "????";
    return false;
}

const char* TypeName(int type) {
    switch (type) {
        case kTypeBool:
        case kTypeShort:
        case kTypeInt:
        case kTypeIntParameter: return "INTEGER";
        case kTypeChar: return "CHARACTER";
        case kTypeFloat:
        case kTypeDouble:
        case kTypeFloatParameter:
        case kTypeDoubleParameter: return "FLOAT";
        case kTypeComplex:
        case kTypeComplexParameter: return "COMPLEX";
        case kTypeCharArray:
        case kTypeString: return "STRING";
        case kTypeObject: return "KTObject";
        case kTypeFunction: return "FUNCTION";
        default: return "<unknown type>";
    }
}
