/*
 * Draws figures through uiDrawOptions into a bitmap in memory and checks which pixels turned dark.
 * Draw sets up a fresh bitmap, transform and matrix stack for each picture, so clips and frames do
 * not carry over from one to the next; IsInked and Ink then read the picture it left behind.
 * Expected values are pixels with y running down, while figures are given in user units: in the
 * default view, y = 90 is pixel row 10.
 */
#include <wx/dcmemory.h>
#include <wx/image.h>

#include <limits>

#include "canvasfixture.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/handles.h"

namespace {

/// Draws black on a white picture of 100 by 100 pixels; at first a user unit is a pixel and y runs upwards.
class DrawingTest : public CanvasFixture {
protected:
    using Drawing = std::function<void(uiDrawOptions&)>;

    void Draw(const Drawing& drawing, const Rect& view = {0, 100, 100, 0}) {
        wxBitmap bitmap(100, 100, 24);
        {
            // The inner block ends the life of the device context, which releases the bitmap
            // before it is converted to an image.
            wxMemoryDC dc(bitmap);
            dc.SetBackground(*wxWHITE_BRUSH);
            dc.Clear();
            dc.SetPen(*wxBLACK_PEN);
            dc.SetBrush(*wxBLACK_BRUSH);
            RectTransform transform;
            transform.SetUsrRect(view);
            transform.SetDevRect({0, 0, 100, 100});
            ktMatrixStack stack;
            uiDrawOptions options(transform, &Layer(), &dc, *canvas, view, stack);
            drawing(options);
        }
        picture = bitmap.ConvertToImage();
    }
    // Judges by the red channel alone, so black counts as ink, but white and a strong red do not.
    bool IsInked(int x, int y) const { return picture.GetRed(x, y) < 128; }
    /// The smallest rectangle of pixels that holds all the ink, as left, top, right, bottom; -1 without ink.
    Rect Ink() const {
        wxRect box;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x)
                if (IsInked(x, y)) box.Union({x, y, 1, 1});
        // GetRight and GetBottom name the last pixel inside, so a single dot at (10, 10) yields
        // 10, 10, 10, 10.
        return box.IsEmpty() ? kNothing : Rect(box.x, box.y, box.GetRight(), box.GetBottom());
    }

    static constexpr Rect kNothing{-1, -1, -1, -1};
    wxImage picture;
};

