#include "support/windows.h"

#include <wx/app.h>
#include <wx/dcmemory.h>
#include <wx/dcscreen.h>
#include <wx/stopwatch.h>
#include <wx/toplevel.h>

#include <cstdlib>

#include "ui/toolkit/wxtext.h"

bool WaitFor(const std::function<bool()>& done, int milliseconds) {
    const wxStopWatch watch;
    while (!done()) {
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

void KeepScreenshot(wxWindow& window, const std::string& name) {
    const char* folder = std::getenv("KT_SCREENSHOTS");
    if (!folder) return;

    constexpr int kThemeAnimationMs = 400;
    WaitFor([] { return false; }, kThemeAnimationMs);

    const wxRect area(window.ClientToScreen(wxPoint(0, 0)), window.GetClientSize());
    wxBitmap picture(area.GetSize());
    {
        wxScreenDC screen;
        wxMemoryDC(picture).Blit(wxPoint(0, 0), area.GetSize(), &screen, area.GetPosition());
    }
    picture.SaveFile(ToWx(std::string(folder) + "/" + name + ".png"), wxBITMAP_TYPE_PNG);
}
