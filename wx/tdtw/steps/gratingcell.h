#pragma once

#include <complex>
#include <vector>

using Complex = std::complex<double>;

/// The two waves of one mode that enter a z-cell, or that leave it; in the root of W.
struct WavePair {
    double Power() const { return std::norm(forward) + std::norm(backward); }

    Complex forward, backward;
};

inline WavePair operator*(const auto& factor, const WavePair& waves) {
    return {factor * waves.forward, factor * waves.backward};
}
inline WavePair operator+(const WavePair& a, const WavePair& b) {
    return {a.forward + b.forward, a.backward + b.backward};
}
inline WavePair operator-(const WavePair& a, const WavePair& b) {
    return {a.forward - b.forward, a.backward - b.backward};
}

/// The part of each wave that a grating turns round within one z-cell.
struct Coupling {
    Coupling() = default;
    /// The matrix gets the determinant 1, so that an index grating keeps the power.
    Coupling(Complex g, Complex h) : toForward(g), toBackward(h), through(std::sqrt(1.0 + g * h)) {}

    WavePair operator()(const WavePair& in) const {
        return {through * in.forward + toForward * in.backward, through * in.backward + toBackward * in.forward};
    }
    /// Twice that gives the whole.
    Coupling Half() const {
        const Complex scale = 0.5 / std::sqrt((1.0 + through) / 2.0);
        return {scale * toForward, scale * toBackward};
    }

    Complex toForward, toBackward;
    Complex through = 1;
};

/// The grating of one z-cell, as one mode meets it.
struct GratingCell {
    Coupling coupling;    ///< by index and loss
    Complex teeth;        ///< apodisation * dz * exp(i phase): turns a kappa into a coupling
    double detuning = 0;  ///< (Bragg beta - beta) dz
};

/// As [z-cell][mode]; empty in a section without a grating.
using SectionGrating = std::vector<GratingCell>;
