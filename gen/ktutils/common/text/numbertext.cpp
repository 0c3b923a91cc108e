#include "common/text/numbertext.h"

#include "common/text/ascii.h"
#include "common/text/taketext.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <string>
#include <utility>

namespace {

bool IsSign(char c) {
    return c == '+' || c == '-';
}

char CharAt(std::string_view text, std::size_t position) {
    return position < text.size() ? text[position] : '\0';
}

std::size_t EndOfDigits(std::string_view text, std::size_t position) {
    while (IsAsciiDigit(CharAt(text, position))) ++position;
    return position;
}

/// 0 when the text does not begin with one.
std::size_t MantissaLength(std::string_view text) {
    const std::size_t first = IsSign(CharAt(text, 0));
    const std::size_t point = EndOfDigits(text, first);
    const bool hasPoint = CharAt(text, point) == '.';
    const std::size_t end = hasPoint ? EndOfDigits(text, point + 1) : point;
    return end - first > hasPoint ? end : 0;
}

/// 0 when the text does not begin with a complete one.
std::size_t ExponentLength(std::string_view text, ExponentLetters letters) {
    const char letter = ToAsciiLower(CharAt(text, 0));
    if (letter != 'e' && !(letter == 'd' && letters == ExponentLetters::eOrD)) return 0;
    const std::size_t first = 1 + IsSign(CharAt(text, 1));
    const std::size_t end = EndOfDigits(text, first);
    return end > first ? end : 0;
}

/// For the forms that from_chars does not take whole: a plus sign, a "d" exponent, a value out of range.
double ConvertUnusual(std::string number, std::size_t mantissaLength) {
    if (mantissaLength < number.size()) number[mantissaLength] = 'e';
    return std::strtod(number.c_str(), nullptr);
}

void SkipSpace(std::string_view& text) {
    text = WithoutLeadingSpace(text);
}

bool TakeCharacter(std::string_view& text, char c) {
    if (!text.starts_with(c)) return false;
    text.remove_prefix(1);
    return true;
}

/// Takes white space and a number off the front of the text. A number that T cannot hold is none.
template <std::floating_point T>
std::optional<T> TakeNumber(std::string_view& text) {
    SkipSpace(text);
    const auto number = ScanDecimal(text);
    if (!number || std::isinf(static_cast<T>(number->value))) return std::nullopt;
    text.remove_prefix(number->length);
    return static_cast<T>(number->value);
}

template <std::integral T>
std::optional<T> TakeNumber(std::string_view& text) {
    SkipSpace(text);
    if (IsAsciiDigit(CharAt(text, 1))) TakeCharacter(text, '+');
    T value;
    const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (fault != std::errc()) return std::nullopt;
    text.remove_prefix(end - text.data());
    return value;
}

template <class T>
T Convert(std::string_view text, int& failed) {
    const std::optional<T> value = TakeNumber<T>(text);
    failed = !value;
    return value.value_or(0);
}

template <class T>
T Convert(std::string_view text) {
    return TakeNumber<T>(text).value_or(0);
}

template <class T>
KTString WriteLossless(T value, const char* preferredFormat) {
    constexpr int kAlwaysEnough = std::numeric_limits<T>::max_digits10;
    KTString text = ktFormat(preferredFormat, value);
    for (int digits = std::numeric_limits<T>::digits10 + 1; digits <= kAlwaysEnough; ++digits) {
        std::string_view written = text;
        if (TakeNumber<T>(written) == value) break;
        text = ktFormat("%.*g", digits, value);
    }
    return text;
}

/// One "%..." of a scanf format.
struct Conversion {
    std::string_view whole;
    std::string_view size;  ///< "l", "hh", ...
    std::size_t width = std::string_view::npos;
    bool stores = true;
    char letter = 0;
    bool isBeforeComma = false;
};

Conversion TakeConversion(std::string_view& format) {
    const std::string_view start = format;
    Conversion conversion;
    TakeCharacter(format, '%');
    conversion.stores = !TakeCharacter(format, '*');
    if (IsAsciiDigit(CharAt(format, 0))) conversion.width = TakeNumber<std::size_t>(format).value_or(0);
    conversion.size = format.substr(0, format.find_first_not_of("hlLjztm"));
    format.remove_prefix(conversion.size.size());
    conversion.letter = CharAt(format, 0);

    std::size_t last = 0;
    if (conversion.letter == '[') last = format.find(']', CharAt(format, 1) == '^' ? 3 : 2);
    format.remove_prefix(last < format.size() ? last + 1 : format.size());
    conversion.whole = start.substr(0, start.size() - format.size());
    conversion.isBeforeComma = WithoutLeadingSpace(format).starts_with(',');
    return conversion;
}

template <class T>
bool ScanNumber(std::string_view& text, const Conversion& conversion, void* target) {
    SkipSpace(text);
    std::string_view field = text.substr(0, conversion.width);
    const std::optional<T> value = TakeNumber<T>(field);
    const std::string_view rest = text.substr(field.data() - text.data());
    if (!value || (IsDecimalComma(rest) && !conversion.isBeforeComma)) return false;
    if (target) *static_cast<T*>(target) = *value;
    text = rest;
    return true;
}

/// The text must run up to a NUL.
bool ScanWithCLibrary(std::string_view& text, const Conversion& conversion, void* target) {
    const std::string format = std::string(conversion.whole) + "%n";
    int taken = -1;
    if (target)
        std::sscanf(text.data(), format.c_str(), target, &taken);
    else
        std::sscanf(text.data(), format.c_str(), &taken);
    if (taken < 0) return false;
    text.remove_prefix(taken);
    return true;
}

bool ScanField(std::string_view& text, const Conversion& conversion, void* target) {
    if (std::string_view("feEgG").find(conversion.letter) != std::string_view::npos) {
        if (conversion.size == "L") return ScanNumber<long double>(text, conversion, target);
        if (conversion.size.empty() && target) return ScanNumber<float>(text, conversion, target);
        return ScanNumber<double>(text, conversion, target);
    }
    if (conversion.letter == 'd' && conversion.size.empty()) return ScanNumber<int>(text, conversion, target);
    return ScanWithCLibrary(text, conversion, target);
}

}  // namespace

