/*
 * Paints recorded charts into images of different sizes and checks the pixels. Painted replays the
 * 8000 by 6000 drawing into a bitmap, where InkOf finds the area covered and PixelAt reads single
 * colours; in an 800 by 600 image, ten units make one pixel. The tests cover lines, cells, text,
 * mirrored planes and dense screens, and also painting just the newest part. The Draw functions at
 * the end build complete charts for the last test, which looks for anything cut off at the edges.
 */
#include <wx/dc.h>
#include <wx/dcsvg.h>

#include <cmath>
#include <complex>
#include <numeric>
#include <random>
#include <span>

#include "chartfixture.h"
#include "support/scratchfolder.h"

namespace {

using ChartReplay = ChartTest;
constexpr vzColour kWhite(255, 255, 255), kBlack(0, 0, 0), kRed(255, 0, 0), kBlue(0, 0, 255);

/// Round the pixels that are clearly not white.
wxRect InkOf(const wxImage& image) {
    wxRect ink;
    for (int y = 0; y < image.GetHeight(); ++y)
        for (int x = 0; x < image.GetWidth(); ++x)
            if (image.GetGreen(x, y) < 160) ink.Union(wxRect(x, y, 1, 1));
    return ink;
}

TEST_F(ChartReplay, OnePointInAMillionShowsAtEverySize) {
    constexpr int kCount = 1'000'000;
    vzPlotraneW chart;
    OpenBareGraph(chart);
    chart.Move(0, 0.5, 0);
    // Two points among a million leave the level of 0.5, one up to 0.9 and one down to 0.2. Points
    // that share a position are merged while drawing, and these two must survive that and any
    // later shrinking.
    for (int i = 1; i < kCount; ++i) chart.Draw(1.0 * i / kCount, i == 333'333 ? 0.9 : i == 700'001 ? 0.2 : 0.5, 0);
    // At most four points for each of the 8001 positions from 0 to 8000, however many were drawn.
    EXPECT_LE(Recorded<vzPrimData::Lines>(chart).at(0).points.size(), 4u * 8001);

    for (const wxSize size : {wxSize(90, 60), wxSize(500, 400), wxSize(1500, 200)}) {
        const wxRect ink = InkOf(Painted(chart, size.x, size.y));
        EXPECT_NEAR(ink.GetTop(), 0.1 * size.y, 1);
        EXPECT_NEAR(ink.GetBottom(), 0.8 * size.y, 1);
    }
}

TEST_F(ChartReplay, LinesAndDotsKeepTheirWeightInALargerPicture) {
    for (const int style : {kvzSolid, kvzDot}) {
        vzPlotraneW chart;
        chart.SetPenStyle(kvzScratchPen, 1, style, 1);
        chart.SelectPen(kvzScratchPen);
        chart.MoveToW(0, 3000);
        chart.LineToW(8000, 3000);
        const auto shareOfBlack = [&](int width, int height) {
            const wxImage image = Painted(chart, width, height);
            // Counts the bytes that are exactly 0, three to a black pixel. A line one pixel thick
            // in 600 rows covers the same share as one of two pixels in 1200.
            return std::count(image.GetData(), image.GetData() + 3 * width * height, 0) / (3.0 * width * height);
        };
        const double usual = shareOfBlack(800, 600);
        EXPECT_NEAR(shareOfBlack(1600, 1200), usual, 0.05 * usual) << style;
        EXPECT_NEAR(shareOfBlack(1800, 1200), usual, 0.05 * usual) << style;
    }
}

TEST_F(ChartReplay, APictureCanBeContinued) {
    vzPlotraneW chart;
    chart.MoveTo(0, 1000);
    chart.LineTo(4000, 1000);
    const vzPrimData::Mark mark = chart.Instructions().End();
    chart.LineTo(8000, 1000);
    ASSERT_TRUE(chart.Instructions().Continues(mark));

    // Painted takes a reference that isn't const, which a plain temporary can't bind to;
    // dereferencing the pointer gives one. The empty chart supplies a white background.
    wxBitmap bitmap(Painted(*std::make_unique<vzPlotraneW>()));
    {
        wxMemoryDC dc(bitmap);
        chart.SetupDC(&dc, {0, 0, 800, 600}, {0, 0, 1, 1});
        chart.PaintSince(&dc, mark);
    }
    // The mark lies inside one continuous line, so painting has to resume from its last point,
    // 4000, which is pixel 400. The left half stays white, which shows that the older part wasn't
    // painted again.
    EXPECT_EQ(InkOf(bitmap.ConvertToImage()), wxRect(400, 100, 400, 1));
    chart.ClearInstructions();
    EXPECT_FALSE(chart.Instructions().Continues(mark));
}

TEST_F(ChartReplay, CellsLieBetweenTheirEdges) {
    vzPlotraneW chart;
    // Levels are stored column by column, starting at the first y edge. Level 0 fills x 1000 to
    // 2000 between y 5000 and 4000, and level 1 lies above it. Level 9 has no colour among the
    // three, so its cell stays unpainted. The edges may run downwards, as y does here.
    chart.FillCells({{1000, 2000, 7000}, {5000, 4000, 1000}, {0, 1, 2, 9}, {kRed, kBlue, kBlack}});
    const wxImage image = Painted(chart);
    EXPECT_EQ(InkOf(image), wxRect(100, 100, 600, 400));
    // These four pixels surround the corner shared by the cells, at (200, 400), so an edge
    // misplaced by one pixel would show.
    EXPECT_EQ(PixelAt(image, 199, 400), kRed);
    EXPECT_EQ(PixelAt(image, 199, 399), kBlue);
    EXPECT_EQ(PixelAt(image, 200, 400), kBlack);
    EXPECT_EQ(PixelAt(image, 200, 399), kWhite);
}

TEST_F(ChartReplay, ASingleHighOrLowCellSurvivesShrinking) {
    for (const std::uint16_t level : {0, 2}) {
        vzCellImage cells{{}, {}, std::vector<std::uint16_t>(1000 * 1000, 1), {kBlue, kWhite, kRed}};
        for (int i = 0; i <= 1000; ++i) cells.xEdges.push_back(8.0f * i), cells.yEdges.push_back(6.0f * i);
        // Column 251, row 752. At 100 by 100 pixels, 100 cells share a pixel, and this one must
        // still decide the colour of pixel (25, 75), whether it is lower or higher than its
        // neighbours.
        cells.levels[251 * 1000 + 752] = level;
        vzPlotraneW chart;
        chart.FillCells(std::move(cells));
        EXPECT_EQ(InkOf(Painted(chart, 100, 100)), wxRect(25, 75, 1, 1));
    }
}

/// The mean of the picture's grey, which is the level of the cells.
double MeanGrey(const wxImage& image) {
    const std::span channels(image.GetData(), std::size_t{3} * image.GetWidth() * image.GetHeight());
    return std::accumulate(channels.begin(), channels.end(), 0.0) / static_cast<double>(channels.size());
}

TEST_F(ChartReplay, NoiseKeepsItsLevelAtEverySizeAndLinesStandOut) {
    // Light of random phase, in steps of half a decibel; its mean is 2.5 dB below that of the power. Lines of one cell
    // lie along both axes, 4 dB above the noise's power.
    constexpr int kCells = 1000, kPower = 120, kRow = 503, kColumn = 208;
    // Two levels make one decibel: 4 dB above 120 is 128, and 2.507 dB below is about 115.
    constexpr double kLine = kPower + 2 * 4, kFloor = kPower - 2 * 2.507;
    std::mt19937 random;
    // Both parts of the complex amplitude have a variance of one half, so the mean power of the
    // noise is 1, which is level 120.
    std::normal_distribution<double> part(0, std::sqrt(0.5));
    const auto levelWith = [&](double steady) {
        const double power = std::norm(std::complex(steady + part(random), part(random)));
        // A power of 0 has a logarithm of minus infinity, which the clamp turns into level 0
        // before rounding.
        return static_cast<std::uint16_t>(std::lround(std::clamp(kPower + 20 * std::log10(power), 0.0, 255.0)));
    };
    vzCellImage cells;
    for (int i = 0; i <= kCells; ++i) cells.xEdges.push_back(8.0f * i), cells.yEdges.push_back(6.0f * i);
    for (int level = 0; level < 256; ++level) cells.colours.emplace_back(level, level, level);
    for (int i = 0; i < kCells * kCells; ++i) cells.levels.push_back(levelWith(0));
    vzPlotraneW noise;
    // Passes a copy, because the same noise gets its lines below and is used again.
    noise.FillCells(cells);
    // An amplitude rather than a power, hence 20 and not 10 in the exponent: 4 dB is a factor of
    // about 1.58.
    const double steady = std::pow(10, 4 / 20.0);
    for (int i = 0; i < kCells; ++i)
        cells.levels[i * kCells + kRow] = levelWith(steady), cells.levels[kColumn * kCells + i] = levelWith(steady);
    vzPlotraneW withLines;
    withLines.FillCells(std::move(cells));

    for (const int pixels : {1000, 400, 100}) {
        // Keeping the highest cell of a pixel would lift the noise as the picture shrinks, and
        // averaging alone would bury the lines; this check and the two below guard against both.
        EXPECT_NEAR(MeanGrey(Painted(noise, pixels, pixels)), kFloor, 2) << pixels;
        const wxImage image = Painted(withLines, pixels, pixels);
        // Integer division gives the pixel that holds the line: at 400 pixels, row 503 falls in
        // 201 and column 208 in 83.
        const int row = kRow * pixels / kCells, column = kColumn * pixels / kCells;
        EXPECT_NEAR(MeanGrey(image.GetSubImage({0, row, pixels, 1})), kLine, 6) << pixels;
        EXPECT_NEAR(MeanGrey(image.GetSubImage({column, 0, 1, pixels})), kLine, 6) << pixels;
    }
}

TEST_F(ChartReplay, ShapesHaveThePenAndFillOfTheirTime) {
    vzPlotraneW chart;
    chart.SetPenStyle(kvzDefaultPen, 4, kvzSolid, 1);
    chart.SetFillStyleA(kBlue, -1, 7);
    chart.FillRectangle(1000, 1000, 2000, 2000);
    chart.SetFillStyleA(vzColour(0, 0, 0, true), -1, 7);
    chart.SelectPen(-1);
    // Neither a fill nor an outline is selected now, so this large rectangle must leave the first
    // one visible. The first keeps the blue fill and red pen it was drawn with.
    chart.FillRectangle(0, 0, 8000, 6000);
    EXPECT_EQ(PixelAt(Painted(chart), 150, 150), kBlue);
    EXPECT_EQ(PixelAt(Painted(chart), 100, 150), kRed);
    // Applies to what is already recorded, since the same outline now comes out black.
    chart.SetMonochrome(true);
    EXPECT_EQ(PixelAt(Painted(chart), 100, 150), kBlack);

    chart.DrawingState().SetAccurate(true);
    chart.DrawingState().SetUserScale(2, 1);
    chart.DrawingState().SetDeviceOrigin(500, 0);
    // The scale doubles x and the origin is added after it: 1000 becomes 2500, pixel 250, and 2000
    // becomes 4500, pixel 450. With the outline on both sides that is 201 pixels; y is unchanged.
    EXPECT_EQ(InkOf(Painted(chart)), wxRect(250, 100, 201, 101));
}

TEST_F(ChartReplay, TextIsNotStretchedAndIgnoresTheErrorFlag) {
    vzPlotraneW chart;
    // A pending error from somewhere else must not keep the chart from drawing.
    vzError("elsewhere");
    chart.OutTextXY(1000, 3000, "HEH");
    const wxRect square = InkOf(Painted(chart, 800, 600)), wide = InkOf(Painted(chart, 2400, 600));
    EXPECT_NEAR(square.height, 600 * 18 / 560, 2);
    // Three times the width at the same height must leave the proportions of the letters alone.
    EXPECT_NEAR(1.0 * wide.width / wide.height, 1.0 * square.width / square.height, 0.15);
    // The error was raised on purpose, and the fixture would fail the test if it stayed queued.
    vzTakeQueuedErrors();
}

TEST_F(ChartReplay, ADenseScreenShowsTheSameLettersAndLinesWithMorePixels) {
    vzPlotraneW letters, line;
    letters.OutTextXY(1000, 3000, "HEH");
    line.MoveTo(1000, 3000);
    line.LineTo(7000, 3000);
    for (vzPlotraneW* chart : {&letters, &line}) {
        const wxRect usual = InkOf(Painted(*chart, 1600, 1200, true));
        const wxRect dense = InkOf(Painted(*chart, 1600, 1200, true, 2));
        EXPECT_NEAR(dense.width, 2 * usual.width, 2);
        // A line must double its thickness exactly, while letters may differ by rounding.
        EXPECT_NEAR(dense.height, 2 * usual.height, chart == &line ? 0 : 2);
    }
}

TEST_F(ChartReplay, CellsAndTextFollowAMirroredPlane) {
    struct MirroredChart : vzPlotraneW {
        // Turns x into 8000 - x and halves y. The cells from x 1000 to 3000 land on 7000 to 5000,
        // pixels 500 to 700, and their y from 2000 to 4000 on pixels 100 to 200.
        MirroredChart() { plane_ = {.on = true, .origin{8000, 0}, .across{-1, 0}, .down{0, 0.5}}; }
    } chart;
    chart.FillCells({{1000, 2000, 3000}, {2000, 4000}, {0, 1}, {kRed, kBlue}});
    const wxImage image = Painted(chart);
    EXPECT_EQ(InkOf(image), wxRect(500, 100, 200, 100));
    EXPECT_EQ(PixelAt(image, 650, 150), kRed);

    int across, down;
    chart.PlaneTextDirection(across, down);
    // Only the mirroring is reported as a direction; the halved height is not.
    EXPECT_EQ(across | down, kvzMirrorAcross);
    chart.Clear();
    chart.OutTextXY(1000, 4000, "H");
    // The text starts at (7000, 2000), pixel (700, 200), and runs to the left from there, with its
    // height halved to fit in 14 rows.
    EXPECT_TRUE(wxRect(680, 188, 21, 14).Contains(InkOf(Painted(chart))));
}

TEST_F(ChartReplay, AContextWithoutCairoGetsAnImage) {
    vzPlotraneW chart;
    chart.Rectangle(1000, 1000, 2000, 2000);
    const ScratchFolder folder;
    const std::string path = folder.File("chart.svg");
    {
        wxSVGFileDC dc(path, 80, 60);
        // Embeds the bitmap in the SVG itself; the context takes ownership of the handler.
        dc.SetBitmapHandler(new wxSVGBitmapEmbedHandler);
        chart.SetupDC(&dc, {0, 0, 80, 60}, {0, 0, 1, 1});
        chart.DoPaint(&dc);
    }
    // Read after the block has ended, because the destructor of the context completes the file.
    EXPECT_THAT(folder.Read("chart.svg"), testing::HasSubstr("<image"));
}

void DrawSpectrum(vzPlotraneW& chart) {
    std::mt19937 random;
    std::exponential_distribution<double> noise;
    chart.OpenGraph(0);
    chart.SetGraphTitle(1, kvzAlignCentre, "Optical spectrum, I_{bias} = 45 mA, 25 °C");
    chart.SetXAxis(1.546, 1.554, 0, "wavelength \\l (µm)", kvzAxisGrid, 1);
    chart.SetYAxis(1e-7, 20, 0, "power density (mW/nm)", kvzAxisGrid | kvzAxisLog, 1);
    chart.Move(1.546, 1e-5, 1);
    for (int i = 0; i <= 20000; ++i) {
        // The peak lies at i = 9000, which is 1.5496. The ripple stays between 0.1 and 2.1, so the
        // division by it is never by zero.
        const double detuning = (i - 9000) / 20.0, ripple = 1.1 + std::cos(i / 300.0);
        chart.Draw(1.546 + i * 4e-7, 10 / (1 + std::pow(detuning, 4)) + 1e-5 / ripple * (1 + noise(random)), 1);
    }
    chart.SetYAxis(0, 2.5e18, 0, "carriers (cm^{-3})", kvzAxisRight, 3);
    chart.SetXAxis(0, 20, 0, "", kvzAxisHidden, 3);
    chart.Pair(3).marker = 1;
    // The NaN at 14 leaves a gap in the curve. The values level off towards 2e18, below the axis
    // limit of 2.5e18.
    for (int i = 0; i <= 20; ++i) chart.Draw(i, i == 14 ? NAN : 2e18 * (1 - std::exp(-i / 4.0)), 3);
}

void DrawSpecimen(vzPlotraneW& chart) {
    chart.OpenGraph(kvzGraphAxisPanels);
    chart.SetXAxis(0, 10, 0, "", 0, 0);
    chart.SetYAxis(-1, 1, 0, "", 0, 0);
    for (int font = 0; font < kvzFontCount; ++font) {
        chart.SetTextStyle(font, 0, 18, 0);
        chart.TextTextXY(7, 4 + 2 * font, "Quick fox 0123456789 \\a\\b\\p\\W ±Å n_{eff}^2");
    }
    for (int i = 0; i < 6; ++i) {
        // Takes the six marker kinds, 1 to 6, and below them six hatches in boxes 600 wide, spaced
        // 700 apart so that they don't touch.
        chart.SetMarker(i + 1, 2000 + 700 * i, 3800);
        chart.SetFillStyle(2, kvzFirstHatch + i, 6);
        chart.FillRectangle(1700 + 700 * i, 4200, 2300 + 700 * i, 4800);
    }
}

void DrawFarField(vzPlotraneW& chart) {
    std::vector<float> angles, radii;
    // Hundredths of a radian from -1.57 to 1.57, which is almost exactly a half circle, with the
    // largest radius, 1, in the middle.
    for (int i = -157; i <= 157; ++i) angles.push_back(i / 100.0f), radii.push_back(std::exp(-i * i / 2000.0f));
    chart.OpenGraph(kvzLayoutHalfSquare);
    chart.SetPAxis(0, 0, "intensity", kvzAxisGrid | kvzAxisAutoMax, 0);
    chart.AutoP(angles.data(), radii.data(), kvzLayoutHalfSquare, static_cast<int>(angles.size()));
}

void DrawDrift(vzPlotraneW& chart) {
    std::vector<double> time, wavelength;
    for (int i = 0; i < 300; ++i) {
        time.push_back(i * 1e-11);
        // A swing of 2e-7 around 1.55 is far smaller than the value itself, which puts the
        // precision and length of the axis numbers to the test.
        wavelength.push_back(1.55 + 2e-7 * std::exp(-i / 90.0) * std::sin(i / 9.0));
    }
    chart.OpenGraph(kvzGraphXTicksOutside | kvzGraphYTicksOutside);
    chart.SetXAxis(0, 0, 0, "time (s)", kvzAxisAutoMin | kvzAxisAutoMax, 0);
    chart.SetYAxis(0, 0, 0, "wavelength (µm)", kvzAxisAutoMin | kvzAxisAutoMax, 0);
    chart.AutoXY(time.data(), wavelength.data(), static_cast<int>(time.size()));
}

/// With $KT_SCREENSHOTS set, the pictures are kept there to be looked at.
TEST_F(ChartReplay, NothingIsCutOffInWindowsOfAnyShape) {
    vzp().nowinframe = 1;
    const std::pair<const char*, void (*)(vzPlotraneW&)> charts[] = {
        {"spectrum", DrawSpectrum}, {"specimen", DrawSpecimen}, {"farfield", DrawFarField}, {"drift", DrawDrift}};
    for (const auto& [name, draw] : charts) {
        vzPlotraneW chart;
        draw(chart);
        // The chart was drawn once, before its size was known, and is replayed for each window
        // shape.
        for (const wxSize size :
             {wxSize(300, 200), wxSize(500, 400), wxSize(900, 250), wxSize(300, 500), wxSize(1400, 900)}) {
            const wxImage image = Painted(chart, size.x, size.y, true);
            // Ink on the outermost ring of pixels counts as cut off. Charts with axis panels are
            // exempt from this check.
            EXPECT_TRUE(chart.HasAxisPanels() || wxRect(size).Deflate(1).Contains(InkOf(image))) << name << size.x;
            if (const char* folder = std::getenv("KT_SCREENSHOTS"))
                image.SaveFile(wxString::Format("%s/chart-%s-%dx%d.png", folder, name, size.x, size.y));
        }
    }
}

}  // namespace
