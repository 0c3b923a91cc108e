// The application's lists of messages and warnings.

#include <gtk/gtk.h>
#include <wx/listbox.h>
#include <wx/notebook.h>
#include <wx/treectrl.h>

#include <utility>

#include "common/errors/kterror.h"
#include "common/process/ktprocess.h"
#include "ui/application/ktapp.h"
#include "ui/application/lateoutput.h"
#include "ui/application/runcontrol.h"
#include "ui/scripting/ktcommandobject.h"

namespace {

/// Over the messages, but not over the project's tree, with which the user works: beside that the lit signal will do.
void BringWarningsForward(ktApp& app) {
    const wxListBox* list = app.getWarningsListBox();
    const auto* notebook = list ? dynamic_cast<const wxNotebook*>(list->GetParent()) : nullptr;
    const wxWindow* shown = notebook ? notebook->GetCurrentPage() : nullptr;
    if (!dynamic_cast<const wxTreeCtrl*>(shown)) app.ShowWarnings();
}

}  // namespace

void printLineHookGUI(int channel, const char* text) {
    const FPFlagsKeeper calculationsFlags;
    ktApp* app = ktApp::getInstance();
    if (!app) return;
    if (channel == kMessageChannel)
        app->PrintMessage(text);
    else
        app->PrintWarning(text);
}

void ktApp::PrintMsg(const KTString& text, bool warning) {
    if (wxListBox* list = warning ? getWarningsListBox() : getMessagesListBox())
        (warning ? warningLines_ : messageLines_).Print(*list, text);
}

void ktApp::PrintWarning(const KTString& text) {
    PrintMsg(text, true);
    // Who runs a script does not look at the list.
    if (const ktCommandObject* commands = getCommandObj(); commands && commands->IsClientWaiting())
        ktWriteLateOutput(text);
    if (warningDeferrals_ > 0)
        warningsPending_ = true;
    else
        BringWarningsForward(*this);
    if (ktWarnSignal* signal = getWarnSignal()) signal->ShowWarnSignal();
}

void ktApp::ClearWarnings() {
    if (wxListBox* list = getWarningsListBox()) list->Clear();
    if (ktWarnSignal* signal = getWarnSignal()) signal->HideWarnSignal();
}

void ktApp::OnIdle(wxIdleEvent& event) {
    if (std::exchange(warningsPending_, false)) BringWarningsForward(*this);
    event.Skip();
}

void ktApp::SelectNotebookPage(int id) {
    wxNotebook* notebook = windows_.notebook;
    if (!notebook) return;
    for (int page = static_cast<int>(notebook->GetPageCount()) - 1; page >= 0; --page) {
        if (notebook->GetPage(page)->GetId() != id) continue;
        // SetSelection would take the keyboard from the window in which the user is typing.
        gtk_notebook_set_current_page(GTK_NOTEBOOK(notebook->GetHandle()), page);
        return;
    }
}
