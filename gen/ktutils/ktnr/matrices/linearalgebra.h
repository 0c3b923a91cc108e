#pragma once

// Dense linear algebra for T = double and std::complex<double>. Results are given their size, may be one of the
// operands, and are undefined after a failure, which is recorded in `error`.

#include <complex>

template <class T>
class Matrix;
template <class T>
class Vector;

/// Fails too for a matrix so near to a singular one that no digit of its inverse could be trusted.
template <class T>
void MatrixTInvertB(Matrix<T>& out, const Matrix<T>& in);

/// Splits the square matrix a into U diag(w) V^H with falling singular values w. U replaces a; v is V, not V^H.
template <class T>
void MatrixTSVDB(Matrix<T>& a, Vector<double>& w, Matrix<T>& v);
void MatrixTSVDB(Matrix<std::complex<double>>& a, Vector<std::complex<double>>& w, Matrix<std::complex<double>>& v);

/// c = op(a) op(b): a factor as it is for 'N', else transposed (not conjugated). Unfit sizes leave c alone.
template <class T>
void MatrixTMult(Matrix<T>& c, const Matrix<T>& a, char transA, const Matrix<T>& b, char transB);
template <class T>
void MatrixTMult(Matrix<T>& c, const Matrix<T>& a, const Matrix<T>& b);

/// Without conjugation.
template <class T>
T VectorTDotProd(const Vector<T>& x, const Vector<T>& y);

// The rest works on row pointers a[1..n][1..n] and arrays [1..n].

/// LU decomposition in place, pivoting on rows scaled to equal size. d becomes the sign of the row permutation indx;
/// `tiny` replaces a pivot of exactly zero. False when a row is all zeros.
template <class T>
bool Mludcmp(T** a, int n, int* indx, T& d, double tiny);
/// Replaces b by the solution, given the result of Mludcmp. Does nothing while an error is pending.
template <class T>
void Mlubksb(const T* const* a, int n, const int* indx, T* b);

template <class T>
void Mtranspose(T** a, int n);
/// a becomes the transpose of another matrix b.
template <class T>
void Mtranspose2(T** a, const T* const* b, int n);

template <class T>
T KTdeterminant(const T* const* a, int n);
