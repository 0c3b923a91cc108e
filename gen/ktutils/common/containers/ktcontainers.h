#pragma once

// All containers at once. Each also has a header of its own.

#include "common/containers/arrays.h"
#include "common/containers/chunkedarray.h"
#include "common/containers/garbagecollector.h"
#include "common/containers/list.h"
#include "common/containers/points.h"
