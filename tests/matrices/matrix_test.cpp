#include "samples.h"
#include "support/errors.h"

namespace {

TEST(Matrix, AllocGivesAlignedZerosAndKeepsItsBlock) {
    Matrix<double> m(3, 5);
    EXPECT_EQ(m.stride(), 6);
    const double* block = m.data();
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block) % 16, 0u);
    m(3, 5) = 1;
    m.alloc(3, 5, 0);
    EXPECT_EQ(m.type, kMatrixZero);
    EXPECT_EQ(m(3, 5), 0);
    EXPECT_EQ(m.data(), block);
    m.alloc(0, 5, 0);
    EXPECT_FALSE(m.alloced());
    EXPECT_EQ(m.type, kMatrixFull);
}

TEST(Matrix, TheTypeFollowsTheWrites) {
    Matrix<double> m(2, 2);
    for (const auto& [i, j, type] : {std::tuple(1, 1, kMatrixDiagonal), {2, 1, kMatrixLower}, {1, 2, kMatrixFull}}) {
        m(i, j) = 1;
        EXPECT_EQ(m.type, type);
    }
    m.SetDiagonal(2);
    EXPECT_EQ(std::as_const(m)[1][2], 0);
    EXPECT_EQ(m.type, kMatrixDiagonal);
    m[1];
    EXPECT_EQ(m.type, kMatrixFull);
}

TEST(Matrix, ACopyHasRowsOfItsOwn) {
    Matrix<double> original{{1, 2}, {3, 4}};
    original.rowPointers();
    Matrix<double> copy = original;
    copy.rowPointers()[2][1] = 9;
    EXPECT_EQ(original(2, 1), 3);
    EXPECT_EQ(copy(2, 1), 9);
}

TEST(Matrix, ShortCutsOfTheProductGiveTheProductAndASoundType) {
    const auto ofType = [](int type, int rows, int cols) {
        Matrix<double> m(rows, cols);
        for (int i = 1; i <= rows; ++i) {
            for (int j = 1; j <= cols; ++j) {
                const bool allowed[] = {false, i == j, i >= j, i <= j, true};
                if (allowed[type]) m(i, j) = i + 0.5 * j;
            }
        }
        return m;
    };
    for (const auto& [m, k, n] : {std::tuple(3, 3, 3), {2, 3, 4}, {4, 2, 2}, {2, 2, 4}, {4, 3, 2}}) {
        for (int types = 0; types < 25; ++types) {
            const Matrix<double> a = ofType(types / 5, m, k), b = ofType(types % 5, k, n);
            const Matrix<double> product = a * b;
            EXPECT_TRUE(AreNear(product, PlainProduct(a, b)));
            const Matrix<double> allowed = ofType(product.type, m, n);
            for (int at = 0; at < m * n; ++at)
                EXPECT_TRUE(allowed(at / n + 1, at % n + 1) != 0 || product(at / n + 1, at % n + 1) == 0);
        }
    }
    EXPECT_EQ((ofType(kMatrixLower, 3, 3) * ofType(kMatrixLower, 3, 3)).type, kMatrixLower);
}

TEST(Matrix, TimesAVector) {
    const Vector<Complex> y = Matrix<Complex>{{1, Complex(0, 1), 2}, {0, 3, 0}} * Vector<Complex>{1, Complex(0, 2), 3};
    EXPECT_EQ(y[1], Complex(5, 0));
    EXPECT_EQ(y[2], Complex(0, 6));
}

TEST(Matrix, ZeroAndDiagonalMatricesHaveTheirOwnInverses) {
    Matrix<double> m(2, 2);
    EXPECT_FALSE(inv(m).alloced());
    EXPECT_EQ(TakeError(), "zero matrix inversion!\n");
    EXPECT_EQ(det(m), 1);
    EXPECT_EQ(TakeError(), "zero matrix determinant!\n");
    m(1, 1) = 4;
    inv(m);
    EXPECT_EQ(TakeError(), "tried inverting singular matrix!\n");
    m(2, 2) = NAN;
    inv(m);
    EXPECT_EQ(TakeError(), "math overflow while inverting matrix!\n");
    m(2, 2) = -2;
    EXPECT_TRUE(AreNear(inv(m), {{0.25, 0}, {0, -0.5}}));
}

TEST(Matrix, CrystalCuts) {
    const Matrix<double> expected[] = {{{0, 1, 0}, {0, 0, -1}, {1, 0, 0}},
                                       {{1, 0, 0}, {0, 1, 0}, {0, 0, -1}},
                                       {{-1, 0, 0}, {0, 0, -1}, {0, 1, 0}},
                                       Matrix<double>(3, 3)};
    Matrix<double> m;
    for (int code = 0; code < 4; ++code) {
        CrystalCutMatrix(m, code);
        EXPECT_TRUE(AreNear(m, expected[code]));
    }
}

TEST(MatrixDeathTest, BadIndicesAndSizesEndTheProgram) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    Matrix<double> m(2, 3);
    EXPECT_EXIT(m(1, 4), testing::ExitedWithCode(1), "");
    EXPECT_EXIT(m[3], testing::ExitedWithCode(1), "");
    EXPECT_EXIT(m[1][0], testing::ExitedWithCode(1), "");
    EXPECT_EXIT(Vector<int>(2)[3], testing::ExitedWithCode(1), "");
    EXPECT_EXIT(m * m, testing::ExitedWithCode(1), "");
    EXPECT_EXIT(inv(m), testing::ExitedWithCode(1), "");
}

TEST(Carray, ABadIndexGivesADummyAndCopiesAreDeep) {
    Carray table(2, 3);
    table(2, 3) = 5;
    Carray copy(table);
    copy(2, 3) = 6;
    testing::internal::CaptureStderr();
    table(3, 1) = 7;
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "(3,1) out of range!\n");
    EXPECT_EQ(table(2, 3), 5.0);
}

}  // namespace
