/*
 * Checks that the options survive a round trip through a configuration file, that bad entries do
 * no harm, and how the recent files show in the File menu. Write stores the state of the shared
 * application in a scratch file, Reset puts that state back to defaults, and Read loads the file
 * again. A round trip needs the Reset in between, or the values checked could simply be those
 * still in memory.
 */
#include <wx/menu.h>

#include <gmock/gmock.h>

#include "application/testapp.h"
#include "support/scratchfolder.h"
#include "ui/application/regconfig.h"
#include "ui/projects/ktprojman.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/toolkit/wxtext.h"

namespace fs = std::filesystem;
using testing::ElementsAre;

namespace {

class Options : public testing::Test {
protected:
    // The application and the working folder outlive the test, so both are put back. This body
    // runs before the members are destroyed, so the process has left the scratch folder by the
    // time that goes.
    ~Options() override {
        Reset();
        fs::current_path(workingFolder);
    }

    // The recent list counts from 1, so its entry 1 is erased until none is left.
    void Reset() {
        app.windowLayout = {};
        app.commandWindowStyle = {};
        app.startupDir = "";
        app.setCPUPriority(2);
        app.setSoundEnabled(true);
        commands = {};
        while (!app.getRecentFiles().empty()) app.EraseFromRecentList(app.getRecentFiles()[1]);
    }
    void Write() {
        wxRegConfig config(folder.File("test.conf"));
        EXPECT_TRUE(app.WriteOptions(config, "application") && config.Flush());
    }
    void Read() {
        wxRegConfig config(folder.File("test.conf"));
        app.ReadOptions(config, "application");
    }
    void Read(const std::string& text) {
        folder.Write("test.conf", text);
        Read();
    }
    std::vector<std::string> Recent() {
        std::vector<std::string> paths;
        for (const KTString& path : app.getRecentFiles()) paths.push_back(path.Str());
        return paths;
    }

