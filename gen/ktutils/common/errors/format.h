#pragma once

// For the sources of this folder only.

#include <cstdarg>
#include <string>
#include <string_view>

#include "common/text/ktstring.h"
#include "common/text/utf8.h"

/// Declares the string `text` from the printf format and the variable arguments of the function it stands in.
#define KT_FORMAT_ARGUMENTS(text, format)                        \
    va_list arguments;                                           \
    va_start(arguments, format);                                 \
    const std::string text = ktFormatV(format, arguments).Str(); \
    va_end(arguments)

inline std::string CutTo(std::string_view text, std::size_t bytes) {
    return std::string(Utf8Prefix(text, bytes));
}
