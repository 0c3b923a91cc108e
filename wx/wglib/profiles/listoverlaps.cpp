// The overlaps among the modes of a list.

#include <algorithm>
#include <cmath>
#include <optional>

#include "common/process/ktrun.h"
#include "ui/projects/ktprojnode.h"
#include "wx/wglib/effidx/effidxoverlaps.h"
#include "wx/wglib/effidx/effidxparms.h"
#include "wx/wglib/engines/wgenginecache.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/guides/rwggenerator.h"
#include "wx/wglib/guides/wguide.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/profiles/wgvmprofile.h"

namespace {

using ComplexMatrix = Matrix<std::complex<double>>;

constexpr double kBadEntry = 1e50;

/// Such modes have exact overlaps, and their profiles no meaningful extent along one axis.
bool HasSlabModes(const wgSolverParms& parms) {
    if (parms.GetFamily() != solverid::kEffectiveIndex) return false;
    int dimension;
    wgRWGGenParms options;
    return SolverParms2EFFIDX(parms, dimension, options) && dimension != kEffIdx3D;
}

void BuildProfiles(wgEVlist& list, wgEngineCache& engines) {
    for (wgActiveEVtype& entry : list.entries) {
        if (error || entry.state == wgActiveEVtype::kBad) continue;
        wgEVprofile& profile = entry.mode.profile;
        profile.nx = list.rvp.nx;
        profile.ny = list.rvp.ny;
        profile.engineCache = &engines;
        profile.Update();
        profile.UseEngine(nullptr);
    }
}

/// In blocks so small that two of them stay in memory, while other profiles wait in their cache files.
void FillOverlaps(ComplexMatrix& overlaps, const Array1d<const wgEval*>& modes) {
    const int n = modes.get_dim();
    std::vector<const wgVMProfile*> profiles;
    for (const wgEval* mode : modes) profiles.push_back(mode->getVMP());
    if (error) return;

    const int limit = WgSolverSettings.maxvmpcachesize;
    const int fitting = limit < 1 ? 2 * n : static_cast<int>(std::min(limit / profiles[0]->CacheSizeMB(), 2.0 * n));
    const int block = std::max(2, fitting / 2);

    RunSignal run;
    double done = 0;
    for (int firstRow = 0; firstRow < n; firstRow += block) {
        for (int firstColumn = 0; firstColumn < n; firstColumn += block) {
            for (int i = firstRow; i < std::min(firstRow + block, n); ++i) {
                for (int j = firstColumn; j < std::min(firstColumn + block, n) && !error; ++j) {
                    overlaps(i + 1, j + 1) = wgCalcVMPOverlap(*profiles[i], *profiles[j]);
                    run.Progress(++done / n / n);
                }
            }
        }
    }
}

/// m = L U without pivoting, so that the order of the modes stays. L has ones on its diagonal, which are not stored.
bool Factorise(ComplexMatrix& m) {
    const int n = m.rows();
    for (int k = 1; k <= n; ++k) {
        if (m(k, k) == 0.0) {
            error.set("singular matrix?");
            return false;
        }
        for (int i = k + 1; i <= n; ++i) {
            m(i, k) /= m(k, k);
            for (int j = k + 1; j <= n; ++j) m(i, j) -= m(i, k) * m(k, j);
        }
    }
    return true;
}

/// Each factor becomes its inverse, in its place.
void InvertFactors(ComplexMatrix& m) {
    const int n = m.rows();
    for (int i = 1; i <= n; ++i) {
        m(i, i) = 1.0 / m(i, i);
        for (int k = i + 1; k <= n; ++k) {
            std::complex<double> lower = m(k, i), upper = m(i, i) * m(i, k);
            for (int j = i + 1; j < k; ++j) {
                lower += m(k, j) * m(j, i);
                upper += m(i, j) * m(j, k);
            }
            m(k, i) = -lower;
            m(i, k) = -upper / m(k, k);
        }
    }
}

}  // namespace

void wgEVlist::CalcOverlaps(ComplexMatrix& overlaps) {
    UpdateStates();
    const int n = entries.size();
    overlaps.alloc(n, n);

    RunSignal run;
    wgEngineCache engines(guide);
    const bool slabModes = HasSlabModes(svp);
    if (!slabModes) BuildProfiles(*this, engines);

    for (int i = 1; i <= n; ++i) {
        for (int j = 1; j <= n && !error; ++j) {
            const wgActiveEVtype &a = entries[i], &b = entries[j];
            if (a.state == wgActiveEVtype::kBad || b.state == wgActiveEVtype::kBad) {
                overlaps(i, j) = kBadEntry;
            } else if (!slabModes) {
                overlaps(i, j) = wgCalcVMPOverlap(*a.mode.getVMP(), *b.mode.getVMP());
            } else if (j >= i) {
                std::complex<double> first, second;
                Calc1Doverlap(first, second, a.mode, b.mode, *engines.GetEngine(svp.solvid));
                overlaps(i, j) = -first;
                overlaps(j, i) = second;
            }
        }
        run.Progress(static_cast<double>(i) / n);
    }
}

void wgEVlist::CalcListError() {
    const ktProjNodeLock lock(guide ? guide->getOwnerNode() : nullptr);
    ComplexMatrix overlaps;
    CalcOverlaps(overlaps);
    if (error) return;

    std::optional<double> largest;
    for (int i = 1; i <= overlaps.rows(); ++i) {
        for (int j = i + 1; j <= overlaps.rows(); ++j) {
            if (overlaps(i, j) != kBadEntry) largest = std::max(largest.value_or(0), std::abs(overlaps(i, j)));
        }
    }
    if (!largest) return error.set("found no consistent modes");
    evlisterr = *largest;
}

void wgEVlist::CalcProfileBasis() {
    Array1d<const wgEval*> modes;
    GetActiveModes(modes);
    if (error || modes.get_dim() == 0) return;

    overlapMatrix.alloc(modes.get_dim(), modes.get_dim());
    const int family = svp.GetFamily();
    if (family == solverid::kEffectiveIndex || family == solverid::kFiniteDifference)
        return overlapMatrix.SetDiagonal(1);

    FillOverlaps(overlapMatrix, modes);
    if (!error && Factorise(overlapMatrix)) InvertFactors(overlapMatrix);
}
