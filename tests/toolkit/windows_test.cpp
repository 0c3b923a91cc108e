#include "support/windows.h"

#include <gmock/gmock.h>
#include <gtk/gtk.h>
#include <wx/filedlg.h>
#include <wx/uiaction.h>
#include <wx/wx.h>

#include "common/errors/kterror.h"
#include "support/scratchfolder.h"
#include "support/userinput.h"
#include "ui/toolkit/dropdowntool.h"
#include "ui/toolkit/guihooks.h"
#include "ui/toolkit/modalloop.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/savedialog.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/windowowner.h"

using testing::ElementsAre;
using testing::HasSubstr;

TEST(GuiHooks, QuestionsAreTrueForOkAndYesAndTextsStayWhole) {
    MessageBoxes boxes;
    const std::tuple<int, int, bool> cases[] = {{kAskOk, wxID_OK, true},
                                                {kAskYesNo, wxID_YES, true},
                                                {kAskYesNo, wxID_NO, false},
                                                {kAskOkCancel, wxID_CANCEL, false}};
    for (const auto& [kind, answer, expected] : cases) {
        boxes.answer = answer;
        EXPECT_EQ(ktWarnfnHookGUI(kind, "sure?"), expected);
    }
    errorDisplayHookGUI("100%s of 1 \xB5m\n");
    EXPECT_EQ(boxes.texts.back(), "100%s of 1 µm");
}

TEST(ModalLoop, DisablesWhatExistsButWindowsOpenedFromTheDialogTakeInput) {
    auto* main = new wxFrame(nullptr, wxID_ANY, "main");
    ASSERT_TRUE(ShowAndActivate(*main));
    wxDialog dialog(nullptr, wxID_ANY, "dialog");
    ktModalLoop loop;
    dialog.CallAfter([&] {
        EXPECT_FALSE(main->IsEnabled());
        EXPECT_EQ(gtk_window_get_transient_for(GTK_WINDOW(dialog.GetHandle())), GTK_WINDOW(main->GetHandle()));
        EXPECT_TRUE(WaitFor([&] { return dialog.IsActive(); }));
        auto* opened = new wxFrame(&dialog, wxID_ANY, "opened");
        auto* field = new wxTextCtrl(opened, wxID_ANY);
        field->SetFocus();
        EXPECT_TRUE(ShowAndActivate(*opened));
        wxUIActionSimulator().Char('x');
        EXPECT_TRUE(WaitFor([&] { return field->GetValue() == "x"; }));
        loop.End();
    });
    loop.Run(dialog);
    EXPECT_TRUE(main->IsEnabled());
    EXPECT_FALSE(dialog.IsShown());
}

TEST(ModalLoop, ADialogStaysOverTheWindowThatCausedIt) {
    auto* main = new wxFrame(nullptr, wxID_ANY, "main");
    auto* editor = new wxFrame(main, wxID_ANY, "editor", wxDefaultPosition, wxDefaultSize, ktFrameStyle(main));
    ASSERT_TRUE(ShowAndActivate(*editor));
    ASSERT_TRUE(ShowAndActivate(*main));
    wxCommandEvent click(wxEVT_BUTTON);
    click.SetEventObject(editor);
    const ktEventCause cause(click);

    wxDialog dialog(main, wxID_ANY, "dialog");
    ktModalLoop loop;
    dialog.CallAfter([&] {
        EXPECT_EQ(gtk_window_get_transient_for(GTK_WINDOW(dialog.GetHandle())), GTK_WINDOW(editor->GetHandle()));
        EXPECT_TRUE(WaitFor([&] { return dialog.IsActive(); }));
        bool mainWasActive = false;
        main->Bind(wxEVT_ACTIVATE, [&](wxActivateEvent& event) { mainWasActive |= event.GetActive(); });
        main->Raise();
        EXPECT_TRUE(WaitFor([&] { return mainWasActive && dialog.IsActive(); })) << "it would lie under a dead window";
        loop.End();
    });
    loop.Run(dialog);
    EXPECT_EQ(dialog.GetParent(), main);
}

TEST(ModalLoop, TheFocusComesBackToWhereItWas) {
    auto* main = new wxFrame(nullptr, wxID_ANY, "main");
    auto* panel = new wxPanel(main);
    new wxButton(panel, wxID_ANY, "first");
    auto* field = new wxTextCtrl(panel, wxID_ANY, "half typed", {0, 60});
    ASSERT_TRUE(ShowAndActivate(*main));
    field->SetFocus();
    field->SetInsertionPoint(4);

    wxDialog dialog(main, wxID_ANY, "dialog");
    ktModalLoop loop;
    dialog.CallAfter([&] {
        EXPECT_TRUE(WaitFor([&] { return dialog.IsActive(); }));
        loop.End();
    });
    loop.Run(dialog);

    EXPECT_TRUE(WaitFor([&] { return gtk_widget_has_focus(field->GetHandle()); }));
    EXPECT_EQ(field->GetInsertionPoint(), 4);
    EXPECT_FALSE(field->HasSelection());
}

TEST(ModalLoop, ADialogThatNobodyTypedForTakesNoKeysBeforeItIsActive) {
    auto* main = new wxFrame(nullptr, wxID_ANY, "main");
    ASSERT_TRUE(ShowAndActivate(*main));
    wxDialog dialog(main, wxID_ANY, "dialog");
    ktModalLoop loop;
    dialog.CallAfter([&] {
        EXPECT_FALSE(gtk_grab_get_current()) << "an Enter meant for another window would confirm it unseen";
        loop.End();
    });
    loop.Run(dialog);
}

