/*
 * Builds a splitter with buttons and list box on the left and the property panel on the right, and
 * passes user actions to the editor. Each handler for a button, a list click or closing calls
 * CloseCell first and gives up, where it can, when the open entry is wrong. The chosen line and
 * the editor's current index can differ: on the empty last line the index still names the item
 * shown before. Changes in the panel come back through panelEvents_ and the listener to
 * OnItemEdited.
 */
#include "ui/sheets/listeditorcontroller.h"

#include <wx/button.h>
#include <wx/listbox.h>
#include <wx/sizer.h>
#include <wx/splitter.h>

#include <algorithm>
#include <functional>

#include "ui/sheets/listeditor.h"

using Editor = ktHomoListEditorBase;

/// Hears that the panel has changed the working copy.
class lheEventListener : public ktEventListener {
public:
    lheEventListener(ktEventSource& source, std::function<void()> action) : action_(std::move(action)) {
        ListenTo(source, KTEVT_CHANGED);
    }
    void OnEvent(ktEvent&, int) override { action_(); }

private:
    std::function<void()> action_;
};

ktHomoListEditorController::ktHomoListEditorController(Editor& editor)
    : editor_(editor),
      splitter_(new wxSplitterWindow(editor.GetWindow(), Editor::kSashId, wxDefaultPosition, wxDefaultSize,
                                     wxSP_LIVE_UPDATE | wxSP_3DSASH)) {
    wxWindow* listPane = MakeListPane();
    splitter_->SplitVertically(listPane, MakePanelPane());
    // Applies to both panes. A minimum above zero also keeps a drag to the edge from removing a
    // pane.
    splitter_->SetMinimumPaneSize(listPane->GetBestSize().x);
    // As the controller is a wxEvtHandler, its bindings end with it. That matters for
    // ktHomoListEditorDlg, whose editor base is destroyed before its window base.
    splitter_->Bind(wxEVT_SIZE, &ktHomoListEditorController::OnSplitterSize, this);
    splitter_->Bind(wxEVT_SPLITTER_SASH_POS_CHANGING, &ktHomoListEditorController::OnSashDrag, this);

    wxWindow* host = editor.GetWindow();
    host->SetSizer(new wxBoxSizer(wxHORIZONTAL));
    host->GetSizer()->Add(splitter_, wxSizerFlags(1).Expand());
    host->Bind(wxEVT_CLOSE_WINDOW, &ktHomoListEditorController::OnClose, this);

    panel_->setEventSource(&panelEvents_);
    // The listener is declared after panelEvents_, so it is destroyed before the source it listens
    // to.
    listener_ = std::make_unique<lheEventListener>(panelEvents_, [this] { editor_.OnItemEdited(); });
}

// Defined here because the header only declares lheEventListener, which the unique_ptr must see
// complete.
ktHomoListEditorController::~ktHomoListEditorController() = default;

// Layout

wxWindow* ktHomoListEditorController::MakeListPane() {
    auto* pane = new wxPanel(splitter_);
    auto* buttons = new wxBoxSizer(wxVERTICAL);
    for (const auto& [id, label] : {std::pair{Editor::kNewId, "&New"}, std::pair{Editor::kCutId, "C&ut"},
                                    std::pair{Editor::kCopyId, "&Copy"}, std::pair{Editor::kPasteId, "&Paste"}}) {
        auto* button = new wxButton(pane, id, label);
        button->Bind(wxEVT_BUTTON, &ktHomoListEditorController::OnButton, this);
        buttons->Add(button, wxSizerFlags().Expand().Border(wxBOTTOM));
    }

    listBox_ = new wxListBox(pane, Editor::kListId);
    listBox_->SetMinSize(pane->FromDIP(wxSize(80, 80)));
    listBox_->Bind(wxEVT_LISTBOX, &ktHomoListEditorController::OnListBox, this);
    listBox_->Bind(wxEVT_LISTBOX_DCLICK, &ktHomoListEditorController::OnListBox, this);

    pane->SetSizer(new wxBoxSizer(wxHORIZONTAL));
    pane->GetSizer()->Add(buttons, wxSizerFlags().Border(wxLEFT | wxTOP));
    pane->GetSizer()->Add(listBox_, wxSizerFlags(1).Expand().Border());
    return pane;
}

wxWindow* ktHomoListEditorController::MakePanelPane() {
    auto* pane = new wxPanel(splitter_);
    panel_ = new PropertyEditorPnl(pane, 0, 0, true);
    pane->SetSizer(new wxBoxSizer(wxVERTICAL));
    // The panel keeps its place while FollowSelection hides it, so the layout does not shift.
    pane->GetSizer()->Add(panel_, wxSizerFlags(1).Expand().ReserveSpaceEvenIfHidden());
    return pane;
}

