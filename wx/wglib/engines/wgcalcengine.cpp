// The root finder and the scanner of wgRCalcEngine are in the folder "roots".

#include "wx/wglib/engines/wgcalcengine.h"

#include "common/errors/kterror.h"
#include "wx/wglib/modes/wgeval.h"

KT_IMPLEMENT_CLASS(wgCalcEngine, Updatable)
KT_IMPLEMENT_CLASS(wgRCalcEngine, wgCalcEngine)

wgCalcEngine::wgCalcEngine(WGuide* guide) : guide(guide) {
    if (guide) workGuide = guide->NewCloneWithoutModes();
}

CheckSum wgCalcEngine::Evaluate() {
    return Update();
}

void wgCalcEngine::SetCalcParms(const wgSolverParms& parms) {
    origsvp.CopyFrom(nullptr, parms);
}

void wgCalcEngine::GetCalcParms(wgSolverParms& parms) const {
    if (origsvp.solvid == solverid::kNull) {
        return CodeError("wgCalcEngine::GetCalcParms\nforgot to set origsvp in overridden SetCalcParms(..)?", __FILE__,
                         __LINE__);
    }
    parms = origsvp;
}

wgEval& wgCalcEngine::FindRoot(wgEval& result, const wgEval&, int, bool) {
    return result = wgEval();
}

void wgCalcEngine::PrepareEval(wgEval& mode) {
    mode.bad = 0;
}

void wgCalcEngine::RefreshWorkGuide() {
    workGuide->CloneWithoutModes(*guide);
}

void wgCalcEngine::CompleteMode(wgEval& mode) {
    workGuide->SetWavelength(origsvp.lambda, guide->materbase);
    mode.TakeCheckSums(*workGuide);
    mode.profile.UseEngine(this);
}

void wgCalcEngine::CompleteMode(wgEval& mode, const wgRivexParms& options) {
    CompleteMode(mode);
    mode.profile.nx = options.nx;
    mode.profile.ny = options.ny;
}
