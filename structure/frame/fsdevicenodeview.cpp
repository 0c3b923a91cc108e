/*
 * Creates the editor window for a node view; FromDIP scales its 890 by 550 size to the parent's
 * display.
 */
#include "structure/frame/fsdevicenodeview.h"

#include "structure/frame/fseditorframe.h"

KT_IMPLEMENT_CLASS(FsDeviceNodeView, ktEditorNodeView)

ktEditorFrame* FsDeviceNodeView::NewEditorFrame(wxWindow* parent) {
    return new FsEditorFrame(this, parent, wxID_ANY, {}, wxDefaultPosition,
                             wxWindow::FromDIP(wxSize(890, 550), parent));
}
