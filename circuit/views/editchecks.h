#pragma once

// What the copy behind a property sheet must pass before its differences become statements. Each check puts the values
// that it refuses back into the copy, so that the other entries still count, and answers the message for the user:
// empty when all is well.

#include "common/text/ktstring.h"

class VqGeneralJoin;
class VqPowerSplitter;
class VqWGSection;

/// The numbers of ports stay while something sits on a port.
KTString VqCheckPortCounts(const VqGeneralJoin& join, VqGeneralJoin& copy);
/// The number of contacts stays while one is driven or wired.
KTString VqCheckContactCount(const VqWGSection& section, VqWGSection& copy);
/// No splitter without gain has a reflection coupling strictly between its coupling c and 1 - c.
KTString VqCheckCouplings(const VqPowerSplitter& splitter, VqPowerSplitter& copy);
