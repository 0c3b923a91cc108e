#pragma once

// Dense matrices and vectors with indices from 1. An index outside them ends the program.

#include <algorithm>
#include <complex>
#include <cstddef>
#include <initializer_list>
#include <utility>
#include <vector>

#include "common/containers/indexfault.h"
#include "common/errors/kterror.h"
#include "ktnr/matrices/carray.h"
#include "ktnr/matrices/linearalgebra.h"

/// Where a matrix may hold anything but zeros.
enum MatrixType : int {
    kMatrixZero = 0,
    kMatrixDiagonal = 1,
    kMatrixLower = 2,
    kMatrixUpper = 3,
    kMatrixFull = 4,
};

/// The type after a write, by the type before and the place: above, on or below the diagonal.
inline constexpr int matrixT_TypeLUT[5][3] = {
    {kMatrixUpper, kMatrixDiagonal, kMatrixLower},  // zero
    {kMatrixUpper, kMatrixDiagonal, kMatrixLower},  // diagonal
    {kMatrixFull, kMatrixLower, kMatrixLower},      // lower
    {kMatrixUpper, kMatrixUpper, kMatrixFull},      // upper
    {kMatrixFull, kMatrixFull, kMatrixFull},        // full
};

/// A matrix stored row by row, which keeps track of its MatrixType for the short cuts of products and inverses.
template <class T>
class Matrix {
public:
    /// A row, indexed by column.
    template <class Element>
    class Row {
    public:
        Row(const Matrix& matrix, int i, Element* first) : matrix_(matrix), i_(i), first_(first) {}
        Element& operator[](std::ptrdiff_t j) const {
            matrix_.CheckElement(i_, j);
            return first_[j - 1];
        }
        /// A pointer p with p[j] at column j, unchecked.
        operator Element*() const { return first_ - 1; }

    private:
        const Matrix& matrix_;
        int i_;
        Element* first_;
    };

    Matrix() = default;
    Matrix(int rows, int cols) { alloc(rows, cols); }
    /// From its rows.
    Matrix(std::initializer_list<std::initializer_list<T>> values) {
        const int rows = static_cast<int>(values.size());
        if (rows > 0) alloc(rows, static_cast<int>(values.begin()->size()));
        for (int i = 1; const auto& row : values) {
            for (int j = 1; const T& value : row) (*this)(i, j++) = value;
            ++i;
        }
    }
    Matrix(const Matrix&) = default;
    Matrix(Matrix&& other) noexcept { *this = std::move(other); }
    Matrix& operator=(const Matrix&) = default;
    Matrix& operator=(Matrix&& other) noexcept {
        type = std::exchange(other.type, kMatrixFull);
        block_ = std::exchange(other.block_, {});
        rows_ = std::exchange(other.rows_, 0);
        cols_ = std::exchange(other.cols_, 0);
        stride_ = std::exchange(other.stride_, 0);
        return *this;
    }
    virtual ~Matrix() = default;

    /// Gives a matrix of zeros, or an empty one for a size below 1. A stride below cols means cols, made even.
    void alloc(int rows, int cols, int stride = 0) {
        if (rows <= 0 || cols <= 0) return unalloc();
        rows_ = rows;
        cols_ = cols;
        stride_ = stride < cols ? cols + cols % 2 : stride;
        block_.assign(kLead + static_cast<std::size_t>(rows_) * stride_, T{});
        type = kMatrixZero;
    }
    void unalloc() { *this = Matrix(); }
    void zero() {
        std::fill(block_.begin(), block_.end(), T{});
        type = kMatrixZero;
    }
    /// Makes this `value` times the identity.
    void SetDiagonal(T value) {
        zero();
        if (value == T{}) return;
        for (int k = 1; k <= std::min(rows_, cols_); ++k) (*this)(k, k) = value;
    }

    bool alloced() const { return rows_ > 0; }
    int rows() const { return rows_; }
    int cols() const { return cols_; }
    /// The distance between rows, in elements.
    int stride() const { return stride_; }

    /// Counts as a write for the type, whatever is done with the element.
    T& operator()(int i, int j) {
        CheckElement(i, j);
        type = matrixT_TypeLUT[type][(i >= j) + (i > j)];
        return block_[OffsetOf(i) + j - 1];
    }
    const T& operator()(int i, int j) const {
        CheckElement(i, j);
        return block_[OffsetOf(i) + j - 1];
    }

    // What hands out more than one element for writing makes the type full.

