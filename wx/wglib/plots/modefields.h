#pragma once

// The numbers behind the pictures of a mode, in the units that their titles name. Failures are in `error`.

#include <vector>

#include "common/containers/arrays.h"
#include "wx/wglib/guides/wggrid.h"

class wgVMProfile;

/// One quantity at the nodes of a profile's grid.
struct wgSampledField {
    /// As charts take it; valid as long as `values`.
    std::vector<float*> Rows();
    float Peak() const { return largest > -smallest ? largest : -smallest; }

    wgGrid grid;
    Array2d<float> values;
    /// The extremes include 0.
    float smallest = 0;
    float largest = 0;
};

wgSampledField wgSampleField(const wgVMProfile& profile, int code);

/// The transverse field: the magnetic one when the code names one of its components, else the electric one.
struct wgTransverseField {
    bool isMagnetic = false;
    wgSampledField x;
    wgSampledField y;
};

/// The part may be the real or the imaginary one. For the modulus it is the field at the instant of its largest
/// strength. The phase is an error.
wgTransverseField wgSampleTransverseField(const wgVMProfile& profile, int code);
