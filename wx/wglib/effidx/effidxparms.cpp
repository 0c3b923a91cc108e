#include "wx/wglib/effidx/effidxparms.h"

#include <algorithm>
#include <cstring>

#include "common/commands/ktcommand.h"
#include "common/text/numbertext.h"
#include "wx/wglib/effidx/wgeffidxengine.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/modes/wgeval.h"
#include "wx/wglib/slab/slabsolver.h"

namespace {

// The two blocks of ints in a mode, as state files hold them. A double takes two.

#pragma pack(push, 4)
struct FirstBlock {
    int dimension;
    int walls[4][wgBCpars::kDataSize];  // left, right, bottom, top
    double mixing[2];
    double peak;
};
#pragma pack(pop)
static_assert(sizeof(FirstBlock) == 27 * sizeof(int));

struct SecondBlock {
    int verticalOrder;
    int family;
    int firstLayer;
    int lastLayer;
};

template <class Block>
void Pack(Array1d<int>& numbers, const Block& block) {
    numbers.alloc(1, sizeof block / sizeof(int));
    std::memcpy(numbers.begin(), &block, sizeof block);
}

template <class Block>
Block Unpack(const Array1d<int>& numbers) {
    Block block;
    std::memcpy(&block, numbers.begin(), sizeof block);
    return block;
}

bool HasBlocks(const wgEval& mode) {
    return solverid::EngineKey(mode.svp.solvid) == solverid::kEffectiveIndex &&
           mode.solutionData.get_dim() * sizeof(int) == sizeof(FirstBlock) &&
           mode.solutionData2.get_dim() * sizeof(int) == sizeof(SecondBlock);
}

void NormaliseParms(wgSolverParms& parms, bool oneDimensional) {
    int dimension;
    wgRWGGenParms gen;
    if (!SolverParms2EFFIDX(parms, dimension, gen)) {
        dimension = kEffIdx3D;
        gen.SetDefaults();
    }
    EFFIDX2SolverParms(parms, oneDimensional ? kEffIdx2DXZ : dimension, gen);
}

CheckSum ParmsCheckSum(const wgSolverParms& parms) {
    int dimension;
    wgRWGGenParms gen;
    SolverParms2EFFIDX(parms, dimension, gen);

    CheckSum sum;
    sum.Append(parms.lambda.GetValue());
    for (const int value :
         {parms.solvid, dimension, gen.resx, gen.resy, gen.segx, gen.segy, gen.genMode, gen.nxHint, gen.nyHint})
        sum.Append(value);
    return sum;
}

void PublishParms(wgEval& mode) {
    if (!HasBlocks(mode)) return;
    mode.PublishVar("dimension", mode.solutionData[1], "dimension used (1d horiz, 1d vert, 2d)", kReadOnly);
    mode.PublishVar("vord", mode.solutionData2[1], "vertical order", kReadOnly);
}

KTString DescribeParms(const wgEval& mode) {
    constexpr std::array kDimensionNames{"3D", "2D-XZ", "2D-YZ"};
    const EffIdxSolution solution = EffIdxSolution::From(mode).value_or(EffIdxSolution());
    const auto& [left, right, bottom, top] = solution.walls;
    return ktFormat("       lhsBC: %s\n       rhsBC: %s\n       topBC: %s\n       botBC: %s\n   dimension: %s\n",
                    left.GetDescription().Chars(), right.GetDescription().Chars(), top.GetDescription().Chars(),
                    bottom.GetDescription().Chars(), kDimensionNames[solution.dimension]);
}

bool IsDimension(int value) {
    return value >= kEffIdx3D && value <= kEffIdx2DYZ;
}

}  // namespace

std::optional<EffIdxSolution> EffIdxSolution::From(const wgEval& mode) {
    if (!HasBlocks(mode)) return std::nullopt;
    const auto first = Unpack<FirstBlock>(mode.solutionData);
    const auto second = Unpack<SecondBlock>(mode.solutionData2);

    EffIdxSolution solution;
    solution.dimension = first.dimension;
    solution.family = static_cast<EffIdxFamily>(second.family);
    solution.verticalOrder = second.verticalOrder;
    if (!IsDimension(first.dimension) || second.verticalOrder < 1 || second.verticalOrder > kMostSlabModes ||
        (solution.family != EffIdxFamily::kQuasiTE && solution.family != EffIdxFamily::kQuasiTM))
        return std::nullopt;

    auto& [left, right, bottom, top] = solution.walls;
    for (int side = 0; wgBCpars * wall : {&left, &right, &bottom, &top})
        wall->SetFromData(first.walls[side++], wgBCpars::kAllData);
    const Vector<double>& values = mode.GetStoredEvec();
    solution.lateral = {mode.GetEvRaw(),
                        {first.mixing[0], first.mixing[1]},
                        second.firstLayer,
                        second.lastLayer,
                        {values.begin(), values.end()}};
    solution.peak = first.peak;
    return solution;
}

