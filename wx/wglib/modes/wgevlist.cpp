// The entries of a mode list. Its stages are in evliststages.cpp, the search in modesearch.cpp, its files in
// evlistrecords.cpp.

#include "wx/wglib/modes/wgevlist.h"

#include <algorithm>

#include "common/commands/callchecks.h"
#include "common/commands/ktcommand.h"
#include "common/process/ktrun.h"
#include "ui/projects/ktprojnode.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/guides/rwggenerator.h"

KT_IMPLEMENT_CLASS(wgActiveEVtype, KTObject)
KT_IMPLEMENT_CLASS(wgEVlist, KTObject)

namespace {

constexpr char kStateFileName[] = "wgevlist";

bool IsActive(const wgActiveEVtype& entry) {
    return entry.state == wgActiveEVtype::kActive;
}

}  // namespace

// Checksums

CheckSum wgSolverStateCheckSum(const CheckSum& seed, const wgSolverParms& parms) {
    // Covers less than wgEVlistStateCheckSum: symmetries and the solver's text are not appended,
    // so modes that differ only in those give the same sum.
    CheckSum sum;
    sum.Append(seed);
    sum.Append(parms.lambda.GetValue());
    sum.Append(solverid::EngineKey(parms.solvid));
    sum.Append(parms.solvid & solverid::kVectorial);
    if (parms.GetFamily() == solverid::kEffectiveIndex) {
        int dimension = 0;
        wgRWGGenParms unused;
        // Called for the dimension alone; the generator parameters it fills are dropped.
        wgCalcEngines.GetInfo(parms.solvid).GetGenParms(parms, dimension, unused);
        sum.Append(dimension);
    }
    // A bent guide has other modes than a straight one.
    if (parms.GetFamily() == solverid::kFiniteDifference) sum.Append(parms.hCurv.GetValue());
    return sum;
}

// Identifies one search: the guide's sum as seed, the solver parameters and the options. The
// tefrac limits count only for the effective index family, so changing them leaves the sums of
// other solvers as they are.
CheckSum wgEVlistStateCheckSum(const wgSolverParms& parms, const wgRivexParms& options, const CheckSum& seed) {
    CheckSum sum;
    sum.Append(seed);
    sum.Append(wgSolverParmsCheckSum(parms));
    if (parms.GetFamily() == solverid::kEffectiveIndex) {
        sum.Append(options.mintefrac.GetValue());
        sum.Append(options.maxtefrac.GetValue());
    }
    sum.Append(options.nx.GetValue());
    sum.Append(options.ny.GetValue());
    return sum;
}

CheckSum wgEVlist::GetGuideSum(const wgSolverParms& parms) {
    // The sum is taken at this wavelength, and the guide is left there. The guide must not be
    // null.
    guide->SetWavelength(parms.lambda, materbase);
    return guide->getCheckSum(parms.IsComplex() ? kSumLossyWithWalls : kSumRealWithWalls);
}

CheckSum wgEVlist::GetSearchSum(const wgEval& mode) const {
    // Combines the mode's own parameters and guide sum with the list's present options. After a
    // change of nx, for example, the entries no longer match a run.inputs made with the old value.
    return wgEVlistStateCheckSum(mode.svp, rvp, mode.guideStateSum);
}

bool wgEVlist::IsEvalCurrent(const wgEval& mode) const {
    return wgSolverStateCheckSum(mode.guideStateSum, mode.svp) == currentSum_;
}

// Guide and parameters

wgEVlist::wgEVlist() {
    stateVersion = wgEval::kRecordVersion;
}

std::unique_ptr<wgEVlist> wgNewEVlist(WGuide* guide) {
    auto list = std::make_unique<wgEVlist>();
    list->guide = guide;
    return list;
}

void wgEVlist::SetWaveguide(WGuide* newGuide, Materbase* database) {
    guide = newGuide;
    materbase = database;
    // Without a guide the list gives up its state file but keeps its entries and parameters.
    if (!guide) return DeleteSFHandle();
    wgCheckSolverParms(svp, guide);
    setSFHandle(guide->sfHandler, kStateFileName);
}

ktNameSpace* wgEVlist::GetNameSpace() {
    return guide ? guide->GetNameSpace() : nameSpace;
}

