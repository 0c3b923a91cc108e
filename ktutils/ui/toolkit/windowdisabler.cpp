#include "ui/toolkit/windowdisabler.h"

#include <gtk/gtk.h>
#include <wx/window.h>

#include <memory>

/// GTK forgets which widget has the focus of a window that it disables.
struct ktWindowDisabler::FocusedWidget {
    explicit FocusedWidget(GtkWidget* focus) : widget(GTK_WIDGET(g_object_ref(focus)), g_object_unref) {}

    void Restore() const {
        // A widget that was destroyed meanwhile lies in no window.
        GtkWidget* window = gtk_widget_get_toplevel(widget.get());
        if (!GTK_IS_WINDOW(window) || gtk_window_get_focus(GTK_WINDOW(window))) return;
        if (!gtk_widget_is_visible(widget.get()) || !gtk_widget_is_sensitive(widget.get())) return;

        if (GTK_IS_ENTRY(widget.get()))
            gtk_entry_grab_focus_without_selecting(GTK_ENTRY(widget.get()));
        else
            gtk_widget_grab_focus(widget.get());
    }

    std::unique_ptr<GtkWidget, decltype(&g_object_unref)> widget;
};

ktWindowDisabler::ktWindowDisabler(wxWindow* exempt) {
    for (const wxWindow* window : wxTopLevelWindows) {
        if (window == exempt || !GTK_IS_WINDOW(window->GetHandle())) continue;
        if (GtkWidget* focus = gtk_window_get_focus(GTK_WINDOW(window->GetHandle()))) focused_.emplace_back(focus);
    }
    disabler_.emplace(exempt);
}

ktWindowDisabler::~ktWindowDisabler() {
    disabler_.reset();
    for (const FocusedWidget& focus : focused_) focus.Restore();
}
