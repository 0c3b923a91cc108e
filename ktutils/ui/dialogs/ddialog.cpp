#include "ui/dialogs/ddialog.h"

#include <wx/button.h>
#include <wx/msgdlg.h>
#include <wx/textctrl.h>

#include <algorithm>
#include <cstdlib>
#include <ranges>

#include "ui/dialogs/controls.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr std::size_t kMostSlavePanels = 20;
constexpr char kPageSelector[] = "IDTABBED";

}  // namespace

// In the event table, not bound, so that the tables of derived windows come first.
#define DD_COMMAND_EVENTS(handler)        \
    EVT_BUTTON(wxID_ANY, handler)         \
    EVT_CHECKBOX(wxID_ANY, handler)       \
    EVT_CHOICE(wxID_ANY, handler)         \
    EVT_LISTBOX(wxID_ANY, handler)        \
    EVT_LISTBOX_DCLICK(wxID_ANY, handler) \
    EVT_TEXT(wxID_ANY, handler)           \
    EVT_TEXT_ENTER(wxID_ANY, handler)     \
    EVT_SLIDER(wxID_ANY, handler)         \
    EVT_RADIOBOX(wxID_ANY, handler)       \
    EVT_RADIOBUTTON(wxID_ANY, handler)    \
    EVT_COMBOBOX(wxID_ANY, handler)       \
    EVT_CHECKLISTBOX(wxID_ANY, handler)

// clang-format off
wxBEGIN_EVENT_TABLE(DDialog, wxDialog)
    EVT_CLOSE(DDialog::OnCloseWindow)
    EVT_CHAR_HOOK(DDialog::OnCharHook)
    DD_COMMAND_EVENTS(DDialog::DoCommandEvent)
wxEND_EVENT_TABLE()

wxBEGIN_EVENT_TABLE(DPanel, wxPanel)
    DD_COMMAND_EVENTS(DPanel::DoCommandEvent)
wxEND_EVENT_TABLE();
// clang-format on

void DWindowB::AddSlavePanel(DPanel* panel) {
    if (slaves_.size() < kMostSlavePanels) slaves_.push_back(panel);
}

void DWindowB::RouteCommand(wxCommandEvent& event) {
    if (IsSettingControls()) return;

    // The commands of a frame that was opened from this window come by here too.
    auto* control = dynamic_cast<wxWindow*>(event.GetEventObject());
    if (!control || wxGetTopLevelParent(control) != wxGetTopLevelParent(getWindow())) return event.Skip();

    if (event.GetEventType() == wxEVT_TEXT) UnmarkEntry(*control);
    OnCommand(*control, control->GetName(), event);
}

void DWindowB::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name == kPageSelector && !slaves_.empty())
        ShowSlavePanel(event.GetInt());
    else
        DDCommand(control, event);
}

void DWindowB::ShowSlavePanel(int index) {
    if (shownSlave_) shownSlave_->Hide();
    shownSlave_ = slaves_[std::clamp(index, 0, static_cast<int>(slaves_.size()) - 1)];
    shownSlave_->Show();
    ktGrowToFit(*shownSlave_);
}

void DWindowB::SetupWindow() {
    DDialogB::SetupWindow();
    for (DPanel* slave : slaves_ | std::views::reverse) slave->SetupWindow();
    shownSlave_ = slaves_.empty() ? nullptr : slaves_.front();
}

void DWindowB::SetData() {
    for (DPanel* slave : slaves_) slave->SetData();
    DDialogB::SetData();
}

void DWindowB::GetData() {
    for (DPanel* slave : slaves_) slave->GetData();
    DDialogB::GetData();
}

bool DWindowB::CheckEntries() {
    wxWindow* selector = FindChild(kPageSelector);
    for (int index = 0; DPanel * slave : slaves_) {
        if (selector && !slave->IsShown() && slave->FindWrongEntry()) {
            SelectItem(*selector, index);
            ShowSlavePanel(index);
        }
        if (CanBeShown(*slave) && !slave->CheckEntries()) return false;
        ++index;
    }
    return DDialogB::CheckEntries();
}

DDialog::DDialog(wxWindow* parent, const char* name) {
    setWindow(this);
    if (!parent) {
        SetName(ToWx(name));
        return;
    }
    if (!ktCreateFromLayout(*this, parent, name)) {
        wxMessageBox(ToWx(name), "Resource not found:");
        std::exit(EXIT_FAILURE);
    }
    if (auto* ok = dynamic_cast<wxButton*>(FindChild("IDOK"))) ok->SetDefault();
    Centre();
}

int DDialog::DoExecute() {
    ownedByCaller_ = true;
    SetupWindow();
    ktGrowToFit(*this);
    loop_.Run(*this);
    if (getCloseCode() == kDialogCancel) setDirty(false);
    return getCloseCode();
}

void DDialog::DismissWindow() {
    if (ownedByCaller_)
        loop_.End();
    else if (IsModal())
        EndModal(getCloseCode());
    else if (IsShown())
        Destroy();
}

void DDialog::OnCloseWindow(wxCloseEvent&) {
    CloseWindow(kDialogCancel);
}

void DDialog::OnCharHook(wxKeyEvent& event) {
    // Without a Cancel button the toolkit would take Escape for OK.
    if (event.GetKeyCode() == WXK_ESCAPE && !event.HasAnyModifiers() && !FindChild(wxID_CANCEL))
        Close();
    else
        event.Skip();
}

DPanel::DPanel(wxWindow* parent, const char* name) {
    setWindow(this);
    if (!parent) {
        SetName(ToWx(name));
        return;
    }
    if (!ktCreateFromLayout(*this, parent, name)) DDFatal(std::string(name) + " resource not found");
    if (wxWindow* ok = FindChild("IDOK")) DDTrapClass<wxButton>(*ok).SetDefault();
}
