#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdio>
#include <initializer_list>
#include <memory>
#include <utility>
#include <vector>

#include "common/containers/indexfault.h"

/// An array over the caller's inclusive bounds that owns its elements or views somebody else's.
/// New elements are zero or default-constructed. An index outside the bounds ends the program.
template <class T>
class Array1d {
public:
    using value_type = T;

    Array1d() = default;
    Array1d(int lo, int hi) { alloc(lo, hi); }
    /// The first value gets the index lo.
    Array1d(int lo, std::initializer_list<T> values) : Array1d(lo, lo + static_cast<int>(values.size()) - 1) {
        std::copy(values.begin(), values.end(), first_);
    }
    /// The copy of a view is a view of the same memory.
    Array1d(const Array1d& other) { *this = other; }
    Array1d(Array1d&& other) noexcept { TakeOver(other); }
    virtual ~Array1d() = default;

    /// From an owner of as many elements only the values are taken: the bounds stay. From a view, becomes that view.
    Array1d& operator=(const Array1d& other) {
        if (this == &other) return *this;
        if (!other.owned_) {
            alloc(other.get_lbd(), other.get_ubd(), other.first_);
            return *this;
        }
        if (count_ != other.count_) alloc(other.get_lbd(), other.get_ubd());
        std::copy(other.begin(), other.end(), first_);
        return *this;
    }
    /// Leaves the same bounds and values as copying does.
    Array1d& operator=(Array1d&& other) noexcept {
        if (this == &other) return *this;
        if (other.owned_ && count_ == other.count_)
            std::move(other.begin(), other.end(), first_);
        else
            TakeOver(other);
        return *this;
    }

    /// With as many elements as it owns already, only the bounds move and the values stay.
    void alloc(int lo, int hi) {
        const std::size_t count = CountBetween(lo, hi);
        if (count == 0) return unalloc();
        if (!owned_ || count != count_) owned_ = std::make_unique<T[]>(count);
        Span(owned_.get(), lo, count);
    }
    /// Becomes a view of hi - lo + 1 elements at `memory`.
    void alloc(int lo, int hi, T* memory) {
        const std::size_t count = CountBetween(lo, hi);
        unalloc();
        if (count > 0) Span(memory, lo, count);
    }
    /// Empties the array; its bounds are then 0 and -1.
    void unalloc() {
        owned_.reset();
        Span(nullptr, 0, 0);
    }

    int get_dim() const { return static_cast<int>(count_); }
    int get_lbd() const { return static_cast<int>(lo_); }
    int get_ubd() const { return static_cast<int>(lo_ + get_dim() - 1); }
    bool alloced() const { return first_ != nullptr; }

    T& operator[](std::ptrdiff_t i) { return At(i); }
    const T& operator[](std::ptrdiff_t i) const { return At(i); }

    /// A pointer p with p[i] at index i, unchecked. The first element is at begin().
    operator T*() { return first_ - lo_; }
    operator const T*() const { return first_ - lo_; }

    T* begin() { return first_; }
    T* end() { return first_ + count_; }
    const T* begin() const { return first_; }
    const T* end() const { return first_ + count_; }

    /// Transfer the raw bytes of all elements; false when not all of them came through.
    bool read(std::FILE* file) { return !alloced() || std::fread(first_, sizeof(T), count_, file) == count_; }
    bool write(std::FILE* file) const { return !alloced() || std::fwrite(first_, sizeof(T), count_, file) == count_; }

private:
    static std::size_t CountBetween(std::ptrdiff_t lo, std::ptrdiff_t hi) {
        const std::ptrdiff_t count = hi - lo + 1;
        if (count < 0) ktIndexFault("error in Array1d<T>::alloc.dimension %d not allowed \n", count);
        return count;
    }
    T& At(std::ptrdiff_t i) const {
        if (!ktIsOffsetWithin(i - lo_, count_))
            ktIndexFault("error in Array1d<T>::operator[]. Index %d out of bounds (%d,%d)", i, lo_, get_ubd());
        return first_[i - lo_];
    }
    void Span(T* first, std::ptrdiff_t lo, std::size_t count) {
        first_ = first;
        lo_ = lo;
        count_ = count;
    }
    void TakeOver(Array1d& other) {
        owned_ = std::move(other.owned_);
        Span(other.first_, other.lo_, other.count_);
        other.Span(nullptr, 0, 0);
    }

    std::unique_ptr<T[]> owned_;  // null in a view
    T* first_ = nullptr;
    std::ptrdiff_t lo_ = 0;
    std::size_t count_ = 0;
};

/// A table over the caller's inclusive bounds, in one block in row order: `table[row][column]` tests both indices.
/// Copies are deep and take the source's bounds; begin() and end() run over all elements.
template <class T>
class Array2d {
public:
    using value_type = T;

