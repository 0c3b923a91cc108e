#pragma once

// Which windows stay above which. A dialog or message box belongs over the window that caused it: under any other
// nobody might see it, and the program would seem to hang.

#include <wx/dialog.h>
#include <wx/weakref.h>
#include <wx/window.h>

/// For a frame that is opened from the parent, which may be null. It floats on that, except on the main window: a click
/// brings either to the front, and the task bar leads back to the other.
long ktFrameStyle(const wxWindow* parent);

/// The top-level window whose event is being handled, or else the active one; in doubt the main window. While a dialog
/// is open, never one that it disables. Null only without any window.
wxWindow* ktDialogOwner();

/// Lives while a modal dialog, of ours or of the toolkit, is shown (modalwatch.cpp). The dialog keeps the parent that
/// it was given unless that takes no input, or is the main window, which stands for none.
class ktDialogPlacement {
public:
    explicit ktDialogPlacement(wxDialog& dialog);
    ~ktDialogPlacement();
    ktDialogPlacement(const ktDialogPlacement&) = delete;
    ktDialogPlacement& operator=(const ktDialogPlacement&) = delete;

private:
    void GiveTo(wxWindow* parent);

    wxDialog& dialog_;
    wxWeakRef<wxWindow> formerParent_;
    bool isChild_ = false;
    bool moved_ = false;
};

/// Lives while a handler has the event: what it shows was caused by the event's window.
class ktEventCause {
public:
    explicit ktEventCause(const wxEvent& event);
    ~ktEventCause();
    ktEventCause(const ktEventCause&) = delete;
    ktEventCause& operator=(const ktEventCause&) = delete;

private:
    wxWindow* outerWindow_;
};
