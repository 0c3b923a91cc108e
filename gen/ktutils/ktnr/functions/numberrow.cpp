#include "ktnr/functions/numberrow.h"

#include "common/text/numbertext.h"
#include "common/text/taketext.h"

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
