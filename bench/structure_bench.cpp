// A structure of 10,000 shapes is opened (aim: 1 s), beside the bare reading of its file into a block; a polygon of
// 1,000 vertices is asked about a point (aim: 5 us), beside a sum of the angles under which its sides are seen.

#include <benchmark/benchmark.h>

#include <numbers>
#include <random>

#include "common/geometry/vectors.h"
#include "structure/paths/fspath.h"
#include "structure/paths/fspolygon.h"
#include "support/scriptedprogram.h"

namespace {

class StructureProgram : public ScriptedProgram {
public:
    explicit StructureProgram(const benchmark::State& state) {
        constexpr const char* kShapes[][2] = {{"addrectangle", "1,0.5"},
                                              {"addellipse", "1,0.5"},
                                              {"addsinusoidalpath", "1,0.3,0.2,0.2,5,0"},
                                              {"addarc", "0.5,90,0.2"},
                                              {"addpolygon", "0,0,1,0,1,1,0.5,0.5,0,1"}};
        Do("p.addsubnode(FsDevice,S); Ref& n = p.findnode(S); Ref& d = n.device");
        for (int i = 0; i < state.range(); ++i) {
            const auto& [command, sizes] = kShapes[i % std::size(kShapes)];
            Do(ktFormat("d.%s(1,%d,%d,0,%s)", command, i % 100, i / 100, sizes).Str());
        }
        Saved();
    }
};

void CloseAndOpen(benchmark::State& state) {
    StructureProgram program(state);
    for (auto _ : state) program.Open();
}

void ReadFileIntoBlock(benchmark::State& state) {
    StructureProgram program(state);
    const std::string text = program.Saved();
    for (auto _ : state) benchmark::DoNotOptimize(TextBlock().LoadBlock(text.c_str()));
}

/// Asks about points at random in and around a gear of 1,000 vertices.
void AskAboutPoints(benchmark::State& state, auto contains) {
    FsPolygon gear;
    for (int i = 0; i < 1000; ++i) gear.AddVertex(ktRotateDegrees({i % 20 < 10 ? 1 : 0.9, 0}, 0.36 * i));
    const std::vector<ktPlanPoint> vertices = gear.GetOutline(0);
    std::mt19937 random(26);
    std::uniform_real_distribution across(-1.0, 1.0);
    for (auto _ : state) benchmark::DoNotOptimize(contains(gear, vertices, {across(random), across(random)}));
}

void PolygonHitTest(benchmark::State& state) {
    AskAboutPoints(
        state, [](const FsPolygon& gear, const auto&, ktPlanPoint point) { return gear.ContainsLocal(point, 0.005); });
}

void SumOfAngles(benchmark::State& state) {
    AskAboutPoints(state, [](const FsPolygon&, const std::vector<ktPlanPoint>& vertices, ktPlanPoint point) {
        double sum = 0;
        ktPlanPoint before = ktGetVector(point, vertices.back());
        for (const ktPlanPoint& vertex : vertices) {
            const ktPlanPoint now = ktGetVector(point, vertex);
            sum += std::atan2(ktCross(before, now), ktDot(before, now));
            before = now;
        }
        return std::abs(sum) > std::numbers::pi;
    });
}

/// A section asks this for every sample of a wall that is not upright.
void DistanceToAnSBend(benchmark::State& state) {
    FsSinusoidalPath bend;
    bend.SetLengthOffset(20, 4);
    std::mt19937 random(26);
    std::uniform_real_distribution along(0.0, 1.0);
    for (auto _ : state) benchmark::DoNotOptimize(bend.GetSignedDistance({20 * along(random), 4 * along(random)}));
}

BENCHMARK(CloseAndOpen)->Arg(2500)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadFileIntoBlock)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(PolygonHitTest)->Unit(benchmark::kMicrosecond);
BENCHMARK(SumOfAngles)->Unit(benchmark::kMicrosecond);
BENCHMARK(DistanceToAnSBend)->Unit(benchmark::kMicrosecond);

}  // namespace
