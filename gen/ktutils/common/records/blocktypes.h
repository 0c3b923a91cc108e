#pragma once

class TextBlock;

/// A type that no record has is a damaged name: it is reported with SyntaxErr, and gives false.
bool ktCheckIsKnown(const TextBlock& block, const char* readerName);
/// The same for readers that pass over blocks which do not belong where they stand. What is in those is lost at the
/// next saving, and that is reported too. An object of a document is refused: it stands there when an "end" comes too
/// late.
bool ktCheckBlockType(const TextBlock& block, const char* readerName);
/// Refuses the line that `block` has last read, where only blocks are expected. Blank lines and comments may stand
/// anywhere.
bool ktCheckStrayLine(const TextBlock& block, const char* readerName);
/// For a reader that has come to the end of its record, with all it needs. A line that is left over is named and passed
/// over. Refused are a block, since its text would be lost, and a doubled line, since those behind it were taken for
/// others. An older record may have lines that nobody reads any more.
bool ktCheckAllRead(const TextBlock& block, const char* readerName);
