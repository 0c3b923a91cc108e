#pragma once

#include "common/errors/kterror.h"

/// Records why a device cannot run, as error.set does, and is false.
#define TD_REFUSE(...) (error.set(__VA_ARGS__), false)
