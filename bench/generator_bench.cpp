// The grading-profile generator on a table of a million values, beside the C library scanning the same file.

#include <benchmark/benchmark.h>

#include <random>

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "structure/generator/profilegenerator.h"
#include "support/scratchfolder.h"

namespace {

// Writes a table of 1000 by 1000 random values to a scratch folder and times the generator's
// reading, size detection and full run on it, with a bare fscanf loop as the yardstick. Each
// benchmark makes its own table before its loop starts, so that cost is not measured.
constexpr int kSide = 1000;

struct MillionValues {
    MillionValues() {
        // The default seed makes the table the same in every run.
        std::mt19937 random;
        std::uniform_real_distribution<double> index(1, 3.5);
        std::string text;
        // Counting from one puts the line break after values 1000, 2000 and so on, and a space
        // after the others.
        for (int i = 1; i <= kSide * kSide; ++i)
            text += ktFormat("%.9g%c", index(random), i % kSide ? ' ' : '\n').View();
        settings.inputPath = folder.Write("table.txt", text);
        settings.outputPath = folder.File("table.prof2d");
        settings.rows = settings.columns = kSide;
    }

    // Declared before the settings, so it is destroyed after them.
    ScratchFolder folder;
    KtProfileFileGeneratorSettings settings;
};

void ReadTable(benchmark::State& state) {
    MillionValues input;
    for (auto _ : state) {
        input.settings.ForgetInput();
        KtProfileFileGeneratorSettings::Table table;
        input.settings.ReadTable(input.settings.inputPath, table);
    }
    if (error) state.SkipWithError(error.chars(true));
}

void ReadTable_Scanf(benchmark::State& state) {
    const MillionValues input;
    for (auto _ : state) {
        const FilePtr file(std::fopen(input.settings.inputPath, "r"));
        std::vector<double> values;
        // Ends at the end of the file or at the first text that is not a number. The vector grows
        // without a reserve, and that cost is included.
        for (double value = 0; std::fscanf(file.get(), "%lf", &value) == 1;) values.push_back(value);
        benchmark::DoNotOptimize(values.data());
    }
}

void DetectAtAKeystroke(benchmark::State& state) {
    MillionValues input;
    for (auto _ : state) {
        input.settings.DetectRows();
        input.settings.DetectColumns();
    }
}

void ReadAndWrite(benchmark::State& state) {
    MillionValues input;
    for (auto _ : state) {
        input.settings.ForgetInput();
        input.settings.Generate();
    }
    if (error) state.SkipWithError(error.chars(true));
}

BENCHMARK(ReadTable)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadTable_Scanf)->Unit(benchmark::kMillisecond);
BENCHMARK(DetectAtAKeystroke)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadAndWrite)->Unit(benchmark::kMillisecond);

}  // namespace