void wgEVlist::SetParms(const wgEVlistParms& parms) {
    svp.CopyFrom(GetNameSpace(), parms.svp);
    wgCheckSolverParms(svp, guide);
    rvp.CopyFrom(GetNameSpace(), parms.rvp);
}

void wgEVlist::GetParms(wgEVlistParms& parms) const {
    parms.svp = svp;
    parms.rvp = rvp;
}

void wgEVlist::CopyParmsFrom(const wgEVlist& other) {
    // The old modes do not belong to the new parameters. operator= relies on this too, and so has
    // to copy the entries afterwards.
    Clear();
    svp.CopyFrom(GetNameSpace(), other.svp);
    rvp.CopyFrom(GetNameSpace(), other.rvp);
    materbase = other.materbase;
}

// Takes over parameters, modes and results but not the guide, so the list stays with its own.
wgEVlist& wgEVlist::operator=(const wgEVlist& other) {
    if (this == &other) return *this;
    CopyParmsFrom(other);
    entries = other.entries;
    lastInserted = other.lastInserted;
    run = other.run;
    overlapMatrix = other.overlapMatrix;
    evlisterr = other.evlisterr;
    currentSum_ = other.currentSum_;
    isOutdated_ = other.isOutdated_;
    // With the sums of the stages copied along, results that were up to date in the other list
    // still count as such here.
    stateStage.SetCheckSum(other.stateStage.GetCheckSum());
    generator.SetCheckSum(other.generator.GetCheckSum());
    profilesStage.SetCheckSum(other.profilesStage.GetCheckSum());
    synthBetaStage.SetCheckSum(other.synthBetaStage.GetCheckSum());
    return *this;
}

void wgEVlist::AdoptEdited(const wgEVlist& edited) {
    *this = edited;
    // CountActiveEV brings the states up to date before isOutdated_ is read. A usable list gets
    // the generator's current checksum, so that the next update does not search again and replace
    // the edits; any other gets an empty one.
    const bool isUsable = CountActiveEV() > 0 && !isOutdated_;
    generator.SetCheckSum(isUsable ? generator.getCurrCheckSum() : CheckSum());
    AnnounceResults();
}

// Entries

int wgEVlist::InsertInOrder(const wgEval& mode, bool active, bool extendRun) {
    // Returns the position of the new entry, -1 for a duplicate and 0 after an error.
    if (error) return 0;
    auto* engine = dynamic_cast<wgRCalcEngine*>(mode.GetEngine());
    if (!engine) {
        CodeError("wgEVlist::InsertInOrder", __FILE__, __LINE__);
        return 0;
    }

    wgActiveEVtype entry;
    entry.mode = mode;
    entry.mode.profile.nx = rvp.nx;
    entry.mode.profile.ny = rvp.ny;
    engine->PrepareEval(entry.mode);
    entry.state = active ? wgActiveEVtype::kActive : wgActiveEVtype::kInactive;
    // Overrides the active argument: an imprecise mode, or one that does not fit the present guide
    // and solver, is kept but cannot start as active.
    if (entry.mode.bad || !IsEvalCurrent(mode)) {
        entry.state = wgActiveEVtype::kBad;
        if (WgSolverSettings.solverVerbosity > 1)
            lprintf("%s\n", entry.mode.bad ? "numerically imprecise or bad eigenvalue!" : "inconsistent mode!");
    }

    // Passes the caller's mode and not the copy, because it brings the engine that the comparison
    // needs.
    const int twin = FindEV(mode);
    // AreEqual answers false once an error is set, so 0 proves that the mode is new only if there
    // is none.
    if (error) return 0;
    if (twin > 0) {
        lastInserted = twin;
        return -1;
    }

    int position = 1;
    while (position <= entries.size() && entries[position].mode.GetEvReal() > mode.GetEvReal()) ++position;
    entries.insert(position, entry);
    lastInserted = position;
    stateModified = true;

    // There may be a gap between the run and a mode outside it.
    if ((position <= run.first || position > run.last) && GetSearchSum(mode) == run.inputs) run.inputs = {};
    // Entries from the position on move down by one. With a run of 2 to 4, position 3 makes it 2
    // to 5, and position 2 makes it 3 to 5, which extendRun then widens to 2 to 5.
    if (run.first >= position) ++run.first;
    if (run.last >= position) ++run.last;
    if (extendRun) {
        run.first = run.first == 0 ? position : std::min(run.first, position);
        run.last = std::max(run.last, position);
    }
    return position;
}

