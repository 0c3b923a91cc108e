#include "ui/toolkit/modalloop.h"

#include <gtk/gtk.h>
#include <wx/dialog.h>
#include <wx/evtloop.h>
#include <wx/modalhook.h>
#include <wx/scopeguard.h>

#include "ui/toolkit/windowdisabler.h"

namespace {

void PressButtonOrClose(wxDialog& dialog, int id) {
    wxWindow* button = dialog.FindWindow(id);
    if (!button) {
        dialog.Close();
        return;
    }
    wxCommandEvent click(wxEVT_BUTTON, id);
    click.SetEventObject(button);
    button->ProcessWindowEvent(click);
}

/// Else a click on a disabled window would bury a dialog without a parent, and the program would seem to hang.
void KeepAboveActiveWindow(wxDialog& dialog) {
    if (const wxWindow* owner = dialog.GetParentForModalDialog())
        gtk_window_set_transient_for(GTK_WINDOW(dialog.GetHandle()), GTK_WINDOW(owner->GetHandle()));
}

/// Whether the user has opened the dialog by typing, and so goes on typing in it. Nobody else's keys may reach a dialog
/// that is not to be seen yet: an Enter would confirm it.
bool IsOpenedByTyping() {
    GdkEvent* event = gtk_get_current_event();
    if (!event) return false;
    guint key = 0;
    const bool isTyped = gdk_event_get_event_type(event) == GDK_KEY_PRESS && gdk_event_get_keyval(event, &key) &&
                         gdk_keyval_to_unicode(key) > ' ';
    gdk_event_free(event);
    return isTyped;
}

void ReleaseInput(GtkWindow* dialog) {
    if (gtk_window_is_active(dialog)) gtk_grab_remove(GTK_WIDGET(dialog));
}

void ShowWithInput(wxDialog& dialog) {
    const bool isOpenedByTyping = IsOpenedByTyping();
    if (wxWindow* holder = wxWindow::GetCapture()) holder->GTKReleaseMouseAndNotify();
    dialog.Show();

    // A dialog of the toolkit that is still open holds all input unless we take it over.
    const bool inputIsHeld = gtk_grab_get_current();
    if (!inputIsHeld && !isOpenedByTyping) return;
    gtk_grab_add(dialog.GetHandle());
    // Until the dialog is active, what the user types reaches the window before, which is disabled.
    if (!inputIsHeld) g_signal_connect(dialog.GetHandle(), "notify::is-active", G_CALLBACK(ReleaseInput), nullptr);
}

}  // namespace

void ktModalLoop::Run(wxDialog& dialog) {
    wxCHECK_RET(!IsRunning(), "the dialog is already running");

    wxEventLoop loop;
    loop_ = &loop;
    stage_ = Stage::kShowing;
    wxON_BLOCK_EXIT_NULL(loop_);

    const int answer = wxModalDialogHook::CallEnter(&dialog);
    if (answer != wxID_NONE) {
        PressButtonOrClose(dialog, answer);
        return;
    }

    KeepAboveActiveWindow(dialog);
    {
        const ktWindowDisabler disabler(&dialog);
        ShowWithInput(dialog);
        if (stage_ == Stage::kShowing) {
            stage_ = Stage::kLooping;
            loop.Run();
        }
    }
    // Hiding comes last, so that the focus goes back to a window that is enabled again.
    g_signal_handlers_disconnect_by_func(dialog.GetHandle(), reinterpret_cast<void*>(ReleaseInput), nullptr);
    gtk_grab_remove(dialog.GetHandle());
    dialog.Hide();
    wxModalDialogHook::CallExit(&dialog);
}

void ktModalLoop::End() {
    if (IsRunning() && stage_ == Stage::kLooping) loop_->ScheduleExit();
    stage_ = Stage::kEnded;
}
