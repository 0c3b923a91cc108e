#pragma once

#include <functional>
#include <string>

class wxImage;
class wxTopLevelWindow;
class wxWindow;

/// Runs the event loop until `done` holds; false when it does not within the time.
bool WaitFor(const std::function<bool()>& done, int milliseconds = 10000);

/// Shows the window and waits until it is active: only then are sizes and positions final.
bool ShowAndActivate(wxTopLevelWindow& window);

/// What the screen shows now where the window is, with its title and bars.
wxImage PictureOf(wxWindow& window);

/// Saves the window as it is on the screen as NAME.png in the folder $KT_SCREENSHOTS; without that, does nothing.
void KeepScreenshot(wxWindow& window, const std::string& name);
