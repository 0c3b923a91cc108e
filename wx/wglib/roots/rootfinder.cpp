/*
 * Homes on one eigenvalue at which the engine's matrix becomes singular. Two secant searches share
 * one loop: a fast one on the determinant and a steadier one on a single singular value. FindRoot
 * tries the determinant first and falls back on the guess's singular vector when that fails.
 * Trials go through BuildMatrixAt, which overwrites the engine's matrix, so the engine carries
 * state from one call to the next. wgModeAt finally turns that state into a mode.
 */
#include "wx/wglib/roots/rootfinder.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <optional>
#include <ranges>

#include "common/process/ktrun.h"
#include "wx/wglib/engines/wgcalcengine.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/modes/shownvalues.h"
#include "wx/wglib/modes/wgeval.h"
#include "wx/wglib/roots/brentminimiser.h"
#include "wx/wglib/roots/wgsvdstate.h"

namespace {

bool IsVerbose(int level = 2) {
    return WgSolverSettings.solverVerbosity > level;
}

// Takes x as shown and converts it for the engine. After a false the matrix must not be used.
bool BuildMatrixAt(wgRCalcEngine& engine, double x) {
    RunSignal::Spin();
    if (!error) engine.BuildMatrix(wgShownToEv(x, engine.origsvp.lambda));
    return !error && engine.matrixValid;
}

/// A relative tolerance, but none below rounding.
bool AreClose(double a, double b, double tolerance) {
    // The floor of about 9e-16 matters when a caller divides an already small tolerance. With a =
    // 0 only b = 0 is close.
    return std::abs(a - b) <= std::max(tolerance, 4 * std::numeric_limits<double>::epsilon()) * std::abs(a);
}

// Secant iteration on a function that may fail, in which case it returns nothing. Run moves x in
// place, so x may have changed even when the outcome is not kConverged.
struct Secant {
    enum Outcome { kConverged, kFailed, kOverrun };
    using Function = std::function<std::optional<wgBigReal>(double x)>;

    /// Starts with the point that lies the fraction `offset` beside x.
    Outcome Run(double& x) const {
        constexpr double kLongestStep = 10;
        std::optional<wgBigReal> value = f(x);
        // Near zero a relative offset would leave the two points practically equal, so an absolute
        // one is used.
        double before = std::abs(x) > 1e-8 ? x * (1 + offset) : offset / 1000;
        std::optional<wgBigReal> valueBefore = value ? f(before) : std::nullopt;

        for (int i = 0; value && valueBefore; ++i) {
            if (IsVerbose(traceLevel))
                lprintf("%d eval=%.10f err=%s\n", i, std::sqrt(std::abs(x)), ToString(*value).c_str());
            // Tested before the iteration limit, so that an exact zero reached by the last
            // permitted step still counts.
            if (*value == 0) return kConverged;
            if (i >= maxIterations) return kOverrun;
            if (*value == *valueBefore) return kFailed;  // flat, which is no root

            // For f(x) = x - 2 with x = 3 and before = 4 this is 1 / (1 - 2) * (4 - 3) = -1, which
            // leads to 2. The quotient is formed in big numbers, as the values themselves may not
            // fit a double.
            const double step = ToDouble(*value / Difference(*value, *valueBefore)) * (before - x);
            // The negated test also stops on a NaN step.
            if (!(std::abs(step) <= kLongestStep)) return kFailed;
            before = std::exchange(x, x + step);
            // Returns before f is evaluated at the new x, so callers cannot assume that the
            // engine's matrix belongs to it.
            if (AreClose(x, before, WgSolverSettings.errlim)) return kConverged;
            valueBefore = std::exchange(value, f(x));
        }
        return kFailed;
    }

