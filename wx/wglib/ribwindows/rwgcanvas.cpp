#include "wx/wglib/ribwindows/rwgcanvas.h"

#include "common/commands/statement.h"
#include "ui/canvas/classdata.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicrectangle.h"
#include "ui/canvas/uilayer.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/guides/wgclipboard.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/plots/guideoutline.h"
#include "wx/wglib/plots/wgwindows.h"
#include "wx/wglib/ribwindows/rwguideframe.h"
#include "wx/wglib/ribwindows/swgcanvas.h"

namespace {

UICClassData& SliceStyle() {
    static UICClassData style;
    wxMenu& menu = style.getMenu();
    if (menu.GetMenuItemCount() > 0) return style;

    style.pen = *wxBLACK_PEN;
    style.brush = wxBrush(wxColour(180, 180, 255));
    uiCanvas::AddCommonObjMenus(menu, true);
    menu.AppendSeparator();
    menu.Append(RwgCanvas::kCopySlabId, "&Copy SWG");
    menu.Append(RwgCanvas::kPasteSlabId, "&Paste SWG");
    menu.Append(RwgCanvas::kPasteSlabRefId, "Paste SWG &Ref.");
    menu.Append(RwgCanvas::kEditSlabId, "&Edit SWG...");
    return style;
}

/// A slice over the whole height of the guide. One without layers, which no solver takes, is hatched.
class UICSlice : public UICRectangle {
public:
    UICSlice(const RWGuide& guide, int n, double left, double height, std::vector<wgLayerFill> fills)
        : UICRectangle(&SliceStyle(), {left, height, left + guide.slices[n].width, 0}),
          fills_(std::move(fills)),
          etch_(std::min(guide.slices[n].etch.GetValue(), height)) {
        const wgSlabWG* slab = guide.slices[n].slab.get();
        continuesSlab_ = n > 1 && guide.slices[n - 1].slab.get() == slab;
        slabContinues_ = n < guide.slices.size() && guide.slices[n + 1].slab.get() == slab;
    }

    void Draw(uiDrawOptions& options) override {
        wxDC& dc = *options.getDC();
        const auto [left, top, right, bottom] = rect;
        dc.SetPen(*wxTRANSPARENT_PEN);
        if (fills_.empty()) {
            dc.SetBrush(wxBrush(classData->brush.GetColour(), wxBRUSHSTYLE_CROSSDIAG_HATCH));
            options.UCS_DrawRect(rect);
        }
        for (const auto& [place, colour] : fills_) {
            if (colour.transparent) continue;
            dc.SetBrush(wxColour(colour.red, colour.green, colour.blue));
            options.UCS_DrawRect(place);
        }

        dc.SetPen(classData->pen);
        for (std::size_t k = 1; k < fills_.size(); ++k)
            options.UCS_DrawLineAccurate(left, fills_[k].place.bottom, right, fills_[k].place.bottom);
        options.UCS_DrawLineAccurate(left, top, right, top);
        options.UCS_DrawLineAccurate(left, bottom, right, bottom);
        DrawSide(options, left, continuesSlab_);
        DrawSide(options, right, slabContinues_);

        if (etch_ > 0) {
            dc.SetPen(*wxBLACK_PEN);
            dc.SetBrush(*wxTRANSPARENT_BRUSH);
            options.UCS_DrawRect({left, top, right, top - etch_});
        }
        if (continuesSlab_ && etchBefore > 0) {
            dc.SetPen(*wxBLACK_PEN);  // the neighbour's wall, which this slice has painted over
            options.UCS_DrawLineAccurate(left, top, left, top - etchBefore);
        }
    }

    double GetEtch() const { return etch_; }

    double etchBefore = 0;  ///< of the slice to the left

private:
    /// Dotted between two slices of one slab.
    void DrawSide(uiDrawOptions& options, double x, bool withinSlab) const {
        options.getDC()->SetPen(withinSlab ? wxPen(wxColour(120, 120, 200), 1, wxPENSTYLE_DOT) : classData->pen);
        options.UCS_DrawLineAccurate(x, rect.top, x, rect.bottom);
    }

    std::vector<wgLayerFill> fills_;
    double etch_;
    bool continuesSlab_;
    bool slabContinues_;
};

/// At the wavelength of the mode search. A calculation may be working on the guide at another one.
std::vector<std::vector<wgLayerFill>> FillsOf(const RWGuide& guide) {
    const ErrorSetAside pendingError;
    const wgRef<WGuide> copy = guide.NewCloneWithoutModes();
    copy->SetWavelength(guide.evlist->svp.lambda, guide.materbase);
    error.reset();  // a missing material is reported by the search
    return wgLayerFills(static_cast<const RWGuide&>(*copy));
}

}  // namespace

