// The command log is a macro: what was typed, drawn, refused, undone and redone while it was kept, it does again.

#include <random>
#include <regex>

#include "editorframe/circuitwindow.h"
#include "support/sheetuser.h"
#include "ui/application/ktapp.h"
#include "ui/mainwindow/useractions.h"
#include "ui/scripting/ktcmdinput.h"
#include "ui/scripting/ktcommandobject.h"
#include "wx/wglib/frames/wgframes.h"

namespace {

using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

/// A circuit, "@C", and a structure, "@S", with the variable w = 3.
class Macro : public CircuitWindow {
protected:
    // Recording and replay must begin from the same project, so it is built once by script, saved,
    // and its text kept in start_. pauseOnError is off because many of the lines typed later are
    // meant to be refused.
    Macro() {
        Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,3);"
           "p.addsubnode(FsDevice,S); Ref& s = p.findnode(S).device; s.setdimensions(0,40,0,24);"
           "s.objectlayers.add3dobjectlayer(); s.addrectangle(1,5,5,0,4,2); s.addcuboid(2,12,10,0,0,4,6,1)");
        AddChain();
        Saved();
        start_ = folder.Read("p.prj");
        commands_.pauseOnError = false;
    }
    // The command object belongs to the program and outlives the fixture, so a log name or flag
    // left in it would reach the next test.
    ~Macro() override {
        commands_.commandLogFile = "";
        commands_.pauseOnError = true;
    }

    // Starts a fresh session on the project as first saved, and may be called repeatedly in one
    // test. Logging is switched on last, so that nothing of the preparation gets into the log, not
    // even the definitions of mine and yours.
    void Begin() {
        folder.Write("p.prj", start_);
        folder.Write("log.sct", "");
        ktGetClipboard().Clear();
        Open();
        circuit = &OpenWindow<ktEditorFrame>("p.findnode(C)");
        structure = &OpenWindow<ktEditorFrame>("p.findnode(S)");
        Do("Ref& mine = p.findnode(C); Ref& yours = p.findnode(S)");
        commands_.commandLogFile = folder.File("log.sct");
    }

    /// The log, run on the project with which it began, must not stop, and must lead to the same project. Nothing of
    /// this session is left by then: no name that was not given in the log, and another project stands first.
    void ExpectSameAgain(const std::string& story) {
        // Logging stops first, or the statements of the check would be added to the macro under
        // test.
        commands_.commandLogFile = "";
        const std::string recorded = Saved();
        folder.Write("p.prj", start_);
        Do("app.closeall(); app.addsubnode(vqEditorProject,Other); app.openproject(p.prj)");
        boxes.texts.clear();
        ktGetClipboard().Clear();
        // Here no line may be refused, so the flag is turned round for the replay, and a single
        // message box fails the test.
        commands_.pauseOnError = true;
        commands_.Runfromfile(folder.File("log.sct").c_str());
        commands_.pauseOnError = false;
        EXPECT_THAT(boxes.texts, IsEmpty());
        // A recording that had to give up on an undo fails even if both projects happen to be
        // equal.
        EXPECT_THAT(lines.warnings, Not(HasSubstr("does not repeat")));
        Do("Ref& p = app.findnode(P)");
        const bool same = Saved() == recorded;
        EXPECT_TRUE(same) << "It went so:\n" << story << "\nThe macro:\n" << folder.Read("log.sct");
    }

    // Begin() must have run, since both windows are used. The path serves as the format of
    // regex_replace, so a "$" in it would not be taken literally.
    std::string WithPaths(std::string text) {
        for (const auto& [mark, path] : {std::pair("@C", circuit->GetDevice()->GetPath()),
                                         {"@S", structure->GetDevice()->GetPath()},
                                         {"@N", circuit->GetDevice()->GetProjectNode()->getCommandName()}})
            text = std::regex_replace(text, std::regex(mark), path.Str());
        return text;
    }

    // Goes through the input line and its Return key instead of calling the command object, so
    // that the line is treated as a user's.
    void Type(const std::string& text) {
        const std::string line = WithPaths(text);
        KtCommandInputCtrl& input = *ktApp::getInstance()->getCommandInputCtrl();
        input.setInputText(input.getPrompt() + ToWx(line));
        SendKey(input, WXK_RETURN);
    }

    // Both are set by Begin() and hold only until ExpectSameAgain() closes the projects.
    ktEditorFrame* circuit = nullptr;
    ktEditorFrame* structure = nullptr;

