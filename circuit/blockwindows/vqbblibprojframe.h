#pragma once

#include "circuit/blockwindows/vqbbnodeframe.h"
#include "ui/nodes/frameview.h"

class VqVersionBox;

class VqBBLibProjView : public ktFrameNodeView {
    KT_DECLARE_CLASS(VqBBLibProjView)
protected:
    wxFrame* CreateFrame(wxWindow* parent) override;
};

/// The window of a building-block library, which sets its version number.
class VqBBLibProjFrame : public VqBBNodeFrame {
public:
    enum ControlId : int { kIdVersion = 103, kIdSetVersion };

    VqBBLibProjFrame(ktNodeView* view, wxWindow* parent);

    bool CommitEdit() override;

private:
    VqVersionBox* version_;

    wxDECLARE_ABSTRACT_CLASS(VqBBLibProjFrame);
};
