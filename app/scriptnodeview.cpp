#include "app/scriptnodeview.h"

#include "ui/application/ktapp.h"
#include "ui/nodes/ktscriptframe.h"

KT_IMPLEMENT_CLASS(VqScriptNodeView, ktNodeView)

bool VqScriptNodeView::Display() {
    if (getFrame()) {
        getFrame()->Iconize(false);
    } else {
        ktApp& app = *ktApp::getInstance();
        setFrame(new ktScriptFrame(this, app.GetTopWindow()));
        setTitle();
        getFrame()->SetIcon(app.getFrameIcon());
    }
    getFrame()->Show();
    getFrame()->Raise();
    return true;
}

bool VqScriptNodeView::Undisplay() {
    if (wxFrame* frame = getFrame()) {
        frame->Hide();
        frame->Destroy();
        setFrame(nullptr);
    }
    return true;
}
