#pragma once

#include <optional>
#include <string>
#include <string_view>

class FBuff;
class TextBlock;

/// 1 for a line that opens a text block, -1 for one that closes a text block, else 0.
int ktNestingStep(std::string_view line);
bool ktIsBlankOrComment(std::string_view line);
/// Cuts out the block that the next line begins. Nothing, and the position stays, when it begins none.
std::optional<TextBlock> ktTakeBlock(FBuff& source);
/// "name = value". With a blank behind them the names "begin" and "end" would open or close a block.
std::string ktDefinitionText(std::string_view name, std::string_view value);
/// The block's text as if it stood at the left margin, so that text which is kept does not move further in with each
/// save.
std::string ktUnindented(const TextBlock& block);
