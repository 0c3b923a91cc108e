#pragma once

#include <wx/frame.h>

class wxSashEvent;

/// The main window. It builds itself through the factory operations of ktApp, which holds all its parts.
/// The run control and the warning signal, once PopulateToolBar has created them, are put at the toolbar's right end.
class ktMainFrame : public wxFrame {
public:
    ktMainFrame(wxFrame* parent, wxWindowID id, const wxString& title, long style = wxDEFAULT_FRAME_STYLE);

    /// During a calculation this asks it to stop; the frame closes when it has.
    void OnCloseWindow(wxCloseEvent& event);
    void OnUpdateDisable(wxUpdateUIEvent& event) { event.Enable(false); }

protected:
    bool TryAfter(wxEvent& event) override;

private:
    enum class PendingClose { kNone, kAskingToSave, kForced };

    void BuildToolBar();
    void BuildStatusBar();
    void LayOut();

    /// Of the project pane; null while that is hidden.
    wxWindow* GetVisiblePage() const;

    /// Cut, copy, paste and delete, and their update requests. They act on what has the focus.
    void OnEditCommand(wxCommandEvent& event);
    void OnCharHook(wxKeyEvent& event);
    void OnMenuOpening(wxMenuEvent& event);
    void OnSashDragProjectWindow(wxSashEvent& event);
    void OnIdle(wxIdleEvent& event);
    void OnActivate(wxActivateEvent& event);

    bool AskToClose();
    void ResumePendingClose();
    void StoreLayout();

    PendingClose pendingClose_ = PendingClose::kNone;
    bool askingToClose_ = false;
    bool wasActive_ = false;
};
