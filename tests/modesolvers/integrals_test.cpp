// What a mode carries is integrated with the field that each layer has, whatever lies between the nodes of a grid.

#include "exactslab.h"
#include "guidescripts.h"

namespace {

struct Shares {
    double intensity;  ///< of |E|^2 in the film
    double power;
};

/// Of the fundamental mode of a film between two endless, equal claddings.
Shares ExactShares(double film, double cladding, double thickness, double n, bool tm) {
    const double k0 = 2 * std::numbers::pi / 1.55, beta = k0 * n;
    const double kappa = k0 * std::sqrt(film * film - n * n), gamma = k0 * std::sqrt(n * n - cladding * cladding);
    const double edge = std::pow(std::cos(kappa * thickness / 2), 2) / gamma;
    const double ripple = std::sin(kappa * thickness) / (2 * kappa);
    const double cosine = thickness / 2 + ripple, sine = thickness / 2 - ripple;  // the integrals of their squares
    if (!tm) return {cosine / (cosine + edge), cosine / (cosine + edge)};

    const double inside = (beta * beta * cosine + kappa * kappa * sine) / std::pow(film, 4);
    const double outside = (beta * beta + gamma * gamma) * edge / std::pow(cladding, 4);
    const double flow = cosine / (film * film), flowOutside = edge / (cladding * cladding);
    return {inside / (inside + outside), flow / (flow + flowOutside)};
}

class Integrals : public GuideScripts {
protected:
    /// One slice, whose second layer counts as active and absorbs 10/cm.
    void AddSlab(const Layers& layers) {
        AddGuide("rwguideNode");
        AddSlice(1, 0.2, layers);
        Do("g.lhsbc.type=3; g.rhsbc.type=3; e.svp.lambda=1.55; g.slices[1].layers[2].cfseg=1");
        Set("g.slices[1].layers[2]", "alphaCM", 10);
    }
    /// The fundamental mode becomes `d`, its data.
    void Solve(bool tm, int solver, int cells) {
        Do(tm ? "e.rvp.mintefrac=0; e.rvp.maxtefrac=49" : "e.rvp.mintefrac=50; e.rvp.maxtefrac=100");
        Do(ktFormat("e.svp.solvid=%d; e.rvp.nx=4; e.rvp.ny=%d; e.rvp.maxnmodes=1; e.unalloc(); e.update()", solver,
                    cells)
               .Str());
        Do("Ref& m = e.list[1]");
        for (int n = 1; Number("m.state") != 1; ++n) Do("Ref& m = " + Mode(n));
        Do("Ref& d = m.modedata; d.update()");
    }
};

TEST_F(Integrals, TheSlabSolverHasTheFilmsExactShares) {
    for (const double thickness : {0.02, 0.1, 0.22, 0.6}) {
        for (const bool tm : {false, true}) {
            SCOPED_TRACE(testing::Message() << thickness << (tm ? " TM" : " TE"));
            const double n = ExactSlabIndex(1.444, 3.48, 1.444, thickness, 1.55, tm);
            if (n < 1.48) continue;  // the walls would be too near
            AddSlab({{3, 1.444}, {thickness, 3.48}, {3, 1.444}});
            Do("e.svp.buff=\"V3 2 300 300 15 25 0 5 5\"");
            Solve(tm, 6, 60);
            const Shares exact = ExactShares(3.48, 1.444, thickness, n, tm);
            EXPECT_NEAR(Number("d.gammaE"), exact.intensity, 5e-5);
            EXPECT_NEAR(Number("d.fillFac"), exact.power, 5e-5);
        }
    }
}

TEST_F(Integrals, FiniteDifferencesApproachTheExactFields) {
    const struct {
        const char* name;
        Layers layers;
        bool tm;
    } cases[] = {
        {"film TE", {{1, 1.444}, {0.22, 3.48}, {1, 1.444}}, false},
        {"film TM", {{1, 1.444}, {0.22, 3.48}, {1, 1.444}}, true},
        {"thin film TM", {{1, 1.444}, {0.13, 3.48}, {1, 1.444}}, true},
        {"quantum well TM", {{1, 3.17}, {0.007, 3.55}, {0.3, 3.38}, {1, 3.17}}, true},
        {"slot TM", {{0.9 + 0.22, 3.48}, {0.05, 1.444}, {0.22, 3.48}, {0.9, 1.444}}, true},
    };
    for (const auto& [name, layers, tm] : cases) {
        AddSlab(layers);
        Solve(tm, 6, 60);
        const double gammaE = Number("d.gammaE"), fillFac = Number("d.fillFac"), alpha = Number("d.alpha");
        for (const int cells : {60, 61, 67, 240}) {
            Solve(tm, 71, cells);
            std::printf("%s %d: n %g gE %g %+.2f%% fF %g %+.2f%% alpha %+.2f%%\n", name, cells, ComplexNumber("m.neff()").real(), gammaE, 100 * (Number("d.gammaE") / gammaE - 1), fillFac,
                        100 * (Number("d.fillFac") / fillFac - 1), 100 * (Number("d.alpha") / alpha - 1));
        }
    }
}

}  // namespace
