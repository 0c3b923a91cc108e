#include "wx/wglib/fibre/wgsmfengine.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "common/numbers/constants.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/guides/fwguide.h"
#include "wx/wglib/guides/rwggenerator.h"
#include "wx/wglib/modes/wgeval.h"
#include "wx/wglib/profiles/fieldline.h"
#include "wx/wglib/roots/rootfinder.h"

KT_IMPLEMENT_CLASS(wgSMFEngine, wgRCalcEngine)

wgSMFEngine::wgSMFEngine(WGuide* guide) : wgRCalcEngine(guide) {
    nW = 1;
    GetFibre();
}

const FWGuide* wgSMFEngine::GetFibre() const {
    const auto* fibre = dynamic_cast<const FWGuide*>(workGuide.get());
    if (fibre && fibre->layers.size() == 2 && fibre->subtype == FWGuide::kStepIndex) return fibre;
    if (!error) error.set("Waveguide is not of the right form for SMF Solver");
    return nullptr;
}

bool wgSMFEngine::CheckLayerWidths() const {
    const FWGuide* fibre = GetFibre();
    if (!fibre) return false;
    if (std::ranges::all_of(fibre->layers, [](const wgLayer& layer) { return layer.size >= 1e-10; })) return true;
    error.set("unable to compute FWGuide with zero width layer\n");
    return false;
}

void wgSMFEngine::SetCalcParms(const wgSolverParms& parms) {
    if (!(parms.lambda > 0)) return;
    wgRCalcEngine::SetCalcParms(parms);
    k0 = physics::kTwoPi / origsvp.lambda;
    betaSquared_.reset();
    workGuide->SetWavelength(origsvp.lambda, guide->materbase);
    // A root that is homed on has the polarisation of the last mode, unless the parameters allow only one.
    const int variant = solverid::Variant(origsvp.solvid);
    SetPolarisation(variant == solverid::kTEM ? polarisation_ : variant == solverid::kTM ? kAlongY : kAlongX);
}

void wgSMFEngine::SetPolarisation(Polarisation polarisation) {
    polarisation_ = polarisation;
    if (const FWGuide* fibre = GetFibre()) {
        const auto index = [this](const wgLayer& layer) {
            return polarisation_ == kAlongY ? layer.nr.yy : layer.nr.xx;
        };
        fibre_ = {fibre->layers[1].size, index(fibre->layers[1]), index(fibre->layers[2]), k0};
    }
    evmax = fibre_.HighestBetaSquared();
    evmaxComplex = 0;
}

void wgSMFEngine::SetEval(const wgEval& mode, int /*purpose*/) {
    if (mode.svp.solvid != origsvp.solvid || mode.solutionData.get_dim() != 1) return;
    SetPolarisation(*mode.solutionData.begin() == kAlongY ? kAlongY : kAlongX);
    betaSquared_ = mode.GetEvReal();
}

void wgSMFEngine::StoreSolution(wgEval& mode) {
    mode.solutionData = Array1d<int>(1, {polarisation_});
    mode.solutionData2 = fibre_.IsFundamental(mode.GetEvReal()) ? Array1d<int>() : Array1d<int>(1, {kHigherOrder});
    mode.setEvec(Vector<double>{1.0});
    mode.modedata.tefrac = polarisation_ == kAlongX ? 100 : 0;
}

void wgSMFEngine::CalcModeData(wgModeData& /*data*/, int& flags) {
    flags |= wgModeData::kEngineData;  // the TE fraction came with the mode
}

void wgSMFEngine::FindModes(const wgRivexParms& options, const wgSolverParms& parms, const wgProgressFn& /*progress*/,
                            const wgFoundModeFn& onFound, wgEVsearchContext& context) {
    if (error) return;
    if (!(parms.lambda > 0)) return error.set("invalid wavelength\n");
    RefreshWorkGuide();
    SetCalcParms(parms);
    if (error || !CheckLayerWidths()) return;

    double upper, lower;
    options.GetEvRange(upper, lower, parms.lambda);
    bool isGuiding = false;
    for (const auto& [polarisation, bit] : {std::pair(kAlongX, solverid::kTE), std::pair(kAlongY, solverid::kTM)}) {
        if (error || !(parms.solvid & bit)) continue;
        SetPolarisation(polarisation);
        const std::optional<double> betaSquared = fibre_.FindFundamental();
        if (!betaSquared) continue;
        isGuiding = true;
        if (!(lower <= *betaSquared && *betaSquared <= upper)) continue;

        wgEval mode;
        mode.SetRealRaw(*betaSquared, parms);
        StoreSolution(mode);
        CompleteMode(mode, options);
        if (onFound) onFound(mode, 0, context);  // the two belong together, so both are offered whatever it answers
    }
    if (!isGuiding && !error) error.set("Bracketing failure in FWGuide routine\n");
}