void ktHomoListEditorController::LayOut() {
    const wxSize listPane = splitter_->GetWindow1()->GetBestSize();
    const int roomyListPane = listPane.x + splitter_->FromDIP(60);
    const wxSize panel = panel_->GetBestSize() + wxSize(splitter_->GetSashSize(), 0);
    // Each pane's need is divided by its share, and the larger result serves both. With the ratio
    // 0.35, a list pane of 260 needs 743 in all and a panel of 305 needs 469, so the width becomes
    // 743.
    const float width = std::max(roomyListPane / sashRatio_, panel.x / (1 - sashRatio_));
    splitter_->SetMinSize({wxRound(width), std::max(listPane.y, panel.y)});
    splitter_->GetParent()->Layout();
    PlaceSash();
}

void ktHomoListEditorController::SetSashRatio(float ratio) {
    // The bounds themselves are refused too, as LayOut divides by the ratio and by 1 minus the
    // ratio.
    if (ratio <= 0 || ratio >= 1) return;
    sashRatio_ = ratio;
    PlaceSash();
}

void ktHomoListEditorController::PlaceSash() {
    splitter_->SetSashPosition(static_cast<int>(sashRatio_ * splitter_->GetClientSize().x));
}

void ktHomoListEditorController::OnSplitterSize(wxSizeEvent& event) {
    // Lets the splitter do its own sizing as well; the sash then keeps its share of the width
    // instead of its pixel position.
    event.Skip();
    PlaceSash();
}

void ktHomoListEditorController::OnSashDrag(wxSplitterEvent& event) {
    const int width = splitter_->GetClientSize().x;
    // Remembers the dragged position as a share, so that the next resize does not undo the drag.
    if (width > 0 && event.GetSashPosition() > 0) sashRatio_ = static_cast<float>(event.GetSashPosition()) / width;
}

// The list

void ktHomoListEditorController::RefillList() {
    wxArrayString lines;
    for (int i = 1; i <= editor_.GetNoOfElements(); ++i) lines.Add(editor_.getListLine(i));
    lines.Add("");
    listBox_->Set(lines);
    SelectCurrentLine();
}

void ktHomoListEditorController::SelectCurrentLine() {
    listBox_->SetSelection(std::max(editor_.getCurrentIndex() - 1, 0));
    FollowSelection();
}

void ktHomoListEditorController::UpdateCurrentLine() {
    const int index = editor_.getCurrentIndex();
    if (IsItem(index)) listBox_->SetString(index - 1, editor_.getListLine(index));
}

int ktHomoListEditorController::GetChosenLine() const {
    return listBox_->GetSelection() + 1;
}

bool ktHomoListEditorController::IsItem(int line) const {
    return line >= 1 && line <= editor_.GetNoOfElements();
}

void ktHomoListEditorController::FollowSelection() {
    const bool onItem = IsItem(GetChosenLine());
    // GTK would leave the dialog without a focus, and deaf to keys, when that is hidden or disabled.
    if (!onItem) listBox_->SetFocus();
    panel_->Show(onItem);
    // New and Paste stay enabled, as they also work on the empty line and in an empty list.
    for (const int id : {Editor::kCutId, Editor::kCopyId}) splitter_->FindWindow(id)->Enable(onItem);
}

// Commands

void ktHomoListEditorController::OnButton(wxCommandEvent& event) {
    // Commands go by the chosen line, not by the current index, which does not follow onto the
    // empty line.
    const int line = GetChosenLine();
    if (!editor_.CloseCell()) return;
    switch (event.GetId()) {
        // Inserts before the chosen line; without a selection the line is 0 and the item goes
        // first.
        case Editor::kNewId: editor_.OnNew(std::max(line, 1)); break;
        // Pushes the chosen item down by one; without a selection the copy goes to the end.
        case Editor::kPasteId: editor_.OnPaste(line > 0 ? line : editor_.GetNoOfElements() + 1); break;
        case Editor::kCutId:
            if (IsItem(line)) editor_.OnCut(line);
            break;
        case Editor::kCopyId:
            if (IsItem(line)) editor_.OnCopy(line);
            break;
    }
}

void ktHomoListEditorController::OnListBox(wxCommandEvent&) {
    const int line = GetChosenLine();
    // The list box has already moved to the clicked line, so a wrong entry moves it back to the
    // item being edited.
    if (!editor_.CloseCell()) return SelectCurrentLine();
    // The empty line loads nothing; the former item stays in the working copy, and only the panel
    // is hidden.
    if (IsItem(line) && line != editor_.getCurrentIndex()) editor_.OnChangeSelection(line);
    FollowSelection();
}

void ktHomoListEditorController::OnClose(wxCloseEvent& event) {
    // A close that cannot be vetoed goes on in spite of a wrong entry.
    if (!editor_.CloseCell() && event.CanVeto()) return event.Veto();
    // Passes the event on to the window's own close handler, which ends or destroys a
    // ktHomoListDialogBase.
    event.Skip();
}
