#include <algorithm>
#include <set>
#include <sstream>

#include "common/files/blocklines.h"
#include "robustness/wholeprogram.h"

namespace {

using Lines = std::vector<std::string>;

Lines LinesOf(const std::string& text) {
    std::istringstream in(text);
    Lines lines;
    for (std::string line; std::getline(in, line);) lines.push_back(line);
    return lines;
}

std::string Joined(const Lines& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + "\n";
    return text;
}

std::multiset<std::string> WordsOf(const std::string& text) {
    std::multiset<std::string> words;
    for (const std::string& line : LinesOf(text)) words.emplace(Trimmed(line));
    return words;
}

std::size_t IndentOf(const std::string& line) {
    return line.find_first_not_of(' ');
}

class MisplacedEnds : public WholeProgram {
protected:
    /// The lines that are gone after opening and saving without a word about it; empty for a file that is refused.
    std::string Lost(const std::string& file, const std::string& damaged) {
        Do("app.closeall()");
        lines.warnings.clear();
        folder.Write(file, damaged);
        FailureOf("app.openproject(" + file + ")");
        if (Do("app.numsubnodes()") == "0") return "";
        if (lines.warnings.find("will not be saved") != std::string::npos) return "";
        Do("app.subnodes[1].savetofile(" + file + ")");
        std::multiset<std::string> before = WordsOf(damaged), after = WordsOf(folder.Read(file));
        std::string lost;
        std::vector<std::string> gone;
        std::ranges::set_difference(before, after, std::back_inserter(gone));
        for (const std::string& line : gone) lost += line + "\n";
        return lost;
    }

    /// The file's text behind the block that has the time of saving.
    std::string ProjectIn(const std::string& file) {
        const std::string text = folder.Read(file);
        return text.substr(text.find("\nend\n") + 5);
    }
};

TEST_F(MisplacedEnds, LoseNoLine) {
    for (const std::string& name : std::vector(Files())) {
        // A shape is written in other words the first time.
        Lost("sound" + name, folder.Read(name));
        const Lines sound = LinesOf(ProjectIn("sound" + name));
        ASSERT_EQ(Lost("damaged" + name, Joined(sound)), "");

        std::set<std::string> tried;  // of the blocks inside nodes, one of each type
        std::vector<std::string> open;
        for (std::size_t i = 0; i < sound.size(); ++i) {
            const int step = ktNestingStep(sound[i]);
            if (step > 0) open.emplace_back(Trimmed(sound[i]).substr(0, Trimmed(sound[i]).find('(')));
            if (step >= 0) continue;
            const std::string type = open.back();
            open.pop_back();
            if (open.empty() || (open.size() > 1 && !tried.insert(type).second)) continue;

            const auto nextEnd = std::find_if(sound.begin() + i + 1, sound.end(), [&](const std::string& line) {
                return ktNestingStep(line) < 0 && IndentOf(line) <= IndentOf(sound[i]);
            });
            Lines early = sound, behind = sound;
            std::swap(early[i - 1], early[i]);
            std::rotate(behind.begin() + i, behind.begin() + i + 1, behind.begin() + (nextEnd - sound.begin()) + 1);
            std::vector<std::pair<const char*, Lines>> variants{{"early", early}, {"behind the next", behind}};
            if (open.size() == 1) {
                Lines dropped = sound, doubled = sound, late = sound;
                dropped.erase(dropped.begin() + i);
                doubled.insert(doubled.begin() + i, sound[i]);
                std::swap(late[i], late[i + 1]);
                variants.insert(variants.end(), {{"dropped", dropped}, {"doubled", doubled}, {"late", late}});
            }
            for (const auto& [how, damaged] : variants)
                EXPECT_EQ(Lost("damaged" + name, Joined(damaged)), "") << how << " in " << name << ": " << type;
        }
    }
}

TEST_F(MisplacedEnds, KeepNotesBehindEachKindOfNode) {
    for (const std::string type : {"ktVariablesNode", "notesTB", "scriptTB", "slabwgNode", "rwguideNode", "fwguideNode",
                                   "mwguideNode", "clgratingnode", "VqDevice", "FsDevice"}) {
        Do("app.closeall(); app.addsubnode(vqEditorProject,Q); Ref& q = app.subnodes[1]; q.addsubnode(" + type + ",A)");
        Do("q.addsubnode(notesTB,N); q.subnodes[2].appendtext(\"as grown\"); q.savetofile(q.prj)");
        std::string text = ProjectIn("q.prj");
        const std::string end = "  end\n", notes = "  begin <notesTB(1.0)> \"N\"\n    >as grown\n" + end;
        const std::size_t at = text.find(end + notes);
        ASSERT_NE(at, text.npos);
        text.replace(at, end.size() + notes.size(), notes + end);
        EXPECT_EQ(Lost("q.prj", text), "") << type;
        EXPECT_THAT(lines.warnings, testing::HasSubstr("\"N\" stays in the project")) << type;
    }
}

}  // namespace
