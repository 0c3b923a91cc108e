#include "ui/toolkit/tooltips.h"

#include <gtk/gtk.h>

#include <algorithm>
#include <string>

namespace {

constexpr int kGap = 8;
constexpr int kLineLength = 45;  ///< characters
/// How far from the pointer a tooltip may be.
constexpr int kReach = 400;
/// What is higher holds several rows. GTK draws the same line.
constexpr int kRowHeight = 56;

/// GTK asks for the tooltip at every move of the pointer, and shows one at a time.
struct {
    GtkWidget* owner = nullptr;   ///< who was asked last
    GtkWidget* window = nullptr;  ///< the last that was shown, until GTK deletes it
    std::string text;             ///< what that says
} constinit tip;

std::string TextOf(GtkWidget* owner) {
    char* text = gtk_widget_get_tooltip_text(owner);
    std::string copy = text ? text : "";
    g_free(text);
    return copy;
}

bool IsPalette(GtkWindow* window) {
    return gtk_window_get_window_type(window) == GTK_WINDOW_POPUP ||
           gtk_window_get_type_hint(window) == GDK_WINDOW_TYPE_HINT_UTILITY;
}

bool IsControl(GtkWidget* widget) {
    return (GTK_IS_ENTRY(widget) || GTK_IS_COMBO_BOX(widget) || GTK_IS_BUTTON(widget) || GTK_IS_LABEL(widget)) &&
           !gtk_widget_get_ancestor(widget, GTK_TYPE_TOOLBAR);
}

/// The point of `rect`, which lies in the window, that is nearest to the pointer. A tooltip may be asked for by a key.
GdkPoint FindPointerIn(const GdkRectangle& rect, GdkWindow* window) {
    GdkPoint point;
    GdkDevice* pointer = gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_window_get_display(window)));
    gdk_window_get_device_position(window, pointer, &point.x, &point.y, nullptr);
    return {std::clamp(point.x, rect.x, rect.x + rect.width), std::clamp(point.y, rect.y, rect.y + rect.height)};
}

/// From the pointer to the side of a tooltip. So near it never comes to lie under the pointer, even if there is no room
/// for it on either side.
int ReachOf(GdkWindow* tooltip, GdkWindow* topLevel) {
    GdkRectangle screen;
    gdk_monitor_get_workarea(gdk_display_get_monitor_at_window(gdk_window_get_display(tooltip), topLevel), &screen);
    return std::clamp(screen.width - 2 * (gdk_window_get_width(tooltip) + kGap), 0, kReach);
}

void Place(GdkWindow* tooltip, GtkWidget* owner) {
    GtkWidget* topLevel = gtk_widget_get_toplevel(owner);
    GdkRectangle row{0, 0, gtk_widget_get_allocated_width(owner), gtk_widget_get_allocated_height(owner)};
    gtk_widget_translate_coordinates(owner, topLevel, 0, 0, &row.x, &row.y);
    const GdkPoint pointer = FindPointerIn(row, gtk_widget_get_window(topLevel));
    const auto hints = static_cast<GdkAnchorHints>(GDK_ANCHOR_FLIP | GDK_ANCHOR_SLIDE);

    if (row.height > kRowHeight) {
        row.y = pointer.y;
        row.height = 1;
    } else if (IsControl(owner) || IsPalette(GTK_WINDOW(topLevel))) {
        row.x = 0;
        row.width = gtk_widget_get_allocated_width(topLevel);
    } else {
        const GdkRectangle tool{pointer.x, row.y, 1, row.height};
        return gdk_window_move_to_rect(tooltip, &tool, GDK_GRAVITY_NORTH, GDK_GRAVITY_SOUTH, hints, 0, -kGap);
    }

    const int reach = ReachOf(tooltip, gtk_widget_get_window(topLevel));
    const int left = std::max(row.x, pointer.x - reach);
    const int right = std::min(row.x + row.width, pointer.x + reach);
    const GdkRectangle between{left, row.y, right - left, row.height};
    if (right - pointer.x <= pointer.x - left)
        gdk_window_move_to_rect(tooltip, &between, GDK_GRAVITY_EAST, GDK_GRAVITY_WEST, hints, kGap, 0);
    else
        gdk_window_move_to_rect(tooltip, &between, GDK_GRAVITY_WEST, GDK_GRAVITY_EAST, hints, -kGap, 0);
}

void BreakLines(GtkWidget* part, void*) {
    if (!GTK_IS_LABEL(part)) return;
    gtk_label_set_max_width_chars(GTK_LABEL(part), kLineLength);
    gtk_label_set_line_wrap_mode(GTK_LABEL(part), PANGO_WRAP_WORD_CHAR);  // long paths too
}

gboolean OnQuery(GSignalInvocationHint*, guint, const GValue* arguments, void*) {
    g_set_weak_pointer(&tip.owner, GTK_WIDGET(g_value_get_object(arguments)));
    // Another row: else GTK leaves the tooltip where it is, and only changes its text.
    if (tip.window && TextOf(tip.owner) != tip.text) gtk_widget_hide(tip.window);
    return true;
}

/// When a tooltip's content is mapped, GTK has placed the window, and not yet shown it.
gboolean OnMap(GSignalInvocationHint*, guint, const GValue* arguments, void*) {
    auto* content = GTK_WIDGET(g_value_get_object(arguments));
    GtkWidget* window = gtk_widget_get_parent(content);
    if (!tip.owner || !GTK_IS_WINDOW(window) || !GTK_IS_CONTAINER(content) ||
        gtk_window_get_type_hint(GTK_WINDOW(window)) != GDK_WINDOW_TYPE_HINT_TOOLTIP)
        return true;
    g_set_weak_pointer(&tip.window, window);
    tip.text = TextOf(tip.owner);

    gtk_container_forall(GTK_CONTAINER(content), BreakLines, nullptr);
    gtk_container_check_resize(GTK_CONTAINER(window));
    Place(gtk_widget_get_window(window), tip.owner);
    return true;
}

}  // namespace

void ktPlaceTooltips() {
    g_type_class_unref(g_type_class_ref(GTK_TYPE_WIDGET));  // its signals exist from then on
    g_signal_add_emission_hook(g_signal_lookup("query-tooltip", GTK_TYPE_WIDGET), 0, OnQuery, nullptr, nullptr);
    g_signal_add_emission_hook(g_signal_lookup("map", GTK_TYPE_WIDGET), 0, OnMap, nullptr, nullptr);
}
