#pragma once

#include <wx/dialog.h>
#include <wx/panel.h>

#include <vector>

#include "ui/dialogs/ddialogb.h"
#include "ui/toolkit/modalloop.h"

class DPanel;

/// What DDialog and DPanel share: one entry for all commands, and slave panels that are transferred with the window.
class DWindowB : public DDialogB {
public:
    /// The panel is a child window and is not owned. Panels after the twentieth are ignored.
    void AddSlavePanel(DPanel* panel);

    /// Receives the commands of all controls. Pass on what is not handled: a control named "IDTABBED" switches
    /// between the slave panels, the standard buttons close the window.
    virtual void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event);

    void GetData() override;
    void SetData() override;
    void SetupWindow() override;
    bool CheckEntries() override;

protected:
    void RouteCommand(wxCommandEvent& event);

private:
    void ShowSlavePanel(int index);

    std::vector<DPanel*> slaves_;
    DPanel* shownSlave_ = nullptr;
};

/// A dialog made from a named layout. Whoever calls DoExecute owns it (a local object or a unique_ptr); one that is
/// shown with Show destroys itself when it is closed.
class DDialog : public wxDialog, public DWindowB {
public:
    /// With a null parent the window is not created; a derived class may do that itself.
    DDialog(wxWindow* parent, const char* name);

    /// Sets the window up and runs it modally. Answers the code given to CloseWindow, see DDialogResult.
    virtual int DoExecute();

    void OnCloseWindow(wxCloseEvent& event);

protected:
    void DoCommandEvent(wxCommandEvent& event) { RouteCommand(event); }
    void DismissWindow() override;

private:
    void OnCharHook(wxKeyEvent& event);

    ktModalLoop loop_;
    bool ownedByCaller_ = false;

    wxDECLARE_EVENT_TABLE();
};

/// A panel made from a named layout. Its owner calls SetupWindow and GetData, or adds it as a slave panel.
class DPanel : public wxPanel, public DWindowB {
public:
    /// With a null parent the window is not created; a derived class may do that itself.
    DPanel(wxWindow* parent, const char* name);

protected:
    void DoCommandEvent(wxCommandEvent& event) { RouteCommand(event); }

private:
    wxDECLARE_EVENT_TABLE();
};
