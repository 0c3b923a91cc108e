// The search of an engine that only supplies matrices. It walks down the window in steps over which the singular values
// stay predictable, and looks for the places where one of them changes its sign.

#include <algorithm>
#include <cmath>
#include <deque>

#include "common/geometry/calcdiagnostics.h"
#include "common/process/ktrun.h"
#include "wx/wglib/engines/wgcalcengine.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/guides/wgbcpars.h"
#include "wx/wglib/guides/wguide.h"
#include "wx/wglib/modes/shownvalues.h"
#include "wx/wglib/modes/wgeval.h"
#include "wx/wglib/roots/intervalroots.h"
#include "wx/wglib/roots/scanlog.h"

namespace {

// Distance between the three starting points, and also the first step tried after them.
constexpr double kFirstStep = 1e-8;
constexpr double kSmallestStep = 1e-10;
constexpr double kLargestGrowth = 10;
/// The error of extrapolation that the step control aims at.
constexpr double kErrorGoal = 0.02;

// One sampled eigenvalue. The matrices are kept beside their decompositions because MeasureErrors
// projects the older ones onto the newest singular vectors.
struct ScanPoint {
    double x = 0;
    Array1d<Matrix<double>> matrices;
    Array1d<wgSVDstateR> states;
};

// Holds three accepted points between steps and adds a fourth on trial. AddPoint decomposes it,
// MeasureErrors decides whether the step stands, and FindRootsOfStep and Deliver then deal with
// the newest interval. The constructor's arguments are kept by reference and must outlive the
// scanner.
class ModeScanner {
public:
    ModeScanner(const wgScannedEngine& source, const wgSolverParms& parms, const wgProgressFn& progress,
                const wgFoundModeFn& onFound, wgEVsearchContext& context)
        : source_(source), parms_(parms), progress_(progress), onFound_(onFound), context_(context) {}

    // Three points a tiny step apart start the scan, since a trial can only be judged against
    // three before it. A false from AddPoint or from a callback ends the scan early.
    void Scan(double high, double low) {
        for (int k = 0; k < 3; ++k) {
            ScanLog("trying xval= %.14g\n", high - k * kFirstStep);
            if (!AddPoint(high - k * kFirstStep) || !Report(wgEVlistBuildEvent::kScanStarted)) return;
        }

        for (double step = kFirstStep; !error && points_.back().x > low;) {
            const double from = points_.back().x;
            step = std::max(step, SmallestStepAt(from));
            // The last step is cut short so that the scan ends on low itself.
            const double x = std::max(from - step, low);
            ScanLog("trying xval= %.14g ; step=%.14g\n", x, -step);
            ScanMark(".");
            source_.engine.SetCalcParms(parms_);  // a callback may have driven the engine
            if (!AddPoint(x)) return;

            const double largestError = MeasureErrors();
            // A trial at the smallest step is accepted whatever its error, or the loop could never
            // get past a place where the values jump.
            if (largestError > kErrorGoal && step > SmallestStepAt(from)) {
                // Starts from the distance really tried, which may have been cut at low. An error
                // of 0.08 gives sqrt(0.02 / 0.08) / 2, a quarter of it.
                step = (from - x) * std::sqrt(kErrorGoal / largestError) / 2;
                ScanLog("dWmax = %.14g > DWTOL. Reducing step to %.14g \n", largestError, -step);
                points_.pop_back();
                continue;
            }
            if (largestError <= kErrorGoal) {
                step *= Growth(largestError);
                ScanLog("dWmax = %.14g < DWTOL. Increasing step to %.14g \n", largestError, -step);
            }

            if (!Deliver(FindRootsOfStep()) || !Report(wgEVlistBuildEvent::kScanStep)) return;
            // Leaves three points again, so that the next trial becomes points_[3].
            points_.pop_front();
            ScanLog("going to next step\n");
        }
    }

private:
    // The relative term takes over beyond |x| = 1e4. At 1e6 the floor is 1e-8, which still changes
    // a double of that size.
    static double SmallestStepAt(double x) { return std::max(kSmallestStep, 1e-14 * std::abs(x)); }
    // A misfit of 0.02 leaves the step alone, 0.005 gives (1 + 2) / 2 = 1.5, and no misfit gives
    // the full tenfold.
    static double Growth(double misfit) {
        return misfit > 0 ? std::min((1 + std::sqrt(kErrorGoal / misfit)) / 2, kLargestGrowth) : kLargestGrowth;
    }

    /// Decomposes the matrices at x, following the singular vectors of the points before.
    bool AddPoint(double x) {
        ScanPoint point{x, {}, Array1d<wgSVDstateR>(1, source_.count)};
        if (!source_.GetMatrices(point.matrices, x)) return false;
        for (int j = 1; j <= source_.count; ++j) {
            wgSVDstateR& state = point.states[j];
            // The state before serves as the reference, so that number l follows the same singular
            // value from point to point. The first point has no reference and keeps the order of
            // its own decomposition.
            if (!points_.empty()) state = points_.back().states[j];
            state.x = x;
            // Extrapolates the vectors along the last two points; for equal steps that is twice
            // the newer minus the older. Update then matches the new vectors against this
            // forecast.
            if (points_.size() == 3) state.Interpolate(points_[2].states[j], points_[1].states[j]);
            if (!state.Update(point.matrices[j])) return false;
        }
        points_.push_back(std::move(point));
        return true;
    }

