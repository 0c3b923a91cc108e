#pragma once

#include "ui/nodes/frameview.h"

/// Opens the window of a script node.
class VqScriptNodeView : public ktFrameNodeView {
    KT_DECLARE_CLASS(VqScriptNodeView)
protected:
    wxFrame* CreateFrame(wxWindow* parent) override;
};
