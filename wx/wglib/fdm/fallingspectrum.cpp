#include "wx/wglib/fdm/fallingspectrum.h"

#include <algorithm>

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

std::vector<EigenPair> FallingSpectrum::Solve(int count, EigenOptions::Selection selection) {
    if (error) return {};
    if (!inverse_) inverse_.emplace(matrix_, shift_);
    std::vector<EigenPair> batch = SparseEigenDriver(*inverse_, {.count = std::min(count, matrix_.Order() - 2),
                                                                 .selection = selection,
                                                                 .tolerance = options_.tolerance,
                                                                 .onStep = options_.onStep});
    // Rounding turns two equal real values into a conjugate pair.
    for (EigenPair& pair : batch)
        if (std::abs(pair.value.imag()) < kDegenerate * options_.scale / 2) pair.value.imag(0);
    return batch;
}

void FallingSpectrum::FetchNearest(int count) {
    std::vector<EigenPair> batch = Solve(count, EigenOptions::kNearShift);
    for (EigenPair& pair : batch) {
        if (!MakeIndependent(pair, batch)) continue;
        known_.push_back(pair);
        waiting.push_back(pair);
    }
    std::erase_if(known_, [this](const EigenPair& pair) { return pair.value.real() > shift_; });
}

void FallingSpectrum::Fetch(int count) {
    for (const std::size_t before = waiting.size(); waiting.size() == before && !isExhausted_ && !error; count *= 2) {
        MoveShiftDown();
        const int asked = static_cast<int>(known_.size()) + count;
        std::vector<EigenPair> batch = Solve(asked, EigenOptions::kBelowShift);
        for (EigenPair& pair : batch) {
            if (pair.value.real() > shift_) {
                isExhausted_ = true;
            } else if (MakeIndependent(pair, batch)) {
                known_.push_back(pair);
                if (pair.value.real() <= options_.upperBound + kBoundSlack) waiting.push_back(pair);
            }
        }
        if (asked >= matrix_.Order() - 2 && waiting.size() == before) isExhausted_ = true;
    }
}

/// Into the lowest gap between the known values, so that few of them are found again.
void FallingSpectrum::MoveShiftDown() {
    std::stable_sort(known_.begin(), known_.end(),
                     [](const EigenPair& a, const EigenPair& b) { return a.value.real() > b.value.real(); });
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

bool FallingSpectrum::MakeIndependent(EigenPair& pair, const std::vector<EigenPair>& batch) const {
    constexpr double kLeastNewPart = 1e-3;
    const auto isPartner = [&](const EigenPair& other) { return AreDegenerate(pair, other); };
    if (std::count_if(known_.begin(), known_.end(), isPartner) >= std::count_if(batch.begin(), batch.end(), isPartner))
        return false;

    for (const EigenPair& other : known_) {
        if (!isPartner(other)) continue;
        const double shared = DotProduct(pair.vector, other.vector);
        for (std::size_t k = 0; k < pair.vector.size(); ++k) pair.vector[k] -= shared * other.vector[k];
    }
    return Normalise(pair.vector) > kLeastNewPart;
}
