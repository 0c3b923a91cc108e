#include <wx/wx.h>

#include "support/realuser.h"
#include "support/windows.h"
#include "ui/dialogs/controls.h"

TEST(RefusedEntry, IsReplacedByTheNextTyping) {
    wxFrame frame(nullptr, wxID_ANY, "Layers");
    auto* panel = new wxPanel(&frame);
    auto* thickness = new wxTextCtrl(panel, wxID_ANY);  // has the focus first
    auto* layers = new wxListBox(panel, wxID_ANY, wxDefaultPosition, {200, 100}, wxSplit("Air,InP", ','));
    auto* close = new wxButton(panel, wxID_ANY, "Close");
    panel->SetSizer(new wxBoxSizer(wxVERTICAL));
    for (wxWindow* control : panel->GetChildren()) panel->GetSizer()->Add(control);
    for (const wxEventType type : {wxEVT_LISTBOX, wxEVT_BUTTON})
        panel->Bind(wxEventTypeTag<wxCommandEvent>(type),
                    [&](wxCommandEvent&) { RefuseEntry(*thickness, "That is not a number."); });
    ASSERT_TRUE(ShowAndActivate(frame));

    RealUser user;
    user.Perform([&] {
        for (wxWindow* control : {static_cast<wxWindow*>(layers), static_cast<wxWindow*>(close)}) {
            user.Look([&] { thickness->SetValue("0,5"); });
            user.Click(*control);
            user.Await("the message", [&] { return !frame.IsActive(); });
            user.Press("Return");
            user.Await("the field", [&] {
                return frame.IsActive() && thickness->HasFocus() && thickness->GetStringSelection() == "0,5";
            });
            user.Type("4");
            user.Await("the new entry", [&] { return thickness->GetValue() == "4"; });
        }
    });
}
