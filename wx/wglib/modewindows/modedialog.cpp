/*
 * Guards the commands of a dialog and gives its subclasses help with controls, entries and
 * questions. A command passes through OnCommand, which drops it during a calculation and otherwise
 * displays the failure left in the shared `error`. Actions that need typed values go through
 * ReadControls first, so CheckEntries can refuse an entry before GetData takes it over.
 */
#include "wx/wglib/modewindows/modedialog.h"

#include <wx/msgdlg.h>
#include <wx/sizer.h>

#include <cmath>

#include "common/parameters/ktparameter.h"
#include "common/process/ktrun.h"
#include "ui/dialogs/controls.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/plots/wgwindows.h"

void wgModeDialog::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (running) return;
    WGDialog::OnCommand(control, name, event);
    error.display();
}

void wgModeDialog::CloseWindow(int code) {
    if (!running) WGDialog::CloseWindow(code);
}

void wgModeDialog::OnControl(const char* name, std::function<void()> action) {
    DConnect([action = std::move(action)](const char*, DDialogB*, void*) { action(); }, name);
}

void wgModeDialog::OnControlAfterReading(const char* name, std::function<void()> action) {
    OnControl(name, [this, action = std::move(action)] {
        if (ReadControls()) action();
    });
}

bool wgModeDialog::ReadControls() {
    if (!CheckEntries()) return false;
    GetData();
    return !error;
}

bool wgModeDialog::Require(bool isRight, const char* control, const char* reason) {
    // The name must belong to an existing child, as the pointer is used unchecked.
    wxWindow& window = *FindChild(control);
    // IsThisEnabled looks at the control's own state, so a disabled parent does not excuse a wrong
    // entry.
    return isRight || !window.IsShown() || !window.IsThisEnabled() || RefuseEntry(window, ToWx(reason));
}

double wgModeDialog::TypedValue(const char* control) const {
    const ErrorSetAside earlierError;
    ktParameter<double> typed;
    typed.SetValueOrExpression(GetNameSpace(), GetEntryText(*FindChild(control)).value_or(""));
    const double value = error || !typed.GetFault().Empty() ? NAN : typed.GetValue();
    // Clears what the evaluation raised, so a typing mistake shows up as NaN alone. NaN fails
    // comparisons such as > 0, which lets a range check refuse it too.
    error.reset();
    return value;
}

void wgModeDialog::ShowControls(std::initializer_list<const char*> names, bool show) {
    for (const char* name : names) wgShowWindow(FindChild(name), show);
}

void wgModeDialog::EnableControls(std::initializer_list<const char*> names, bool enable) {
    for (const char* name : names) {
        wxWindow* control = FindChild(name);
        // Without a focus the dialog would not even see Escape.
        if (!enable && control->HasFocus()) FindChild(wxID_CANCEL)->SetFocus();
        control->Enable(enable);
    }
}

void wgModeDialog::FitToControls() {
    GetSizer()->SetSizeHints(this);
    Layout();
}

// Interrupts nothing by itself: it leaves a mark in `error`, which the calculation has to look at.
void wgModeDialog::RequestStop() {
    error.set("Kill pressed");
    error.code = kErrorUserAbort;
}

bool wgModeDialog::Ask(const char* question) {
    return wxMessageBox(ToWx(Trimmed(question)), kBoxTitle, wxYES_NO | wxICON_QUESTION, this) == wxYES;
}

// Test for a value first: No is a filled answer holding false, while Cancel gives an empty one.
std::optional<bool> wgModeDialog::AskOrGoBack(const char* question) {
    const int answer = wxMessageBox(ToWx(question), GetTitle(), wxYES_NO | wxCANCEL | wxICON_QUESTION, this);
    return answer == wxYES || answer == wxNO ? std::optional(answer == wxYES) : std::nullopt;
}

void wgModeDialog::Tell(const char* text, const char* title) {
    wxMessageBox(ToWx(Trimmed(text)), ToWx(title), wxOK | wxICON_INFORMATION, this);
}
