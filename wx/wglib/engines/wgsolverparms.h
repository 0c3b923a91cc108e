#pragma once

#include "common/objects/ktchecksum.h"
#include "common/parameters/ktparameter.h"
#include "wx/wglib/engines/solverid.h"
#include "wx/wglib/guides/wgpart.h"

/// The parameters under which modes are computed.
class wgSolverParms : public wgPart {
    KT_DECLARE_CLASS(wgSolverParms)
public:
    /// With the default wavelength of the settings.
    wgSolverParms();
    /// Re-creates the expressions in `ns`; without one it takes their values, as modes and engines must.
    void CopyFrom(ktNameSpace* ns, const wgSolverParms& source);
    /// A copy that no longer follows the variables.
    wgSolverParms Values() const;

    int GetFamily() const { return solverid::Family(solvid); }
    bool IsComplex() const { return solverid::IsComplex(solvid); }

    /// A solver of another family starts with its own default text.
    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

    ktParameter<double> lambda;  ///< um
    ktParameter<double> hCurv;   ///< 1/um
    int solvid = solverid::kNull;
    int hsymmetry = 0;  ///< 0 none, 1 symmetric Ex, 2 symmetric Ey, 3 both
    int vsymmetry = 0;  ///< 0 none, 1 symmetric Ey, 2 symmetric Ex, 3 both
    KTString buff;      ///< the engine's own settings

protected:
    void OnPublish() override;
};

// These ask the engine that the first argument names.
bool wgSolverParmsValid(const wgSolverParms& parms);
bool wgSolverParmsEqual(const wgSolverParms& a, const wgSolverParms& b);
inline bool wgSolverParmsDiffer(const wgSolverParms& a, const wgSolverParms& b) {
    return !wgSolverParmsEqual(a, b);
}
/// An id without an engine is an error.
CheckSum wgSolverParmsCheckSum(const wgSolverParms& parms);

/// Equal wavelengths and solver ids.
bool wgSolverParmsSameKey(const wgSolverParms& a, const wgSolverParms& b);
/// Empty unless the symmetry is 1 or 2.
KTString wgSymmetryName(int symmetry, bool horizontal);

class WGuide;
/// Makes the solver id one that suits the guide, which may be null, and brings the other settings into range.
void wgCheckSolverParms(wgSolverParms& parms, const WGuide* guide, bool oneDimensional = false);
