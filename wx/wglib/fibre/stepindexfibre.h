#pragma once

// The fundamental mode of a weakly guiding fibre of one core and an endless cladding. With a the core radius,
// u = a sqrt(k0^2 ncore^2 - beta^2) and w = a sqrt(beta^2 - k0^2 nclad^2) are its wavenumbers in the two.

#include <optional>

struct StepIndexFibre {
    /// k0^2 ncore^2 and k0^2 nclad^2, between which the guided modes lie.
    double HighestBetaSquared() const { return k0 * k0 * ncore * ncore; }
    double LowestBetaSquared() const { return k0 * k0 * nclad * nclad; }
    double USquared(double betaSquared) const { return radius * radius * (HighestBetaSquared() - betaSquared); }
    double WSquared(double betaSquared) const { return radius * radius * (betaSquared - LowestBetaSquared()); }
    bool IsGuided(double betaSquared) const { return USquared(betaSquared) > 0 && WSquared(betaSquared) > 0; }

    /// Of a round mode: whether it is the first one.
    bool IsFundamental(double betaSquared) const;

    /// u J1(u)/J0(u) - w K1(w)/K0(w), which vanishes at the round modes. Only for a guided value.
    double Mismatch(double betaSquared) const;
    /// Beta squared. Nothing when the fibre does not guide, or too weakly for a double to tell.
    std::optional<double> FindFundamental() const;

    double radius = 0;  ///< um
    double ncore = 1;
    double nclad = 1;
    double k0 = 0;  ///< 1/um
};

/// The radial course of a round mode, at unit power.
class RoundModeField {
public:
    struct Value {
        double transverse;
        double longitudinal;  ///< -(d transverse/dr) / (k0 ncore)
    };

    /// For a guided value.
    RoundModeField(const StepIndexFibre& fibre, double betaSquared);
    Value At(double r) const;
    /// The integrals of the squares over the radii between two values, times the radius. Both lie on the same side of
    /// the core's edge.
    Value IntegrateSquares(double from, double to) const;

private:
    /// What IntegrateSquares takes the difference of.
    Value Antiderivative(double r, bool inCore) const;

    double radius_;
    double u_;
    double w_;
    double inCore_;      // the factor of J0
    double inCladding_;  // the factor of K0 exp(w)
    double toLongitudinal_;
};
