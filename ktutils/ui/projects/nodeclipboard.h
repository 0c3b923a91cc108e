#pragma once

// The node clipboard: one text block of any type, and the path of the node that was copied last. The block can travel
// over the system clipboard as plain text.

#include "common/files/textblock.h"
#include "ui/projects/nodelink.h"

/// The node whose block is on the clipboard, with its project. Both may be gone by now.
struct ktCopiedNode {
    TextBlock block;
    ktNodeLink node;
    ktNodeLink project;
    KTString folder;  ///< of the project's file
};
/// Empty when the block is of another origin.
const ktCopiedNode& ktGetCopiedNode();
void ktSetCopiedNode(ktCopiedNode copied);

bool ktCopyBlockToLocalClipboard(const TextBlock& block);
/// An empty block when nothing was copied.
bool ktGetBlockFromLocalClipboard(TextBlock& block);
/// Empties the block and the path; the system clipboard keeps what it has.
void ktClearClipboard();

/// False for null and for the project manager.
bool ktCopyPrjNodeRefToClipboard(const ktProjectNode* node);
/// The node that has the remembered path now, or null.
ktProjectNode* ktGetPrjNodeRefFromClipboard();
/// The remembered path itself; empty for none.
KTString ktGetClipboardNodePath();
void ktSetClipboardNodePath(const KTString& path);

/// Puts the block, unless it is empty, on the system clipboard. The result is always false.
bool ktExportCB();
/// Loads the block from the system clipboard's text, as ktLoadIntoBlock does. False also when there is no text.
bool ktImportCB();
/// The block on the system clipboard; an empty one when other text, or none, lies there.
TextBlock ktReadSystemClipboard();
/// Copies to the node clipboard, then exports.
bool ktCopyBlockToClipboard(const TextBlock& block);
/// Imports, then copies from the node clipboard.
bool ktGetBlockFromClipboard(TextBlock& block);

/// The type name stays the block's own.
inline TBlockSig ktGetBlockSignature(const TextBlock& block) {
    return {block.getType(), block.getMajorVer(), block.getMinorVer()};
}
inline bool ktGetBlockSignature(const TextBlock& block, TBlockSig& sig) {
    sig = ktGetBlockSignature(block);
    return true;
}

/// False when `error` is set afterwards. A text that does not begin with a block leaves the block as it was.
bool ktLoadIntoBlock(TextBlock& block, TextView text);
/// Makes each CR LF an LF.
KTString ktConvertFromClipboardFormat(TextView text);
