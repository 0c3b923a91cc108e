// The four stages through which a mode list keeps itself up to date.

#include "common/errors/kterror.h"
#include "common/process/ktrun.h"
#include "wx/wglib/engines/wgenginecache.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/modes/wgevlist.h"

KT_IMPLEMENT_CLASS(wgEVlistState, Updatable)
KT_IMPLEMENT_CLASS(wgEVlistGenerator, Updatable)
KT_IMPLEMENT_CLASS(wgEVlistProfiles, Updatable)
KT_IMPLEMENT_CLASS(wgEVlistSynthBetas, Updatable)

namespace {

/// The stage that decides which modes there are.
Updatable& SourceOfModes(wgEVlist& list) {
    return list.rvp.autorun || list.IsOutdated() ? static_cast<Updatable&>(list.generator) : list.stateStage;
}

/// Visits the active modes, which have the list's resolution and an engine cache meanwhile.
void ForEachActiveMode(wgEVlist& list, auto visit) {
    RunSignal run;
    wgEngineCache cache(list.guide);
    for (int n = 1; n <= list.entries.size() && !error; ++n) {
        if (list.entries[n].state != wgActiveEVtype::kActive) continue;
        wgEval& mode = list.entries[n].mode;
        mode.profile.nx = list.rvp.nx;
        mode.profile.ny = list.rvp.ny;
        mode.profile.engineCache = mode.synthBeta.engineCache = &cache;
        visit(mode);
        mode.profile.UseEngine(nullptr);
        mode.synthBeta.engine = nullptr;
        mode.synthBeta.engineCache = nullptr;
        run.Progress(static_cast<double>(n) / list.entries.size());
    }
}

}  // namespace

// States

void wgEVlistState::OnDeclareChildren() {
    CheckSum* inputs = getEvtCsum();
    if (!inputs || !list_.guide || !(list_.svp.lambda > 0)) return;
    list_.currentSum_ = wgSolverStateCheckSum(list_.GetGuideSum(list_.svp), list_.svp);
    inputs->Append(list_.currentSum_);
}

void wgEVlistState::OnEvaluate() {
    if (error) return;
    if (!list_.guide) return CodeError("wgEVlistState::OnEvaluate", __FILE__, __LINE__);
    if (!(list_.svp.lambda > 0)) return error.set("invalid wavelength\n");
    if (WgSolverSettings.TracesEvaluations()) lprintf("evaluating wgEVlistState\n");

    for (wgActiveEVtype& entry : list_.entries) {
        const bool isBad = entry.mode.bad || !list_.IsEvalCurrent(entry.mode);
        if (isBad == (entry.state == wgActiveEVtype::kBad)) continue;
        list_.ChangeState(entry, isBad ? wgActiveEVtype::kBad : wgActiveEVtype::kInactive);
        // Should the guide be changed back, the generator has to make the modes active again.
        list_.generator.SetCheckSum({});
    }
}

// The generator

void wgEVlistGenerator::OnDeclareChildren() {
    CheckSum* inputs = getEvtCsum();
    if (!inputs || !list_.PrepareToSolve()) return;
    const wgSolverParms& svp = list_.svp;
    const wgRivexParms& rvp = list_.rvp;

    list_.guide->SetWavelength(svp.lambda, list_.materbase);
    inputs->Append(list_.guide->getCheckSum(kSumLossyWithWalls));
    inputs->Append(wgSolverParmsCheckSum(svp));
    for (const ktParameter<int>* option : {&rvp.maxnmodes, &rvp.mintefrac, &rvp.maxtefrac, &rvp.nx, &rvp.ny})
        inputs->Append(option->GetValue());

    double hi, lo;
    rvp.GetEvRange(hi, lo, svp.lambda);
    inputs->Append(hi);
    inputs->Append(lo);
}

void wgEVlistGenerator::OnEvaluate() {
    if (WgSolverSettings.TracesEvaluations()) lprintf("evaluating wgEVlist\n");
    list_.Regenerate();
    sum = error ? CheckSum() : evalCsum;  // now, since it goes into the state file
    list_.AnnounceResults();
}

void wgEVlistGenerator::OnReset() {
    list_.rvp.autorun = true;
}

// Profiles and attenuations

void wgEVlistProfiles::OnDeclareChildren() {
    if (!getEvtCsum()) {
        for (wgActiveEVtype& entry : list_.entries) DeclareChild(entry.mode.profile);
        return;
    }
    DeclareChild(SourceOfModes(list_));
    ForEachActiveMode(list_, [this](wgEval& mode) { DeclareChild(mode.profile); });
}

void wgEVlistProfiles::OnEvaluate() {
    list_.CalcProfileBasis();
}

void wgEVlistSynthBetas::OnDeclareChildren() {
    if (!getEvtCsum()) {
        for (wgActiveEVtype& entry : list_.entries) DeclareChild(entry.mode.synthBeta);
        return;
    }
    DeclareChild(SourceOfModes(list_));
    if (error || !list_.guide) return;
    const CheckSum withLosses = list_.guide->getCheckSum(kSumLossy);
    ForEachActiveMode(list_, [&](wgEval& mode) {
        mode.synthBeta.inputSum = withLosses;
        DeclareChild(mode.synthBeta);
    });
}

void wgEVlistSynthBetas::OnEvaluate() {
    const int family = list_.svp.GetFamily();
    if (family == solverid::kEffectiveIndex || family == solverid::kFiniteDifference) list_.CalcProfileBasis();
}
