#include "wx/wglib/roots/intervalroots.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

#include "common/process/ktrun.h"
#include "wx/wglib/engines/wgcalcengine.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/modes/shownvalues.h"
#include "wx/wglib/modes/wgeval.h"
#include "wx/wglib/roots/rootfinder.h"
#include "wx/wglib/roots/scanlog.h"
#include "wx/wglib/roots/zbrent.h"

namespace {

double ToleranceAt(double x) {
    return std::max(WgSolverSettings.errlim, 4 * std::numeric_limits<double>::epsilon() * std::abs(x));
}

bool HaveTheSameSign(double a, double b) {
    return (a > 0 && b > 0) || (a < 0 && b < 0);
}

bool IsMonotone(std::array<FunctionSample, 3> points) {
    std::ranges::sort(points, {}, &FunctionSample::x);
    return !HaveTheSameSign(points[1].f - points[0].f, points[1].f - points[2].f);
}

/// The same decomposition, with its triplets in the order and with the signs of the pattern.
wgSVDstateR Reordered(const wgSVDstateR& state, wgSVDstateR pattern) {
    pattern.Track(state.U, state.sv, state.V);
    pattern.x = state.x;
    return pattern;
}

/// A root is exact only for the singular vectors at its own place. So the interval is split at each root that the
/// vectors of one of its ends predict, until the root lies on an end.
class IntervalSearch {
public:
    IntervalSearch(List<wgEval>& modes, const wgScannedEngine& source, int j, int maxRoots)
        : modes_(modes), source_(source), j_(j), maxRoots_(maxRoots), matrices_(1, source.count) {}

    int GetFound() const { return found_; }

    void Search(const wgSVDstateR& first, const wgSVDstateR& second, const wgSVDstateR& outside) {
        if (IsDone()) return;
        ScanLog("finding roots in [%.14g,%.14g]\n", first.x, second.x);
        ScanMark("H");

        Pending pending;
        LookFrom(first, second, outside, 1, pending);
        if (!pending.innerRoot) LookFrom(second, first, outside, 2, pending);
        if (IsDone() || (!pending.innerRoot && !pending.failed)) return;

        if (!pending.innerRoot) ScanLog("halving interval...\n");
        wgSVDstateR split;
        split.x = pending.innerRoot.value_or((first.x + second.x) / 2);
        split.Interpolate(first, second);
        if (!source_.GetMatrices(matrices_, split.x, j_) || !split.Update(matrices_[j_])) return;

        const wgSVDstateR beyond = Reordered(outside, split);
        Search(split, Reordered(first, split), beyond);
        Search(split, Reordered(second, split), beyond);
    }

private:
    struct Pending {
        std::optional<double> innerRoot;
        bool failed = false;
    };

    bool IsDone() const { return error || found_ >= maxRoots_; }

    void LookFrom(const wgSVDstateR& near, const wgSVDstateR& far, const wgSVDstateR& outside, int direction,
                  Pending& pending) {
        const Matrix<double> atFar = far.Rebuild(), atOutside = outside.Rebuild();
        for (int i = 1; i <= near.sv.get_dim() && !IsDone(); ++i) {
            const FunctionSample here{near.x, near.sv[i]}, there{far.x, near.Projection(atFar, i)};
            if (HaveTheSameSign(here.f, there.f)) continue;
            if (!IsMonotone({here, there, {outside.x, near.Projection(atOutside, i)}})) continue;

            ScanLog("detected root for W[%d] (DIRN=%d)\n", i, direction);
            const std::optional<double> root = wgRefineTrackedRoot(near, there, i);
            ScanMark("x");
            if (!root) {
                ScanLog("argh, could not find approximate root!\n");
                pending.failed = true;
            } else if (std::abs(*root - near.x) < ToleranceAt(near.x)) {
                AddModeFromState(near, i);
            } else if (std::abs(*root - far.x) < ToleranceAt(far.x)) {
                ScanLog("Found mode at approximate posn. ignoring\n");
            } else {
                pending.innerRoot = root;
            }
        }
    }

    /// Damped secant steps on value i, with the vectors of the state held fixed.
    std::optional<double> wgRefineTrackedRoot(const wgSVDstateR& state, FunctionSample end, int i) {
        constexpr double kLeastDamping = 0.1, kNoise = 1e-8;
        const double tolerance = ToleranceAt(state.x), low = std::min(state.x, end.x), high = std::max(state.x, end.x);
        if (high - low < 2 * tolerance) return state.x;

        FunctionSample now{state.x, state.sv[i]}, before = end;
        double damping = 1;
        for (int evaluations = 0; damping >= kLeastDamping;) {
            if (now.f == before.f) {
                ScanLog("W not monotonic in this interval\n");
                break;
            }
            const double x = now.x + damping * now.f * (now.x - before.x) / (before.f - now.f);
            if (!(x >= low && x <= high)) {
                ScanLog("gone out of bounds.\nReducing factor to %.14g\n", damping /= 2);
                continue;
            }
            if (std::abs(x - now.x) < tolerance) return x;

            if (!source_.GetMatrices(matrices_, x, j_)) break;
            const double f = state.Projection(matrices_[j_], i);
            ScanLog("%d xval=%.14g Dxval=%.14g err=%.4g\n", evaluations, x, std::abs(x - now.x), f);
            ScanMark("*");
            if (++evaluations > WgSolverSettings.maxRootIterations) {
                ScanLog("OVERRUN in 2d mode finder\n");
                break;
            }

            if (std::abs(f) > std::max({kNoise, std::abs(now.f), std::abs(before.f)})) {
                ScanLog("step too large.\nReducing factor to %.14g\n", damping /= 2);
            } else {
                ScanLog("step OK\n");
                damping = 1;
                before = std::exchange(now, {x, f});
            }
        }
        ScanLog("failed to find root\n");
        return std::nullopt;
    }

    void AddModeFromState(const wgSVDstateR& state, int i) {
        wgRCalcEngine& engine = source_.engine;
        engine.nullVector = state.RightVector(i);
        wgEval mode;
        if (wgModeAt(mode, state.x, engine, true).IsEmpty()) return;
        engine.CompleteMode(mode, source_.options);
        if (wgInsertEvalInOrder(modes_, mode, true) < 1) return;

        ScanLog("FOUND MODE AT: %.14g\n", state.x);
        ScanMark("o");
        ++found_;
    }

    List<wgEval>& modes_;
    const wgScannedEngine& source_;
    int j_;
    int maxRoots_;
    int found_ = 0;
    Array1d<Matrix<double>> matrices_;
};

}  // namespace

bool wgScannedEngine::GetMatrices(Array1d<Matrix<double>>& matrices, double x, int only) const {
    RunSignal::Spin();
    if (error) return false;
    matrices.alloc(1, count);
    Array1d<int> wanted(1, count);
    for (int j = 1; j <= count; ++j) {
        wanted[j] = only == 0 || j == only;
        if (wanted[j] && matrices[j].rows() != engine.nW) matrices[j].alloc(engine.nW, engine.nW);
    }
    engine.GetMatrix(matrices, wgShownToEv(x, engine.origsvp.lambda), wanted, options);
    return !error && engine.matrixValid;
}

int wgFindIntervalRoots(List<wgEval>& modes, const wgScannedEngine& source, int j, const wgSVDstateR& first,
                        const wgSVDstateR& second, const wgSVDstateR& outside, int maxRoots) {
    IntervalSearch search(modes, source, j, maxRoots);
    search.Search(first, second, outside);
    return search.GetFound();
}
