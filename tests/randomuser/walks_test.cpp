// Random walks through all windows. A walk can be repeated, and cut down by leaving out steps. It prints each step:
//
//     KT_WALK="seed=7 steps=2000 omit=3,4,5" tools/with-display build/test/bin/randomuser_tests
//
// "node=C" stays with the windows of one node, and "display" sends real mouse and key events.

#include <gmock/gmock.h>

#include <map>
#include <sstream>

#include "editor/document/ktdevice.h"
#include "editor/nodes/kteditornode.h"
#include "randomuser.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "ui/application/ktapp.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/projects/ktproject.h"
#include "ui/projects/ktprojman.h"

namespace {

/// A project and a library with a node of every type, all of them filled.
class RandomWalks : public CircuitIn<RunningProgram>, public testing::TestWithParam<const char*> {
protected:
    RandomWalks() {
        AddWaveguides();
        AddCircuit();
        AddStructure();
        AddLibrary();
        Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,2);"
           "p.addsubnode(notesTB,Notes); p.addsubnode(scriptTB,Script); p.addsubnode(clgratingnode,Gratings)");
        Saved();
        folder.Write("junk.txt", "1 2 3\nbegin <nothing(1.0)> \"x\"\nend\n");
    }

    void AddWaveguides() {
        Do("p.addsubnode(slabwgNode,Slab); Ref& g = p.findnode(Slab); g.insertlayer(1); g.insertlayer(2);"
           "p.addsubnode(fwguideNode,Fibre); Ref& g = p.findnode(Fibre); g.layers[1].size=5; g.layers[1].nr11=1.47;"
           "p.addsubnode(mwguideNode,General); Ref& g = p.findnode(General); g.width=3; g.height=3;"
           "g.insertshape(1,rectangle,1.5,1.5); g.insertshape(2,ellipse,1,1); g.evlist.rvp.nx=30; g.evlist.rvp.ny=30");
    }

    void AddCircuit() {
        AddFabryPerotLaser(4);
        Do("i.enablecurrinst=0; Ref& e = i.elecsig.insert(RAMP,1); e.tw=10; e.usef1=1; e.f1=80; e.f2=60; "
           "t.totaltime=0.2");
    }

    void AddStructure() {
        Do("p.addsubnode(FsDevice,Structure); Ref& f = p.findnode(Structure)");
        for (const char* edit :
             {"setdimensions(-10,10,-5,5)", "physicallayers.addlayer()", "physicallayers.addlayer()",
              "physicallayers.layers[2].thickness=2", "objectlayers.add3dobjectlayer()", "addrectangle(1,0,0,0,4,2)",
              "addellipse(1,3,2,30,2,1)", "addcylinder(2,-4,0,0,0,2,1,1)", "addtext(1,-4,-3,0,Label,3,1,0.1,1)",
              "addsidesection(0)", "addgenericsection(0,0,30,8)", "addsensorzx(0,0,30,2,1)",
              "addgaussianexcitorzx(2,0,0,2,4)", "addlockconstraint(1,2)"})
            Do(std::string("f.device.") + edit);
    }

    void AddLibrary() {
        Do("app.addsubnode(VqBBLibProject,Lib); Ref& lib = app.findnode(Lib); lib.addsubnode(VqBB,Delay);"
           "Ref& b = lib.subnodes[1]; b.bbvariables.addbbvariable(Len,2); b.addsubnode(VqBBDevice,Inside);"
           "Ref& m = b.subnodes[1].vqbbdevice; m.addwgsection(1,4,0)");
    }

    static std::vector<std::string> Statements() {
        return {"app.subnodes",
                "app.subnodes[1].subnodes[3].delete()",
                "app.subnodes[1].subnodes[1].copy()",
                "app.subnodes[1].paste(Copy)",
                "app.subnodes[2].close()",
                "app.subnodes[1].close()",
                "app.openproject(p.prj)",
                "app.openproject(junk.txt)",
                "app.addsubnode(vqEditorProject,Other)",
                "app.subnodes[1].subnodes[2].rename(Renamed)",
                "Ref& x = app.subnodes[1].findnode(C).vqdevice; x.removeobject(1)",
                "Ref& x = app.subnodes[1].findnode(C).vqdevice; x.addwgsection(1,2,1); x.addfacet(1,3,3)",
                "Ref& x = app.subnodes[1].findnode(Structure).device; x.removeobject(1)",
                "Ref& x = app.subnodes[1].findnode(Structure).device; x.objectlayers.removelayer(2)",
                "app.subnodes[1].findnode(G).evlist.update()",
                "app.subnodes[1].findnode(G).removeslice(1)",
                "app.subnodes[1].findnode(C).tdcalculator.run()",
                "no such thing",
                "w = 3; w * 2"};
    }

    static std::vector<ktEditorNode*> Editors() {
        std::vector<ktEditorNode*> found;
        Collect(*ktProjectManager::getProjectManager(), found);
        return found;
    }
    static void Collect(ktProjectNode& parent, std::vector<ktEditorNode*>& found) {
        for (ktProjectNode* node : parent.getNodes()) {
            if (auto* editor = dynamic_cast<ktEditorNode*>(node)) found.push_back(editor);
            Collect(*node, found);
        }
    }

    /// The calculator's settings are not part of the history.
    static std::string RecordOf(const ktEditorNode& node) {
        FBuff text;
        node.GetDevice()->WriteBlock(text);
        const std::string record(text.Text());
        return record.substr(0, record.find("begin <td_calc"));
    }

    /// Undoes all that can be undone, which gives the document of the last check, and does it again.
    void CheckHistory(bool onlyHistoryChangesThem) {
        std::map<ktEditorNode*, std::string> records;
        for (ktEditorNode* node : Editors()) {
            const std::string present = RecordOf(*node);
            ktCommandManager& history = node->GetCommandManager();
            int steps = 0;
            for (; !error && history.CanUndo(); ++steps) history.Undo();
            if (onlyHistoryChangesThem && steps < ktCommandManager::kDefaultHistoryLimit && records_.contains(node)) {
                EXPECT_EQ(RecordOf(*node), records_[node]) << "after " << steps << " undone\n" << RandomUser::Story();
            }
            for (int step = 0; !error && step < steps; ++step) history.Redo();
            EXPECT_EQ(TakeError(), "") << RandomUser::Story();
            EXPECT_EQ(RecordOf(*node), present) << "after " << steps << " done again\n" << RandomUser::Story();
            history.TakeBaseCopy();
            records[node] = RecordOf(*node);
        }
        records_ = records;
    }

    /// Every project that is open is the same after it was saved, closed and opened.
    void CheckFiles() {
        ktNodeViewManager::getNodeViewManager()->ClearAllViews();
        const std::vector<std::string> before = SaveAll("before");
        Do("app.closeall()");
        for (std::size_t i = 1; i <= before.size(); ++i) Do("app.openproject(before" + std::to_string(i) + ".prj)");
        const std::vector<std::string> after = SaveAll("after");
        ASSERT_EQ(before.size(), after.size());
        for (std::size_t i = 0; i < before.size(); ++i) EXPECT_EQ(before[i], after[i]) << RandomUser::Story();
    }

    std::vector<std::string> SaveAll(const std::string& name) {
        std::vector<std::string> texts;
        for (int i = 1; i <= ktProjectManager::getProjectManager()->ProjectCount(); ++i) {
            const std::string file = name + std::to_string(i) + ".prj";
            Do("app.subnodes[" + std::to_string(i) + "].savetofile(" + file + ")");
            const std::string text = folder.Read(file);
            texts.push_back(text.substr(text.find("\nend\n") + 5));
        }
        return texts;
    }

    void Perform(const RandomUser::Walk& walk) {
        constexpr int kStepsBetweenChecks = 50;
        RandomUser user(walk, Statements(),
                        {"p.prj", "materials.mat", "junk.txt", "missing.txt", "new.txt", "new.prj"});
        for (int step = 0; step < walk.steps && !HasFailure(); step += kStepsBetweenChecks) {
            CheckHistory(!walk.node.empty());
            user.WalkTo(step + kStepsBetweenChecks);
        }
        CheckHistory(!walk.node.empty());
        CheckFiles();
    }

private:
    std::map<ktEditorNode*, std::string> records_;
};

RandomUser::Walk WalkFrom(const std::string& text) {
    RandomUser::Walk walk;
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        const std::string value = word.substr(word.find('=') + 1);
        if (word.starts_with("seed=")) walk.seed = std::stoi(value);
        if (word.starts_with("steps=")) walk.steps = std::stoi(value);
        if (word.starts_with("node=")) walk.node = value;
        if (word == "display") walk.throughDisplay = true;
        std::istringstream numbers(value);
        for (std::string number; word.starts_with("omit=") && std::getline(numbers, number, ',');)
            walk.omitted.insert(std::stoi(number));
    }
    return walk;
}

std::vector<const char*> Walks() {
    if (const char* wanted = std::getenv("KT_WALK")) return {wanted};
    return {"seed=1 steps=100", "seed=2 steps=50 node=C", "seed=3 steps=50 node=Structure"};
}

TEST_P(RandomWalks, LeaveDocumentsThatUndoRedoSaveAndReopen) {
    Perform(WalkFrom(GetParam()));
}

INSTANTIATE_TEST_SUITE_P(, RandomWalks, testing::ValuesIn(Walks()));

}  // namespace
