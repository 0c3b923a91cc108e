/*
 * Checks what the canvas paints elsewhere than in its window: bitmap and vector exports, a PDF
 * page, a video and another device context. The usual path is to add a known drawing, write a file
 * to the scratch folder, read it back and compare it with the screen or with positions from
 * ToDev(). Several expected numbers rest on the starting size of 400 by 300 pixels.
 */
#include <gmock/gmock.h>
#include <wx/dcmemory.h>

#include "common/text/ktstring.h"
#include "showncanvas.h"
#include "support/avireader.h"
#include "support/errors.h"
#include "support/fulldisk.h"
#include "support/scratchfolder.h"
#include "support/userinput.h"
#include "ui/canvas/aspectratiodialog.h"
#include "ui/printing/export.h"
#include "ui/printing/print.h"

namespace {

/// A ring resonator between two waveguides, in micrometres.
class Resonator : public UICRectangle {
public:
    explicit Resonator(double x) : UICRectangle(nullptr, {x - 40, 32, x + 40, -32}) {}

    // Later shapes cover earlier ones: the heater hides the ring up to 10 from the centre, so
    // colour probes along the axes start beyond that. The waveguides begin 0.2 outside the ring
    // and run from 28.2 to 32 on either side.
    void Draw(uiDrawOptions& options) override {
        const double x = rect.getCentre().x;
        wxDC& dc = *options.getDC();
        dc.SetPen(wxPen(wxColour(26, 95, 180)));
        dc.SetBrush(wxBrush(wxColour(153, 193, 241)));
        options.UCS_DrawEllipse({x - 28, 28, x + 28, -28});
        for (const double y : {32.0, -28.2}) options.UCS_DrawRect({rect.left, y, rect.right, y - 3.8});
        dc.SetBrush(wxBrush(wxColour(229, 165, 10), wxBRUSHSTYLE_BDIAGONAL_HATCH));
        options.UCS_DrawRect({x - 10, 10, x + 10, -10});
        options.UCS_DrawText("heater", {x, -16}, true);
    }
};

class OutputTest : public ShownCanvas {
protected:
    ScratchFolder folder;
};

TEST_F(OutputTest, AnExportIsTheScreenWithoutItsMarks) {
    canvas->setUsrRect({-50, 40, 50, -40});
    canvas->AddObject(new Resonator(0), 1, true);
    canvas->RefreshNow(true);
    const wxImage screen = Screen();

    // Selected only after the screen was pictured, as the marks must not reach the file. The
    // export has the window's own size, so both can be compared pixel by pixel.
    canvas->getLayer(1).SelectAll();
    canvas->CmUICExport(folder.File("a.bmp").c_str(), kExportBmp, kColourModeColour, 400, 300, true);
    const wxImage exported(ToWx(folder.File("a.bmp")));
    EXPECT_EQ(CountDifferences(screen, exported, canvas->getAreaRect()), 0);
    EXPECT_NE(ColourAt(exported, {100, 2}), *wxWHITE) << "the ruler";
}

TEST_F(OutputTest, AVectorDrawingHasTheSizeOfTheScreenAndNothingIsStretched) {
    Resize(500, 200);
    // The 600 by 400 passed here does not set the size of a vector file; the window's 500 by 200
    // does.
    canvas->CmUICExport(folder.File("a.svg").c_str(), kExportVector, kColourModeColour, 600, 400, true);
    EXPECT_THAT(folder.Read("a.svg"), testing::HasSubstr(R"(viewBox="0 0 500 200")"));
}

TEST_F(OutputTest, ABitmapOfOtherProportionsLeavesACircleRound) {
    canvas->setUsrRect({-50, 40, 50, -40});
    canvas->KeepProportions();
    canvas->AddObject(new Resonator(0), 1, true);
    canvas->CmUICExport(folder.File("a.bmp").c_str(), kExportBmp, kColourModeColour, 900, 300, true);
    const wxImage exported(ToWx(folder.File("a.bmp")));
    ASSERT_EQ(exported.GetSize(), wxSize(900, 300));

    // The height is unchanged, and so is the scale. The 500 extra columns are shared by both
    // sides, which moves the centre right by 250.
    const wxPoint centre = canvas->ToDev(0, 0) + wxPoint((900 - 400) / 2, 0);
    // Walks outwards until the fill colour ends and returns the distance in pixels. The vertical
    // radius is taken upwards because the label lies below the heater.
    const auto radiusTowards = [&](const wxPoint& step) {
        int i = canvas->ToDev(12, 0).x - canvas->ToDev(0, 0).x;  // beside the heater
        while (ColourAt(exported, centre + wxPoint(step.x * i, step.y * i)) == wxColour(153, 193, 241)) ++i;
        return i;
    };
    EXPECT_NEAR(radiusTowards({1, 0}), canvas->ToDev(28, 0).x - canvas->ToDev(0, 0).x, 2);
    EXPECT_NEAR(radiusTowards({1, 0}), radiusTowards({0, -1}), 2);
}

TEST_F(OutputTest, TheAreaAloneFillsItsTargetAndNoMore) {
    // Reaches beyond the view on three sides, so that paint outside the target would show as red
    // on the blue.
    Add({-50, 150, 50, -50}, *wxRED);
    wxBitmap bitmap(200, 200, 24);
    {
        // The inner block ends the context before the bitmap is converted, since the context holds
        // the bitmap selected.
        wxMemoryDC dc(bitmap);
        dc.SetBackground(*wxBLUE_BRUSH);
        dc.Clear();
        canvas->DoPaint(&dc, {50, 20, 150, 120}, true, false, true);
        // Painting must leave the context's origin and scale as they were.
        EXPECT_EQ(dc.LogicalToDevice(10, 10), wxPoint(10, 10));
    }
    const wxImage image = bitmap.ConvertToImage();
    EXPECT_EQ(ColourAt(image, {52, 22}), *wxRED);
    EXPECT_EQ(ColourAt(image, {147, 117}), *wxWHITE);
    EXPECT_EQ(ColourAt(image, {47, 60}), *wxBLUE);
    EXPECT_EQ(ColourAt(image, {100, 122}), *wxBLUE);
}

TEST_F(OutputTest, APageOutlivesItsCanvasAndHoldsNoBitmapOfIt) {
    const ktPrintToPdf printer(folder.File("page.pdf"));
    Add({20, 60, 60, 20}, *wxRED);
    canvas->CmUICPrint(140, 100, 20, 20, kColourModeColour, false, true);
    // Destroys the canvas with its frame, so the canvas pointer must not be used from here on. The
    // last print draws nothing and has to manage without the canvas.
    frame.reset();
    DoPrint([](wxDC&, void*, RectT<int>&, bool) {}, nullptr, 10, 10, 0, 0, kColourModeColour, true, true);
    EXPECT_THAT(folder.Read("page.pdf"), testing::HasSubstr("/Font"));
    EXPECT_THAT(folder.Read("page.pdf"), testing::Not(testing::HasSubstr("/Subtype /Image")));
}

TEST_F(OutputTest, EveryRefreshAddsAWholeFrameUntilTheDiskIsFull) {
    Add({60, 90, 90, 60}, *wxBLUE);
    canvas->RefreshNow(true);
    ASSERT_TRUE(canvas->StartVideoCapture(folder.File("film.avi").c_str(), 10, -1));

    static std::string shownError;
    const auto hook = std::exchange(_errorDisplayHook, [](const char* text) { shownError = text; });
    {
        // One frame is 388 by 288 pixels of 4 bytes, the window without its scroll bars. Room for
        // two and a half frames lets two through and makes the third fail.
        const FullDisk disk(5 * 388 * 288 * 4 / 2);
        for (const double x : {10, 20, 30}) {
            canvas->InvalidateRect(Add({x, 20, x + 5, 10}, *wxRED)->rect);
            canvas->RefreshNow(false);
        }
    }
    EXPECT_FALSE(canvas->isVideoCaptureOn());
    EXPECT_FALSE(error) << "the user's next command must not fail for it";
    EXPECT_TRUE(WaitFor([] { return shownError.find("video capture failed") != std::string::npos; }));
    // Restored before the ASSERT below, which could leave the test early.
    _errorDisplayHook = hook;
    EXPECT_EQ(ShownAt(32, 15), *wxRED);

    const AviReader film(folder.Read("film.avi"));
    ASSERT_EQ(film.frames.size(), 2u);
    const auto filmed = [&](int frame, double x, double y) {
        return film.Pixel(frame, canvas->ToDev(x, y).x, canvas->ToDev(x, y).y);
    };
    // The blue tile lies outside the refreshed part, so its presence shows that a whole frame was
    // stored. The tile at 20 came with the second refresh and is therefore missing from frame 0.
    EXPECT_EQ(filmed(0, 75, 75), 0x0000ffu);
    EXPECT_EQ(filmed(0, 22, 15), 0xffffffu);
    EXPECT_EQ(filmed(1, 22, 15), 0xff0000u);
}

TEST_F(OutputTest, AChipIsShownFromAMetreDownToANanometre) {
    const wxColour silicon(153, 193, 241);
    Resize(760, 460);
    canvas->EnableRulerCursors(true, true);
    canvas->setRulerLabels(ToWx("z [µm]"), ToWx("x [µm]"));
    canvas->setUsrRect({-1e6, 1e6, 1e6, -1e6});
    for (const double x : {-80, 0, 80}) canvas->AddObject(new Resonator(x), 1, true);
    canvas->getLayer(1).getObject(3)->Select();
    const auto show = [&](const Point& centre, double width, const std::string& name) {
        canvas->setZoomRect({centre.x - width / 2, centre.y + width / 4, centre.x + width / 2, centre.y - width / 4});
        canvas->ZoomOneToOne();
        KeepScreenshot(*frame, name);
    };

    show({0, 0}, 1e6, "canvas_metre");
    EXPECT_EQ(ShownAt(1e5, 0), *wxWHITE);
    // A pixel now covers little more than 1e-6, so 1e-5 above or below the ring's top edge at (80,
    // 28) is several pixels away.
    show({80, 28}, 1e-3, "canvas_nanometre");
    EXPECT_EQ(ShownAt(80, 28 - 1e-5), silicon);
    EXPECT_EQ(ShownAt(80, 28 + 1e-5), *wxWHITE);
    show({0, 0}, 300, "canvas_chip");
    EXPECT_EQ(ShownAt(20, 0), silicon);

    // Runs only if KT_SCREENSHOTS is set; it makes pictures and checks nothing.
    if (const char* pictures = std::getenv("KT_SCREENSHOTS")) {
        const ktPrintToPdf printer(std::string(pictures) + "/canvas_chip.pdf");
        canvas->CmUICPrint(170, 103, 20, 20, kColourModeColour, true, true);
        ktZoomToAspectRatioDialog dialog(canvas);
        ShowAndActivate(dialog);
        KeepScreenshot(dialog, "aspect_ratio_dialog");
    }
}

}  // namespace
