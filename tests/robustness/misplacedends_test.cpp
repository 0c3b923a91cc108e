/*
 * Damages saved project text by dropping, doubling or shifting the line that ends a block, and
 * checks that no line vanishes without a word. One fixture writes a whole project file, opens it
 * and saves it again; the other reads damaged text straight into a node and writes it back. Both
 * compare the lines given with the lines returned, and count it as no loss when the damaged text
 * was refused.
 */
#include <algorithm>
#include <set>

#include "common/files/blocklines.h"
#include "common/files/textblock.h"
#include "robustness/nodetext.h"
#include "robustness/wholeprogram.h"
#include "ui/projects/ktprojman.h"

namespace {

/// The lines that `after` lacks, whatever their indents and their order.
std::string Missing(const Lines& before, const Lines& after) {
    // The lists are sorted because set_difference needs it, and it counts duplicates: with three
    // lines "end" before and two after, one "end" is reported.
    const auto sorted = [](Lines lines) {
        for (std::string& line : lines) line = Trimmed(line);
        std::ranges::sort(lines);
        return lines;
    };
    Lines missing;
    std::ranges::set_difference(sorted(before), sorted(after), std::back_inserter(missing));
    return Joined(missing);
}

// The position to counts after the line has been taken out, so it is the final index. With from 3
// and to 5 the lines at 4 and 5 move up and the end lands behind both.
Lines WithEndMoved(Lines lines, std::size_t from, std::size_t to) {
    const std::string end = lines[from];
    lines.erase(lines.begin() + from);
    lines.insert(lines.begin() + to, end);
    return lines;
}

/// Behind the end of the block that follows, or its own place when none does.
std::size_t BehindTheNext(const Lines& lines, std::size_t end) {
    int depth = 0;
    for (std::size_t i = end + 1; i < lines.size(); ++i) {
        // The depth counts from the level of the given end. Below zero the enclosing block has
        // closed, so no sibling follows; back at zero on a closing line, the sibling is complete.
        // For end, begin, x, end and a given end of 0 the result is 3.
        depth += ktNestingStep(lines[i]);
        if (depth < 0) break;
        if (depth == 0 && ktNestingStep(lines[i]) < 0) return i;
    }
    return end;
}

bool NamesTheLoss(const std::string& warnings) {
    return warnings.find("will not be saved") != warnings.npos;
}

class MisplacedEndsOfNodes : public ScriptedProject {
protected:
    /// Behind the block that has the time of saving.
    Lines SavedLines() {
        const std::string text = folder.Read("q.prj");
        return LinesOf(text.substr(text.find("\nend\n") + 5));
    }

