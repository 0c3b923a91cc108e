/*
 * Builds the project shared by the node window tests and offers helpers that send events to
 * windows or read their texts. The constructor makes sure that the node types are registered, then
 * creates P and its children by commands, as a script would, and saves it at the end.
 */
#include "nodewindows.h"

#include "common/network/ktserver.h"
#include "ui/nodes/ktscriptframe.h"
#include "ui/nodes/ktvariablesframe.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/pictures.h"

namespace {

class ScriptView : public ktFrameNodeView {
    KT_DECLARE_CLASS(ScriptView)
    wxFrame* CreateFrame(wxWindow* parent) override { return new ktScriptFrame(this, parent); }
};

template <class Node, class View>
void Register(ktApp& app, const char* typeName) {
    app.AddMetaDataEntry(Node::getStaticClassInfo(), Design::getStaticClassInfo(), nullptr, View::getStaticClassInfo(),
                         ktTNView::getStaticClassInfo(), Node::tbSig, typeName, 0, "",
                         ktGetIcon(typeName, ktCoreDLLInstanceHandle), {});
}

}  // namespace

KT_IMPLEMENT_CLASS(ScriptView, ktNodeView)

NodeWindows::NodeWindows() {
    ktMetaDataTable& types = app.getProjectManager()->getMetaDataTable();
    // The table belongs to the application and outlives a fixture, so only the first one
    // registers; "Notes" stands for the whole group.
    if (!types.FindMetaDataByName("Notes")) {
        Register<ktNotesNode, ktNotesNodeView>(app, "Notes");
        Register<ktScriptNode, ScriptView>(app, "Script");
        // This type is already in the table and only gets another view.
        types.FindMetaDataByClassInfo(ktVariablesNode::getStaticClassInfo())->viewClass =
            ktVariablesNodeView::getStaticClassInfo();
    }
    Do("app.addsubnode(design,P)");
    // The order counts: tests expect "P(v n s)" and address children by index.
    for (const std::string child : {"ktVariablesNode,v", "notesTB,n", "scriptTB,s"})
        DoOn("P", "addsubnode(" + child + ")");
    // Comes last, so that P counts as unmodified, and gives P a file for a later savetofile()
    // without a name.
    DoOn("P", "savetofile(\"" + folder.File("p.prj") + "\")");
}

void NodeWindows::DoOn(const char* path, const std::string& command) {
    Do(getCommandName(At(path)).Str() + "." + command);
}

void Command(wxWindow& window, int id) {
    wxCommandEvent event(wxEVT_MENU, id);
    window.ProcessWindowEvent(event);
}

bool IsEnabled(wxWindow& window, int id) {
    wxUpdateUIEvent event(id);
    window.ProcessWindowEvent(event);
    // If no handler has set a state, wx leaves the item as it is, so it counts as enabled.
    return !event.GetSetEnabled() || event.GetEnabled();
}

void Type(wxTextCtrl& field, const std::string& text) {
    field.AppendText(ToWx(text));
    field.MarkDirty();
}

std::string TextOf(const wxTextCtrl& field) {
    return FromWx(field.GetValue());
}

std::string BlockText(ktProjectNode& node) {
    TextBlock block;
    EXPECT_TRUE(node.WriteTB(block));
    return std::string(block.Text());
}

int ListenOnFreePort() {
    ktAppBase::getCommandObj()->InitConnection(0);
    return commandServer.localport();
}
