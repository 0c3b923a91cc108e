#pragma once

#include "common/parameters/ktparameter.h"
#include "wx/tdtw/models/csmodel.h"
#include "wx/tdtw/models/thermalmodel.h"

/// What the sections with carriers have in common, straight or tapered. A base of theirs.
struct VqActiveRegion {
    /// Expressions are made anew in the name space.
    void CopyRegionFrom(ktNameSpace* nameSpace, const VqActiveRegion& other) {
        sponbetana.CopyFrom(nameSpace, other.sponbetana);
        ncellw.CopyFrom(nameSpace, other.ncellw);
        csmodel = other.csmodel;
        thermmodel.CopyFrom(nameSpace, other.thermmodel);
    }

    /// The share of the spontaneous emission that enters a mode. Undefined: a run takes it from the cross-section.
    ktParameter<double> sponbetana = 0.001;
    ktParameter<int> ncellw = 1;  ///< core cells across the width
    CSModelA csmodel;
    ThermModelA thermmodel;
};
