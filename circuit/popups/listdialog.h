#pragma once

#include "common/objects/ktevents.h"
#include "ui/dialogs/ddialog.h"

class VqObject;
class wxListBox;

/// A list of things that belong to an object of a circuit, each of which is edited in a sheet of its own. Changes hold
/// at once: there is no Cancel. Positions count from 1.
class VqListDialog : public DDialog, private ktEventListener {
public:
    /// True when something was changed.
    bool Execute(const wxPoint& position);

    void SetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

protected:
    /// The names of a layout and of its controls.
    struct Controls {
        const char* layout;
        const char* list;
        const char* edit;
    };

    VqListDialog(wxWindow* parent, const Controls& controls, const VqObject& owner);

    virtual wxArrayString GetLines() const = 0;
    /// These two answer whether they changed something. The second gets the commands of all other controls, and 0 for
    /// an empty list.
    virtual bool EditEntry(int position) = 0;
    virtual bool Perform(const wxString& /*control*/, int /*position*/) { return false; }

    wxListBox& GetList() const { return *list_; }

private:
    void OnEvent(ktEvent& event, int datum) override;

    Controls controls_;
    wxListBox* list_;
    bool changed_ = false;
};
