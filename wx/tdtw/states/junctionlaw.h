#pragma once

#include <cmath>

#include "common/numbers/constants.h"
#include "ktnr/special/widemath.h"
#include "wx/tdtw/materials/mater.h"
#include "wx/tdtw/states/cells.h"

/// The voltage across the junction of a core cell: the distance of its quasi-Fermi levels. Densities are in 1/um^3,
/// temperatures in degrees Celsius. A band that is filled to u times its density of states has its level at
///     kT (ln u + A1 u + A2 u^2 / (1 + B u)).
/// Without B that is the series of Joyce and Dixon, which turns at u = 36. With it the level stays within 0.05 kT of
/// the Fermi-Dirac integral up to u = 60, and rises on.
class JunctionLaw {
public:
    JunctionLaw(const CoreCellDscr& cell, double T)
        : cell_(&cell), perStates_(1 / std::sqrt(cell.material->Nc * cell.material->Nv)) {
        SetTemperature(T);
    }

    void SetTemperature(double T) {
        T_ = T;
        const double kelvin = T + physics::kZeroCelsius;
        const double growth = kelvin / 300 * std::sqrt(kelvin / 300);  // of the densities of states
        kT_ = physics::kBoltzmannEvPerK * kelvin;
        perElectronStates_ = 1 / (growth * cell_->material->Nc);
        perHoleStates_ = 1 / (growth * cell_->material->Nv);
    }
    double GetTemperature() const { return T_; }
    /// kT/q in V.
    double GetThermalVoltage() const { return kT_; }

    /// In V. The 1 keeps the logarithm finite in an empty cell.
    double Voltage(double N) const {
        return cell_->material->Eg(cell_->mx, cell_->my, N, T_) +
               kT_ * (2 * WideLog((N + 1) * perStates_) + Degeneracy(N * perElectronStates_) +
                      Degeneracy(N * perHoleStates_));
    }
    /// The slope dV/d(ln N) in V, without the change of the band gap.
    double GetRisePerFactor(double N) const {
        return kT_ * (2 + DegeneracyRise(N * perElectronStates_) + DegeneracyRise(N * perHoleStates_));
    }

private:
    static constexpr double kA1 = 0.35355339059327373;  // 1 / sqrt(8)
    static constexpr double kA2 = -4.95009e-3;
    static constexpr double kB = 0.0272;

    /// What a band's level has beyond ln u, in kT.
    static double Degeneracy(double u) { return u * (kA1 + kA2 * u / (1 + kB * u)); }
    /// Its slope against ln u.
    static double DegeneracyRise(double u) {
        const double held = 1 + kB * u;
        return u * (kA1 + kA2 * u * (1 + held) / (held * held));
    }

    const CoreCellDscr* cell_;
    double perStates_;  // with the densities of states at 300 K, whatever the temperature
    double T_, kT_, perElectronStates_, perHoleStates_;
};
