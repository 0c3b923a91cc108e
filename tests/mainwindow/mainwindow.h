#pragma once

// Node types for the test program, and a user who works with its main window.

#include <gmock/gmock.h>
#include <wx/modalhook.h>

#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "common/process/ktrun.h"
#include "support/errors.h"
#include "support/scratchfolder.h"
#include "support/windows.h"
#include "ui/application/ktapp.h"
#include "ui/mainwindow/dockingpane.h"
#include "ui/mainwindow/ktmainframe.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/projects/ktprojman.h"
#include "ui/toolkit/wxtext.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// Block type "design", suffix "prj". It holds sheets and variables, and groups them by type.
class Design : public ktProject {
    KT_DECLARE_CLASS(Design)
public:
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;
};

/// Block type "sheet". It holds sheets and has a window.
class Sheet : public ktProjectNode {
    KT_DECLARE_CLASS(Sheet)
public:
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;
    bool CanEnShow() const override { return true; }
};

class SheetFrame : public ktNodeFrame {
public:
    explicit SheetFrame(ktNodeView* view);

    void OnRefreshView() override { calls += "refresh "; }
    void OnViewStateChange(bool upToDate) override { calls += upToDate ? "current " : "changing "; }

    std::string calls;
};

/// Answers the dialogs, in turn, without their being shown. One more than expected fails the test, and so does one
/// less.
class User : public wxModalDialogHook {
public:
    User() { Register(); }
    ~User() override { EXPECT_TRUE(answers_.empty()) << "an expected dialog did not come"; }

    /// To a message box whose text holds `part`.
    void Presses(int button, const std::string& part);
    void Reads(const std::string& part) { Presses(wxID_OK, part); }
    /// Into a text prompt; the text it came with is noted in `proposals`.
    void Types(const std::string& text);
    void ChoosesFile(const std::string& path);
    void Cancels();
    void Answers(std::function<int(wxDialog&)> answer) { answers_.push_back(std::move(answer)); }

    std::vector<std::string> proposals;

private:
    int Enter(wxDialog* dialog) override;

    std::deque<std::function<int(wxDialog&)>> answers_;
};

/// Each test has a main frame of its own, with no project open and no recent files.
class MainWindow : public testing::Test {
protected:
    MainWindow();
    ~MainWindow() override;

    /// Closes the frame, if it is there, then changes the stored layout and opens another.
    void Restart(const std::function<void(ktWindowLayout&)>& change = {});

    /// Runs statements, which must succeed.
    void Do(const std::string& statements);
    /// The statements that have run since the last call, a line each.
    std::string TakeStatements();
    /// The project "P" with the sheets "a", "a/inner" and "b", and the variables "v".
    void MakeProject();

    ktProjectNode* At(const char* path) { return app.getProjectManager()->FindNode(path); }
    ktProject& ProjectAt(const char* path) { return dynamic_cast<ktProject&>(*At(path)); }
    SheetFrame* FrameOf(const char* path);
    void Select(const char* path) { tree.SelectNode(At(path)); }
    /// The labels in the tree control below its root, without the files: "P(a(inner) b v)".
    std::string Outline();

    /// The item of the menu bar as it looks when its menu opens.
    wxMenuItem& Item(int id);
    /// Chooses the item of the menu bar, which must be enabled.
    void Choose(int id);
    /// What the context menu and the keys of the tree control send.
    void SendToTree(int id);

    ktTreeCtrl& TreeCtrl() { return *tree.getProjectTreeCtrl(); }
    wxNewSashLayoutWindow& Pane(int id) { return dynamic_cast<wxNewSashLayoutWindow&>(*frame->FindWindow(id)); }

    ktApp& app = *ktApp::getInstance();
    ktTreeViewManager& tree = *app.getTreeViewManager();
    ktNodeViewManager& views = *app.getNodeViewManager();
    wxWeakRef<ktMainFrame> frame;
    ScratchFolder folder;
    User user;

private:
    void CloseFrame();

    std::size_t statementsTaken_ = 0;
};

void SendMouse(wxWindow& window, wxEventType type, const wxPoint& point);
