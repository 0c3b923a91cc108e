#pragma once

#include "wx/wglib/engines/layersums.h"
#include "wx/wglib/fdm/fdmfields.h"

class RWGuide;

/// A mesh with its symmetry planes, which mirror it into the rest of the window.
struct fdmMirroredMesh {
    const fdmMesh& mesh;
    bool right;
    bool top;
};

/// Integrates a mode over the layers of a guide that fills the window. A cell cut by borders counts with its parts: the
/// field goes on along a border, and eps times the field across it. The sum of eps |E|^2 is that of the mesh, so a group
/// index found from it is the one by which the solver's own indices change with the wavelength.
wgLayerTable fdmIntegrateOverLayers(const fdmModeFields& fields, const fdmMirroredMesh& mesh, const RWGuide& guide,
                                    const std::vector<wgStrip>& strips);
