/*
 * Checks how a canvas arranges, paints, exports and gives up its chart widgets, and how chart
 * frames handle menus, parents and placement. Each Patch has a single colour, so one pixel tells
 * which widget is shown at a point. Insertion takes a flag and a place: with true the canvas
 * deletes the widget, with false the caller keeps it; place 0 is the whole canvas, and 1 to 4 are
 * its quarters from top left to bottom right. Frames go away only while events are handled, hence
 * the waiting.
 */
#include "chartuser.h"
#include "support/errors.h"
#include "support/scratchfolder.h"
#include "ui/charts/engine/vzmenu.h"
#include "ui/charts/windows/plotrane.h"
#include "ui/printing/export.h"
#include "ui/printing/print.h"

using testing::ElementsAre;

namespace {

// Red and blue must match the palette entries 4 and 2 with which the patches are filled.
constexpr vzColour kRed{255, 0, 0}, kBlue{0, 0, 255}, kWhite{255, 255, 255};

/// Filled with one colour; it counts how often it is painted whole.
struct Patch : vzPlotraneW {
    explicit Patch(int colour = 4) {
        SetFillStyle(colour, kvzSolid, kvzScratchFill);
        FillRectangleW(0, 0, 8000, 6000);
    }
    // Counts full paintings only. A canvas that merely adds new instructions to its picture does
    // not come through here.
    void DoPaint(wxDC* dc) override {
        ++paintings;
        vzPlotraneW::DoPaint(dc);
    }
    // Returning true reports the command as handled. The list shows which commands reach the
    // widget and which were dealt with before.
    bool DoCommand(int id) override {
        commands.push_back(id);
        return true;
    }

