#pragma once

#include "common/objects/ktobject.h"
#include "common/parameters/ktparameter.h"

/// The options of far-field calculations; their descriptions stand in OnPublish.
class wgFSoptions : public KTObject {
    KT_DECLARE_CLASS(wgFSoptions)
public:
    static constexpr float kAutomaticBound = 9999;

    /// The program's one set.
    static wgFSoptions& Global();

    int nxfft = 256;
    int nyfft = 256;
    ktParameter<double> refindex = 1.0;
    ktParameter<double> xscale = 4.0;
    ktParameter<double> yscale = 4.0;
    ktParameter<double> length = 1.0;
    int scaletype = 0;
    int nffxsize = 60;
    int nffysize = 60;
    int projection = 0;
    float ffxmin = kAutomaticBound;
    float ffxmax = kAutomaticBound;
    float ffymin = kAutomaticBound;
    float ffymax = kAutomaticBound;
    int peakwidthtype = 0;

protected:
    void OnPublish() override;
};
