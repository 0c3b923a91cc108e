#pragma once

// Pieces that the records of several circuit objects have.

#include "common/files/textblock.h"
#include "common/records/recordline.h"

class Instrument;

/// Cuts the next block out of a record. When there is none, `complaint` is reported as a syntax error.
inline bool LoadNestedBlock(TextBlock& in, TextBlock& nested, const char* complaint) {
    return (!in.EOB() && nested.LoadBlock(in)) || ktRefuseLine("%s", complaint);
}

/// The line "label: settings". A line that is missing leaves the instrument as it is, and gives false.
void WriteInstrumentLine(FBuff& out, const char* label, const Instrument& instrument);
bool ReadInstrumentLine(TextBlock& in, Instrument& instrument);