private:
    ktCommandObject& commands_ = *ktAppBase::getCommandObj();
    std::string start_;
};

// An undone line leaves the log, and a redone one returns to its old place: with copy 1, paste,
// copy 2, undo, redo, the paste stands between the copies again. A typed line counts as a whole,
// so a valid addfacet before a refused one leaves nothing. The chain has five objects, which makes
// the first new facet number 6.
TEST_F(Macro, HoldsOnlyWhatIsNeeded) {
    const struct {
        std::vector<std::string> actions;
        // Where a facet was copied and then undone, its line cannot simply be dropped, because the
        // later paste needs the copy. The log then keeps the state before the facet and returns to
        // it after the copy.
        std::string log;
    } cases[] = {
        {{"@C.addfacet(1,8,4)", "undo"}, ""},
        {{"@C.objects[1].name=\"Set 1\"", "undo"}, ""},
        {{"@C.addfacet(1,8,4)", "@C.addfacet(1,9,4)", "undo", "undo", "redo", "@C.objects[6].name"},
         "@C.addfacet(1,8,4)\n@C.objects[6].name\n"},
        {{"@C.addfacet(1,8,4); @C.addfacet(9,8,4)", "@C.removeobject(9)", "nothing"}, ""},
        {{"@C.copyobjects(1)", "@C.paste(1,1)", "undo", "redo", "@C.copyobjects(2)"},
         "@C.copyobjects(1)\n@C.paste(1,1)\n@C.copyobjects(2)\n"},
        {{"@C.copyobjects(1)", "@C.paste(1,1)", "@C.copyobjects(2)", "undo", "redo"},
         "@C.copyobjects(1)\n@C.paste(1,1)\n@C.copyobjects(2)\n"},
        {{"@C.addfacet(1,8,4)", "@C.copyobjects(6)", "undo", "@C.paste(1,1)"},
         "@N.keepstate(n)\n@C.addfacet(1,8,4)\n@C.copyobjects(6)\n@N.returntostate(n)\n@C.paste(1,1)\n"},
        {{"@C.objects[1].startchange()", "@C.objects[1].length=7", "@C.objects[1].finishchange()", "undo"}, ""},
        {{"@S.objects[1].startchange()", "@S.objects[1].sizez=-1", "@S.objects[1].finishchange()"}, ""},
        {{"@S.addcuboid(2,9,9,0,0,1,1,1)", "@C.addfacet(1,8,4)", "undo"}, "@S.addcuboid(2,9,9,0,0,1,1,1)\n"},
    };
    for (const auto& [actions, log] : cases) {
        Begin();
        for (const std::string& action : actions) {
            // Undo and redo are always chosen in the circuit's window, so in the last case the
            // line for the structure has to stay.
            if (action == "undo" || action == "redo")
                Choose(*circuit, action == "undo" ? kCmdUndo : kCmdRedo);
            else
                Type(action);
        }
        // The numbers of kept states may differ from run to run and become "n", as in the table.
        // That keepstate and returntostate agree is left to the replay below.
        EXPECT_EQ(std::regex_replace(folder.Read("log.sct"), std::regex(R"(state\(\d+)"), "state(n"), WithPaths(log));
        ExpectSameAgain(testing::PrintToString(actions));
    }
}

