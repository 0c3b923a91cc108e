#include "app/scriptnodeview.h"

#include "ui/nodes/ktscriptframe.h"

KT_IMPLEMENT_CLASS(VqScriptNodeView, ktNodeView)

wxFrame* VqScriptNodeView::CreateFrame(wxWindow* parent) {
    return new ktScriptFrame(this, parent);
}
