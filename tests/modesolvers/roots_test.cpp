#include "guidescripts.h"
#include "wx/wglib/engines/wgcalcengine.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/roots/brentminimiser.h"
#include "wx/wglib/roots/rootfinder.h"
#include "wx/wglib/roots/zbrent.h"

using testing::DoubleNear;
using testing::Pointwise;

namespace {

TEST(WideRangeNumbers, ProductsLeaveTheRangeOfADoubleAndComeBack) {
    wgBigReal large = 1, small = 1;
    for (int i = 0; i < 300; ++i) {
        large *= 1e5;
        small *= -1e-5;
    }
    EXPECT_NEAR(Log10(large), 1500, 1e-9);
    EXPECT_EQ(ToDouble(large), INFINITY);
    EXPECT_NEAR(ToDouble(large * small), 1, 1e-12);
    EXPECT_NEAR(Log10(small / large), -3000, 1e-9);
    EXPECT_EQ(Difference(large, small), large);
    EXPECT_EQ(Difference(small, large), -large);
    EXPECT_EQ(ToString(wgBigReal(-314.159, -14)), "-3.142e-12");
    EXPECT_EQ(wgBigReal(INFINITY).mantissa, INFINITY);

    const wgBigComplex z(wgBigReal(3, 400), wgBigReal(4, 399));
    EXPECT_NEAR(ToDouble(wgBigReal::FromImag(z * z) / wgBigReal(1, 800)), 2.4, 1e-12);
}

TEST(WideRangeNumbers, CompareByValue) {
    const wgBigReal rising[] = {{-2, 900}, {-2, 1},   {-3, 0}, {-1, -900}, {0, 7},
                                {1, -900}, {0.05, 1}, {1, 0},  {1, 900}};
    for (std::size_t i = 0; i < std::size(rising); ++i) {
        for (std::size_t j = 0; j < std::size(rising); ++j)
            EXPECT_TRUE((rising[i] <=> rising[j]) == (i <=> j)) << i << j;
    }
    EXPECT_EQ(wgBigReal(0.5, 0), wgBigReal(5, -1));
    EXPECT_EQ(wgBigReal(0, 7), wgBigReal(0, -3));
}

TEST(Brent, MinimisesValuesBelowTheSmallestDoubleInFewSteps) {
    int calls = 0;
    const auto f = [&](double x) { return ++calls, wgBigReal(std::pow(x - 0.3, 2) * (2 + x), -400); };
    EXPECT_NEAR(wgBrentMinimise(-1, 0, 2, f, 1e-11, 100).x, 0.3, 1e-9);
    EXPECT_LT(calls, 20);
    EXPECT_EQ(wgBrentMinimise(-1, 0, 2, f, 1e-11, 0).x, 0);
    EXPECT_EQ(TakeError(), "Too many iterations in BRENT");
}

TEST(Brent, FindsSmoothRootsFastAndStepsSurely) {
    int calls = 0;
    const auto smooth = [&](double x) { return ++calls, std::cos(x) - x; };
    EXPECT_NEAR(zbrent(smooth, {0, smooth(0)}, {3, smooth(3)}, 0).value(), 0.7390851332151607, 1e-15);
    EXPECT_LT(calls, 13);
    EXPECT_NEAR(zbrent([](double x) { return x < 0.1 ? -1e-3 : 5.0; }, {0, -1e-3}, {9, 5}, 0).value(), 0.1, 1e-15);
    EXPECT_FALSE(zbrent(smooth, {0, 1}, {0.1, 0.9}, 0));
    EXPECT_EQ(TakeError(), "Root must be bracketed in zbrent");
}

/// A chain of n coupled guides: its matrix is scale (T - x) with T = tridiag(1, 10, 1), whose roots are known. The
/// first row is divided by (x - pole).
class ChainEngine : public wgRCalcEngine {
public:
    ChainEngine(WGuide* guide, int n, double scale) : wgRCalcEngine(guide), scale_(scale) {
        nW = n;
        evmax = 12.5;
        k0 = 4;
    }

