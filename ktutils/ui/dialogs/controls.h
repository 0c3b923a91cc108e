#pragma once

// Reading and writing controls whose class is only known from a layout.

#include <wx/textctrl.h>
#include <wx/window.h>

#include <optional>
#include <string>
#include <string_view>

/// Shows a programming fault in a dialog or its layout and ends the process with status 1.
[[noreturn]] void DDFatal(const std::string& message);

[[noreturn]] void DDWrongClass(const wxWindow& control, const wxClassInfo& wanted);

/// A control of another class is a fatal fault.
template <class Control>
Control& DDTrapClass(wxWindow& control) {
    auto* wanted = dynamic_cast<Control*>(&control);
    if (!wanted) DDWrongClass(control, *wxCLASSINFO(Control));
    return *wanted;
}

/// The text of a text field or combo box; nothing for any other control.
std::optional<std::string> GetEntryText(const wxWindow& control);

/// Sets the text of a text field or combo box, or the label of any other control. False when it is no control.
bool SetControlText(wxWindow& control, std::string_view text);

/// Whether it is a radio box, a choice, a list box or a radio button, which stands for its group from there on.
bool HasItems(const wxWindow& control);

/// Counts from 0; -1 when nothing is selected or the control has no items.
int GetSelectedItem(const wxWindow& control);

/// False when there is no such item; a choice or list box then has no selection.
bool SelectItem(wxWindow& control, int item);

/// Whether the window is shown, or a page to which its notebook can turn.
bool CanBeShown(const wxWindow& window);

/// Turns the notebooks around the control to its page and gives it the focus, with its text selected.
void BringToUser(wxWindow& control);

/// Brings the control to the user and says what is wrong with its entry. Always false, as CheckEntries then is.
bool RefuseEntry(wxWindow& control, const wxString& fault);
