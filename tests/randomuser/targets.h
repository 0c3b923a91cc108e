#pragma once

// What a user can reach in the program's windows at a moment.

#include <wx/window.h>

#include <functional>
#include <string>
#include <vector>

#include "choices.h"

/// One thing to do. It is known by a name that says where it is and what it does.
struct Target {
    std::string name;
    double weight;
    std::function<void()> act;
};

/// Frames, dialogs and pop-up windows that take input.
std::vector<wxWindow*> FindWindowsWithInput();

/// "vzChart 'Power'"
std::string NameOf(const wxWindow& window);

/// Menu items, tools, controls and gestures in a window, but not its end.
std::vector<Target> FindTargets(wxWindow& window, Choices& choices);

/// A point worth clicking: that of a drawn object, a row or a tree item, or else any.
wxPoint ChoosePoint(wxWindow& window, Choices& choices);

/// Those that take the mouse or the keyboard themselves.
std::vector<wxWindow*> FindSurfaces(wxWindow& window);

std::string ChooseText(Choices& choices);

/// Answers a menu, or a window of the desktop, that has all input. False when there is none.
bool AnswerToolkit(Choices& choices);
