// Reading a project of 50 MB into its blocks should take less than twice a plain read and line split.

#include <benchmark/benchmark.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <vector>

#include "common/files/ktfiles.h"
#include "common/files/textblock.h"

namespace {

// Builds a large nested project in memory, saves it once to a temporary file, and times reading it
// back as blocks against a plain read with a line split. Building the blocks is timed separately,
// without the disk. The signatures are shared by writer and reader, since each block is checked
// against its own on the way in.
constexpr std::size_t kFileSize = 50'000'000;
constexpr TBlockSig kProject{"project", 1, 0}, kNode{"node", 1, 0}, kElement{"element", 1, 0};

/// A project of nodes, each of 100 elements with 20 lines.
TextBlock MakeProject() {
    TextBlock element, node, project;
    element.StartWrite(kElement, "section");
    for (int line = 0; line < 20; ++line) element.writeline("%f %d // length and number of steps", 1.37 * line, line);
    element.EndWrite();
    node.StartWrite(kNode, "circuit");
    for (int i = 0; i < 100; ++i) node.Append(element);
    node.EndWrite();
    // Whole nodes are appended until the size is reached, so the project overshoots it by less
    // than one node before it is closed.
    project.StartWrite(kProject);
    while (project.getLen() < kFileSize) project.Append(node);
    project.EndWrite();
    return project;
}

const char* ProjectPath() {
    // Made at the first call and kept until the program ends, so the readers share one file and
    // its writing stays out of their loops.
    static const struct File {
        File() { MakeProject().SaveFile(path); }
        ~File() { std::remove(path); }
        // Initialised before the constructor's body runs, so SaveFile already has the name.
        KTString path = ktGetTempFileName("bench");
    } file;
    return file.path;
}

void PlainReadAndLineSplit(benchmark::State& state) {
    const char* path = ProjectPath();
    for (auto _ : state) {
        std::string text(std::filesystem::file_size(path), '\0');
        std::ifstream(path, std::ios::binary).read(text.data(), std::ssize(text));
        // The views point into `text` and copy nothing. Characters after the last line break would
        // not be counted as a line.
        std::vector<std::string_view> lines;
        for (std::size_t start = 0, end; (end = text.find('\n', start)) != text.npos; start = end + 1)
            lines.emplace_back(&text[start], end - start);
        benchmark::DoNotOptimize(lines.data());
    }
}
BENCHMARK(PlainReadAndLineSplit)->Unit(benchmark::kMillisecond);

/// Cuts out the blocks of all three levels and, with the argument 1, also fetches every line of the innermost.
void ReadIntoBlocks(benchmark::State& state) {
    const char* path = ProjectPath();
    for (auto _ : state) {
        FBuff file;
        file.LoadFile(path);
        TextBlock project, node, element;
        if (!project.LoadBlock(file) || !project.CheckStartRead(kProject)) return state.SkipWithError("unreadable");
        while (node.LoadBlock(project) && node.CheckStartRead(kNode))
            while (element.LoadBlock(node) && element.CheckStartRead(kElement))
                while (state.range(0) && !element.EOB()) benchmark::DoNotOptimize(element.gets());
    }
}
// The difference between the two arguments is the cost of fetching the lines.
BENCHMARK(ReadIntoBlocks)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void WriteBlocks(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(MakeProject().getLen());
}
BENCHMARK(WriteBlocks)->Unit(benchmark::kMillisecond);

}  // namespace
