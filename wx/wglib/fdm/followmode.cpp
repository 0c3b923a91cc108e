#include "wx/wglib/fdm/followmode.h"

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/fdm/mirrorblocks.h"

namespace {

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

/// Of the modes near an eigenvalue, the one with most of a field that need not be a mode itself; nothing when the field
/// has spread over several.
std::optional<EigenPair> FindResembling(const SparseMatrix& matrix, double nearby, std::span<const double> field) {
    constexpr double kMostOfTheField = 0.71;  // half of its power
    ShiftedInverse inverse(matrix, nearby);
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

/// A mode keeps its parity, so it needs only its own block, and cannot be taken for one of another. There `solve` gets
/// the operator and the start, which may be empty.
std::optional<EigenPair> SolveInOwnBlock(const SparseMatrix& matrix, const fdmMesh& mesh, const fdmProblem& problem,
                                         std::span<const double> start, const auto& solve) {
    const std::vector<ParityBlock> blocks = SplitByParity(matrix, mesh, problem);
    const ParityBlock* block = FindBlockOf(blocks, start);
    std::vector<double> field = block ? block->FromWhole(start) : std::vector(start.begin(), start.end());
    Normalise(field);
    std::optional<EigenPair> pair = solve(block ? block->GetMatrix() : matrix, field);
    if (error || !pair) return std::nullopt;
    if (block) pair->vector = block->ToWhole(pair->vector);
    return pair;
}

/// A field that hardly reaches the walls is a mode whatever lies beyond them.
bool IsStillMode(const SparseMatrix& matrix, const EigenPair& mode) {
    constexpr double kTolerance = 1e-11;
    std::vector<double> residual = matrix.Times(mode.vector);
    for (std::size_t k = 0; k < residual.size(); ++k) residual[k] -= mode.value.real() * mode.vector[k];
    return std::sqrt(DotProduct(residual, residual)) <= kTolerance * std::abs(mode.value);
}

/// Calls `visit` with the number of each unknown at a transparent side, its permittivity, and the step across the side.
void VisitOpenSides(const fdmMesh& mesh, const fdmProblem& problem, const auto& visit) {
    const auto isOpen = [](const fdmSide& side) { return side.wall == fdmWall::kTransparent; };
    for (const fdmComponentBlock& block : fdmUnknowns(mesh, problem)) {
        const auto& [x, y] = block.box;
        const auto visitNode = [&](int i, int j, const fdmAxis& across) {
            visit(block.Number(i, j), mesh.Eps(i, j)[block.isEx ? 0 : 1], across.Step());
        };
        for (int j = y.first; j <= y.last && problem.dimension != fdmDimension::kAlongY; ++j) {
            if (isOpen(mesh.X().low)) visitNode(x.first, j, mesh.X());
            if (isOpen(mesh.X().high)) visitNode(x.last, j, mesh.X());
        }
        for (int i = x.first; i <= x.last && problem.dimension != fdmDimension::kAlongX; ++i) {
            if (isOpen(mesh.Y().low)) visitNode(i, y.first, mesh.Y());
            if (isOpen(mesh.Y().high)) visitNode(i, y.last, mesh.Y());
        }
    }
}

double LargestEpsOutside(const fdmMesh& mesh, const fdmProblem& problem) {
    double largest = 0;
    VisitOpenSides(mesh, problem, [&](int, double eps, double) { largest = std::max(largest, eps); });
    return largest;
}

}  // namespace

std::optional<EigenPair> fdmFollowMode(const SparseMatrix& matrix, const fdmMesh& mesh, const fdmProblem& problem,
                                       std::complex<double> nearby, std::span<const double> start) {
    constexpr double kSameMode = 0.9;
    return SolveInOwnBlock(matrix, mesh, problem, start, [&](const SparseMatrix& own, std::span<const double> field) {
        std::optional<EigenPair> pair = SolveFrom(own, nearby.real(), field);
        if (!pair && !error) error.set("Eigensolver: error 1 - no modes found\n");
        // Of a leaky mode, which has a complex field, one part alone tells nothing.
        const bool isComparable = !error && !field.empty() && nearby.imag() == 0 && pair->value.imag() == 0;
        // After a larger change the field's mean eigenvalue tells where to look.
        if (isComparable && Resemblance(*pair, field) < kSameMode)
            pair = FindResembling(own, DotProduct(field, own.Times(field)), field);
        return pair;
    });
}

fdmOpenWalls::fdmOpenWalls(const fdmMesh& mesh, const fdmProblem& problem, double k0)
    : mesh_(mesh), problem_(problem), k0_(k0), edge_(k0 * k0 * LargestEpsOutside(mesh, problem)) {
    // About right for a mode that the guide holds well.
    constexpr double kLeastContrast = 1e-3;
    firstEstimate_ = edge_ + std::max((mesh.shift - edge_) / 2, kLeastContrast * mesh.shift);
}

/// How fast a field that was solved with an estimate decays at the walls. If it does not, even walls without any decay,
/// which give the highest eigenvalue, would leave the mode below the edge: the guide does not hold it.
double fdmOpenWalls::DecayAtWalls(double estimate, double eigenvalue) const {
    const double decay = std::sqrt(estimate - edge_);
    return (decay + (eigenvalue - edge_) / decay) / 2;
}

/// To first order, a slower decay raises an eigenvalue by the field's intensity at the walls. This leaves it some room
/// for more, and spares the solves that would only show that the guide does not hold the mode.
bool fdmOpenWalls::MayReachEdge(const EigenPair& mode, double decay) const {
    constexpr double kRoom = 2;
    double atWalls = 0;  // of a vector of unit length, per um
    VisitOpenSides(mesh_, problem_,
                   [&](int n, double, double step) { atWalls += mode.vector[n] * mode.vector[n] / step; });
    return mode.value.real() + kRoom * decay * atWalls > edge_;
}

bool fdmOpenWalls::Solve(EigenPair& mode, double estimate) const {
    const SparseMatrix matrix = FDMBuildOperator(mesh_, problem_, k0_, estimate);
    if (IsStillMode(matrix, mode)) return true;
    const auto solve = [nearby = mode.value.real()](const SparseMatrix& own, std::span<const double> field) {
        return FindResembling(own, nearby, field);
    };
    std::optional<EigenPair> again = SolveInOwnBlock(matrix, mesh_, problem_, mode.vector, solve);
    if (again) mode = std::move(*again);
    return again.has_value();
}

bool fdmOpenWalls::Settle(EigenPair& mode, double estimate) const {
    constexpr int kMostSteps = 8;  // a mode near its cut-off still creeps then
    constexpr double kSettled = 1e-8, kLeastDecay = 0.01;
    const double firstDecay = std::sqrt(firstEstimate_ - edge_), start = estimate;
    EigenPair settled = mode;
    for (int step = 1; step <= kMostSteps && !error; ++step) {
        const double decay = DecayAtWalls(estimate, settled.value.real());
        if (decay < kLeastDecay * firstDecay || !MayReachEdge(settled, decay)) break;
        estimate = edge_ + decay * decay;
        const double before = settled.value.real();
        if (!Solve(settled, estimate)) break;
        // The error of the estimate counts squared in the eigenvalue, so that the next change would be far smaller.
        const double now = settled.value.real();
        const bool isSettled = std::abs(now - before) <= kSettled * std::abs(before) || step == kMostSteps;
        if (isSettled && now > edge_) {
            mode = std::move(settled);
            return true;
        }
    }
    return start != firstEstimate_ && !error && Solve(mode, firstEstimate_) && Settle(mode, firstEstimate_);
}
