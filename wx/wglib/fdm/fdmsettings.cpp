#include "wx/wglib/fdm/fdmsettings.h"

#include <algorithm>
#include <cstring>

#include "common/commands/ktcommand.h"
#include "common/text/numbertext.h"
#include "wx/wglib/fdm/fdmengine.h"
#include "wx/wglib/modes/wgeval.h"

namespace {

constexpr int kRecordSize = 22;
/// Where the record has the left, right, bottom and top wall, from 1.
constexpr std::array kWallPlaces{3, 13, 8, 18};
constexpr int kNoPolarisation = 100;

fdmSettings SettingsOf(const wgSolverParms& parms) {
    fdmSettings settings;
    SolverParms2FDM(parms, settings);
    return settings;
}

bool fdmParmsValid(const wgSolverParms& parms) {
    const fdmSettings settings = SettingsOf(parms);
    return !error && settings.nxres >= 1 && settings.nyres >= 1;
}

bool fdmParmsEqual(const wgSolverParms& a, const wgSolverParms& b) {
    if (!wgSolverParmsSameKey(a, b)) return false;
    const auto compared = [](const wgSolverParms& parms) {
        const fdmSettings s = SettingsOf(parms);
        return std::tuple(s.nxres, s.nyres, s.dimension, s.polarisation, s.sampling.rixTol, parms.hsymmetry,
                          parms.vsymmetry);
    };
    return compared(a) == compared(b) && !error;
}

void fdmParmsNormalise(wgSolverParms& parms, bool oneDimensional) {
    fdmSettings settings = SettingsOf(parms);
    settings.nxres = std::clamp(settings.nxres, 2, 4000);
    settings.nyres = std::clamp(settings.nyres, 2, 4000);
    if (oneDimensional) settings.dimension = static_cast<int>(fdmDimension::kAlongX);
    settings.polarisation = kNoPolarisation;
    settings.sampling.rixTol = std::clamp(settings.sampling.rixTol, 1e-6, 0.1);
    settings.sampling.overSample = std::clamp(settings.sampling.overSample, 2, 64);
    FDM2SolverParms(parms, settings);
}

void AdoptOptions(wgSolverParms& parms, const wgRivexParms& options) {
    fdmSettings settings = SettingsOf(parms);
    settings.nxres = options.nx;
    settings.nyres = options.ny;
    if (settings.dimension != static_cast<int>(fdmDimension::kCrossSection))
        settings.polarisation =
            static_cast<int>(options.mintefrac == 100 ? fdmPolarisation::kTE : fdmPolarisation::kTM);
    FDM2SolverParms(parms, settings);
}

void fdmGeneratorOptions(const wgSolverParms& parms, int& dimension, wgRWGGenParms& options) {
    dimension = SettingsOf(parms).dimension;
    options.SetDefaults();
}

/// Without the resolution: a mode stays current until it is polished on the new grid.
CheckSum fdmParmsCheckSum(const wgSolverParms& parms) {
    const fdmSettings settings = SettingsOf(parms);
    CheckSum sum;
    sum.Append(parms.lambda.GetValue());
    sum.Append(parms.solvid);
    sum.Append(settings.dimension);
    sum.Append(settings.polarisation);
    sum.Append(parms.hCurv.GetValue());
    sum.Append(parms.hsymmetry);
    sum.Append(parms.vsymmetry);
    sum.Append(settings.sampling.rixTol);
    sum.Append(settings.sampling.overSample);
    return sum;
}

void fdmParmsPublish(wgEval& mode) {
    // All modes share it; a mode publishes anew for every path that leads through it.
    static constinit fdmSettings shown;
    shown = SettingsOf(mode.svp);
    mode.PublishVar("nxres", shown.nxres, "horizontal grid size", kReadOnly);
    mode.PublishVar("nyres", shown.nyres, "vertical grid size", kReadOnly);
    mode.PublishVar("rixTol", shown.sampling.rixTol, "tolerance of RIX sampling", kReadOnly);
    mode.PublishVar("overSample", shown.sampling.overSample, "oversampling rate (>2)", kReadOnly);
    mode.PublishVar("dimension", shown.dimension, "dimension used (1d horiz, 1d vert, 2d)", kReadOnly);
}

KTString fdmParmsDescribe(const wgEval& mode) {
    constexpr std::array kDimensionNames{"3D", "2D-XZ", "2D-YZ"};
    const auto [left, right, bottom, top] = fdmModeRecord::From(mode).value_or(fdmModeRecord()).walls;
    const fdmSettings settings = SettingsOf(mode.svp);
    return ktFormat(
        "       lhsBC: %s\n       rhsBC: %s\n       topBC: %s\n       botBC: %s\n   dimension: %s\n       nxres: %d\n"
        "       nyres: %d\n       hCurv: %.7g\n",
        left.GetDescription().Chars(), right.GetDescription().Chars(), top.GetDescription().Chars(),
        bottom.GetDescription().Chars(), kDimensionNames[std::clamp(settings.dimension, 0, 2)], settings.nxres,
        settings.nyres, mode.svp.hCurv.GetValue());
}

}  // namespace

