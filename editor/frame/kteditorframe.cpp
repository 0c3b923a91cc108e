// The window's life: its binding to a document, its dependent windows, and its closing.

#include "editor/frame/kteditorframe.h"

#include <wx/print.h>

#include "editor/frame/commandinput.h"
#include "editor/frame/frametools.h"
#include "editor/tools/uishapeeditor.h"
#include "ui/nodes/frameview.h"
#include "ui/toolkit/dropdowntool.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/windowowner.h"
#include "ui/toolkit/wxtext.h"

wxIMPLEMENT_ABSTRACT_CLASS(ktEditorFrame, ktNodeFrame);

namespace {

constexpr int kGapAboveBottomPanel = 2;

void ClosePrintPreviews(wxWindow& frame) {
    // Walks a copy, because a closing child may drop out of the frame's own list. Close(true)
    // leaves a preview no veto.
    for (wxWindow* child : std::vector<wxWindow*>(frame.GetChildren().begin(), frame.GetChildren().end()))
        if (dynamic_cast<wxPreviewFrame*>(child)) child->Close(true);
}

/// So that every hint can be read in the status bar, whatever the desktop's font.
void MakeRoomForHints(wxFrame& frame) {
    const wxStatusBar* bar = frame.GetStatusBar();
    if (!bar) return;
    const wxString margins = "MMMM";
    int width = bar->GetTextExtent(ToWx(KTString(kSelectionHelp) + kAndNoSnappingHelp) + margins).x;
    // Field 0 gets the hint's width, the others keep theirs: a hint of 500 with fields of 80 and
    // 120 needs 700. The window is only ever widened.
    for (int field = 1; field < bar->GetFieldsCount(); ++field) width += bar->GetStatusWidth(field);
    const wxSize size = frame.GetClientSize();
    if (size.x < width) frame.SetClientSize(width, size.y);
}

}  // namespace

ktEditorFrame::ktEditorFrame(ktNodeView* view, wxWindow* parent, wxWindowID id, const wxString& title,
                             const wxPoint& position, const wxSize& size, long style)
    : ktNodeFrame(view, parent, id, title, position, size, style | ktFrameStyle(parent)),
      shapeEditor_(std::make_unique<uiShapeEditor>()),
      tools_(std::make_unique<ktFrameTools>(*this)) {
    SetExtraStyle(GetExtraStyle() | wxWS_EX_BLOCK_EVENTS);  // the parent window means other things by the same ids
    BindWindowEvents();
    BindEditorCommands();
    BindSelectionCommands();
    BindArrangingCommands();
    BindOverlayCommands();
    BindPaletteCommands();
    BindToolCommands();
}

ktEditorFrame::~ktEditorFrame() {
    // When the program ends, windows are deleted without having been closed.
    LetGo();
    // LetGo removes the dependent from dependentFrames_, hence the copy. It also clears the
    // dependent's parentFrame_, so its later destruction does not reach back to this window.
    for (ktEditorFrame* dependent : std::vector(dependentFrames_)) dependent->LetGo();
    // Deleted in the body, while tools_ and shapeEditor_ still exist. The member is nulled first,
    // so handlers that run during the deletion find no canvas.
    delete std::exchange(canvas_, nullptr);
}

void ktEditorFrame::BuildFrame() {
    ktInstallEditorCommandInput();
    BuildStatusBar();
    CreateCanvas();
    LayoutCanvas();
    BuildMenuBar();
    BuildToolBar();
    // Comes last so that the toolbar button and menu item it checks already exist.
    ResetTool();
}

void ktEditorFrame::BindWindowEvents() {
    Bind(wxEVT_CLOSE_WINDOW, &ktEditorFrame::OnClose, this);
    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& key) { canvas_ ? canvas_->OnKeyDown(key) : key.Skip(); });
    Bind(wxEVT_SET_FOCUS, [this](wxFocusEvent& event) {
        event.Skip();
        if (IsCanvasTool(currentTool_)) FocusCanvas();
    });
    // Redrawing waits for idle time, so several changes made in a row are painted together.
    Bind(wxEVT_IDLE, [this](wxIdleEvent& event) {
        event.Skip();
        if (canvas_ && device_ && canvas_->HasDirtyRegions()) canvas_->RefreshNow();
    });
}

// The document

void ktEditorFrame::SetNode(ktEditorNode* node) {
    // With a null node, node_ is already null when LetGo runs, so the old node is told only once
    // that the window is gone.
    if (node_) node_->RemoveWindow(*this);
    node_ = node;
    if (!node) return LetGo();
    node->AddWindow(*this);
    SetCommandManager(&node->GetCommandManager());
    SetDevice(node->GetDevice());
}

// After a refusal device_ is still the former document, but nothing listens to it any more.
// RebindDependentFrames closes a dependent window that refuses.
bool ktEditorFrame::SetDevice(ktDevice* device) {
    CancelDrag();
    listener_.RemoveAllSources();
    if (!CanShowDevice(device)) return false;

    ClearCanvasLayers();
    device_ = device;
    ListenToDevice();
    OutdatePalettes();
    if (canvas_) SyncCanvasLayers();  // first: the windows of sections take theirs from these
    RebindDependentFrames();
    // A window gets its document before BuildFrame makes the canvas, so the first call normally
    // ends here.
    if (!canvas_) return true;

    ApplySnapSettings();
    RebuildCanvasObjects(false);
    ResetTool();
    return true;
}

