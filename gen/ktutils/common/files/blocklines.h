#pragma once

#include <string>
#include <string_view>

class TextBlock;

/// 1 for a line that opens a text block, -1 for one that closes a text block, else 0.
int ktNestingStep(std::string_view line);
/// The block's text as if it stood at the left margin, so that text which is kept does not move further in with each
/// save.
std::string ktUnindented(const TextBlock& block);
