#pragma once

#include "common/text/ktstring.h"

/// As much of a text of any length as an error message should quote.
KTString Excerpt(TextView text);
