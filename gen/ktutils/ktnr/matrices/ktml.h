#pragma once

// The layer over BLAS, LAPACK and the Fourier transform. A matrix is its first element and the distance between its
// rows; element (i, j), counted from 0, is p[i * ld + j]. Only the LAPACK routines at the end take columns instead.

#include <complex>
#include <cstddef>
#include <span>

using ktmlComplex = std::complex<double>;

enum KtmlStatus : int {
    kKtmlOk = 0,
    kKtmlSingular = 1,
    kKtmlOverflow = 2,  ///< Also an illegal argument of an inversion.
    kKtmlWorkTooSmall = 3,
    kKtmlFailed = 4,
    kKtmlNoConvergence = 5,
    kKtmlOutOfMemory = 6,  ///< `error` says so.
};

int ktml_version();
/// Records in `error` when the layer is older than the library needs.
void check_ktml_version();
/// 160 bytes of zeros.
void* ktml_timingTable();
/// *out = *a * *b.
void ktml_test1(const double* a, const double* b, double* out);

/// BLAS and LAPACK map the memory that they work in once, and where there is no room for it they try for ever. So this
/// asks first: false, with the reason in `error`, when it can't be had. The routines below then leave their results
/// alone. Code that calls the libraries past this layer, or one that does, such as ARPACK, asks for itself.
bool ktml_hasWorkspace();

/// dst (m x n) becomes the transpose of src; the two may be the same square block.
void ktml_transpose(double* dst, int ldd, const double* src, int lds, int m, int n);
void ktml_transposez(ktmlComplex* dst, int ldd, const ktmlComplex* src, int lds, int m, int n);
/// Conjugates n rows of m elements, also in place.
void ktml_conjugate(ktmlComplex* dst, int ldd, const ktmlComplex* src, int lds, int m, int n);

double ktml_ddot(int n, const double* x, int incx, const double* y, int incy);
void ktml_zdotu(ktmlComplex* result, int n, const ktmlComplex* x, int incx, const ktmlComplex* y, int incy);

/// y = alpha op(A) x + beta y for the m x n matrix A, which is transposed unless `trans` is 0.
void ktml_dgemv(int trans, int m, int n, double alpha, const double* a, int lda, const double* x, int incx, double beta,
                double* y, int incy);
void ktml_zgemv(int trans, int m, int n, const ktmlComplex* alpha, const ktmlComplex* a, int lda, const ktmlComplex* x,
                int incx, const ktmlComplex* beta, ktmlComplex* y, int incy);

/// C (m x n) = alpha op(A) op(B) + beta C; a factor is transposed unless its flag is 0.
void ktml_dgemm(int transA, int transB, int m, int n, int k, double alpha, const double* a, int lda, const double* b,
                int ldb, double beta, double* c, int ldc);
void ktml_zgemm(int transA, int transB, int m, int n, int k, const ktmlComplex* alpha, const ktmlComplex* a, int lda,
                const ktmlComplex* b, int ldb, const ktmlComplex* beta, ktmlComplex* c, int ldc);

/// C (m x n) = op(A) op(B); a factor is transposed when its flag is 'T' or 't'. C may be one of the factors.
void ktml_multd(double* c, int ldc, const double* a, int lda, char transA, const double* b, int ldb, char transB, int m,
                int n, int k);
void ktml_multz(ktmlComplex* c, int ldc, const ktmlComplex* a, int lda, char transA, const ktmlComplex* b, int ldb,
                char transB, int m, int n, int k);

/// Invert an n x n matrix, also in place, and return a KtmlStatus. 129 n + 11 elements of work space are enough.
/// Singular is also what the rounding of the elements alone could make so.
int ktml_invd(double* out, int ldo, const double* in, int ldi, double* work, std::size_t workBytes, int n);
int ktml_invz(ktmlComplex* out, int ldo, const ktmlComplex* in, int ldi, double* work, std::size_t workBytes, int n);

/// The elements of work space that a singular-value decomposition needs for each row.
inline constexpr int kKtmlSvdWorkPerRow = 515;

/// Split the n x n matrix a into U diag(s) V^H and return a KtmlStatus. With wantU, U replaces a; v may be null.
int ktml_svdd(double* a, int lda, int wantU, double* v, int ldv, double* s, double* work, const unsigned* workBytes,
              int n);
int ktml_svdz(ktmlComplex* a, int lda, int wantU, ktmlComplex* v, int ldv, double* s, double* work,
              const unsigned* workBytes, int n);

/// The unscaled Fourier transform of any length in place, with the exponent -2 pi i j k / n for isign < 0 and + else.
/// data[0] is the first real part. Returns a KtmlStatus.
int ktml_four1c(double* data, int n, int isign);
/// The same with values[1] as the first real part; a failure is recorded in `error`.
void ComplexFFT(double* values, int n, int sign);
void ComplexFFT(std::span<ktmlComplex> values, int sign);

// LAPACK's routines of these names, with arguments by value.

void _ktml_dgebrd(int m, int n, double* a, int lda, double* d, double* e, double* tauq, double* taup, double* work,
                  int lwork, int* info);
void _ktml_zgebrd(int m, int n, ktmlComplex* a, int lda, double* d, double* e, ktmlComplex* tauq, ktmlComplex* taup,
                  ktmlComplex* work, int lwork, int* info);
void _ktml_dbdsqr(char uplo, int n, int ncvt, int nru, int ncc, double* d, double* e, double* vt, int ldvt, double* u,
                  int ldu, double* c, int ldc, double* work, int* info);
void _ktml_zbdsqr(char uplo, int n, int ncvt, int nru, int ncc, double* d, double* e, ktmlComplex* vt, int ldvt,
                  ktmlComplex* u, int ldu, ktmlComplex* c, int ldc, double* work, int* info);
void ktml_dorgbr(char vect, int m, int n, int k, double* a, int lda, const double* tau, double* work, int lwork,
                 int* info);
void ktml_zungbr(char vect, int m, int n, int k, ktmlComplex* a, int lda, const ktmlComplex* tau, ktmlComplex* work,
                 int lwork, int* info);
