#include "wx/wglib/fdm/fallingspectrum.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "common/errors/kterror.h"

namespace {

// As fractions of the scale.
constexpr double kDegenerate = 1e-10;
/// A shift closer to an eigenvalue than this costs the other ones their digits.
constexpr double kClearance = 1e-6;

/// 1/um^2; a value so far above the bound still counts as on it.
constexpr double kBoundSlack = 1e-5;

}  // namespace

FallingSpectrum::FallingSpectrum(const SparseMatrix& matrix, Options options)
    : matrix_(matrix), options_(std::move(options)), shift_(options_.upperBound + kClearance * options_.scale) {}

/// One start vector holds only one mixture of degenerate modes, and the iteration finds the others by the luck of
/// rounding. So where it finds any, other start vectors are tried until one brings nothing new.
std::vector<EigenPair> FallingSpectrum::Solve(int count, EigenOptions::Selection selection) {
    constexpr double kLeastNewPart = 0.03;
    std::vector<EigenPair> batch;
    bool mayLackPartners = true;
    for (unsigned seed = 1; mayLackPartners; ++seed) {
        mayLackPartners = false;
        for (EigenPair& pair : SolveOnce(count, selection, seed)) {
            const bool hasPartners = CountPartners(pair, batch) > 0;
            if (hasPartners) {
                // Two vectors of the same run are independent, however small their angle.
                if (!(Orthogonalise(pair, batch) > (seed == 1 ? 0 : kLeastNewPart))) continue;
                mayLackPartners = true;
            }
            if (hasPartners || seed == 1) batch.push_back(std::move(pair));
        }
    }
    SortFalling(batch);
    return batch;
}

std::vector<EigenPair> FallingSpectrum::SolveOnce(int count, EigenOptions::Selection selection, unsigned seed) {
    if (error) return {};
    if (!inverse_) inverse_.emplace(matrix_, shift_);
    std::vector<EigenPair> pairs = SparseEigenDriver(*inverse_, {.count = std::min(count, matrix_.Order() - 2),
                                                                 .selection = selection,
                                                                 .tolerance = options_.tolerance,
                                                                 .seed = seed,
                                                                 .onStep = options_.onStep});
    // Rounding turns two equal real values into a conjugate pair.
    for (EigenPair& pair : pairs)
        if (std::abs(pair.value.imag()) < kDegenerate * options_.scale / 2) pair.value.imag(0);
    return pairs;
}

/// Adds the new pairs of a batch up to the value `highest`.
void FallingSpectrum::Keep(std::vector<EigenPair> batch, double highest) {
    for (EigenPair& pair : batch) {
        if (!MakeIndependent(pair, batch)) continue;
        if (pair.value.real() <= shift_) known_.push_back(pair);
        if (pair.value.real() <= highest) waiting.push_back(pair);
    }
}

void FallingSpectrum::FetchNearest(int count, double highest) {
    Keep(Solve(count, EigenOptions::kNearShift), highest + kBoundSlack);
}

/// The closer the shift is to the lowest values, the faster they converge. It may come down about half the way: the
/// circle of the nearest values then still reaches the bound, which shows that none above was missed.
void FallingSpectrum::FetchFromHalfway(int count, double expectedLast) {
    constexpr double kPartOfWay = 0.45;
    const double safeShift = std::exchange(shift_, std::lerp(shift_, expectedLast, kPartOfWay));
    std::vector<EigenPair> batch = Solve(count, EigenOptions::kNearShift);
    const auto reachesBound = [&](const EigenPair& pair) {
        return shift_ + std::abs(pair.value - shift_) >= safeShift;
    };
    if (std::ranges::any_of(batch, reachesBound)) return Keep(std::move(batch), options_.upperBound + kBoundSlack);
    shift_ = safeShift;
    inverse_.reset();
}

void FallingSpectrum::Fetch(int count) {
    const std::size_t before = waiting.size();
    const std::optional<double> expectedLast = std::exchange(options_.expectedLast, std::nullopt);
    if (expectedLast && *expectedLast < shift_ && !inverse_) FetchFromHalfway(count, *expectedLast);

    for (; waiting.size() == before && !isExhausted_ && !error; count *= 2) {
        MoveShiftDown();
        const int asked = static_cast<int>(known_.size()) + count;
        std::vector<EigenPair> batch = Solve(asked, EigenOptions::kBelowShift);
        isExhausted_ = std::erase_if(batch, [this](const EigenPair& pair) { return pair.value.real() > shift_; }) > 0;
        Keep(std::move(batch), options_.upperBound + kBoundSlack);
        if (asked >= matrix_.Order() - 2 && waiting.size() == before) isExhausted_ = true;
    }
}

/// Into the lowest gap between the known values, so that few of them are found again.
void FallingSpectrum::MoveShiftDown() {
    SortFalling(known_);
    for (auto below = std::ssize(known_) - 1; below > 0; --below) {
        const double upper = known_[below - 1].value.real(), lower = known_[below].value.real();
        if (upper - lower < 2 * kClearance * options_.scale) continue;
        shift_ = (upper + lower) / 2;
        inverse_.reset();
        known_.erase(known_.begin(), known_.begin() + below);
        return;
    }
}

bool FallingSpectrum::AreDegenerate(const EigenPair& a, const EigenPair& b) const {
    return std::abs(a.value - b.value) < kDegenerate * std::max(options_.scale, std::abs(a.value));
}

int FallingSpectrum::CountPartners(const EigenPair& pair, const std::vector<EigenPair>& others) const {
    return static_cast<int>(
        std::ranges::count_if(others, [&](const EigenPair& other) { return AreDegenerate(pair, other); }));
}

double FallingSpectrum::Orthogonalise(EigenPair& pair, const std::vector<EigenPair>& others) const {
    for (const EigenPair& other : others) {
        if (!AreDegenerate(pair, other)) continue;
        const double shared = DotProduct(pair.vector, other.vector);
        for (std::size_t k = 0; k < pair.vector.size(); ++k) pair.vector[k] -= shared * other.vector[k];
    }
    return Normalise(pair.vector);
}

bool FallingSpectrum::MakeIndependent(EigenPair& pair, const std::vector<EigenPair>& batch) const {
    constexpr double kLeastNewPart = 1e-3;
    return CountPartners(pair, known_) < CountPartners(pair, batch) && Orthogonalise(pair, known_) > kLeastNewPart;
}
