#include "ui/scripting/textview.h"

#include <gtk/gtk.h>
#include <wx/textctrl.h>

namespace {

GtkTextView* ViewOf(wxTextCtrl& control) {
    return GTK_TEXT_VIEW(gtk_bin_get_child(GTK_BIN(control.GetHandle())));
}

/// Whether the key enters a character, begins one, or deletes the last.
bool IsTyping(const GdkEventKey& key) {
    if (key.state & (GDK_CONTROL_MASK | GDK_MOD1_MASK | GDK_SUPER_MASK)) return false;
    const bool composes =
        key.keyval == GDK_KEY_Multi_key || (key.keyval >= GDK_KEY_dead_grave && key.keyval <= GDK_KEY_dead_greek);
    return composes || key.keyval == GDK_KEY_BackSpace || g_unichar_isprint(gdk_keyval_to_unicode(key.keyval));
}

/// Also gives up a selection that reaches into locked text: it would outlast the first character, and the second would
/// replace that.
void LeaveLockedText(GtkTextBuffer* buffer) {
    GtkTextIter caret;
    GtkTextIter otherEnd;
    gtk_text_buffer_get_iter_at_mark(buffer, &caret, gtk_text_buffer_get_insert(buffer));
    gtk_text_buffer_get_iter_at_mark(buffer, &otherEnd, gtk_text_buffer_get_selection_bound(buffer));
    if (!gtk_text_iter_can_insert(&caret, TRUE))
        gtk_text_buffer_get_end_iter(buffer, &caret);
    else if (gtk_text_iter_can_insert(&otherEnd, TRUE))
        return;
    gtk_text_buffer_place_cursor(buffer, &caret);
}

}  // namespace

void ktLockTextBefore(wxTextCtrl& control, long end) {
    constexpr char kTag[] = "kt-locked";
    GtkTextBuffer* buffer = gtk_text_view_get_buffer(ViewOf(control));
    if (!gtk_text_tag_table_lookup(gtk_text_buffer_get_tag_table(buffer), kTag))
        gtk_text_buffer_create_tag(buffer, kTag, "editable", FALSE, nullptr);

    GtkTextIter first;
    GtkTextIter last;
    gtk_text_buffer_get_start_iter(buffer, &first);
    gtk_text_buffer_get_iter_at_offset(buffer, &last, static_cast<int>(end));
    gtk_text_buffer_apply_tag_by_name(buffer, kTag, &first, &last);
}

void ktTypeBehindLock(wxTextCtrl& control) {
    // Before the input method sees the key: in locked text it would give up what it composes.
    const auto onEvent = +[](GtkTextView* view, GdkEvent* event) -> gboolean {
        if (event->type == GDK_KEY_PRESS && IsTyping(event->key)) LeaveLockedText(gtk_text_view_get_buffer(view));
        return FALSE;
    };
    g_signal_connect(ViewOf(control), "event", G_CALLBACK(onEvent), nullptr);
}

void ktRemoveTextStyles(wxTextCtrl& control) {
    control.SetDefaultStyle({});
    GtkTextBuffer* buffer = gtk_text_view_get_buffer(ViewOf(control));
    GtkTextIter first;
    GtkTextIter last;
    gtk_text_buffer_get_bounds(buffer, &first, &last);
    gtk_text_buffer_remove_all_tags(buffer, &first, &last);
}

void ktPadText(wxTextCtrl& control) {
    constexpr int kPadding = 4;
    g_object_set(ViewOf(control), "left-margin", kPadding, "right-margin", kPadding, "top-margin", kPadding,
                 "bottom-margin", kPadding, nullptr);
}

void ktScrollToLineStarts(wxTextCtrl& control) {
    gtk_adjustment_set_value(gtk_scrolled_window_get_hadjustment(GTK_SCROLLED_WINDOW(control.GetHandle())), 0);
}

void ktDrawTextAfresh(wxTextCtrl& control) {
    // Only the inner window knows of the picture.
    const auto redraw = +[](GtkTextView* view) {
        if (GdkWindow* text = gtk_text_view_get_window(view, GTK_TEXT_WINDOW_TEXT))
            gdk_window_invalidate_rect(text, nullptr, FALSE);
    };
    constexpr auto kFlags = static_cast<GConnectFlags>(G_CONNECT_AFTER | G_CONNECT_SWAPPED);
    GtkTextView* view = ViewOf(control);
    GtkAdjustment* scrolling = gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(control.GetHandle()));
    g_signal_connect_object(gtk_text_view_get_buffer(view), "changed", G_CALLBACK(redraw), view, kFlags);
    g_signal_connect_object(scrolling, "value-changed", G_CALLBACK(redraw), view, kFlags);
}
