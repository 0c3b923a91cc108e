#include "circuit/blockwindows/vqbbnodeframe.h"

#include <wx/app.h>
#include <wx/menu.h>
#include <wx/sizer.h>
#include <wx/textctrl.h>

#include <algorithm>

#include "common/errors/kterror.h"
#include "common/process/ktrun.h"
#include "ui/mainwindow/projectcommands.h"
#include "ui/mainwindow/useractions.h"
#include "ui/nodes/frameview.h"
#include "ui/projects/ktproject.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/windowowner.h"

wxIMPLEMENT_ABSTRACT_CLASS(VqBBNodeFrame, ktNodeFrame);

namespace {

/// The project does not know yet of what was typed here.
bool HoldsTyping(const wxWindow& window) {
    const auto* field = dynamic_cast<const wxTextCtrl*>(&window);
    if (field && field->IsModified() && field->IsShownOnScreen()) return true;
    return std::ranges::any_of(window.GetChildren(),
                               [](const wxWindow* child) { return !child->IsTopLevel() && HoldsTyping(*child); });
}

}  // namespace

VqBBNodeFrame::VqBBNodeFrame(ktNodeView* view, wxWindow* parent)
    : ktNodeFrame(view, parent, wxID_ANY, {}, wxDefaultPosition, wxDefaultSize, ktFrameStyle(parent)) {
    auto* file = new wxMenu;
    file->Append(kIdSave, "&Save Project\tCtrl+S");
    file->Append(kIdSaveAs, "Save Project &As...");
    file->AppendSeparator();
    file->Append(kIdClose, "&Close");
    auto* bar = new wxMenuBar;
    bar->Append(file, "&File");
    SetMenuBar(bar);

    Bind(wxEVT_MENU, &VqBBNodeFrame::OnFileCommand, this, kIdSave, kIdClose);
    const auto update = [this](wxUpdateUIEvent& event) { event.Enable(CanDo(event.GetId())); };
    Bind(wxEVT_UPDATE_UI, update, kIdSave, kIdClose);
    Bind(wxEVT_CLOSE_WINDOW, &VqBBNodeFrame::OnClose, this);
}

void VqBBNodeFrame::SetContent(wxWindow* content) {
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(content, wxSizerFlags(1).Expand());
    SetSizer(sizer);
    sizer->SetSizeHints(this);

    const ktNodeView* view = getNodeView();
    if (view && view->getFrameSize() != wxDefaultSize)
        SetSize(view->getFrameSize());
    else if (!view || view->getFramePosition() == wxDefaultPosition)
        CentreOnScreen();
    ktCheckWindowOnScreen(this);
}

bool VqBBNodeFrame::CanDo(int commandId) const {
    if (commandId == kIdClose) return true;
    const ktProject* project = getProjectNode() ? getProjectNode()->getRootProject() : nullptr;
    return !running && project && (commandId == kIdSaveAs || project->getDirty() || HoldsTyping(*this));
}

void VqBBNodeFrame::OnFileCommand(wxCommandEvent& event) {
    if (!CommitEdit() || !CanDo(event.GetId())) return;
    switch (event.GetId()) {
        case kIdSave: ProjectSave(getProjectNode()->getRootProject()); break;
        case kIdSaveAs: ProjectSaveAs(getProjectNode()->getRootProject()); break;
        case kIdClose: Close(); break;
    }
    error.display();
}

void VqBBNodeFrame::OnClose(wxCloseEvent& event) {
    if (event.CanVeto() && !CommitEdit()) return event.Veto();
    ktNodeView* view = getNodeView();
    if (view) {
        view->setFramePosition(GetPosition());
        view->setFrameSize(GetSize());
    }
    setNodeView(nullptr);
    ktDismissFrame(*this, view);
}

void VqRunNodeCommand(const ktProjectNode& node, const KTString& command) {
    if (RunOnNode(&node, "." + command)) return;
    // Later, as a grid may be in the middle of ending an edit.
    wxTheApp->CallAfter([failure = error]() mutable { failure.display(); });
    error.reset();
}