    int paintings = 0;
    std::vector<int> commands;
};

class ChartCanvas : public ChartTest {
protected:
    // The patches are declared before the frame and so are destroyed after it. The canvas, a child
    // that the frame deletes, never outlives the widgets it points to.
    Patch red{4}, blue{2};
    wxFrame frame{nullptr, wxID_ANY, "Charts"};
    vzCanvas& canvas = *new vzCanvas(&frame, 400, 300);
};

TEST_F(ChartCanvas, EscapeInAChartLeavesTheDialogOpenThatPlottedIt) {
    wxDialog dialog(&frame, wxID_ANY, "Coefficients");
    // Fails the test if the key climbs from the chart to the dialog that is its parent, where
    // Escape would mean Cancel.
    dialog.Bind(wxEVT_CHAR_HOOK, [](wxKeyEvent&) { ADD_FAILURE() << "the dialog would take it for Cancel"; });
    auto* chart = new vzFrame(&dialog, "Plot", 300, 200);
    SendKey(*chart->GetCanvas(), WXK_ESCAPE);
    chart->Destroy();
}

TEST_F(ChartCanvas, TilesItsWidgetsAndFindsThemAgain) {
    ASSERT_TRUE(canvas.InsertWidget(&red, false, 2));
    ASSERT_TRUE(canvas.InsertWidget(&blue, false, 3));
    EXPECT_FALSE(canvas.InsertWidget(&red, false, 1));
    // The first widget inserted stays the current one; neither the second nor the refused
    // repetition changes that.
    EXPECT_EQ(canvas.GetCurWidget(), &red);

    EXPECT_EQ(canvas.GetWidget(300, 50), &red);
    EXPECT_EQ(canvas.GetWidget(50, 250), &blue);
    EXPECT_EQ(canvas.GetWidget(50, 50), nullptr);
    // At x = 200 the two halves of the canvas meet, and that line belongs to no widget.
    EXPECT_EQ(canvas.GetWidget(200, 50), nullptr);
    const wxImage picture = Shown(canvas);
    EXPECT_EQ(PixelAt(picture, 300, 50), kRed);
    EXPECT_EQ(PixelAt(picture, 50, 250), kBlue);
    EXPECT_EQ(PixelAt(picture, 50, 50), kWhite);
    // The lower quarter covers pixels 150 to 300, so 225 is its middle, 3000 of 6000 units. One
    // pixel is 40 units there, and the tolerance is about half of that.
    EXPECT_NEAR(canvas.ToUnits(blue, {100, 225}).y, 3000, 21);
}

TEST_F(ChartCanvas, AMaximisedWidgetFillsItUntilRestoredOrRemoved) {
    auto* owned = new Patch(2);
    canvas.InsertWidget(owned, true, 1);
    canvas.InsertWidget(&red, false, 4);
    owned->CreateMenus();

    // The command acts on the current widget, the one inserted first, and switches between the two
    // states; chosen again below, it restores the tiling.
    Choose(canvas, kvzCmMaximise);
    EXPECT_EQ(canvas.GetWidget(300, 250), owned);
    EXPECT_EQ(PixelAt(Shown(canvas), 300, 250), kBlue);
    EXPECT_EQ(owned->GetPopupMenu()->GetLabel(kvzCmMaximise), "&Restore size");
    Choose(canvas, kvzCmMaximise);
    EXPECT_EQ(PixelAt(Shown(canvas), 300, 250), kRed);

    Choose(canvas, kvzCmMaximise);
    // The tool refers to the widget, so removing the widget has to drop the tool and the current
    // widget as well, or both would point to a deleted object.
    canvas.setUiTool(std::make_unique<vzCanvasUITool>(canvas, *owned));
    EXPECT_TRUE(canvas.RemoveWidget(owned));
    EXPECT_FALSE(vzPlotraneW::ValidObject(owned));
    EXPECT_EQ(canvas.getUiTool(), nullptr);
    EXPECT_EQ(canvas.GetCurWidget(), nullptr);
    EXPECT_EQ(PixelAt(Shown(canvas), 300, 250), kRed);
    // With no current widget left, these commands must simply do nothing.
    for (const int id : {kvzCmAddLine, kvzCmAddText, kvzCmUndo, kvzCmDrawOptions, kvzCmMaximise}) Choose(canvas, id);
}

TEST_F(ChartCanvas, LeavesTheWidgetsOfOtherCanvasesAlone) {
    auto* other = new vzCanvas(&frame, 100, 100);
    other->InsertWidget(&red, false, 0);
    EXPECT_FALSE(canvas.RemoveWidget(&red));
    EXPECT_EQ(red.getCanvas(), other);
    // The deleted canvas did not own the widget, so the widget survives and is free to go into
    // another canvas.
    delete other;
    EXPECT_TRUE(canvas.InsertWidget(&red, false, 0));
}

TEST_F(ChartCanvas, PaintsOnlyWhatWasAddedSinceItsPicture) {
    canvas.InsertWidget(&red, false, 0);
    Shown(canvas);
    // Added after the first picture was made. The line at 3000 of 6000 units shows up at pixel row
    // 150, yet the patch is not painted whole a second time.
    red.SelectPen(2);
    red.MoveToW(0, 3000);
    red.LineToW(8000, 3000);
    EXPECT_EQ(PixelAt(Shown(canvas), 200, 150), kBlue);
    EXPECT_EQ(red.paintings, 1);

    // Removed instructions cannot be taken out of a finished picture, so here it has to be made
    // afresh.
    red.ClearInstructions();
    EXPECT_EQ(PixelAt(Shown(canvas), 200, 150), kWhite);
    canvas.SetSize(500, 350);
    EXPECT_EQ(Shown(canvas).GetSize(), canvas.GetClientSize());
}

TEST_F(ChartCanvas, AGrowingWidgetStaysBelowAnOlderOne) {
    canvas.InsertWidget(&blue, false, 1);
    canvas.InsertWidget(&red, false, 0);
    Shown(canvas);
    // Red covers the whole canvas and blue, which is older, only a quarter. Painting just the new
    // rectangle over the picture would hide blue.
    red.FillRectangleW(0, 0, 8000, 6000);
    EXPECT_EQ(PixelAt(Shown(canvas), 50, 50), kBlue);
}

TEST_F(ChartCanvas, ExportsAndPrintsWhatItShows) {
    const ScratchFolder folder;
    canvas.InsertWidget(&red, false, 2);
    for (const auto& [mode, colour] :
         {std::pair(kColourModeColour, kRed), std::pair(kColourModeMonochrome, vzColour())}) {
        canvas.CmVZExport(folder.File("chart.bmp").c_str(), kExportBmp, mode, 200, 100, true);
        const wxImage image(ToWx(folder.File("chart.bmp")));
        ASSERT_EQ(image.GetSize(), wxSize(200, 100));
        // In the picture of 200 by 100 the widget fills the top right quarter, whose middle is
        // (150, 25); the quarter to its left is empty.
        EXPECT_EQ(PixelAt(image, 150, 25), colour);
        EXPECT_EQ(PixelAt(image, 50, 25), kWhite);
    }
    // The export in monochrome must not change what the window shows.
    EXPECT_EQ(PixelAt(Shown(canvas), 300, 50), kRed);

    const ktPrintToPdf toFile(folder.File("chart.pdf"));
    canvas.CmVZPrint(140, 100, 20, 20, kColourModeColour, true, true);
    EXPECT_THAT(folder.Read("chart.pdf"), testing::StartsWith("%PDF"));
    // The folder "no" does not exist, so the export has to report an error.
    canvas.CmVZExport(folder.File("no/chart.bmp").c_str(), kExportBmp, kColourModeColour, 200, 100, true);
    EXPECT_NE(TakeError(), "");
}

using ChartFrame = ChartTest;

TEST_F(ChartFrame, ShowsTheMenusOfTheClickedWidgetAndSendsItTheCommands) {
    auto* frame = new vzFrame(nullptr, "Two", 0, 0);
    auto *left = new Patch, *right = new Patch;
    frame->Insert(left, true, 1);
    frame->Insert(right, true, 2);
    ASSERT_TRUE(ShowAndActivate(*frame));
    EXPECT_EQ(frame->GetMenuBar(), left->GetMenuBar());
    EXPECT_TRUE(WaitFor([&] { return PixelAt(PictureOf(*frame->GetCanvas()), 50, 50) == kRed; }));

    // Three quarters across and one sixth down, this point lies in the right widget, which thereby
    // becomes the current one.
    ClickAt(*frame->GetCanvas(), PixelOf(*frame->GetCanvas(), {6000, 1000}));
    EXPECT_EQ(frame->GetMenuBar(), right->GetMenuBar());
    Choose(*frame, kvzCmUndo);
    Choose(*frame, 11012);
    // Undo is dealt with before it gets to the widget; only the other command arrives there.
    EXPECT_THAT(right->commands, ElementsAre(11012));

    frame->GetCanvas()->RemoveWidget(right);
    EXPECT_EQ(frame->GetMenuBar(), nullptr);
    Choose(*frame, kvzCmClose);
    EXPECT_TRUE(WaitFor([&] { return !vzFrame::ValidObject(frame); }));
    EXPECT_FALSE(vzPlotraneW::ValidObject(left));
}

TEST_F(ChartFrame, ANewPlotReplacesTheOldOneOfItsParent) {
    auto* parent = new wxFrame(nullptr, wxID_ANY, "Results");
    auto* plain = new vzFrame(parent, "Plain", 0, 0);
    auto* plot = new Plotrane(parent, "Plot");
    const double y[] = {1, 3, 2};
    plot->autoy(y, 3);
    // The plain frame is a child of the same parent but does not count as its plot.
    EXPECT_EQ(vzGetChildPlot(parent), plot);

    // The old plot is no longer found as soon as this returns, although the object itself lives on
    // until events are handled. Frames without a plot are left open.
    EXPECT_EQ(vzDecidePlotParent(parent, false), parent);
    EXPECT_EQ(vzGetChildPlot(parent), nullptr);
    EXPECT_TRUE(WaitFor([&] { return !vzFrame::ValidObject(plot); }));
    EXPECT_TRUE(vzFrame::ValidObject(plain));
    new vzPlotrane(parent, "Goes with its parent");
    delete parent;
}

TEST_F(ChartFrame, IsNotOpenedBeforeTheLibrary) {
    vzPlotrane::CloseDown();
    // The constructor does not throw; a null canvas and a queued error show that the frame cannot
    // be used.
    const vzFrame frame(nullptr, "Early", 0, 0);
    EXPECT_EQ(frame.GetCanvas(), nullptr);
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre("vzinitialise() not called"));
}

