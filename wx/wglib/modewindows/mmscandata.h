#pragma once

#include <array>
#include <complex>
#include <optional>
#include <vector>

#include "wx/wglib/engines/wgsolverparms.h"
#include "wx/wglib/roots/wgbigreal.h"

/// The trial eigenvalue of a position on the scan line. A negative position stands for an imaginary index.
inline double wgSignedSquare(double position) {
    return position * std::abs(position);
}

/// One scan of a solver's determinant along a line of effective indices or propagation constants, as they are shown.
/// The modes are its zeros.
class MMScanData {
public:
    struct Sample {
        double position;
        wgBigReal det;
        double logInvSq;  ///< log10(1 / det^2), which has a peak at a root
    };

    /// Forgets the samples.
    void Reset(double newStart, double newEnd, int steps, const wgSolverParms& newParms);
    bool HasRange() const { return start != end; }
    /// Of step 0 to nSteps - 1.
    double PositionOf(int step) const;

    /// In the order of their positions.
    const std::vector<Sample>& GetSamples() const { return samples_; }
    int GetCount() const { return static_cast<int>(samples_.size()); }
    /// Whether a sample lies within a millionth of the range from the position.
    bool HasSampleAt(double position) const;
    void Insert(double position, const wgBigReal& det);

    /// Whether the sample has two neighbours and is higher than both.
    bool IsPeak(int index) const;
    /// The nearest peak. The search goes both ways and ends with the nearer end of the scan.
    std::optional<int> FindPeak(double position) const;

    // The heights of a sample's two curves, as fractions of the plot's.

    /// Around 0.5, compressed, and scaled so that the largest one or two determinants do not flatten the others.
    double DeterminantHeight(const Sample& sample) const;
    double PeakHeight(const Sample& sample) const;

    double start = 0;
    double end = 0;
    int nSteps = 0;
    bool scanImag = false;
    /// The guess of that time, whose other part stays fixed along the line.
    std::complex<double> fixedPart;
    wgSolverParms parms;

private:
    /// The first sample that is not below the position by more than the tolerance, or else the last.
    int FindIndex(double position) const;
    double Tolerance() const { return std::abs(end - start) / 1e6; }
    void WidenScales(const Sample& sample);

    std::vector<Sample> samples_;
    std::array<wgBigReal, 3> largest_;  // magnitudes of the determinant, falling
    double logLo_ = 0;
    double logHi_ = 0;
};
