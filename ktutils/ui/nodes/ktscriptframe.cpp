/*
 * Adds running, parameters and language to the text window of a script node. The handlers don't
 * change the node directly: they edit copies and then send it statements through RunOnNode, and
 * each shows pending errors at the end. NodeToActOn decides for the handlers and for the enabling
 * of the tools whether there is a node to work on.
 */
#include "ui/nodes/ktscriptframe.h"

#include <wx/toolbar.h>

#include "common/commands/statementtext.h"
#include "common/errors/kterror.h"
#include "common/process/ktrun.h"
#include "ui/mainwindow/projectcommands.h"
#include "ui/mainwindow/useractions.h"
#include "ui/nodes/ktscriptnode.h"
#include "ui/nodes/paramlisteditor.h"
#include "ui/projects/ktproject.h"
#include "ui/sheets/propertysheet.h"
#include "ui/toolkit/pictures.h"

namespace {

constexpr int kParameterColumnWidth = 250;

}  // namespace

ktScriptFrame::ktScriptFrame(ktNodeView* view, wxWindow* parent) : ktTextNodeFrame(view, parent, "Script") {
    wxToolBar* bar = GetToolBar();
    bar->AddSeparator();
    ktAddTool(bar, kIdRunScript, "IDB_runscript", "Run Script", ktCoreDLLInstanceHandle);
    ktAddTool(bar, kIdEditParameters, "IDB_EditPars", "edit parameters", ktCoreDLLInstanceHandle);
    ktAddTool(bar, kIdEditLanguage, "IDB_EditLang", "set language", ktCoreDLLInstanceHandle);
    bar->Realize();
    AddShortcut(wxACCEL_NORMAL, WXK_F5, kIdRunScript);

    Bind(wxEVT_MENU, &ktScriptFrame::OnRunScript, this, kIdRunScript);
    Bind(wxEVT_MENU, &ktScriptFrame::OnEditPars, this, kIdEditParameters);
    Bind(wxEVT_MENU, &ktScriptFrame::OnEditLanguage, this, kIdEditLanguage);
    const auto update = [this](wxUpdateUIEvent& event) { event.Enable(NodeToActOn()); };
    // The ids form a range, 6000 to 6002, so one binding serves all three commands; a new command
    // has to lie within it or be bound separately.
    Bind(wxEVT_UPDATE_UI, update, kIdRunScript, kIdEditLanguage);
}

ktScriptNode* ktScriptFrame::NodeToActOn() const {
    // The cast also gives null when there is no text node or it's of another class.
    return running ? nullptr : dynamic_cast<ktScriptNode*>(GetTextNode());
}

// This window may be gone after a statement or a dialog: the handlers use only their own variables from there on.

void ktScriptFrame::OnRunScript(wxCommandEvent&) {
    // What it calculates must not come from the value before a wrong one, such as a variable's.
    const ktScriptNode* node = NodeToActOn();
    if (node && CommitOpenEdits(node->getRootProject())) RunOnNode(node, ".runscript()");
    error.display();
}

void ktScriptFrame::OnEditPars(wxCommandEvent&) {
    ktScriptNode* node = NodeToActOn();
    if (!node) return;
    const WatchedNode stillThere(node);
    // The editor works on this copy, so cancelling leaves the node as it was.
    List<KTString> parameters = node->getParameters();

    ktParamListEditor<KTString> editor(nullptr, "edit paramter list", wxDefaultPosition, &parameters, "", "Parameter",
                                       "parameter", "");
    // FromDIP needs this window, so it's called before the editor opens.
    editor.GetPanel().SetValueColumnWidth(FromDIP(kParameterColumnWidth));
    // The node may be deleted while the editor is open, hence stillThere before the first
    // statement. The list is replaced whole: two parameters give one .clearparlist() and two
    // .appendpar() statements, and the first that fails ends the series.
    if (editor.EditList() && stillThere && RunOnNode(node, ".clearparlist()")) {
        for (const KTString& parameter : parameters)
            if (!RunOnNode(node, ".appendpar(" + InsertCtlChars(parameter) + ")")) break;
    }
    error.display();
}

void ktScriptFrame::OnEditLanguage(wxCommandEvent&) {
    ktScriptNode* node = NodeToActOn();
    if (!node) return;
    const WatchedNode stillThere(node);
    int language = node->getLanguage();

    ktPropertyEditor sheet(this, "script language", wxDefaultPosition, false);
    sheet.AddProp("language", "", language, "commands;python", nullptr);
    // With language 1 the node gets the statement ".language=1".
    if (sheet.Execute() && stillThere) RunOnNode(node, ktFormat(".language=%d", language));
    error.display();
}
