/*
 * Drives a canvas that shows a map with a horizontal and a vertical section beside it. Open has to
 * come before any mouse event, because it fills the map and waits for the layout on which pixel
 * positions depend. The results are then read from the named entries, the section charts and the
 * pane fractions.
 */
#include "fields.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "ui/charts/lines/vzchartw.h"
#include "ui/charts/maps/vzquadsashcanvas.h"
#include "ui/dialogs/controls.h"

namespace {

using namespace testing;

class CrossPlot : public ChartTest {
protected:
    // A failed ASSERT leaves only this helper, not the test that called it. Limits put into the
    // map's configuration beforehand survive the filling.
    void Open(const Formula& field, wxSize size, bool withPanel = true) {
        Fill(*array, field, 601, 201);
        frame->SetClientSize(size);
        ASSERT_TRUE(canvas->CreateQuadSash(array, true, withPanel));
        ASSERT_TRUE(ShowAndActivate(*frame));
        ASSERT_TRUE(WaitFor([&] { return canvas->GetClientSize() == size; }));
    }
    void Mouse(wxEventType type, int x, int y) {
        wxMouseEvent event(type);
        event.SetPosition({x, y});
        canvas->ProcessWindowEvent(event);
    }
    double Shown(const char* field) { return std::stod(*GetEntryText(*wxWindow::FindWindowByName(field, canvas))); }

    // The frame must be declared before the canvas, which takes it as its parent.
    wxFrame* frame = new wxFrame(nullptr, wxID_ANY, "sections");
    vzQuadSashCanvas* canvas = new vzQuadSashCanvas(frame, 100, 100, 0, 0);
    vzArrayW* array = new vzArrayW;
};

TEST_F(CrossPlot, AClickMeasuresTheSectionsThroughIt) {
    Open(Gaussian, {950, 800});
    const PointT<int> at = array->ToDevice({-0.5, 0.2}, -1);
    Mouse(wxEVT_LEFT_DOWN, at.x, at.y);
    // 9 lies outside the map's x range of -3 to 3, so the sections of the click must stay.
    canvas->BuildCrossSections(9, 0);
    KeepScreenshot(*frame, "crossplot-large");

    EXPECT_NEAR(Shown("IDC_HPOS"), -0.5, 0.02);
    EXPECT_NEAR(Shown("IDC_AMPLITUDE"), Gaussian(-0.5, 0.2), 0.02);
    // The widths follow from the formula wherever the cut lies: 2 sqrt(ln 2) = 1.6651 at half
    // height, 2 sqrt(2) = 2.8284 at 1/e², and 1 for the vertical cut, where exp(-4y²) is 1/e at y
    // = 0.5.
    EXPECT_NEAR(Shown("IDC_FWHMH"), 1.6651, 1e-3);
    EXPECT_NEAR(Shown("IDC_E2WIDTHH"), 2.8284, 1e-3);
    EXPECT_NEAR(Shown("IDC_EWIDTHV"), 1, 1e-3);

    Click(*canvas->FindWindow(6214));
    EXPECT_THAT(FromWx(vzGetChildPlot(frame)->GetTitle()), StartsWith("vertical cross-section plot: x = -0."));
}

TEST_F(CrossPlot, TheSectionsLineUpWithTheMap) {
    strcpy(array->Config().xMax, "2.37");
    strcpy(array->Config().yMin, "-1.13");
    Open(SecondMode, {520, 420}, false);
    canvas->BuildCrossSections(0.7, 0.3);
    KeepScreenshot(*frame, "crossplot-small");
    EXPECT_NEAR(canvas->HorizontalSection()->ToChartWicPt({2, 0}, 1).x, array->CalcIX(2, -1), 1);
    EXPECT_NEAR(canvas->VerticalSection()->ToChartWicPt({0, -1}, 1).y, array->CalcIY(-1, -1), 1);
}

TEST_F(CrossPlot, ASashMovesThePanesBesideIt) {
    Open(Gaussian, {600, 500});
    // The sash stands at 0.7 of the width, 420 of 600 pixels. The release at 240 decides, giving
    // 0.4, not the last motion at 300.
    Mouse(wxEVT_LEFT_DOWN, 421, 100);
    Mouse(wxEVT_MOTION, 300, 120);
    Mouse(wxEVT_LEFT_UP, 240, 140);
    EXPECT_EQ(array->widgCon.Fraction(), RectT<double>(0, 0, 0.4, 0.7));
    EXPECT_EQ(canvas->HorizontalSection()->widgCon.x2, 0.4);
    EXPECT_EQ(canvas->VerticalSection()->widgCon.x1, 0.4);
    EXPECT_FALSE(canvas->HasCapture());
}

TEST_F(CrossPlot, NeedsCoordinates) {
    EXPECT_FALSE(canvas->CreateQuadSash(nullptr, true));
    EXPECT_FALSE(canvas->CreateQuadSash(array, true));
    // One message for two refusals: the null map is turned down silently.
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre(HasSubstr("vzArrayW::SetXData MUST be called")));
}

}  // namespace