// Dependent windows

ktDevice* ktEditorFrame::FindCounterpart(ktDevice& holder) const {
    // Matches by serial number, because after undo the sub-document is a different object and its
    // address says nothing.
    return holder.FindSubDeviceBySerial(*device_);
}

void ktEditorFrame::RebindDependentFrames() {
    // Closing a window takes it out of the list, so the loop needs a copy. SetDevice does the same
    // for the dependent's own windows, which carries the change down the whole tree.
    for (ktEditorFrame* dependent : std::vector(dependentFrames_)) {
        ktDevice* counterpart = dependent->FindCounterpart(*device_);
        if (counterpart && dependent->SetDevice(counterpart))
            dependent->UpdateTitle();
        else
            dependent->Close(true);
    }
}

void ktEditorFrame::OpenDependentFrame(ktDevice& device, const std::function<ktEditorFrame*()>& create) {
    if (const auto open = std::ranges::find(dependentFrames_, &device, &ktEditorFrame::device_);
        open != dependentFrames_.end()) {
        (*open)->Iconize(false);
        return (*open)->Raise();
    }
    AdoptDependentFrame(*create(), device);
}

// The order matters: the parent link, history and document must be there before BuildFrame, the
// status bar must exist before room is made for its hints, and the final size must be known before
// the window is placed.
void ktEditorFrame::AdoptDependentFrame(ktEditorFrame& frame, ktDevice& device) {
    frame.parentFrame_ = this;
    dependentFrames_.push_back(&frame);
    frame.SetIcons(GetIcons());
    frame.SetCommandManager(commandManager_);
    frame.SetDevice(&device);
    frame.UpdateTitle();
    frame.BuildFrame();
    MakeRoomForHints(frame);
    ktPlaceBeside(frame, *this);
    frame.Show();
    frame.ZoomToFit();
}

void ktEditorFrame::SetTitle(const wxString& title) {
    ktNodeFrame::SetTitle(title);
    for (ktEditorFrame* dependent : dependentFrames_) dependent->UpdateTitle();
}

void ktEditorFrame::UpdateTitle() {
    const ktProjectNode* node = getProjectNode();
    if (!node) return;
    KTString inner = "";
    // Climbs from the innermost sub-document outwards, putting each name in front: for B inside A,
    // inner is ": B", then ": A: B". The outermost document adds nothing, as the node's name
    // stands for it.
    for (const ktDevice* device = device_; device && device->IsSubDevice(); device = device->GetDevice())
        inner = ": " + device->GetName() + inner;
    SetTitle(ToWx(node->getTypeName() + ": " + node->getName() + inner));
}

// The panel under the canvas

void ktEditorFrame::AttachBottomPanel(wxWindow& panel) {
    if (bottomPanel_ == &panel) return;
    DetachBottomPanel();
    bottomPanel_ = &panel;
    GetSizer()->Add(&panel, wxSizerFlags().Expand().Border(wxTOP, kGapAboveBottomPanel));
    panel.Show();
    wxStatusBar* statusBar = GetStatusBar();
    // The frame has to forget the bar before it is deleted, or it would keep a dangling pointer.
    SetStatusBar(nullptr);
    delete statusBar;
    Layout();
}

void ktEditorFrame::DetachBottomPanel() {
    if (!bottomPanel_) return;
    bottomPanel_->Hide();
    // Detach takes the panel out of the layout without destroying it, so it can be attached again.
    GetSizer()->Detach(std::exchange(bottomPanel_, nullptr));
    BuildStatusBar();
    Layout();
}

// Closing

void ktEditorFrame::OnClose(wxCloseEvent& event) {
    if (closed_) return;
    // Dependents close first, and one that vetoes keeps this window open, though those closed
    // before it stay closed. Since closed_ is set only afterwards, the user can try again.
    for (ktEditorFrame* dependent : std::vector(dependentFrames_))
        if (!dependent->Close(!event.CanVeto()) && event.CanVeto()) return event.Veto();
    closed_ = true;

    ktNodeView* view = getNodeView();
    // Only the view's own frame stores its geometry; other windows would overwrite it with theirs.
    if (view && view->getFrame() == this) {
        view->setFramePosition(GetPosition());
        view->setFrameSize(GetSize());
    }
    CancelDrag();
    ClosePrintPreviews(*this);
    OnClosing();
    LetGo();
    ktDismissFrame(*this, view);
}

/// The toolkit deletes a window at idle time, when its document may be gone.
void ktEditorFrame::LetGo() {
    // Runs on closing and again in the destructor, so each step must tolerate being repeated;
    // links are nulled as they are cut. In the destructor, the virtual ClearCanvasLayers resolves
    // to this class's version, not to an override.
    CancelDrag();
    listener_.RemoveAllSources();
    ClearCanvasLayers();
    if (parentFrame_) std::erase(std::exchange(parentFrame_, nullptr)->dependentFrames_, this);
    if (node_) std::exchange(node_, nullptr)->RemoveWindow(*this);
    device_ = nullptr;
    commandManager_ = nullptr;
    OutdatePalettes();
}
