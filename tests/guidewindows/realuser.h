/*
 * Plays mouse and keyboard input through wxUIActionSimulator and checks after each action that it
 * had its effect. The input goes to a place on the screen or to whatever has the focus, not to a
 * given window, so the helpers first wait until the window is active or the field focused. Await
 * is the base of them all: it polls a condition and throws with a description when the condition
 * does not come true.
 */
#pragma once

#include <gtk/gtk.h>
#include <wx/listbox.h>
#include <wx/textctrl.h>
#include <wx/toolbar.h>
#include <wx/uiaction.h>

#include <memory>
#include <stdexcept>

#include "support/windows.h"
#include "ui/toolkit/wxtext.h"

/// Mouse and keys through the display. Each action returns when it has arrived and was handled, and throws when it
/// does not.
namespace RealUser {

inline void Await(const std::function<bool()>& done, const wxString& what) {
    if (!WaitFor(done)) throw std::runtime_error("waited in vain for " + FromWx(what));
}

/// Until the window gets an event of that type.
inline void AwaitEvent(wxWindow& window, wxEventType type, const std::function<void()>& action, const wxString& what) {
    // Shared with the handler, which stays bound after this function has returned and may run
    // again for later events.
    const auto arrived = std::make_shared<bool>(false);
    window.Bind(wxEventTypeTag<wxEvent>(type), [arrived](wxEvent& event) {
        *arrived = true;
        // Without this the event would end here and the window's own handlers would not run.
        event.Skip();
    });
    // The handler must be bound before the action, or a quick event could be missed.
    action();
    Await([&] { return *arrived; }, what);
}

inline void AwaitActive(wxWindow& window) {
    auto& top = dynamic_cast<wxTopLevelWindow&>(*wxGetTopLevelParent(&window));
    Await([&] { return top.IsActive(); }, top.GetTitle());
}

inline void ClickAt(wxWindow& window, const wxPoint& place) {
    wxUIActionSimulator mouse;
    mouse.MouseMove(window.GetScreenPosition() + place);
    mouse.MouseClick();
}

inline void ClickOn(wxWindow& control) {
    AwaitActive(control);
    ClickAt(control, wxPoint() + control.GetSize() / 2);
}

inline void Press(wxWindow& button) {
    AwaitEvent(
        button, wxEVT_BUTTON, [&] { ClickOn(button); }, button.GetName());
}

/// Replaces the field's text.
inline void Type(wxWindow& field, const std::string& text) {
    ClickOn(field);
    // Keys typed before the field has the focus would end up in another control.
    Await([&] { return field.HasFocus(); }, field.GetName());
    wxUIActionSimulator keyboard;
    // Ctrl+A selects the old text, so the first character typed replaces it.
    keyboard.Char('a', wxMOD_CONTROL);
    keyboard.Text(text.c_str());
    Await([&] { return dynamic_cast<wxTextCtrl&>(field).GetValue() == ToWx(text); }, ToWx(text));
}

/// Rows count from 0.
inline void Select(wxWindow& list, int row) {
    // Lies within the first row as long as the list is not scrolled. Other rows are reached by
    // keys, which needs no row height.
    constexpr int kFirstRowY = 10;
    auto& box = dynamic_cast<wxListBox&>(list);
    AwaitActive(box);
    ClickAt(box, {box.GetSize().x / 2, kFirstRowY});
    Await([&] { return box.HasFocus() && box.GetSelection() == 0; }, "the first row");
    for (int next = 1; next <= row; ++next) {
        wxUIActionSimulator().Char(WXK_DOWN);
        // One key at a time: the next is sent when the selection has moved. Row 0 needs none.
        Await([&] { return box.GetSelection() == next; }, "the next row");
    }
}

inline void ClickTool(wxFrame& frame, const wxString& tip) {
    AwaitActive(frame);
    wxToolBar& bar = *frame.GetToolBar();
    GtkAllocation whole{}, tool{};
    // Finds the tool by its tip and reads its place anew on each poll. GTK reports a width of 1
    // until a widget has been laid out, hence the comparison with 1.
    const auto isLaidOut = [&] {
        for (int position = 0; position < static_cast<int>(bar.GetToolsCount()); ++position) {
            if (bar.GetToolByPos(position)->GetShortHelp() != tip) continue;
            gtk_widget_get_allocation(GTK_WIDGET(bar.GTKGetToolbar()), &whole);
            gtk_widget_get_allocation(GTK_WIDGET(gtk_toolbar_get_nth_item(bar.GTKGetToolbar(), position)), &tool);
        }
        return tool.width > 1;
    };
    Await(isLaidOut, tip);
    // Both allocations count from the same origin, so the difference is the place within the bar:
    // a tool at 40, 30 wide, in a bar at 0 is clicked at 55.
    const wxPoint centre(tool.x - whole.x + tool.width / 2, tool.y - whole.y + tool.height / 2);
    AwaitEvent(
        bar, wxEVT_TOOL, [&] { ClickAt(bar, centre); }, tip);
}

}  // namespace RealUser
