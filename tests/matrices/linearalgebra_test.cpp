#include <functional>
#include <numeric>

#include "samples.h"
#include "support/errors.h"

namespace {

template <class T>
class LinearAlgebra : public testing::Test {};
TYPED_TEST_SUITE(LinearAlgebra, ElementTypes);

template <class T>
Matrix<T> Hilbert(int n) {
    Matrix<T> a(n, n);
    for (int i = 1; i <= n; ++i) {
        for (int j = 1; j <= n; ++j) a(i, j) = 1.0 / (i + j - 1);
    }
    return a;
}

double Binomial(int n, int k) {
    return k == 0 ? 1 : Binomial(n - 1, k - 1) * n / k;
}

TYPED_TEST(LinearAlgebra, ProductsOfAllShapesAndTranspositions) {
    for (const auto& [m, k, n] : {std::tuple(1, 1, 1), {2, 3, 4}, {5, 6, 6}, {8, 8, 8}, {5, 40, 7}, {33, 9, 1}}) {
        const auto a = RandomMatrix<TypeParam>(m, k), b = RandomMatrix<TypeParam>(k, n);
        for (const char* flags : {"NN", "TN", "NT", "TT"}) {
            Matrix<TypeParam> c;
            MatrixTMult(c, flags[0] == 'N' ? a : Transposed(a), flags[0], flags[1] == 'N' ? b : Transposed(b),
                        flags[1]);
            EXPECT_TRUE(AreNear(c, PlainProduct(a, b))) << m << flags;
        }
        auto left = a, right = b;
        MatrixTMult(left, left, b);
        MatrixTMult(right, a, right);
        EXPECT_TRUE(AreNear(left, PlainProduct(a, b)));
        EXPECT_TRUE(AreNear(right, left));
    }
}

TYPED_TEST(LinearAlgebra, SizesThatDoNotFitAreInternalFaults) {
    const auto wide = RandomMatrix<TypeParam>(2, 3);
    auto c = wide;
    Matrix<TypeParam> empty;
    Vector<double> w;
    const std::function<void()> calls[] = {
        [&] { MatrixTMult(c, wide, wide); },
        [&] { MatrixTInvertB(c, wide); },
        [&] { MatrixTInvertB(c, empty); },
        [&] { MatrixTSVDB(c, w, empty); },
        [] { VectorTDotProd(Vector<TypeParam>(3), Vector<TypeParam>(4)); },
    };
    for (const auto& call : calls) {
        call();
        EXPECT_EQ(error.code, kErrorInternal);
        TakeError();
        EXPECT_TRUE(AreNear(c, wide, 0));
    }
}

TYPED_TEST(LinearAlgebra, InversesOfEveryOrderAlsoInPlace) {
    for (int n : {1, 2, 3, 4, 5, 6, 7, 8, 9, 31, 70}) {
        const auto a = RandomMatrix<TypeParam>(n, n);
        auto inverse = a;
        MatrixTInvertB(inverse, inverse);
        EXPECT_TRUE(AreNear(PlainProduct(a, inverse), Identity<TypeParam>(n), 1e-9)) << n;
    }
}

TYPED_TEST(LinearAlgebra, HilbertMatricesAreInvertedWhileDigitsRemain) {
    for (const auto& [n, tolerance] : {std::pair(5, 1e-10), {8, 1e-6}, {10, 1e-3}}) {
        const auto inverse = inv(Hilbert<TypeParam>(n));
        for (int i = 1; i <= n; ++i) {
            for (int j = 1; j <= n; ++j) {
                const double exact = ((i + j) % 2 ? -1 : 1) * (i + j - 1) * Binomial(n + i - 1, n - j) *
                                     Binomial(n + j - 1, n - i) * std::pow(Binomial(i + j - 2, i - 1), 2);
                EXPECT_LT(std::abs(inverse(i, j) / exact - 1.0), tolerance);
            }
        }
    }
    inv(Hilbert<TypeParam>(15));
    EXPECT_EQ(TakeError(), "tried inverting singular matrix!\n");
}

TYPED_TEST(LinearAlgebra, SingularAndNonFiniteMatricesAreRefusedButNotBadlyScaledOnes) {
    using M = Matrix<TypeParam>;
    for (const M& singular :
         {M{{1, 2}, {2, 4}}, M{{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}, M{{.1, .2, .3}, {.4, .5, .6}, {.7, .8, .9}}}) {
        inv(singular);
        EXPECT_EQ(TakeError(), "tried inverting singular matrix!\n");
    }
    for (int n : {3, 12}) {
        for (double bad : {NAN, INFINITY}) {
            M a = RandomMatrix<TypeParam>(n, n), v;
            a(2, 3) = bad;
            inv(a);
            EXPECT_NE(TakeError(), "");
            Vector<double> w;
            MatrixTSVDB(a, w, v);
            EXPECT_EQ(TakeError(), "mat math failed to converge");
        }
    }
    EXPECT_LT(std::abs(inv(M{{1e-100, 2e-100}, {3e100, 4e100}})(1, 1) / -2e100 - 1.0), 1e-14);
}

TYPED_TEST(LinearAlgebra, SingularValueFactorsAreUnitaryAndGiveTheMatrixBack) {
    for (const auto& a : {RandomMatrix<TypeParam>(1, 1), RandomMatrix<TypeParam>(5, 5), RandomMatrix<TypeParam>(41, 41),
                          Hilbert<TypeParam>(14), Matrix<TypeParam>(3, 3)}) {
        const int n = a.rows();
        Matrix<TypeParam> u = a, v, values(n, n);
        Vector<double> w;
        MatrixTSVDB(u, w, v);
        for (int i = 1; i <= n; ++i) values(i, i) = w[i];
        EXPECT_TRUE(std::is_sorted(w.begin(), w.end(), std::greater()));
        EXPECT_TRUE(AreNear(u * values * Transposed(v, true), a));
        EXPECT_TRUE(AreNear(u * Transposed(u, true), Identity<TypeParam>(n)));
        EXPECT_TRUE(AreNear(v * Transposed(v, true), Identity<TypeParam>(n)));
    }
}

TYPED_TEST(LinearAlgebra, LuSolvesAndItsDeterminantIsTheProductOfTheSingularValues) {
    for (int n : {1, 4, 23, 70}) {
        const auto a = RandomMatrix<TypeParam>(n, n);
        Vector<TypeParam> x(n);
        for (int i = (n + 1) / 2; i <= n; ++i) x[i] = i;
        auto b = a * x;
        auto lu = a;
        Vector<int> exchanges(n);
        TypeParam sign;
        ASSERT_TRUE(Mludcmp(lu.rowPointers(), n, exchanges.oneBased(), sign, 0));
        Mlubksb(lu.rowPointers(), n, exchanges.oneBased(), b.oneBased());
        for (int i = 1; i <= n; ++i) EXPECT_LT(std::abs(b[i] - x[i]), 1e-8);

        Matrix<TypeParam> u = a, v;
        Vector<double> w;
        MatrixTSVDB(u, w, v);
        EXPECT_NEAR(std::abs(det(a)) / std::accumulate(w.begin(), w.end(), 1.0, std::multiplies()), 1, 1e-10);
    }
}

TYPED_TEST(LinearAlgebra, LuIsTheSameForRowsInOneBlockAndScatteredRows) {
    constexpr int n = 37;
    auto even = RandomMatrix<TypeParam>(n, n);
    for (int i = 1; i <= n; ++i) even(i, 7) = 0;
    auto scattered = even;
    TypeParam** rows = scattered.rowPointers();
    std::swap_ranges(rows[2] + 1, rows[2] + n + 1, rows[5] + 1);
    std::swap(rows[2], rows[5]);

    std::vector<int> exchanges(n + 1), scatteredExchanges(n + 1);
    TypeParam sign;
    ASSERT_TRUE(Mludcmp(even.rowPointers(), n, exchanges.data(), sign, 1e-20));
    ASSERT_TRUE(Mludcmp(rows, n, scatteredExchanges.data(), sign, 1e-20));
    std::swap_ranges(rows[2] + 1, rows[2] + n + 1, rows[5] + 1);
    EXPECT_EQ(exchanges, scatteredExchanges);
    EXPECT_TRUE(AreNear(even, scattered));
    EXPECT_EQ(even(7, 7), 1e-20);
}

TEST(Lu, PivotsAndDegenerateMatrices) {
    EXPECT_EQ(det(Matrix<double>{{0, 1}, {1, 0}}), -1);
    EXPECT_EQ(det(Matrix<double>{{1, 2}, {2, 4}}), 0);
    EXPECT_EQ(det(Matrix<double>{{0, 1, 2}, {0, 3, 4}, {0, 5, 7}}), 0);
    EXPECT_TRUE(std::isnan(det(Matrix<double>{{NAN, 0}, {1, 1}})));

    int exchanges[3];
    double sign;
    EXPECT_FALSE(Mludcmp(Matrix<double>{{1, 2}, {0, 0}}.rowPointers(), 2, exchanges, sign, 0));
    Matrix<double> a{{1, 2}, {2, 4}};
    ASSERT_TRUE(Mludcmp(a.rowPointers(), 2, exchanges, sign, 1e-20));
    EXPECT_EQ(exchanges[1], 2);
    EXPECT_EQ(a(2, 2), 1e-20);

    double b[] = {0, 1, 5};
    error.set("earlier");
    Mlubksb(a.rowPointers(), 2, exchanges, b);
    EXPECT_EQ(b[1], 1);
    TakeError();
}

TEST(Transposition, InPlaceAndIntoAnother) {
    const auto a = RandomMatrix<Complex>(3, 3);
    Matrix<Complex> b = a, c(3, 3);
    Mtranspose(b.rowPointers(), 3);
    Mtranspose2(c.rowPointers(), b.rowPointers(), 3);
    EXPECT_TRUE(AreNear(b, Transposed(a), 0));
    EXPECT_TRUE(AreNear(c, a, 0));
}

TEST(DotProduct, IsNotConjugated) {
    const Vector<Complex> x{{0, 1}, 2};
    EXPECT_EQ(VectorTDotProd(x, x), 3.0);
    EXPECT_EQ(VectorTDotProd(Vector<double>{1, 2}, Vector<double>{3, 4}), 11);
}

}  // namespace
