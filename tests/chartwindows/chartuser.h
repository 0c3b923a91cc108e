/*
 * Hands made-up events straight to a window's handlers, so their effect is there when the call
 * returns and no real pointer is needed. The other helpers read the canvas picture back for
 * comparison.
 */
#pragma once

// What a user does to a chart window, and sees in it.

#include <cstring>

#include "chartengine/chartfixture.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "ui/charts/windows/vzframe.h"
#include "ui/dialogs/ddialog.h"

inline void SendMouse(wxWindow& canvas, wxEventType type, wxPoint at, bool shift = false) {
    wxMouseEvent event(type);
    event.SetEventObject(&canvas);
    event.SetPosition(at);
    // Motion is sent with the button held, since that is how a handler tells dragging from
    // hovering; on release the button is already up.
    event.SetLeftDown(type == wxEVT_LEFT_DOWN || type == wxEVT_MOTION);
    event.SetShiftDown(shift);
    canvas.ProcessWindowEvent(event);
}

inline void Drag(wxWindow& canvas, wxPoint from, wxPoint to, bool shift = false) {
    SendMouse(canvas, wxEVT_LEFT_DOWN, from, shift);
    // A click has equal ends and so sends no motion.
    if (to != from) SendMouse(canvas, wxEVT_MOTION, to, shift);
    SendMouse(canvas, wxEVT_LEFT_UP, to, shift);
}

inline void ClickAt(wxWindow& canvas, wxPoint at, bool shift = false) {
    Drag(canvas, at, at, shift);
}

inline void Choose(wxWindow& window, int command) {
    wxCommandEvent event(wxEVT_MENU, command);
    window.ProcessWindowEvent(event);
}

/// Of a widget that fills the canvas.
inline wxPoint PixelOf(const wxWindow& canvas, const PointT<int>& units) {
    // Integer division rounds down: 6000 units on a canvas 400 pixels wide give 300.
    const wxSize size = canvas.GetClientSize();
    return {units.x * size.x / 8000, units.y * size.y / 6000};
}

inline wxImage Shown(vzCanvas& canvas) {
    return canvas.GetPicture().ConvertToImage();
}

inline bool SamePicture(const wxImage& a, const wxImage& b) {
    // Sizes are compared first, otherwise memcmp() could read beyond the smaller image.
    return a.GetSize() == b.GetSize() && std::memcmp(a.GetData(), b.GetData(), 3 * a.GetWidth() * a.GetHeight()) == 0;
}

/// Shows the dialog for a moment when screenshots are wanted.
inline void KeepDialogScreenshot(wxDialog& dialog, const std::string& name) {
    if (std::getenv("KT_SCREENSHOTS") && ShowAndActivate(dialog)) KeepScreenshot(dialog, name);
}