void EffIdxSolution::StoreIn(wgEval& mode) const {
    mode.SetRealRaw(lateral.betaSquared.real(), mode.svp);
    mode.modedata.tefrac = family == EffIdxFamily::kQuasiTE ? 100 : 0;

    FirstBlock first{dimension, {}, {lateral.mixing.real(), lateral.mixing.imag()}, peak};
    for (int side = 0; const wgBCpars* wall : {&walls.left, &walls.right, &walls.bottom, &walls.top})
        wall->GetData(first.walls[side++]);
    Pack(mode.solutionData, first);
    Pack(mode.solutionData2,
         SecondBlock{verticalOrder, static_cast<int>(family), lateral.firstLayer, lateral.lastLayer});

    if (lateral.nodalValues.empty()) return;
    Vector<double> values(std::ssize(lateral.nodalValues));
    std::ranges::transform(lateral.nodalValues, values.begin(), [](std::complex<double> z) { return z.real(); });
    mode.setEvec(values);
}

bool SolverParms2EFFIDX(const wgSolverParms& parms, int& dimension, wgRWGGenParms& gen) {
    dimension = kEffIdx3D;
    gen.SetDefaults();
    if (parms.GetFamily() != solverid::kEffectiveIndex) {
        CodeError("SolverParms2EFFIDX", __FILE__, __LINE__);
        return false;
    }

    const char* text = parms.buff.Chars();
    const std::string_view version(text, std::strcspn(text, " \t"));
    const char* numbers = text + version.size();
    bool complete = true;
    if (version == "V1") {
        complete = ktScan(numbers, "%d %d %d %d", &gen.resx, &gen.resy, &gen.segx, &gen.segy) >= 3;
    } else if (version == "V2") {
        complete = ktScan(numbers, "%d %d %d %d %d %d", &gen.resx, &gen.resy, &gen.segx, &gen.segy, &dimension,
                          &gen.genMode) >= 5;
    } else if (version == "V3") {
        complete = ktScan(numbers, "%d %d %d %d %d %d %d %d", &dimension, &gen.resx, &gen.resy, &gen.segx, &gen.segy,
                          &gen.genMode, &gen.nxHint, &gen.nyHint) == 8;
    }
    if (!IsDimension(dimension)) dimension = kEffIdx3D;
    return complete;
}

void EFFIDX2SolverParms(wgSolverParms& parms, int dimension, const wgRWGGenParms& gen) {
    parms.buff = ktFormat("V3 %d %d %d %d %d %d %d %d", dimension, gen.resx, gen.resy, gen.segx, gen.segy, gen.genMode,
                          gen.nxHint, gen.nyHint);
}

wgCalcEngineInfo wgEffIdxEngineInfo() {
    wgCalcEngineInfo info;
    info.factory = wgCalcEngineInfo::FactoryOf<wgEffIdxEngineR>;
    info.ParmsValid = [](const wgSolverParms&) { return true; };
    info.ParmsEqual = wgSolverParmsSameKey;
    info.NormaliseParms = NormaliseParms;
    info.GetGenParms = [](const wgSolverParms& parms, int& dimension, wgRWGGenParms& gen) {
        SolverParms2EFFIDX(parms, dimension, gen);
    };
    info.ParmsCheckSum = ParmsCheckSum;
    info.PublishParms = PublishParms;
    info.DescribeParms = DescribeParms;
    info.classInfo = wgEffIdxEngineR::getStaticClassInfo();
    info.available = true;
    info.id = solverid::kEffectiveIndex;
    info.shortName = "REFFIDX";
    info.longName = "Eff. Idx. Solver (real)";
    info.guideKinds = {WGuide::kRectangular, WGuide::kGeneral};
    info.inShortList = true;
    return info;
}
