#pragma once

#include <wx/app.h>
#include <wx/toplevel.h>

#include <functional>
#include <string>

class wxImage;

/// Runs the event loop until `done` holds; false when it does not within the time.
bool WaitFor(const std::function<bool()>& done, int milliseconds = 10000);

/// Shows the window and waits until it is active: only then are sizes and positions final.
bool ShowAndActivate(wxTopLevelWindow& window);

/// What the screen shows now where the window is, with its title and bars.
wxImage PictureOf(wxWindow& window);

/// Saves the window as it is on the screen as NAME.png in the folder $KT_SCREENSHOTS; without that, does nothing.
void KeepScreenshot(wxWindow& window, const std::string& name);

/// The newest frame or dialog of this class that is shown, or null.
template <class Window>
Window* FindShown() {
    for (auto each = wxTopLevelWindows.rbegin(); each != wxTopLevelWindows.rend(); ++each) {
        auto* window = dynamic_cast<Window*>(*each);
        if (window && (*each)->IsShown() && !wxTheApp->IsScheduledForDestruction(*each)) return window;
    }
    return nullptr;
}

/// The first window of this class below `parent`, in the order of creation, or null.
template <class Window>
Window* FindInside(const wxWindow& parent) {
    for (wxWindow* child : parent.GetChildren()) {
        if (child->IsTopLevel()) continue;
        if (auto* window = dynamic_cast<Window*>(child)) return window;
        if (auto* window = FindInside<Window>(*child)) return window;
    }
    return nullptr;
}
