// Solving one mode again from an earlier one: at another wavelength, on another grid or for a changed guide.

#include <algorithm>
#include <cmath>
#include <new>

#include "common/geometry/calcdiagnostics.h"
#include "common/process/ktprocess.h"
#include "common/process/ktrun.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/fdm/fdmengine.h"
#include "wx/wglib/fdm/mirrorblocks.h"
#include "wx/wglib/fdm/sparseeigen.h"
#include "wx/wglib/modes/wgeval.h"

namespace {

void WarnOfLargePmls(const fdmMesh& mesh, const fdmWalls& walls) {
    const auto isLarge = [](const wgBCpars& wall, const fdmAxis& axis) { return wall.pml > 10 * axis.length; };
    if (isLarge(walls[0], mesh.X()) || isLarge(walls[1], mesh.X()))
        calcDiagnostics.set("lhs/rhs pml's are rather large! \n Suggested size is between 0 and guide width\n");
    if (isLarge(walls[2], mesh.Y()) || isLarge(walls[3], mesh.Y()))
        calcDiagnostics.set("top/bottom pml's are rather large! \n Suggested size is between 0 and guide height\n");
    if (std::ranges::any_of(walls, [](const wgBCpars& wall) { return wall.pml.GetValue() != 0; }))
        calcDiagnostics.set("pml's ignored by real solver\n\n");
}

std::optional<EigenPair> SolveFrom(const SparseMatrix& matrix, double shift, std::span<const double> start) {
    ShiftedInverse inverse(matrix, shift);
    if (!start.empty()) return RefineEigenPair(inverse, start, WgSolverSettings.errlim);

    std::vector<EigenPair> pairs = SparseEigenDriver(inverse, {.tolerance = WgSolverSettings.errlim});
    return pairs.empty() ? std::nullopt : std::optional(std::move(pairs.front()));
}

/// Of unit vectors.
double Resemblance(const EigenPair& pair, std::span<const double> field) {
    return std::abs(DotProduct(pair.vector, field));
}

/// The mode with most of a field that is no longer one itself, as after a larger change of the guide; nothing when the
/// field has spread over several. The field's mean eigenvalue tells where to look.
std::optional<EigenPair> FindResembling(const SparseMatrix& matrix, std::span<const double> field) {
    constexpr double kMostOfTheField = 0.71;  // half of its power
    ShiftedInverse inverse(matrix, DotProduct(field, matrix.Times(field)));
    const int count = std::min(8, matrix.Order() - 2);
    std::vector<EigenPair> pairs =
        SparseEigenDriver(inverse, {.count = count, .tolerance = WgSolverSettings.errlim, .start = field});
    if (pairs.empty()) return std::nullopt;
    EigenPair& best = *std::ranges::max_element(pairs, {}, [&](const auto& pair) { return Resemblance(pair, field); });
    return Resemblance(best, field) > kMostOfTheField ? std::optional(std::move(best)) : std::nullopt;
}

/// Null unless nearly all of the vector has one parity.
const ParityBlock* FindBlockOf(const std::vector<ParityBlock>& blocks, std::span<const double> vector) {
    constexpr double kLeastShare = 0.99;
    if (vector.empty()) return nullptr;
    for (const ParityBlock& block : blocks) {
        const std::vector<double> part = block.ToWhole(block.FromWhole(vector));
        if (DotProduct(part, part) > kLeastShare * DotProduct(vector, vector)) return &block;
    }
    return nullptr;
}

}  // namespace

wgEval& wgFDMEngineR::FindRoot(wgEval& result, const wgEval& guess, int /*maxIterations*/, bool /*polishOnly*/) try {
    const RunSignal run;
    SetEval(guess, kKeepWalls);
    TakeGuideWalls();
    if (!error && (guess.svp.hsymmetry != origsvp.hsymmetry || guess.svp.vsymmetry != origsvp.vsymmetry))
        error.set("Symmetry planes parameters must not be changed \n before polishing\n");
    Evaluate();

    const fdmMesh* mesh = GetCurrentMesh();
    if (mesh) WarnOfLargePmls(*mesh, walls_);
    if (!mesh || !SolveNearShift(*mesh, ResampleStartVector(guess, *mesh))) return result = wgEval();
    result = MakeMode();
    CompleteMode(result);
    return result;
} catch (const std::bad_alloc&) {
    error.set("Out of memory\n");
    return result = wgEval();
}

std::vector<double> wgFDMEngineR::ResampleStartVector(const wgEval& mode, const fdmMesh& mesh) const {
    const std::optional<fdmModeRecord> record = fdmModeRecord::From(mode);
    if (!record || evec_.get_dim() == 0) return {};
    const Setup old = Setup::From(mode.svp);
    const std::optional<fdmMesh> oldMesh = error ? std::nullopt : MakeMesh(old, record->walls, {hsymmetry, vsymmetry});
    if (!oldMesh || evec_.get_dim() != fdmCountOf(fdmStoredUnknowns(*oldMesh, old.problem))) return {};

    std::vector<double> start = fdmTransverseField(*oldMesh, old.problem, evec_).Resample(mesh, setup_.problem);
    if (!(Normalise(start) > 0)) start.clear();
    return start;
}

bool wgFDMEngineR::SolveNearShift(const fdmMesh& mesh, const std::vector<double>& start) {
    constexpr double kSameMode = 0.9;
    const FPFlagsKeeper faultsOfBadMatrix;
    const std::complex<double> estimate = eigenvalue_;
    const SparseMatrix matrix = FDMBuildOperator(mesh, setup_.problem, k0, estimate);
    if (!fdmCheckOperator(matrix)) return false;

    // A mode keeps its parity, so it needs only its own block, and cannot be taken for one of another.
    const std::vector<ParityBlock> blocks = SplitByParity(matrix, mesh, setup_.problem);
    const ParityBlock* block = FindBlockOf(blocks, start);
    const SparseMatrix& own = block ? block->GetMatrix() : matrix;
    std::vector<double> field = block ? block->FromWhole(start) : start;
    Normalise(field);
    std::optional<EigenPair> pair = SolveFrom(own, estimate.real(), field);
    if (!pair && !error) error.set("Eigensolver: error 1 - no modes found\n");
    // Of a leaky mode, which has a complex field, one part alone tells nothing.
    const bool isComparable = !error && !field.empty() && estimate.imag() == 0 && pair->value.imag() == 0;
    if (isComparable && Resemblance(*pair, field) < kSameMode) pair = FindResembling(own, field);
    if (error || !pair) return false;

    if (block) pair->vector = block->ToWhole(pair->vector);
    if (estimate.imag() * pair->value.imag() < 0) pair->value = std::conj(pair->value);
    HoldSolution(pair->value, ExpandLineVector(mesh, setup_.problem, std::move(pair->vector)));
    return true;
}
