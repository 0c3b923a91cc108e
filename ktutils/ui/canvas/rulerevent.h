#pragma once

#include <wx/event.h>

/// The type of every uiRulerEvent.
inline const wxEventType uiRulerEventType = wxEVT_FIRST + 1601;

/// Tells a canvas's own handlers where the pointer is, whenever it moves with no button held.
class uiRulerEvent : public wxEvent {
public:
    uiRulerEvent() = default;
    uiRulerEvent(int id, double x, double y) : wxEvent(id, uiRulerEventType), userX(x), userY(y) {}

    wxEvent* Clone() const override { return new uiRulerEvent(*this); }

    double userX = 0;
    double userY = 0;

private:
    wxDECLARE_DYNAMIC_CLASS_NO_ASSIGN(uiRulerEvent);
};
