/*
 * Checks how text from the print functions and the standard streams reaches the two list boxes,
 * and when a warning turns its page to the front and lights the signal. The tests share one
 * TestApp, so the fixture empties both lists and shows the messages page before each of them.
 */
#include <gmock/gmock.h>
#include <wx/frame.h>
#include <wx/listbox.h>
#include <wx/notebook.h>

#include <iostream>

#include "application/testapp.h"
#include "support/errors.h"
#include "support/windows.h"
#include "ui/application/runcontrol.h"
#include "ui/scripting/ktcmdinput.h"
#include "ui/toolkit/wxtext.h"

using testing::ElementsAre;

namespace {

std::vector<std::string> LinesOf(const wxListBox& list) {
    std::vector<std::string> lines;
    for (const wxString& line : list.GetStrings()) lines.push_back(FromWx(line));
    return lines;
}

class Messages : public testing::Test {
protected:
    Messages() {
        messages.Clear();
        app.ClearWarnings();
        app.ShowMessages();
    }
    bool WarningsInFront() { return app.Notebook().GetCurrentPage() == &warnings; }

    TestApp& app = TestApp::Get();
    wxListBox& messages = *app.getMessagesListBox();
    wxListBox& warnings = *app.getWarningsListBox();
};

TEST_F(Messages, PiecesAreJoinedToLinesInTheirOwnList) {
    lprintf("abc");
    // Falls between the two halves of "abcdef" without breaking them up, since each list joins its
    // own pieces.
    wlprintf("unfinished");
    lprintf("def\n");
    // A line break inside the text stays within one entry, and the single byte b5 comes out as µ.
    app.PrintMessage("two\nlines in 5 \xb5m\n");
    EXPECT_THAT(LinesOf(messages), ElementsAre("abcdef", "two\nlines in 5 µm"));

    // Clearing also drops the unfinished piece; otherwise the next entry would read
    // "unfinishedfresh".
    app.ClearWarnings();
    wlprintf("fresh");
    EXPECT_THAT(LinesOf(warnings), ElementsAre("fresh"));
}

TEST_F(Messages, OnlyTheLastLinesAreKept) {
    // One line more than is kept: "1" falls out, "2" moves to index 0 and the newest line is
    // selected.
    for (int line = 1; line <= 402; ++line) lprintf("%d\n", line);
    EXPECT_EQ(messages.GetCount(), 401u);
    EXPECT_EQ(messages.GetString(0), "2");
    EXPECT_EQ(messages.GetStringSelection(), "402");
}

TEST_F(Messages, AWarningComesToTheFrontAndLightsTheSignal) {
    wlprintf("look\n");
    EXPECT_TRUE(WarningsInFront());
    EXPECT_TRUE(app.getWarnSignal()->IsLit());

    app.ShowMessages();
    ClickSignal(*app.getWarnSignal());
    EXPECT_TRUE(WarningsInFront());
    EXPECT_FALSE(app.getWarnSignal()->IsLit());
}

TEST_F(Messages, AWarningLeavesTheKeyboardWhereItIs) {
    wxWindow* input = app.getCommandInputCtrl();
    ASSERT_TRUE(ShowAndActivate(*app.getMainFrame()));
    input->SetFocus();
    wlprintf("look\n");
    EXPECT_EQ(wxWindow::FindFocus(), input);
}

TEST_F(Messages, ADeferredWarningWaitsForIdleTime) {
    app.DeferWarnings(true);
    wlprintf("later\n");
    // Ending the deferral does not turn the page by itself. The signal is lit already, but the
    // page follows only once events are processed.
    app.DeferWarnings(false);
    EXPECT_FALSE(WarningsInFront());
    EXPECT_TRUE(app.getWarnSignal()->IsLit());
    EXPECT_TRUE(WaitFor([this] { return WarningsInFront(); }));
}

TEST_F(Messages, TheStandardStreamsLeadToTheMessagesAndTheError) {
    // The "%s" must come through as it is, so stream text is not used as a format.
    std::cout << "100%s" << std::endl;
    std::clog << "log" << std::endl;
    std::cerr << "bad " << 1;
    EXPECT_THAT(LinesOf(messages), ElementsAre("100%s", "log"));
    EXPECT_EQ(TakeError(), "bad 1");
}

}  // namespace