TEST_F(DrawingTest, ALongCurveKeepsEveryPeakAndHasNoGaps) {
    List<PointT<double>> trace;
    // A thousand points share each pixel column, and two of them are lone peaks: point 20345 at x
    // = 30.345 reaches y = 90, which is pixel (30, 10), and point 60001 at x = 70.001 drops to y =
    // 5, which is pixel (70, 95). Thinning out the points must not lose them.
    for (int i = 0; i <= 80'000; ++i)
        trace.append({10 + i / 1000.0, i == 20'345 ? 90.0 : i == 60'001 ? 5.0 : 30 + i / 2000.0});
    Draw([&](uiDrawOptions& o) { o.UCS_DrawCurve(trace); });
    EXPECT_TRUE(IsInked(30, 10));
    EXPECT_TRUE(IsInked(70, 95));
    EXPECT_FALSE(IsInked(50, 40));
    // Away from the peaks the curve climbs half a unit per column. At x = 50 it has y = 50 and
    // thus row 50, which is why pixel (50, 40) above had to stay white.
    for (int x = 10; x <= 90; x += 2) EXPECT_TRUE(IsInked(x, 70 - (x - 10) / 2)) << x;
}

TEST_F(DrawingTest, FiguresCoverTheirPixels) {
    constexpr double kDash = 3;  // a mark begins with a white dash
    const struct {
        const char* name;
        Drawing drawing;
        Rect ink;
        // Below one pixel, so the edges must match exactly unless a case allows more.
        double tolerance = 0.1;
    } cases[] = {
        {"point",
         [](auto& o) {
             o.UCS_DrawPoint({10, 90});
         },
         {10, 10, 10, 10}},
        {"accurate line", [](auto& o) { o.UCS_DrawLineAccurate(10, 90, 20, 90); }, {10, 10, 20, 10}},
        {"accurate dot", [](auto& o) { o.UCS_DrawLineAccurate(10, 90, 10, 90); }, {10, 10, 10, 10}},
        {"rectangle",
         [](auto& o) {
             // The corners are given in reverse, right before left and bottom before top, and must
             // still make the same rectangle.
             o.UCS_DrawRect({30, 60, 10, 90});
         },
         {10, 10, 30, 40}},
        {"rectangle of a pixel",
         [](auto& o) {
             o.UCS_DrawRect({10, 90, 10.1, 89.9});
         },
         {10, 10, 10, 10}},
        {"flat rectangle",
         [](auto& o) {
             // A height of 0.1 pixel still leaves a line here, whereas UCS_DrawRectAbs drops a
             // rectangle 0.2 pixel wide in the next case.
             o.UCS_DrawRect({10, 90, 30, 89.9});
         },
         {10, 10, 30, 10}},
        {"collapsed rectangle",
         [](auto& o) {
             o.UCS_DrawRectAbs({10, 90, 10.2, 60});
         },
         kNothing},
        {"ellipse",
         [](auto& o) {
             o.UCS_DrawEllipse({10, 90, 50, 70});
         },
         {10, 10, 50, 30}},
        {"speck",
         [](auto& o) {
             o.UCS_DrawEllipse({10, 90, 10.1, 89.9});
         },
         kNothing},
        {"quarter",
         [](auto& o) {
             // Radii of 30 across and 20 up; from 90 to 180 degrees the arc spans x 20 to 50 and y
             // 50 to 70, which is rows 30 to 50.
             o.UCS_DrawArc({50, 50}, 30, 20, 90, 180);
         },
         {20, 30, 50, 50},
         1},
        {"equal angles",
         [](auto& o) {
             // Equal angles stand for the whole circle, not for an empty arc.
             o.UCS_DrawArc({50, 50}, 30, 45, 45);
         },
         {20, 20, 80, 80}},
        {"whole turn",
         [](auto& o) {
             o.UCS_DrawArc({50, 50}, 30, 0, 360);
         },
         {20, 20, 80, 80}},
        {"arc below a pixel",
         [](auto& o) {
             // One degree at radius 30 is about 0.52 units long, half a pixel.
             o.UCS_DrawArc({50, 50}, 30, 0, 1);
         },
         kNothing},
        {"view inside the circle",
         [](auto& o) {
             // The corners of the view are about 71 units from the centre, so a circle of radius
             // 1000 passes nowhere through it.
             o.UCS_DrawArc({50, 50}, 1000, 0, 0);
         },
         kNothing},
        {"sheath",
         [](auto& o) {
             // The sheath starts 5 after the first point and stops 10 before the second, giving 15
             // to 80, and reaches 3 to either side of row 50.
             o.UCS_DrawLineSelectionSheath({10, 50}, {90, 50}, 5, 10, 3);
         },
         {15, 47, 80, 53},
         kDash},
        {"curve sheath",
         [](auto& o) {
             o.UCS_DrawCurveSelectionSheath({{50, 10}, {50, 50}, {50, 90}}, 4);
         },
         {46, 10, 54, 90},
         kDash},
        {"polygon sheath",
         [](auto& o) {
             o.UCS_DrawPolygonSelectionSheath({{20, 20}, {80, 20}, {80, 80}, {20, 80}}, 4);
         },
         {16, 16, 84, 84}},
        {"arc sheath",
         [](auto& o) {
             // The sheath reaches 4 beyond the radius of 30, hence 50 - 34 = 16 and 50 + 34 = 84.
             o.UCS_DrawArcSelectionSheath({50, 50}, 30, 0, 0, 4);
         },
         {16, 16, 84, 84},
         1},
        {"deform handle",
         [](auto& o) {
             ktDrawDeformHandle(o.getDC(), {50, 50});
         },
         {47, 47, 53, 53}},
        {"rotation centre",
         [](auto& o) {
             ktDrawRotationCentre(o.getDC(), {50, 50});
         },
         {46, 46, 54, 54},
         2},
    };
    for (const auto& c : cases) {
        Draw(c.drawing);
        EXPECT_TRUE(IsNear(Ink(), c.ink, c.tolerance)) << c.name;
    }
}

TEST_F(DrawingTest, OnlyObjectCoordinatesFollowTheFrame) {
    const auto inTurnedFrame = [&](const Drawing& drawing) {
        Draw([&](uiDrawOptions& o) {
            // Turns by 90 degrees and puts the origin at (50, 50), so (x, y) lands on (50 - y, 50
            // + x). The corner (30, 10) comes to (40, 80), which is pixel (40, 20).
            o.getMatrixStack().PushMatrix(90, 50, 50);
            drawing(o);
        });
        return Ink();
    };
    EXPECT_TRUE(IsNear(inTurnedFrame([](auto& o) { o.UCS_DrawRect({0, 10, 30, 0}); }), {40, 20, 50, 50}));
    EXPECT_TRUE(IsNear(inTurnedFrame([](auto& o) { o.UCS_DrawEllipse({0, 10, 30, 0}); }), {40, 20, 50, 50}));
    EXPECT_TRUE(IsNear(inTurnedFrame([](auto& o) { o.UCS_DrawArc({0, 0}, 20, 0, 90); }), {30, 30, 50, 50}, 1));
    // The Abs variant ignores the matrix stack: y from 10 to 20 is simply rows 80 to 90.
    EXPECT_TRUE(IsNear(inTurnedFrame([](auto& o) { o.UCS_DrawRectAbs({5, 20, 30, 10}); }), {5, 80, 30, 90}));
}

TEST_F(DrawingTest, AnArcIsMirroredWithItsView) {
    // This view has top 0 and bottom 100, so y runs down and the quarter from 0 to 90 degrees
    // appears below the centre instead of above it.
    Draw([](auto& o) { o.UCS_DrawArc({50, 50}, 30, 0, 90); }, {0, 0, 100, 100});
    EXPECT_TRUE(IsNear(Ink(), {50, 50, 80, 80}, 1));
}

TEST_F(DrawingTest, TheEdgeOfAMetreLiesRightInAViewOfANanometre) {
    constexpr double kMetre = 1e6;
    // The disc touches x = 0, the middle of every view below, with its right edge. Even in the
    // widest view, 1000 units up, the circle has receded by only 0.5 units while a pixel is 20
    // wide, so each figure must look like a filled left half.
    const Rect disc(-2 * kMetre, kMetre, 0, -kMetre);
    const Drawing halfPlanes[] = {
        [&](auto& o) { o.UCS_DrawRect(disc); },
        [&](auto& o) { o.UCS_DrawRectAbs(disc); },
        [&](auto& o) { o.UCS_DrawEllipse(disc); },
        [&](auto& o) { o.UCS_DrawEllipseAbs(disc); },
        [&](auto& o) {
            o.UCS_DrawArc({-kMetre, 0}, kMetre, -80, 70);
        },
        [&](auto& o) {
            o.UCS_DrawPolygon({{0, -kMetre}, {0, kMetre}, {-kMetre, 1}});
        },
        [&](auto& o) {
            o.PushClipRect({-kMetre, kMetre, kMetre, -kMetre}), o.UCS_DrawEllipse(disc);
        },
    };
    for (const double half : {5e-4, 1.0, 1e3}) {
        const Rect view(-half, half, half, -half);
        for (const Drawing& drawing : halfPlanes) {
            Draw(drawing, view);
            EXPECT_TRUE(IsNear(Ink(), {0, 0, 50, 99})) << half << ", figure " << &drawing - halfPlanes;
        }
        // The first stretch is the diagonal through the origin, the last one runs back along the x
        // axis from the right. The axis left of the origin must therefore stay white.
        Draw([&](auto& o) { o.UCS_DrawCurve({{-kMetre, -kMetre}, {kMetre, kMetre}, {kMetre, 0}, {0, 0}}); }, view);
        EXPECT_TRUE(IsInked(20, 80) && IsInked(80, 20) && IsInked(80, 50) && !IsInked(20, 50)) << half;
    }
}

TEST_F(DrawingTest, CoordinatesThatAreNoNumbersDrawNothing) {
    for (const double bad : {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
        Draw([&](uiDrawOptions& o) {
            o.UCS_DrawLine(10, 10, bad, 20);
            o.UCS_DrawRect({10, 20, bad, 10});
            o.UCS_DrawEllipse({10, 20, bad, 10});
            o.UCS_DrawArc({10, 20}, 5, 0, bad);
            o.UCS_DrawPolygon({{10, 10}, {20, 20}, {bad, 5}});
            // The coordinates here are sound, but one point makes no curve and an empty list no
            // polygon.
            o.UCS_DrawCurveSelectionSheath({{10, 10}}, 3);
            o.UCS_DrawPolygonSelectionSheath({}, 3);
            o.UCS_DrawText("text", bad, 50, true);
        });
        EXPECT_TRUE(IsNear(Ink(), kNothing));
    }
}

TEST_F(DrawingTest, TheFirstClipRegionHoldsUntilItIsPopped) {
    Draw([](uiDrawOptions& o) {
        o.PushClipRect({20, 80, 40, 60});
        // The wider second region does not enlarge the first, so the rectangle keeps just x 30 to
        // 40 and y 70 to 80. Pushes do not nest either: a single pop ends all clipping.
        o.PushClipRect({0, 100, 100, 0});
        o.UCS_DrawRect({30, 90, 90, 70});
        o.PopClipRegion();
        EXPECT_FALSE(o.IsClipped());
    });
    EXPECT_TRUE(IsNear(Ink(), {30, 20, 40, 30}));
}

TEST_F(DrawingTest, UnsmoothedPolygonsLieWhereSmoothOnesDo) {
    for (const bool smooth : {true, false}) {
        Draw([&](uiDrawOptions& o) {
            ktSetSmoothOutlines(*o.getDC(), smooth);
            // With 200 in its red channel the filling is no ink, so Ink measures the black
            // outline, while the pixel at (20, 20) shows that the inside was filled.
            o.getDC()->SetBrush(wxBrush(wxColour(200, 0, 0)));
            o.UCS_DrawPolygon({{10, 90}, {30, 90}, {30, 60}, {10, 60}});
        });
        EXPECT_TRUE(IsNear(Ink(), {10, 10, 30, 40}));
        EXPECT_EQ(picture.GetRed(20, 20), 200);
    }
}

TEST_F(DrawingTest, MarksShowOnBlackAndKeepThePen) {
    Draw([](uiDrawOptions& o) {
        // Blackens the whole picture first, so that a mark can be seen only by its light dashes.
        o.UCS_DrawRect({0, 100, 100, 0});
        o.getDC()->SetPen(*wxRED_PEN);
        o.UCS_DrawLineSelectionSheath({10, 5}, {90, 5}, 0, 0, 2);
        EXPECT_TRUE(o.getDC()->GetBrush() == *wxBLACK_BRUSH);
        o.UCS_DrawSelectionRect({20, 80, 80, 20});
        EXPECT_TRUE(o.getDC()->GetBrush().IsTransparent());
        EXPECT_TRUE(o.getDC()->GetPen() == *wxRED_PEN);
    });
    int light = 0;
    // Row 20 is the upper edge of the selection rectangle at y = 80. Of its 60 pixels about a
    // third must be light.
    for (int x = 20; x < 80; ++x) light += picture.GetRed(x, 20);
    EXPECT_NEAR(light / 255, 20, 3);
}

TEST_F(DrawingTest, ALayerWithoutColourDrawsGrey) {
    boxData.pen = *wxRED_PEN;
    boxData.brush = *wxRED_BRUSH;
    // Leaves visibility as the one flag set. The green channel then tells the outcomes apart: it
    // is 0 in the red of the box, 255 in the white ground and in between for grey.
    Layer().setFlags(uiLayer::kVisible);
    Draw([&](uiDrawOptions& o) { Box({10, 90, 30, 60}, &boxData).Draw(o); });
    EXPECT_EQ(picture.GetGreen(20, 20), wxGREY_BRUSH->GetColour().Green());
}

}  // namespace
