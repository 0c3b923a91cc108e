#pragma once

#include "common/errors/kterror.h"
#include "ui/projects/nodeclipboard.h"

/// Hands the text block of the node clipboard to `read`, which answers whether it took it. False, with the reason in
/// `error`, when there is none or it was refused.
bool ReadClipboardBlock(auto read) {
    TextBlock block;
    ktGetBlockFromLocalClipboard(block);
    if (!block.Loaded())
        error.set("Unable to get text block from the clipboard!\n");
    else if (read(block))
        return true;
    else
        error.append("Failed to read text block in the clipboard!\n");
    return false;
}
