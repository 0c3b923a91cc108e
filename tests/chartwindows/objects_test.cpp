#include "chartuser.h"
#include "support/errors.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"
#include "ui/charts/windows/uicgraph.h"
#include "ui/charts/windows/uicvzobject.h"

namespace {

constexpr vzColour kRed{255, 0, 0}, kBlue{0, 0, 255}, kWhite{255, 255, 255};

/// The left half of the widget.
void FillHalf(vzPlotraneW& widget, int colour) {
    widget.SelectPen(-1);
    widget.SetFillStyle(colour, kvzSolid, kvzScratchFill);
    widget.FillRectangleW(0, 0, 4000, 6000);
}

class ChartObjects : public ChartTest {
protected:
    /// One user unit is one pixel, and y = 0 lies at the bottom of 200 x 200.
    wxImage Drawn(UICObject& object) {
        const RectT<double> view(0, 200, 200, 0);
        RectTransform transform;
        transform.SetUsrRect(view);
        transform.SetDevRect({0, 0, 200, 200});
        ktMatrixStack stack;
        wxBitmap bitmap(200, 200, 24);
        {
            wxMemoryDC dc(bitmap);
            dc.SetBackground(*wxWHITE_BRUSH);
            dc.Clear();
            uiDrawOptions options(transform, nullptr, &dc, canvas, view, stack);
            object.Draw(options);
            EXPECT_EQ(dc.LogicalToDevice(7, 9), wxPoint(7, 9));
        }
        return bitmap.ConvertToImage();
    }

    wxFrame frame{nullptr, wxID_ANY, "Drawing"};
    uiCanvas& canvas = *new uiCanvas(&frame, wxDefaultPosition, {200, 200}, 0, false);
};

TEST_F(ChartObjects, ACopyShowsTheChartOnItsRectangleInBothModes) {
    auto original = std::make_unique<UICVZObject>();
    original->Resize(RectT<double>(20, 160, 100, 100));
    FillHalf(original->getWidget(), 4);
    UICVZObject copy(*original);
    original.reset();

    for (const bool accurate : {false, true}) {
        copy.SetAccurate(accurate);
        const wxImage image = Drawn(copy);
        for (const wxPoint inside : {wxPoint(21, 41), wxPoint(58, 98)})
            EXPECT_EQ(PixelAt(image, inside.x, inside.y), kRed);
        for (const wxPoint outside : {wxPoint(18, 70), wxPoint(62, 70), wxPoint(40, 38), wxPoint(40, 102)})
            EXPECT_EQ(PixelAt(image, outside.x, outside.y), kWhite);
    }
}

TEST_F(ChartObjects, SeveralChartsAreDrawnUpToOneThatIsOnAChartCanvas) {
    UICVZMultiObject object;
    for (const double left : {0, 100}) {
        auto widget = std::make_unique<vzPlotraneW>();
        FillHalf(*widget, 2);
        object.AddElement(std::move(widget), {left, 200, left + 100, 0});
    }
    UICVZMultiObject copy(object);
    EXPECT_EQ(PixelAt(Drawn(copy), 120, 100), kBlue);

    vzCanvas chartCanvas(&frame, 100, 100);
    chartCanvas.InsertWidget(object.getElements()[1].widget.get(), false, 0);
    const wxImage image = Drawn(object);
    EXPECT_EQ(PixelAt(image, 20, 100), kBlue);
    EXPECT_EQ(PixelAt(image, 120, 100), kWhite);
    EXPECT_THAT(TakeError(), testing::HasSubstr("UICVZMultiObject::Draw - the widget must not be inserted ANYWHERE"));
}

TEST_F(ChartObjects, AGraphReplaysItsActionsInTheColoursOfTheMoment) {
    struct Graph : UICGraph {
        wxColour getColour(double value) override { return value > threshold ? *wxRED : *wxBLUE; }
        double threshold = 0;
    } graph;
    const PointT<double> triangle[] = {{100, 100}, {180, 100}, {100, 180}};
    graph.SetPen(*wxTRANSPARENT_PEN);
    graph.SetBrush(0.5, wxBRUSHSTYLE_SOLID);
    graph.DrawPolygon(3, triangle);
    graph.SetBrush(*wxBLUE_BRUSH);
    graph.DrawPoint({50, 50}, 5);

    const wxImage image = Drawn(graph);
    EXPECT_EQ(PixelAt(image, 110, 90), kRed);
    EXPECT_EQ(PixelAt(image, 51, 150), kBlue);
    EXPECT_EQ(PixelAt(image, 54, 150), kWhite);
    graph.threshold = 1;
    EXPECT_EQ(PixelAt(Drawn(graph), 110, 90), kBlue);
    UICGraph copy(graph);
    graph.Clear();
    EXPECT_EQ(PixelAt(Drawn(copy), 110, 90), vzColour(0, 0, 0));
}

}  // namespace
