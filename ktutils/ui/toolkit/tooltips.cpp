#include "ui/toolkit/tooltips.h"

#include <gtk/gtk.h>

#include <algorithm>
#include <string>

namespace {

constexpr int kGap = 8;
constexpr int kLineLength = 45;  ///< characters
/// How far from the pointer a tooltip may be: one that is farther away seems to belong to something else.
constexpr int kReach = 250;
/// What is higher holds several rows. GTK draws the same line.
constexpr int kRowHeight = 56;

/// GTK asks for the tooltip at every move of the pointer, and shows one at a time.
struct {
    GtkWidget* owner = nullptr;   ///< who was asked last
    GtkWidget* window = nullptr;  ///< the last that was shown, until GTK deletes it
    std::string text;             ///< what that says
    bool asked = false;           ///< for another one, since the last was hidden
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

/// What is read together with its neighbours.
bool IsField(GtkWidget* widget) {
    return (GTK_IS_ENTRY(widget) || GTK_IS_COMBO_BOX(widget) || GTK_IS_LABEL(widget)) &&
           !gtk_widget_get_ancestor(widget, GTK_TYPE_TOOLBAR);
}

/// The point of `rect`, which lies in the window, that is nearest to the pointer. A tooltip may be asked for by a key.
GdkPoint FindPointerIn(const GdkRectangle& rect, GdkWindow* window) {
    GdkPoint point;
    GdkDevice* pointer = gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_window_get_display(window)));
    gdk_window_get_device_position(window, pointer, &point.x, &point.y, nullptr);
    return {std::clamp(point.x, rect.x, rect.x + rect.width), std::clamp(point.y, rect.y, rect.y + rect.height)};
}

/// Puts it to the left or right of `row`, which lies in the window and holds the pointer. False when that is too far,
/// or not on the screen.
bool PlaceBeside(GdkWindow* tooltip, GdkWindow* window, const GdkRectangle& row, const GdkPoint& pointer) {
    GdkRectangle screen;
    gdk_monitor_get_workarea(gdk_display_get_monitor_at_window(gdk_window_get_display(window), window), &screen);
    GdkPoint origin;
    gdk_window_get_origin(window, &origin.x, &origin.y);
    const int needed = gdk_window_get_width(tooltip) + kGap, end = row.x + row.width;
    const bool fitsLeft = pointer.x - row.x <= kReach && origin.x + row.x - needed >= screen.x;
    const bool fitsRight = end - pointer.x <= kReach && origin.x + end + needed <= screen.x + screen.width;

    if (fitsRight && (!fitsLeft || end - pointer.x <= pointer.x - row.x))
        gdk_window_move_to_rect(tooltip, &row, GDK_GRAVITY_EAST, GDK_GRAVITY_WEST, GDK_ANCHOR_SLIDE_Y, kGap, 0);
    else if (fitsLeft)
        gdk_window_move_to_rect(tooltip, &row, GDK_GRAVITY_WEST, GDK_GRAVITY_EAST, GDK_ANCHOR_SLIDE_Y, -kGap, 0);
    return fitsLeft || fitsRight;
}

void Place(GdkWindow* tooltip, GtkWidget* owner) {
    GtkWidget* topLevel = gtk_widget_get_toplevel(owner);
    GdkWindow* window = gtk_widget_get_window(topLevel);
    GdkRectangle row{0, 0, gtk_widget_get_allocated_width(owner), gtk_widget_get_allocated_height(owner)};
    gtk_widget_translate_coordinates(owner, topLevel, 0, 0, &row.x, &row.y);
    const GdkPoint pointer = FindPointerIn(row, window);

    const bool holdsRows = row.height > kRowHeight;
    if (holdsRows) {
        row.y = pointer.y;
        row.height = 1;
    }
    const bool isInForm = !holdsRows && (IsField(owner) || IsPalette(GTK_WINDOW(topLevel)));
    const GdkRectangle line{0, row.y, gtk_widget_get_allocated_width(topLevel), row.height};
    if ((holdsRows || isInForm) && PlaceBeside(tooltip, window, isInForm ? line : row, pointer)) return;

    const GdkRectangle above{pointer.x, row.y, 1, row.height};
    const auto hints = static_cast<GdkAnchorHints>(GDK_ANCHOR_FLIP_Y | GDK_ANCHOR_SLIDE_X);
    gdk_window_move_to_rect(tooltip, &above, GDK_GRAVITY_NORTH, GDK_GRAVITY_SOUTH, hints, 0, -kGap);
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
    tip.asked = true;
    return true;
}

bool IsTooltip(GtkWidget* widget) {
    return GTK_IS_WINDOW(widget) && gtk_window_get_type_hint(GTK_WINDOW(widget)) == GDK_WINDOW_TYPE_HINT_TOOLTIP;
}

/// For half a second after hiding a tooltip GTK shows the next one sooner. When that time ends, it drops a tooltip that
/// it is about to show: then it has to be asked again, or none comes until the pointer moves.
gboolean OnHide(GSignalInvocationHint*, guint, const GValue* arguments, void*) {
    constexpr int kLaterMs = 550;
    if (!IsTooltip(GTK_WIDGET(g_value_get_object(arguments)))) return true;
    tip.asked = false;
    const auto askAgain = [](void*) -> gboolean {
        if (tip.asked) gtk_tooltip_trigger_tooltip_query(gdk_display_get_default());
        return G_SOURCE_REMOVE;
    };
    g_timeout_add(kLaterMs, askAgain, nullptr);
    return true;
}

/// When a tooltip's content is mapped, GTK has placed the window, and not yet shown it.
gboolean OnMap(GSignalInvocationHint*, guint, const GValue* arguments, void*) {
    auto* content = GTK_WIDGET(g_value_get_object(arguments));
    GtkWidget* window = gtk_widget_get_parent(content);
    if (!tip.owner || !IsTooltip(window) || !GTK_IS_CONTAINER(content)) return true;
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
    g_signal_add_emission_hook(g_signal_lookup("hide", GTK_TYPE_WIDGET), 0, OnHide, nullptr, nullptr);
}
