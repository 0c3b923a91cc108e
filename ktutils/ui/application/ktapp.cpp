/*
 * Carries the application object from construction to shutdown, and keeps its managers, icons and
 * command options. The constructor sets up the command object and redirects the standard streams;
 * CleanUp takes the managers down while the toolkit still works, and the destructor closes the
 * redirections last. In between, parameter changes pass through SetParam, which takes back those
 * that fail.
 */
#include "ui/application/ktapp.h"

#include <gtk/gtk.h>
#include <wx/clipbrd.h>
#include <wx/html/helpctrl.h>

#include <cstdarg>

#include "common/commands/ktcommand.h"
#include "common/files/ktstreambuf.h"
#include "ui/application/lateoutput.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/nodes/ktscriptman.h"
#include "ui/projects/ktprojman.h"
#include "ui/projects/nodeclipboard.h"
#include "ui/scripting/ktcommandobjectgui.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/windowowner.h"

namespace {

constexpr int kDefaultCPUPriority = 2;

[[gnu::format(printf, 1, 2)]] void PrintIntoError(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    // The finished text goes in through "%s", so that a percent sign in it is not read as another
    // format.
    error.set("%s", ktFormatV(format, arguments).Chars());
    va_end(arguments);
}

}  // namespace

ktApp* ktApp::m_instance = nullptr;

ktApp::ktApp() : smallIcons_(ktSmallIconSize, ktSmallIconSize) {
    m_instance = this;
    // Named with its class, this call goes past ktApp's own override.
    ktAppBase::setCPUPriority(kDefaultCPUPriority);
    setCommandObject(std::make_unique<ktCommandObjectGUI>(static_cast<ktAppBase*>(this)));
    ktClogRedirector.Open(lprintf);
    ktCoutRedirector.Open(lprintf);
    ktCerrRedirector.Open(PrintIntoError);
    Bind(wxEVT_IDLE, &ktApp::OnIdle, this);
}

ktApp::~ktApp() {
    for (ktStreambuf* redirector : {&ktClogRedirector, &ktCoutRedirector, &ktCerrRedirector}) redirector->Close();
    m_instance = nullptr;
}

int ktApp::OnExit() {
    wxTheClipboard->Flush();  // what the user copied outlives the program
    ktFinishLateOutput();
    return 0;
}

void ktApp::CallEventHandler(wxEvtHandler* handler, wxEventFunctor& functor, wxEvent& event) const {
    // Being local, the cause lasts just as long as the handler runs.
    const ktEventCause cause(event);
    wxApp::CallEventHandler(handler, functor, event);
}

void ktApp::CleanUp() {
    // Windows that were closed last may still refer to the managers.
    DeletePendingObjects();
    treeViewManager_.reset();
    nodeViewManager_.reset();
    scriptManager_.reset();
    setProjectManager(nullptr);
    // SetParam and OnPublish dereference the command object, so neither may run after this.
    setCommandObject(nullptr);
    // Left to the destructor, the help controller would outlive the toolkit, which the next call
    // takes down.
    helpController_.reset();
    wxApp::CleanUp();
}

void ktApp::setTreeViewManager(std::unique_ptr<ktTreeViewManager> manager) {
    // A manager handed over earlier is deleted here, and pointers from the getter end with it.
    treeViewManager_ = std::move(manager);
}

void ktApp::setNodeViewManager(std::unique_ptr<ktNodeViewManager> manager) {
    nodeViewManager_ = std::move(manager);
}

void ktApp::setScriptManager(std::unique_ptr<ktScriptManager> manager) {
    scriptManager_ = std::move(manager);
}

wxHtmlHelpController& ktApp::getHelpController() {
    if (!helpController_) helpController_ = std::make_unique<wxHtmlHelpController>();
    return *helpController_;
}

void ktApp::setFrameIcon(const wxIcon& icon) {
    frameIcon_ = icon;
    gtk_window_set_default_icon(icon.GetPixbuf());
}

void ktApp::AddIcon(const KTString& name, const wxIcon& icon) {
    // The first icon of a name stays, so an index already given out keeps its picture.
    if (!iconIndices_.contains(name)) iconIndices_[name] = smallIcons_.Add(icon);
}

int ktApp::FindIconIndex(const KTString& name) const {
    const auto found = iconIndices_.find(name);
    return found == iconIndices_.end() ? -1 : found->second;
}

/// A log that cannot be written is refused.
void ktApp::SetParam(KTCommandElt& element, const char* value, const char* path) {
    ktCommandOptions& options = *getCommandObj();
    // A full copy, taken before the base class changes anything, serves both to see which log is
    // new and to go back.
    const ktCommandOptions before = options;
    ktAppBase::SetParam(element, value, path);
    const auto check = [](const char* log, const char* logBefore) {
        // An empty name means no log. An unchanged one is not tried again, so a log that has since
        // become unwritable does not block other parameters.
        if (!*log || TextView(log) == TextView(logBefore) || LogFile::CanAppendTo(log)) return;
        error.set("The log file \"%s\" cannot be written\n", log);
    };
    check(options.commandLogFile, before.commandLogFile);
    check(options.outputLogFile, before.outputLogFile);
    // An error from the base class undoes the change as well, not just one from the two checks.
    if (error) options = before;
}

void ktApp::OnPublish() {
    ktAppBase::OnPublish();
    // Needs the command object, which exists from the constructor until CleanUp.
    ktCommandOptions& options = *getCommandObj();
    PublishVar("commandlogfile", options.commandLogFile, "");
    PublishVar("outputlogfile", options.outputLogFile, "");
    PublishVar("stoponerror", options.stopOnError, "");
    PublishVar("pauseonerror", options.pauseOnError, "");
    PublishVar("stepbystep", options.stepByStep, "");
    PublishFunction(
        "exportcb", [] { ktExportCB(); }, "(): export local clipboard to system clipboard");
    PublishFunction(
        "importcb", [] { ktImportCB(); }, "(): import local clipboard from system clipboard");
}
