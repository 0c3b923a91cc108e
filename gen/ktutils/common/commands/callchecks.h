#pragma once

// How a published command refuses a call. The message that the caller sees goes on with the arguments that help shows.

#include <limits>

#include "common/commands/ktcommandargs.h"

/// Records the reason, unless an error is pending.
void ktRefuseCall(TextView reason);

inline constexpr int kAnyCount = std::numeric_limits<int>::max();
/// Refuses any other number of arguments, and is false then.
bool ktCheckCount(const KTCommandArgList& call, int least, int most);
inline bool ktCheckCount(const KTCommandArgList& call, int count) {
    return ktCheckCount(call, count, count);
}

/// The code of `error` until the arguments have been added.
inline constexpr int kErrorRefusedCall = 510;