    TestApp& app = TestApp::Get();
    ktCommandOptions& commands = *ktApp::getCommandObj();
    ScratchFolder folder;
    fs::path workingFolder = fs::current_path();
};

TEST_F(Options, ComeBackAsTheyWereWritten) {
    app.windowLayout = {.mainX = 7, .mainY = 8, .mainWidth = 901, .mainHeight = 702};
    app.windowLayout.cmdlineWindow = {.width = 31, .height = 32, .align = 1, .shown = false};
    app.commandWindowStyle = {wxFontInfo(13).FaceName("Liberation Mono").Bold().Italic(), {1, 2, 3}, {4, 5, 6}};
    app.setCPUPriority(5);
    app.setSoundEnabled(false);
    // Holds what could get lost on the way through a file: a variable that must not be expanded,
    // letters beyond ASCII, a backslash and more than 300 characters.
    const std::string log = "$HOME/größe\\" + std::string(300, 'a') + "/log.sct";
    commands.commandLogFile = log;
    commands.stopOnError = false;
    commands.enableRecord = true;
    // The working folder is saved too. It is changed to "/" before reading, so that only Read can
    // bring the scratch folder back.
    fs::current_path(folder.Path());
    Write();

    Reset();
    fs::current_path("/");
    Read();
    EXPECT_EQ(app.windowLayout.mainHeight, 702);
    EXPECT_EQ(app.windowLayout.cmdlineWindow.height, 32);
    EXPECT_FALSE(app.windowLayout.cmdlineWindow.shown);
    // Was never set, so hiding the command window must not spill over to this one.
    EXPECT_TRUE(app.windowLayout.projectWindow.shown);
    EXPECT_EQ(app.commandWindowStyle.font, wxFont(wxFontInfo(13).FaceName("Liberation Mono").Bold().Italic()));
    EXPECT_EQ(app.commandWindowStyle.textColour, wxColour(1, 2, 3));
    EXPECT_EQ(app.commandWindowStyle.backgroundColour, wxColour(4, 5, 6));
    EXPECT_EQ(app.getCPUPriority(), 5);
    EXPECT_FALSE(app.getSoundEnabled());
    EXPECT_EQ(commands.commandLogFile, log);
    EXPECT_TRUE(!commands.stopOnError && commands.pauseOnError && commands.enableRecord);
    EXPECT_TRUE(fs::equivalent(fs::current_path(), folder.Path()));
}

TEST_F(Options, DamagedAndSillyValuesLeaveTheDefaults) {
    // Mixes numbers out of range, a word in place of a number, a switch that is neither 0 nor 1,
    // equal text and background colours, and a recent list with a duplicate and a gap.
    Read(
        "no entry\n[application]\nmainX=-50\nmainY=2000000\nmainWidth=wide\ncpuPriority=9\ncmdlineWindowShown=2\n"
        "startupDir=/\ncurrentDir=/tmp\n[application/commandline]\nbgColour=255\nfgColour=255\npointSize=20\n"
        "fontStyle=90\nfontWeight=400\n[application/recentfiles]\n1=/a\n2=/a\n3=/b\n5=/c\n");
    EXPECT_EQ(app.windowLayout.mainX, 0);
    EXPECT_EQ(app.windowLayout.mainY, 20);
    EXPECT_EQ(app.windowLayout.mainWidth, 500);
    EXPECT_EQ(app.getCPUPriority(), 2);
    EXPECT_TRUE(app.windowLayout.cmdlineWindow.shown);
    // With both folders given, startupDir wins over currentDir.
    EXPECT_EQ(fs::current_path(), "/");
    EXPECT_EQ(app.commandWindowStyle.backgroundColour, *wxBLACK);
    // The second "/a" is dropped as a duplicate, and the missing entry 4 ends the list, so "/c" is
    // not reached.
    EXPECT_THAT(Recent(), ElementsAre("/a", "/b"));
}

TEST_F(Options, AFileThatCannotBeWrittenIsToldByTheResultAlone) {
    wxRegConfig config(folder.File("missing/test.conf"));
    // The result is left unchecked here, because it is Flush that has to tell that the file's
    // folder does not exist.
    app.WriteOptions(config, "application");
    EXPECT_FALSE(config.Flush());
}

TEST_F(Options, TheFileMenuEndsWithTheElevenMostRecentFiles) {
    wxMenu& menu = app.FileMenu();
    const std::size_t fixedItems = menu.GetMenuItemCount();
    for (int n = 1; n <= 12; ++n) app.InsertOrReorderRecentList(ktFormat("/R&D/%d.prj", n));
    // Moves an entry that is already listed to the front. The order is then 8, 12, 11, 10, 9, 7
    // and so on down to 2 as the eleventh; 1 no longer fits.
    app.InsertOrReorderRecentList("/R&D/8.prj");
    // A path that ends in a slash names no file and is not listed.
    app.InsertOrReorderRecentList("/only/a/folder/");

    // The 1 stands for the separator, which goes again when the list is empty. In the labels the
    // "&" of a path is doubled, so that the menu shows it instead of underlining a letter.
    EXPECT_EQ(menu.GetMenuItemCount(), fixedItems + 1 + 11);
    EXPECT_EQ(menu.GetLabel(2060), "&1 /R&&D/8.prj");
    EXPECT_EQ(menu.GetLabel(2061), "&2 /R&&D/12.prj");
    EXPECT_EQ(menu.GetLabel(2070), "11 /R&&D/2.prj");
    Reset();
    EXPECT_EQ(menu.GetMenuItemCount(), fixedItems);
}

TEST_F(Options, AnErasedRecentFileStaysAwayAndAnOpenProjectComesFirst) {
    for (const char* path : {"/c", "/b", "/a"}) app.InsertOrReorderRecentList(path);
    // Puts all three paths into the file, so that the second Write has to remove the erased ones
    // from it.
    Write();
    app.EraseFromRecentList("/a");
    app.EraseFromRecentList("/c");
    auto project = std::make_unique<ktProject>();
    project->setFilename(folder.Write("open.prj", ""));
    ktProject& open = *project;
    app.getProjectManager()->AddNode(std::move(project));
    // The project must still be open here: it gets into the saved list by being open, without ever
    // having been inserted.
    Write();
    app.getProjectManager()->RemoveNode(&open, true);

    Reset();
    Read();
    EXPECT_THAT(Recent(), ElementsAre(folder.File("open.prj"), "/b"));
}

}  // namespace
