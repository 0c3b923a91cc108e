#include <wx/uiaction.h>

#include "common/commands/statementtext.h"
#include "nodewindows.h"
#include "ui/mainwindow/projectcommands.h"
#include "ui/nodes/ktscriptframe.h"
#include "ui/nodes/paramlisteditor.h"
#include "ui/scripting/ktcommandobject.h"
#include "ui/sheets/propertysheet.h"

namespace {

std::string Quoted(const std::string& text) {
    return InsertCtlChars(text).Str();
}

bool Read(ktProjectNode& node, const std::string& text) {
    TextBlock block;
    return block.LoadBlock(text.c_str()) && node.ReadTB(block);
}

class TextNodes : public NodeWindows {
protected:
    ktNotesNode& Notes() { return NodeAt<ktNotesNode>("P/n"); }
    ktScriptNode& Script() { return NodeAt<ktScriptNode>("P/s"); }
    std::vector<std::string> Parameters() {
        std::vector<std::string> all;
        for (const KTString& parameter : Script().getParameters()) all.push_back(parameter.Str());
        return all;
    }
    void SaveAndReopen() {
        DoOn("P", "savetofile()");
        Do("app.closeall()");
        Do("app.openproject(" + Quoted(folder.File("p.prj")) + ")");
    }
    std::string FailureOf(const std::string& command) {
        app.getCommandObj()->Execute(getCommandName(&Script()) + "." + command);
        return TakeError();
    }
};

TEST_F(TextNodes, AnyTextComesBackFromTheFile) {
    const std::string lines = "end\nbegin <x(1.0)>\n\n// no comment\n  > \"µm\"; \\\nPARAMETER = 1\n";
    for (const auto& [text, readBack] : std::vector<std::pair<std::string, std::string>>{
             {"", ""}, {lines, lines}, {"open line", "open line\n"}, {"a\r\nb\rend\r", "a\nb\nend\n"}}) {
        for (const char* path : {"P/n", "P/s"}) {
            DoOn(path, "cleartext()");
            DoOn(path, "appendtext(" + Quoted(text) + ")");
        }
        SaveAndReopen();
        EXPECT_EQ(Notes().getText().Str(), readBack);
        EXPECT_EQ(Script().getText().Str(), readBack);
        EXPECT_THAT(Parameters(), IsEmpty());
    }
}

TEST_F(TextNodes, BlocksHaveTheStoredFormAndOthersAreRefused) {
    ASSERT_TRUE(Read(Notes(), "begin <notesTB(1.0)>\njunk>one\nunmarked\n>\nend\n"));
    EXPECT_EQ(BlockText(Notes()), "begin <notesTB(1.0)> \"n\"\n  >one\n  >\n  junk\n  unmarked\nend\n");
    EXPECT_EQ(Notes().getText(), "one\n\n");
    const std::string script = "begin <scriptTB(1.0)> \"s\"\n  1 //script language\n  PARAMETER = a\n  >pass\nend\n";
    ASSERT_TRUE(Read(Script(), script));

    EXPECT_FALSE(Read(Script(), "begin <scriptTB(2.0)>\n0\nend\n"));
    EXPECT_THAT(TakeError(), HasSubstr("version"));
    EXPECT_NE(FailureOf("text=\"x\""), "");
    EXPECT_NE(FailureOf("parlist[2]"), "");
    EXPECT_NE(FailureOf("appendpar()"), "");
    EXPECT_EQ(BlockText(Script()), script);
}

TEST_F(TextNodes, ParametersAndLanguageComeBackFromTheFile) {
    const std::vector<std::string> parameters = {"two words", "", " a = b, \"c\"; //d ", std::string(300, 'x')};
    DoOn("P/s", "language=1");
    EXPECT_TRUE(ProjectAt("P").getDirty());
    for (const std::string& parameter : parameters) DoOn("P/s", "appendpar(" + Quoted(parameter) + ")");
    DoOn("P/s", "appendpar(" + Quoted("a\nend") + ")");
    SaveAndReopen();
    EXPECT_EQ(Script().getLanguage(), 1);
    EXPECT_THAT(Parameters(), ElementsAre(parameters[0], "", parameters[2], parameters[3], "a end"));
}

TEST_F(TextNodes, TypedNotesSurviveEveryWayOut) {
    ktNotesFrame* window = nullptr;
    const std::vector<std::function<void()>> ways = {
        [&] { Command(*window, wxID_APPLY); },
        [&] { window->Close(); },
        [&] { views.ClearAllViews(); },
        [&] { DoOn("P/n", "appendtext(\"\")"); },
        [&] { SaveAndReopen(); },
        [&] { DoOn("P/n", "cut()"), DoOn("P", "paste(n)"); },
    };
    std::string typed;
    for (const auto& leave : ways) {
        window = &Open<ktNotesFrame>("P/n");
        const std::string line = "Line " + std::to_string(typed.size()) + ": λ = 1.55 µm\n";
        Type(window->GetTextCtrl(), line);
        typed += line;
        leave();
        EXPECT_EQ(Notes().getText().Str(), typed);
    }
    KeepScreenshot(Open<ktNotesFrame>("P/n"), "notes");
}

TEST_F(TextNodes, AProjectWithUncommittedNotesDoesNotCloseUnasked) {
    ktNotesFrame& window = Open<ktNotesFrame>("P/n");
    EXPECT_FALSE(ProjectAt("P").getDirty());
    wxUIActionSimulator().Text("late");
    ASSERT_TRUE(WaitFor([&] { return TextOf(window.GetTextCtrl()) == "late"; }));
    user.Presses(wxID_YES, "Save P?");
    EXPECT_TRUE(QuerySaveProject(&ProjectAt("P")));
    EXPECT_THAT(folder.Read("p.prj"), HasSubstr(">late"));
    EXPECT_FALSE(ProjectAt("P").getDirty());
}

TEST_F(TextNodes, TheWindowFollowsTheNodeAndRevertDiscards) {
    ktNotesFrame& window = Open<ktNotesFrame>("P/n");
    DoOn("P/n", "appendtext(result)");
    ASSERT_TRUE(WaitFor([&] { return TextOf(window.GetTextCtrl()) == "result"; }));
    Type(window.GetTextCtrl(), " mistake");
    Command(window, wxID_REVERT);
    window.Close();
    EXPECT_EQ(Notes().getText(), "result");
}

TEST_F(TextNodes, RunsTheScriptThatIsShownEvenWhenItDeletesItself) {
    const wxWeakRef<ktScriptFrame> window = &Open<ktScriptFrame>("P/s");
    Type(window->GetTextCtrl(),
         "app.subnodes[1].subnodes[2].appendtext(\"ran\")\napp.subnodes[1].subnodes[3].delete()\n");
    KeepScreenshot(*window, "script");
    wxUIActionSimulator().Char(WXK_F5);
    EXPECT_TRUE(WaitFor([&] { return !window; }));
    EXPECT_EQ(Notes().getText(), "ran");
    EXPECT_FALSE(At("P/s"));
}

TEST_F(TextNodes, AnUnknownLanguageAndAScriptThatRunsItselfAreErrors) {
    EXPECT_THAT(FailureOf("language=5"), HasSubstr("must be from 0 to 1"));
    ASSERT_TRUE(Read(Script(), "begin <scriptTB(1.0)> \"s\"\n  5 //script language\nend\n"));
    EXPECT_THAT(FailureOf("runscript()"), HasSubstr("unknown language type"));
    DoOn("P/s", "language=0");
    Script().setText("app.subnodes[1].subnodes[3].runscript()\n");
    EXPECT_THAT(FailureOf("runscript()"), HasSubstr("nested too deeply"));
}

TEST_F(TextNodes, AScriptThatFailsSaysSoToWhoeverStartsIt) {
    Script().setText("app.subnodes[1].subnodes[2].appendtext(\"ran\")\nnothing\n");
    Do("app.pauseonerror=0");  // which is for typed lines and command files
    user.Reads("in line 2: nothing");
    Command(Open<ktScriptFrame>("P/s"), ktScriptFrame::kIdRunScript);
    EXPECT_EQ(Notes().getText(), "ran");
    Do("app.pauseonerror=1");
}

TEST_F(TextNodes, PythonGetsTheParametersInOrder) {
    Script().setText(
        "import sys\nopen(sys.argv[1], 'w').write('|'.join(sys.argv[2:]))\n"
        "import socket\nsocket.create_connection(('127.0.0.1', int(sys.argv[2]))).close()\n");
    const std::string port = std::to_string(ListenOnFreePort());
    for (const std::string& parameter : {folder.File("out"), port, std::string("a;b,$c"), std::string(""),
                                         std::string("\"d e\" \"\""), std::string("my mask.gds")})
        Script().AppendParameter(parameter);
    DoOn("P/s", "language=1");
    DoOn("P/s", "runscript()");
    EXPECT_EQ(folder.Read("out"), port + "|a;b,$c||d e||my mask.gds");
    app.getCommandObj()->CloseConnection();
}

TEST_F(TextNodes, TheDialogsChangeTheScriptByStatements) {
    using Editor = ktParamListEditor<KTString>;
    for (const char* parameter : {"one", "two", "three"}) Script().AppendParameter(parameter);
    ktScriptFrame& window = Open<ktScriptFrame>("P/s");
    InDialog<Editor>([](Editor& editor) {
        PropertyEditorPnl& panel = editor.GetPanel();
        const GridUser grid(panel.GetGrid());
        grid.Type(panel.GetRow(1), "first");
        grid.Click(panel.GetRow(2));
        Click(*editor.FindWindow(Editor::kIdDelete));
        EXPECT_EQ(panel.GetRow(2)->GetName(), "Parameter 2");
        Click(*editor.FindWindow(Editor::kIdNew));
        grid.Field().SetValue("/a, b);\"c\"//d");
        KeepScreenshot(editor, "parameters");
        editor.Close();
    });
    Command(window, ktScriptFrame::kIdEditParameters);
    EXPECT_THAT(Parameters(), ElementsAre("first", "three", "/a, b);\"c\"//d"));
    EXPECT_THAT(TakeStatements(), HasSubstr(".clearparlist()"));

    InDialog<ktPropertyEditor>([](ktPropertyEditor& sheet) {
        GridUser(sheet.GetPanel().GetGrid()).Choose(sheet.GetPanel().GetRow(1), 1);
        sheet.Close();
    });
    Command(window, ktScriptFrame::kIdEditLanguage);
    EXPECT_EQ(TakeStatements(), "app.findnode(\"P\").subnodes[3].language=1\n");
}

}  // namespace
