#include "ui/mainwindow/useractions.h"

#include <wx/app.h>
#include <wx/textdlg.h>

#include "common/commands/statementtext.h"
#include "common/errors/kterror.h"
#include "ui/application/ktappbase.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/wxtext.h"

WatchedNode::WatchedNode(ktProjectNode* node) : node_(node) {
    if (node_) ListenTo(node_->getEventNode(), KTEVT_DELETING);
}

void WatchedNode::OnEvent(ktEvent& event, int /*datum*/) {
    if (event.data1 == event.getSource()) node_ = nullptr;
}

bool RunOnNode(const ktProjectNode* node, TextView member) {
    ktAppBase::getCommandObj()->Execute(getCommandName(node) + member);
    return !error;
}

bool RunAddSubnode(const ktProjectNode* parent, TextView blockType, TextView name) {
    return RunOnNode(parent, KTString(".addsubnode(") + blockType + "," + InsertCtlChars(name) + ")");
}

KTString UnusedChildName(const ktProjectNode& parent, const KTString& typeName) {
    KTString name;
    do {
        name = ProjectManager()->GenerateNewName(typeName);
    } while (parent.FindNode(name));
    return name;
}

ktProjectManager* ProjectManager() {
    return ktProjectManager::getProjectManager();
}

const ktMetaDataTable& NodeTypes() {
    return ProjectManager()->getMetaDataTable();
}

wxWindow* TopWindow() {
    return wxTheApp->GetTopWindow();
}

KTString AskForText(const KTString& message, const wxString& caption, const KTString& proposal) {
    wxTextEntryDialog dialog(TopWindow(), ToWx(message), caption, ToWx(proposal));
    return dialog.ShowModal() == wxID_OK ? FromWx(dialog.GetValue()) : "";
}

bool IsMenuEvent(const wxEvent& event) {
    if (event.GetEventType() == wxEVT_MENU) return true;
    if (event.GetEventType() != wxEVT_UPDATE_UI) return false;
    // Every window asks for its own update too, and a dialog's control may have the number of one of our commands.
    const auto* window = dynamic_cast<const wxWindow*>(event.GetEventObject());
    return !window || window->GetId() != event.GetId();
}
