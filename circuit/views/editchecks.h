#pragma once

// What the copy behind a property sheet must pass before its differences become statements. Each check answers the
// message for the user: empty when all is well, or as it was.

#include "common/text/ktstring.h"

class VqGeneralJoin;
class VqPowerSplitter;
class VqWGSection;

/// The numbers of ports stay while something sits on a port.
KTString VqCheckPortCounts(const VqGeneralJoin& join, const VqGeneralJoin& copy);
/// The number of contacts stays while one is driven or wired.
KTString VqCheckContactCount(const VqWGSection& section, const VqWGSection& copy);
/// No splitter without gain has a reflection coupling strictly between its coupling c and 1 - c.
KTString VqCheckCouplings(const VqPowerSplitter& splitter, const VqPowerSplitter& copy);
