// A search for 18 full-vectorial modes, from the statement to the list, beside ARPACK and UMFPACK called plainly on the
// finished matrix. The first argument is the number of cells each way; the second is 1 for a guide that is its own
// mirror image. Run one case alone to read its "peak_bytes_per_cell".

#include <arpack/arpack.h>
#include <benchmark/benchmark.h>
#include <cblas.h>
#include <suitesparse/umfpack.h>
#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <cmath>

#include "support/scriptedprogram.h"
#include "wx/wglib/engines/wgenginecache.h"
#include "wx/wglib/fdm/fdmengine.h"
#include "wx/wglib/modes/wgevlist.h"

namespace {

// Times the mode search behind `e.update()` on a scripted silicon wire. The comparison then solves
// the same eigenproblem with a plain shift-invert Arnoldi loop, taking mesh, shift and k0 from a
// second engine that is given the list's own parameters. The two results are compared entry by
// entry, so both must run from the largest eigenvalue down. The growth runs repeat only the
// scripted search, at several sizes.
constexpr int kModes = 18;

/// A silicon wire in silica, in the centre of its window or beside it.
wgEVlist& MakeWire(ScriptedProgram& program, int cells, bool isCentred) {
    // The setting holds for the whole process, so the plain solution also runs on one BLAS thread.
    openblas_set_num_threads(1);
    program.Do(
        "p.addsubnode(mwguideNode,G); Ref& g = p.findnode(G); Ref& e = g.evlist; g.width=3; g.height=2.22;"
        "e.svp.lambda=1.55");
    // The window is 3 by 2.22, so (1.5, 1.11) is its exact centre. The other position lies 0.09
    // off in both directions, which breaks both mirror symmetries.
    program.Do(isCentred ? "g.insertshape(1,rectangle,1.5,1.11)" : "g.insertshape(1,rectangle,1.41,1.02)");
    program.Do("Ref& c = g.shapes[1]; c.setSize(0.45,0.22); c.nr11=3.48; c.nr22=3.48; c.nr33=3.48");
    program.Do("g.insertshape(2,rectangle,1.5,1.11)");
    program.Do("Ref& c = g.shapes[2]; c.setSize(3,2.22); c.nr11=1.444; c.nr22=1.444; c.nr33=1.444");
    program.Do(ktFormat("e.rvp.nx=%d; e.rvp.ny=%d; e.rvp.maxnmodes=%d", cells, cells, kModes).Chars());
    return program.At<wgEVlist>("g.evlist");
}

/// With the libraries' defaults but for the refinement, and a basis of eight vectors more than values. Falling.
std::vector<double> SolvePlainly(const SparseMatrix& matrix, double shift) {
    // ARPACK needs 3m² + 6m work entries for a basis of m vectors, the same as 3m(m + 2): for m =
    // 26 that is 3 * 26 * 28 = 2184.
    const int n = matrix.Order(), basisSize = kModes + 8, workSize = 3 * basisSize * (basisSize + 2);
    const std::vector<int> starts(matrix.RowStarts().begin(), matrix.RowStarts().end());
    const std::vector<int> columns(matrix.Columns().begin(), matrix.Columns().end());
    const std::vector<double> values = matrix.ShiftedValues(shift);

    double control[UMFPACK_CONTROL];
    umfpack_di_defaults(control);
    // Without refinement a solve needs the factors alone, so the matrix arguments in the loop
    // below can be null.
    control[UMFPACK_IRSTEP] = 0;
    void *symbolic, *numeric;
    umfpack_di_symbolic(n, n, starts.data(), columns.data(), values.data(), &symbolic, control, nullptr);
    umfpack_di_numeric(starts.data(), columns.data(), values.data(), symbolic, &numeric, control, nullptr);

    std::vector<double> residual(n), basis(std::size_t(n) * basisSize), vectors(3 * n), work(workSize);
    int parameters[11] = {1, 0, 300, 0, 0, 0, 1}, pointers[14] = {}, request = 0, status = 0;
    for (;;) {
        dnaupd_c(&request, "I", n, "LM", kModes, 1e-12, residual.data(), basisSize, basis.data(), n, parameters,
                 pointers, vectors.data(), work.data(), workSize, &status);
        if (std::abs(request) != 1) break;
        // The row-compressed arrays were passed where UMFPACK expects columns, so the factors are
        // those of the transpose. Solving with the transpose of that applies the inverse of the
        // matrix itself. ARPACK's pointers count from one, hence the - 1.
        umfpack_di_solve(UMFPACK_At, nullptr, nullptr, nullptr, &vectors[pointers[1] - 1], &vectors[pointers[0] - 1],
                         numeric, control, nullptr);
    }
    std::vector<int> selection(basisSize);
    std::vector<double> re(basisSize), im(basisSize), valueWork(3 * basisSize);
    dneupd_c(true, "A", selection.data(), re.data(), im.data(), basis.data(), n, 0, 0, valueWork.data(), "I", n, "LM",
             kModes, 1e-12, residual.data(), basisSize, basis.data(), n, parameters, pointers, vectors.data(),
             work.data(), workSize, &status);
    umfpack_di_free_numeric(&numeric);
    umfpack_di_free_symbolic(&symbolic);

    std::vector<double> eigenvalues;
    // ARPACK saw only the inverse, so its values are 1 / (eigenvalue - shift) and the largest
    // belong to the modes nearest the shift. A value of -4 gives shift - 0.25. Entry 4 of the
    // parameters holds the number converged.
    for (int k = 0; k < parameters[4]; ++k) eigenvalues.push_back(shift + (1.0 / std::complex(re[k], im[k])).real());
    std::ranges::sort(eigenvalues, std::greater());
    return eigenvalues;
}

double SecondsOf(const auto& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void AgainstPlainLibraries(benchmark::State& state) {
    for (auto _ : state) {
        ScriptedProgram program;
        wgEVlist& list = MakeWire(program, state.range(0), state.range(1));
        const double ours = SecondsOf([&] { program.Do("e.update()"); });
        state.SetIterationTime(ours);

        wgEngineCache cache(list.guide);
        auto& engine = dynamic_cast<wgFDMEngineR&>(*cache.GetEngine(list.svp.solvid));
        engine.SetCalcParms(list.svp);
        engine.Evaluate();
        const fdmMesh& mesh = engine.GetMeshes().at(0);
        // Built outside the timer: the plain time covers copying, factorisation and iteration, but
        // not the assembly.
        const SparseMatrix matrix = FDMBuildOperator(mesh, {}, engine.k0);
        std::vector<double> plain;
        state.counters["ours_over_plain"] = ours / SecondsOf([&] { plain = SolvePlainly(matrix, mesh.shift); });

        // The list counts from one and the plain values from zero. `at` throws if fewer than 18
        // values converged.
        double difference = 0;
        for (int k = 0; k < kModes; ++k)
            difference = std::max(difference, std::abs(list.entries[k + 1].mode.GetEvReal() - plain.at(k)));
        state.counters["largest_difference_e12"] = difference * 1e12;
    }
}
BENCHMARK(AgainstPlainLibraries)
    ->ArgsProduct({{200}, {0, 1}})
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kSecond);

/// From one size to the next the time should grow at most eightfold.
void Growth(benchmark::State& state) {
    for (auto _ : state) {
        ScriptedProgram program;
        MakeWire(program, state.range(0), state.range(1));
        state.SetIterationTime(SecondsOf([&] { program.Do("e.update()"); }));
    }
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // Linux gives the peak in kilobytes, and it never falls during a process. A peak of 1,000,000
    // at 400 cells each way gives 6400 bytes per cell.
    state.counters["peak_bytes_per_cell"] = 1024.0 * usage.ru_maxrss / (state.range(0) * state.range(0));
}
// Each step has four times the cells, so eightfold time means growth with the power 1.5 of their
// number.
BENCHMARK(Growth)->ArgsProduct({{100, 200, 400}, {0}})->Iterations(1)->UseManualTime()->Unit(benchmark::kSecond);

}  // namespace
