#pragma once

// The coupling coefficients of a grating, from the overlap of a mode with the grating's teeth.

#include <vector>

#include "wx/tdtw/models/couplingparms.h"
#include "wx/wglib/guides/gratingreference.h"

class GratingDef;
class RWGuide;
class WGuide;
class wgEval;

/// The grating at one height of a guide, over all the slices that have it.
struct CouplingLayer {
    CouplingParms parms;
    double bottom = 0;  ///< um
    double top = 0;
    double braggWavelength = 0;  ///< um
    double weight = 0;           ///< its area in the cross-section, um^2
    double gainWeight = 0;       ///< the share of the mode in its active parts
};

/// Adds the layers of the guide that name the profile. The functions of Z are made anew in the name space. False with
/// the reason in `error`.
bool CalcGratingCoupling(RWGuide& guide, const wgEval& mode, GratingDef& profile, const GratingReference& reference,
                         std::vector<CouplingLayer>& layers, ktNameSpace* nameSpace);

/// The profiles that the layers of a guide name, each once. Only rectangular guides can have any; null has none.
std::vector<GratingReference> GetGratingReferences(const WGuide* guide);
