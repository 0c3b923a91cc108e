#pragma once

#include <complex>
#include <vector>

using pcomplex = std::complex<double>;

/// A table of complex numbers with indices from 1. A bad index is told on the error stream and gives a dummy element.
class Carray {
public:
    Carray() = default;
    Carray(int dim1, int dim2) { alloc(dim1, dim2); }
    Carray(const Carray&) = default;
    Carray& operator=(const Carray&) = delete;
    virtual ~Carray() = default;

    /// Gives a table of zeros, or an empty one for a size below 1.
    void alloc(int dim1, int dim2);
    void unalloc();

    int dim1() const { return dim1_; }
    int dim2() const { return dim2_; }
    bool alloced() const { return !elements_.empty(); }

    pcomplex& operator()(int i, int j);
    const pcomplex& operator()(int i, int j) const;

private:
    bool CheckIndices(int i, int j) const;
    std::size_t OffsetOf(int i, int j) const { return static_cast<std::size_t>(i - 1) * dim2_ + (j - 1); }

    std::vector<pcomplex> elements_;
    int dim1_ = 0;
    int dim2_ = 0;
};
