#pragma once

// How a published command refuses a call. The message that the caller sees goes on with the arguments that help shows.

#include <limits>

#include "common/commands/ktcommandargs.h"
#include "common/commands/valuelimits.h"

/// Records the reason, unless an error is pending.
void ktRefuseCall(TextView reason);

inline constexpr int kAnyCount = std::numeric_limits<int>::max();
/// Refuses any other number of arguments, and is false then.
bool ktCheckCount(const KTCommandArgList& call, int least, int most);
inline bool ktCheckCount(const KTCommandArgList& call, int count) {
    return ktCheckCount(call, count, count);
}

// False for an argument that the command cannot take; the refusal names it, and what would do.

/// A position, from 1, in a list of so many things: "there is no layer 9, only 1 to 3".
bool ktCheckIndex(TextView kind, int index, int count);
/// The name is the one that help shows: "sizez must be greater than 0, not -1".
bool ktCheckArgument(TextView name, double value, const ktLimits& limits);

/// The code of `error` until the arguments have been added.
inline constexpr int kErrorRefusedCall = 510;
