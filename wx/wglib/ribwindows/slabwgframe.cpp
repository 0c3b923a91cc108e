#include "wx/wglib/ribwindows/slabwgframe.h"

#include <wx/toolbar.h>

#include "ui/toolkit/pictures.h"
#include "wx/wglib/ribwindows/swgcanvas.h"

SlabWGFrame::SlabWGFrame(ktNodeView* view, wxWindow* parent)
    : wgNodeFrame(view, parent), canvas_(new SwgCanvas(*this)) {
    LoadMenuBar("IDM_SWGEDIT");
    ktAddTool(GetToolBar(), kWgIdEditSlab, "IDB_WGedit", "edit structure", nullptr);
    GetToolBar()->Realize();
    canvas_->RebuildLayers();
    canvas_->SetFocus();
}

void SlabWGFrame::OnMenuCommand(int id) {
    if (!canvas_->DoCommand(id)) wgNodeFrame::OnMenuCommand(id);
}

void SlabWGFrame::OnRefreshView() {
    canvas_->RebuildLayers();
}

void SlabWGFrame::PrintFn(int xSize, int ySize, int xOffset, int yOffset, int colourMode, bool eject, bool stack) {
    canvas_->CmUICPrint(xSize, ySize, xOffset, yOffset, colourMode, eject, stack);
}

void SlabWGFrame::ExportFn(const KTString& fileName, int format, int colourMode, int width, int height, bool toFile) {
    canvas_->CmUICExport(fileName, format, colourMode, width, height, toFile);
}
