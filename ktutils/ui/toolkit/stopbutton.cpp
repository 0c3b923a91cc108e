#include "ui/toolkit/stopbutton.h"

#include <gtk/gtk.h>
#include <wx/stopwatch.h>
#include <wx/utils.h>
#include <wx/window.h>

#include "common/process/ktrun.h"

namespace {

constexpr int kLongestFrameMs = 100;

}  // namespace

void ktChangeAtOnce(wxWindow& button) {
    static GtkCssProvider* const style = [] {
        GtkCssProvider* provider = gtk_css_provider_new();
        gtk_css_provider_load_from_data(provider, "button { transition: none }", -1, nullptr);
        return provider;
    }();
    gtk_style_context_add_provider(gtk_widget_get_style_context(button.GetHandle()), GTK_STYLE_PROVIDER(style),
                                   GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
}

void ktShowStopButton(wxWindow& button) {
    ktChangeAtOnce(button);
    button.Enable();
    GdkFrameClock* clock = button.IsShownOnScreen() ? gtk_widget_get_frame_clock(button.GetHandle()) : nullptr;
    if (!clock) return;

    const RunSignal othersWait;
    bool painted = false;
    const auto onPainted = +[](bool* flag) { *flag = true; };
    const gulong connection = g_signal_connect_swapped(clock, "after-paint", G_CALLBACK(onPainted), &painted);
    gdk_frame_clock_request_phase(clock, GDK_FRAME_CLOCK_PHASE_PAINT);
    for (const wxStopWatch time; !painted && time.Time() < kLongestFrameMs; wxMilliSleep(1)) ktPeekMessage();
    g_signal_handler_disconnect(clock, connection);
}
