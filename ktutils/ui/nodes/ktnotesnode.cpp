/*
 * Stores a notes node as a text block under its own signature and publishes its text before the
 * rest of the project node.
 */
#include "ui/nodes/ktnotesnode.h"

KT_IMPLEMENT_CLASS(ktNotesNode, ktProjectNode)
KT_IMPLEMENT_CLASS(ktNotesNodeView, ktNodeView)

bool ktNotesNode::ReadTB(TextBlock& block) {
    if (!StartReading(block, tbSig)) return false;
    FinishReading(block);
    return true;
}

bool ktNotesNode::WriteTB(TextBlock& block) {
    StartWriting(block, tbSig);
    return FinishWriting(block);
}

void ktNotesNode::OnPublish() {
    PublishText();
    ktProjectNode::OnPublish();
}
