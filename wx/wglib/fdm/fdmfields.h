#pragma once

#include <complex>
#include <span>
#include <vector>

#include "wx/wglib/fdm/fdmoperator.h"
#include "wx/wglib/profiles/fieldline.h"

/// One field component at the nodes of a mesh, with one more node on or beyond each wall.
class fdmNodeField {
public:
    /// Zero everywhere.
    fdmNodeField(const fdmMesh& mesh, fdmLattice lattice);

    double operator()(int i, int j) const { return values_[stored_.Number(i, j)]; }
    /// Bilinear; beyond the mesh the outermost cell is continued.
    double AtPoint(double x, double y) const;
    const fdmIndexBox& GetUnknowns() const { return own_; }
    /// With those on or beyond the walls.
    const fdmIndexBox& GetNodes() const { return stored_; }

    /// Takes the values of the nodes inside from a function of (i, j), and the others from the walls.
    void Fill(const auto& valueAt) {
        for (int i = own_.x.first; i <= own_.x.last; ++i)
            for (int j = own_.y.first; j <= own_.y.last; ++j) values_[stored_.Number(i, j)] = valueAt(i, j);
        FillOuterNodes();
    }

private:
    void FillOuterNodes();

    fdmAxis x_;
    fdmAxis y_;
    fdmLattice lattice_;
    fdmIndexBox own_;
    fdmIndexBox stored_;
    std::vector<double> values_;
};

/// The transverse electric field of a mode's stored vector, whose length must fit the mesh.
struct fdmTransverseField {
    fdmTransverseField(const fdmMesh& mesh, const fdmProblem& problem, std::span<const double> vector);

    /// The same field as a vector of the operator of another mesh.
    std::vector<double> Resample(const fdmMesh& mesh, const fdmProblem& problem) const;

    fdmNodeField ex;
    fdmNodeField ey;
};

/// All six components of a mode, which go with exp(i(beta z - wt)).
class fdmModeFields {
public:
    fdmModeFields(const fdmMesh& mesh, const fdmProblem& problem, std::span<const double> vector, double k0,
                  std::complex<double> beta);

    std::complex<double> AtPoint(FieldComponent component, double x, double y) const;

    /// kEx, kEy or kEz, but for a constant factor.
    const fdmNodeField& GetElectric(FieldComponent component) const {
        return component == kEx ? e_.ex : component == kEy ? e_.ey : betaEzOverI_;
    }
    /// |E|^2 of one component at its node.
    double GetIntensity(FieldComponent component, int i, int j) const;
    /// The part of Re(Ex Hy* - Ey Hx*) that the component has at its node.
    double GetPowerDensity(FieldComponent component, int i, int j) const;
    /// The share of Ex Hy in the power flow, in whole per cent; 0 without a field.
    int GetTEFraction() const;

private:
    std::complex<double> beta_;
    fdmTransverseField e_;
    // Real, by the factors that their names leave out.
    fdmNodeField hzOverI_;
    fdmNodeField betaHx_;
    fdmNodeField betaHy_;
    fdmNodeField betaEzOverI_;
};
