#pragma once

#include <memory>

#include "common/parameters/tensors.h"

class WGuide;

/// A guide's permittivity at one wavelength, laid out in flat arrays so that a query only compares and copies numbers.
class wgRixMap {
public:
    virtual ~wgRixMap() = default;
    /// Points outside the window take the value at the nearest border.
    virtual void Eps(double x, double y, CStensor& out) = 0;
};

/// Keeps the map between the queries of one mesh, profile or picture.
struct wgGetRixWorkSp {
    const WGuide* guide = nullptr;
    int state = 0;
    std::unique_ptr<wgRixMap> map;
};
