/*
 * Runs a laser circuit with one setting at a time turned absurd, and opens projects whose results
 * file has been damaged. The first test asserts nothing after its sound run: a crash, or a hang
 * that the alarm ends, is what fails it. The second demands in the end that the projects save as
 * they did before.
 */
#include <filesystem>

#include "common/files/ktfiles.h"
#include "robustness/damage.h"
#include "robustness/wholeprogram.h"
#include "support/scriptedcircuit.h"

namespace {

class AbsurdRuns : public CircuitIn<WholeProgram> {
protected:
    AbsurdRuns() {
        AddFabryPerotLaser(4);
        Do("Ref& r = i.elecsig.insert(RAMP,1); r.tw=1; r.usef1=1; r.f1=20; r.f2=40; t.totaltime=0.02");
        random.seed(FromEnvironment("KT_SEED", 1));
    }

    const int numRounds = FromEnvironment("KT_ROUNDS", 1);
};

// Run by hand, like the absurd statements.
TEST_F(AbsurdRuns, DISABLED_EndOrAreRefusedWhateverOneSettingIs) {
    const std::vector<std::string> values{"0",     "-1",  "1e308", "-1e308", "1e-320", "1000000", "2147483647",
                                          "1e-12", "0.5", "3",     "100",    "-7.5",   "1/0",     "sqrt(-1)"};
    std::vector<std::string> variables;
    for (const char* root : {"d", "t", "g"})
        for (const PublishedObject& object : PublishedTree(At<KTObject>(root), root, 2))
            for (const PublishedMember& member : object.members)
                if (member.type != kTypeFunction && member.type != kTypeObject && member.numDimensions == 0)
                    variables.push_back(object.path + "." + member.name);

    // Shows that the untouched circuit runs through; the later runs go by Run, which aborts them
    // at a tick.
    EXPECT_EQ(RunToItsEnd("t.run()"), "");
    for (int i = 0; i < 20 * numRounds; ++i) {
        const std::string& variable = OneOf(variables);
        // Kept to be put back after each try, so that absurd settings do not pile up; a variable
        // that cannot be read is passed over.
        std::string before;
        try {
            before = Do(variable);
        } catch (const std::exception&) {
            continue;
        }
        if (Run(variable + "=" + OneOf(values)).empty()) Run("t.run()");
        Run(variable + "=" + before);
    }
}

TEST_F(AbsurdRuns, DISABLED_ADamagedSideFileCostsNoMoreThanItsResults) {
    Do("t.run()");
    SaveAll();
    OpenAll();  // which turns a clockwise polygon round
    const std::vector<std::string> saved = SaveAll();
    const std::string results = folder.Read("1_prj.sta");
    ASSERT_GT(results.size(), 1000);
    for (int i = 0; i < 3 * numRounds; ++i) {
        folder.Write("1_prj.sta", DamagedBytes(results, random));
        OpenAll();
        Do("Ref& p = app.subnodes[1]; Ref& g = p.findnode(G)");
        NameCircuit();
        for (const char* question : {"g.evlist.list[1].neff()", "g.evlist.list[1].modedata.gammaE", "t.savestate()",
                                     "t.rundata.lifit.runfit()", "a.buildspectrum()", "t.run()"})
            Run(question);
    }
    // The loop saves no project, so the files opened here are still those of the last SaveAll.
    OpenAll();
    EXPECT_EQ(Difference(saved, SaveAll()), "");
}

}  // namespace
