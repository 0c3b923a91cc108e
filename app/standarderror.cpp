#include "app/standarderror.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "common/text/ktstring.h"

void TellStandardError(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::fputs("Trelion: ", stderr);
    std::vfprintf(stderr, format, arguments);
    va_end(arguments);
}

void ExitWithStandardError(const char* text, int status) {
    WarnStandardError(text);
    std::exit(status);
}

void WarnStandardError(const char* text) {
    TellStandardError("%s\n", std::string(Trimmed(text)).c_str());
}

bool RefuseOnStandardError(int /*kind*/, const char* text) {
    WarnStandardError(text);
    return false;
}