RwgCanvas::RwgCanvas(RWGuideFrame& frame)
    : wgListCanvas(frame, {"slice", "delete selected slices?", false}), ribFrame_(frame) {
    const auto onSlabCommand = [this](wxCommandEvent& event) {
        if (lastRightClick.object) RunEdit([&] { OnSlabCommand(event.GetId(), lastRightClick.index); });
    };
    Bind(wxEVT_MENU, onSlabCommand, kCopySlabId, kEditSlabId);
}

// The picture

void RwgCanvas::RebuildSlices() {
    const RWGuide& guide = *ribFrame_.GetGuide();
    double width, height;
    guide.GetSize(width, height);

    std::vector<std::unique_ptr<UICObject>> items;
    std::vector<std::vector<wgLayerFill>> fills = FillsOf(guide);
    double left = 0, etch = 0;
    for (int n = 1; n <= guide.slices.size(); ++n) {
        auto slice = std::make_unique<UICSlice>(guide, n, left, height, std::move(fills[n - 1]));
        slice->etchBefore = std::exchange(etch, slice->GetEtch());
        left += guide.slices[n].width;
        items.push_back(std::move(slice));
    }
    ShowItems(std::move(items), width, height);
}

void RwgCanvas::DrawTempObjects(wxDC* dc, bool withSelections) {
    const int current = ribFrame_.GetCurrentSlice();
    if (dc && current >= 1 && getNumLayers() > 0 && current <= GetItemLayer().getNumObjects()) {
        constexpr int kGap = 3, kThickness = 3;
        const RectT<double> slice = GetItemLayer().getObject(current)->getBoundingRect();
        const double top = transform.GetDevRect().y + transform.GetDevRect().height + kGap;
        const wxDCPenChanger noOutline(*dc, *wxTRANSPARENT_PEN);
        const wxDCBrushChanger highlight(*dc, wxBrush(wxColour(0x35, 0x84, 0xe4)));
        ktPixelPainter(*dc, transform.GetDevRect())
            .DrawRectangle({transform.ToDevAccurate(slice.left, 0).x, top},
                           {transform.ToDevAccurate(slice.right, 0).x, top + kThickness});
    }
    wgListCanvas::DrawTempObjects(dc, withSelections);
}

// The current slice

int RwgCanvas::SliceAt(double x) const {
    for (int n = 1; x > 0 && n <= GetItemLayer().getNumObjects(); ++n)
        if (x < GetItemLayer().getObject(n)->getBoundingRect().right) return n;
    return 0;
}

/// A click puts the cursor at the nearest edge, which may be the one behind the slice that was clicked.
void RwgCanvas::OnMouseEvent(wxMouseEvent& event, PointT<double>& userPoint) {
    if (event.LeftDown()) ribFrame_.SetCurrentSlice(SliceAt(userPoint.x));
    const wxWeakRef<RwgCanvas> alive(this);
    isInPress_ = event.LeftDown();
    wgListCanvas::OnMouseEvent(event, userPoint);
    if (alive) isInPress_ = false;
}

void RwgCanvas::OnMoveObjListCursors(int anchor, int cursor) {
    if (isPlacingCursor_ || isInPress_) return;
    const int selected = std::abs(cursor - anchor);
    const int slice = std::min(std::min(anchor, cursor) + 1, GetItemLayer().getNumObjects());
    ribFrame_.SetCurrentSlice(selected > 1 ? 0 : slice);
}

void RwgCanvas::OnItemsEdited(int position) {
    if (const RWGuide* guide = ribFrame_.GetGuide())
        ribFrame_.SetCurrentSlice(std::min(position, guide->slices.size()));
}

// Edits

KTString RwgCanvas::GetListPath() const {
    return ribFrame_.GetGuide() ? GetCmdName(ribFrame_.GetGuide()) : KTString();
}

bool RwgCanvas::IsListEmpty() const {
    return ribFrame_.GetGuide() && ribFrame_.GetGuide()->slices.empty();
}

int RwgCanvas::CountClipboardItems() const {
    if (wgClipBoard.size() != 1) return 0;
    const auto* copied = dynamic_cast<const RWGsliceDataList*>(wgClipBoard[1].copy.get());
    return copied ? copied->slices.size() : 0;
}

void RwgCanvas::OnSlabCommand(int id, int slice) {
    const auto run = [&](const char* command) { wgNodeFrame::Run(Call(GetListPath(), command, slice)); };
    ribFrame_.SetCurrentSlice(slice);
    switch (id) {
        case kCopySlabId: return run("copyslab");
        case kPasteSlabId: return run("pasteslab");
        case kPasteSlabRefId: return run("pasteslabref");
        case kEditSlabId: return ribFrame_.GetSlabCanvas().EditSlab(0);
    }
}

void RwgCanvas::OnEditProperties(wxPoint&, uiObjRef& object) {
    RunEdit([&] { ribFrame_.EditGuide(object.index); });
}
