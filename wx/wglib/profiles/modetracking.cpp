#include "wx/wglib/profiles/modetracking.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "common/numbers/constants.h"
#include "common/process/ktrun.h"
#include "wx/wglib/engines/wgcalcengine.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/modes/wgeval.h"
#include "wx/wglib/profiles/wgvmprofile.h"

namespace {

/// Extrapolates from the last three modes. It works in the effective index squared, which changes far more slowly with
/// the wavelength than beta squared.
class Predictor {
public:
    void Add(const wgEval& mode) {
        if (points_.size() == 3) points_.erase(points_.begin());
        points_.push_back({mode.svp.lambda, mode.GetEvRaw() / (mode.ko() * mode.ko())});
    }

    std::complex<double> BetaSquaredAt(double lambda) const {
        std::complex<double> sum;
        for (const Point& point : points_) {
            double weight = 1;
            for (const Point& other : points_) {
                if (other.lambda != point.lambda) weight *= (lambda - other.lambda) / (point.lambda - other.lambda);
            }
            sum += weight * point.neffSquared;
        }
        return sum * std::pow(physics::kTwoPi / lambda, 2);
    }

private:
    struct Point {
        double lambda;
        std::complex<double> neffSquared;
    };

    std::vector<Point> points_;
};

void BuildProfile(wgEval& mode, wgCalcEngine& engine) {
    mode.profile.UseEngine(&engine);
    mode.profile.Update();
}

/// The mode's root at another wavelength, with its profile; the empty mode when there is none.
wgEval SolveNear(const wgEval& mode, double lambda, std::complex<double> betaSquared, wgCalcEngine& engine) {
    wgSolverParms parms = mode.svp;
    parms.lambda = lambda;
    wgEval guess = mode, found;
    guess.Set(betaSquared.real(), betaSquared.imag(), parms);

    engine.SetCalcParms(parms);
    engine.SetEval(guess, wgCalcEngine::kWholeMode);
    engine.FindRoot(found, guess, WgSolverSettings.maxRootIterations, false);
    if (error || found.IsEmpty()) return wgEval();

    found.profile.nx = mode.profile.nx;
    found.profile.ny = mode.profile.ny;
    BuildProfile(found, engine);
    return found;
}

/// Whether less than a tenth of the one field is foreign to the other. Both cross terms enter, so that the ratio of E
/// to H, which changes with the wavelength, drops out.
bool HaveTheSameShape(const wgVMProfile& a, const wgVMProfile& b) {
    constexpr double kLargestRemainder = 0.1;
    const double shared = std::abs(wgCalcVMPOverlap(a, b) * wgCalcVMPOverlap(b, a));
    const double whole = std::abs(a.secondFactor * b.secondFactor);
    return std::abs(whole - shared) < kLargestRemainder * kLargestRemainder * whole;
}

}  // namespace

wgEval wgTrackMode(const wgEval& mode, const wgSolverParms& parms, wgCalcEngine& engine) {
    constexpr double kSmallestStep = 1e-12;
    RunSignal run;
    wgEval current = mode;
    BuildProfile(current, engine);
    if (error) return wgEval();

    Predictor predictor;
    predictor.Add(current);
    const double start = mode.svp.lambda, target = parms.lambda;

    // As fractions of the way.
    double done = 0, step = 1;
    while (step >= kSmallestStep) {
        const bool isLast = step >= 1 - done;
        if (isLast) step = 1 - done;
        run.Progress(done + step);

        const double lambda = isLast ? target : std::lerp(start, target, done + step);
        const wgEval trial = SolveNear(current, lambda, predictor.BetaSquaredAt(lambda), engine);
        if (error) break;
        if (trial.IsEmpty() || !HaveTheSameShape(*current.getVMP(), *trial.getVMP())) {
            step /= 10;
            continue;
        }
        if (isLast) return trial;

        current = trial;
        predictor.Add(current);
        done += step;
        step *= 2;
    }
    return wgEval();
}