bool SolverParms2FDM(const wgSolverParms& parms, fdmSettings& settings) {
    settings = {};
    if (parms.GetFamily() != solverid::kFiniteDifference) {
        CodeError("SolverParms2FDM", __FILE__, __LINE__);
        return false;
    }
    char tag[100] = "";
    fdmSettings read;
    const int count = ktScan(parms.buff.Chars(), "%99s %d %d %d %d %lf %d", tag, &read.nxres, &read.nyres,
                             &read.dimension, &read.polarisation, &read.sampling.rixTol, &read.sampling.overSample);
    if (std::strcmp(tag, "V1") != 0) return false;
    settings = read;
    return count >= 3;
}

void FDM2SolverParms(wgSolverParms& parms, const fdmSettings& settings) {
    parms.buff =
        ktFormat("V1 %d %d %d %d %s %d", settings.nxres, std::max(settings.nyres, fdmSettings::kLeastResolution),
                 settings.dimension, settings.polarisation, LosslessText(settings.sampling.rixTol, "%lf").Chars(),
                 settings.sampling.overSample);
    if (settings.dimension != static_cast<int>(fdmDimension::kCrossSection)) parms.hsymmetry = parms.vsymmetry = 0;
}

std::optional<fdmModeRecord> fdmModeRecord::From(const wgEval& mode) {
    const Array1d<int>& data = mode.solutionData;
    if (data.end() - data.begin() < kRecordSize) return std::nullopt;
    fdmModeRecord record{data[1], data[2]};
    for (std::size_t side = 0; side < record.walls.size(); ++side)
        record.walls[side].SetFromData(&data[kWallPlaces[side]], wgBCpars::kAllData);
    return record;
}

void fdmModeRecord::StoreIn(wgEval& mode) const {
    Array1d<int>& data = mode.solutionData;
    data.alloc(1, kRecordSize);
    data[1] = hsymmetry;
    data[2] = vsymmetry;
    for (std::size_t side = 0; side < walls.size(); ++side) walls[side].GetData(&data[kWallPlaces[side]]);
}

wgCalcEngineInfo wgFDMEngineInfo() {
    wgCalcEngineInfo info;
    info.factory = wgCalcEngineInfo::FactoryOf<wgFDMEngineR>;
    info.ParmsValid = fdmParmsValid;
    info.ParmsEqual = fdmParmsEqual;
    info.NormaliseParms = fdmParmsNormalise;
    info.AdoptOptions = AdoptOptions;
    info.GetGenParms = fdmGeneratorOptions;
    info.ParmsCheckSum = fdmParmsCheckSum;
    info.PublishParms = fdmParmsPublish;
    info.DescribeParms = fdmParmsDescribe;
    info.classInfo = wgFDMEngineR::getStaticClassInfo();
    info.available = true;
    info.id = solverid::kFiniteDifference;
    info.defaultVariant = solverid::kVectorial;
    info.shortName = "RFDM";
    info.longName = "FDM Solver (real)";
    info.guideKinds = {WGuide::kRectangular, WGuide::kGeneral};
    info.refinable = true;
    info.directSolver = true;
    info.solvesBends = true;
    info.heedsSymmetries = true;
    return info;
}
