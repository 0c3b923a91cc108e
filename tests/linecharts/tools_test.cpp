/*
 * Drives a chart window through its tool bar, its canvas and the pointer, and reads the results
 * from the fields of the bar. Most tests send events straight to the windows, so they are handled
 * before the call returns; the one with the real mouse has to wait for each effect. What a tool
 * reports depends on the selected data set, so tests select a set before they read numbers. The
 * last test measures peaks without a window.
 */
#include <wx/aui/auibar.h>
#include <wx/choice.h>
#include <wx/timer.h>
#include <wx/uiaction.h>

#include "curves.h"
#include "ui/charts/lines/peakwidth.h"

namespace {

using Bar = vzChartTBar;

class ChartTools : public ChartTest {
protected:
    // The layout is renewed at once, because pixel positions are worked out from the canvas right
    // after a tool is chosen.
    void Use(int tool) {
        Choose(*chart.GetChartBar(), tool);
        chart.Layout();
    }
    // An empty field makes stod throw, so tests for an empty field compare FieldText instead.
    double Reading(int field) { return std::stod(FieldText(chart, field)); }

    // Must stay above the chart, whose initialiser samples its curves at these points. The step is
    // 0.05, so the peak at 3.02 falls between two samples.
    const Numbers x = Evenly(0, 10, 201);
    vzChart& chart =
        WindowOf(x, {Sampled(x, [](double t) { return 2 * Gaussian(t, 3.02, 0.5) + 4 * Gaussian(t, 7, 0.4); }),
                     Sampled(x, [](double t) { return 100 * t; })});
    vzCanvas& canvas = *chart.GetCanvas();
};

TEST_F(ChartTools, TheArrowsAndThePointerSelectDataSets) {
    // The selection stops at both ends: next stays at 2, the last set, and previous goes from 1 to
    // none and stays there.
    for (const auto& [command, shown] : {std::pair(kvzCmNextSet, "1"),
                                         {kvzCmNextSet, "2"},
                                         {kvzCmNextSet, "2"},
                                         {kvzCmPreviousSet, "1"},
                                         {kvzCmPreviousSet, ""},
                                         {kvzCmPreviousSet, ""}}) {
        Choose(*chart.GetChartBar(), command);
        EXPECT_EQ(FieldText(chart, Bar::kDatasetField), shown);
    }
    const wxImage plain = Shown(canvas);
    // Curve 2 is 100 * t, so (5, 500) lies on it. The later click at (1, 900) is far from both
    // curves and clears the selection.
    ClickAt(canvas, PixelAtValue(chart, 5, 500, 2));
    EXPECT_EQ(FieldText(chart, Bar::kDatasetField), "2");
    EXPECT_FALSE(SamePicture(Shown(canvas), plain));
    ClickAt(canvas, PixelAtValue(chart, 1, 900, 2));
    EXPECT_TRUE(SamePicture(Shown(canvas), plain));
}

TEST_F(ChartTools, ThePopUpMenuActsOnTheCurveThatWasClicked) {
    chart.SelectDataset(1);
    chart.CreateMenus();
    wxTimer later;
    // The open menu runs its own event loop inside SendMouse, so only a timer can act on it. The
    // timer repeats, and the check on the curve keeps a second tick from sending the command
    // again. Escape closes the menu and lets SendMouse return.
    later.Bind(wxEVT_TIMER, [&](wxTimerEvent&) {
        if (chart.YAxis(2).included) Choose(canvas, kvzCmHideDataset);
        wxUIActionSimulator().Char(WXK_ESCAPE);
    });
    later.Start(200);
    SendMouse(canvas, wxEVT_RIGHT_DOWN, PixelAtValue(chart, 5, 500, 2));
    later.Stop();
    EXPECT_TRUE(chart.YAxis(1).included);
    EXPECT_FALSE(chart.YAxis(2).included);
    // The menu hid curve 2, which was clicked, and left the selection on curve 1.
    EXPECT_EQ(chart.getDatasetIdx(), 1);
}

TEST_F(ChartTools, ZoomsEveryScaleAndComesBackFromAnyDepth) {
    chart.XAxis(1).SetLimits("", "10");
    chart.SelectDataset(1);
    Use(Bar::kSelectZoom);
    // The drag runs from right to left, and the limits must still come out in ascending order.
    Drag(canvas, PixelAtValue(chart, 4, 1), PixelAtValue(chart, 2, 3));
    // A plain click with the zoom tool must leave the scales as they are.
    ClickAt(canvas, {300, 300});
    EXPECT_NEAR(chart.XAxis(1).min, 2, 0.02);
    EXPECT_NEAR(chart.XAxis(1).max, 4, 0.02);
    EXPECT_NEAR(chart.YAxis(1).max, 3, 0.02);
    // Set 1 spans 0 to 4 and set 2 spans 0 to 1000 at the same height, so a lower edge at 1 is 250
    // for set 2.
    EXPECT_NEAR(chart.YAxis(2).min, 250, 3);

    for (int depth = 0; depth < 8; ++depth) {
        // Read before the zoom: the part from 4000 to 4500 is 500 chart points wide and becomes
        // the new span.
        const double expected = (chart.XAxis(1).max - chart.XAxis(1).min) * 500 / chart.PlotRect().Width();
        chart.ZoomIn({4000, 1000}, {4500, 5000});
        EXPECT_NEAR(chart.XAxis(1).max - chart.XAxis(1).min, expected, expected / 100);
    }
    // One such click undoes all nine zooms and brings back the limits as they were typed, an empty
    // one included.
    ClickAt(canvas, {300, 300}, true);
    EXPECT_STREQ(chart.XAxis(1).minText, "");
    EXPECT_STREQ(chart.XAxis(1).maxText, "10");
    EXPECT_EQ(chart.YAxis(2).max, 1000);
}

TEST_F(ChartTools, TheCrossHairReadsTheScaleOfTheSelectedDataSet) {
    Use(Bar::kSelectCrosshair);
    Drag(canvas, {10, 10}, PixelAtValue(chart, 6, 1));
    // Without a selected set there is no scale to read, so the field stays empty. The cross hair
    // keeps its place, and selecting a set is enough to fill in the numbers.
    EXPECT_EQ(FieldText(chart, Bar::kFirstField), "");
    chart.SelectDataset(1);
    EXPECT_NEAR(Reading(Bar::kFirstField), 6, 0.02);
    EXPECT_NEAR(Reading(Bar::kSecondField), 1, 0.02);
    chart.SelectDataset(2);
    EXPECT_NEAR(Reading(Bar::kSecondField), 250, 3);
    Use(Bar::kSelectPointer);
    EXPECT_EQ(FieldText(chart, Bar::kSecondField), "");
    EXPECT_EQ(canvas.getUiTool(), nullptr);
}

TEST_F(ChartTools, DistanceLinesAreDraggedButNotPastEachOther) {
    chart.SelectDataset(2);
    Use(Bar::kSelectDistance);
    // A grab at 2150 catches no line, while one at 2050 does, so the line is caught only from
    // close by.
    Drag(canvas, PixelOf(canvas, {2150, 3000}), PixelAtValue(chart, 3, 1));
    EXPECT_EQ(FieldText(chart, Bar::kFirstField), "");
    Drag(canvas, PixelOf(canvas, {2050, 3000}), PixelAtValue(chart, 3, 1));
    Drag(canvas, PixelOf(canvas, {6000, 3000}), PixelAtValue(chart, 7, 1));
    EXPECT_NEAR(Reading(Bar::kFirstField), 4, 0.03);
    // The lines for the second value were not moved. They stand 3000 chart points apart, and set 2
    // spans 1000 over the height of the plot.
    EXPECT_NEAR(Reading(Bar::kSecondField), 1000.0 * 3000 / chart.PlotRect().Height(), 0.01);

    Drag(canvas, PixelAtValue(chart, 3, 2), PixelAtValue(chart, 9, 2));
    // The line dragged from 3 towards 9 stops 8 chart points short of the one at 7. The x axis
    // spans 10 over the width of the plot.
    EXPECT_NEAR(Reading(Bar::kFirstField), 10.0 * 8 / chart.PlotRect().Width(), 1e-6);
    // This sets up the current tool afresh, so the lines are back at their first distance of 4000
    // chart points.
    Choose(*chart.GetChartBar(), Bar::kTools);
    chart.SelectDataset(1);
    EXPECT_NEAR(Reading(Bar::kFirstField), 10.0 * 4000 / chart.PlotRect().Width(), 1e-5);
}

TEST_F(ChartTools, ThePeakOnWhoseFlankOneClicksIsMeasuredAtTheChosenLevel) {
    chart.SelectDataset(1);
    Use(Bar::kSelectPeak);
    ClickAt(canvas, PixelAtValue(chart, 3.8, 1));
    EXPECT_NEAR(Reading(Bar::kFirstField), 3.02, 1e-3);
    EXPECT_NEAR(Reading(Bar::kSecondField), 2, 1e-3);
    // For a peak of the form exp(-(d / 0.5)^2) half the height is reached at d = 0.5 * sqrt(ln 2),
    // so the full width is sqrt(ln 2), about 0.833. At 1/e of the height it is 2 * 0.5 = 1.
    EXPECT_NEAR(Reading(Bar::kWidthField), std::sqrt(std::log(2)), 2e-3);

    auto& level = dynamic_cast<wxChoice&>(*chart.FindWindow(Bar::kWidthChoice));
    EXPECT_TRUE(level.IsShown());
    level.SetSelection(1);
    // SetSelection sends no event, so the change has to be announced by hand.
    SendCommand(level, wxEVT_CHOICE, 1);
    EXPECT_NEAR(Reading(Bar::kWidthField), 1, 2e-3);
    Use(Bar::kSelectZoom);
    EXPECT_FALSE(level.IsShown());
}

TEST_F(ChartTools, WorkWithTheRealMouse) {
    wxUIActionSimulator mouse;
    const auto clickOn = [&](const wxRect& area) {
        mouse.MouseMove(area.GetPosition() + area.GetSize() / 2);
        mouse.MouseClick();
    };
    auto& tools = dynamic_cast<wxAuiToolBar&>(*chart.FindWindow(Bar::kDatasetField)->GetParent());
    const auto clickTool = [&](int id) {
        clickOn({tools.ClientToScreen(tools.GetToolRect(id).GetPosition()), tools.GetToolRect(id).GetSize()});
    };
    clickTool(kvzCmNextSet);
    ASSERT_TRUE(WaitFor([&] { return chart.SelectedDataset() == 1; }));

    clickTool(tools.FindToolByIndex(1)->GetId());
    wxWindow* zoom = nullptr;
    ASSERT_TRUE(WaitFor([&] { return (zoom = tools.GetChildren().back()->FindWindow(Bar::kSelectZoom)); }));
    // The palette may still be on its way to its place, and a click before it stands below the bar
    // would miss.
    ASSERT_TRUE(WaitFor([&] { return zoom->GetScreenRect().y > tools.GetScreenRect().GetBottom(); }));
    KeepScreenshot(chart, "tool-palette");
    clickOn(zoom->GetScreenRect());
    ASSERT_TRUE(WaitFor([&] { return canvas.getUiTool() != nullptr; }));

    mouse.MouseMove(canvas.ClientToScreen(PixelAtValue(chart, 2, 3)));
    mouse.MouseDown();
    // Moving before the canvas has the mouse could lose the start of the drag.
    ASSERT_TRUE(WaitFor([&] { return canvas.HasCapture(); }));
    mouse.MouseMove(canvas.ClientToScreen(PixelAtValue(chart, 4, 1)));
    KeepScreenshot(chart, "zoom-band");
    mouse.MouseUp();
    EXPECT_TRUE(WaitFor([&] { return std::abs(chart.XAxis(1).max - 4) < 0.05; }));
    EXPECT_FALSE(canvas.HasCapture());
}

TEST_F(ChartTools, TheWindowMayCloseInTheMiddleOfADrag) {
    Use(Bar::kSelectZoom);
    SendMouse(canvas, wxEVT_LEFT_DOWN, {200, 200});
    // The chart is gone once the wait succeeds, so from then on only its address may be used.
    const wxWindow* window = &chart;
    chart.Close();
    EXPECT_TRUE(WaitFor([&] { return !vzFrame::ValidObject(window); }));
    EXPECT_EQ(wxWindow::GetCapture(), nullptr);
}

TEST(PeakWidth, OfAwkwardPeaks) {
    // The first case lies on 4 - x * x, so its top is 4 at 0. The level 2 is crossed at -4/3 and,
    // between 0.5 and 2, at 0.5 + 1.5 * 1.75 / 3.75 = 1.2. At the end of the data or beside a gap
    // the width stops at the last good sample.
    const struct {
        const char* name;
        Numbers x, y;
        std::size_t top;
        double position, height, width;
    } cases[] = {{"between uneven samples", {-2, -1, 0.5, 2}, {0, 3, 3.75, 0}, 2, 0, 4, 4.0 / 3 + 1.2},
                 {"flat top", {0, 1, 2, 3, 4}, {0, 1, 1, 1, 0}, 1, 2, 1, 3},
                 {"at the end", {0, 1, 2}, {0, 2, 4}, 2, 2, 4, 1},
                 {"falling x", {2, 1, 0}, {0, 2, 0}, 1, 1, 2, 1},
                 {"beside a gap", {0, 1, 2, 3}, {0, 2, NAN, 0}, 1, 1, 2, 0.5},
                 {"one sample", {5}, {7}, 0, 5, 7, 0},
                 {"below zero", {0, 1, 2}, {-9, -3, -9}, 1, 1, -3, -1}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        const vzPeak peak = vzMeasurePeak(each.x, each.y, each.top, 0.5);
        EXPECT_NEAR(peak.position, each.position, 1e-12);
        EXPECT_NEAR(peak.height, each.height, 1e-12);
        // Here -1 stands for a peak without edges, as for the one below zero, whose half height
        // lies above its top.
        EXPECT_NEAR(peak.edges ? peak.edges->Width() : -1, each.width, 1e-12);
    }
}

}  // namespace
