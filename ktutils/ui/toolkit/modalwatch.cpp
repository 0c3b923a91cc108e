#include "ui/toolkit/modalwatch.h"

#include <gtk/gtk.h>
#include <wx/dialog.h>
#include <wx/eventfilter.h>
#include <wx/modalhook.h>

#include <list>

#include "common/process/ktprocess.h"
#include "ui/toolkit/windowowner.h"

namespace {

bool TakesInput(const wxWindow& window) {
    GtkWidget* holder = gtk_grab_get_current();
    return window.IsEnabled() && (!holder || gtk_widget_get_toplevel(holder) == window.GetHandle());
}

/// The first hook to be registered is the last to be asked, so it sees only the dialogs that are really shown.
class ModalWatch : private wxModalDialogHook, private wxEventFilter {
public:
    ModalWatch() {
        Register();
        wxEvtHandler::AddFilter(this);
    }
    ~ModalWatch() override { wxEvtHandler::RemoveFilter(this); }

    struct OpenDialog {
        explicit OpenDialog(wxDialog* shown) : dialog(shown), placement(*shown) {}

        wxDialog* dialog;
        ktDialogPlacement placement;
        FPFlagsKeeper flags;
    };
    std::list<OpenDialog> openDialogs;

private:
    int Enter(wxDialog* dialog) override {
        openDialogs.emplace_back(dialog);
        return wxID_NONE;
    }
    void Exit(wxDialog*) override {
        if (!openDialogs.empty()) openDialogs.pop_back();
    }

    /// A click on a window that waits for the dialog would else bury the dialog.
    int FilterEvent(wxEvent& event) override {
        if (event.GetEventType() != wxEVT_ACTIVATE || openDialogs.empty()) return Event_Skip;
        wxDialog& dialog = *openDialogs.back().dialog;
        const auto* window = dynamic_cast<const wxWindow*>(event.GetEventObject());
        const bool isActivated = static_cast<wxActivateEvent&>(event).GetActive();
        if (isActivated && window && window != &dialog && !TakesInput(*window) && dialog.GetHandle()) dialog.Raise();
        return Event_Skip;
    }
};

ModalWatch watch;

}  // namespace

bool ktIsModalDialogOpen() {
    return !watch.openDialogs.empty();
}

wxDialog* ktGetInnermostDialog() {
    return watch.openDialogs.empty() ? nullptr : watch.openDialogs.back().dialog;
}
