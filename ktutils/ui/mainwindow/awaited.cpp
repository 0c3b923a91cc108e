// Lets nodes and projects close until the block editor has arrived; this file goes when it has.

#include "ui/nodes/ktblockeditor.h"

[[gnu::weak]] bool ktGlobalBlockEditorFrame::RemoveBlock(ktProjectNode*) {
    return false;
}

[[gnu::weak]] bool ktGlobalBlockEditorFrame::CloseFrame() {
    return true;
}