TEST_F(ChartFrame, IsPlacedBesideItsParentAndOnTheScreen) {
    const wxSize screen = wxGetDisplaySize(), size(200, 300);
    // Right of the parent: 100 + 300 and a gap of 3 make 403, and a y of -5 is raised to 0. If the
    // right side is too narrow the left is taken, with a gap of 4: 400 + 200 + 4 = 604 from the
    // right edge.
    EXPECT_EQ(getSuggestedScreenPosition({100, -5, 300, 100}, size), wxPoint(403, 0));
    EXPECT_EQ(getSuggestedScreenPosition({screen.x - 400, screen.y - 50, 300, 100}, size),
              wxPoint(screen.x - 604, screen.y - 300));
    // Here neither side has room for a width of 200. The chart goes to the edge of the screen on
    // the wider side: left with 150 against 10 pixels, then right with 10 against 150.
    EXPECT_EQ(getSuggestedScreenPosition({150, 9, screen.x - 160, 100}, size), wxPoint(0, 9));
    EXPECT_EQ(getSuggestedScreenPosition({10, 9, screen.x - 160, 100}, size), wxPoint(screen.x - 200, 9));
}

TEST_F(ChartCanvas, ANewChartLeavesTheTitlesOfThoseBeforeInSight) {
    ASSERT_TRUE(ShowAndActivate(frame));
    std::vector<vzFrame*> charts;
    for (int i = 0; i < 4; ++i) {
        charts.push_back(new vzFrame(&frame, "Plot", 300, 200));
        ASSERT_TRUE(WaitFor([&] { return charts.back()->IsActive(); }));
    }
    for (const vzFrame* chart : charts) {
        const wxPoint place = chart->GetPosition();
        // A difference of 20 pixels in height keeps each title bar visible. Positions are compared
        // once all the charts are open.
        for (const vzFrame* other : charts)
            EXPECT_TRUE(other == chart || std::abs(other->GetPosition().y - place.y) >= 20)
                << place.x << " " << place.y;
    }
    for (vzFrame* chart : charts) chart->Destroy();
}

}  // namespace
