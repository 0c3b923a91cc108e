#include <wx/textdlg.h>

#include <map>

#include "app/registrations.h"
#include "shell/shell.h"
#include "support/userinput.h"
#include "ui/mainwindow/commandids.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/projects/ktproject.h"
#include "ui/scripting/ktcommandobject.h"

using testing::HasSubstr;
using testing::Not;

namespace {

/// What a user may change in a new node of each type. Statements know the node as n.
const std::map<std::string, const char*> kEdits = {
    {"vqEditorProject", "n.addsubnode(notesTB,Inside)"},
    {"ktVariablesNode", "n.addvariable(x)"},
    {"ktNotesNode", "n.appendtext(Measured today)"},
    {"ktScriptNode", "n.appendtext(1+2)"},
    {"wgSlabWGNode", "n.insertlayer(1)"},
    {"RWGuideNode", "n.insertslice(1)"},
    {"FWGuideNode", "n.layers[1].size=1.5"},
    {"MWGuideNode", "n.width=1.5"},
    {"GratingDefNode", "n.gperiod=0.25"},
    {"VqDeviceNode", "n.vqdevice.addfacet(1,4,0)"},
    {"VqBBLibProject", "n.setversion(1.5)"},
    {"VqBB", "n.setsymbolsizez(2.5)"},
    {"VqBBDeviceNode", "n.vqbbdevice.addfacet(1,4,0)"},
    {"FsDeviceNode", "n.device.setdimensions(0,8,-2,2)"},
};

class NodeTypes : public Shell {
protected:
    /// Chooses a command of the node's menu in the project tree.
    void Choose(ktProjectNode& node, int id) {
        ktTreeViewManager& tree = *app.getTreeViewManager();
        tree.SelectNode(&node);
        wxCommandEvent command(wxEVT_MENU, id);
        tree.getProjectTreeCtrl()->ProcessWindowEvent(command);
    }

    ktProjectNode& AddTo(ktProjectNode& parent, const char* className) {
        const std::vector<ktMetaData*> offered = projects.getMetaDataTable().FindChildTypes(parent.getClassInfo());
        const auto isWanted = [&](const ktMetaData* type) { return type->nodeClass == FindClass(className); };
        const auto type = std::ranges::find_if(offered, isWanted);
        if (type == offered.end()) throw std::runtime_error("it is not offered");
        return *Newest(parent, kIdFirstAddSubnode + static_cast<int>(type - offered.begin()));
    }
    ktProjectNode& PasteInto(ktProjectNode& parent) { return *Newest(parent, wxID_PASTE); }

    /// A new node that takes nodes of this type.
    ktProjectNode& AddParentFor(const char* className) {
        for (const NodeType& type : ProgramNodeTypes())
            if (type.className == std::string_view(className) &&
                type.parents.front() != std::string_view("ktProjectManager"))
                return AddTo(AddParentFor(type.parents.front()), type.parents.front());
        return projects;
    }

    /// Without the first line, which has the name.
    static std::string TextOf(ktProjectNode& node) {
        TextBlock block;
        EXPECT_TRUE(node.WriteTB(block));
        return std::string(block.Text().substr(block.Text().find('\n')));
    }

private:
    ktProjectNode* Newest(ktProjectNode& parent, int command) {
        const int before = parent.getNodes().size();
        Choose(parent, command);
        if (std::ssize(parent.getNodes()) != before + 1) throw std::runtime_error("no node was added");
        return parent.getNodes()[before + 1];
    }

    ModalAnswers<wxTextEntryDialog> name_{[this](wxTextEntryDialog& dialog) {
        dialog.SetValue("Node " + std::to_string(++named_));
        return wxID_OK;
    }};
    int named_ = 0;
};

TEST_F(NodeTypes, EachCanBeAddedOpenedEditedSavedCopiedAndPasted) {
    for (const NodeType& type : ProgramNodeTypes()) {
        if (type.parents.empty()) continue;  // the root of all
        SCOPED_TRACE(type.typeName);
        ASSERT_TRUE(kEdits.contains(type.className)) << "a new type needs an edit for this test";
        ktProjectNode& node = AddTo(AddParentFor(type.className), type.className);
        EXPECT_EQ(app.getNodeViewManager()->ShowView(&node, true), *type.viewClass != 0);

        const std::string untouched = TextOf(node);
        Run("Ref& n = " + node.getCommandName().Str());
        EXPECT_THAT(Run(kEdits.at(type.className)), Not(HasSubstr("ERROR")));
        const std::string edited = TextOf(node);
        EXPECT_NE(edited, untouched);

        Choose(node, wxID_COPY);
        EXPECT_EQ(TextOf(PasteInto(AddParentFor(type.className))), edited);

        const KTString path = getRelativePathName(&node, &projects);
        node.getRootProject()->setFilename(folder.File("saved").c_str());
        Choose(node, kIdSaveProject);
        projects.ProjectCloseAll();
        ASSERT_TRUE(projects.ProjectOpen(folder.File("saved").c_str()));
        EXPECT_EQ(TextOf(*projects.FindNode(path)), edited);
        projects.ProjectCloseAll();
    }
}

}  // namespace
