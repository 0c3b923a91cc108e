// Our matrix routines beside the libraries called directly and, for small orders, beside plain loops.

#include <benchmark/benchmark.h>
#include <cblas.h>
#include <fftw3.h>

#include <random>

#include "ktnr/matrices/ktmatrix.h"
#include "ktnr/matrices/ktml.h"
#include "ktnr/matrices/lapack.h"

namespace {

/// Three square matrices of the benchmark's order.
struct Operands {
    // OpenBLAS runs on one thread here, so its times do not depend on the number of cores. The
    // generator keeps its default seed, so all benchmarks of one order get the same a and b.
    explicit Operands(const benchmark::State& state) : n(static_cast<int>(state.range(0))), a(n, n), b(n, n), c(n, n) {
        openblas_set_num_threads(1);
        std::mt19937 generator;
        std::uniform_real_distribution<double> random(-1, 1);
        for (int i = 1; i <= n; ++i) {
            for (int j = 1; j <= n; ++j) a(i, j) = random(generator), b(i, j) = random(generator);
        }
    }

    int n;
    Matrix<double> a, b, c;
    // Taken from a but used for b and c too, which have the same order. It must stay below a, as
    // members are initialised in the order of declaration.
    int ld = a.stride();
    Vector<double> w{};
    std::vector<int> pivots = std::vector<int>(n + 1);
    std::vector<double> work = std::vector<double>(kKtmlSvdWorkPerRow * n);
    int workLength = static_cast<int>(work.size());
    int info = 0;
};

// Operands are set up before the loop and not timed. An operation must leave a as it is, since the
// next pass reads it again; b and c may be overwritten.
template <void (*operation)(Operands&)>
void Measure(benchmark::State& state) {
    Operands operands(state);
    for (auto _ : state) {
        operation(operands);
        benchmark::ClobberMemory();
    }
}

void Product(Operands& o) {
    MatrixTMult(o.c, o.a, o.b);
}

void ProductByBlas(Operands& o) {
    cblas_dgemm(CblasRowMajor, CblasNoTrans, CblasNoTrans, o.n, o.n, o.n, 1, o.a.data(), o.ld, o.b.data(), o.ld, 0,
                o.c.data(), o.ld);
}

void ProductByLoop(Operands& o) {
    const double *a = o.a.data(), *b = o.b.data();
    double* c = o.c.data();
    for (int i = 0; i < o.n; ++i) {
        for (int j = 0; j < o.n; ++j) {
            double sum = 0;
            for (int k = 0; k < o.n; ++k) sum += a[i * o.ld + k] * b[k * o.ld + j];
            c[i * o.ld + j] = sum;
        }
    }
}

void Inverse(Operands& o) {
    MatrixTInvertB(o.c, o.a);
}

// LAPACK counts by columns and so sees the transpose of a. The inverse of a transpose is the
// transpose of the inverse, so c read by rows is still the inverse of a. dgetrf_ must come first,
// since dgetri_ works from its factors and pivots.
void InverseByLapack(Operands& o) {
    o.c = o.a;
    lapack::dgetrf_(o.n, o.n, o.c.data(), o.ld, o.pivots.data(), &o.info);
    lapack::dgetri_(o.n, o.c.data(), o.ld, o.pivots.data(), o.work.data(), o.workLength, &o.info);
}

// Gauss-Jordan elimination with row exchanges. The steps that turn the copy of a in b into the
// identity turn c from the identity into the inverse. For rows (0, 2) and (4, 0), column 0 takes
// row 1 as its pivot, and c ends as (0, 0.25) and (0.5, 0).
void InverseByLoop(Operands& o) {
    const int n = o.n, ld = o.ld;
    o.b = o.a;
    o.c.SetDiagonal(1);
    double *a = o.b.data(), *c = o.c.data();
    for (int k = 0; k < n; ++k) {
        int pivot = k;
        for (int i = k + 1; i < n; ++i) pivot = std::abs(a[i * ld + k]) > std::abs(a[pivot * ld + k]) ? i : pivot;
        // Read before the exchange, which moves the pivot to row k.
        const double reciprocal = 1 / a[pivot * ld + k];
        for (double* m : {a, c}) {
            std::swap_ranges(m + k * ld, m + k * ld + n, m + pivot * ld);
            for (int j = 0; j < n; ++j) m[k * ld + j] *= reciprocal;
        }
        for (int i = 0; i < n; ++i) {
            if (i == k) continue;
            // Kept in a variable because the next loop clears this element in its first step, j =
            // k. Columns left of k need no work, as row k is already zero there.
            const double factor = a[i * ld + k];
            for (int j = k; j < n; ++j) a[i * ld + j] -= factor * a[k * ld + j];
            for (int j = 0; j < n; ++j) c[i * ld + j] -= factor * c[k * ld + j];
        }
    }
}

void Lu(Operands& o) {
    o.c = o.a;
    double sign;
    Mludcmp(o.c.rowPointers(), o.n, o.pivots.data(), sign, 0);
}

void LuByLapack(Operands& o) {
    o.c = o.a;
    lapack::dgetrf_(o.n, o.n, o.c.data(), o.ld, o.pivots.data(), &o.info);
}

void Svd(Operands& o) {
    o.c = o.a;
    MatrixTSVDB(o.c, o.w, o.b);
}

// Seen by columns, a is its transpose, so the two sets of singular vectors change places: b read
// by rows holds the right vectors of a. 'O' writes the other set over c, so no third matrix is
// passed.
void SvdByLapack(Operands& o) {
    o.c = o.a;
    o.w.alloc(o.n);
    lapack::dgesvd_('A', 'O', o.n, o.n, o.c.data(), o.ld, o.w.begin(), o.b.data(), o.ld, nullptr, 1, o.work.data(),
                    o.workLength, &o.info);
}

void Small(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(2)->Arg(3)->Arg(4)->Arg(8);
}

void Large(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(50)->Arg(200);
}

BENCHMARK(Measure<Product>)->Apply(Small)->Apply(Large);
BENCHMARK(Measure<ProductByLoop>)->Apply(Small);
BENCHMARK(Measure<ProductByBlas>)->Apply(Large);
BENCHMARK(Measure<Inverse>)->Apply(Small)->Apply(Large);
BENCHMARK(Measure<InverseByLoop>)->Apply(Small);
BENCHMARK(Measure<InverseByLapack>)->Apply(Large);
BENCHMARK(Measure<Lu>)->Apply(Small)->Apply(Large);
BENCHMARK(Measure<LuByLapack>)->Apply(Small)->Apply(Large);
BENCHMARK(Measure<Svd>)->Apply(Large);
BENCHMARK(Measure<SvdByLapack>)->Apply(Large);

// Zeros stay in range however often they are transformed.

void Fourier(benchmark::State& state) {
    std::vector<ktmlComplex> values(state.range(0));
    for (auto _ : state) ComplexFFT(values, -1);
}

void FourierByFftw(benchmark::State& state) {
    std::vector<ktmlComplex> values(state.range(0));
    auto* data = reinterpret_cast<fftw_complex*>(values.data());
    // FFTW_ESTIMATE leaves the array alone while planning, and data given twice makes the
    // transform work in place.
    const fftw_plan plan = fftw_plan_dft_1d(static_cast<int>(values.size()), data, data, FFTW_FORWARD, FFTW_ESTIMATE);
    for (auto _ : state) fftw_execute(plan);
    fftw_destroy_plan(plan);
}

void Lengths(benchmark::internal::Benchmark* benchmark) {
    // Two powers of two, 1000 = 8 * 125 with small factors, and the prime 1009.
    benchmark->Arg(64)->Arg(1000)->Arg(1009)->Arg(65536);
}

BENCHMARK(Fourier)->Apply(Lengths);
BENCHMARK(FourierByFftw)->Apply(Lengths);

}  // namespace
