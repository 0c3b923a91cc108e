#include "wx/wglib/effidx/effidxoverlaps.h"

#include <utility>

#include "common/process/ktrun.h"
#include "wx/wglib/effidx/effidxfield.h"
#include "wx/wglib/effidx/wgeffidxengine.h"
#include "wx/wglib/engines/complexmath.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/modes/wgeval.h"

namespace {

struct SeparatedMode {
    EffIdxFamily family;
    bool lateralPlaneWave;
    double k0;
    Complex betaSquared;
    Complex beta;
    wgSwgModeR vertical;  // of the first slice
    wgSwgModeR lateral;
};

std::vector<SeparatedMode> Separate(std::span<const wgEval* const> modes, wgEffIdxEngineR& engine, const char* fault) {
    std::vector<SeparatedMode> result;
    for (const wgEval* mode : modes) {
        const std::optional<EffIdxSolution> solution = EffIdxSolution::From(*mode);
        if (!error && (!solution || engine.GetSlices(0).GetOrders() == 0)) CodeError(fault, __FILE__, __LINE__);
        if (error) break;
        const SliceModes& slices = engine.GetSlices(solution->verticalOrder);
        if (error) break;
        result.push_back({solution->family, solution->dimension == kEffIdx2DYZ, mode->ko(), mode->GetEvRaw(),
                          mode->getBeta(), slices.VerticalField(0, solution->family, solution->verticalOrder),
                          EffIdxField(slices, *solution).GetLateral()});
    }
    return result;
}

std::pair<Complex, Complex> Overlaps(const SeparatedMode& a, const SeparatedMode& b, double dx, double dy) {
    constexpr double kAtCutOff = 1e-6;
    if (wgAbs1(a.k0 * a.beta) < kAtCutOff || wgAbs1(b.k0 * b.beta) < kAtCutOff) return {};

    using EFFIDXCE::SlabModeOverlap;
    const bool planeWaves = a.lateralPlaneWave && b.lateralPlaneWave && a.family == b.family;
    const double forward =
        SlabModeOverlap(a.vertical, b.vertical, dy) * (planeWaves ? 1 : SlabModeOverlap(a.lateral, b.lateral, dx));
    const double backward =
        SlabModeOverlap(b.vertical, a.vertical, -dy) * (planeWaves ? 1 : SlabModeOverlap(b.lateral, a.lateral, -dx));
    const Complex norm = std::sqrt(a.betaSquared * a.beta) * std::sqrt(b.betaSquared * b.beta);
    const bool firstIsTE = a.family == EffIdxFamily::kQuasiTE;

    if (a.family != b.family) {
        const Complex mixed = (a.betaSquared * forward - b.betaSquared * backward) / norm;
        const double indexRatio = std::sqrt(a.lateral.layers.front().eps2 / b.lateral.layers.front().eps2);
        return firstIsTE ? std::pair(mixed * indexRatio, Complex()) : std::pair(Complex(), mixed / indexRatio);
    }
    const Complex ofA = a.betaSquared * b.beta * backward / norm, ofB = b.betaSquared * a.beta * forward / norm;
    return firstIsTE != planeWaves ? std::pair(-ofA, ofB) : std::pair(-ofB, ofA);
}

}  // namespace

void Calc1DOverlaps(std::span<const wgEval* const> modesA, std::span<const wgEval* const> modesB,
                    wgEffIdxEngineR& engineA, wgEffIdxEngineR& engineB, Matrix<Complex>& first, Matrix<Complex>& second,
                    double dx, double dy) {
    const int rows = std::ssize(modesA), columns = std::ssize(modesB);
    first.alloc(rows, columns);
    second.alloc(rows, columns);
    const std::vector<SeparatedMode> a = Separate(modesA, engineA, "EFFIDXCE::Calc1DOverlaps 1");
    const std::vector<SeparatedMode> b = Separate(modesB, engineB, "EFFIDXCE::Calc1DOverlaps 2");

    for (int i = 1; i <= rows; ++i) {
        for (int j = 1; j <= columns && !error; ++j) {
            if (WgSolverSettings.TracesEvaluations()) lprintf("ovelaps[%d,%d] :\n", i, j);
            std::tie(first(i, j), second(i, j)) = Overlaps(a[i - 1], b[j - 1], dx, dy);
            RunSignal::Spin();
        }
    }
}

void Calc1Doverlap(Complex& first, Complex& second, const wgEval& a, const wgEval& b, wgCalcEngine& engine) {
    first = second = 0;
    if (error) return;
    if (a.svp.IsComplex() && b.svp.IsComplex()) return error.set("complex engine not available\n.");
    auto* own = dynamic_cast<wgEffIdxEngineR*>(&engine);
    if (!own || wgSolverParmsDiffer(a.svp, b.svp)) return CodeError("Calc1Doverlap", __FILE__, __LINE__);

    own->SetCalcParms(a.svp);
    own->SetEval(a, wgCalcEngine::kWholeMode);
    own->Evaluate();
    Matrix<Complex> firsts, seconds;
    Calc1DOverlaps(std::array{&a}, std::array{&b}, *own, *own, firsts, seconds, 0, 0);
    first = firsts(1, 1);
    second = seconds(1, 1);
}
