#include "cutstructure.h"
#include "editor/views/uiappplacedobject.h"
#include "structure/document/ktsubgridregion.h"
#include "structure/instruments/ktprofileexcitors.h"
#include "structure/sectionviews/instrumentsinsection.h"
#include "structure/sectionviews/ktexcitationviewframe.h"
#include "support/sheetuser.h"

namespace {

using InstrumentCut = CutStructure;
using SubGridRegion = CutStructure;
using ExcitationWindow = CutStructure;

TEST_F(InstrumentCut, IsAPointALineOrAnAreaOnCutsOfEitherDirection) {
    const ktCutLine alongZ{{0, 1}, {1, 0}}, backwards{{0, 1}, {-1, 0}}, alongX{{2, 0}, {0, 1}};
    const struct {
        const char* call;
        ktCutLine line;
        std::optional<Rect> cut;
    } cases[] = {
        {"addsensorzx(2,0,0,2,4)", alongZ, Rect(2, 3, 2, 1)},
        {"addsensorzx(2,0,0,2,4)", backwards, Rect(-2, 3, -2, 1)},
        {"addsensorzx(2,0,0,2,4)", alongX, Rect(-2, 3, 2, 1)},
        {"addsensorzx(2,0,45,2,4)", alongZ, Rect(1, 3, 1, 1)},
        {"addsensorzx(2,0,0,2,1)", alongZ, {}},
        {"addboxsensor(3,0,4,2,1)", backwards, Rect(-5, 1, -1, 0)},
        {"addboxsensor(5,0,4,2,1)", alongX, {}},
    };
    for (const auto& [call, line, expected] : cases) {
        Edit(call);
        const std::optional<Rect> cut = ktCutInstrument(Last<ktInstrument>(), line);
        ASSERT_EQ(cut.has_value(), expected.has_value()) << call;
        if (cut) {
            EXPECT_THAT(*cut, IsRect(*expected)) << call;
        }
    }
}

TEST_F(InstrumentCut, OneThatTheCutMissesCannotBeHit) {
    Edit("addboxsensor(4,0,4,2,2)");
    Edit("addboxsensor(0,4,1,1,1)");
    ktSectionEditorFrame& window = OpenSection("addsidesection(0)");
    EXPECT_EQ(HitAt(window, {4, 2}), Device().GetObjectAt(1));
    EXPECT_EQ(HitAt(window, {0, 0}), nullptr);
}

TEST_F(SubGridRegion, IsNotMirroredOnACutThatRunsBackwards) {
    Edit("addrectangle(1,3,0,0,2,2)");
    Edit("objects[1].setsubgridregion(2,1,1,0.5)");
    ktSectionEditorFrame& window = OpenSection("addgenericsection(0,0,90,16)");
    EXPECT_EQ(HitAt(window, {-4.5, 3.25}), Device().GetObjectAt(1));
    EXPECT_EQ(HitAt(window, {4.5, 3.25}), nullptr);
    Edit("hidecomputationallayer()");
    EXPECT_EQ(HitAt(window, {-4.5, 3.25}), nullptr);
}

TEST_F(SubGridRegion, HasRowsInTheSheetOfItsShapeAndAnItemInItsMenu) {
    Edit("addrectangle(1,3,0,0,2,2)");
    Edit("objects[1].setsubgridregion(2,1,1,0.5)");
    uiCanvas& canvas = *Plan().GetCanvas();
    {
        const InNextSheet user([](SheetUser& sheet) { sheet.Enter("BorderZ", "3"); });
        Last().GetView()->OnEditProperties();
    }
    EXPECT_EQ(HitAt(Plan(), {6.5, 0}), &Last());

    wxTimer pick;
    pick.Bind(wxEVT_TIMER, [&](wxTimerEvent&) {
        Choose(Plan(), kCmdRemoveSubGridRegion);
        wxUIActionSimulator().Char(WXK_ESCAPE);
    });
    wxMenu& menu = *Last().GetView()->GetRightClickMenu({6.5, 0});
    EXPECT_TRUE(menu.FindItem(kCmdRemoveSubGridRegion));
    pick.StartOnce(1);
    canvas.ShowObjectMenu({Last().GetView(), 1, 2}, menu, canvas.ToDev(6.5, 0));
    EXPECT_EQ(FindShapeSubGridRegion(Last()), nullptr);
}

TEST_F(ExcitationWindow, ShowsTheMaterialsUnderItsExcitorAsLongAsThatLives) {
    Edit("setgrowall(0)");
    Edit("addrectangle(1,0,1,0,8,2)");
    Plan();
    EditInWindow("addgaussianexcitorzx(0,0,0,2,6)");
    for (int twice = 0; twice < 2; ++twice) Plan().ShowViewFrame(Last());
    ASSERT_EQ(ktExcitationViewFrame::GetAllOf(Plan()).size(), 1u);
    ktExcitationViewFrame& window = *ktExcitationViewFrame::GetAllOf(Plan())[0];
    ASSERT_TRUE(ShowAndActivate(window));
    EXPECT_EQ(window.GetTitle(), Plan().GetTitle() + ": Gaussian Excitation");
    uiCanvas& canvas = *FindInside<uiCanvas>(window);
    const wxColour core = ColourAt(canvas, {1, 1.3}), air = ColourAt(canvas, {-1, 1.3});
    EXPECT_NE(core, air);

    EditInWindow("objects[2].positionx=2");
    EXPECT_EQ(ColourAt(canvas, {-1, 1.3}), core);
    Plan().Undo();
    EXPECT_EQ(ColourAt(canvas, {-1, 1.3}), air);
    Edit("removeobject(2)");
    EXPECT_TRUE(ktExcitationViewFrame::GetAllOf(Plan()).empty());
}

}  // namespace
