#pragma once

#include <wx/bookctrl.h>
#include <wx/choice.h>
#include <wx/listbox.h>
#include <wx/textctrl.h>

#include <stdexcept>

#include "support/userinput.h"

/// What a user does to the controls of a dialog or frame, found by their names in its layouts. Of several with one
/// name, it takes one that is not hidden; a notebook's other pages count as shown.
class FormUser {
public:
    explicit FormUser(wxWindow& form) : form_(form) {}

    template <class Control = wxWindow>
    Control& Get(const std::string& name) const {
        auto* control = dynamic_cast<Control*>(Find(form_, ToWx(name)));
        if (!control) throw std::runtime_error("no such control is shown: " + name);
        return *control;
    }

    void Press(const std::string& button) const { Click(Get(button)); }
    void Type(const std::string& field, const std::string& text) const { Get<wxTextCtrl>(field).SetValue(ToWx(text)); }
    std::string Text(const std::string& field) const { return FromWx(Get<wxTextCtrl>(field).GetValue()); }
    /// In a choice or a list box; from 0.
    void Choose(const std::string& name, int item) const {
        auto& list = Get<wxControlWithItems>(name);
        list.SetSelection(item);
        SendCommand(list, dynamic_cast<wxChoice*>(&list) ? wxEVT_CHOICE : wxEVT_LISTBOX, item);
    }
    std::string Chosen(const std::string& name) const {
        return FromWx(Get<wxControlWithItems>(name).GetStringSelection());
    }

private:
    static wxWindow* Find(const wxWindow& parent, const wxString& name) {
        for (wxWindow* child : parent.GetChildren()) {
            if (child->IsTopLevel() || (!child->IsShown() && !dynamic_cast<const wxBookCtrlBase*>(&parent))) continue;
            if (child->GetName() == name) return child;
            if (wxWindow* found = Find(*child, name)) return found;
        }
        return nullptr;
    }

    wxWindow& form_;
};