    /// How well the newest values follow from the three points before; returns the worst.
    double MeasureErrors() {
        const auto &a = points_[0], &b = points_[1], &c = points_[2], &d = points_[3];
        errors_.alloc(source_.count, source_.engine.nW);
        double largest = 0;
        for (int j = 1; j <= source_.count; ++j) {
            const wgSVDstateR& state = d.states[j];
            for (int l = 1; l <= source_.engine.nW; ++l) {
                // Older matrices are projected onto the newest vectors, so that all four numbers
                // measure the same combination and a turning of the vectors does not count as
                // error.
                const auto value = [&](const ScanPoint& point) { return state.Projection(point.matrices[j], l); };
                const double misfit = wgTrackedError({a.x, b.x, c.x, d.x}, {value(a), value(b), value(c), state.sv[l]});
                errors_(j, l) = misfit / kErrorGoal;
                largest = std::max(largest, misfit);
            }
        }
        return largest;
    }

    /// A value that lands exactly on 0 counts for this step, and not for the next.
    int CountRoots(int j) const {
        int count = 0;
        for (int l = 1; l <= source_.engine.nW; ++l) {
            // The interval searched runs from v to w; u only shows the trend before it.
            const double u = points_[1].states[j].sv[l], v = points_[2].states[j].sv[l], w = points_[3].states[j].sv[l];
            if (w == 0) {
                ScanLog("W[%d][%d] has hit a zero at xval=%.14g\n", j, l, points_[3].x);
                ++count;
            } else if (v != 0 && (v > 0) != (w > 0)) {
                // The values 3, 1, -1 head steadily through zero and make a root. The values 1, 3,
                // -4 first move away from zero, so the change of sign is taken for a pole.
                const bool isRoot = std::min(u, w) <= v && v <= std::max(u, w);
                ScanLog("W[%d][%d] has changed sign (type %s)\n", j, l, isRoot ? "ROOT" : "POLE");
                if (isRoot) ++count;
            } else if (u * v > 0 && std::abs(v) < std::min(std::abs(u), std::abs(w))) {
                ScanLog("W[%d][%d] has changed possible minimum\n", j, l);
            }
        }
        return count;
    }

    List<wgEval> FindRootsOfStep() const {
        List<wgEval> modes;
        for (int j = 1; j <= source_.count && !error; ++j) {
            const int count = CountRoots(j);
            if (count == 0) continue;
            ScanLog("finding W[%d] roots...\n", j);
            ScanMark("WI");
            // The count limits what this matrix may add; the list is shared by the matrices of the
            // step.
            wgFindIntervalRoots(modes, source_, j, points_[3].states[j], points_[2].states[j], points_[1].states[j],
                                count);
            ScanMark("\n");
        }
        return modes;
    }

    /// False when the scan is to end.
    bool Deliver(List<wgEval> modes) {
        for (wgEval& mode : modes) {
            mode.profile.UseEngine(&source_.engine);
            // Compares with an earlier step only, not within this list, because delivered_ changes
            // after the loop.
            if (std::ranges::any_of(delivered_, [&](const wgEval& earlier) { return AreEqual(mode, earlier, true); })) {
                ScanLog("argh builder has re-found a previous mode!!!\n");
                continue;
            }
            source_.engine.PrepareEval(mode);
            const bool goesOn = !error && (!onFound_ || onFound_(mode, 0, context_));
            // Report is called first, so that progress hears of the mode even when onFound has
            // asked to stop.
            if (!Report(wgEVlistBuildEvent::kModeFound) || !goesOn) return false;
        }
        // A step without modes leaves the earlier ones in place for later comparison.
        if (!modes.empty()) delivered_ = std::move(modes);
        return !error;
    }

    bool Report(int code) const { return !progress_ || progress_({code, &points_.back().states, &errors_}); }

    const wgScannedEngine& source_;
    const wgSolverParms& parms_;
    const wgProgressFn& progress_;
    const wgFoundModeFn& onFound_;
    wgEVsearchContext& context_;

    std::deque<ScanPoint> points_;  // the last three that were accepted, then the one on trial
    Matrix<double> errors_;         // by matrix and value, as a fraction of the goal
    List<wgEval> delivered_;        // in the last step that found any
};

}  // namespace

void wgRCalcEngine::FindModes(const wgRivexParms& options, const wgSolverParms& parms, const wgProgressFn& progress,
                              const wgFoundModeFn& onFound, wgEVsearchContext& context) {
    if (error) return;
    double high, low;
    options.GetEvRange(high, low, parms.lambda);
    // Written as a negation so that a NaN bound is refused as well.
    if (!(low < high)) return error.set("bad eff-index range in RIVEX options\n");

    const RunSignal run;
    RefreshWorkGuide();
    SetCalcParms(parms);
    if (std::ranges::any_of(workGuide->GetWalls(), [](const wgBCpars* wall) { return wall->pml != 0; }))
        calcDiagnostics.set("pml's ignored by real solver\n\n");
    const wgScannedEngine source{*this, options, GetNumW(options)};
    if (!error) Evaluate();
    if (error) return;

    if (WgSolverSettings.solverVerbosity > 2) lprintf("-----------------\n    begin scan.  \n-----------------\n");
    // From here on the bounds are eigenvalues as shown. The top is cut to just above evmax; if
    // that falls below low, nothing is scanned and no error is set.
    high = std::min(wgEvToShown(high, parms.lambda), wgEvToShown(evmax, parms.lambda) + 1e-6);
    low = wgEvToShown(low, parms.lambda);
    if (high >= low) ModeScanner(source, parms, progress, onFound, context).Scan(high, low);
}
