#include <algorithm>

#include "common/process/ktprocess.h"
#include "ktnr/matrices/elementwise.h"
#include "ktnr/matrices/ktml.h"
#include "ktnr/matrices/lapack.h"

using namespace elementwise;

namespace {

/// Of the work space of each row, these elements hold the 5 real numbers that the complex routine needs beside it.
constexpr int kRealWorkPerRow = 3;

template <class T>
bool IsFinite(Rows<T> a, int n) {
    for (int i = 0; i < n; ++i) {
        if (!std::all_of(a[i], a[i] + n, [](T value) { return std::isfinite(RoughSize(value)); })) return false;
    }
    return true;
}

/// LAPACK reads our rows as columns and so splits the transpose, conj(V) S U^T. Its right factor, written over a and
/// read by rows, is U already; its left factor, read by rows, is V^H.
template <class T>
KtmlStatus Decompose(T* a, int lda, bool wantU, T* v, int ldv, double* s, double* work, std::size_t workBytes, int n) {
    if (n < 0 || lda < n || (v && ldv < n)) return kKtmlFailed;
    if (workBytes < sizeof(T) * kKtmlSvdWorkPerRow * n) return kKtmlWorkTooSmall;
    if (n == 0) return kKtmlOk;
    const FPFlagsKeeper flags;
    if (!IsFinite<T>({a, lda}, n)) return kKtmlNoConvergence;
    if (!ktml_hasWorkspace()) return kKtmlOutOfMemory;

    const char left = v ? 'A' : 'N';
    const char right = wantU ? 'O' : 'N';
    const int ldLeft = v ? ldv : 1;
    const int workLength = (kKtmlSvdWorkPerRow - kRealWorkPerRow) * n;
    int info = 0;
    if constexpr (kIsReal<T>) {
        lapack::dgesvd_(left, right, n, n, a, lda, s, v, ldLeft, nullptr, 1, work, workLength, &info);
        if (v) ktml_transpose(v, ldv, v, ldv, n, n);
    } else {
        Complex* complexWork = reinterpret_cast<Complex*>(work) + kRealWorkPerRow * n;
        lapack::zgesvd_(left, right, n, n, a, lda, s, v, ldLeft, nullptr, 1, complexWork, workLength, work, &info);
        if (v) ktml_transposez(v, ldv, v, ldv, n, n);
        if (v) ktml_conjugate(v, ldv, v, ldv, n, n);
    }
    if (info != 0) return info > 0 ? kKtmlNoConvergence : kKtmlFailed;
    return kKtmlOk;
}

}  // namespace

int ktml_svdd(double* a, int lda, int wantU, double* v, int ldv, double* s, double* work, const unsigned* workBytes,
              int n) {
    return Decompose(a, lda, wantU, v, ldv, s, work, *workBytes, n);
}

int ktml_svdz(ktmlComplex* a, int lda, int wantU, ktmlComplex* v, int ldv, double* s, double* work,
              const unsigned* workBytes, int n) {
    return Decompose(a, lda, wantU, v, ldv, s, work, *workBytes, n);
}
