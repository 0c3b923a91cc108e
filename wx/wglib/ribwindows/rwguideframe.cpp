#include "wx/wglib/ribwindows/rwguideframe.h"

#include <wx/sizer.h>
#include <wx/toolbar.h>

#include "ui/toolkit/wxtext.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/ribwindows/rwgcanvas.h"
#include "wx/wglib/ribwindows/rwgeditdlg.h"
#include "wx/wglib/ribwindows/swgcanvas.h"

RWGuideFrame::RWGuideFrame(ktNodeView* view, wxWindow* parent)
    : WGuideFrame(view, parent), ribCanvas_(new RwgCanvas(*this)), slabCanvas_(new SwgCanvas(*this)) {
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(ribCanvas_, wxSizerFlags(3).Expand());
    row->Add(slabCanvas_, wxSizerFlags(2).Expand());
    SetSizer(row);

    LoadMenuBar("IDM_RWGEDIT");
    AddTools();
    GetToolBar()->Realize();
    RWGuideFrame::OnRefreshView();
    ribCanvas_->SetFocus();
}

RWGuide* RWGuideFrame::GetGuide() const {
    return static_cast<RWGuide*>(WGuideFrame::GetGuide());
}

void RWGuideFrame::OnRefreshView() {
    if (!GetGuide()) return;
    WGuideFrame::OnRefreshView();
    ribCanvas_->RebuildSlices();
    SetCurrentSlice(std::min(std::max(currentSlice_, 1), GetGuide()->slices.size()));
}

void RWGuideFrame::SetCurrentSlice(int slice) {
    currentSlice_ = slice;
    slabCanvas_->ShowSlice(slice);
    ribCanvas_->DrawTempObjects(nullptr, true);
    ShowSliceStatus();
}

void RWGuideFrame::ShowSliceStatus() {
    const RWGsliceData* slice = GetGuide() ? GetGuide()->slices.get_ptr(currentSlice_) : nullptr;
    if (!slice) return SetStatusText({});
    const KTString slabName = GetGuide()->GetSlabName(currentSlice_, getProjectNode());
    SetStatusText(ToWx(ktFormat("width: %gµm ; etch: %gµm ; slab: %s", slice->width.GetValue(), slice->etch.GetValue(),
                                slabName.Chars())));
}

void RWGuideFrame::EditGuide(int slice) {
    RWGuide& guide = *GetGuide();
    wgEditRib(this, guide, {guide.materbase, GetMaterialFile(), guide.evlist->svp.lambda}, slice);
}

void RWGuideFrame::OnMenuCommand(int id) {
    switch (id) {
        case kWgIdInsertSlice: return ribCanvas_->InsertItem();
        case kWgIdCopySlices: return ribCanvas_->CopyItems();
        case kWgIdPasteSlices: return ribCanvas_->PasteItems();
        case kWgIdDeleteSlices: return ribCanvas_->DeleteItems();
        case kWgIdCutSlices: return ribCanvas_->CutItems();
        default:
            if (!slabCanvas_->DoCommand(id)) WGuideFrame::OnMenuCommand(id);
    }
}

void RWGuideFrame::PrintFn(int xSize, int ySize, int xOffset, int yOffset, int colourMode, bool eject, bool stack) {
    ribCanvas_->CmUICPrint(xSize, ySize, xOffset, yOffset, colourMode, eject, stack);
}

void RWGuideFrame::ExportFn(const KTString& fileName, int format, int colourMode, int width, int height, bool toFile) {
    ribCanvas_->CmUICExport(fileName, format, colourMode, width, height, toFile);
}
