#include <wx/menu.h>

#include <filesystem>
#include <fstream>
#include <utility>

#include "app/settings.h"
#include "common/files/sfhandler.h"
#include "common/process/ktrun.h"
#include "shell/shell.h"
#include "support/griduser.h"
#include "support/windows.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/sheets/propertysheet.h"
#include "wx/wglib/engines/wgsolversettings.h"

using testing::ElementsAre;

namespace {

class Menus : public Shell {
protected:
    bool IsEnabled(int id) {
        wxMenu* menu = nullptr;
        const wxMenuItem* item = frame.GetMenuBar()->FindItem(id, &menu);
        menu->UpdateUI();
        return item->IsEnabled();
    }

    wxFrame& frame = *app.getMainFrame();
};

TEST_F(Menus, TheOptionsSheetEditsFieldsAndCopiesAlike) {
    app.setCPUPriority(2);
    frame.CallAfter([] {
        auto& sheet = dynamic_cast<ktPropertyEditor&>(*wxTopLevelWindows.back());
        PropertyEditorPnl& panel = sheet.GetPanel();
        const GridUser user(panel.GetGrid());
        user.Choose(panel.GetRow(2), 4);
        user.Enter(panel.GetRow(5), "1.31");
        user.Enter(panel.GetRow(6), "blocks");
        EXPECT_THAT(panel.GetHelpLineText().utf8_string(), testing::HasSubstr("Enter its whole path"));
        user.Enter(panel.GetRow(6), "/tmp");
        sheet.Close();
    });
    frame.ProcessCommand(kIdApplicationOptions);

    EXPECT_EQ(app.getCPUPriority(), 5);
    EXPECT_EQ(CircuitSettings.defaultLambda, 1.31);
    EXPECT_EQ(std::exchange(CircuitSettings.bbLibDirPath, ""), "/tmp");
    EXPECT_EQ(WgSolverSettings.defaultWavelength, 1.31) << "new mode lists get it at once";
}

TEST_F(Menus, TheCacheIsClearedOnlyWhileNoProjectNeedsIt) {
    const std::filesystem::path result = std::filesystem::path(SFHandler::getCacheDir().Chars()) / "result";
    std::ofstream(result) << "modes";

    Run("app.addsubnode(vqEditorProject,P)");
    EXPECT_FALSE(IsEnabled(kIdClearCache));
    Run("app.closeall()");
    ASSERT_TRUE(IsEnabled(kIdClearCache));

    frame.ProcessCommand(kIdClearCache);
    EXPECT_FALSE(exists(result));
    EXPECT_TRUE(exists(result.parent_path()));
}

TEST_F(Menus, TheProgramsCommandsWaitForTheEndOfACalculation) {
    for (const int id : std::initializer_list<int>{kIdApplicationOptions, kIdChartOptions, kIdOpenChart, kIdClearCache,
                                                   kIdBatchManager}) {
        EXPECT_TRUE(IsEnabled(id)) << id;
        const RunSignal calculation;
        EXPECT_FALSE(IsEnabled(id)) << id;
    }
}

TEST_F(Menus, AProjectOffersItsNodeTypesAndEachOpensOneWindow) {
    Run("app.addsubnode(vqEditorProject,P)");
    ktProjectNode* project = projects.getNodes()[1];
    std::vector<std::string> offered;
    for (const ktMetaData* type : projects.getMetaDataTable().FindChildTypes(project->getClassInfo())) {
        offered.emplace_back(type->typeName.View());
        project->AddSubnode(type->sig.type, type->typeName);
        ktProjectNode* node = project->FindNode(type->typeName);
        ASSERT_TRUE(node) << offered.back();
        ktNodeViewManager& views = *app.getNodeViewManager();

        ASSERT_TRUE(views.ShowView(node, true)) << offered.back();
        const wxFrame* window = views.FindNodeViewForObject(node)->getFrame();
        EXPECT_EQ(window->GetTitle(), ToWx(type->typeName + ": " + type->typeName));
        EXPECT_GE(window->GetPosition().x, app.getMainWindow()->GetScreenPosition().x) << "it hides the project tree";
        views.ShowView(node, true);
        EXPECT_EQ(views.FindNodeViewForObject(node)->getFrame(), window);
        views.ShowView(node, false);
        EXPECT_FALSE(views.FindNodeViewForObject(node)->IsDisplayed());
    }
    EXPECT_THAT(std::vector(offered.begin(), offered.begin() + 3), ElementsAre("Variables", "Notes", "Script"));
}

}  // namespace
