#pragma once

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

/// A square matrix in compressed rows, built row by row. Indices count from 0.
class SparseMatrix {
public:
    using Index = std::int64_t;

    /// Adds to an entry of the row that is being built.
    void Add(Index column, double value) { row_.emplace_back(column, value); }
    /// Stores that row with rising columns. The diagonal is always kept, other zeros never.
    void FinishRow();

    int Order() const { return static_cast<int>(rowStarts_.size()) - 1; }
    /// Row r has the entries from RowStarts()[r] to before RowStarts()[r + 1].
    const std::vector<Index>& RowStarts() const { return rowStarts_; }
    const std::vector<Index>& Columns() const { return columns_; }
    const std::vector<double>& Values() const { return values_; }

    double Diagonal(int row) const { return values_[DiagonalPosition(row)]; }
    /// The values of this matrix less `shift` times the identity.
    std::vector<double> ShiftedValues(double shift) const;
    std::vector<double> Times(std::span<const double> x) const;
    bool IsFinite() const;

private:
    Index DiagonalPosition(int row) const;

    std::vector<Index> rowStarts_{0};
    std::vector<Index> columns_;
    std::vector<double> values_;
    std::vector<std::pair<Index, double>> row_;
};
