#pragma once

// Projects in which a "begin" or "end" line is misspelt, lost or doubled. By the count of these lines, such a project
// would end too early or never. But it was written with indents, and these still show where each of its nodes begins
// and ends.

#include <string>
#include <string_view>

#include "common/files/textblock.h"

/// Loads the block of a project, which comes last in its source. In a damaged one, the sound nodes stay as they were,
/// and all other text becomes blocks that hold a ktDamagedText. Where the indents don't tell, text may be left behind
/// the project. False when its own end is missing, as in a file that was cut.
bool ktLoadProjectBlock(TextBlock& project, FBuff& source);
/// Names what stands in one line with the "end" of a block inside the project, where nothing reads it.
void ktReportTextAtEnds(const TextBlock& project);
/// The text from the position on; empty when only comments are left.
std::string_view ktTextBehind(const FBuff& buffer);

/// Text that is no block, and only travels as one to the node that keeps it.
struct ktDamagedText {
    static bool IsIn(const TextBlock& block);
    explicit ktDamagedText(const TextBlock& block);
    ktDamagedText(KTString report, std::string_view text);

    /// The name is that of the node that it was; it may be empty.
    TextBlock AsBlock(const KTString& name) const;

    KTString report;   ///< what is wrong, in one line
    std::string text;  ///< whole lines, at the left margin
};
