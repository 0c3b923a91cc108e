// What the pictures of modes and guides show, and the texts that leave the program.

#include <wx/image.h>

#include <algorithm>
#include <numbers>

#include "modewindowtest.h"
#include "support/dialoguser.h"
#include "ui/charts/maps/vzarrayw.h"
#include "ui/charts/windows/plotrane.h"
#include "ui/printing/export.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/modewindows/previewcanvas.h"
#include "wx/wglib/modewindows/smatrixtext.h"
#include "wx/wglib/plots/crosssection.h"
#include "wx/wglib/plots/fieldcodes.h"
#include "wx/wglib/plots/modefields.h"
#include "wx/wglib/plots/modeplots.h"
#include "wx/wglib/plots/wgwindows.h"

namespace {

using testing::ElementsAre;

class ModePictures : public ModeWindowTest {
protected:
    // Modes count from 1, in the script's list as in entries.
    const wgVMProfile& Profile(int n) {
        Do(ktFormat("e.update(); e.list[%d].profile.update()", n).Str());
        return *ModeList().entries[n].mode.getVMP();
    }

    /// The colours in the canvas's picture around a point of the guide.
    static std::vector<wxColour> ColoursAt(vzCanvas& canvas, double x, double y) {
        const wxImage image = canvas.GetPicture().ConvertToImage();
        // Takes 5 by 5 pixels, so a line is still met when rounding moves it by one or two. The
        // point has to lie at least two pixels inside the picture.
        const PointT<int> at = canvas.GetWidget(5, 5)->ToDevice({x, y}, -1);
        std::vector<wxColour> colours;
        for (int i = at.x - 2; i <= at.x + 2; ++i)
            for (int j = at.y - 2; j <= at.y + 2; ++j)
                colours.emplace_back(image.GetRed(i, j), image.GetGreen(i, j), image.GetBlue(i, j));
        return colours;
    }

    /// Of those that run across the picture [pixels].
    static int LongestLine(const wxImage& image) {
        int longest = 0;
        for (int y = 0; y < image.GetHeight(); ++y)
            for (int x = 0, length = 0; x < image.GetWidth(); ++x)
                longest = std::max(longest, length = image.GetRed(x, y) < 200 ? length + 1 : 0);
        return longest;
    }

