// The plain calls of the layer.

#include "ktnr/matrices/ktml.h"

#include <cblas.h>

#include "common/errors/kterror.h"
#include "common/process/ktprocess.h"
#include "ktnr/matrices/elementwise.h"
#include "ktnr/matrices/lapack.h"

using elementwise::Rows;

namespace {

// The check below passes while this isn't below kRequiredVersion: 9 < 9 is false, so nothing is
// recorded.
constexpr int kVersion = 9;
constexpr int kRequiredVersion = 9;
constexpr std::size_t kTimingTableBytes = 160;
/// What OpenBLAS maps at the first call that needs it, and keeps.
constexpr std::size_t kWorkspaceBytes = std::size_t{128} << 20;

// Any flag but 0 transposes. Complex matrices are not conjugated on the way, so a caller that
// needs A^H conjugates for itself, as with ktml_conjugate.
CBLAS_TRANSPOSE Operation(int transposed) {
    return transposed ? CblasTrans : CblasNoTrans;
}

// Every letter but U and u becomes 'L', so LAPACK never gets a letter that it would reject.
char Triangle(char uplo) {
    return uplo == 'U' || uplo == 'u' ? 'U' : 'L';
}

char Factor(char vect) {
    return vect == 'Q' || vect == 'q' ? 'Q' : 'P';
}

/// For the routines of LAPACK.
bool HasWorkspace(int* info) {
    // On success *info stays as it was, because the LAPACK routine that follows sets it.
    if (ktml_hasWorkspace()) return true;
    *info = kKtmlOutOfMemory;
    return false;
}

template <class T>
void Transpose(Rows<T> dst, Rows<const T> src, int m, int n) {
    // In place, j starts past the diagonal so that each pair is exchanged once; from 0 a second
    // exchange would undo the first. For 2 x 2 only (0, 1) and (1, 0) change places. This needs m
    // == n and equal row distances. Only an equal first element counts as in place, so blocks that
    // overlap otherwise would be overwritten while still being read.
    for (int i = 0; i < m; ++i) {
        if (dst.first == src.first)
            for (int j = i + 1; j < n; ++j) std::swap(dst[i][j], dst[j][i]);
        else
            for (int j = 0; j < n; ++j) dst[i][j] = src[j][i];
    }
}

}  // namespace

int ktml_version() {
    return kVersion;
}

void check_ktml_version() {
    if (ktml_version() < kRequiredVersion)
        error.set("Wrong version of ktml.dll\nktml.dll version is %d\nrequired version is %d\n", ktml_version(),
                  kRequiredVersion);
}

void* ktml_timingTable() {
    // Static storage starts as zeros and is the same block at every call, so what one caller
    // writes the next one finds.
    alignas(double) static std::byte table[kTimingTableBytes];
    return table;
}

void ktml_test1(const double* a, const double* b, double* out) {
    *out = *a * *b;
}

// Only success is remembered. After a failure the next call tries again, and may succeed once
// memory has been freed.
bool ktml_hasWorkspace() {
    static bool isMapped = false;
    if (isMapped) return true;
    void* trial = ktAllocLarge(kWorkspaceBytes);
    if (!trial) {
        constexpr int kMegabytes = kWorkspaceBytes >> 20;
        // An error recorded earlier is kept, since it may be the cause of this one.
        if (!error) error.set("Out of memory\nThe linear algebra needs %d MB at once\n", kMegabytes);
        return false;
    }
    // The trial block has to go before the library call, or the library would need another 128 MB
    // beside it.
    ktFreeLarge(trial);
    // The smallest call that maps it, while the room is there: 1 x = 1.
    const double one = 1;
    double x = 1;
    // Order 1 with no band beside the diagonal. The solution is thrown away; only the mapping
    // counts.
    cblas_dtbsv(CblasRowMajor, CblasUpper, CblasNoTrans, CblasNonUnit, 1, 0, &one, 1, &x, 1);
    // Set only after the library call has returned, so true means that the memory is already
    // mapped.
    return isMapped = true;
}

void ktml_transpose(double* dst, int ldd, const double* src, int lds, int m, int n) {
    Transpose<double>({dst, ldd}, {src, lds}, m, n);
}

void ktml_transposez(ktmlComplex* dst, int ldd, const ktmlComplex* src, int lds, int m, int n) {
    Transpose<ktmlComplex>({dst, ldd}, {src, lds}, m, n);
}

void ktml_conjugate(ktmlComplex* dst, int ldd, const ktmlComplex* src, int lds, int m, int n) {
    // The row counter is a ptrdiff_t so that row * ldd is not computed as int: 50000 rows of 50000
    // elements would pass 2147483647.
    for (std::ptrdiff_t row = 0; row < n; ++row) {
        for (int i = 0; i < m; ++i) dst[row * ldd + i] = std::conj(src[row * lds + i]);
    }
}

double ktml_ddot(int n, const double* x, int incx, const double* y, int incy) {
    // A named object lives until the library has returned; an unnamed temporary would end before
    // the call.
    const FPFlagsKeeper flags;
    return cblas_ddot(n, x, incx, y, incy);
}

