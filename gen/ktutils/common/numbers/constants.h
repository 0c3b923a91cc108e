#pragma once

// Physical constants, in SI units unless the name says otherwise (CODATA 2018).

#include <numbers>

namespace physics {

inline constexpr double kPi = std::numbers::pi;
inline constexpr double kTwoPi = 2 * kPi;

inline constexpr double kLightSpeed = 299792458.0;               ///< m/s
inline constexpr double kElementaryCharge = 1.602176634e-19;     ///< C
inline constexpr double kPlanck = 6.62607015e-34;                ///< J s
inline constexpr double kReducedPlanck = kPlanck / kTwoPi;       ///< J s
inline constexpr double kBoltzmann = 1.380649e-23;               ///< J/K
inline constexpr double kElectronMass = 9.1093837015e-31;        ///< kg
inline constexpr double kVacuumPermittivity = 8.8541878128e-12;  ///< F/m
inline constexpr double kVacuumPermeability = 1.25663706212e-6;  ///< H/m
inline constexpr double kVacuumImpedance = 376.730313668;        ///< ohm
inline constexpr double kZeroCelsius = 273.15;                   ///< K

inline constexpr double kLightSpeedUmPerNs = kLightSpeed * 1e-3;
inline constexpr double kLightSpeedUmPerPs = kLightSpeed * 1e-6;
inline constexpr double kBoltzmannEvPerK = kBoltzmann / kElementaryCharge;
/// The energy of a photon in eV, times its wavelength in um.
inline constexpr double kPhotonEvUm = kPlanck * kLightSpeed / kElementaryCharge * 1e6;

}  // namespace physics
