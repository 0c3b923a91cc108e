#include "wx/wglib/fdm/sparsematrix.h"

#include <algorithm>
#include <cmath>

void SparseMatrix::FinishRow() {
    const Index diagonal = Order();
    Add(diagonal, 0);
    std::sort(row_.begin(), row_.end());
    for (auto entry = row_.begin(); entry != row_.end();) {
        const Index column = entry->first;
        double sum = 0;
        for (; entry != row_.end() && entry->first == column; ++entry) sum += entry->second;
        if (sum == 0 && column != diagonal) continue;
        columns_.push_back(column);
        values_.push_back(sum);
    }
    rowStarts_.push_back(std::ssize(columns_));
    row_.clear();
}

SparseMatrix::Index SparseMatrix::DiagonalPosition(int row) const {
    return std::find(columns_.begin() + rowStarts_[row], columns_.end(), row) - columns_.begin();
}

std::vector<double> SparseMatrix::ShiftedValues(double shift) const {
    std::vector<double> shifted = values_;
    for (int row = 0; row < Order(); ++row) shifted[DiagonalPosition(row)] -= shift;
    return shifted;
}

std::vector<double> SparseMatrix::Times(std::span<const double> x) const {
    std::vector<double> product(Order());
    for (int row = 0; row < Order(); ++row)
        for (Index k = rowStarts_[row]; k < rowStarts_[row + 1]; ++k) product[row] += values_[k] * x[columns_[k]];
    return product;
}

bool SparseMatrix::IsFinite() const {
    return std::all_of(values_.begin(), values_.end(), [](double value) { return std::isfinite(value); });
}
