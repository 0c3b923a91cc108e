#pragma once

#include <algorithm>
#include <complex>

#include "common/containers/arrays.h"
#include "common/text/ktstring.h"

/// A named input of a formula. A scalar has the range 0 to -1 and keeps its value in `values[0]`; a vector has
/// lo <= hi and is read as name[index]. Values start at 0.
template <class T>
struct KTParameterT {
    KTParameterT() : KTParameterT(KTString(), KTString(), 0, -1) {}
    KTParameterT(const KTString& name, const KTString& description, int lo, int hi)
        : name(name), description(description), lo(lo), hi(hi), values(lo, std::max(lo, hi)) {}

    KTString name;
    KTString description;
    int lo;
    int hi;
    Array1d<T> values;
};

using KTParameterR = KTParameterT<double>;
using KTParameterC = KTParameterT<std::complex<double>>;
