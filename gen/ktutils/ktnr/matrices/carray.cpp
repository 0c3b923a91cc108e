#include "ktnr/matrices/carray.h"

#include <iostream>

void Carray::alloc(int dim1, int dim2) {
    if (dim1 <= 0 || dim2 <= 0) return unalloc();
    elements_.assign(static_cast<std::size_t>(dim1) * dim2, pcomplex());
    dim1_ = dim1;
    dim2_ = dim2;
}

void Carray::unalloc() {
    elements_ = std::vector<pcomplex>();
    dim1_ = dim2_ = 0;
}

pcomplex& Carray::operator()(int i, int j) {
    static pcomplex dummy;
    return CheckIndices(i, j) ? elements_[OffsetOf(i, j)] : dummy;
}

const pcomplex& Carray::operator()(int i, int j) const {
    static constexpr pcomplex kDummy;
    return CheckIndices(i, j) ? elements_[OffsetOf(i, j)] : kDummy;
}

bool Carray::CheckIndices(int i, int j) const {
    if (i >= 1 && i <= dim1_ && j >= 1 && j <= dim2_) return true;
    std::cerr << '(' << i << ',' << j << ") out of range!" << std::endl;
    return false;
}
