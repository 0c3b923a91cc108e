/*
 * Defines a text node for notes, together with its view and window; the view creates a frame
 * titled "Notes" for the node.
 */
#pragma once

#include "common/files/textblock.h"
#include "ui/nodes/frameview.h"
#include "ui/nodes/textnode.h"
#include "ui/nodes/textnodeframe.h"

/// Remarks that the user keeps with a project.
class ktNotesNode : public ktTextNode {
    KT_DECLARE_CLASS(ktNotesNode)
public:
    // ReadTB and WriteTB share this signature, so a block is read under the one it was written
    // with.
    static constexpr TBlockSig tbSig{"notesTB", 1, 0};

    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;

protected:
    void OnPublish() override;
};

class ktNotesFrame : public ktTextNodeFrame {
public:
    ktNotesFrame(ktNodeView* view, wxWindow* parent) : ktTextNodeFrame(view, parent, "Notes") {}
};

class ktNotesNodeView : public ktFrameNodeView {
    KT_DECLARE_CLASS(ktNotesNodeView)
protected:
    wxFrame* CreateFrame(wxWindow* parent) override { return new ktNotesFrame(this, parent); }
};