    Array2d() = default;
    Array2d(int rowLo, int rowHi, int colLo, int colHi) { alloc(rowLo, rowHi, colLo, colHi); }
    Array2d(const Array2d& other) { *this = other; }
    Array2d(Array2d&& other) noexcept { *this = std::move(other); }
    virtual ~Array2d() = default;

    Array2d& operator=(const Array2d& other) {
        if (this == &other) return *this;
        alloc(other.rowLo(), other.rowHi(), other.colLo(), other.colHi());
        std::copy(other.begin(), other.end(), begin());
        return *this;
    }
    Array2d& operator=(Array2d&& other) noexcept {
        block_ = std::exchange(other.block_, nullptr);
        rows_ = std::exchange(other.rows_, {});
        rowLo_ = std::exchange(other.rowLo_, 0);
        colLo_ = std::exchange(other.colLo_, 0);
        cols_ = std::exchange(other.cols_, 0);
        return *this;
    }

    /// With as many rows and columns as before, only the bounds move and the values stay.
    void alloc(int rowLo, int rowHi, int colLo, int colHi) {
        const int rowCount = CountBetween(rowLo, rowHi);
        if (rowCount == 0) return unalloc();
        const int colCount = CountBetween(colLo, colHi);
        if (rowCount != rows() || colCount != cols_) {
            block_ = std::make_unique<T[]>(static_cast<std::size_t>(rowCount) * colCount);
            rows_ = std::vector<Array1d<T>>(rowCount);
        }
        rowLo_ = rowLo;
        colLo_ = colLo;
        cols_ = colCount;
        for (std::size_t row = 0; row < rows_.size(); ++row) rows_[row].alloc(colLo, colHi, begin() + row * cols_);
    }
    void unalloc() { *this = Array2d(); }

    bool alloced() const { return !rows_.empty(); }
    int rows() const { return static_cast<int>(rows_.size()); }
    int cols() const { return cols_; }
    int rowLo() const { return rowLo_; }
    int rowHi() const { return rowLo_ + (rows() - 1); }
    int colLo() const { return colLo_; }
    int colHi() const { return colLo_ + (cols_ - 1); }

    /// A view of the row.
    Array1d<T>& operator[](int row) { return rows_[OffsetOf(row)]; }
    const Array1d<T>& operator[](int row) const { return rows_[OffsetOf(row)]; }

    T* begin() { return block_.get(); }
    T* end() { return begin() + rows_.size() * cols_; }
    const T* begin() const { return block_.get(); }
    const T* end() const { return begin() + rows_.size() * cols_; }

private:
    static int CountBetween(std::ptrdiff_t lo, std::ptrdiff_t hi) {
        const int count = static_cast<int>(hi - lo + 1);
        if (count < 0) ktIndexFault("error in Array2d<T>::alloc dimension %d not allowed", count);
        return count;
    }
    std::size_t OffsetOf(std::ptrdiff_t row) const {
        if (!ktIsOffsetWithin(row - rowLo_, rows_.size()))
            ktIndexFault("error in Array2d<T>::operator[]. Index %d out of bounds (%d,%d)", row, rowLo(), rowHi());
        return row - rowLo_;
    }

    std::unique_ptr<T[]> block_;
    std::vector<Array1d<T>> rows_;
    int rowLo_ = 0;
    int colLo_ = 0;
    int cols_ = 0;
};

/// A stack of tables: `array[plane][row][column]` tests all three indices. begin() and end() run over the planes.
template <class T>
class Array3d {
public:
    Array3d() = default;
    Array3d(int lo, int hi, int rowLo, int rowHi, int colLo, int colHi) { alloc(lo, hi, rowLo, rowHi, colLo, colHi); }

    void alloc(int lo, int hi, int rowLo, int rowHi, int colLo, int colHi) {
        planes_.alloc(lo, hi);
        for (Array2d<T>& plane : planes_) plane.alloc(rowLo, rowHi, colLo, colHi);
    }
    void unalloc() { planes_.unalloc(); }

    bool alloced() const { return planes_.alloced(); }
    /// The number and the bounds of the planes.
    int get_dim() const { return planes_.get_dim(); }
    int get_lbd() const { return planes_.get_lbd(); }
    int get_ubd() const { return planes_.get_ubd(); }

    Array2d<T>& operator[](int i) { return planes_[Checked(i)]; }
    const Array2d<T>& operator[](int i) const { return planes_[Checked(i)]; }

    Array2d<T>* begin() { return planes_.begin(); }
    Array2d<T>* end() { return planes_.end(); }
    const Array2d<T>* begin() const { return planes_.begin(); }
    const Array2d<T>* end() const { return planes_.end(); }

private:
    int Checked(int i) const {
        if (i < get_lbd() || i > get_ubd())
            ktIndexFault("error in Array3d<T>::operator[]. Index %d out of bounds (%d,%d)", i, get_lbd(), get_ubd());
        return i;
    }

    Array1d<Array2d<T>> planes_;
};