void wgEVlist::DeleteEV(int n) {
    if (error || !CheckRange(1, entries.size(), n)) return;
    // Worked out before anything changes, since it needs both the entry and the old run.inputs.
    const bool wasOfRun = GetSearchSum(entries[n].mode) == run.inputs;
    // Deleting from the middle leaves a gap, so the run may no longer pass for the full result of
    // its search.
    if (wasOfRun && run.first < n && n < run.last) run.inputs = {};
    if (wasOfRun && n == run.first) run.openAbove = false;
    entries.erase(n);
    // Has to follow the erase, because it looks at the entries by their new positions.
    RepairRun(n);
    lastInserted = 0;
    stateModified = true;
}

/// Makes the run begin and end with entries that belong to it.
void wgEVlist::RepairRun(int deleted) {
    // Compared before the bounds move. With a run of 2 to 4, deleting 1 gives 1 to 3, while
    // deleting 2 or 4 gives 2 to 3 and then has the ends checked.
    const bool lostEnd = deleted == run.first || deleted == run.last;
    if (deleted < run.first) --run.first;
    if (deleted <= run.last) --run.last;
    if (!lostEnd) return;
    const auto belongs = [&](int n) { return GetSearchSum(entries[n].mode) == run.inputs; };
    while (run.first <= run.last && !belongs(run.first)) ++run.first;
    while (run.first <= run.last && !belongs(run.last)) --run.last;
    // An empty run is always 0 to 0, which InsertInOrder takes as the sign to start a new one.
    if (run.first > run.last) run.first = run.last = 0;
}

void wgEVlist::Clear() {
    entries.unalloc();
    overlapMatrix.unalloc();
    run = {};
    lastInserted = 0;
    // Without its checksum the generator no longer counts as up to date, so the next update
    // searches again.
    generator.SetCheckSum({});
    isOutdated_ = false;
    stateModified = true;
}

void wgEVlist::ChangeState(wgActiveEVtype& entry, int state) {
    // Only a real change marks the list as modified, so setting the same state again does not.
    if (entry.state != state) stateModified = true;
    entry.state = state;
}

void wgEVlist::SetState(int n, bool active) {
    // Refreshes the states first, so that the tests below do not work with those of earlier
    // parameters.
    UpdateStates();
    if (error || !CheckRange(1, entries.size(), n)) return;
    wgActiveEVtype& entry = entries[n];
    if (!active) {
        // A bad entry stays bad when it is switched off, rather than turning into an inactive one.
        if (IsActive(entry)) ChangeState(entry, wgActiveEVtype::kInactive);
    } else if (entry.mode.bad) {
        error.set("numerically imprecise eigenvalue!\n");
    } else if (!IsEvalCurrent(entry.mode)) {
        error.set("inconsistent mode!\n");
    } else {
        ChangeState(entry, wgActiveEVtype::kActive);
    }
}

// Returns the first match, or 0 if there is none. An error during a comparison also ends in 0, so
// callers have to check for it.
int wgEVlist::FindEV(const wgEval& mode) const {
    for (int n = 1; n <= entries.size(); ++n)
        if (AreEqual(mode, entries[n].mode, true)) return n;
    return 0;
}

void wgEVlist::UpdateStates() {
    // With a pending error, no guide or no positive wavelength, the states silently stay as they
    // were.
    if (!error && guide && svp.lambda > 0) stateStage.Update();
}

int wgEVlist::CountActiveEV() {
    UpdateStates();
    return static_cast<int>(std::ranges::count_if(entries, IsActive));
}

int wgEVlist::getActiveEVIdx(int n) const {
    // Counts n down at each active entry: with inactive, active, active, n = 2 gives position 3.
    // An n below 1 never reaches 0 and ends in the error. The states are not refreshed here, so
    // call CountActiveEV first.
    for (int position = 1; position <= entries.size(); ++position)
        if (IsActive(entries[position]) && --n == 0) return position;
    CodeError("wgEVlist::getActiveEV", __FILE__, __LINE__);
    return 0;
}

wgEval* wgEVlist::getActiveEV(int n) {
    const int position = getActiveEVIdx(n);
    return position > 0 ? &entries[position].mode : nullptr;
}

