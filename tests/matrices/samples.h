#pragma once

#include <gtest/gtest.h>

#include <random>

#include "ktnr/matrices/ktmatrix.h"

using Complex = std::complex<double>;
using ElementTypes = testing::Types<double, Complex>;

template <class T>
Matrix<T> RandomMatrix(int rows, int cols) {
    static std::mt19937 generator;
    std::uniform_real_distribution<double> random(-1, 1);
    Matrix<T> a(rows, cols);
    for (int i = 1; i <= rows; ++i) {
        for (int j = 1; j <= cols; ++j) {
            a(i, j) = random(generator);
            if constexpr (std::is_same_v<T, Complex>) a(i, j).imag(random(generator));
        }
    }
    return a;
}

template <class T>
Matrix<T> Identity(int n) {
    Matrix<T> identity(n, n);
    identity.SetDiagonal(1);
    return identity;
}

template <class T>
Matrix<T> Transposed(const Matrix<T>& a, bool conjugated = false) {
    Matrix<T> result(a.cols(), a.rows());
    for (int i = 1; i <= a.rows(); ++i) {
        for (int j = 1; j <= a.cols(); ++j) result(j, i) = conjugated ? 2 * std::real(a(i, j)) - a(i, j) : a(i, j);
    }
    return result;
}

template <class T>
Matrix<T> PlainProduct(const Matrix<T>& a, const Matrix<T>& b) {
    Matrix<T> c(a.rows(), b.cols());
    for (int i = 1; i <= a.rows(); ++i) {
        for (int j = 1; j <= b.cols(); ++j) {
            for (int k = 1; k <= a.cols(); ++k) c(i, j) += a(i, k) * b(k, j);
        }
    }
    return c;
}

template <class T>
testing::AssertionResult AreNear(const Matrix<T>& a, const Matrix<T>& b, double tolerance = 1e-11) {
    if (a.rows() != b.rows() || a.cols() != b.cols()) return testing::AssertionFailure() << "shapes differ";
    for (int i = 1; i <= a.rows(); ++i) {
        for (int j = 1; j <= a.cols(); ++j) {
            if (std::abs(a(i, j) - b(i, j)) <= tolerance) continue;
            return testing::AssertionFailure() << a(i, j) << " is not " << b(i, j) << " at " << i << ", " << j;
        }
    }
    return testing::AssertionSuccess();
}
