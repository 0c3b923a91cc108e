#include "ui/toolkit/windowowner.h"

#include <wx/app.h>
#include <wx/dialog.h>
#include <wx/frame.h>
#include <wx/menu.h>
#include <wx/msgdlg.h>

#include <utility>

#include "ui/toolkit/modalwatch.h"

namespace {

/// A top-level window, which may be gone by now.
constinit wxWindow* causingWindow = nullptr;

wxWindow* WindowOf(const wxEvent& event) {
    wxObject* source = event.GetEventObject();
    const auto* menu = dynamic_cast<const wxMenuBase*>(source);
    return menu ? menu->GetWindow() : dynamic_cast<wxWindow*>(source);
}

bool TakesInput(wxWindow* window) {
    return wxTopLevelWindows.Find(window) && window->IsShownOnScreen() && window->IsEnabled() &&
           !wxTheApp->IsScheduledForDestruction(window);
}

}  // namespace

long ktFrameStyle(const wxWindow* parent) {
    const bool floats = parent && parent != wxTheApp->GetTopWindow();
    return wxDEFAULT_FRAME_STYLE | (floats ? wxFRAME_FLOAT_ON_PARENT | wxFRAME_NO_TASKBAR : 0);
}

wxWindow* ktDialogOwner() {
    wxWindow* const candidates[] = {causingWindow, wxGetTopLevelParent(wxGetActiveWindow()), ktGetInnermostDialog()};
    for (wxWindow* candidate : candidates)
        if (TakesInput(candidate)) return candidate;
    return wxTheApp ? wxTheApp->GetTopWindow() : nullptr;
}

// ktDialogPlacement

ktDialogPlacement::ktDialogPlacement(wxDialog& dialog) : dialog_(dialog), formerParent_(dialog.GetParent()) {
    wxWindow* given = wxGetTopLevelParent(formerParent_);
    if (given != wxTheApp->GetTopWindow() && TakesInput(given)) return;
    wxWindow* owner = ktDialogOwner();
    if (!owner || owner == given || owner == &dialog) return;
    isChild_ = formerParent_ && formerParent_->GetChildren().Find(&dialog);
    moved_ = true;
    GiveTo(owner);
}

ktDialogPlacement::~ktDialogPlacement() {
    // The desktop gives the keyboard to whatever window lies on top: after an error in a typed line, to an editor's.
    wxWindow* owner = wxGetTopLevelParent(dialog_.GetParent());
    if (dynamic_cast<wxMessageDialog*>(&dialog_) && TakesInput(owner)) owner->Raise();
    // It may be shown again, and must not be deleted with a window that was not its parent.
    if (moved_) GiveTo(formerParent_);
}

/// The toolkit goes by the parent when it shows a dialog. A box of the desktop is in no list of children.
void ktDialogPlacement::GiveTo(wxWindow* parent) {
    if (isChild_ && dialog_.GetParent()) dialog_.GetParent()->RemoveChild(&dialog_);
    if (isChild_ && parent)
        parent->AddChild(&dialog_);
    else
        dialog_.SetParent(parent);
}

// ktEventCause

ktEventCause::ktEventCause(const wxEvent& event)
    : outerWindow_(std::exchange(causingWindow, wxGetTopLevelParent(WindowOf(event)))) {}

ktEventCause::~ktEventCause() {
    causingWindow = outerWindow_;
}
