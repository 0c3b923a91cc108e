#include "wx/tdtw/steps/noise.h"

#include "common/numbers/constants.h"

const std::array<std::complex<double>, 1 << kPhaseBits> kUnitPhasors = [] {
    std::array<std::complex<double>, 1 << kPhaseBits> phasors;
    for (std::size_t i = 0; i < phasors.size(); ++i) phasors[i] = std::polar(1.0, physics::kTwoPi * i / phasors.size());
    return phasors;
}();
