/*
 * Tests the script menu, the stored list of installed scripts behind it and the dialog that edits
 * this list. Running a script needs the command server to listen on a port, so the first test
 * walks through the questions asked until one is found. The other two follow the list through a
 * settings file and through Cancel and OK. Dialog answers are queued in the order in which the
 * dialogs will appear.
 */
#include <wx/filedlg.h>
#include <wx/listbox.h>
#include <wx/menu.h>

#include "common/network/ktserver.h"
#include "nodewindows.h"
#include "ui/application/regconfig.h"
#include "ui/nodes/ktscriptman.h"
#include "ui/nodes/ktvariablesframe.h"
#include "ui/nodes/managescriptsdialog.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/sheets/propertypanel.h"

namespace {

using Manager = ktScriptManager;

class ScriptManager : public NodeWindows {
protected:
    // The manager and the connection belong to the application, so what a test leaves there would
    // reach the next one.
    ~ScriptManager() override {
        manager.setInstalledScripts({});
        app.getCommandObj()->CloseConnection();
    }

    std::vector<std::string> Menu() {
        std::vector<std::string> labels;
        for (const wxMenuItem* item : Item(Manager::kIdRunScript).GetMenu()->GetMenuItems())
            labels.push_back(item->IsSeparator() ? "-" : FromWx(item->GetItemLabelText()));
        return labels;
    }

    Manager& manager = *app.getScriptManager();
};

TEST_F(ScriptManager, RunsAnInstalledScriptOnceAPortIsFound) {
    EXPECT_THAT(Menu(), ElementsAre("Run a script...", "Manage scripts..."));
    // The name is full of characters that separate or quote elsewhere, and its "&" must show in
    // the menu instead of marking a shortcut key.
    const std::string script = folder.Write("a, b;\"c\"/R&D.txt", "app.subnodes[1].subnodes[2].appendtext(ran)\n");
    manager.setInstalledScripts({folder.File("gone.py"), Manager::kSeparator, script});
    EXPECT_THAT(Menu(), ElementsAre("Run a script...", "Manage scripts...", "-", "gone.py", "-", "R&D.txt"));

    user.Reads("gone.py\" not found");
    Choose(Manager::kIdFirstScript);
    user.Cancels();
    // The separator takes up an id as well, so the script at index 2 is two after the first.
    Choose(Manager::kIdFirstScript + 2);
    EXPECT_EQ(NodeAt<ktNotesNode>("P/n").getText(), "");

    // Finds a port that is free and then occupies it with another server, so that the first bind
    // to it must fail.
    const int free = ListenOnFreePort();
    app.getCommandObj()->CloseConnection();
    Server other;
    ASSERT_TRUE(other.Init(free));
    user.Types("port");
    user.Reads("from 1 to 65535");
    user.Types(std::to_string(free));
    user.Answers([&](wxDialog& box) {
        EXPECT_THAT(FromWx(dynamic_cast<wxMessageDialog&>(box).GetMessage()), HasSubstr("Could not bind"));
        // Frees the port while the message is still open, so the same number works when typed
        // again.
        other.Close();
        return wxID_OK;
    });
    user.Types(std::to_string(free));
    Choose(Manager::kIdFirstScript + 2);
    EXPECT_EQ(NodeAt<ktNotesNode>("P/n").getText(), "ran");

    user.ChoosesFile(script);
    // The server is listening by now, so no port is asked for.
    Choose(Manager::kIdRunScript);
    EXPECT_EQ(NodeAt<ktNotesNode>("P/n").getText(), "ranran");

    DoOn("P/v", "addvariable(width)");
    PropertyEditorPnl& variables = Open<ktVariablesFrame>("P/v").GetPanel();
    // The wrong value is still in the grid when the script is chosen; it has to stop the run.
    GridUser(variables.GetGrid()).Type(variables.GetRow(1), "40,5");
    Choose(Manager::kIdFirstScript + 2);
    EXPECT_EQ(NodeAt<ktNotesNode>("P/n").getText(), "ranran") << "not with the value before a wrong one";

    const RunSignal run;
    EXPECT_FALSE(Item(Manager::kIdFirstScript).IsEnabled());
}

TEST_F(ScriptManager, KeepsTheListInOrderAndForgetsWhatWasUninstalled) {
    std::vector<KTString> entries;
    // Fourteen entries reach two digits, where sorting by text would put 10 before 2. The names
    // hold "$HOME", quotes and commas, which must come back unchanged.
    for (int i = 0; i < 14; ++i) entries.push_back(ktFormat("/$HOME/a, \"b\"; %d.py", i));
    // The shorter list goes into the same settings, so entries 12 and 13 of the first round must
    // disappear.
    for (const std::size_t count : {14, 12}) {
        entries.resize(count);
        manager.setInstalledScripts(entries);
        Manager::mScriptDir = "/scripts";
        wxRegConfig config(folder.File("settings"));
        config.SetPath("/app");
        manager.WriteOptions(config, "scriptman");
        EXPECT_EQ(config.GetPath(), "/app");
    }
    // A different value in memory shows that the directory below comes from the settings.
    Manager::mScriptDir = "/elsewhere";
    wxRegConfig config(folder.File("settings"));
    config.SetPath("/app");
    Manager restarted;
    restarted.ReadOptions(config, "scriptman");
    EXPECT_EQ(restarted.getInstalledScripts(), entries);
    EXPECT_STREQ(Manager::getScriptDirectory(), "/scripts");
    EXPECT_EQ(config.GetPath(), "/app");
}

TEST_F(ScriptManager, TheDialogEditsTheListOnOkOnly) {
    const std::string added = folder.Write("new/sweep.py", "");
    manager.setInstalledScripts({"/scripts/a.py", "/scripts/b.py", "/scripts/c.py"});
    // Both rounds take the same steps. The size check at the start of the second shows that Cancel
    // changed nothing.
    for (const int button : {wxID_CANCEL, wxID_OK}) {
        EXPECT_EQ(manager.getInstalledScripts().size(), 3u);
        InDialog<ktManageScriptsDlg>([&](ktManageScriptsDlg& dialog) {
            const auto press = [&](const char* name) { Click(*FindChild(&dialog, name)); };
            user.Reads("Select item to move first");
            press("ID_UP");
            user.ChoosesFile(added);
            press("ID_INST");
            user.ChoosesFile(added);
            user.Reads("is already installed");
            press("ID_INST");
            // From a, b, c, sweep this removes a and c. Moving row 0 of b, sweep down gives sweep,
            // b, and the second press finds b already last.
            for (const int row : {0, 2}) dialog.getInstalledLst()->SetSelection(row);
            KeepScreenshot(dialog, "scriptmanager");
            press("ID_UNINST");
            dialog.getInstalledLst()->DeselectAll();
            dialog.getInstalledLst()->SetSelection(0);
            press("ID_DOWN");
            press("ID_DOWN");
            Click(*dialog.FindWindow(button));
        });
        Choose(Manager::kIdManageScripts);
    }
    EXPECT_THAT(Menu(), ElementsAre("Run a script...", "Manage scripts...", "-", "sweep.py", "b.py"));
    EXPECT_EQ(Manager::mScriptDir.Str(), folder.File("new"));
}

}  // namespace
