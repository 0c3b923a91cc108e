/*
 * Waits for window states and takes pictures from the screen. WaitFor keeps the event loop turning
 * while it polls, and both activation and the pause before a screenshot are built on it.
 */
#include "support/windows.h"

#include <gdk/gdk.h>
#include <wx/app.h>
#include <wx/bitmap.h>
#include <wx/image.h>
#include <wx/stopwatch.h>
#include <wx/toplevel.h>

#include <cstdlib>

#include "ui/toolkit/wxtext.h"

bool WaitFor(const std::function<bool()>& done, int milliseconds) {
    const wxStopWatch watch;
    while (!done()) {
        // The condition is tested before the clock, so one that already holds succeeds even with a
        // limit of 0.
        if (watch.Time() > milliseconds) return false;
        wxTheApp->Yield(true);
        wxMilliSleep(1);
    }
    return true;
}

bool ShowAndActivate(wxTopLevelWindow& window) {
    window.Show();
    window.Raise();
    return WaitFor([&] { return window.IsActive(); });
}

wxImage PictureOf(wxWindow& window) {
    const wxRect area = window.GetScreenRect();
    // Waits until the display has handled the requests sent so far, so that finished drawing is in
    // the picture.
    gdk_display_sync(gdk_display_get_default());
    return wxBitmap(gdk_pixbuf_get_from_window(gdk_get_default_root_window(), area.x, area.y, area.width, area.height))
        .ConvertToImage();
}

void KeepScreenshot(wxWindow& window, const std::string& name) {
    const char* folder = std::getenv("KT_SCREENSHOTS");
    if (!folder) return;

    constexpr int kThemeAnimationMs = 400;
    // The condition never holds, so this is a pause of about 400 ms in which events still run.
    WaitFor([] { return false; }, kThemeAnimationMs);
    PictureOf(window).SaveFile(ToWx(std::string(folder) + "/" + name + ".png"), wxBITMAP_TYPE_PNG);
}