    std::vector<double> ExactRoots() const {
        std::vector<double> roots;
        for (int m = 1; m <= nW; ++m) roots.push_back(10 + 2 * std::cos(m * std::numbers::pi / (nW + 1)));
        return roots;
    }

    void BuildMatrix(double x) override {
        PrepareWork();
        matrix.zero();
        for (int i = 1; i <= nW; ++i) {
            const double factor = i == 1 && pole ? scale_ / (x - *pole) : scale_;
            matrix(i, i) = factor * (10 - x);
            if (i > 1) matrix(i, i - 1) = factor;
            if (i < nW) matrix(i, i + 1) = factor;
        }
        matrixValid = true;
    }
    void GetMatrix(Array1d<Matrix<double>>& matrices, double x, const Array1d<int>&, const wgRivexParms&) override {
        BuildMatrix(x);
        matrices[1] = matrix;
    }
    void StoreSolution(wgEval& mode) override { mode.setEvec(nullVector); }
    int AreEqual(const wgEval& a, const wgEval& b) override {
        return std::abs(VectorTDotProd(a.GetStoredEvec(), b.GetStoredEvec())) > 0.99;
    }

    std::optional<double> pole;

private:
    double scale_;
};

class MatrixEngines : public GuideScripts {
protected:
    void SetUp() override { AddFibre(4, 1.45, 20, 1.44, 1.55); }
    wgEVlist& ModeList() { return At<wgEVlist>("e"); }

    std::vector<double> Scan(ChainEngine& engine, double high, double low, std::size_t most = 99) {
        wgRivexParms options;
        options.SetEvRange(high, low);
        wgEVsearchContext context;
        std::vector<double> roots;
        const auto collect = [&](const wgEval& mode, int, wgEVsearchContext&) {
            roots.push_back(mode.GetEvReal());
            return roots.size() < most;
        };
        engine.FindModes(options, ModeList().svp, nullptr, collect, context);
        return roots;
    }
};

TEST_F(MatrixEngines, HomingWorksOnADeterminantBeyondTheRangeOfADouble) {
    ChainEngine engine(ModeList().guide, 12, 1e40);
    engine.SetCalcParms(ModeList().svp);
    EXPECT_NEAR(Log10(engine.GetW(8)), 480 + std::log10(13), 1e-9);

    const double root = engine.ExactRoots()[2];
    wgEval mode;
    EXPECT_NEAR(wgHomeOnW(mode, root + 0.03, engine).GetEvReal(), root, 1e-11);
    const Vector<double>& vector = mode.GetStoredEvec();
    EXPECT_NEAR(vector[2] / vector[1], root - 10, 1e-9);
    EXPECT_NEAR(wgHomeOnRoot(mode, root - 0.1, root + 0.02, root + 0.1, engine).GetEvReal(), root, 1e-8);
}

TEST_F(MatrixEngines, TheScannerFindsEveryRootOnceAndNoPole) {
    for (const std::optional<double> pole : {std::optional<double>(), std::optional(10.3)}) {
        ChainEngine engine(ModeList().guide, 7, 1);
        engine.pole = pole;
        EXPECT_THAT(Scan(engine, 1e50, 0), Pointwise(DoubleNear(1e-9), engine.ExactRoots()));
    }
}

TEST_F(MatrixEngines, TheScannerKeepsToItsWindowAndStopsWhenTold) {
    ChainEngine engine(ModeList().guide, 7, 1);
    const std::vector<double> all = engine.ExactRoots();
    EXPECT_THAT(Scan(engine, all[1] + 1e-3, all[3] - 1e-3), Pointwise(DoubleNear(1e-9), {all[1], all[2], all[3]}));
    EXPECT_EQ(Scan(engine, 1e50, -1e50, 2).size(), 2u);
    EXPECT_TRUE(Scan(engine, 30, 20).empty());
    EXPECT_TRUE(Scan(engine, 3, 4).empty());
    EXPECT_EQ(TakeError(), "bad eff-index range in RIVEX options\n");
}

}  // namespace
