#include "editor/nodes/kteditornodeview.h"

#include "editor/frame/kteditorframe.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktEditorNodeView, ktNodeView)

bool ktEditorNodeView::Display() {
    const bool wasOpen = IsDisplayed();
    ktFrameNodeView::Display();
    if (!wasOpen) GetEditorFrame()->ZoomToFit();
    return true;
}

ktEditorFrame* ktEditorNodeView::GetEditorFrame() const {
    return static_cast<ktEditorFrame*>(getFrame());
}

wxFrame* ktEditorNodeView::CreateFrame(wxWindow* parent) {
    ktEditorFrame* frame = NewEditorFrame(parent);
    frame->SetNode(static_cast<ktEditorNode*>(getProjectNode()));
    frame->BuildFrame();
    return frame;
}
