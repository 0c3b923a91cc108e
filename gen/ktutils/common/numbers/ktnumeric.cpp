#include "common/numbers/ktnumeric.h"

#include <cfloat>
#include <limits>
#include <optional>
#include <string_view>

#include "common/containers/list.h"
#include "common/text/numbertext.h"

namespace {

struct SimpleMantissa {
    double below;
    double value;
};

constexpr SimpleMantissa kSimpleMantissas[] = {{1.1, 1}, {1.35, 1.2}, {1.75, 1.5}, {2.25, 2}, {2.75, 2.5},
                                               {3.5, 3}, {4.5, 4},    {5.5, 5},    {7, 6},    {9, 8}};

double PowerOfTen(int exponent) {
    return exponent < 0 ? 1 / std::pow(10.0, -exponent) : std::pow(10.0, exponent);
}

std::string_view WithoutBlanks(std::string_view text) {
    while (text.starts_with(' ')) text.remove_prefix(1);
    while (text.ends_with(' ')) text.remove_suffix(1);
    return text;
}

/// Removes the first character if it is one of `characters`.
bool SkipOne(std::string_view& text, std::string_view characters) {
    if (text.empty() || characters.find(text.front()) == std::string_view::npos) return false;
    text.remove_prefix(1);
    return true;
}

/// Returns the value of the digits removed, cut off at a figure beyond every exponent.
int SkipDigits(std::string_view& text) {
    constexpr int kBeyondEveryExponent = 100000;
    int value = 0;
    for (const char* digit = text.data(); SkipOne(text, "0123456789"); ++digit)
        value = std::min(value * 10 + (*digit - '0'), kBeyondEveryExponent);
    return value;
}

/// Digits may be missing on both sides of the point and after the "e"; they count as 0.
bool IsOneNumber(std::string_view text) {
    SkipOne(text, "+-");
    const std::size_t lengthWithMantissa = text.size();
    SkipDigits(text);
    if (SkipOne(text, ".")) SkipDigits(text);
    if (text.size() == lengthWithMantissa) return false;

    if (SkipOne(text, "eE")) {
        const bool negative = text.starts_with('-');
        SkipOne(text, "+-");
        if (SkipDigits(text) > DBL_MAX_10_EXP && !negative) return false;
    }
    return text.empty();
}

std::optional<double> ParseReal(std::string_view text) {
    text = WithoutBlanks(text);
    if (!IsOneNumber(text)) return std::nullopt;
    if (const auto number = ScanDecimal(text)) return number->value;

    const bool isLonePoint = text.find_first_of("0123456789") >= text.find_first_of("eE");
    return isLonePoint ? std::optional(0.0) : std::nullopt;
}

std::optional<Complex> ParseComplex(std::string_view text) {
    text = WithoutBlanks(text);
    if (!text.starts_with('(')) return ParseReal(text);

    const std::size_t comma = text.find(',');
    if (comma == std::string_view::npos || !text.ends_with(')')) return std::nullopt;
    text.remove_suffix(1);
    const auto real = ParseReal(text.substr(1, comma - 1));
    const auto imaginary = ParseReal(text.substr(comma + 1));
    if (!real || !imaginary) return std::nullopt;
    return Complex(*real, *imaginary);
}

}  // namespace

double ktRoundToSimpleNumber(double x) {
    if (DoubleIsZero(x)) return 0;
    if (!std::isfinite(x)) return x;

    constexpr double kAllowance = 1e-12;
    const double logarithm = std::log10(std::abs(x));
    const int exponent = static_cast<int>(std::floor(logarithm + logarithm * kAllowance));
    const double mantissa = std::pow(10.0, logarithm - exponent);
    for (const SimpleMantissa& simple : kSimpleMantissas)
        if (mantissa < simple.below) return std::copysign(simple.value * PowerOfTen(exponent), x);
    return std::copysign(PowerOfTen(exponent + 1), x);
}

void ktFindPrimeFactors(int n, List<int>& factors) {
    factors = {};
    for (int divisor = 2; divisor <= n / divisor; ++divisor)
        for (; n % divisor == 0; n /= divisor) factors.append(divisor);
    if (n != 1) factors.append(n);
}

template <class T>
bool ktStringToNumber(const KTString& text, T& value) {
    std::optional<Complex> number;
    if constexpr (std::is_same_v<T, Complex>) {
        number = ParseComplex(text.View());
    } else {
        const auto real = ParseReal(text.View());
        using Limits = std::numeric_limits<T>;
        if (real && *real >= Limits::lowest() && *real <= Limits::max()) number = *real;
    }
    if (number) ktComplexToNumber(*number, value);
    return number.has_value();
}

template bool ktStringToNumber(const KTString&, int&);
template bool ktStringToNumber(const KTString&, float&);
template bool ktStringToNumber(const KTString&, double&);
template bool ktStringToNumber(const KTString&, Complex&);
