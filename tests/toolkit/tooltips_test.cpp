/*
 * Checks where tooltips appear by moving the pointer and measuring GTK's own tooltip window on the
 * screen. The placement is installed once for the whole suite, while each test gets a new frame
 * with a panel, rows and a field. A test shows and activates the frame before it points at
 * anything, then waits for the tooltip to come or go, since both happen some time after the
 * motion.
 */
#include "ui/toolkit/tooltips.h"

#include <gtest/gtest.h>
#include <gtk/gtk.h>
#include <wx/button.h>
#include <wx/display.h>
#include <wx/frame.h>
#include <wx/panel.h>
#include <wx/textctrl.h>
#include <wx/uiaction.h>

#include "support/windows.h"

namespace {

/// Where the shown tooltip stands on the screen; empty for none.
wxRect FindTooltip() {
    // A tooltip is a toplevel window of its own in GTK, so it is looked for among all of them by
    // its type hint.
    wxRect found;
    GList* windows = gtk_window_list_toplevels();
    for (const GList* each = windows; each; each = each->next) {
        GdkWindow* window = gtk_widget_get_window(GTK_WIDGET(each->data));
        // A widget that was never realised has no GdkWindow, and a tooltip hidden again may still
        // have one, so both are tested.
        if (!window || !gdk_window_is_visible(window) ||
            gtk_window_get_type_hint(GTK_WINDOW(each->data)) != GDK_WINDOW_TYPE_HINT_TOOLTIP)
            continue;
        gdk_window_get_origin(window, &found.x, &found.y);
        found.SetSize({gdk_window_get_width(window), gdk_window_get_height(window)});
    }
    // Frees only the list; the widgets in it belong to GTK.
    g_list_free(windows);
    return found;
}

/// A window with rows that draw themselves, as a grid has, above a field.
class Tooltips : public testing::Test {
protected:
    static void SetUpTestSuite() { ktPlaceTooltips(); }

    Tooltips() {
        rows.SetToolTip("of a row");
        field.SetToolTip("of the field, which is explained in more words than have room in one line of a tooltip");
    }

    void PointAt(const wxWindow& window, const wxPoint& point) {
        pointer = window.ClientToScreen(point);
        // Stopping three pixels short makes the second move a real motion, even if the pointer
        // already stood at the point.
        mouse.MouseMove(pointer - wxPoint(3, 0));
        mouse.MouseMove(pointer);
    }

    // The order matters: members are initialised as declared, and each window needs its parent
    // before it.
    wxFrame& frame = *new wxFrame(nullptr, wxID_ANY, "Tooltips", {600, 300}, {300, 300});
    wxPanel& panel = *new wxPanel(&frame);
    wxPanel& rows = *new wxPanel(&panel, wxID_ANY, {0, 0}, {250, 200});
    wxTextCtrl& field = *new wxTextCtrl(&panel, wxID_ANY, "", {20, 210}, {100, -1});
    wxUIActionSimulator mouse;
    wxPoint pointer;
};

TEST_F(Tooltips, StandBesideTheirRowAndFollowThePointerToTheNext) {
    ASSERT_TRUE(ShowAndActivate(frame));
    // Reads the pointer position anew at each call, so it serves for both rows. The tooltip must
    // lie outside the whole rows window and still span the height of the pointer.
    const auto isBesideThePointer = [&] {
        const wxRect tip = FindTooltip();
        return !tip.IsEmpty() && !tip.Intersects(rows.GetScreenRect()) && tip.y < pointer.y &&
               tip.GetBottom() > pointer.y;
    };
    PointAt(rows, {200, 50});
    EXPECT_TRUE(WaitFor(isBesideThePointer));
    // Both rows belong to one window, so only the new text and the motion tell that another
    // tooltip is due.
    rows.SetToolTip("of another");
    PointAt(rows, {200, 120});
    EXPECT_TRUE(WaitFor(isBesideThePointer));
    // This point is right of the rows, which end at 250, and clear of the field, so no tooltip
    // applies.
    PointAt(panel, {270, 250});
    EXPECT_TRUE(WaitFor([] { return FindTooltip().IsEmpty(); }));
}

TEST_F(Tooltips, OfAFieldHideNothingOfItsWindowAndStayOnTheScreen) {
    ASSERT_TRUE(ShowAndActivate(frame));
    const wxRect screen = wxDisplay().GetClientArea();
    // At either end of the screen one side of the frame has no room for the tooltip.
    for (const int x : {screen.x, screen.GetRight() - frame.GetSize().x}) {
        frame.Move(x, 300);
        // The window manager moves the frame in its own time, and its border may shift the panel
        // by a few pixels.
        ASSERT_TRUE(WaitFor([&] { return std::abs(panel.GetScreenPosition().x - x) < 10; }));
        PointAt(field, {50, 10});
        EXPECT_TRUE(WaitFor([] { return !FindTooltip().IsEmpty(); }));
        EXPECT_FALSE(FindTooltip().Intersects(panel.GetScreenRect())) << x;
        EXPECT_TRUE(screen.Contains(FindTooltip())) << x;
        // The tooltip has to be gone before the next round, or its wait would be met by the old
        // one.
        PointAt(panel, {270, 250});
        EXPECT_TRUE(WaitFor([] { return FindTooltip().IsEmpty(); }));
    }
}

TEST_F(Tooltips, OfAButtonStandRightAboveIt) {
    wxButton& button = *new wxButton(&panel, wxID_ANY, "Refine", {150, 210});
    button.SetToolTip("with half the step");
    frame.SetSize(1000, 300);
    ASSERT_TRUE(ShowAndActivate(frame));
    PointAt(button, {20, 10});
    EXPECT_TRUE(WaitFor([] { return !FindTooltip().IsEmpty(); }));
    const wxRect tip = FindTooltip(), place = button.GetScreenRect();
    // The gap above the button is less than 20 pixels, and the tooltip spans the pointer from left
    // to right.
    EXPECT_TRUE(tip.GetBottom() < place.y && tip.GetBottom() > place.y - 20) << tip.y;
    EXPECT_TRUE(tip.x < pointer.x && tip.GetRight() > pointer.x) << tip.x;
}

TEST_F(Tooltips, ComeWheneverThePointerHasLeftTheLastOne) {
    ASSERT_TRUE(ShowAndActivate(frame));
    for (const int pause : {400, 420, 440}) {  // just then GTK forgets what it is about to show
        PointAt(rows, {200, 50});
        EXPECT_TRUE(WaitFor([] { return !FindTooltip().IsEmpty(); })) << pause;
        PointAt(panel, {270, 250});
        EXPECT_TRUE(WaitFor([] { return FindTooltip().IsEmpty(); }));
        // The condition never holds, so this just lets the pause run out; the result does not
        // matter.
        WaitFor([] { return false; }, pause);
    }
}

}  // namespace
