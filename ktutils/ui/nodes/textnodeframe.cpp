#include "ui/nodes/textnodeframe.h"

#include "common/errors/kterror.h"
#include "common/process/ktrun.h"
#include "ui/mainwindow/projectcommands.h"
#include "ui/nodes/frameview.h"
#include "ui/nodes/textnode.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

ktTextNodeFrame::ktTextNodeFrame(ktNodeView* view, wxWindow* parent, const char* title)
    : ktTextEdFrame(parent, title), view_(view) {
    if (ktTextNode* node = GetTextNode()) {
        ListenTo(node->getEventNode(), KTEVT_PROPCHANGED);
        node->setEditCollector([this] { WriteToSrc(); });
    }
    ReadFromSrc();

    GetTextCtrl().Bind(wxEVT_TEXT, &ktTextNodeFrame::OnTyped, this);
    Bind(wxEVT_IDLE, &ktTextNodeFrame::FollowNode, this);
    Bind(wxEVT_CLOSE_WINDOW, &ktTextNodeFrame::OnClose, this);
    Bind(wxEVT_MENU, &ktTextNodeFrame::OnSaveProject, this, wxID_SAVE);
    const auto close = [this](wxCommandEvent&) { Close(); };
    Bind(wxEVT_MENU, close, wxID_CLOSE);
    AddShortcut(wxACCEL_CTRL, 'U', wxID_APPLY);
    AddShortcut(wxACCEL_CTRL, 'S', wxID_SAVE);
    AddShortcut(wxACCEL_CTRL, 'W', wxID_CLOSE);

    if (view && view->getFrameSize() != wxDefaultSize) SetSize(view->getFrameSize());
    if (view && view->getFramePosition() != wxDefaultPosition) {
        Move(view->getFramePosition());
        ktCheckWindowOnScreen(this);
    }
}

ktTextNodeFrame::~ktTextNodeFrame() {
    LeaveNode();
}

void ktTextNodeFrame::AddShortcut(int modifiers, int key, int commandId) {
    shortcuts_.emplace_back(modifiers, key, commandId);
    SetAcceleratorTable(wxAcceleratorTable(static_cast<int>(shortcuts_.size()), shortcuts_.data()));
}

ktTextNode* ktTextNodeFrame::GetTextNode() const {
    return view_ ? dynamic_cast<ktTextNode*>(view_->getProjectNode()) : nullptr;
}

bool ktTextNodeFrame::OnLoadTextFromSrc(KTString& text) {
    if (const ktTextNode* node = GetTextNode()) text = node->getText();
    return true;
}

bool ktTextNodeFrame::OnSaveTextToSrc(KTString& text) {
    text.GSub("\r\n", "\n");
    if (ktTextNode* node = GetTextNode()) node->setText(text);
    nodeChanged_ = false;
    return true;
}

void ktTextNodeFrame::OnEvent(ktEvent&, int) {
    nodeChanged_ = true;
}

void ktTextNodeFrame::FollowNode(wxIdleEvent& event) {
    event.Skip();
    if (!std::exchange(nodeChanged_, false) || GetTextCtrl().IsModified()) return;
    const ktTextNode* node = GetTextNode();
    if (node && ToWx(node->getText()) != GetTextCtrl().GetValue()) ReadFromSrc();
}

/// From the first key on, the project can be saved and does not close without asking.
void ktTextNodeFrame::OnTyped(wxCommandEvent& event) {
    event.Skip();
    SetRootProjectDirty(GetTextNode(), true);
}

void ktTextNodeFrame::OnSaveProject(wxCommandEvent&) {
    const ktTextNode* node = GetTextNode();
    if (running || !node || !node->getRootProject()) return;
    ProjectSave(node->getRootProject());
    error.display();
}

void ktTextNodeFrame::OnClose(wxCloseEvent&) {
    WriteToSrc();
    ktNodeView* view = view_;
    if (view) {
        view->setFramePosition(GetPosition());
        view->setFrameSize(GetSize());
    }
    LeaveNode();
    ktDismissFrame(*this, view);
}

void ktTextNodeFrame::LeaveNode() {
    if (ktTextNode* node = GetTextNode()) node->setEditCollector({});
    RemoveAllSources();
    view_ = nullptr;
}