/// Drags, sheets, menus, the clipboard, the project tree and the window of a waveguide.
TEST_F(Macro, KnowsWhatWasDoneByMouseInASessionWithNamesOfItsOwn) {
    Begin();
    const ktAppPlacedObject& cuboid = *structure->GetDevice()->GetObjectAt(2);
    const ktPlanPoint start = cuboid.GetPosition();
    CanvasUser user(*structure->GetCanvas());
    user.ShowFrom({0, 0}, 20);
    user.Click({12, 10});
    user.Drag({12, 10}, {15, 12});
    // Without a real move the replay would succeed with nothing to show.
    EXPECT_NE(cuboid.GetPosition(), start);

    {
        // The angle is entered as an expression. When w goes from 3 to 4 below, it goes from 30 to
        // 40, so a macro that held only the number would end differently.
        const InNextSheet sheet([](SheetUser& rows) { rows.Enter("Angle", "10*w"); });
        Choose(*structure, kCmdProperties);
    }
    Select(*circuit, {1});
    Choose(*circuit, kCmdCopy);
    Choose(*circuit, kCmdPaste);
    Choose(*circuit, kCmdPaste);
    Choose(*circuit, kCmdUndo);

    ktProjectNode& project = *circuit->GetDevice()->GetProjectNode()->getParent();
    EXPECT_TRUE(RunAddSubnode(&project, "rwguideNode", "Guide"));
    EXPECT_TRUE(RunOnNode(project.FindNode("S"), ".rename(\"The structure\")"));
    EXPECT_TRUE(RunOnNode(project.FindNode("V"), ".setvariable(w,4)"));
    auto& guide = OpenWindow<wgNodeFrame>("app.findnode(P).findnode(Guide)");
    Choose(guide, kWgIdUnsetMaterials);
    Choose(guide, kWgIdHide);

    // Both names were given before logging began, so a replay would not know them.
    EXPECT_THAT(folder.Read("log.sct"), AllOf(Not(HasSubstr("mine")), Not(HasSubstr("yours"))));
    ExpectSameAgain("by mouse");
}

/// A script's changes are no steps of the history, which would take back the whole bracket.
TEST_F(Macro, EndsABracketThatAScriptWasRefusedToEnd) {
    Begin();
    // The variable w is 3, so the size becomes 3 and the position 9 before -1 is refused.
    for (const char* statement :
         {"startchange()", "grading=2", "sizez=w", "positionz=w*3", "sizez=-1", "finishchange()"})
        ktAppBase::getCommandObj()->ExecuteFromRemote(WithPaths(std::string("@S.objects[1].") + statement).c_str());
    // Unlike the typed bracket in the table above, this one must stay in the log with its end, or
    // the replay would leave it open.
    EXPECT_THAT(folder.Read("log.sct"), HasSubstr("finishchange()"));
    ExpectSameAgain("a refused bracket");
}

TEST_F(Macro, SaysWhenItCannotFollowAnUndo) {
    Begin();
    // This undo needs a kept state in the log, because the copied facet stays on the clipboard.
    const auto addCopyAndUndo = [this] {
        Type("@C.addfacet(1,8,4)");
        Type("@C.copyobjects(6)");
        Choose(*circuit, kCmdUndo);
    };
    addCopyAndUndo();
    EXPECT_EQ(lines.warnings, "");
    folder.Write("log.sct", "app.wdir\n");  // without the state that it kept
    addCopyAndUndo();
    EXPECT_THAT(lines.warnings, HasSubstr("log.sct\" does not repeat the last undo"));
    // With no state to return to, both lines stay as they are, which is why the user has to be
    // warned.
    EXPECT_EQ(folder.Read("log.sct"), WithPaths("app.wdir\n@C.addfacet(1,8,4)\n@C.copyobjects(6)\n"));
}

