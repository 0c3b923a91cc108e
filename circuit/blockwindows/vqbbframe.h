#pragma once

#include "circuit/blockwindows/vqbbnodeframe.h"
#include "ui/nodes/frameview.h"

class VqBBPortsPanel;
class VqBBSettingsPanel;
class VqBBVariablePanel;

class VqBBView : public ktFrameNodeView {
    KT_DECLARE_CLASS(VqBBView)
protected:
    wxFrame* CreateFrame(wxWindow* parent) override;
};

/// The window of a building block, with pages for its settings, variables and ports. The last two follow the block at
/// idle time, unless something is being typed there.
class VqBBFrame : public VqBBNodeFrame, private ktEventListener {
public:
    static constexpr int kIdNotebook = 106;

    VqBBFrame(ktNodeView* view, wxWindow* parent);

    bool CommitEdit() override;

private:
    void OnEvent(ktEvent& event, int datum) override;

    VqBBSettingsPanel* settings_;
    VqBBVariablePanel* variables_;
    VqBBPortsPanel* ports_;

    wxDECLARE_ABSTRACT_CLASS(VqBBFrame);
};
