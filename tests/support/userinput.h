#pragma once

// What a user does to a window, without the slow way through the display.

#include <wx/dialog.h>
#include <wx/modalhook.h>
#include <wx/msgdlg.h>

#include <functional>
#include <string>
#include <vector>

#include "ui/toolkit/wxtext.h"

inline void SendCommand(wxWindow& control, wxEventType type, int item = 0) {
    wxCommandEvent event(type, control.GetId());
    event.SetEventObject(&control);
    event.SetInt(item);
    control.ProcessWindowEvent(event);
}

inline void Click(wxWindow& button) {
    SendCommand(button, wxEVT_BUTTON);
}

/// Offers the key to the window's parents first, as the toolkit does.
inline void SendKey(wxWindow& window, int key, int modifiers = wxMOD_NONE) {
    for (const wxEventType type : {wxEVT_CHAR_HOOK, wxEVT_KEY_DOWN}) {
        wxKeyEvent event(type);
        event.SetEventObject(&window);
        event.m_keyCode = key;
        event.SetControlDown(modifiers & wxMOD_CONTROL);
        event.SetShiftDown(modifiers & wxMOD_SHIFT);
        if (window.ProcessWindowEvent(event)) return;
    }
}

/// While it lives, message boxes are noted and answered without being shown.
class MessageBoxes : public wxModalDialogHook {
public:
    MessageBoxes() { Register(); }

    int answer = wxID_OK;
    std::vector<std::string> texts;

private:
    int Enter(wxDialog* dialog) override {
        const auto* box = dynamic_cast<wxMessageDialog*>(dialog);
        if (!box) return wxID_NONE;
        texts.push_back(FromWx(box->GetMessage()));
        return answer;
    }
};

/// While it lives, dialogs of this class are not shown: the function fills them in and gives the button's id.
template <class Dialog>
class ModalAnswers : public wxModalDialogHook {
public:
    explicit ModalAnswers(std::function<int(Dialog&)> answer) : answer_(std::move(answer)) { Register(); }

private:
    int Enter(wxDialog* dialog) override {
        auto* wanted = dynamic_cast<Dialog*>(dialog);
        return wanted ? answer_(*wanted) : wxID_NONE;
    }

    std::function<int(Dialog&)> answer_;
};
