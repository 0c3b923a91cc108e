/*
 * Transforms complex values in place through FFTW, with one plan kept for each length and
 * direction. A call checks its arguments, finds or makes the plan, and runs it on the caller's
 * memory or on the plan's own aligned block. The two ComplexFFT forms only adapt the pointer and
 * record a failure in `error`.
 */
#include <fftw3.h>

#include <cstring>
#include <map>
#include <memory>

#include "common/errors/kterror.h"
#include "common/process/ktprocess.h"
#include "ktnr/matrices/ktml.h"

namespace {

constexpr std::size_t kMostPlans = 64;

template <auto release>
struct Releasing {
    void operator()(auto* resource) const { release(resource); }
};

/// The plan of one length and direction. It is estimated, not measured, so that every run rounds alike.
class Transform {
public:
    Transform(int n, int direction) : bytes_(sizeof(fftw_complex) * n), aligned_(fftw_alloc_complex(n)) {
        const FPFlagsKeeper flags;
        // Without the block plan_ stays null, which Apply reports as false.
        if (aligned_) plan_.reset(fftw_plan_dft_1d(n, aligned_.get(), aligned_.get(), direction, FFTW_ESTIMATE));
    }

    bool Apply(double* data) const {
        if (!plan_) return false;
        // A plan may run on other memory only if that is aligned like the block it was made for.
        if (fftw_alignment_of(data) == 0) {
            auto* values = reinterpret_cast<fftw_complex*>(data);
            fftw_execute_dft(plan_.get(), values, values);
        } else {
            // Two copies cost less than doing without vector instructions.
            std::memcpy(aligned_.get(), data, bytes_);
            fftw_execute(plan_.get());
            std::memcpy(data, aligned_.get(), bytes_);
        }
        return true;
    }

private:
    std::size_t bytes_;
    std::unique_ptr<fftw_complex[], Releasing<fftw_free>> aligned_;
    std::unique_ptr<fftw_plan_s, Releasing<fftw_destroy_plan>> plan_;
};

// The reference holds only until the next call, which may clear the map.
const Transform& TransformFor(int n, int direction) {
    static std::map<std::pair<int, int>, Transform> kept;
    const std::pair key(n, direction);
    if (const auto found = kept.find(key); found != kept.end()) return found->second;
    if (kept.size() == kMostPlans) kept.clear();
    return kept.try_emplace(key, n, direction).first->second;
}

void TransformOrReport(double* data, int n, int sign) {
    if (ktml_four1c(data, n, sign) != kKtmlOk)
        error.set("FFT error: %s", data && n > 0 ? "not enough memory" : "no values to transform");
}

}  // namespace

int ktml_four1c(double* data, int n, int isign) {
    if (!data || n <= 0) return kKtmlFailed;
    // An isign of 0 counts as backward.
    return TransformFor(n, isign < 0 ? FFTW_FORWARD : FFTW_BACKWARD).Apply(data) ? kKtmlOk : kKtmlFailed;
}

void ComplexFFT(double* values, int n, int sign) {
    // Null must stay null: moved by one element it would pass the check in ktml_four1c.
    TransformOrReport(values ? values + 1 : nullptr, n, sign);
}

void ComplexFFT(std::span<ktmlComplex> values, int sign) {
    TransformOrReport(reinterpret_cast<double*>(values.data()), static_cast<int>(values.size()), sign);
}