    // A line shows as contrast within the small patch. A colour map that changes slowly stays
    // below the limit, and so does a patch of one colour.
    static bool HasLineAt(vzCanvas& canvas, double x, double y) {
        const auto [darkest, lightest] = std::ranges::minmax(ColoursAt(canvas, x, y), {}, &wxColour::GetLuminance);
        return lightest.GetLuminance() - darkest.GetLuminance() > 0.15;
    }
};

TEST_F(ModePictures, ValuesHaveTheUnitsOfTheirTitles) {
    AddBox();
    // At unit power E H = 2 sin^2(pi x / 4) / (4 * 2), and E / H is the impedance of vacuum over the effective index.
    const double index = std::sqrt(4 - 1.0 / 64), impedance = 376.7303 / index, flux = 0.25;
    // The factors 1000 and 1e9 convert to the units in the titles. As an example, the peak of Ey
    // is sqrt(0.25 * 188.73) = 6.87.
    const struct {
        int code;
        double peak;
    } cases[] = {{kFlagEy, std::sqrt(flux * impedance)},
                 {kFlagHx, 1000 * std::sqrt(flux / impedance)},
                 {kProfilePowerFlux, 1000 * flux},
                 {kProfileEnergyDensity, 1e9 * flux / 2 * index / 299792458},
                 {kProfileIndex, 2}};
    // The ratio to the expected peak allows one tolerance of 0.5 % for values of very different
    // size.
    for (const auto& [code, peak] : cases)
        EXPECT_NEAR(wgSampleField(Profile(1), code).Peak() / peak, 1, 5e-3) << wgFieldTitle(code, false).Str();
}

TEST_F(ModePictures, TheArrowsOfAnOddModeHaveItsFullStrength) {
    AddRib();
    Do("e.rvp.maxnmodes=4");
    for (int n = 1; n <= 4; ++n) {
        // An odd mode vanishes on its plane of symmetry, so a strength taken there would be too
        // small. Each component of the arrows must reach the peak of the field sampled alone.
        const wgTransverseField arrows = wgSampleTransverseField(Profile(n), kFlagHz);
        EXPECT_FLOAT_EQ(arrows.x.Peak(), wgSampleField(Profile(n), kFlagHx).Peak()) << n;
        EXPECT_FLOAT_EQ(arrows.y.Peak(), wgSampleField(Profile(n), kFlagHy).Peak()) << n;
    }
}

TEST_F(ModePictures, SlicesHaveABoundaryOnlyWhereTheirMaterialsDiffer) {
    AddRib();
    const auto& rib = dynamic_cast<RWGuide&>(Guide());
    // The sides end at 5 - 1.5 = 3.5 um and the guiding layer at 4 um. Only between these do air
    // and layer meet; above and below, both slices have the same material.
    EXPECT_THAT(wgSliceBoundaries(rib), ElementsAre(wgEdge{{3, 3.5}, {3, 4}}, wgEdge{{6, 3.5}, {6, 4}}));
    // The first etch goes 0.00001 um deeper than the air layer, too little to count as a boundary,
    // and the other removes nothing.
    Do("g.slices[1].etch=1.00001; g.slices[3].etch=0");
    EXPECT_THAT(wgSliceBoundaries(rib), testing::IsEmpty());
}

TEST_F(ModePictures, AnEdgeThatLeavesTheWindowKeepsItsSlope) {
    using Point = PointT<double>;
    // The edge from (0, 0) to (4, 2) rises by 1/2 and leaves the window at (2, 1). Moving the
    // corner to the window's edge instead would give (2, 2) and a steeper line.
    EXPECT_THAT(wgClipPolygon({{0, 0}, {4, 2}, {0, 2}}, 0, 0, 2, 2),
                ElementsAre(Point(0, 0), Point(2, 1), Point(2, 2), Point(0, 2)));
}

TEST_F(ModePictures, EveryPlanOfTheFieldHasTheGuidesOutlineAlsoAfterItIsDrawnAnew) {
    AddRib();
    const wgVMProfile& profile = Profile(1);
    wxWindow* top = wxTheApp->GetTopWindow();
    // At x = 0.7, in the left slice, the surface is at 3.5 um. At 4 um the layer is etched away,
    // so a line there would mean an outline drawn without the etch.
    const auto expectOutline = [&](wxFrame* frame, const char* name) {
        ASSERT_TRUE(ShowAndActivate(*frame));
        vzCanvas& canvas = *FindInside<vzCanvas>(*frame);
        KeepScreenshot(*frame, name);
        EXPECT_TRUE(HasLineAt(canvas, 0.7, 3.5)) << name;
        EXPECT_FALSE(HasLineAt(canvas, 0.7, 4)) << name;
        // Closing lets wxWidgets delete the frame, so the charts created with new need no delete
        // here.
        frame->Close();
    };

    auto* map = new vzPlotrane(top, "");
    wgPlotModeColourMap(profile, *map, kFlagEx, &Guide());
    expectOutline(map, "mode-map");
    auto* contours = new vzPlotrane(top, "");
    wgPlotModeContour(profile, *contours, kFlagEz, 15, &Guide());
    expectOutline(contours, "mode-contours");
    expectOutline(wgPlotModeSections(profile, top, kFlagEx, "", &Guide()), "mode-sections");

    // Answers the axes dialog that the command below opens. Confirming it makes the chart draw
    // anew, and the outline has to be there again. It must stay alive for both commands.
    const ModalAnswers<wxDialog> confirmation([](wxDialog&) { return wxID_OK; });
    wxFrame* vectors = wgPlotModeVectors(profile, top, kFlagEx, "", &Guide());
    FindInside<vzCanvas>(*vectors)->RouteCommand(kvzCmEditAxes);
    expectOutline(vectors, "mode-vectors");

    wxFrame* array = wgPlotModeArray(profile, top, kProfilePowerFlux, nullptr, &Guide());
    dynamic_cast<vzArrayW&>(*array).Config().SetPlotType(kvzPlotColourMap);
    FindInside<vzCanvas>(*array)->RouteCommand(kvzCmEditAxes);
    expectOutline(array, "mode-array");
}

TEST_F(ModePictures, AFieldThatVanishesOrNoContoursDrawNoLines) {
    AddFibre();
    // The first case asks for contours of a component that is zero in this mode, the second for no
    // contours of one that is not.
    for (const auto& [code, contours] : {std::pair<int, int>(kFlagEx, 15), {kFlagEy, 0}}) {
        auto* chart = new vzPlotrane(wxTheApp->GetTopWindow(), "");
        wgPlotModeColourMap(Profile(1), *chart, code, &Guide());
        wgPlotModeContour(Profile(1), *chart, code, contours, &Guide());
        ASSERT_TRUE(ShowAndActivate(*chart));
        // The core has its centre at 20 and a radius of 8, so these points are inside it and 28 is
        // on its outline.
        for (const double x : {20, 22, 24, 26}) EXPECT_FALSE(HasLineAt(*chart->GetCanvas(), x, 20));
        EXPECT_TRUE(HasLineAt(*chart->GetCanvas(), 28, 20));
        // Device coordinates grow downwards, so going from the upper left to the lower right makes
        // both differences positive. They are equal when x and y have the same scale.
        const PointT<int> from = chart->ToDevice({0, 40}, -1), to = chart->ToDevice({40, 0}, -1);
        EXPECT_NEAR(to.x - from.x, to.y - from.y, 3) << "the fibre does not look round";

        chart->GetCanvas()->CmVZExport("a.bmp", kExportBmp, kColourModeColour, 900, 300, true);
        const wxImage exported("a.bmp");
        // Turning the picture by 90 degrees makes its columns rows, so one function measures both
        // directions.
        const int width = LongestLine(exported), height = LongestLine(exported.Rotate90());
        // In an empty picture both lengths would be 0 and agree, which this rules out.
        EXPECT_GT(width, 80);
        EXPECT_NEAR(width, height, 3) << "nor does it in a wide picture";
    }
    EXPECT_THAT(vzTakeQueuedErrors(), testing::IsEmpty());
}

TEST_F(ModePictures, ThePreviewFollowsTheSelectedRowTheChosenFieldAndItsColours) {
    AddBox();
    Do("e.update()");
    // Nothing is queued, so the finder really opens and its preview can draw. OpenFinder returns
    // only after the steps have closed the window.
    const WhenShown<DDialog> user([&](DDialog& window) {
        const Form finder(window);
        PreviewCanvas& preview = *FindInside<PreviewCanvas>(window);
        const auto lightAt = [&](double x, double y) { return ColoursAt(preview, x, y).front().GetLuminance(); };
        // The mode peaks in the middle of the box, at x = 2. At 0.2 it has only sin(pi * 0.2 / 4)
        // = 0.16 of its strength.
        EXPECT_GT(lightAt(2, 1), 0.95);
        EXPECT_LT(lightAt(0.2, 1), 0.1);

        finder.Choose("IDC_PREVIEWCHOICE", 2);
        wxCommandEvent blackOnWhite(wxEVT_MENU, PreviewCanvas::kIdFirstScheme + 7);
        preview.ProcessWindowEvent(blackOnWhite);
        EXPECT_EQ(WgSolverSettings.wgsolvermapschemebipolar, 7);
        // The sign of a mode is arbitrary, so its peak may be black or white; either is 0.5 away
        // from the grey of zero.
        EXPECT_NEAR(std::abs(lightAt(2, 1) - 0.5), 0.5, 0.02);

        finder.Choose("IDC_ROOTLIST", 1);
        // The second mode is zero in the middle of the box, which the scale for both signs draws
        // as medium grey.
        EXPECT_NEAR(lightAt(2, 1), 0.5, 0.06);
        window.Close();
    });
    OpenFinder();
}

TEST_F(ModePictures, AMatrixIsWrittenWithARowForEachInputMode) {
    Matrix<std::complex<double>> matrix(2, 2);
    matrix(1, 1) = {0, 1};
    // The negative zero puts the phase at -pi for std::arg; the text is expected to have +pi. The
    // first index is the output mode, so this value stands in the first row, that of input mode 1.
    matrix(2, 1) = {-0.5, -0.0};
    matrix(1, 2) = 0;
    matrix(2, 2) = 1;
    EXPECT_EQ(wgSMatrixText(matrix, kAmplitudeAndPhase).Str(),
              "// SOLVARIX S matrix\n"
              "2 2 0 // input_modes output_modes coef_type\n"
              "// coefficients {ampl,phase}  - one row per input mode\n"
              "1  { 1.000000000  1.570796327} { 0.500000000  3.141592654} \n"
              "2  { 0.000000000  0.000000000} { 1.000000000  0.000000000} \n");
}

TEST_F(ModePictures, StatementsReachASlabThroughTheFirstSliceThatUsesIt) {
    AddRib();
    const auto& rib = dynamic_cast<RWGuide&>(Guide());
    // Slice 3 shares its slab with the others, so asking for that slab leads to the first slice
    // that holds it.
    const std::string path = wgGetCmdName(&rib, rib.slices[3].slab.get()).Str();
    EXPECT_THAT(path, testing::EndsWith(".slices[1]"));
    // The path has to work inside a statement, not just look right.
    EXPECT_EQ(Number(path + ".etch"), 1.5);
}

}  // namespace
