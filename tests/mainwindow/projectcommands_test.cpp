/*
 * Takes projects through creating, saving, opening and closing by menu command, with real files in
 * a scratch folder. Most tests queue the user's answers in the order in which the dialogs will
 * come, choose a command, and then compare the outline, the file contents and the list of recent
 * files. That order is part of what is tested, since a dialog that is missing or out of turn fails
 * the test. The last test calls `ChooseProjectType` directly with a type table of its own.
 */
#include "ui/mainwindow/projectcommands.h"

#include <wx/choicdlg.h>
#include <wx/menu.h>

#include "common/commands/statementtext.h"
#include "mainwindow.h"

namespace {

class ProjectCommands : public MainWindow {
protected:
    /// Leaves the project "P" saved and open.
    std::string SaveProject(const char* name) {
        MakeProject();
        // Saves without the menu, so no file dialog needs an answer.
        EXPECT_TRUE(ProjectAt("P").SaveToFile(folder.File(name)));
        return folder.File(name);
    }

    // Numbers the added sheets "s1", "s2", so that a second change in the same test does not meet
    // a taken name.
    int changes_ = 0;
};

TEST_F(ProjectCommands, CreatesSavesClosesAndReopensAProjectWhosePathCouldSplitAStatement) {
    // Commas, semicolons, quotes and parentheses have a meaning in statements, so the path must be
    // escaped in the statements that carry it.
    const std::string path = folder.File("a,b; app.closeall() \"λ\" =(x.prj");
    user.ChoosesFile(path);
    Choose(kIdNewProject);
    ASSERT_EQ(app.getProjectManager()->ProjectCount(), 1);
    // Nodes are counted from one.
    const std::string name = app.getProjectManager()->getNodes()[1]->getName().Str();
    EXPECT_THAT(name, testing::MatchesRegex("Design [0-9]+"));
    EXPECT_EQ(FromWx(TreeCtrl().GetItemText(TreeCtrl().GetSelection())), name + " [" + path + "]");

    user.Types("s");
    SendToTree(kIdFirstAddSubnode);
    Choose(kIdSaveProject);
    // Nothing has changed since the save, so there is nothing left to save.
    EXPECT_FALSE(Item(kIdSaveProject).IsEnabled());

    Select(name.c_str());
    Choose(kIdCloseProject);
    EXPECT_EQ(Outline(), "");
    // Closing puts the saved file on the recent list, and reopening it below takes it off again.
    EXPECT_THAT(app.getRecentFiles(), ElementsAre(path));

    Choose(kIdFirstRecentProject);
    EXPECT_EQ(Outline(), name + "(s)");
    EXPECT_TRUE(TreeCtrl().IsExpanded(TreeCtrl().GetSelection()));
    EXPECT_THAT(app.getRecentFiles(), IsEmpty());
}

TEST_F(ProjectCommands, TheStatementsOfASessionReplayIt) {
    user.ChoosesFile(folder.File("new"));
    Choose(kIdNewProject);
    user.Types("first (1)");
    SendToTree(kIdFirstAddSubnode);
    user.Types("it's & more");
    SendToTree(kIdRename);
    const std::string outline = Outline();
    const std::string statements = TakeStatements();

    // Empties the tree, so that the replay has to rebuild the outline from the statements alone.
    Do("app.closeall()");
    Do(statements);
    EXPECT_EQ(Outline(), outline);
    // Without this, two outlines that both lack the renamed sheet would pass as equal.
    EXPECT_THAT(outline, HasSubstr("(it's & more)"));
    EXPECT_EQ(dynamic_cast<ktProject&>(*app.getProjectManager()->getNodes()[1]).getFilename(), folder.File("new.prj"));
}

TEST_F(ProjectCommands, NeverOverwritesAFileUnasked) {
    MakeProject();
    folder.Write("laser.prj", "precious");
    // Save belongs here too: "P" has no file yet, so it asks for one as Save As does. The suffix
    // is added before the check for an existing file, so choosing "laser" asks about "laser.prj".
    // No leads back to the file dialog, and cancelling that ends the command.
    for (const int command : {kIdSaveProjectAs, kIdSaveProject, kIdNewProject}) {
        user.ChoosesFile(folder.File("laser"));
        user.Presses(wxID_NO, "laser.prj");
        user.Cancels();
        Choose(command);
    }
    EXPECT_EQ(TakeStatements(), "");
    EXPECT_EQ(folder.Read("laser.prj"), "precious");

    user.ChoosesFile(folder.File("laser"));
    user.Presses(wxID_YES, "laser.prj");
    Choose(kIdSaveProjectAs);
    EXPECT_THAT(folder.Read("laser.prj"), HasSubstr("\"inner\""));
}

TEST_F(ProjectCommands, AsksBeforeItReplacesWhatAnotherProgramWrote) {
    SaveProject("p.prj");
    // Makes the project and its file differ from what was last saved. "P" is selected again
    // because adding a sheet can move the selection, and the statements are dropped so that later
    // checks see just the command.
    const auto changeBoth = [this] {
        Do("app.subnodes[1].addsubnode(sheet,s" + std::to_string(++changes_) + ")");
        folder.Write("p.prj", "theirs");
        Select("P");
        TakeStatements();
    };
    changeBoth();
    user.Presses(wxID_CANCEL, "\"p.prj\" has been changed by another program");
    Choose(kIdSaveProject);
    EXPECT_EQ(TakeStatements(), "");

    // No leads to the file dialog. Choosing the same file again gives one question that covers
    // both its existence and the foreign change; another No returns to the dialog, where
    // "mine.prj" is free.
    user.Presses(wxID_NO, "another program");
    user.ChoosesFile(folder.File("p.prj"));
    user.Presses(wxID_NO, "already exists. \"p.prj\" has been changed by another program in the meantime. Do you");
    user.ChoosesFile(folder.File("mine.prj"));
    Choose(kIdSaveProject);
    EXPECT_EQ(folder.Read("p.prj"), "theirs");
    EXPECT_THAT(folder.Read("mine.prj"), HasSubstr("\"s1\""));

    // Makes "p.prj" the project's file again, in place of "mine.prj", before both are changed a
    // second time.
    Do("app.subnodes[1].savetofile(" + InsertCtlChars(folder.File("p.prj")).Str() + ")");
    changeBoth();
    // Closing asks first whether to save and then, as the save meets the foreign change, whether
    // to replace the file.
    user.Presses(wxID_YES, "Save P?");
    user.Presses(wxID_YES, "another program");
    CapturedLines lines;
    Choose(kIdCloseAllProjects);
    EXPECT_EQ(Outline(), "");
    EXPECT_THAT(folder.Read("p.prj"), HasSubstr("\"s2\""));
    EXPECT_EQ(lines.warnings, "") << "the user knows";
}

TEST_F(ProjectCommands, ANewProjectCannotTakeTheFileOfAnOpenOne) {
    const std::string path = SaveProject("p.prj");
    user.ChoosesFile(path);
    // Agreeing to overwrite is not enough: the file belongs to an open project, so the command
    // ends with a message and the count stays at one.
    user.Presses(wxID_YES, "already exists");
    user.Reads("is the file of the open project \"P\"");
    Choose(kIdNewProject);
    EXPECT_EQ(app.getProjectManager()->ProjectCount(), 1);
}

TEST_F(ProjectCommands, AFailedNewProjectLeavesTheFileOfAnotherAlone) {
    const std::string path = SaveProject("p.prj");
    ktMetaData* type = app.getProjectManager()->getMetaDataTable().FindMetaDataByName("Design");
    // New projects are named after their type, as in "Design 1", so this type name makes the new
    // project's name invalid.
    const KTString typeName = std::exchange(type->typeName, "no:name");
    user.ChoosesFile(folder.File("q.prj"));
    user.Reads("invalid name");
    Choose(kIdNewProject);
    // The table belongs to the program's one project manager, so the changed name would carry over
    // into later tests.
    type->typeName = typeName;
    EXPECT_EQ(ProjectAt("P").getFilename(), path);
}

TEST_F(ProjectCommands, AsksForAnotherNameWhenTheProjectsIsTaken) {
    // The copy has the same content and therefore also names its project "P", which is already
    // open.
    const std::string path = folder.Write("copy.prj", folder.Read(SaveProject("p.prj")));
    app.InsertOrReorderRecentList(path);

    user.Cancels();
    user.Reads("project not opened");
    Choose(kIdFirstRecentProject);
    // Giving up on the name keeps the file in the recent list; opening it under the name "Q"
    // removes it.
    EXPECT_THAT(app.getRecentFiles(), ElementsAre(path));

    user.ChoosesFile(path);
    user.Types("x\",y;");
    user.Types("Q");
    Choose(kIdOpenProject);
    // The cancelled prompt is not noted. The invalid name comes back as the next proposal without
    // a message box in between.
    EXPECT_THAT(user.proposals, ElementsAre("", "x\",y;"));
    EXPECT_EQ(Outline(), "P(a(inner) b v) Q(a(inner) b v)");
    EXPECT_THAT(app.getRecentFiles(), IsEmpty());
}

TEST_F(ProjectCommands, OpeningAnOpenFileShowsItsProject) {
    const std::string path = SaveProject("p.prj");
    // Gives the same file a second path, which must still be recognised as that of the open
    // project.
    std::filesystem::create_symlink(path, folder.File("link.prj"));
    Do("app.addsubnode(design,Q)");
    app.InsertOrReorderRecentList(path);
    // Starts from the other project, so that the selection has to move to "P".
    Select("Q");
    Choose(kIdFirstRecentProject);
    EXPECT_THAT(FromWx(TreeCtrl().GetItemText(TreeCtrl().GetSelection())), testing::StartsWith("P ["));
    EXPECT_THAT(app.getRecentFiles(), IsEmpty());

    Select("Q");
    user.ChoosesFile(folder.File("link.prj"));
    Choose(kIdOpenProject);
    EXPECT_THAT(FromWx(TreeCtrl().GetItemText(TreeCtrl().GetSelection())), testing::StartsWith("P ["));
    EXPECT_EQ(Outline(), "P(a(inner) b v) Q");
}

TEST_F(ProjectCommands, ADotInTheNameIsNoExtensionAndOnlySavedProjectsAreRecent) {
    MakeProject();
    // Having a file name is not enough to be listed on closing; the file must have been saved.
    ProjectAt("P").setFilename(folder.File("never saved.prj"));
    Do("app.closeall()");
    EXPECT_TRUE(app.getRecentFiles().empty());

    MakeProject();
    Select("P");
    user.ChoosesFile(folder.File("ring v1.2"));
    Choose(kIdSaveProjectAs);
    Do("app.closeall()");
    ASSERT_EQ(app.getRecentFiles().size(), 1);
    // ".2" is kept as part of the name and the suffix is appended to it. The recent list counts
    // from one.
    EXPECT_EQ(app.getRecentFiles()[1].Str(), folder.File("ring v1.2.prj"));
}

TEST_F(ProjectCommands, ARecentFileThatIsGoneIsReportedAndForgotten) {
    app.InsertOrReorderRecentList(folder.File("gone.prj"));
    user.Reads("gone.prj");
    Choose(kIdFirstRecentProject);
    // Its only entry is gone from the list, so the menu item goes too.
    EXPECT_EQ(frame->GetMenuBar()->FindItem(kIdFirstRecentProject), nullptr);
}

TEST_F(ProjectCommands, ClosingAllStopsAtCancelOrAFailedSave) {
    SaveProject("p.prj");
    Do("app.addsubnode(design,Q)");
    // The folder "missing" does not exist, so saving "Q" fails after the Yes and is reported.
    ProjectAt("Q").setFilename(folder.File("missing/q.prj"));

    user.Presses(wxID_CANCEL, "Save Q?");
    Choose(kIdCloseAllProjects);
    user.Presses(wxID_YES, "Save Q?");
    user.Reads("q.prj");
    Choose(kIdCloseAllProjects);
    // "P" is saved and needs no question, yet it stays open too when closing stops at "Q".
    EXPECT_EQ(Outline(), "P(a(inner) b v) Q");

    user.Presses(wxID_NO, "Save Q?");
    Choose(kIdCloseAllProjects);
    EXPECT_EQ(Outline(), "");
    EXPECT_FALSE(Item(kIdCloseAllProjects).IsEnabled());
}

TEST_F(ProjectCommands, LabelsNameTheSelectedProject) {
    Do("app.addsubnode(design,R&D); app.subnodes[1].addsubnode(sheet,s)");
    EXPECT_EQ(Item(kIdSaveProject).GetItemLabel(), "&Save Project\tCtrl+S");
    EXPECT_FALSE(Item(kIdCloseProject).IsEnabled());

    Select("R&D");
    // In a menu label a single ampersand marks the access key, so that of the name is doubled:
    // "R&D" becomes "R&&D".
    EXPECT_EQ(Item(kIdSaveProject).GetItemLabel(), "&Save R&&D\tCtrl+S");
    EXPECT_EQ(Item(kIdSaveProjectAs).GetItemLabel(), "Save R&&D &As...");
    EXPECT_EQ(Item(kIdCloseProject).GetItemLabel(), "&Close R&&D\tCtrl+W");
}

TEST_F(ProjectCommands, TheTypeIsAskedForOnlyWhenThereAreSeveral) {
    // A table of its own leaves the program's types untouched.
    ktMetaDataTable types;
    const auto add = [&](const ktClassInfo* nodeClass, const char* name, const char* suffix) {
        const ktClassInfo* const parents[] = {nullptr};
        types.AddNode(
            std::make_unique<ktMetaData>(nodeClass, parents, nullptr, nullptr, TBlockSig{name, 1, 0}, name, 0, suffix));
    };
    add(Sheet::getStaticClassInfo(), "Sheet", "");
    // A sheet is no project, so there is nothing to choose from.
    EXPECT_EQ(ChooseProjectType(types, frame, "", ""), nullptr);
    add(Design::getStaticClassInfo(), "Design", "prj");
    // A single project type is returned without a dialog; no answer is queued for one.
    EXPECT_EQ(ChooseProjectType(types, frame, "", "")->typeName, "Design");

    add(ktProject::getStaticClassInfo(), "Library", "bbl");
    user.Answers([](wxDialog& dialog) {
        // Choices count from zero, so 1 is "Library", which was added after "Design".
        dynamic_cast<wxSingleChoiceDialog&>(dialog).SetSelection(1);
        return wxID_OK;
    });
    EXPECT_EQ(ChooseProjectType(types, frame, "", "")->typeName, "Library");
}

}  // namespace
