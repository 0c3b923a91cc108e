#pragma once

#include <complex>

/// The values of KFN.
enum WaveKind : int {
    kCoulombWaves = 0,       ///< F, G
    kSphericalBessel = 1,    ///< j, y
    kCylindricalBessel = 2,  ///< J, Y
    kModifiedBessel = 3,     ///< I, K
};

/// MODE1 is one of the first four, plus at most one of the last two; negated it asks for scaled values.
enum WaveMode : int {
    kBothWithDerivatives = 1,
    kBothValues = 2,
    kRegularWithDerivative = 3,
    kRegularValue = 4,
    kOutgoingWave = 10,  ///< GC holds G + iF, or the Hankel function of the first kind.
    kIncomingWave = 20,  ///< GC holds G - iF, or the Hankel function of the second kind.
};

/// The values of IFAIL; a positive one counts the orders at the end of the run that over- or underflowed.
enum WaveResult : int {
    kWavesComputed = 0,
    kWavesNotConverged = -1,
    kWavesBadArgument = -2,
    kWavesOutOfRange = -3,  ///< Already the first order over- or underflowed.
    kWavesInaccurate = -4,  ///< Ten digits cannot be vouched for.
};

/// Coulomb or Bessel functions of the orders lambdaMin + k, k = 0 ... NL, at position k of arrays of NL + 2 values, of
/// which the last repeats the one before: the regular solution FC, the irregular one GC, their derivatives and, for
/// kCoulombWaves, the phase shifts SIG. eta counts for kCoulombWaves only. What was not computed is 0.
///
/// Scaled values are multiplied by exp(-|Im x|), outgoing waves by exp(Im x), incoming ones by exp(-Im x), I by
/// exp(-|Re x|) and K by exp(Re x). The negative real axis belongs to the upper half plane. With IPR a failure is also
/// written to the message window. Returns 0.
int WCLBES(const std::complex<double>& x, const std::complex<double>& eta, const std::complex<double>& lambdaMin,
           int NL, std::complex<double>* FC, std::complex<double>* GC, std::complex<double>* FCP,
           std::complex<double>* GCP, std::complex<double>* SIG, int KFN, int MODE1, int& IFAIL, int IPR);
