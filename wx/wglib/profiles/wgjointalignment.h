#pragma once

#include "common/objects/ktobject.h"
#include "common/parameters/ktparameter.h"

/// How two guides that meet lie against each other.
class wgJointAlignment : public KTObject {
    KT_DECLARE_CLASS(wgJointAlignment)
public:
    enum Alignment : int { kCentres = 0, kLowEdges = 1, kHighEdges = 2 };

    // Alignments; ints because they are published.
    int xalign = kCentres;
    int yalign = kCentres;
    ktParameter<double> xoff;  ///< um
    ktParameter<double> yoff;

protected:
    void OnPublish() override;
};
