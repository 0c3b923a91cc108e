#include "ktnr/functions/numberrow.h"

#include "common/text/ascii.h"
#include "common/text/numbertext.h"

std::optional<double> TakeNumber(std::string_view& text) {
    while (!text.empty() && IsAsciiSpace(text.front())) text.remove_prefix(1);
    const auto number = ScanDecimal(text);
    if (!number) return std::nullopt;
    text.remove_prefix(number->length);
    return number->value;
}

bool TakeNumbers(std::string_view& text, std::span<double> values) {
    for (double& value : values) {
        const auto number = TakeNumber(text);
        if (!number) return false;
        value = *number;
    }
    return true;
}

KTString NumberRowText(std::span<const double> values, const char* format) {
    KTString row;
    for (double value : values) row.Append(LosslessText(value, format)).Append(' ');
    return row;
}
