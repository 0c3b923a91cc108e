#include "wx/wglib/fdm/sparseeigen.h"

#include <arpack/arpack.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <random>

#include "common/process/ktprocess.h"
#include "common/process/ktrun.h"

namespace {

constexpr int kMostRestarts = 300;
constexpr int kNoRitzValueConverged = -14;
constexpr const char* kAdvice = "Try to vary (or leave blank)\n 'neff/beta scan range'or Contact Velmora\n";

/// One run of ARPACK's implicitly restarted Arnoldi iteration on the shifted inverse.
class Arnoldi {
public:
    Arnoldi(ShiftedInverse& inverse, const EigenOptions& options)
        : inverse_(inverse),
          options_(options),
          n_(inverse.Order()),
          // Twice as many vectors as values need the fewest solves.
          basisSize_(std::min(n_, std::max(2 * options.count + 4, 20))),
          basis_(static_cast<std::size_t>(n_) * basisSize_),
          residual_(options.start.begin(), options.start.end()),
          vectorWork_(3 * static_cast<std::size_t>(n_)),
          work_(3 * basisSize_ * (basisSize_ + 2)) {
        parameters_[kExactShifts] = 1;
        parameters_[kRestarts] = kMostRestarts;
        parameters_[kMode] = 1;
        if (residual_.empty()) ChooseStart();
    }

    std::vector<EigenPair> Run() {
        if (isBusy_) {
            error.set("Eigensolver: another mode search is running\n");
            return {};
        }
        const BusyScope busy;
        return Iterate() ? ExtractPairs() : std::vector<EigenPair>();
    }

private:
    enum Parameter : int { kExactShifts = 0, kRestarts = 2, kConverged = 4, kMode = 6 };

    /// ARPACK keeps its state in static variables, and the window works between two of its steps.
    static constinit inline bool isBusy_ = false;
    struct BusyScope {
        BusyScope() { isBusy_ = true; }
        ~BusyScope() { isBusy_ = false; }
    };

    /// Unlike ARPACK's own, it does not depend on what was solved before.
    void ChooseStart() {
        std::mt19937 random(options_.seed);
        residual_.resize(n_);
        for (double& element : residual_) element = static_cast<double>(random()) / random.max() - 0.5;
    }

    /// The values just below the shift are the most negative ones of the inverse.
    const char* Which() const { return options_.selection == EigenOptions::kBelowShift ? "SR" : "LM"; }

    bool Iterate() {
        int request = 0;
        int status = 1;  // the start vector is given
        while (!error) {
            dnaupd_c(&request, "I", n_, Which(), options_.count, options_.tolerance, residual_.data(), basisSize_,
                     basis_.data(), n_, parameters_.data(), pointers_.data(), vectorWork_.data(), work_.data(),
                     static_cast<int>(work_.size()), &status);
            if (std::abs(request) != 1) break;

            const std::span<double> result(&vectorWork_[pointers_[1] - 1], n_);
            inverse_.Apply(&vectorWork_[pointers_[0] - 1], result.data());
            // LAPACK would end the program over a number that is none.
            if (!std::isfinite(DotProduct(result, result))) status = -1;
            if (status < 0) break;

            const FPFlagsKeeper faultsOfDrawing;
            if (options_.onStep) options_.onStep();
            RunSignal::Spin();
        }
        if (status < 0) error.set("Eigensolver: error 4. %s", kAdvice);
        return !error;
    }

