#include "application/testapp.h"

#include <wx/notebook.h>
#include <wx/toolbar.h>

#include "common/commands/ktcommand.h"
#include "ui/mainwindow/ktmainframe.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/nodes/ktscriptman.h"
#include "ui/projects/ktprojman.h"
#include "ui/toolkit/guihooks.h"
#include "ui/toolkit/pictures.h"

wxIMPLEMENT_APP_NO_MAIN(TestApp);

bool TestApp::OnInit() {
    SetExitOnFrameDelete(false);
    wxInitAllImageHandlers();
    InitialiseKTUtils("Test", "1.0", 1, nullptr, warnfnHookGUI, ktWarnfnHookGUI, printLineHookGUI, errorDisplayHookGUI);
    setProjectManager(std::make_unique<ktProjectManager>());
    setTreeViewManager(std::make_unique<ktTreeViewManager>());
    setNodeViewManager(std::make_unique<ktNodeViewManager>());
    setScriptManager(std::make_unique<ktScriptManager>());
    windowLayout.mainWidth = 900;
    windowLayout.mainHeight = 600;
    SetTopWindow(new ktMainFrame(nullptr, wxID_ANY, "Test"));
    return LoadStaticResources();
}

int TestApp::OnExit() {
    if (onExit) onExit();
    return ktApp::OnExit();
}

void TestApp::PopulateToolBar(wxToolBar* toolBar) {
    ktAddTool(toolBar, kIdSaveProject, "prjsave", "Save Project", ktCoreDLLInstanceHandle);
    CreateRunCtrl(toolBar, wxID_ANY, wxDefaultPosition, wxDefaultSize);
    CreateWarnSignal(toolBar, wxID_ANY, wxDefaultPosition, wxDefaultSize);
}

void TestApp::OnPublish() {
    ktApp::OnPublish();
    PublishVar("x", x, "a number");
    PublishFunction(
        "call", [this] { onCall(); }, "(): runs the test's code");
}

void ClickSignal(wxWindow& signal) {
    wxMouseEvent click(wxEVT_LEFT_DOWN);
    signal.ProcessWindowEvent(click);
}