// Neither vector is conjugated: for x = y = (i) the result is -1, not 1.
void ktml_zdotu(ktmlComplex* result, int n, const ktmlComplex* x, int incx, const ktmlComplex* y, int incy) {
    const FPFlagsKeeper flags;
    cblas_zdotu_sub(n, x, incx, y, incy, result);
}

void ktml_dgemv(int trans, int m, int n, double alpha, const double* a, int lda, const double* x, int incx, double beta,
                double* y, int incy) {
    // Nothing is returned, so a caller learns only from `error` that y was not computed.
    if (!ktml_hasWorkspace()) return;
    const FPFlagsKeeper flags;
    // m and n are the sizes of A as stored. A 2 x 3 matrix with `trans` set takes 2 elements of x
    // and gives 3 of y.
    cblas_dgemv(CblasRowMajor, Operation(trans), m, n, alpha, a, lda, x, incx, beta, y, incy);
}

void ktml_zgemv(int trans, int m, int n, const ktmlComplex* alpha, const ktmlComplex* a, int lda, const ktmlComplex* x,
                int incx, const ktmlComplex* beta, ktmlComplex* y, int incy) {
    if (!ktml_hasWorkspace()) return;
    const FPFlagsKeeper flags;
    cblas_zgemv(CblasRowMajor, Operation(trans), m, n, alpha, a, lda, x, incx, beta, y, incy);
}

void ktml_dgemm(int transA, int transB, int m, int n, int k, double alpha, const double* a, int lda, const double* b,
                int ldb, double beta, double* c, int ldc) {
    if (!ktml_hasWorkspace()) return;
    const FPFlagsKeeper flags;
    // Here m and n belong to C, and k is the size that op(A) and op(B) share. With transA set, A
    // is stored as k x m, so lda must be at least m. C must lie apart from both factors;
    // ktml_multd sees to that for its callers.
    cblas_dgemm(CblasRowMajor, Operation(transA), Operation(transB), m, n, k, alpha, a, lda, b, ldb, beta, c, ldc);
}

void ktml_zgemm(int transA, int transB, int m, int n, int k, const ktmlComplex* alpha, const ktmlComplex* a, int lda,
                const ktmlComplex* b, int ldb, const ktmlComplex* beta, ktmlComplex* c, int ldc) {
    if (!ktml_hasWorkspace()) return;
    const FPFlagsKeeper flags;
    cblas_zgemm(CblasRowMajor, Operation(transA), Operation(transB), m, n, k, alpha, a, lda, b, ldb, beta, c, ldc);
}

void _ktml_dgebrd(int m, int n, double* a, int lda, double* d, double* e, double* tauq, double* taup, double* work,
                  int lwork, int* info) {
    // A query for the best length, with lwork = -1, passes this check too, so work[0] holds an
    // answer only if *info isn't kKtmlOutOfMemory.
    if (!HasWorkspace(info)) return;
    const FPFlagsKeeper flags;
    lapack::dgebrd_(m, n, a, lda, d, e, tauq, taup, work, lwork, info);
}

void _ktml_zgebrd(int m, int n, ktmlComplex* a, int lda, double* d, double* e, ktmlComplex* tauq, ktmlComplex* taup,
                  ktmlComplex* work, int lwork, int* info) {
    if (!HasWorkspace(info)) return;
    const FPFlagsKeeper flags;
    lapack::zgebrd_(m, n, a, lda, d, e, tauq, taup, work, lwork, info);
}

void _ktml_dbdsqr(char uplo, int n, int ncvt, int nru, int ncc, double* d, double* e, double* vt, int ldvt, double* u,
                  int ldu, double* c, int ldc, double* work, int* info) {
    if (!HasWorkspace(info)) return;
    const FPFlagsKeeper flags;
    lapack::dbdsqr_(Triangle(uplo), n, ncvt, nru, ncc, d, e, vt, ldvt, u, ldu, c, ldc, work, info);
}

// The bidiagonal form is real for complex matrices too, so d, e and the work space stay double;
// only the vectors are complex.
void _ktml_zbdsqr(char uplo, int n, int ncvt, int nru, int ncc, double* d, double* e, ktmlComplex* vt, int ldvt,
                  ktmlComplex* u, int ldu, ktmlComplex* c, int ldc, double* work, int* info) {
    if (!HasWorkspace(info)) return;
    const FPFlagsKeeper flags;
    lapack::zbdsqr_(Triangle(uplo), n, ncvt, nru, ncc, d, e, vt, ldvt, u, ldu, c, ldc, work, info);
}

// Builds the orthogonal factor from the reflectors that _ktml_dgebrd left in a. The letter and tau
// must match: tauq for 'Q', taup for 'P'.
void ktml_dorgbr(char vect, int m, int n, int k, double* a, int lda, const double* tau, double* work, int lwork,
                 int* info) {
    if (!HasWorkspace(info)) return;
    const FPFlagsKeeper flags;
    lapack::dorgbr_(Factor(vect), m, n, k, a, lda, tau, work, lwork, info);
}

void ktml_zungbr(char vect, int m, int n, int k, ktmlComplex* a, int lda, const ktmlComplex* tau, ktmlComplex* work,
                 int lwork, int* info) {
    if (!HasWorkspace(info)) return;
    const FPFlagsKeeper flags;
    lapack::zungbr_(Factor(vect), m, n, k, a, lda, tau, work, lwork, info);
}