// The pointers lead into the entries, so they must not be kept across a change of the list. States
// are taken as they stand.
void wgEVlist::GetActiveModes(Array1d<const wgEval*>& modes) const {
    modes.alloc(1, static_cast<int>(std::ranges::count_if(entries, IsActive)));
    for (int n = 1; const wgActiveEVtype& entry : entries)
        if (IsActive(entry)) modes[n++] = &entry.mode;
}

// Messages and statements

void wgEVlist::AnnounceResults() {
    if (!guide) return;
    // What a stopped search has found is a result too.
    const ErrorSetAside pendingError;
    // Stored before the event goes out, so that whoever reacts to it finds the new state.
    StoreState();
    RaisePropChanged(guide->getEventNode());
}

void wgEVlist::OnDeclareChildren() {
    DeclareChild(profilesStage);
    DeclareChild(generator);
}

void wgEVlist::OnMessage(KTMessage& message) {
    switch (message.code) {
        // data1 is cast unchecked, so the sender must pass a double for this code and a bool for
        // the next.
        case kSetWavelength: svp.lambda = *static_cast<const double*>(message.data1); break;
        case kSetPolishFlag: polishing = *static_cast<const bool*>(message.data1); break;
        default: KTObject::OnMessage(message);
    }
}

void wgEVlist::OnPublish() {
    KTObject::OnPublish();
    if (guide) {
        svp.JoinDocument(*guide);
        rvp.JoinDocument(*guide);
    }
    rvp.JoinWavelength(svp.lambda);
    // Entries get their name space and list here and not on insertion. OnGetParam needs that
    // pointer to refresh the states.
    if (IsAskedFor("list")) {
        for (wgActiveEVtype& entry : entries) {
            entry.SetNameSpace(GetNameSpace());
            entry.publisher.list = this;
        }
    }

    // Wraps a command so that the node lock and the running signal last exactly as long as the
    // work, even if it throws. Running out of memory becomes an ordinary error. The work is
    // captured by value, as the published function outlives this call.
    const auto calculation = [this](auto work) {
        return [this, work] {
            const ktProjNodeLock lock(guide ? guide->getOwnerNode() : nullptr);
            const RunSignal running;
            try {
                work();
            } catch (const std::bad_alloc&) {
                error.set("Out of memory\n");
            }
        };
    };
    const auto count = [this] { return entries.size(); };
    const auto update = [this] { generator.Update(); };
    const auto calcError = [this] { CalcListError(); };
    const auto polish = [this] {
        if (entries.empty()) return error.set("there are no modes to polish; update() searches for them\n");
        PolishEVs();
        AnnounceResults();
    };
    const auto clear = [this] {
        Clear();
        AnnounceResults();
    };
    const auto setState = [this](int n, int state) {
        // State 2 cannot be asked for, since it is the outcome of the checks and not a choice.
        if (state != 0 && state != 1) return ktRefuseCall("the state must be 0 or 1");
        SetState(n, state == 1);
        if (guide) wgAnnounceChange(*guide);
    };

    PublishFunction("nevals", count, "number of evals");
    // The commands of a mode find its list in this data word.
    PublishObj("list", PublishContainerSequence(entries), "list of modes", kWritable, this);
    PublishVar("rvp", rvp, "rivex parameters");
    PublishVar("svp", svp, "solver parameters");
    PublishVar("evlisterr", evlisterr, "error in evlist. Call calcevlisterr first", kReadOnly);
    PublishFunction("calcevlisterr", calculation(calcError),
                    "calculates error in mode profiles. Result stored in evlisterr");
    PublishFunction("polishevs", calculation(polish), "polish modes");
    PublishFunction("update", calculation(update), "run rivex");
    PublishFunction("unalloc", clear, "delete all evs");
    PublishFunction("setstate", setState, "(index,state): set the state of a mode: 0=INACTIVE, 1=ACTIVE");
}

void wgActiveEVtype::OnGetParam(const char* name) {
    // A state may be out of date after a change of guide or parameters, so it is refreshed just
    // before it is read.
    if (publisher.list && std::string_view(name) == "state") publisher.list->UpdateStates();
}

void wgActiveEVtype::OnPublish() {
    mode.SetNameSpace(GetNameSpace());
    PublishVar("", mode, "");
    // Read-only, because a change has to pass the checks in SetState.
    PublishVar("state", state, "state: 0=INACTIVE,1=ACTIVE,2=BAD or INCONSISTENT", kReadOnly);
}
