#include "wx/wglib/slab/modebuilder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <random>

extern "C" {
void dgbtrf_(const int& m, const int& n, const int& kl, const int& ku, double* ab, const int& ldab, int* pivots,
             int* info);
void dgbtrs_(const char& trans, const int& n, const int& kl, const int& ku, const int& nrhs, const double* ab,
             const int& ldab, const int* pivots, double* b, const int& ldb, int* info, std::size_t = 1);
}

namespace {

/// The conditions that a mode meets, as a band matrix M over field and flux/k0 at the interfaces: two for each layer,
/// and one for each wall. Unlike equations in the field alone they have no poles. At an eigenvalue M is singular.
class InterfaceEquations {
public:
    InterfaceEquations(const SlabStack& slab, SlabPolarisation polarisation, double betaSquared)
        : periodic_(slab.IsPeriodic()),
          nodes_(std::ssize(slab.layers) + (periodic_ ? 0 : 1)),
          size_(2 * nodes_),
          band_(periodic_ ? 5 : 2),
          height_(3 * band_ + 1),
          entries_(static_cast<std::size_t>(height_) * size_),
          pivots_(size_) {
        for (int i = 0; const SlabLayer& layer : slab.layers) {
            AddLayer(i++, layer.thickness, layer.KappaSquared(polarisation, slab.k0, betaSquared),
                     layer.FluxWeight(polarisation) * slab.k0);
        }
        if (!periodic_) {
            const FieldAndFlux bottom = slab.bottom.GetStart(polarisation, slab.k0);
            const FieldAndFlux top = slab.top.GetStart(polarisation, slab.k0);
            AddWall(0, 0, bottom.flux / slab.k0, -bottom.field);
            AddWall(size_ - 1, nodes_ - 1, top.flux / slab.k0, top.field);
        }
        Factorise();
    }

    /// One step of inverse iteration with the square of M: all but the null space fades to rounding.
    void Project(std::vector<double>& states) const {
        std::vector<double> x(size_);
        for (int node = 0; node < nodes_; ++node) std::copy_n(&states[2 * node], 2, &x[ColumnOf(node)]);
        int info;
        for (const char form : {'T', 'N'}) {
            dgbtrs_(form, size_, band_, band_, 1, entries_.data(), height_, pivots_.data(), x.data(), size_, &info);
            const double largest = std::abs(std::ranges::max(x, {}, [](double value) { return std::abs(value); }));
            for (double& value : x) value /= largest;
        }
        for (int node = 0; 2 * node < std::ssize(states); ++node) std::copy_n(&x[ColumnOf(node)], 2, &states[2 * node]);
    }

private:
    using Row = std::array<double, 4>;  // for field and flux at the bottom, and at the top

    /// A ring of interfaces is folded in two, which keeps neighbours within the band.
    int ColumnOf(int node) const {
        if (!periodic_) return 2 * node;
        node %= nodes_;
        return 2 * (2 * node < nodes_ ? 2 * node : 2 * (nodes_ - node) - 1);
    }

    double& At(int row, int column) {
        return entries_[static_cast<std::size_t>(column) * height_ + 2 * band_ + row - column];
    }

    /// `toSlope` turns the scaled flux into the derivative of the field.
    void AddLayer(int layer, double thickness, double kappaSquared, double toSlope) {
        std::array<Row, 2> rows;
        if (thickness == 0) {
            rows = {Row{1, 0, -1, 0}, Row{0, 1, 0, -1}};
        } else if (kappaSquared * thickness * thickness < -1) {
            // Each of the two exponentials is followed in the direction in which it decays.
            const double kappa = std::sqrt(-kappaSquared), r = toSlope / kappa, e = std::exp(-kappa * thickness);
            rows = {Row{1, r, -e, -e * r}, Row{e, -e * r, -1, r}};
        } else {
            const auto [odd, even] = CarryField({0, 1}, kappaSquared, thickness);
            rows = {Row{even, odd * toSlope, -1, 0}, Row{-kappaSquared * odd / toSlope, even, 0, -1}};
        }

        int row = ColumnOf(layer) + (periodic_ ? 0 : 1);
        for (const Row& terms : rows) {
            const double largest = std::max({std::abs(terms[0]), std::abs(terms[1]), std::abs(terms[3]), 1.0});
            for (int k = 0; k < 4; ++k) At(row, ColumnOf(layer + k / 2) + k % 2) += terms[k] / largest;
            ++row;
        }
    }

