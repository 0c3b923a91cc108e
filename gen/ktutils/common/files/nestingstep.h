#pragma once

#include <string_view>

/// 1 for a line that opens a text block, -1 for one that closes a text block, else 0.
int ktNestingStep(std::string_view line);
