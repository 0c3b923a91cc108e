#pragma once

#include <optional>

#include "circuit/joins/smatrix.h"

class VqJoinMma;

/// How a join couples its ports: element (i, j) is what port j sends to port i.
struct PortCouplings {
    VqSMatrix te;
    VqSMatrix tm;
};

/// Those of a facet, splitter or coupler. None, with the reason in `error`, for coefficients out of range.
/// A facet with natural reflection gets zeros: its numbers follow from the modes on its two sides.
std::optional<PortCouplings> CalcPortCouplings(const VqJoinMma& join);
/// What leaves one of two ports enters the other.
PortCouplings PlainTransmission();
