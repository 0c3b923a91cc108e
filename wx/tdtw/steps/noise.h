#pragma once

// Random numbers for the noise of a run. They are drawn many at a time, in single precision.

#include <complex>
#include <span>

class RunRandom;

/// Standard normal numbers.
void GaussianRandom(RunRandom& random, std::span<float> values);
/// Their real and their imaginary parts are normal and independent; the mean power is 1.
void ComplexGaussianRandom(RunRandom& random, std::span<std::complex<float>> values);
