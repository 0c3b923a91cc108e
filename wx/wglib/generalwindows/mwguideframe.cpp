#include "wx/wglib/generalwindows/mwguideframe.h"

#include <wx/toolbar.h>

#include "ui/toolkit/pictures.h"
#include "wx/wglib/generalwindows/mwgcanvas.h"

MWGuideFrame::MWGuideFrame(ktNodeView* view, wxWindow* parent)
    : WGuideFrame(view, parent), canvas_(new MwgCanvas(*this)) {
    LoadMenuBar("IDM_MWGEDIT");
    AddSnapTools();
    GetToolBar()->Realize();
    // Near a square, as a guide's window is at first.
    if (view->getFrameSize() == wxDefaultSize) SetSize(FromDIP(wxSize(560, 640)));

    Bind(
        wxEVT_UPDATE_UI, [](wxUpdateUIEvent& event) { event.Check(MwgCanvas::snapsToGrid); }, kIdToggleSnap);
    Bind(
        wxEVT_UPDATE_UI, [this](wxUpdateUIEvent& event) { event.Enable(canvas_->CanUndoLastMove()); }, kIdUndoLastMove);
    canvas_->RefreshView();
    canvas_->SetFocus();
}

void MWGuideFrame::AddSnapTools() {
    AddTools();
    wxToolBar* bar = GetToolBar();
    bar->AddSeparator();
    bar->AddCheckTool(kIdToggleSnap, {}, ktGetBitmapBundle("IDB_WGsnapToGrid", nullptr), {}, "toggle snap to grid");
    ktAddTool(bar, kIdSnapParameters, "IDB_WGsnapToGridPars", "edit snap to grid parameters", nullptr);
}

void MWGuideFrame::OnMenuCommand(int id) {
    canvas_->CancelDrag();
    switch (id) {
        case kIdUndoLastMove: return canvas_->UndoLastMove();
        case kIdToggleSnap: return MwgCanvas::ToggleSnapping();
        case kIdSnapParameters: return canvas_->EditSnapParameters();
        case kWgIdPrinterSetup: return canvas_->CmUICPrintSetup();
        default: return WGuideFrame::OnMenuCommand(id);
    }
}

void MWGuideFrame::OnRefreshView() {
    WGuideFrame::OnRefreshView();
    canvas_->RefreshView();
}

void MWGuideFrame::EditWaveguide() {
    canvas_->EditWaveguide();
}

void MWGuideFrame::PrintFn(int xSize, int ySize, int xOffset, int yOffset, int colourMode, bool eject, bool stack) {
    canvas_->CmUICPrint(xSize, ySize, xOffset, yOffset, colourMode, eject, stack);
}

void MWGuideFrame::ExportFn(const KTString& fileName, int format, int colourMode, int width, int height, bool toFile) {
    canvas_->CmUICExport(fileName, format, colourMode, width, height, toFile);
}

void MWGuideFrame::OnLeaveNode() {
    canvas_->ForgetShapes();
    WGuideFrame::OnLeaveNode();
}
