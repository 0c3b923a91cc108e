// UMFPACK takes compressed columns, so it sees the transpose of our matrix and is asked for the transposed solution.

#include "wx/wglib/fdm/shiftedinverse.h"

#include <suitesparse/umfpack.h>

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/process/ktprocess.h"
#include "ktnr/matrices/ktml.h"

namespace {

/// From this order on, nested dissection saves more than it costs.
constexpr int kOrderForDissection = 150'000;
constexpr double kShiftNudge = 1e-9;

enum Stage : int { kAnalysis = 2, kFactorisation = 3 };

void ReportFailure(Stage stage, long status) {
    error.set("Eigensolver: error %d. %s\n", stage,
              status == UMFPACK_ERROR_out_of_memory ? "Out of Memory" : "Contact Velmora");
}

struct FreeAnalysis {
    void operator()(void* analysis) const { umfpack_dl_free_symbolic(&analysis); }
};

}  // namespace

void ShiftedInverse::FreeFactors::operator()(void* factors) const {
    umfpack_dl_free_numeric(&factors);
}

ShiftedInverse::ShiftedInverse(const SparseMatrix& matrix, double shift)
    : shift_(shift), control_(UMFPACK_CONTROL), work_(matrix.Order()), indexWork_(matrix.Order()) {
    if (!ktml_hasWorkspace()) return;
    const FPFlagsKeeper faultsOfLibrary;
    umfpack_dl_defaults(control_.data());
    control_[UMFPACK_IRSTEP] = 0;  // refinement doubles the time, and the iteration has no use for it
    if (Order() >= kOrderForDissection) control_[UMFPACK_ORDERING] = UMFPACK_ORDERING_METIS;

    const SparseMatrix::Index* starts = matrix.RowStarts().data();
    const SparseMatrix::Index* columns = matrix.Columns().data();
    std::vector<double> values = matrix.ShiftedValues(shift_);
    void* handle = nullptr;
    long status =
        umfpack_dl_symbolic(Order(), Order(), starts, columns, values.data(), &handle, control_.data(), nullptr);
    const std::unique_ptr<void, FreeAnalysis> analysis(handle);
    if (status != UMFPACK_OK) {
        ReportFailure(kAnalysis, status);
        return;
    }

    const auto factorise = [&] {
        status = umfpack_dl_numeric(starts, columns, values.data(), analysis.get(), &handle, control_.data(), nullptr);
        factors_.reset(handle);
    };
    factorise();
    if (status == UMFPACK_WARNING_singular_matrix) {
        shift_ += kShiftNudge * std::max(std::abs(shift_), 1.0);
        values = matrix.ShiftedValues(shift_);
        factorise();
    }
    if (status != UMFPACK_OK) ReportFailure(kFactorisation, status);
}

void ShiftedInverse::Apply(const double* in, double* out) {
    umfpack_dl_wsolve(UMFPACK_At, nullptr, nullptr, nullptr, out, in, factors_.get(), control_.data(), nullptr,
                      indexWork_.data(), work_.data());
}