    Function f;
    double offset;
    int maxIterations;
    int traceLevel;
};

// GetW returns 1 when no matrix could be built, which looks like a real determinant; the error and
// matrixValid tell the two apart.
std::optional<wgBigReal> DeterminantAt(wgRCalcEngine& engine, double x) {
    const wgBigReal determinant = engine.GetW(x);
    return !error && engine.matrixValid ? std::optional(determinant) : std::nullopt;
}

void Negate(Vector<double>& vector) {
    for (double& element : vector) element = -element;
}

/// The number, from 1 to n, with the highest score; the first of equals.
template <class Score>
int BestOf(int n, Score score) {
    return std::ranges::max(std::views::iota(1, n + 1), {}, score);
}

wgEval FailedSearch() {
    if (IsVerbose()) lprintf("2D mode finder failed\n");
    return wgEval();
}

/// Follows the singular vector that resembles the guess's own to where its value vanishes.
wgEval& RefineNullVector(wgEval& result, const wgEval& guess, wgRCalcEngine& engine, int maxIterations) {
    // Each pass decomposes the matrix at x, picks the right singular vector most like the current
    // one, and runs the secant with these vectors held fixed. Since they are exact only at the x
    // where they were taken, passes repeat until x stands still.
    engine.SetEval(guess, wgCalcEngine::kKeepWalls);
    Vector<double> start = guess.GetStoredEvec();
    wgNormaliseVector(start);
    engine.nullVector = start;

    double x = guess.reval();
    for (int pass = 0; pass < WgSolverSettings.maxRootIterations; ++pass) {
        wgSVDstateR state;
        if (!BuildMatrixAt(engine, x) || !state.Update(engine.matrix)) return result = wgEval();
        const int l = BestOf(engine.nW, [&](int column) {
            return std::abs(VectorTDotProd(state.RightVector(column), engine.nullVector));
        });

        const double before = x;
        if (!wgRefineSingularValue(engine, x, state, l, maxIterations)) {
            // With x unmoved the next pass would do the same again. If x did move, fresh vectors
            // there may still lead to convergence.
            if (x == before) break;
            continue;
        }
        engine.nullVector = state.RightVector(l);
        if (!AreClose(x, before, WgSolverSettings.errlim / 100)) continue;

        // A singular vector is defined only up to its sign; this turns it to the side of the
        // normalised starting vector.
        if (VectorTDotProd(engine.nullVector, start) < 0) Negate(engine.nullVector);
        return wgModeAt(result, x, engine, true);
    }
    return result = FailedSearch();
}

}  // namespace

wgEval& wgModeAt(wgEval& result, double x, wgRCalcEngine& engine, bool hasNullVector) {
    wgSolverParms parms;
    engine.GetCalcParms(parms);
    result = wgEval();
    if (error) return result;

    result.SetReal(x, parms);
    engine.CompleteMode(result);
    // Must be set before StoreSolution, and stays set in the engine afterwards.
    engine.storingRoot = hasNullVector;
    engine.StoreSolution(result);
    return error ? result = wgEval() : result;
}

// Invalidates the matrix in any case, but allocates only when nW has changed.
void wgRCalcEngine::PrepareWork() {
    matrixValid = false;
    if (matrix.rows() == nW && nullVector.get_dim() == nW && pivots.get_dim() == nW) return;
    matrix.alloc(nW, nW);
    nullVector.alloc(nW);
    pivots.alloc(1, nW);
}

wgBigReal wgRCalcEngine::GetW(double shownEigenvalue) {
    if (!BuildMatrixAt(*this, shownEigenvalue)) return 1;

    double parity;
    pivots.alloc(1, nW);
    // The factors replace the matrix, so it must be built again before anything else uses it. A
    // failed factorisation counts as singular.
    if (!Mludcmp<double>(matrix.rowPointers(), nW, pivots, parity, 1e-20)) return 0;
    wgBigReal determinant = parity;
    // The determinant is the product of the diagonal times the sign of the row exchanges. Two
    // hundred factors of 1e-3 make 1e-600, which a plain double would turn into 0.
    for (int i = 1; i <= nW; ++i) determinant *= matrix(i, i);
    return determinant;
}

