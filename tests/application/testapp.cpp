#include "application/testapp.h"

#include <wx/notebook.h>

#include "common/commands/ktcommand.h"
#include "ui/mainwindow/ktmainframe.h"
#include "ui/projects/ktprojman.h"
#include "ui/toolkit/guihooks.h"

wxIMPLEMENT_APP_NO_MAIN(TestApp);

bool TestApp::OnInit() {
    wxInitAllImageHandlers();
    InitialiseKTUtils("Test", "1.0", 1, nullptr, warnfnHookGUI, ktWarnfnHookGUI, printLineHookGUI, errorDisplayHookGUI);
    setProjectManager(std::make_unique<ktProjectManager>());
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
