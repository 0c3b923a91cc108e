/*
 * Checks how node types, resource chapters and icons are registered with the application, and what
 * is reported when that fails. The fixture's message box object collects the texts of the boxes,
 * so a test can compare them in order. The tests work on the one shared TestApp and its type
 * table, so what they register is not confined to a test's own objects.
 */
#include <wx/menu.h>

#include <gmock/gmock.h>

#include "application/testapp.h"
#include "support/errors.h"
#include "support/scratchfolder.h"
#include "support/userinput.h"
#include "ui/projects/ktprojman.h"
#include "ui/projects/ktvariablesnode.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/pictures.h"

using testing::ElementsAre;

namespace {

class Registration : public testing::Test {
protected:
    TestApp& app = TestApp::Get();
    ktMetaDataTable& types = app.getProjectManager()->getMetaDataTable();
    MessageBoxes boxes;
};

TEST_F(Registration, ATypeIsTakenOnceAndFoundByItsAlias) {
    const ktClassInfo* variables = ktVariablesNode::getStaticClassInfo();
    // Offers the same class each time and varies only the name.
    const auto add = [&](const char* name) {
        return app.AddMetaDataEntry(variables, ktProject::getStaticClassInfo(), nullptr, nullptr, nullptr,
                                    ktVariablesNode::getTextBlockSignature(), name, 0, "", {}, {});
    };
    // An alias needs a type to point to, so the same call that succeeds below is refused while the
    // class is not registered.
    EXPECT_FALSE(app.AddMetaDataAlias(variables, {"oldVariables", 1, 0}));
    EXPECT_TRUE(add("Variables"));
    // A type is told by its class, so a new name does not let it in twice.
    EXPECT_FALSE(add("Again"));
    EXPECT_TRUE(app.AddMetaDataAlias(variables, {"oldVariables", 1, 0}));
    ASSERT_NE(types.FindMetaDataByBlockType("oldVariables"), nullptr);
    EXPECT_EQ(types.FindMetaDataByBlockType("oldVariables")->typeName, "Variables");
}

TEST_F(Registration, ADeclaredTypeWithoutWindowsOrWithAMissingChapterIsReportedAndSkipped) {
    struct : ktProjectNodeInfoClass {
        void GetInfo(ktProjectNodeInfo& info) override { info.nodeClass = ktProject::getStaticClassInfo(); }
    } node;
    struct : ktProjectNodeViewInfoClass {
        void GetInfo(ktProjectNodeViewInfo& info) override {
            info = {.nodeClass = ktProject::getStaticClassInfo(), .resourceChapters = "nowhere"};
        }
    } view;
    const char* failure = "failure in registering node type \"ktProject\"";

    // Only the node half is declared at first, and without a view the type is refused. Its
    // declaration outlasts that failure: the second round reports the type again although it is
    // not declared anew.
    node.Register();
    app.RegisterProjectNodes();
    view.Register();
    app.RegisterProjectNodes();
    // The first round gives one text; the second names the missing chapter and then the type that
    // fails because of it.
    EXPECT_THAT(boxes.texts, ElementsAre(failure, "Failed to find resource chapter nowhere", failure));
    EXPECT_EQ(types.FindMetaDataByClassInfo(ktProject::getStaticClassInfo()), nullptr);
}

TEST_F(Registration, AChapterIsTransformedBeforeItIsParsed) {
    EXPECT_TRUE(app.LoadWXRData("COMMANDWINDOW", "WXRDATA", nullptr, ktCoreDLLInstanceHandle));
    // Spoils the first character of the text. The parse error that follows shows that the
    // transform runs before the parser, and that the chapter is found in lower case as well.
    const ktResourceTransform spoil = [](char* text) { text[0] = '?'; };
    EXPECT_FALSE(app.LoadWXRData("commandwindow", "WXRDATA", spoil, ktCoreDLLInstanceHandle));
    EXPECT_THAT(boxes.texts, ElementsAre("Resource parse error in chapter commandwindow"));
}

TEST_F(Registration, ChaptersFromFilesStayListedUntilAllHaveLoaded) {
    const ScratchFolder folder;
    const std::string path = folder.File("menu.xrc");
    // The file does not exist yet, so the first loading fails.
    app.AppendResource(path.c_str());
    EXPECT_FALSE(app.LoadDynamicResources());
    EXPECT_THAT(boxes.texts, ElementsAre("Resource parse error in file " + path));

    folder.Write("menu.xrc", R"(<resource version="2.5.3.0"><object class="wxMenu" name="FROM_FILE"/></resource>)");
    // Succeeds without the path being appended again, since a failed loading keeps it listed.
    EXPECT_TRUE(app.LoadDynamicResources());
    EXPECT_NE(ktCreateMenu("FROM_FILE"), nullptr);
    EXPECT_TRUE(app.LoadStaticResources());
    // Still the one text of the first attempt: neither of the later loadings has reported
    // anything.
    EXPECT_EQ(boxes.texts.size(), 1u);
}

TEST_F(Registration, TheFirstIconOfANameStays) {
    EXPECT_EQ(app.FindIconIndex("mine"), -1);
    // A new icon goes to the end of the list, so the present count is the index it will get.
    const int next = app.getSmallIconList()->GetImageCount();
    app.AddIcon("mine", ktGetIcon("notes", ktCoreDLLInstanceHandle));
    // A different picture under a known name is ignored: the index stays and the list does not
    // grow.
    app.AddIcon("mine", ktGetIcon("script", ktCoreDLLInstanceHandle));
    EXPECT_EQ(app.FindIconIndex("mine"), next);
    EXPECT_EQ(app.getSmallIconList()->GetImageCount(), next + 1);
}

}  // namespace