    void AddWall(int row, int node, double ofField, double ofFlux) {
        At(row, ColumnOf(node)) = ofField;
        At(row, ColumnOf(node) + 1) = ofFlux;
    }

    void Factorise() {
        int info;  // a pivot of zero is welcome here
        dgbtrf_(size_, size_, band_, band_, entries_.data(), height_, pivots_.data(), &info);
        constexpr double kRounding = std::numeric_limits<double>::epsilon();
        for (int k = 0; k < size_; ++k) {
            if (std::abs(At(k, k)) < kRounding) At(k, k) = kRounding;
        }
    }

    bool periodic_;
    int nodes_;
    int size_;
    int band_;
    int height_;
    std::vector<double> entries_;  // in LAPACK's band storage
    std::vector<int> pivots_;
};

/// Without any symmetry, and the same in every run.
std::vector<double> StartVector(std::size_t size, std::size_t seed) {
    std::minstd_rand random(seed + 1);
    random.discard(2);
    std::vector<double> values(size);
    for (double& value : values) value = static_cast<double>(random()) / std::minstd_rand::max() - 0.5;
    return values;
}

}  // namespace

std::optional<wgEvswg> SlabModeBuilder::Build(double betaSquared) {
    const double scale = std::max(std::abs(betaSquared), slab_.k0 * slab_.k0);
    if (!partners_.empty() && partners_.back().betaSquared - betaSquared > kDegenerate * scale) partners_.clear();

    // Exactly at a multiple eigenvalue, rounding may favour one field so much that the others drown in it.
    const double detuning = partners_.empty() ? 0 : 1e-13 * scale;
    const InterfaceEquations equations(slab_, polarisation_, betaSquared - detuning);
    Solution solution{betaSquared, StartVector(2 * (slab_.layers.size() + 1), partners_.size())};
    for (int passes = partners_.empty() ? 1 : 3; passes > 0; --passes) {
        equations.Project(solution.states);
        if (!Orthonormalise(solution)) return std::nullopt;
    }

    const auto sizeable = std::ranges::find_if(solution.states, [](double value) { return std::abs(value) > 1e-8; });
    const double sign = sizeable != solution.states.end() && *sizeable < 0 ? -1 : 1;
    wgEvswg mode{betaSquared, sign * solution.states[1] * slab_.k0, 0, 0, {}};
    mode.nodalValues.reserve(slab_.layers.size() + 1);
    for (std::size_t i = 0; i < solution.states.size(); i += 2) mode.nodalValues.push_back(sign * solution.states[i]);

    partners_.push_back(std::move(solution));
    return mode;
}

wgSwgModeR SlabModeBuilder::FieldOf(const Solution& solution) const {
    wgSwgModeR mode(slab_, polarisation_, solution.betaSquared);
    for (std::size_t i = 0; i < slab_.layers.size(); ++i) {
        const SlabLayer& layer = slab_.layers[i];
        if (layer.thickness == 0) continue;
        const double toSlope = layer.FluxWeight(polarisation_) * slab_.k0;
        const double* state = &solution.states[2 * i];
        mode.layers[i].field = {layer.thickness,
                                layer.KappaSquared(polarisation_, slab_.k0, solution.betaSquared),
                                {state[0], state[1] * toSlope},
                                {state[2], state[3] * toSlope}};
    }
    return mode;
}

bool SlabModeBuilder::Orthonormalise(Solution& solution) const {
    for (const Solution& partner : partners_) {
        const double overlap = EFFIDXCE::SlabModeOverlap(FieldOf(partner), FieldOf(solution));
        for (std::size_t i = 0; i < solution.states.size(); ++i) solution.states[i] -= overlap * partner.states[i];
    }

    const double power = FieldOf(solution).GetPower();
    if (!(power > 0 && std::isfinite(power))) return false;
    for (double& value : solution.states) value /= std::sqrt(power);
    return true;
}
