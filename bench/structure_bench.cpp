// A structure of 10,000 shapes is opened (aim: 1 s), beside the bare reading of its file into a block; a polygon of
// 1,000 vertices is asked about a point (aim: 5 us), beside a sum of the angles under which its sides are seen; a
// section is cut through 10,000 rectangles (aim: 100 ms with its window), beside the bare arithmetic.

#include <benchmark/benchmark.h>

#include <numbers>
#include <random>

#include "common/geometry/vectors.h"
#include "editor/document/ktdevice.h"
#include "editor/layers/ktmasklayer.h"
#include "editor/placed/ktsection.h"
#include "editor/sections/maskcut.h"
#include "structure/paths/fspath.h"
#include "structure/paths/fspolygon.h"
#include "support/scriptedprogram.h"

namespace {

// Puts the given number of shapes into one device, five kinds in turn, 100 to a row. Shape 257 is
// of kind 257 % 5 = 2, a sinusoidal path, at 57, 2. Commands create them outside the timed loops,
// and Saved() comes last, when the structure is whole.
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
    // Fetched before the loop, so a pass only loads the text into a new TextBlock and builds no
    // shapes.
    const std::string text = program.Saved();
    for (auto _ : state) benchmark::DoNotOptimize(TextBlock().LoadBlock(text.c_str()));
}

/// Asks about points at random in and around a gear of 1,000 vertices.
void AskAboutPoints(benchmark::State& state, auto contains) {
    FsPolygon gear;
    // Ten vertices at radius 1, then ten at 0.9, in steps of 0.36 degrees: 50 teeth round the full
    // 360.
    for (int i = 0; i < 1000; ++i) gear.AddVertex(ktRotateDegrees({i % 20 < 10 ? 1 : 0.9, 0}, 0.36 * i));
    const std::vector<ktPlanPoint> vertices = gear.GetOutline(0);
    // The fixed seed gives both tests the same points in the same order, and the braces below fix
    // which coordinate is drawn first. Drawing the points is timed in both.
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
        // The angles carry a sign, so they add up to plus or minus 2 pi around a point inside and
        // cancel to 0 for one outside. For the centre of a square, four sides of pi / 2 make 2 pi.
        // The limit of pi lies midway, which leaves room for rounding, and std::abs allows for
        // either direction of the outline.
        double sum = 0;
        // Starts from the last vertex, so that the side that closes the outline is counted.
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
    // The points lie in the box of 20 by 4 given by the bend's length and offset.
    for (auto _ : state) benchmark::DoNotOptimize(bend.GetSignedDistance({20 * along(random), 4 * along(random)}));
}

/// 100 rows of 100 guides, turned by a few degrees. The cut runs along row 50.
class Guides : public ScriptedProgram {
public:
    static constexpr int kRows = 100, kPitch = 5;  // um
    static constexpr double kAngle = 3, kLength = 4, kWidth = 1;

    explicit Guides(const char* profile) {
        Do("p.addsubnode(FsDevice,S); Ref& n = p.findnode(S); Ref& d = n.device; d.setdimensions(-5,500,-5,500)");
        Do(ktFormat("Ref& m = d.objectlayers.layers[1]; m.profile=%s; m.profiletaperangle=10", profile).Str());
        // Guide 5003 is placed at 15, 250: column 3 of row 50, where the section is put below. A
        // length of 4 at a pitch of 5 keeps the guides apart.
        for (int i = 0; i < kRows * kRows; ++i)
            Do(ktFormat("d.addrectangle(1,%d,%d,%g,%g,%g)", kPitch * (i % kRows), kPitch * (i / kRows), kAngle, kLength,
                        kWidth)
                   .Str());
        Do(ktFormat("d.addsidesection(%d)", kPitch * kRows / 2).Str());
    }
    const ktSection& GetSection() {
        // The constructor adds the section last, so it is the last object; anything added after it
        // would be found here in its place.
        return dynamic_cast<const ktSection&>(*At<ktDevice>("n.device").GetObjects().back());
    }
};

void CutMaskLayer(benchmark::State& state, const char* profile) {
    Guides guides(profile);
    const ktSection& section = guides.GetSection();
    const ktDevice& document = *section.GetDevice();
    // Layer 1 is the one the rectangles were added to. The lookups stay outside the loop, so the
    // cut alone is timed, over the device's own range of -5 to 500.
    const auto& mask = dynamic_cast<const ktMaskLayer&>(*document.GetObjectLayer(1));
    for (auto _ : state)
        benchmark::DoNotOptimize(ktCutMaskLayer(document, mask, ktCutLine::Of(section), {-5, 500}, {0.5, 0.01}).size());
}

void BuildSectionStructure(benchmark::State& state) {
    Guides guides("1");
    // Takes the same 0.5 and 0.01 as CutMaskLayer, and profile 1, so it compares with the run on
    // upright walls.
    for (auto _ : state) benchmark::DoNotOptimize(guides.GetSection().BuildStructure(0.5, 0.01).columns.size());
}

/// Where the line meets each rectangle, by solving for its two pairs of sides.
void IntersectRectangles(benchmark::State& state) {
    // The positive root fits because an angle of 3 degrees has a positive sine. Both c and s are
    // divisors below, so kAngle must not become a multiple of 90.
    const double c = std::cos(Guides::kAngle * std::numbers::pi / 180), s = std::sqrt(1 - c * c);
    std::vector<std::pair<double, double>> stretches;
    for (auto _ : state) {
        // Keeps the capacity, so later passes can do without allocating.
        stretches.clear();
        for (int i = 0; i < Guides::kRows * Guides::kRows; ++i) {
            // The guide's place along the cut and its row's distance from it: guide 5003 gives z =
            // 15 and x = 0, guide 5103 gives z = 15 and x = 5. The 50.0 stands for the row of the
            // cut and must follow kRows / 2.
            const double z = Guides::kPitch * (i % Guides::kRows), x = Guides::kPitch * (i / Guides::kRows - 50.0);
            const auto [a, b] = std::minmax((-x * s - Guides::kLength / 2) / c, (-x * s + Guides::kLength / 2) / c);
            const auto [p, q] = std::minmax((-x * c - Guides::kWidth / 2) / -s, (-x * c + Guides::kWidth / 2) / -s);
            if (std::max(a, p) < std::min(b, q)) stretches.emplace_back(z + std::max(a, p), z + std::min(b, q));
        }
        std::ranges::sort(stretches);
        benchmark::DoNotOptimize(stretches.data());
    }
}

BENCHMARK(CloseAndOpen)->Arg(2500)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadFileIntoBlock)->Arg(10000)->Unit(benchmark::kMillisecond);
BENCHMARK(PolygonHitTest)->Unit(benchmark::kMicrosecond);
BENCHMARK(SumOfAngles)->Unit(benchmark::kMicrosecond);
BENCHMARK(DistanceToAnSBend)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(CutMaskLayer, UprightWalls, "1")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CutMaskLayer, SlopingWalls, "2")->Unit(benchmark::kMillisecond);
BENCHMARK(BuildSectionStructure)->Unit(benchmark::kMillisecond);
BENCHMARK(IntersectRectangles)->Unit(benchmark::kMillisecond);

}  // namespace
