#pragma once

// Pieces that the records of several circuit objects have.

#include "common/files/textblock.h"
#include "common/records/recordline.h"

/// Cuts the next block out of a record. When there is none, `complaint` is reported as a syntax error.
inline bool LoadNestedBlock(TextBlock& in, TextBlock& nested, const char* complaint) {
    return (!in.EOB() && nested.LoadBlock(in)) || ktRefuseLine("%s", complaint);
}

/// Appends the block that `write` makes of a part, such as &TDsignal::Write of a signal.
void AppendBlock(FBuff& out, const auto& part, auto write) {
    TextBlock block;
    std::invoke(write, part, block);
    out.Append(block);
}