    /// What is gone after opening and saving without a word about it.
    std::string Lost(const Lines& damaged) {
        Do("app.closeall()");
        lines.warnings.clear();
        folder.Write("q.prj", Joined(damaged));
        FailureOf("app.openproject(q.prj)");
        // With no project open nothing is saved over the damaged file, so its lines are all still
        // there.
        if (Do("app.numsubnodes()") == "0" || NamesTheLoss(lines.warnings)) return "";
        Do("app.subnodes[1].savetofile(q.prj)");
        return Missing(damaged, SavedLines());
    }
};

TEST_F(MisplacedEndsOfNodes, LoseNoLine) {
    for (const std::string type : {"ktVariablesNode", "notesTB", "scriptTB", "slabwgNode", "rwguideNode", "fwguideNode",
                                   "mwguideNode", "clgratingnode", "VqDevice", "FsDevice", "VqBB"}) {
        SCOPED_TRACE(type);
        const bool isBlock = type == "VqBB";
        Do("app.closeall(); app.addsubnode(" + std::string(isBlock ? "VqBBLibProject" : "vqEditorProject") + ",Q)");
        Do("Ref& q = app.subnodes[1]; q.addsubnode(" + type + ",A); q.addsubnode(" + (isBlock ? type : "notesTB") +
           ",N); q.savetofile(q.prj)");
        const Lines sound = SavedLines();
        // The exact match with two spaces passes over the ends of deeper blocks. Moved one place
        // back, this end shuts out the last line of its block; one place on, it takes in the line
        // that follows.
        const std::size_t end = std::ranges::find(sound, "  end") - sound.begin();

        Lines dropped = sound, doubled = sound;
        dropped.erase(dropped.begin() + end);
        doubled.insert(doubled.begin() + end, sound[end]);
        EXPECT_EQ(Lost(dropped), "");
        EXPECT_EQ(Lost(doubled), "");
        EXPECT_EQ(Lost(WithEndMoved(sound, end, end - 1)), "");
        EXPECT_EQ(Lost(WithEndMoved(sound, end, end + 1)), "");
        EXPECT_EQ(Lost(WithEndMoved(sound, end, BehindTheNext(sound, end))), "");
        EXPECT_THAT(lines.warnings, testing::HasSubstr("\"N\" stays in the project"));
    }
}

TEST_F(MisplacedEndsOfNodes, KeepTheObjectThatASectionOrALayerSwallows) {
    Do("app.closeall(); app.addsubnode(vqEditorProject,Q); Ref& q = app.subnodes[1]; q.addsubnode(VqDevice,A)");
    Do("Ref& d = q.subnodes[1].vqdevice; d.addwgsection(1,1,0); d.addfacet(1,3,0); q.savetofile(q.prj)");
    const Lines sound = SavedLines();
    const auto facet = std::ranges::find_if(sound, [](auto& line) { return line.find("begin <VqFacet") != line.npos; });
    const std::size_t end = facet - sound.begin() - 1;
    const Lines inSection = WithEndMoved(sound, end, BehindTheNext(sound, end));

    Lines inLayer = sound;
    const auto colour = std::ranges::find_if(inLayer, [](auto& line) { return line.find("// colour") != line.npos; });
    const auto begin = inLayer.begin() + end + 1;
    // Swaps two neighbouring stretches: the facet's block goes ahead of the colour line, and the
    // lines from there to the section's end follow it.
    std::rotate(colour, begin, inLayer.begin() + BehindTheNext(sound, end) + 1);

    for (const Lines& damaged : {inSection, inLayer}) {
        EXPECT_EQ(Lost(damaged), "");
        // Lost also returns nothing when a warning names a loss, so this rules that way out.
        EXPECT_THAT(lines.warnings, testing::Not(testing::HasSubstr("will not be saved")));
    }
}

class MisplacedEndsInNodes : public WholeProgram {
protected:
    // Reads into the node itself, so its content changes with each call. The error is reset lest
    // one refusal count against the next reading.
    static std::string Lost(ktProjectNode& node, const Lines& damaged) {
        TextBlock block;
        block.LoadBlock(Joined(damaged).c_str());
        const bool isRead = node.ReadTB(block) && !error;
        error.reset();
        return isRead ? Missing(damaged, LinesOf(TextOf(node))) : "";  // else its text is kept
    }

    /// Of each type of block the first.
    void TryEachType(ktProjectNode& node) {
        Lost(node, LinesOf(TextOf(node)));  // a shape is written in other words the first time
        const Lines sound = LinesOf(TextOf(node));
        ASSERT_EQ(Lost(node, sound), "");
        Lines open;
        for (std::size_t i = 0; i + 1 < sound.size(); ++i) {
            const int step = ktNestingStep(sound[i]);
            // Cut at the bracket, "begin <VqFacet(1.0)>" becomes "begin <VqFacet".
            if (step > 0) open.emplace_back(Trimmed(sound[i]).substr(0, Trimmed(sound[i]).find('(')));
            if (step >= 0) continue;
            const std::string type = open.back();
            open.pop_back();
            if (!done_.insert(type).second) continue;
            // An end right behind another begin or end has no plain line to shut out, so early
            // falls back to i and is skipped below.
            const std::size_t early = ktNestingStep(sound[i - 1]) == 0 ? i - 1 : i;
            for (const std::size_t place : {early, BehindTheNext(sound, i)}) {
                if (place == i) continue;
                lines.warnings.clear();
                const std::string lost = Lost(node, WithEndMoved(sound, i, place));
                EXPECT_TRUE(lost.empty() || NamesTheLoss(lines.warnings)) << type << " ends at " << sound[place] << "\n"
                                                                          << lost;
            }
        }
    }

private:
    // Shared by all nodes of the test, so a type tried in one is not tried again in the next.
    std::set<std::string> done_;
};

TEST_F(MisplacedEndsInNodes, LoseNoLine) {
    for (ktProjectNode* project : ktProjectManager::getProjectManager()->getNodes())
        for (ktProjectNode* node : List<ktProjectNode*>(project->getNodes())) TryEachType(*node);
}

}  // namespace
