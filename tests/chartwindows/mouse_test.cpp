/*
 * Plays mouse and key events to a canvas with one widget over its full 800 by 600 pixels, and
 * checks what is drawn or turned. A pixel is 10 units wide and stands for its middle, so pixel 500
 * becomes 5005. Drawing tools are chosen by command first and then used by a drag.
 */
#include <wx/textdlg.h>

#include <numbers>

#include "chartuser.h"
#include "ui/charts/engine/vzmenu.h"

using testing::ElementsAre;

namespace {

struct Solid : vzPlotraneW, vzRotatable {
    bool Shows3DView() const override { return is3D; }
    void OnViewRotated() override { ++replots; }

    bool is3D = true;
    int replots = 0;
};

class ChartMouse : public ChartTest {
protected:
    ChartMouse() { canvas.InsertWidget(&widget, false, 0); }

    // Declared before the frame, so that the widgets are destroyed after the canvas that holds
    // them.
    Solid widget;
    vzPlotraneW other;
    wxFrame frame{nullptr, wxID_ANY, "Charts"};
    vzCanvas& canvas = *new vzCanvas(&frame, 800, 600);
};

TEST_F(ChartMouse, DrawsAnArrowAndTakesOnlyThatBack) {
    Choose(canvas, kvzCmAddLine);
    Drag(canvas, {10, 10}, {300, 10});
    const wxImage withLine = Shown(canvas);
    EXPECT_EQ(PixelAt(withLine, 150, 10), vzColour(0, 0, 0));

    Choose(canvas, kvzCmAddArrow);
    Drag(canvas, {100, 300}, {500, 300});
    // The head is one line of three points with the tip in the middle, where the drag ended. Its
    // arms point back and lie evenly above and below the shaft.
    const std::vector<PointT<int>> head = Recorded<vzPrimData::Lines>(widget).back().points;
    ASSERT_EQ(head.size(), 3u);
    EXPECT_EQ(head[1], PointT<int>(5005, 3005));
    EXPECT_NEAR(std::hypot(head[0].x - head[1].x, head[0].y - head[1].y), 6 * 18, 1);
    EXPECT_LT(head[0].x, head[1].x);
    EXPECT_EQ(head[0].y + head[2].y, 2 * head[1].y);
    EXPECT_FALSE(SamePicture(Shown(canvas), withLine));

    // The first undo removes shaft and head together; the second must not go on to the older line.
    for (int times = 0; times < 2; ++times) {
        Choose(canvas, kvzCmUndo);
        EXPECT_TRUE(SamePicture(Shown(canvas), withLine));
    }
    EXPECT_EQ(widget.replots, 0);
}

TEST_F(ChartMouse, WritesATextInTheChosenStyle) {
    const ModalAnswers<DDialog> options([](DDialog& dialog) {
        KeepDialogScreenshot(dialog, "draw-options");
        dialog.CheckRadioButton("IDC_VZPEN", 4);
        dialog.SetDlgItemText("IDC_VZSIZE", "24");
        return wxID_OK;
    });
    const ModalAnswers<wxTextEntryDialog> input([](wxTextEntryDialog& dialog) {
        // In UTF-8 the last character takes two bytes, 51 in all. It is dropped whole, so no half
        // character is left at the end.
        dialog.SetValue(ToWx(std::string(49, 'x') + "µ"));
        KeepDialogScreenshot(dialog, "add-text");
        return wxID_OK;
    });
    Choose(canvas, kvzCmDrawOptions);
    Choose(canvas, kvzCmAddText);
    Drag(canvas, {10, 10}, {100, 200});

    const vzPrimData::Text text = Recorded<vzPrimData::Text>(widget).at(0);
    EXPECT_EQ(text.text, std::string(49, 'x'));
    // The text stands where the button was released, not where it was pressed.
    EXPECT_EQ(text.at, PointT<int>(1005, 2005));
    EXPECT_EQ(text.style.size, 24);
    EXPECT_EQ(text.pen.ink.paletteIndex, 4);
}

TEST_F(ChartMouse, TheFirstClickOnAnotherWidgetOnlyChoosesIt) {
    canvas.InsertWidget(&other, false, 4);
    Choose(canvas, kvzCmAddLine);
    Drag(canvas, {500, 400}, {600, 400});
    EXPECT_EQ(canvas.GetCurWidget(), &other);
    EXPECT_TRUE(other.Instructions().IsEmpty());
    Drag(canvas, {500, 400}, {600, 400});
    EXPECT_FALSE(other.Instructions().IsEmpty());
}

TEST_F(ChartMouse, ADragEndsWithoutTraceWhenTheMouseIsLostOrEscapeIsPressed) {
    wxMouseCaptureLostEvent lost;
    for (const bool escape : {false, true}) {
        Choose(canvas, kvzCmAddLine);
        SendMouse(canvas, wxEVT_LEFT_DOWN, {10, 10});
        escape ? SendKey(canvas, WXK_ESCAPE) : void(canvas.ProcessWindowEvent(lost));
        // The release after a broken-off drag must not finish the line.
        SendMouse(canvas, wxEVT_LEFT_UP, {90, 90});
        EXPECT_TRUE(widget.Instructions().IsEmpty());
    }
}

TEST_F(ChartMouse, TurnsA3DViewWhenTheButtonIsReleased) {
    const vzViewpoint headOn{0, 0, 0, 0.25, 0.25, 0.25};  // sides of 2000 units, or 200 pixels
    widget.Viewpoint() = headOn;
    widget.OpenGraph(kvzLayoutBox3D);
    SendMouse(canvas, wxEVT_LEFT_DOWN, {300, 300});
    SendMouse(canvas, wxEVT_MOTION, {500, 300});
    // Moving the mouse alone leaves the viewpoint as it was; the angle is taken over on release. A
    // drag of 200 pixels, one side of the box, turns it by 1 radian.
    EXPECT_EQ(widget.Viewpoint().thetay, 0);
    SendMouse(canvas, wxEVT_LEFT_UP, {500, 300});
    EXPECT_NEAR(widget.Viewpoint().thetay, -1, 1e-5);
    EXPECT_NEAR(widget.Viewpoint().thetax, 0, 1e-5);

    widget.Viewpoint() = headOn;
    // With Shift the view turns about the centre at (400, 300): from its right to above it is a
    // quarter turn.
    Drag(canvas, {600, 300}, {400, 100}, true);
    EXPECT_NEAR(widget.Viewpoint().thetaz, std::numbers::pi / 2, 0.01);

    widget.is3D = false;
    Drag(canvas, {300, 300}, {500, 300});
    // Only the two drags in 3D replotted; the one in the flat view adds nothing.
    EXPECT_EQ(widget.replots, 2);
}

}  // namespace
