/*
 * Covers the life of the main frame: how its layout is kept and corrected, what its tool bar and
 * list of warnings show, and how it closes. Restart closes the frame and builds a new one from the
 * application's stored layout. The frame pointer becomes empty once the frame is really destroyed,
 * which happens some time after Close, so tests wait for it. A RunSignal stands for a calculation
 * that lasts as long as the object lives.
 */
#include <wx/listbox.h>
#include <wx/menu.h>
#include <wx/notebook.h>
#include <wx/toolbar.h>

#include "mainwindow.h"
#include "ui/application/runcontrol.h"

namespace {

using MainFrame = MainWindow;

TEST_F(MainFrame, TheLayoutSurvivesARestart) {
    // The alignment 77 is none that exists, and the command pane is expected at the bottom all the
    // same.
    Restart([](ktWindowLayout& layout) {
        layout.projectWindow = {.width = 260, .height = 300, .align = wxLAYOUT_RIGHT};
        layout.cmdlineWindow = {.width = 700, .height = 150, .align = 77, .shown = false};
    });
    // Nothing is changed this time, so the new frame depends on what the first one stored when it
    // closed.
    Restart();
    ASSERT_TRUE(ShowAndActivate(*frame));
    const wxSize room = frame->GetClientSize();
    EXPECT_EQ(Pane(kIdProjectPane).GetRect(), wxRect(room.x - 260, 0, 260, room.y));
    EXPECT_FALSE(Pane(kIdCommandPane).IsShown());

    Choose(kIdShowCommandWindow);
    // The project pane takes the full height at the right, and the command pane gets the width
    // that remains, room.x - 260. Its height was kept while it was hidden.
    EXPECT_EQ(Pane(kIdCommandPane).GetRect(), wxRect(0, room.y - 150, room.x - 260, 150));
}

TEST_F(MainFrame, ComesBackOntoTheScreenWithPanesThatFit) {
    Restart([](ktWindowLayout& layout) {
        // The position is beyond the screen and the panes are larger than the frame, as after a
        // change to a smaller display.
        layout.mainX = 5000;
        layout.projectWindow.width = layout.cmdlineWindow.height = 3000;
    });
    ASSERT_TRUE(ShowAndActivate(*frame));
    EXPECT_LT(frame->GetPosition().x, wxGetDisplaySize().x - 500);
    for (const wxWindow* part : frame->GetChildren())
        if (part == app.getMainWindow() || dynamic_cast<const wxNewSashLayoutWindow*>(part)) {
            EXPECT_TRUE(wxRect(frame->GetClientSize()).Contains(part->GetRect()));
            // Shrinking to fit must leave something of each pane and of the main window.
            EXPECT_FALSE(part->GetRect().IsEmpty());
        }
}

TEST_F(MainFrame, TheToolThatAddsAProjectIsThereFromTheStart) {
    frame->Show();
    // The tool may be added only after the frame is shown, hence the wait.
    EXPECT_TRUE(WaitFor([&] { return frame->GetToolBar()->FindById(kIdFirstAddSubnode) != nullptr; }));
}

TEST_F(MainFrame, TheSignalsStayAtTheRightEndOfTheToolBar) {
    ASSERT_TRUE(ShowAndActivate(*frame));
    KeepScreenshot(*frame, "mainwindow-empty");
    Restart([](ktWindowLayout& layout) { layout.projectWindow.width = 320; });
    ASSERT_TRUE(ShowAndActivate(*frame));
    MakeProject();
    Select("P");
    KeepScreenshot(*frame, "mainwindow-project");

    frame->SetSize(1200, 700);
    const wxWindow& gear = *app.getRunCtrl();
    // With a frame 1200 wide, the gear has to end within the last 20 pixels, and the warning
    // signal directly to its left.
    EXPECT_TRUE(WaitFor([&] { return gear.GetScreenRect().GetRight() > frame->GetPosition().x + 1180; }));
    EXPECT_NEAR(app.getWarnSignal()->GetScreenRect().GetRight(), gear.GetScreenPosition().x, 12);

    RunSignal run;
    run.Progress(0.4);
    wlprintf("The mode at 1.55 µm is leaky.\n");
    KeepScreenshot(*frame, "mainwindow-running");
}

TEST_F(MainFrame, AWarningThatIsCutOffStandsWholeInATip) {
    ASSERT_TRUE(ShowAndActivate(*frame));
    // It is long enough to be cut off in the list. The angle brackets must come through as plain
    // text.
    const std::string warning = "the width of <slice 2> " + std::string(200, '=') + " is negative";
    app.PrintWarning(warning + "\n");
    app.ShowWarnings();
    wxListBox& list = *app.getWarningsListBox();
    EXPECT_TRUE(WaitFor([&] {
        // Sent again at each try until the tip has the whole text, without the line break.
        SendMouse(list, wxEVT_MOTION, {10, 5});
        return list.GetToolTipText() == warning;
    }));
    // This point is below the last entry, so the tip must go away.
    SendMouse(list, wxEVT_MOTION, {10, 200});
    EXPECT_EQ(list.GetToolTipText(), "");
}

TEST_F(MainFrame, WarningsStayBehindTheTreeAndUntilTheNextCalculation) {
    MakeProject();
    wxListBox& list = *app.getWarningsListBox();
    const auto& notebook = dynamic_cast<wxNotebook&>(*frame->FindWindow(kIdNotebook));
    app.PrintWarning("leaky\n");
    // The warning lights the signal but does not bring its page to the front.
    EXPECT_EQ(notebook.GetCurrentPage(), &TreeCtrl());
    EXPECT_TRUE(app.getWarnSignal()->IsLit());

    ProjectAt("P").SaveToFile(folder.File("p.prj"));
    // Closing and reopening the project leaves the warning in the list; only the start of a
    // calculation clears it.
    app.getProjectManager()->ProjectClose(&ProjectAt("P"));
    app.getProjectManager()->ProjectOpen(folder.File("p.prj"), "P");
    ASSERT_TRUE(At("P"));
    EXPECT_EQ(list.GetCount(), 1u);
    { const RunSignal calculation; }
    EXPECT_EQ(list.GetCount(), 0u);
}

TEST_F(MainFrame, ClosesOnlyWhenEveryProjectMay) {
    MakeProject();
    views.ShowView(At("P/a"), true);
    // Cancelling the question about one project keeps the frame and the views open.
    user.Presses(wxID_CANCEL, "Save P?");
    EXPECT_FALSE(frame->Close());
    EXPECT_NE(FrameOf("P/a"), nullptr);

    user.Presses(wxID_NO, "Save P?");
    EXPECT_TRUE(frame->Close());
    EXPECT_TRUE(WaitFor([&] { return !frame; }));
    EXPECT_THAT(views.getViewMapping(), IsEmpty());
}

TEST_F(MainFrame, ClosingDuringARunStopsItFirstAndThenSaves) {
    MakeProject();
    // With a file name set, saving needs no further dialog.
    ProjectAt("P").setFilename(folder.File("p.prj"));
    views.ShowView(At("P/a"), true);
    {
        const RunSignal run;
        // The run goes on after Cancel, so no error may be set. After OK the run is told to stop
        // by the abort error.
        user.Presses(wxID_CANCEL, "A calculation is in progress.");
        frame->Close();
        EXPECT_FALSE(error);

        user.Presses(wxID_OK, "A calculation is in progress.");
        frame->Close();
        EXPECT_EQ(error.code, kErrorUserAbort);
        // Even with messages and idle work handled, the frame must stay while the run lasts.
        ktPeekMessage();
        app.ProcessIdle();
        ASSERT_TRUE(frame);
        EXPECT_NE(FrameOf("P/a"), nullptr);
    }
    // The answer is queued only now, so a question about saving that came during the run would
    // have failed the test.
    user.Presses(wxID_YES, "Save P?");
    EXPECT_TRUE(WaitFor([&] { return !frame; }));
    EXPECT_THAT(folder.Read("p.prj"), HasSubstr("\"inner\""));
}

TEST_F(MainFrame, AForcedCloseAsksNothingAndStillWaitsForTheRun) {
    MakeProject();
    {
        // No answers are queued, so any dialog during the forced close fails the test.
        const RunSignal run;
        frame->Close(true);
        EXPECT_STREQ(error.chars(), "Application exited");
        error.display();  // as a script does; no box must come
        // A script that goes on to its next calculation is stopped again.
        EXPECT_TRUE(WaitFor([] { return error.code == kErrorUserAbort; }));
        EXPECT_TRUE(frame);
    }
    EXPECT_TRUE(WaitFor([&] { return !frame; }));
}

}  // namespace
