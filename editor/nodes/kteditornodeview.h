#pragma once

#include "ui/nodes/frameview.h"

class ktEditorFrame;

/// Opens and closes the editor window of an editor node.
class ktEditorNodeView : public ktFrameNodeView {
    KT_DECLARE_CLASS(ktEditorNodeView)
public:
    bool Display() override;
    /// Null while the window is closed.
    ktEditorFrame* GetEditorFrame() const;

protected:
    /// Only constructs the window; the view binds it to the node, builds and shows it.
    virtual ktEditorFrame* NewEditorFrame(wxWindow* parent) = 0;

private:
    wxFrame* CreateFrame(wxWindow* parent) final;
};
