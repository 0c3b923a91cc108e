#pragma once

class TextBlock;

/// For readers that pass over blocks which do not belong where they stand. A type that no record has is a damaged name,
/// and what stands in the block would be lost: that is reported with SyntaxErr, and gives false.
bool ktCheckBlockType(const TextBlock& block, const char* readerName);
/// The same for the line that `block` has last read, where only blocks are expected. Blank lines and comments may stand
/// anywhere.
bool ktCheckStrayLine(const TextBlock& block, const char* readerName);