TEST(Placement, ADialogIsPulledOntoTheDesktopAndStaysThereWhenShown) {
    const wxRect desktop = wxGetClientDisplayRect();
    wxDialog dialog(nullptr, wxID_ANY, "", wxDefaultPosition, wxSize(300, 200));
    ktPlaceDialog(dialog, desktop.GetBottomRight() - wxPoint(20, 20));
    EXPECT_EQ(dialog.GetRect().GetBottomRight(), desktop.GetBottomRight());
    ktPlaceDialog(dialog, {-50, 120});
    ASSERT_TRUE(ShowAndActivate(dialog));
    EXPECT_TRUE(WaitFor([&] { return dialog.GetPosition() == wxPoint(0, 120); }));
}

TEST(Placement, WindowsOfAPlanHideNeitherThatNorEachOther) {
    const wxRect desktop = wxGetClientDisplayRect();
    wxFrame plan(nullptr, wxID_ANY, "", {desktop.width / 2 - 250, desktop.height / 2 - 250}, wxSize(500, 400));
    ASSERT_TRUE(ShowAndActivate(plan));
    std::vector<wxRect> taken{plan.GetRect()};
    for (int i = 0; i < 3; ++i) {
        auto* section = new wxFrame(&plan, wxID_ANY, "", wxDefaultPosition, wxSize(500, 240));
        ktPlaceBeside(*section, plan);
        ASSERT_TRUE(ShowAndActivate(*section));
        for (const wxRect& other : taken) EXPECT_FALSE(section->GetRect().Intersects(other)) << i;
        EXPECT_TRUE(desktop.Contains(section->GetRect())) << i;
        taken.push_back(section->GetRect());
    }
}

TEST(SaveDialog, AppendsTheExtensionBeforeAskingToReplace) {
    const ScratchFolder folder;
    folder.Write("mode1.bmf", "");
    std::vector<std::string> names{"mode2", "mode1"};
    const ModalAnswers<wxFileDialog> user([&](wxFileDialog& dialog) {
        const wxString path = ToWx(folder.File(names.back()));
        gtk_widget_show(dialog.GetHandle());
        // The chooser reads folders in the background, and may drop a path that it is given meanwhile.
        const auto takesPath = [&] {
            dialog.SetPath(path);
            return WaitFor([&] { return dialog.GetPath() == path; }, 1000);
        };
        EXPECT_TRUE(WaitFor(takesPath, 20000));
        names.pop_back();
        return wxID_OK;
    });
    MessageBoxes boxes;
    boxes.answer = wxID_NO;

    const auto answer = ktAskSaveFile(nullptr, {.wildcard = "Modes|*.bmf|All|*"});
    ASSERT_TRUE(answer);
    EXPECT_EQ(FromWx(answer->path), folder.File("mode2.bmf"));
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("mode1.bmf")));
}

TEST(Theme, TheCompactStyleMakesFieldsLower) {
    auto* frame = new wxFrame(nullptr, wxID_ANY, "");
    auto* dense = new wxPanel(frame);
    ktUseCompactStyle(*dense);
    EXPECT_LT((new wxChoice(dense, wxID_ANY))->GetBestSize().y, (new wxChoice(frame, wxID_ANY))->GetBestSize().y);
}

TEST(DropDownTool, ChoosingAnItemShowsItAndSendsItsCommand) {
    enum { kTool = 200, kPointer, kZoom, kPeak };
    const auto picture = [](const char* name) { return ktGetBitmapBundle(name, ktCoreDLLInstanceHandle); };
    auto* frame = new wxFrame(nullptr, wxID_ANY, "");
    auto* bar = new wxAuiToolBar(frame);
    ktDropDownTool tool(*bar, kTool,
                        {{kPointer, picture("IDB_VZ_pointer"), "select"},
                         {kZoom, picture("IDB_VZ_zoom"), "zoom"},
                         {kPeak, picture("IDB_VZ_peak"), "peak"}},
                        1, wxITEM_CHECK);
    bar->Realize();
    frame->SetSizer(new wxBoxSizer(wxVERTICAL));
    frame->GetSizer()->Add(bar, wxSizerFlags().Expand());
    std::vector<int> commands;
    frame->Bind(wxEVT_TOOL, [&](wxCommandEvent& event) { commands.push_back(event.GetId()); });
    frame->Bind(
        wxEVT_UPDATE_UI, [](wxUpdateUIEvent& event) { event.Enable(false); }, kPeak);
    ASSERT_TRUE(ShowAndActivate(*frame));

    tool.OpenPalette();
    ASSERT_TRUE(tool.GetPalette());
    KeepScreenshot(*frame, "dropdown");
    EXPECT_FALSE(tool.GetPalette()->FindWindow(kPeak)->IsEnabled());
    Click(*tool.GetPalette()->FindWindow(kZoom));
    EXPECT_FALSE(tool.GetPalette());
    EXPECT_THAT(commands, ElementsAre(kZoom));
    EXPECT_EQ(bar->GetToolShortHelp(kTool), "zoom");

    wxCommandEvent arrow(wxEVT_TOOL, bar->FindToolByIndex(1)->GetId());
    for (const bool open : {true, false}) {
        bar->ProcessWindowEvent(arrow);
        EXPECT_EQ(tool.GetPalette() != nullptr, open);
    }

    tool.OpenPalette();
    wxKeyEvent escape(wxEVT_CHAR_HOOK);
    escape.m_keyCode = WXK_ESCAPE;
    tool.GetPalette()->FindWindow(kZoom)->ProcessWindowEvent(escape);
    EXPECT_FALSE(tool.GetPalette());
}
