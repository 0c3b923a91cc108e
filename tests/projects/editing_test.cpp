#include "common/files/ktpaths.h"
#include "common/parameters/ktnamespace.h"
#include "common/process/ktrun.h"
#include "projecttree.h"
#include "ui/projects/nodeclipboard.h"

using testing::HasSubstr;

namespace {

/// P(a(b)), saved; p, a and b name the nodes in statements.
class Editing : public ProjectTree {
protected:
    Editing() {
        Do("app.addsubnode(design,P); Ref& p = app.subnodes[1]; p.addsubnode(part,a); Ref& a = p.subnodes[1];"
           "a.addsubnode(oldpart,b); Ref& b = a.subnodes[1]; b.line = \"hello\"");
        Saved();
    }

    bool IsModified() { return At<ktProject>("P").getDirty(); }
};

TEST_F(Editing, AProjectIsBuiltSavedReopenedAndRearrangedByStatements) {
    const std::string file = InsertCtlChars(folder.File("a, \"b\"; (c).prj")).Str();
    Do("p.addsubnode(ktVariablesNode,v); p.subnodes[2].addvariable(x); p.subnodes[2].setvariable(x,\"max(2,3)\")");
    Do("p.savetofile(" + file + "); p.close()");
    ASSERT_EQ(Do("app.numsubnodes()"), "0");

    Do("app.openproject(" + file + ",R); Ref& r = app.subnodes[1]");
    Do("r.subnodes[2].cut(); r.subnodes[1].paste(moved); r.subnodes[1].subnodes[1].copy(); r.paste(\"b 2\")");
    Do("r.savetofile(); app.closeall(); app.openproject(" + file + ")");
    EXPECT_EQ(Outline(manager), "R(a(b moved) b 2)");
    EXPECT_EQ(At<Part>("R/b 2").line, "hello");
    EXPECT_EQ(Do("app.findnode(R/a/moved).getvariable(x)"), "3");
    EXPECT_TRUE(At("R/a/b").IsPrepared());
    EXPECT_EQ(lines.warnings, "");
}

TEST_F(Editing, EveryEditMarksTheProject) {
    for (const char* edit : {"a.addsubnode(part,c)", "b.rename(b)", "b.copy(); p.paste(d)", "b.cut()", "a.delete()"}) {
        Do(edit);
        EXPECT_TRUE(IsModified()) << edit;
        Saved();
        EXPECT_FALSE(IsModified());
    }
    EXPECT_EQ(Outline(manager), "P(d)");
}

TEST_F(Editing, ARefusedEditSaysWhyAndChangesNothing) {
    Add("/P/a", "part", "c");
    Saved();
    Do("b.copy()");
    const std::pair<const char*, const char*> cases[] = {
        {"p.addsubnode(nothing,x)", "node type \"nothing\" unknown"},
        {"p.addsubnode(design,x)", "child type Design not allowed\n"},
        {"app.addsubnode(part,x)", "child type Part not allowed\n"},
        {"p.addsubnode(part,a)", "name \"a\" is already in use.\n"},
        {"p.addsubnode(part,\"x=y\")", "invalid name \"x=y\"\n"},
        {"b.rename(c)", "name is already in use.\n"},
        {"b.rename(\"\")", "invalid name.\n"},
        {"p.paste(a)", "name \"a\" is already in use.\n"},
        {"p.paste(x/y)", "invalid name.\n"},
        {"app.paste(x)", "nothing on the clipboard can be pasted below"},
        {"p.findnode(a/x)", "could not find node \"a/x\"\n"},
        {"p.findorcreateview()", "unable to find or create view!\n"},
        {"p.filename = \"\"; p.savetofile()", "no filename specified\n"},
    };
    for (const auto& [statement, failure] : cases) {
        EXPECT_THAT(FailureOf(statement), HasSubstr(failure)) << statement;
    }
    EXPECT_EQ(Outline(manager), "P(a(b c))");
    EXPECT_FALSE(IsModified());
}

TEST_F(Editing, ALockedProjectCanOnlyBeCopiedFromAndPastedInto) {
    {
        const ktProjNodeLock lock(&At("P/a/b"));
        for (const char* refused : {"b.rename(x)", "b.cut()", "b.delete()", "p.close()", "app.closeall()"})
            EXPECT_THAT(FailureOf(refused), HasSubstr("while it is in use")) << refused;
        Do("b.copy(); p.paste(c)");
        EXPECT_EQ(Outline(manager), "P(a(b) c)");
    }
    Do("b.delete()");
    EXPECT_EQ(Outline(manager), "P(a c)");
}

TEST_F(Editing, AListenerCanRefuseRemovalAndClosing) {
    Add("", "design", "Q");
    EventSpy spy(manager.getEventNode(), [](ktEvent& event) {
        const bool asks = event.id == KTEVT_NODE_REMOVING || event.id == KTEVT_PROJECT_CLOSING;
        if (asks && event.data2) *static_cast<bool*>(event.data2) = false;
    });
    EXPECT_FALSE(At("P/a").Cut());
    EXPECT_FALSE(manager.ProjectCloseAll());
    EXPECT_EQ(Outline(manager), "P(a(b)) Q");
    EXPECT_TRUE(At("Q").CanEnPaste());
}

TEST_F(Editing, ANodeThatCannotBeCopiedWholeIsNotCut) {
    At<Part>("P/a/b").canWrite = false;
    EXPECT_THAT(FailureOf("p.cut()"), HasSubstr("Failed to write project node \"b\""));
    EXPECT_EQ(Outline(manager), "P(a(b))");
}

TEST_F(Editing, TheTreeHearsOfANewNodeWhenItIsPrepared) {
    std::vector<int> announced;
    EventSpy spy(manager.getEventNode(), [&](ktEvent& event) {
        if (event.id != KTEVT_NODE_ADDED && event.id != KTEVT_NODE_PASTED) return;
        EXPECT_TRUE(static_cast<ktProjectNode*>(event.data1)->IsPrepared());
        announced.push_back(event.id);
    });
    Do("p.addsubnode(part,c); a.copy(); p.paste(d)");
    EXPECT_THAT(announced, testing::ElementsAre(KTEVT_NODE_ADDED, KTEVT_NODE_PASTED));
}

TEST_F(Editing, APastedProjectHasItsOwnVariablesAndNoFileYet) {
    Do("p.addsubnode(ktVariablesNode,v); p.subnodes[2].addvariable(x); p.copy(); app.paste(Q)");
    Do("app.findnode(Q/v).setvariable(x,5)");
    EXPECT_EQ(Do("app.findnode(P/v).getvariable(x)"), "0");
    EXPECT_EQ(Do("app.findnode(Q/v).getvariable(x)"), "5");
    EXPECT_EQ(At<ktProject>("Q").getFilename(), sGetCWD() + "/");
}

TEST_F(Editing, AFailedPasteLeavesNoVariablesBehind) {
    for (const std::string& text :
         {Block("part(2.0)", "c", "text\n" + VariablesBlock("v", "x = 1\n")),
          PartBlock("c", "text\n" + VariablesBlock("v", "x = 1\n") + PartBlock("d", "fatal\n"))}) {
        TextBlock block;
        ktLoadIntoBlock(block, text);
        ktCopyBlockToLocalClipboard(block);
        EXPECT_THAT(FailureOf("p.paste(c)"),
                    testing::AnyOf(HasSubstr("problem pasting the new part."), HasSubstr("d is fatal")));
        EXPECT_EQ(Outline(manager), "P(a(b))");
        EXPECT_EQ(At("P").GetNameSpace()->FindVariable("x"), -1);
    }
}

TEST_F(Editing, TheCopiedNodeIsRememberedByItsPath) {
    Do("b.copy(); b.rename(c)");
    EXPECT_EQ(ktGetPrjNodeRefFromClipboard(), nullptr);
    Do("b.rename(b)");
    EXPECT_EQ(ktGetPrjNodeRefFromClipboard(), &At("P/a/b"));
}

TEST_F(Editing, AskingWhetherToPasteDoesNotSwallowARunsError) {
    Do("b.copy()");
    error.set("Kill pressed");
    running = 1;
    EXPECT_FALSE(At("P").CanEnPaste());
    running = 0;
    EXPECT_TRUE(error);
    EXPECT_FALSE(At("P").CanEnPaste());
    EXPECT_FALSE(error);
}

TEST_F(Editing, HelpNamesTheTypesThatCanBeAdded) {
    EXPECT_EQ(At("P").getPublishedElt("addsubnode", true).getDescription(),
              "( blocktype, newname ): add a new subnode; blocktype=part,ktVariablesNode");
    EXPECT_THAT(Do("help app"), testing::AllOf(HasSubstr("blocktype=design"), testing::Not(HasSubstr("rename"))));
}

}  // namespace