std::optional<ScannedNumber<double>> ScanDecimal(std::string_view text, ExponentLetters letters) {
    const std::size_t mantissa = MantissaLength(text);
    if (mantissa == 0) return std::nullopt;
    const std::size_t length = mantissa + ExponentLength(text.substr(mantissa), letters);

    double value = 0;
    const auto [end, fault] = std::from_chars(text.data(), text.data() + length, value);
    if (fault != std::errc() || end != text.data() + length)
        value = ConvertUnusual(std::string(text.substr(0, length)), mantissa);
    if (std::isinf(value)) return std::nullopt;
    return ScannedNumber<double>{value, length};
}

int ktScan(const char* text, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int stored = ktScanV(text, format, arguments);
    va_end(arguments);
    return stored;
}

int ktScanV(const char* text, const char* format, va_list arguments) {
    const TextView whole = text;
    std::string_view rest = whole;
    int stored = 0;
    for (std::string_view directives = format; !directives.empty();) {
        bool matched = true;
        if (IsAsciiSpace(directives[0])) {
            SkipSpace(directives);
            SkipSpace(rest);
        } else if (directives[0] != '%') {
            matched = TakeCharacter(rest, directives[0]);
            directives.remove_prefix(1);
        } else {
            const Conversion conversion = TakeConversion(directives);
            void* target = conversion.stores && conversion.letter != '%' ? va_arg(arguments, void*) : nullptr;
            if (conversion.letter == 'n') {
                if (target) *static_cast<int*>(target) = static_cast<int>(whole.size() - rest.size());
                continue;
            }
            if (conversion.letter != 'c' && conversion.letter != '[') SkipSpace(rest);
            matched = ScanField(rest, conversion, target);
            stored += matched && target;
        }
        if (!matched) return stored == 0 && rest.empty() ? EOF : stored;
    }
    return stored;
}

KTString LosslessText(double value, const char* preferredFormat) {
    return WriteLossless(value, preferredFormat);
}

KTString LosslessText(float value, const char* preferredFormat) {
    return WriteLossless(value, preferredFormat);
}

double atoD(TextView text, int& failed) {
    return Convert<double>(text, failed);
}

float atoF(TextView text, int& failed) {
    return Convert<float>(text, failed);
}

int atoI(TextView text, int& failed) {
    return Convert<int>(text, failed);
}

long atoL(TextView text, int& failed) {
    return Convert<long>(text, failed);
}

std::complex<double> atoCx(TextView text, int& failed) {
    const auto real = TakeCharacter(text, '(') ? TakeNumber<double>(text) : std::nullopt;
    const auto imaginary = real && TakeCharacter(text, ',') ? TakeNumber<double>(text) : std::nullopt;
    failed = !imaginary;
    return imaginary ? std::complex(*real, *imaginary) : 0.0;
}

int hexatoI(TextView text, int& failed) {
    failed = 0;
    return hexatoI(text);
}

long hexatoL(TextView text, int& failed) {
    failed = 0;
    return hexatoL(text);
}

double atoD(TextView text) {
    return Convert<double>(text);
}

float atoF(TextView text) {
    return Convert<float>(text);
}

int atoI(TextView text) {
    return Convert<int>(text);
}

long atoL(TextView text) {
    return Convert<long>(text);
}

int hexatoI(TextView text) {
    return static_cast<int>(hexatoL(text));
}

long hexatoL(TextView text) {
    return std::strtol(std::string(text).c_str(), nullptr, 16);
}

KTString numtoA(int value) {
    return std::to_string(value);
}

KTString numtoA(long value) {
    return std::to_string(value);
}

KTString numtoA(double value) {
    return ktFormat("%.16lg", value);
}

KTString numtoA(float value) {
    return ktFormat("%g", value);
}

KTString numtoA(const std::complex<double>& value) {
    return ktFormat("(%.16lg,%.16lg)", value.real(), value.imag());
}

KTString hexnumtoA(int value) {
    return ktFormat("%x", static_cast<unsigned>(value));
}

KTString hexnumtoA(long value) {
    return std::in_range<int>(value) ? hexnumtoA(static_cast<int>(value)) : ktFormat("%lx", value);
}

KTString int_to_str(int value) {
    return numtoA(value);
}

KTString dtoa(double value) {
    return LosslessText(value);
}

template <class T>
KTString ktNumberToString(T value) {
    if constexpr (std::is_integral_v<T>)
        return int_to_str(value);
    else if constexpr (std::is_floating_point_v<T>)
        return ktFormat("%.8g", value);
    else
        return ktFormat("(%.8g, %.8g)", value.real(), value.imag());
}

template <class T>
KTString ktWriteNumber(T value) {
    if constexpr (std::is_integral_v<T>)
        return int_to_str(value);
    else if constexpr (std::is_floating_point_v<T>)
        return LosslessText(value);
    else
        return "(" + LosslessText(value.real()) + ", " + LosslessText(value.imag()) + ")";
}

template KTString ktNumberToString(int);
template KTString ktNumberToString(float);
template KTString ktNumberToString(double);
template KTString ktNumberToString(std::complex<double>);
template KTString ktWriteNumber(int);
template KTString ktWriteNumber(float);
template KTString ktWriteNumber(double);
template KTString ktWriteNumber(std::complex<double>);
