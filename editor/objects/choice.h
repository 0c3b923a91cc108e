#pragma once

#include "common/commands/valuelimits.h"

/// The codes that one variable may have.
struct ktChoice {
    int first;
    int last;
};

/// Publishes a code that statements cannot take out of its range: its record could not be read again.
inline void ktPublishChoice(KTObject& object, const char* name, int& code, const ktChoice& choice,
                            const char* description) {
    const ktLimits limits{static_cast<double>(choice.first), static_cast<double>(choice.last)};
    ktPublishInRange(object, name, code, limits, description);
}
