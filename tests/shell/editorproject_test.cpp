#include "shell/shell.h"
#include "support/errors.h"
#include "support/userinput.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class EditorProject : public Shell {
protected:
    bool Open(std::string_view text) { return projects.ProjectOpen(folder.Write("p.prj", text)); }
    ktProjectNode& Project() { return *projects.getNodes()[1]; }

    std::vector<std::string> ChildNames() {
        std::vector<std::string> names;
        for (const ktProjectNode* child : Project().getNodes()) names.emplace_back(child->getName().View());
        return names;
    }

    CapturedLines lines;
};

TEST_F(EditorProject, NodesOfEveryTypeComeBackInTheirOrder) {
    Run("app.addsubnode(vqEditorProject,P)");
    for (const char* node : {"scriptTB,Sweep", "ktVariablesNode,V", "notesTB,Read me"})
        EXPECT_EQ(Run(std::string("app.subnodes[1].addsubnode(") + node + ")"), "RETVAL:\n");
    Run("app.subnodes[1].subnodes[2].addvariable(x); app.subnodes[1].subnodes[2].setvariable(x,1.5)");
    Run("app.subnodes[1].savetofile(" + folder.File("p.prj") + "); app.closeall()");

    ASSERT_TRUE(projects.ProjectOpen(folder.File("p.prj")));
    EXPECT_THAT(ChildNames(), ElementsAre("Sweep", "V", "Read me"));
    EXPECT_EQ(Run("app.subnodes[1].subnodes[2].getvariable(x)"), "RETVAL:1.5\n");
    EXPECT_THAT(lines.messages, HasSubstr("p.prj loaded successfully\n"));
}

TEST_F(EditorProject, TheOldSignatureIsReadAndANewerVersionRefused) {
    EXPECT_TRUE(Open("begin <ktEditorProject(1.0)> \"Old\"\nend\n"));
    EXPECT_STREQ(Project().getClassName(), "vqEditorProject");
    projects.ProjectCloseAll();

    EXPECT_FALSE(Open("begin <vqEditorProject(1.1)> \"New\"\nend\n"));
    EXPECT_EQ(projects.ProjectCount(), 0);
    EXPECT_THAT(lines.warnings, HasSubstr("p.prj failed to load\n"));
    error.reset();
}

TEST_F(EditorProject, NodesThatCannotBeLoadedAreReportedAndSavedAgain) {
    const MessageBoxes boxes;
    EXPECT_TRUE(Open(R"(begin <vqEditorProject(1.0)> "P"
  begin <hologram(1.0)> "Unknown"
    depth 3
  end
  begin <ktVariablesNode(1.0)> "V"
    x = 1
  end
  begin <ktVariablesNode(1.0)> "V"
    y = 2
  end
  begin <notesTB(7.0)> "Newer"
    hello
  end
end
)"));
    EXPECT_THAT(TakeError(), HasSubstr("Parts of the project could not be loaded"));
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("notesTB")));
    EXPECT_THAT(ChildNames(), ElementsAre("V"));
    for (const char* report : {"Unable to load project node \"Unknown\"", "Project node with name \"V\" already exists",
                               "Failed to load project node \"Newer\""})
        EXPECT_THAT(lines.warnings, HasSubstr(report));

    EXPECT_EQ(Run("app.subnodes[1].savetofile()"), "RETVAL:\n");
    for (const char* line : {"depth 3", "y = 2", "hello"}) EXPECT_THAT(folder.Read("p.prj"), HasSubstr(line));
}

TEST_F(EditorProject, ARemoteClientIsNotHeldUpByABox) {
    const MessageBoxes boxes;
    folder.Write("p.prj", "begin <vqEditorProject(1.0)> \"P\"\nbegin <notesTB(7.0)> \"Newer\"\nend\nend\n");
    EXPECT_THAT(Run("app.openproject(" + folder.File("p.prj") + ")"), HasSubstr("ERROR:Parts of the project"));
    EXPECT_THAT(boxes.texts, IsEmpty());
    EXPECT_THAT(lines.warnings, HasSubstr("notesTB"));
}

}  // namespace
