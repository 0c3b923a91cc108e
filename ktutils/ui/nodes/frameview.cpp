#include "ui/nodes/frameview.h"

#include <wx/dialog.h>

#include <vector>

#include "ui/application/ktapp.h"
#include "ui/mainwindow/useractions.h"

namespace {

/// A window can be closed under its dialog, as by a remote client under a message box. The dialog belongs to the code
/// that runs it, further up the stack, and must not be deleted with its parent.
void ReleaseDialogs(wxFrame& frame) {
    const std::vector<wxWindow*> children(frame.GetChildren().begin(), frame.GetChildren().end());
    for (wxWindow* child : children) {
        if (!dynamic_cast<wxDialog*>(child)) continue;
        frame.RemoveChild(child);
        child->Close();
    }
}

}  // namespace

bool ktFrameNodeView::Display() {
    if (wxFrame* frame = getFrame()) {
        frame->Iconize(false);
        frame->Show();
        frame->Raise();
        return true;
    }
    setFrame(CreateFrame(TopWindow()));
    setTitle();
    if (const ktApp* app = ktApp::getInstance(); app && app->getFrameIcon().IsOk())
        getFrame()->SetIcon(app->getFrameIcon());
    getFrame()->Show();
    return true;
}

bool ktFrameNodeView::Undisplay() {
    if (wxFrame* frame = getFrame()) frame->Close(true);
    return true;
}

void ktDismissFrame(wxFrame& frame, ktNodeView* view) {
    if (view && view->getFrame() == &frame) view->setFrame(nullptr);
    ReleaseDialogs(frame);
    frame.Hide();
    frame.Destroy();
}
