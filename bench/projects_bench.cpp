/*
 * Times how a project file is opened, closed and saved, beside reading its lines with the standard
 * library. A text generator, given as a template argument, makes the content; Workspace writes it
 * to a temporary file and registers the node classes, so that the project manager can build the
 * tree through Folder::ReadTB. Saving goes the other way through Folder::WriteTB. Workspace has to
 * exist before a project is opened and removes the file at its end.
 */
#include <benchmark/benchmark.h>

#include <cstdio>
#include <fstream>

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/files/replacefile.h"
#include "ui/projects/ktprojman.h"
#include "ui/projects/ktvariablesnode.h"

namespace {

constexpr TBlockSig kFolderSig{"folder", 1, 0};

/// A project, or a node inside one: lines that start with a digit, then children.
class Folder : public ktProject {
    KT_DECLARE_CLASS(Folder)
public:
    bool ReadTB(TextBlock& block) override {
        if (!block.CheckStartRead(kFolderSig)) return false;
        while (std::isdigit(block.Text()[block.getPosn()])) lines_.emplace_back(block.gets());
        // The loop above stops in front of the first line without a leading digit, a child's
        // "begin" or the closing "end", so the children are read from there.
        CreateChildNodes(block);
        return true;
    }

    bool WriteTB(TextBlock& block) override {
        block.StartWrite(kFolderSig, getName());
        // Lines go before children, the order in which ReadTB expects them.
        for (const std::string& line : lines_) block.Append(line);
        const bool written = WriteChildNodes(block);
        block.EndWrite();
        return written;
    }

private:
    std::vector<std::string> lines_;
};
KT_IMPLEMENT_CLASS(Folder, ktProject)

std::string FolderText(int number, const std::string& body) {
    return "begin <folder(1.0)> \"node " + std::to_string(number) + "\"\n" + body + "end\n";
}

std::string ManyVariables() {
    std::string text = "begin <ktVariablesNode(1.0)> \"v\"\nx0 = 1.55\n";
    // Each variable needs the one before it: x2 = x1*1.0001 + sin(2) needs x1, which needs x0, and
    // so on in a chain of 20,000.
    for (int i = 1; i < 20'000; ++i) text += ktFormat("x%d = x%d*1.0001 + sin(%d)\n", i, i - 1, i).Str();
    return FolderText(0, text + "end\n");
}

/// 50 MB in 5,000 nodes of 200 lines.
std::string MuchText() {
    std::string lines, nodes;
    // 50 bytes with its line end, so 200 lines in 5,000 nodes make the 50 MB. ReadTB recognises
    // the line by its leading digit.
    for (int i = 0; i < 200; ++i) lines += "1.550000 3.200000 0.001000 42 // lambda neff loss\n";
    for (int i = 0; i < 5'000; ++i) nodes += FolderText(i, lines);
    return FolderText(0, nodes);
}

/// A project manager and a project file.
struct Workspace {
    explicit Workspace(const std::string& text) {
        // Folder is listed as a parent for both classes, itself included, since the texts nest
        // folders in a folder.
        const ktClassInfo* const parents[] = {Folder::getStaticClassInfo(), nullptr};
        for (const auto& [nodeClass, sig] :
             {std::pair(Folder::getStaticClassInfo(), kFolderSig),
              std::pair(ktVariablesNode::getStaticClassInfo(), ktVariablesNode::getTextBlockSignature())}) {
            manager.getMetaDataTable().AddNode(
                std::make_unique<ktMetaData>(nodeClass, parents, nullptr, nullptr, sig, sig.type, 0, ""));
        }
        SetPrintHook([](int, const char*) {});
        ReplaceFile(path, text);
    }
    ~Workspace() { std::remove(path); }

    ktProjectManager manager;
    const KTString path = ktGetTempFileName("project");
};

template <auto Text>
void OpenAndClose(benchmark::State& state) {
    Workspace workspace(Text());
    for (auto _ : state) {
        // error is checked as well as the result, so an open that returns true but leaves an error
        // also counts as failed.
        if (!workspace.manager.ProjectOpen(workspace.path) || error) state.SkipWithError(error.chars(true));
        workspace.manager.ProjectCloseAll();
    }
}
BENCHMARK(OpenAndClose<ManyVariables>)->Unit(benchmark::kMillisecond);
BENCHMARK(OpenAndClose<MuchText>)->Unit(benchmark::kMillisecond);

template <auto Text>
void Save(benchmark::State& state) {
    Workspace workspace(Text());
    workspace.manager.ProjectOpen(workspace.path);
    ktProject* project = workspace.manager.FindNodeByFilename(workspace.path);
    for (auto _ : state)
        if (!project || !project->SaveToFile(workspace.path)) state.SkipWithError(error.chars(true));
}
BENCHMARK(Save<ManyVariables>)->Unit(benchmark::kMillisecond);
BENCHMARK(Save<MuchText>)->Unit(benchmark::kMillisecond);

template <auto Text>
void ReferenceReadLines(benchmark::State& state) {
    // No project is opened here; the workspace only supplies the file.
    const Workspace workspace(Text());
    for (auto _ : state) {
        std::ifstream file(workspace.path.Str());
        std::vector<std::string> lines;
        for (std::string line; std::getline(file, line);) lines.push_back(line);
        benchmark::DoNotOptimize(lines.data());
    }
}
BENCHMARK(ReferenceReadLines<ManyVariables>)->Unit(benchmark::kMillisecond);
BENCHMARK(ReferenceReadLines<MuchText>)->Unit(benchmark::kMillisecond);

}  // namespace
