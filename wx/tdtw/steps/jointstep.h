#pragma once

#include <complex>
#include <vector>

class CLDevice;
class CLJoint;
class TDRunData;
class TDist;

/// Scatters at every joint what has left the sections and the sources, and leaves it at the ports that it enters.
class JointStep {
public:
    /// A joint that does not fit its sections is an error.
    JointStep(CLDevice& device, const TDist& settings, const TDRunData& run);

    /// A joint that gives out more power than it takes is an error.
    void Advance();

private:
    using Amplitude = std::complex<double>;

    struct Copy {
        const Amplitude* from;
        Amplitude* to;
    };
    /// An element of a matrix that is not 0.
    struct Term {
        Amplitude factor;
        const Amplitude* in;
        Amplitude* out;
    };

    bool Connect(CLJoint& joint, CLDevice& device, const TDist& settings, const TDRunData& run);
    void AddMatrix(CLJoint& joint);

    std::vector<Copy> arrivals_;    ///< into the joints
    std::vector<Copy> links_;       ///< through those that change nothing
    std::vector<CLJoint*> mixing_;  ///< all others
    std::vector<Term> terms_;       ///< their matrices
    std::vector<Copy> departures_;  ///< into the sections
};
