/*
 * Throws random statements, plausible and absurd, at one object of each class, then checks that
 * what is left can be saved, opened and saved again with the same text. Targets come from the
 * published tree, are shuffled and worked off in batches; a member's type decides whether it is
 * called or else read, assigned or asked for help. Each batch starts from the whole projects that
 * the fixture keeps, and a failure prints the batch's statements with their outcomes.
 */
#include <filesystem>
#include <set>

#include "robustness/wholeprogram.h"

namespace {

/// One ends the program, one holds back the check of what follows, and opening replaces the others when they make no
/// sense.
const std::set<std::string> kLeftOut{"exit", "startchange", "solvid", "buff", "srctype", "pmlfactor"};

class AbsurdStatements : public WholeProgram {
protected:
    std::string Argument() {
        static const std::vector<std::string> kPlausible{"1", "2", "3", "0.5", "10", "0"};
        static const std::vector<std::string> kAbsurd{"",
                                                      "-1",
                                                      "1e308",
                                                      "-1e308",
                                                      "1e-320",
                                                      "nan",
                                                      "inf",
                                                      "-inf",
                                                      "2147483647",
                                                      "-2147483647",
                                                      "2147483648",
                                                      "1e12",
                                                      "1000000",
                                                      "-0.0",
                                                      "1/0",
                                                      "w",
                                                      "(",
                                                      ")",
                                                      "]",
                                                      "[1]",
                                                      "\"",
                                                      "\"\"",
                                                      "\"a, b; c // d\"",
                                                      "// x",
                                                      "\"ä€ 漢\"",
                                                      "\"\\\"\"",
                                                      "\"\\n\"",
                                                      "\"a\\nend\\nbegin <x(1.0)>\"",
                                                      "a b",
                                                      "app",
                                                      "app.subnodes[1]",
                                                      "..",
                                                      "%s%n",
                                                      "(1,2)",
                                                      "0x10",
                                                      "true",
                                                      "1e",
                                                      "--1",
                                                      "materials.mat",
                                                      std::string(3000, 'x'),
                                                      "\"" + std::string(70000, '(') + "\"",
                                                      "sqrt(-1)",
                                                      "1+",
                                                      "none.mat"};
        // Three draws in five are plausible, so a call with three arguments still has about one
        // chance in five (27 in 125) that all of them are.
        return Below(5) < 3 ? OneOf(kPlausible) : OneOf(kAbsurd);
    }

    std::string Call(const std::string& path, const PublishedMember& function) {
        std::vector<std::string> arguments(function.ArgumentNames().size());
        // One call in six gets a random number of arguments: for two names, anything from 0 to 4.
        // Only the size of the vector counts.
        if (Below(6) == 0) arguments.resize(Below(arguments.size() + 3));
        const std::vector<std::string> keywords = function.Keywords();
        std::string text;
        for (std::size_t i = 0; i < arguments.size(); ++i) {
            if (i > 0) text += ",";
            // A listed keyword fills the first place two times in three; otherwise that place gets
            // any argument, like the others.
            text += i == 0 && !keywords.empty() && Below(3) ? OneOf(keywords) : Argument();
        }
        return path + "(" + text + ")";
    }

    std::string Statement(const std::string& object, const PublishedMember& member) {
        std::string path = object + "." + member.name;
        if (member.type == kTypeFunction) {
            const std::string call = Call(path, member);
            // Three cases in twelve go on to use the result, through r, s or a member of it. The
            // test deletes r and s before it saves.
            switch (Below(12)) {
                case 0: return "Ref& r = " + call;
                case 1: return "Set s = " + call;
                case 2: return call + ".objtype";
                default: return call;
            }
        }
        // Each dimension goes without its index one time in eight, and an index given is 1 to 3
        // two times in three. For two dimensions "[2][1]", "[2]" or nothing at all may come out.
        for (int i = 0; i < member.numDimensions; ++i)
            if (Below(8)) path += "[" + (Below(3) ? std::to_string(1 + Below(3)) : Argument()) + "]";
        // Seven statements in ten assign. Whether the member is read only is not asked, so
        // assignments that ought to be refused are tried too.
        switch (Below(10)) {
            case 0: return path;
            case 1: return "help " + path;
            case 2: return "Ref& r = " + path;
            default: return path + " = " + Argument();
        }
    }
};

// Run by hand (--gtest_also_run_disabled_tests), since every newly published member leads the same seed elsewhere. Take
// another KT_SEED and more KT_ROUNDS to look for more, and a KT_BATCH of 1 to find the culprits.
TEST_F(AbsurdStatements, DISABLED_LeaveProjectsThatCanBeSavedAndOpened) {
    random.seed(FromEnvironment("KT_SEED", 1));
    const int numRounds = FromEnvironment("KT_ROUNDS", 1), batch = FromEnvironment("KT_BATCH", 200);

    const std::vector<std::string> whole = SaveAll();
    for (int round = 0; round < numRounds; ++round) {
        OpenWhole();
        // Holds paths and copies of the members instead of objects, since statements and reopening
        // can destroy an object before its turn comes.
        std::vector<std::pair<std::string, PublishedMember>> targets;
        for (const PublishedObject& object : Tree(1))
            for (const PublishedMember& member : object.members)
                if (!kLeftOut.contains(member.name)) targets.emplace_back(object.path, member);
        std::ranges::shuffle(targets, random);
        while (!targets.empty()) {
            std::string statements;
            // Targets are taken from the back, each once a round: 450 of them make batches of 200,
            // 200 and 50.
            for (int i = 0; i < batch && !targets.empty(); ++i, targets.pop_back()) {
                const std::string statement = Statement(targets.back().first, targets.back().second);
                statements += statement.substr(0, 200) + " -> " + Run(statement).substr(0, 200) + "\n";
            }
            Run("Del r; Del s");
            // SaveAll and OpenAll name files without a directory, so the folder must be the
            // current one again whatever the statements did.
            std::filesystem::current_path(folder.Path());
            lines.warnings.clear();
            try {
                // An exception from saving or opening is caught below, so it is reported with the
                // batch and the next batch still runs.
                const std::vector<std::string> texts = SaveAll();
                OpenAll();
                EXPECT_EQ(Difference(texts, SaveAll()), "") << statements;
            } catch (const std::exception& failure) {
                ADD_FAILURE() << statements << failure.what();
            }
            // Without this the next batch would start from what this one spoiled and be blamed for
            // it.
            OpenWhole();
        }
    }
}

}  // namespace
