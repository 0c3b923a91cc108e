#pragma once

// What the section models and their records share.

#include "common/errors/kterror.h"
#include "common/files/textblock.h"

class UserDefFunction;

/// Names a function of the contact voltage and marks it unprepared. The texts are not owned.
void LabelVoltageFunction(UserDefFunction& function, const char* title, const char* valueName, const char* valueUnit);

/// Appends the block that `model.WriteTB(block, arguments...)` writes.
bool AppendModelBlock(FBuff& out, auto& model, const auto&... arguments) {
    TextBlock block;
    if (!model.WriteTB(block, arguments...)) return false;
    out.Append(block);
    return true;
}

/// Has the model read the block that comes next; false also when none comes.
bool ReadModelBlock(FBuff& in, auto& model) {
    TextBlock block;
    return block.LoadBlock(in) && model.ReadTB(block);
}

/// Reports that a block of this type is damaged, and answers false.
inline bool RefuseModelBlock(const char* type) {
    wlprintf("Syntax error in textblock %s\n", type);
    error.code = kErrorSyntax;
    return false;
}

/// Records that the block lacks values, and answers false.
inline bool RefuseShortBlock(const TextBlock& block) {
    error.set("data missing in block beginning \"%s\"", block.getHeader());
    return false;
}
