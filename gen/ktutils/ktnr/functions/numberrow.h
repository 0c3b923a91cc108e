#pragma once

// Numbers that stand in a row, with white space between them.

#include <span>
#include <string_view>

#include "common/text/ktstring.h"

/// Removes numbers from the front of the text to fill all of `values`; false when the text has too few.
bool TakeNumbers(std::string_view& text, std::span<double> values);

/// Each value with seven digits, or more where it needs them to read back equal, and a blank behind it.
KTString NumberRowText(std::span<const double> values, const char* format = "%.7g");
