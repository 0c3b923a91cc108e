#include "ui/toolkit/scrollbars.h"

#include <gtk/gtk.h>

void ktGiveScrollBarsRoom() {
    g_object_set(gtk_settings_get_default(), "gtk-overlay-scrolling", FALSE, nullptr);
}
