#pragma once

class ktProjectNode;

/// The one window in which nodes are edited as text.
class ktGlobalBlockEditorFrame {
public:
    static bool EditBlock(ktProjectNode* node);
    /// False when the node has no page.
    static bool RemoveBlock(ktProjectNode* node);
    static bool CloseFrame();
};