/// A line that a user might type; many are refused.
std::string RandomLine(std::mt19937& random) {
    // Gives 1 to count, both included, as the indices of the scripts start at 1.
    const auto pick = [&](int count) { return std::to_string(random() % count + 1); };
    const auto place = [&] { return pick(39) + "," + pick(23); };
    // The circuit starts with five objects and the structure with two, so the higher indices are
    // refused until something has been added.
    const std::string object = "@C.objects[" + pick(6) + "]", shape = "@S.objects[" + pick(4) + "]";
    // Every line is built on each call, and only then is one drawn. Adding or removing an entry
    // therefore changes the stories of all seeds.
    const std::string lines[] = {
        "@C.addwgsection(1," + place() + ")",
        "@C.addfacet(" + pick(2) + "," + place() + ")",
        "@C.addlink(" + pick(4) + "," + pick(2) + "," + pick(4) + "," + pick(2) + ",1)",
        object + ".length=w*" + pick(9),
        object + ".setposition(" + place() + ")",
        "@C.removeobject(" + pick(7) + ")",
        "@C.copyobjects(" + pick(5) + ")",
        "@C.copyobjects(" + pick(5) + "," + pick(5) + ")",
        "@C.paste(" + pick(3) + ",0)",
        "@C.paste()",
        "@C.copyobjects(" + pick(5) + "); @C.paste(1,1)",
        "@C.copyobjects(" + pick(5) + "); @C.paste(1,1); @C.removeobject(99)",
        "@C.addfacet(1," + place() + "); @C.addfacet(9," + place() + ")",
        object + ".length=1+",
        object + ".name",
        object + ".startchange()",
        object + ".finishchange()",
        "Ref& x = " + object,
        "x.name=n" + pick(9),
        "app.findnode(P).findnode(V).setvariable(w," + pick(9) + ")",
        "@S.addcuboid(2," + place() + ",0,0,w,2,1)",
        shape + ".setsize(" + pick(9) + "," + pick(9) + ")",
        shape + ".setposition(" + place() + ")",
        shape + ".sizez=w",
        shape + ".angle=10*" + pick(9),
        "@S.removeobject(" + pick(6) + ")",
        "@S.copyobjects(" + pick(4) + ")",
        "@S.paste(" + pick(3) + ",1)",
        "@S.changeorder(" + pick(4) + "," + pick(4) + ")",
        "@S.addlockconstraint(" + pick(4) + "," + pick(9) + ")",
        "@S.addcartesianconstraint(1,0," + pick(4) + ",5," + pick(4) + "," + pick(9) + ")",
        "@S.addstackingconstraint(0,1," + pick(4) + "," + pick(4) + ")",
        "@S.removeconstraint(1)",
    };
    return lines[random() % std::size(lines)];
}

TEST_F(Macro, DoesAgainWhatWasTypedRefusedUndoneAndRedone) {
    for (unsigned seed = 1; seed <= 6 && !HasFailure(); ++seed) {
        Begin();
        std::mt19937 random(seed);
        std::string story;
        for (int i = 0; i < 120; ++i) {
            ktEditorFrame& frame = random() % 3 == 0 ? *structure : *circuit;
            // Half of the draws type a line, a third undo and a sixth redo. The 0 stands for
            // typing, so no command used here may have that number.
            const int command = std::array{0, 0, 0, int{kCmdUndo}, int{kCmdUndo}, int{kCmdRedo}}[random() % 6];
            if (command == 0) {
                story += RandomLine(random);
                // Types the line just added. In the first round rfind() finds nothing and returns
                // npos, and npos + 1 is 0, the start of the story.
                Type(story.substr(story.rfind('\n') + 1));
            } else if (IsEnabled(frame, command)) {
                story += (command == kCmdUndo ? "undo " : "redo ") + std::string(&frame == circuit ? "C" : "S");
                Choose(frame, command);
            } else {
                continue;
            }
            story += "\n";
        }
        // The clipboard is not part of the saved project. Pasting it at the end makes a difference
        // in its contents visible there.
        Type("@C.paste(1,2)");
        Type("@S.paste(1,2)");
        ExpectSameAgain("seed " + std::to_string(seed) + "\n" + story);
    }
}

}  // namespace