    Row<T> operator[](int i) { return {*this, i, data() + RowDistance(i)}; }
    Row<const T> operator[](int i) const { return {*this, i, data() + RowDistance(i)}; }

    /// Element (1, 1), aligned to 16 bytes; null when empty.
    T* data() {
        type = kMatrixFull;
        return alloced() ? block_.data() + kLead : nullptr;
    }
    const T* data() const { return alloced() ? block_.data() + kLead : nullptr; }

    /// The form p[i][j] that Mludcmp and its kin take; valid until the matrix gets new storage.
    T** rowPointers() {
        type = kMatrixFull;
        rowPointers_.resize(rows_ + 1);
        for (int i = 1; i <= rows_; ++i) rowPointers_[i] = block_.data() + OffsetOf(i) - 1;
        return rowPointers_.data();
    }

    /// A MatrixType.
    int type = kMatrixFull;

private:
    /// Room for the unused column 0 of the first row that keeps the alignment.
    static constexpr std::size_t kLead = (__STDCPP_DEFAULT_NEW_ALIGNMENT__ + sizeof(T) - 1) / sizeof(T);

    std::size_t OffsetOf(int i) const { return kLead + static_cast<std::size_t>(i - 1) * stride_; }
    std::size_t RowDistance(int i) const {
        if (i < 1 || i > rows_) ktIndexFault("error in Matrix<T>::operator[]. Index %d out of bounds (%d)", i, rows_);
        return OffsetOf(i) - kLead;
    }
    void CheckElement(std::ptrdiff_t i, std::ptrdiff_t j) const {
        if (!ktIsOffsetWithin(i - 1, rows_) || !ktIsOffsetWithin(j - 1, cols_))
            exitfn(1, "error in Matrix<T>::operator[]. Index (%td,%td) out of bounds (%d,%d)", i, j, rows_, cols_);
    }

    std::vector<T> block_;
    std::vector<T*> rowPointers_;
    int rows_ = 0;
    int cols_ = 0;
    int stride_ = 0;
};

/// A column of numbers.
template <class T>
class Vector {
public:
    Vector() = default;
    explicit Vector(int n) { alloc(n); }
    Vector(std::initializer_list<T> values) : elements_(values) {}
    Vector(const Vector&) = default;
    Vector(Vector&&) noexcept = default;
    Vector& operator=(const Vector&) = default;
    Vector& operator=(Vector&&) noexcept = default;
    virtual ~Vector() = default;

    /// Gives n zeros, or an empty vector for n below 1.
    void alloc(int n) {
        if (n > 0)
            elements_.assign(n, T{});
        else
            elements_ = std::vector<T>();
    }
    void zero() { std::fill(begin(), end(), T{}); }
    int get_dim() const { return static_cast<int>(elements_.size()); }

    T& operator[](int i) { return elements_[OffsetOf(i)]; }
    const T& operator[](int i) const { return elements_[OffsetOf(i)]; }

    /// A pointer p with p[i] at index i, unchecked, as Mludcmp and Mlubksb take it; null when empty.
    T* oneBased() { return elements_.empty() ? nullptr : begin() - 1; }

    T* begin() { return elements_.data(); }
    T* end() { return begin() + elements_.size(); }
    const T* begin() const { return elements_.data(); }
    const T* end() const { return begin() + elements_.size(); }

private:
    std::size_t OffsetOf(std::ptrdiff_t i) const {
        if (!ktIsOffsetWithin(i - 1, elements_.size()))
            ktIndexFault("error in Vector<T>::operator[]. Index %d out of bounds (%d)", i, get_dim());
        return i - 1;
    }

    std::vector<T> elements_;
};

// For double and complex elements. Sizes that do not fit end the program; a matrix without an inverse is recorded in
// `error`.

template <class T>
Matrix<T> inv(const Matrix<T>& a);
/// A matrix of the type zero is recorded in `error` and gives 1.
template <class T>
T det(const Matrix<T>& a);
template <class T>
Matrix<T> operator*(const Matrix<T>& a, const Matrix<T>& b);
template <class T>
Vector<T> operator*(const Matrix<T>& a, const Vector<T>& x);

enum CrystalCut : int { kCrystalXCut = 0, kCrystalYCut = 1, kCrystalZCut = 2 };

/// Makes m the 3 x 3 axis matrix of a CrystalCut; all zeros for any other code.
void CrystalCutMatrix(Matrix<double>& m, int code);
