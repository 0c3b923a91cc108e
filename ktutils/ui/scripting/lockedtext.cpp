#include "ui/scripting/lockedtext.h"

#include <gtk/gtk.h>
#include <wx/textctrl.h>

void ktLockTextBefore(wxTextCtrl& control, long end) {
    constexpr char kTag[] = "kt-locked";
    GtkWidget* view = gtk_bin_get_child(GTK_BIN(control.GetHandle()));
    GtkTextBuffer* buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(view));
    if (!gtk_text_tag_table_lookup(gtk_text_buffer_get_tag_table(buffer), kTag))
        gtk_text_buffer_create_tag(buffer, kTag, "editable", FALSE, nullptr);

    GtkTextIter first;
    GtkTextIter last;
    gtk_text_buffer_get_start_iter(buffer, &first);
    gtk_text_buffer_get_iter_at_offset(buffer, &last, static_cast<int>(end));
    gtk_text_buffer_apply_tag_by_name(buffer, kTag, &first, &last);
}
