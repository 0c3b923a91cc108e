#pragma once

#include <memory>
#include <vector>

#include "wx/wglib/fdm/sparsematrix.h"

/// The inverse of A - shift I, by its LU factors.
class ShiftedInverse {
public:
    /// A failure is in `error`. A shift that is an eigenvalue is moved a little.
    ShiftedInverse(const SparseMatrix& matrix, double shift);

    double GetShift() const { return shift_; }
    int Order() const { return static_cast<int>(work_.size()); }
    /// Both have Order elements, and do not overlap.
    void Apply(const double* in, double* out);

private:
    struct FreeFactors {
        void operator()(void* factors) const;
    };

    double shift_;
    std::unique_ptr<void, FreeFactors> factors_;
    std::vector<double> control_;
    std::vector<double> work_;
    std::vector<SparseMatrix::Index> indexWork_;
};
