/*
 * Checks the comparison of library version tags and the loading of plugins from a folder. Tags
 * have the form name(major.minor), and a check function answers null if the loaded library will
 * do, or else the text of the complaint. The plugin tests copy ready-built libraries into a
 * scratch folder under chosen file names, run the loader over it, and compare the start count, the
 * list of loaded plugins and the captured lines.
 */
#include <gmock/gmock.h>

#include "application/testapp.h"
#include "support/errors.h"
#include "support/scratchfolder.h"
#include "ui/projects/ktprojman.h"

using testing::HasSubstr;

namespace {

TEST(Versions, ALibraryServesCallersOfItsMajorVersionUpToItsMinorOne) {
    // The loaded library is 31.2, so requests for 31.0 to 31.2 pass, even with blanks in the tag.
    // A tag that does not name this library passes too.
    for (const char* tag : {"ktcore(31.2)", "ktcore(31.1)", "ktcore( 31 . 0 )", "other(1.0)", ""})
        EXPECT_EQ(CheckKtcoreDll(tag), nullptr) << tag;
    EXPECT_STREQ(CheckKtcoreDll("ktcore(31.3)"),
                 "loaded DLL ktcore(31.2) has wrong minor version 2. Required at least 3\n");
    EXPECT_STREQ(CheckKtcoreDll("ktcore(30.9)"),
                 "DLL \"ktcore(31.2)\" loaded by this module has wrong major version 31. Required version is 30\n");
    EXPECT_EQ(CheckWxwindowsDll(ktToolkitVersionTag), nullptr);
    EXPECT_THAT(CheckWxwindowsDll("wxwindows(2.8)"), HasSubstr("wrong major version 3"));
}

TEST(Versions, AMismatchEndsTheProgram) {
    // This style runs the child from the start of the test program instead of carrying on from a
    // fork of this process, in which the application may already be up.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto check = [] {
        // Writes to stderr because that is where the death test looks for its pattern; _Exit ends
        // the child without running destructors.
        const ExitHook tell = [](const char* text, int status) {
            std::fputs(text, stderr);
            std::_Exit(status);
        };
        InitialiseKTUtils("Test", "1.0", 1, tell, nullptr, nullptr, nullptr, nullptr);
        // Has no check function and must be passed over, so that the complaint comes from the next
        // entry, which asks for 31.9.
        TestApp::Get().RegisterDLL("unchecked(1.0)", nullptr);
        TestApp::Get().RegisterDLL("ktcore(31.9)", CheckKtcoreDll);
        TestApp::Get().CheckDlls();
    };
    EXPECT_EXIT(check(), testing::ExitedWithCode(1), "Required at least 9");
}

class Plugins : public testing::Test {
protected:
    void Install(const char* library, const char* name) { std::filesystem::copy_file(library, folder.File(name)); }
    bool Load() { return ktLoadPlugins(folder.Path().string(), libraries, &starts, loaded); }

    ScratchFolder folder;
    CapturedLines lines;
    // The tags of both entries, each followed by a blank, make up the details of a loaded plugin.
    List<ktDLLInfo> libraries{{CheckKtcoreDll, "ktcore(31.2)"}, {nullptr, "extra(1.0)"}};
    List<PluginInfo> loaded;
    int starts = 0;
};

TEST_F(Plugins, AGoodOneAddsItsNodeTypeWhateverLiesBesideIt) {
    Install(REFUSING_PLUGIN, "a(31_0).plugin");
    Install(NO_PLUGIN, "b(31_0).plugin");
    folder.Write("c(31_0).plugin", "no library");
    // Loads although its minor number is above that of the library: only the 31 in the file name
    // has to match.
    Install(SAMPLE_PLUGIN, "sample(31_7).plugin");
    // Wrong major version, no version, half a version and another extension. These are copies of
    // the good plugin, so one picked up by mistake would raise the start count above 1.
    for (const char* name : {"older(30_0).plugin", "plain.plugin", "half(31).plugin", "other(31_0).so"})
        Install(SAMPLE_PLUGIN, name);

    // Failures beside the good plugin do not turn the result false; they show in the warnings and
    // in the error.
    EXPECT_TRUE(Load());
    EXPECT_EQ(starts, 1);
    ASSERT_EQ(loaded.size(), 1);
    EXPECT_EQ(loaded[1].details, "ktcore(31.2) extra(1.0) ");
    EXPECT_EQ(lines.messages, "loaded plugin \"Sample\"\n");
    EXPECT_EQ(lines.warnings,
              "plugin \"Old\" load failed:\n  built for another version\n"
              "\"b(31_0).plugin\" is not a plugin! Ignoring...\n");
    EXPECT_EQ(error.code, kErrorPlugin);
    EXPECT_EQ(TakeError(), "a plugin failed to load - see Warnings");

    // Loading only declares the node type; this call brings it into the manager's table.
    TestApp::Get().RegisterProjectNodes();
    ktProjectManager& manager = *TestApp::Get().getProjectManager();
    const auto* type = dynamic_cast<ktMetaDataGUI*>(manager.getMetaDataTable().FindMetaDataByName("Sample"));
    ASSERT_NE(type, nullptr);
    EXPECT_EQ(type->parentClasses[0], ktProject::getStaticClassInfo());
    EXPECT_TRUE(type->getIcon().IsOk());
    EXPECT_STREQ(manager.CreateNodeForTextBlock(type->sig)->getClassName(), "SampleNode");

    // Leaves no declaration to the other tests of this process.
    ktProjectNodeInfoClass::TheInfoList = nullptr;
}

TEST_F(Plugins, ThoseOfTheWorkingFolderAreNotStarted) {
    Install(SAMPLE_PLUGIN, "sample(31_0).plugin");
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.Path());
    EXPECT_TRUE(TestApp::Get().LoadPlugins(&starts));
    // Comes before the last check, and a failed EXPECT does not end the test, so the folder is
    // restored either way.
    std::filesystem::current_path(before);
    EXPECT_EQ(starts, 0);
}

TEST_F(Plugins, AMissingFolderIsReported) {
    EXPECT_FALSE(ktLoadPlugins(folder.File("gone"), libraries, nullptr, loaded));
    EXPECT_THAT(lines.warnings, HasSubstr("gone\" does not exist"));
}

}  // namespace