wgEval& wgSMFEngine::FindRoot(wgEval& result, const wgEval& guess, int maxIterations, bool polishOnly) {
    // A guess by hand has no numbers of a mode yet.
    const bool wasFundamental = guess.solutionData.get_dim() == 1 && guess.solutionData2.get_dim() == 0;
    wgRCalcEngine::FindRoot(result, guess, maxIterations, polishOnly);
    if (!wasFundamental || result.IsEmpty() || fibre_.IsFundamental(result.GetEvReal())) return result;

    const std::optional<double> betaSquared = fibre_.FindFundamental();
    if (!betaSquared) return result = wgEval();
    wgModeAt(result, wgEvToShown(*betaSquared, origsvp.lambda), *this, true);
    PrepareEval(result);
    return result;
}

void wgSMFEngine::BuildMatrix(double eigenvalue) {
    PrepareWork();
    if (!CheckLayerWidths()) return;
    // Outside the guided range it is flat, and never 0.
    matrix(1, 1) = fibre_.IsGuided(eigenvalue) ? fibre_.Mismatch(eigenvalue) : eigenvalue >= evmax ? 1000 : 1;
    matrixValid = true;
}

void wgSMFEngine::GetMatrix(Array1d<Matrix<double>>& matrices, double eigenvalue, const Array1d<int>& /*wanted*/,
                            const wgRivexParms& /*options*/) {
    BuildMatrix(eigenvalue);
    matrices[1] = matrix;
}

wgLayerTable wgSMFEngine::IntegrateOverLayers(const std::vector<wgStrip>& /*strips*/) {
    const FWGuide* fibre = error ? nullptr : GetFibre();
    if (!fibre) return {};
    if (!betaSquared_ || !fibre_.IsGuided(*betaSquared_)) {
        error.set("unable to build profile\n");
        return {};
    }

    const RoundModeField field(fibre_, *betaSquared_);
    std::vector<wgLayerSums> rings;
    double radius = 0;
    for (const wgLayer& layer : fibre->layers) {
        const double inner = std::exchange(radius, radius + layer.size);
        const auto [transverse, longitudinal] = field.IntegrateSquares(inner, radius);
        const double main = physics::kTwoPi * transverse;
        rings.push_back({polarisation_ == kAlongX ? main : 0, polarisation_ == kAlongY ? main : 0,
                         physics::kPi * longitudinal, fibre_.ncore / physics::kVacuumImpedance * main});
    }
    return {rings};
}

void wgSMFEngine::AmplitudeLine(double x, double y0, double y1, int n, wgFieldLine& line, int /*components*/) {
    if (error) return;
    if (n < 1) return error.set("nyseg not set while building 2d mode profile\n");
    if (!betaSquared_ || !fibre_.IsGuided(*betaSquared_)) return error.set("unable to build profile\n");

    const RoundModeField field(fibre_, *betaSquared_);
    const double admittance = fibre_.ncore / physics::kVacuumImpedance;
    double width, height;
    workGuide->GetSize(width, height);

    line.Clear(n);
    line.imaginary = {false, false, true, false, false, true};
    auto& [ex, ey, ez, hx, hy, hz] = line.values;
    for (int k = 0; k <= n; ++k) {
        const double dx = x - width / 2, dy = y0 + k * (y1 - y0) / n - height / 2, r = std::hypot(dx, dy);
        const double cosine = r > 0 ? dx / r : 1, sine = r > 0 ? dy / r : 0;
        const auto [transverse, longitudinal] = field.At(r);
        if (polarisation_ == kAlongX) {
            ex[k] = transverse;
            ez[k] = longitudinal * cosine;
            hy[k] = admittance * transverse;
            hz[k] = admittance * longitudinal * sine;
        } else {
            ey[k] = transverse;
            ez[k] = longitudinal * sine;
            hx[k] = -admittance * transverse;
            hz[k] = -admittance * longitudinal * cosine;
        }
    }
}

wgCalcEngineInfo wgSMFEngineInfo() {
    wgCalcEngineInfo info;
    info.factory = wgCalcEngineInfo::FactoryOf<wgSMFEngine>;
    info.ParmsValid = [](const wgSolverParms&) { return true; };
    info.ParmsEqual = wgSolverParmsSameKey;
    info.GetGenParms = [](const wgSolverParms&, int& dimension, wgRWGGenParms& gen) {
        dimension = 0;
        gen.SetDefaults();
    };
    info.ParmsCheckSum = [](const wgSolverParms& parms) {
        CheckSum sum;
        sum.Append(parms.lambda.GetValue());
        sum.Append(parms.solvid);
        return sum;
    };
    info.classInfo = wgSMFEngine::getStaticClassInfo();
    info.available = true;
    info.id = solverid::kFibre;
    info.defaultVariant = solverid::kTEM;
    info.shortName = "SMF";
    info.longName = "SMF Fiber Solver";
    info.guideKinds = {WGuide::kFibre};
    info.refinable = true;
    return info;
}
