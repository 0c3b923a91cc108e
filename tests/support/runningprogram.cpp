/*
 * Drives the application in this process by statements. Construction clears the clipboard and adds
 * a project; destruction closes the projects and resets the solver settings, which are global and
 * would otherwise reach the next test.
 */
#include "support/runningprogram.h"

#include <wx/app.h>

#include "app/vqapp.h"
#include "support/windows.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/projects/ktprojman.h"
#include "ui/projects/nodeclipboard.h"
#include "ui/scripting/ktcommandobject.h"
#include "wx/wglib/engines/wgsolversettings.h"

wxIMPLEMENT_APP_NO_MAIN(VqApp);

RunningProgram::RunningProgram() {
    // Else the main window, when it comes up at last, takes the focus from the first window that is opened.
    [[maybe_unused]] static const bool started = ShowAndActivate(*ktApp::getInstance()->getMainFrame());
    ktClearClipboard();
    AddProject();
}

RunningProgram::~RunningProgram() {
    FailureOf("app.closeall()");
    // Handles events still queued; with true, a nested call returns quietly instead of asserting.
    wxTheApp->Yield(true);
    WgSolverSettings = {};
}

// Splits the reply at the first failure mark: "RETVAL:3" gives {"3", ""}, and "3ERROR:bad" gives
// {"3", "bad"}.
StatementRunner::Outcome RunningProgram::Execute(const std::string& statements) {
    KTString reply = Commands().ExecuteFromRemote(statements.c_str());
    reply.GSub("RETVAL:", "");
    const std::string text = reply.Str();
    const std::string failureMark = "ERROR:";
    const std::size_t failure = text.find(failureMark);
    if (failure == std::string::npos) return {text, ""};
    return {text.substr(0, failure), text.substr(failure + failureMark.size())};
}

wxFrame& RunningProgram::OpenNodeFrame(const std::string& nodePath) {
    // The statement names the node, so that At can fetch it as an object.
    Do("Ref& opened = " + nodePath);
    ktProjectNode& node = At<ktProjectNode>("opened");
    ktNodeViewManager& views = *ktNodeViewManager::getNodeViewManager();
    // Must succeed before the view is looked up, because the result is dereferenced at once.
    if (!views.ShowView(&node, true)) throw std::runtime_error(nodePath + " has no window");
    wxFrame& frame = *views.FindNodeViewForObject(&node)->getFrame();
    if (!ShowAndActivate(frame)) throw std::runtime_error("the window of " + nodePath + " does not become active");
    return frame;
}