wgEval& wgRCalcEngine::FindRoot(wgEval& result, const wgEval& given, int maxIterations, bool polishOnly) {
    const wgEval guess = given;  // which may be the result itself
    result = wgEval();
    const wgCalcEngineInfo& info = wgCalcEngines.GetInfo(origsvp.solvid);
    if (!info.refinable) error.set("this operation not available for %s\n", info.longName);
    if (!error) Evaluate();
    if (error) return result;
    PrepareWork();

    // A stored vector helps only if it was computed with the same parameters and has the length of
    // the present matrix.
    const bool hasVector =
        info.ParmsEqual(guess.svp, origsvp) && guess.HasEvec() && guess.GetStoredEvec().get_dim() == nW;
    if (polishOnly && !hasVector) {
        CodeError("MWGCE::FindRoot", __FILE__, __LINE__);
        return result;
    }

    if (!polishOnly) wgHomeOnW(result, guess.reval(), *this);
    // An empty result means that the secant failed or was skipped by polishOnly.
    if (result.IsEmpty()) {
        if (!hasVector) return result = FailedSearch();
        RefineNullVector(result, guess, *this, maxIterations);
    } else if (Vector<double> found = result.GetStoredEvec();
               hasVector && found.get_dim() == nW && VectorTDotProd(found, guess.GetStoredEvec()) < 0) {
        // Keeps the sign of the guess's vector, so that a refined mode does not flip.
        Negate(found);
        result.setEvec(found);
    }
    if (!result.IsEmpty()) PrepareEval(result);
    return result;
}

wgEval& wgHomeOnW(wgEval& result, double x, wgRCalcEngine& engine) {
    const Secant secant{[&](double trial) { return DeterminantAt(engine, trial); }, 1e-8 * engine.k0,
                        WgSolverSettings.maxRootIterations, 2};
    const Secant::Outcome outcome = secant.Run(x);
    if (outcome == Secant::kOverrun && IsVerbose()) lprintf("OVERRUN in 2D mode finder\n");

    wgSVDstateR state;
    // Built anew at the final x, because the secant left LU factors of an earlier trial in the
    // matrix.
    if (outcome != Secant::kConverged || !BuildMatrixAt(engine, x) || !state.Update(engine.matrix))
        return result = wgEval();
    // The score is negated so that the singular value nearest zero wins; its right vector is the
    // null vector.
    engine.nullVector = state.RightVector(BestOf(engine.nW, [&](int l) { return -std::abs(state.sv[l]); }));
    return wgModeAt(result, x, engine, true);
}

wgEval& wgHomeOnRoot(wgEval& result, double a, double b, double c, wgRCalcEngine& engine) {
    std::optional<wgBigReal> first;
    bool varies = false;
    // Squaring turns a crossing of zero into a minimum that the minimiser can find. Failed trials
    // count as 1 and leave `varies` alone.
    const auto squaredDeterminant = [&](double x) -> wgBigReal {
        const std::optional<wgBigReal> value = DeterminantAt(engine, x);
        if (!value) return 1;
        if (IsVerbose(3)) lprintf("eval=%.14f err=%s\n", std::sqrt(std::abs(x)), ToString(*value).c_str());
        if (!first) first = value;
        varies = varies || *value != *first || *value == 0;
        return Sqr(*value);
    };
    const wgMinimum minimum = wgBrentMinimise(a, b, c, squaredDeterminant, 1e-11, 100);
    // A determinant that never changed has no meaningful minimum, so the result is then empty.
    if (!varies || !BuildMatrixAt(engine, minimum.x)) return result = wgEval();
    return wgModeAt(result, minimum.x, engine, false);
}

bool wgRefineSingularValue(wgRCalcEngine& engine, double& x, const wgSVDstateR& state, int l, int maxIterations) {
    const auto value = [&](double trial) -> std::optional<wgBigReal> {
        if (!BuildMatrixAt(engine, trial)) return std::nullopt;
        // With fixed vectors the value keeps its sign and can cross zero, where a freshly computed
        // singular value would only touch it.
        return state.Projection(engine.matrix, l);
    };
    const Secant::Outcome outcome = Secant{value, 1e-8, maxIterations, 3}.Run(x);
    if (outcome == Secant::kOverrun && IsVerbose()) lprintf("OVERRUN in 2D mode finder2\n");
    return outcome == Secant::kConverged;
}

void wgNormaliseVector(Vector<double>& vector) {
    double squares = 0;
    for (const double element : vector) squares += element * element;
    if (squares == 0) return;
    // A negative length flips the vector: (-3, 4) is divided by -5 and becomes (0.6, -0.8).
    const double length = vector[1] < 0 ? -std::sqrt(squares) : std::sqrt(squares);
    for (double& element : vector) element /= length;
}