    std::vector<EigenPair> ExtractPairs() {
        std::vector<int> selection(basisSize_);
        std::vector<double> re(basisSize_ + 1), im(basisSize_ + 1), valueWork(3 * basisSize_);
        int status = 0;
        dneupd_c(true, "A", selection.data(), re.data(), im.data(), basis_.data(), n_, 0, 0, valueWork.data(), "I", n_,
                 Which(), options_.count, options_.tolerance, residual_.data(), basisSize_, basis_.data(), n_,
                 parameters_.data(), pointers_.data(), vectorWork_.data(), work_.data(), static_cast<int>(work_.size()),
                 &status);
        const int converged = parameters_[kConverged];
        if (status == kNoRitzValueConverged) {
            error.set(
                "Eigenmode solver did not find any eigenvalues to sufficient accuracy.\n Please try to decrease the "
                "tolerance ('errlim' in SOLVARIX application options) or vary resolution/number of modes\n");
        } else if (status != 0) {
            error.set("Eigensolver: error 5 (%d). %s", status, kAdvice);
        } else if (converged < 1 || converged > options_.count + 1) {
            error.set("Eigensolver: error 1 - no modes found\n");
        }
        if (error) return {};

        std::vector<EigenPair> pairs;
        for (int k = 0; k < converged; ++k) {
            const auto column = basis_.begin() + static_cast<std::ptrdiff_t>(k) * n_;
            // A sum of complex numbers, since a real value would get an imaginary part of -0 otherwise.
            EigenPair pair{std::complex(inverse_.GetShift()) + 1.0 / std::complex(re[k], im[k]), {column, column + n_}};
            if (std::isfinite(std::abs(pair.value)) && Normalise(pair.vector) > 0) pairs.push_back(std::move(pair));
        }
        SortFalling(pairs);
        return pairs;
    }

    ShiftedInverse& inverse_;
    const EigenOptions& options_;
    int n_;
    int basisSize_;
    std::vector<double> basis_;
    std::vector<double> residual_;
    std::vector<double> vectorWork_;
    std::vector<double> work_;
    std::array<int, 11> parameters_{};
    std::array<int, 14> pointers_{};
};

}  // namespace

std::vector<EigenPair> SparseEigenDriver(ShiftedInverse& inverse, const EigenOptions& options) {
    if (error) return {};
    const FPFlagsKeeper faultsOfLibraries;
    return Arnoldi(inverse, options).Run();
}

std::optional<EigenPair> RefineEigenPair(ShiftedInverse& inverse, std::span<const double> start, double tolerance) {
    // Beyond so many inverse iterations, Arnoldi's method is the faster one.
    constexpr int kMostIterations = 12;
    constexpr double kFinestTolerance = 1e-14;
    const FPFlagsKeeper faultsOfLibraries;

    std::vector<double> x(start.begin(), start.end()), y(x.size());
    Normalise(x);
    for (int iteration = 0; iteration < kMostIterations && !error; ++iteration) {
        inverse.Apply(x.data(), y.data());
        const double growth = Normalise(y);
        if (!(growth > 0) || !std::isfinite(growth)) break;

        // (A - shift) y = x / growth, so the part of x across y is the residual.
        const double cosine = DotProduct(x, y);
        for (std::size_t k = 0; k < x.size(); ++k) x[k] -= cosine * y[k];
        const double residual = std::sqrt(DotProduct(x, x)) / growth;
        const double value = inverse.GetShift() + cosine / growth;
        if (residual <= std::max(tolerance, kFinestTolerance) * std::abs(value)) return EigenPair{value, std::move(y)};
        x.swap(y);
        RunSignal::Spin();
    }

    std::vector<EigenPair> pairs = SparseEigenDriver(inverse, {.tolerance = tolerance, .start = start});
    if (pairs.empty()) return std::nullopt;
    return std::move(pairs.front());
}

void SortFalling(std::vector<EigenPair>& pairs) {
    std::ranges::stable_sort(pairs, std::greater(), [](const EigenPair& pair) { return pair.value.real(); });
}

double DotProduct(std::span<const double> a, std::span<const double> b) {
    return std::transform_reduce(a.begin(), a.end(), b.begin(), 0.0);
}

double Normalise(std::span<double> vector) {
    const double length = std::sqrt(DotProduct(vector, vector));
    if (length > 0)
        for (double& element : vector) element /= length;
    return length;
}
