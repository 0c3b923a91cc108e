#include "app/standarderror.h"

#include <cstdarg>
#include <cstdio>

void TellStandardError(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::fputs("Trelion: ", stderr);
    std::vfprintf(stderr, format, arguments);
    va_end(arguments);
}
