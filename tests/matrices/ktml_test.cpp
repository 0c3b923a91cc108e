#include "ktnr/matrices/ktml.h"

#include <sys/resource.h>
#include <unistd.h>

#include "common/process/ktprocess.h"
#include "samples.h"

namespace {

/// Ends the process with 0 when a product that BLAS calculates comes out with that much address space left, and with 1
/// when it says that it can't, but can as soon as there is room.
void MultiplyWithin(int megabytes) {
    alarm(60);
    const Matrix<double> a = RandomMatrix<double>(20, 20);
    Matrix<double> product(20, 20);
    rlimit limit;
    getrlimit(RLIMIT_AS, &limit);
    const double mapped = ktGetVirtualAddressSpaceLimit() - ktGetFreeAddressSpace();
    const rlimit tight{static_cast<rlim_t>(mapped) + (static_cast<rlim_t>(megabytes) << 20), limit.rlim_max};
    setrlimit(RLIMIT_AS, &tight);
    MatrixTMult(product, a, a);
    setrlimit(RLIMIT_AS, &limit);
    const bool failed = error;
    error.reset();
    MatrixTMult(product, a, a);
    _exit(AreNear(product * inv(a), a) && !error ? failed : 2);
}

TEST(Kernel, WithoutRoomForTheLibraryItFailsInsteadOfWaitingForEver) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // each in a process that has not called the library yet
    const auto endsWith = [](int least, int most) {
        return [=](int status) {
            return WIFEXITED(status) && WEXITSTATUS(status) >= least && WEXITSTATUS(status) <= most;
        };
    };
    EXPECT_EXIT(MultiplyWithin(100), endsWith(1, 1), "");
    for (const int megabytes : {128, 130}) EXPECT_EXIT(MultiplyWithin(megabytes), endsWith(0, 1), "");
    EXPECT_EXIT(MultiplyWithin(200), endsWith(0, 0), "");
    GTEST_FLAG_SET(death_test_style, "fast");
}

TEST(Kernel, MatrixVectorProductsReadRows) {
    const double a[] = {1, 2, 3, 99, 4, 5, 6, 99};
    const double x[] = {1, 10, 100};
    double y[] = {1, 1, 1};
    ktml_dgemv(0, 2, 3, 2, a, 4, x, 1, 1, y, 1);
    EXPECT_EQ(std::vector(y, y + 3), (std::vector<double>{643, 1309, 1}));
    ktml_dgemv(1, 2, 3, 1, a, 4, x, 1, 0, y, 1);
    EXPECT_EQ(std::vector(y, y + 3), (std::vector<double>{41, 52, 63}));

    const Complex row[] = {{0, 1}, 2}, one = 1, zero = 0;
    Complex column[2];
    ktml_zgemv(1, 1, 2, &one, row, 2, row, 1, &zero, column, 1);
    EXPECT_EQ(column[0], -1.0);
}

TEST(Kernel, TooLittleWorkSpaceLeavesTheResultAlone) {
    double a[] = {0, 0, 0, 1}, out[] = {7, 7, 7, 7}, s[2];
    std::vector<double> work(2 * kKtmlSvdWorkPerRow);
    EXPECT_EQ(ktml_invd(out, 2, a, 2, work.data(), 11 * sizeof(double), 2), kKtmlWorkTooSmall);
    unsigned bytes = 4120 * 2 - 1;
    EXPECT_EQ(ktml_svdd(a, 2, true, out, 2, s, work.data(), &bytes, 2), kKtmlWorkTooSmall);
    EXPECT_EQ(out[0], 7);
    EXPECT_EQ(ktml_invd(out, 2, a, 2, work.data(), 12 * sizeof(double), 2), kKtmlSingular);
}

TEST(Kernel, TheBidiagonalRoutinesGiveTheSameSingularValues) {
    constexpr int n = 6, length = n * kKtmlSvdWorkPerRow;
    const auto a = RandomMatrix<double>(n, n);
    std::vector<double> work(length);
    const unsigned bytes = length * sizeof(double);
    double expected[n], d[n], e[n], tauq[n], taup[n];
    auto q = a;
    ASSERT_EQ(ktml_svdd(q.data(), n, false, nullptr, 0, expected, work.data(), &bytes, n), kKtmlOk);

    q = a;
    int info[3];
    _ktml_dgebrd(n, n, q.data(), n, d, e, tauq, taup, work.data(), length, info);
    ktml_dorgbr('q', n, n, n, q.data(), n, tauq, work.data(), length, info + 1);
    _ktml_dbdsqr('u', n, 0, n, 0, d, e, nullptr, 1, q.data(), n, nullptr, 1, work.data(), info + 2);
    EXPECT_EQ(std::count(info, info + 3, 0), 3);
    Matrix<double> squares(n, n);
    for (int i = 0; i < n; ++i) {
        EXPECT_NEAR(d[i], expected[i], 1e-13);
        squares(i + 1, i + 1) = d[i] * d[i];
    }
    EXPECT_TRUE(AreNear(Transposed(q) * squares * q, Transposed(a) * a));
}

TEST(Kernel, TheComplexBidiagonalRoutinesPutTheMatrixTogetherAgain) {
    constexpr int n = 6, length = n * kKtmlSvdWorkPerRow;
    const auto a = RandomMatrix<Complex>(n, n);
    std::vector<Complex> work(length);
    double d[n], e[n], realWork[4 * n];
    Complex tauq[n], taup[n];
    int info[4];
    auto u = a;
    _ktml_zgebrd(n, n, u.data(), n, d, e, tauq, taup, work.data(), length, info);
    auto vt = u;
    ktml_zungbr('q', n, n, n, u.data(), n, tauq, work.data(), length, info + 1);
    ktml_zungbr('p', n, n, n, vt.data(), n, taup, work.data(), length, info + 2);
    _ktml_zbdsqr('u', n, n, n, 0, d, e, vt.data(), n, u.data(), n, nullptr, 1, realWork, info + 3);
    EXPECT_EQ(std::count(info, info + 4, 0), 4);

    Matrix<Complex> values(n, n);
    for (int i = 0; i < n; ++i) values(i + 1, i + 1) = d[i];
    EXPECT_TRUE(AreNear(vt * values * u, a));  // read by rows, the factors change places
}

TEST(Kernel, ProductsOfTheSmallestOrdersMayReplaceAFactor) {
    for (const int n : {2, 3}) {
        const auto a = RandomMatrix<Complex>(n, n), b = RandomMatrix<Complex>(n, n);
        auto c = b;
        MatrixTMult(c, a, c);
        EXPECT_TRUE(AreNear(c, PlainProduct(a, b)));
    }
}

}  // namespace
