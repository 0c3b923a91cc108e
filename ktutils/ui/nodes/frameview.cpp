#include "ui/nodes/frameview.h"

#include <wx/dialog.h>

#include <vector>

#include "common/process/ktrun.h"
#include "ui/application/ktapp.h"
#include "ui/mainwindow/useractions.h"
#include "ui/toolkit/messagepump.h"
#include "ui/toolkit/modalwatch.h"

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

/// Windows that belong to this one do not hide with it. A dialog stays: hidden, a modal one would never end.
void HideOwnedWindows(const wxWindow& owner) {
    for (wxWindow* child : owner.GetChildren()) {
        if (dynamic_cast<wxDialog*>(child)) continue;
        HideOwnedWindows(*child);
        if (child->IsTopLevel()) child->Hide();
    }
}

/// A command of the window, or of one that belongs to it, may be what calculates: it must find them when it returns.
void DestroyAfterCalculation(wxFrame& frame) {
    if (running == 0) {
        frame.Destroy();
        return;
    }
    HideOwnedWindows(frame);
    // Not skipped: the window has let go of its node, and does no work at idle time any more.
    frame.Bind(wxEVT_IDLE, [&frame](wxIdleEvent&) {
        if (running == 0 && ktGetMessagePumpDepth() == 0 && !ktIsModalDialogOpen()) frame.Destroy();
    });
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
    DestroyAfterCalculation(frame);
}
