#include "editor/overlays/uioverlay.h"

#include "cutstructure.h"
#include "editor/options/kteditoroptions.h"
#include "structure/instruments/ktprofileexcitors.h"
#include "structure/sectionviews/ktexcitationviewframe.h"
#include "ui/charts/maps/vzarrayw.h"

namespace {

/// Two cells across and two up, from -4 to 4 and from 0 to 4. The lower left one has the first value, the lower right
/// one the second.
ktGriddedValues Quarters(float lowerLeft, float lowerRight, float upper) {
    return {{-4, 4}, {0, 4}, {lowerLeft, upper, lowerRight, upper}};
}

class Overlays : public CutStructure {
protected:
    static std::vector<vzArrayW*> ChartsOf(const wxWindow& window) {
        std::vector<vzArrayW*> charts;
        for (wxWindow* child : window.GetChildren())
            if (auto* chart = dynamic_cast<vzArrayW*>(child)) charts.push_back(chart);
        return charts;
    }
};

TEST_F(Overlays, TheStructureIsShownInTheGreysOfTheScaleAndPlottedInAWindow) {
    Edit("showstructurelayer()");
    for (const bool inSection : {false, true}) {
        ktEditorFrame& frame = inSection ? static_cast<ktEditorFrame&>(OpenSection("addendsection(0)")) : Plan();
        uiCanvas& canvas = *frame.GetCanvas();
        uiOverlay& overlay = frame.CreateStructureOverlay();
        Choose(frame, kCmdPlotStructure);
        EXPECT_TRUE(ChartsOf(frame).empty()) << "there is nothing to plot";

        EXPECT_FALSE(overlay.AddValues({{0, 1}, {0, 1}, {1, 2, 3}}));
        ASSERT_TRUE(overlay.AddValues(Quarters(ktGetRixWhiteLevel(), ktGetRixBlackLevel(), 2.5f)));
        EXPECT_GT(ColourAt(canvas, {-3, 0.7}).GetLuminance(), 0.95);
        EXPECT_LT(ColourAt(canvas, {3, 0.7}).GetLuminance(), 0.05);
        EXPECT_NEAR(ColourAt(canvas, {3, 3.3}).GetLuminance(), 0.5, 0.02);

        Choose(frame, kCmdPlotStructure);
        ASSERT_EQ(ChartsOf(frame).size(), 1u);
        EXPECT_EQ(ChartsOf(frame)[0]->ZData()[1][0], ktGetRixBlackLevel());
        EXPECT_EQ(ChartsOf(frame)[0]->XData().title, inSection ? "x" : "z");
    }
}

TEST_F(Overlays, AFieldGoesWhenItsSectionMoves) {
    Edit("showfieldlayer()");
    ktSectionEditorFrame& window = OpenSection("addsidesection(0)");
    window.CreateFieldOverlay().AddValues(Quarters(-1, 0.4f, 0));
    const wxColour negative = ColourAt(*window.GetCanvas(), {-3, 0.7}),
                   positive = ColourAt(*window.GetCanvas(), {3, 0.7});
    EXPECT_NE(negative, positive);
    Edit("objects[1].positionx=1");
    EXPECT_EQ(ColourAt(*window.GetCanvas(), {-3, 0.7}), ColourAt(*window.GetCanvas(), {3, 0.7}));
    Choose(window, kCmdPlotField);
    EXPECT_TRUE(ChartsOf(window).empty());
}

TEST_F(Overlays, AnExcitationIsShownUntilItsExcitorChangesItsSize) {
    Plan();
    EditInWindow("addgaussianexcitorzx(0,0,0,2,8)");
    Plan().ShowViewFrame(Last());
    ktExcitationViewFrame& window = *ktExcitationViewFrame::GetAllOf(Plan()).at(0);
    ASSERT_TRUE(ShowAndActivate(window));
    uiCanvas& canvas = *FindInside<uiCanvas>(window);
    const wxColour material = ColourAt(canvas, {3, 1.3});
    window.SetExcitation(Quarters(0, 1, 0));
    EXPECT_NE(ColourAt(canvas, {3, 1.3}), material);
    Choose(window, ktExcitationViewFrame::kCmdPlotExcitation);
    EXPECT_EQ(ChartsOf(window).size(), 1u);
    Edit("objects[1].sizex=7");
    EXPECT_EQ(ColourAt(canvas, {3, 1.3}), material);
}

}  // namespace
