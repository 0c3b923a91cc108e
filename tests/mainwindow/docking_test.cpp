/*
 * Moves, resizes, hides and restores the project pane of the main window with mouse events sent to
 * the pane. Positions are given in the frame's client coordinates and turned into the pane's own
 * for each event, so a drag can be described by where it ends in the frame. After each action the
 * tests compare the pane's rectangle with the room that is left to the main window.
 */
#include <wx/menu.h>

#include "mainwindow.h"

namespace {

class Docking : public MainWindow {
protected:
    // The frame must be shown first, since the tests measure its panes.
    Docking() { EXPECT_TRUE(ShowAndActivate(*frame)); }

    wxNewSashLayoutWindow& pane() { return Pane(kIdProjectPane); }
    /// The point is in the frame's client coordinates.
    void Mouse(wxEventType type, const wxPoint& point) { SendMouse(pane(), type, point - pane().GetPosition()); }
    void Drag(const wxPoint& from, const wxPoint& to) {
        Mouse(wxEVT_LEFT_DOWN, from);
        Mouse(wxEVT_MOTION, to);
        Mouse(wxEVT_LEFT_UP, to);
    }
    wxPoint MiddleOf(const wxRect& area) { return pane().GetPosition() + area.GetPosition() + area.GetSize() / 2; }
    // Worked out anew at each call, because the grip and the box move with the pane when it docks
    // elsewhere.
    wxPoint Grip() { return MiddleOf(pane().CalcDragHintArea(pane().GetInnerRect())); }
    wxPoint Box() { return MiddleOf(pane().CalcBoxArea(pane().GetInnerRect())); }
};

TEST_F(Docking, APaneDocksAtTheSideItIsDraggedOver) {
    const wxSize room = frame->GetClientSize();
    // The width of the pane at the left becomes its height at the top or bottom, so one number
    // serves all sides.
    const int thickness = pane().GetSize().x;
    const std::size_t windows = frame->GetChildren().size();
    struct Case {
        wxPoint mouse;
        wxRect place;
        wxSashEdgePosition sash;
    };
    // Each step starts where the one before ended. The sash is on the side that faces the main
    // window. The last drag ends in the middle, near no side, and leaves the pane at the left.
    for (const Case& step : {
             Case{{room.x / 2, 1}, {0, 0, room.x, thickness}, wxSASH_BOTTOM},
             Case{{room.x - 1, room.y / 2}, {room.x - thickness, 0, thickness, room.y}, wxSASH_LEFT},
             Case{{room.x / 2, room.y - 1}, {0, room.y - thickness, room.x, thickness}, wxSASH_TOP},
             Case{{1, room.y / 2}, {0, 0, thickness, room.y}, wxSASH_RIGHT},
             Case{{room.x / 2, room.y / 2}, {0, 0, thickness, room.y}, wxSASH_RIGHT},
         }) {
        Drag(Grip(), step.mouse);
        EXPECT_EQ(pane().GetRect(), step.place) << step.mouse.x << ", " << step.mouse.y;
        EXPECT_TRUE(pane().GetSashVisible(step.sash));
        EXPECT_FALSE(pane().GetRect().Intersects(app.getMainWindow()->GetRect()));
        // A window put up for the time of the drag must be gone afterwards.
        EXPECT_EQ(frame->GetChildren().size(), windows);
    }
}

TEST_F(Docking, ADragThatLosesTheMouseChangesNothing) {
    const std::size_t windows = frame->GetChildren().size();
    Mouse(wxEVT_LEFT_DOWN, Grip());
    // Released here, the pane would dock at the top.
    Mouse(wxEVT_MOTION, {500, 1});
    Mouse(wxEVT_MOTION, {480, 40});
    KeepScreenshot(*frame, "mainwindow-dragging");

    wxMouseCaptureLostEvent lost;
    pane().ProcessWindowEvent(lost);
    // The drag ended with the lost capture, so this release must no longer dock the pane.
    Mouse(wxEVT_LEFT_UP, {480, 40});
    EXPECT_EQ(pane().GetAlignment(), wxLAYOUT_LEFT);
    EXPECT_EQ(frame->GetChildren().size(), windows);
}

TEST_F(Docking, TheSashResizesWithinLimits) {
    const auto dragSashBy = [&](int distance) {
        // The pane is docked at the left from the frame's origin, so its own coordinates are also
        // the frame's. The sash is grabbed just inside the right edge.
        const wxPoint sash(pane().GetSize().x - 2, 100);
        Drag(sash, sash + wxPoint(distance, 0));
        return pane().GetSize().x;
    };
    const int before = pane().GetSize().x;
    EXPECT_EQ(dragSashBy(130), before + 130);
    EXPECT_EQ(app.getMainWindow()->GetPosition().x, before + 130);
    // Drags that go too far are held back: the pane stays narrower than the frame and wider than
    // 20.
    EXPECT_LT(dragSashBy(5000), frame->GetClientSize().x);
    EXPECT_GT(dragSashBy(-5000), 20);
}

TEST_F(Docking, TheBoxHidesAPaneAndTheMenuBringsItBack) {
    const wxRect place = pane().GetRect();
    // A press on the box that is released elsewhere does not count as a click.
    Drag(Box(), Grip());
    EXPECT_TRUE(pane().IsShown());
    EXPECT_FALSE(Item(kIdShowProjectWindow).IsEnabled());

    Drag(Box(), Box());
    EXPECT_FALSE(pane().IsShown());
    // The main window takes over the room of the hidden pane.
    EXPECT_EQ(app.getMainWindow()->GetPosition().x, 0);

    Choose(kIdShowProjectWindow);
    EXPECT_EQ(pane().GetRect(), place);
    EXPECT_EQ(app.getMainWindow()->GetPosition().x, place.width);
}

}  // namespace
