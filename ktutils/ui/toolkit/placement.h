#pragma once

#include <wx/gdicmn.h>

class wxTopLevelWindow;
class wxWindow;

/// Pulls the window back onto the usable desktop. A dialog then keeps its position when shown; else it is centred.
void ktCheckWindowOnScreen(wxWindow* window);

/// Before showing: centres the window for wxDefaultPosition, else puts it at that screen position, on the desktop.
void ktPlaceDialog(wxTopLevelWindow& window, const wxPoint& position);

/// Before showing: where the window hides as little as possible of its owner and of the other windows that stand over
/// that, and on the desktop.
void ktPlaceBeside(wxTopLevelWindow& window, const wxWindow& owner);

/// After controls in or around `changed` were shown or got longer texts: lays them out again, and enlarges the
/// top-level window if they no longer fit.
void ktGrowToFit(wxWindow& changed);
