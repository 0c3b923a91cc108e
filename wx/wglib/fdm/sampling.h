#pragma once

class WGuide;
class fdmMesh;

struct fdmSampling {
    bool operator==(const fdmSampling&) const = default;

    double rixTol = 1e-4;  ///< relative; a cell of mixed content is sampled more finely when its mean is less certain
    int overSample = 16;   ///< half the number of lines across a cell with an interface
};

/// Fills all cells of the mesh from a guide that is set to its wavelength. Cells with interfaces are averaged so that
/// the modes follow the geometry smoothly. The user can stop it.
void fdmSampleGuide(fdmMesh& mesh, const WGuide& guide, const fdmSampling& sampling);
