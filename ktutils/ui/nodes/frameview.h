#pragma once

#include "ui/mainwindow/ktnodeview.h"

/// A node view that consists of one frame. A derived class names ktNodeView as the base in its class record.
class ktFrameNodeView : public ktNodeView {
public:
    bool IsDisplayed() override { return getFrame() != nullptr; }
    /// Opens the frame, or brings the open one to the front.
    bool Display() override;
    /// The frame gets a close event that it cannot veto: its last chance to store what was typed.
    bool Undisplay() override;

protected:
    /// The frame must answer its close event with ktDismissFrame.
    virtual wxFrame* CreateFrame(wxWindow* parent) = 0;
};

/// Takes the frame from its view, which may be null, hides it, and destroys it once no calculation runs. Dialogs that
/// are open on it are cancelled.
void ktDismissFrame(wxFrame& frame, ktNodeView* view);
