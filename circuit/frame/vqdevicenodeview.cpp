/*
 * Each view class creates the editor window for its kind of circuit, with a start size in
 * device-independent pixels that is converted for the parent's display.
 */
#include "circuit/frame/vqdevicenodeview.h"

#include "circuit/frame/vqbbdeviceframe.h"

KT_IMPLEMENT_CLASS(VqDeviceNodeView, ktEditorNodeView)
KT_IMPLEMENT_CLASS(VqBBDeviceNodeView, VqDeviceNodeView)

ktEditorFrame* VqDeviceNodeView::NewEditorFrame(wxWindow* parent) {
    return new VqEditorFrame(this, parent, wxID_ANY, {}, wxDefaultPosition,
                             wxWindow::FromDIP(wxSize(890, 550), parent));
}

ktEditorFrame* VqBBDeviceNodeView::NewEditorFrame(wxWindow* parent) {
    return new VqBBDeviceFrame(this, parent, wxID_ANY, {}, wxDefaultPosition,
                               wxWindow::FromDIP(wxSize(756, 467), parent));
}
