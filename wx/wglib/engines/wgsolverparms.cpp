#include "wx/wglib/engines/wgsolverparms.h"

#include "common/commands/valuelimits.h"
#include "common/text/excerpt.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/guides/fwguide.h"

KT_IMPLEMENT_CLASS(wgSolverParms, KTObject)

namespace {

using namespace solverid;

// Families that stored projects may name, though this program has no engine for them.
constexpr int kOtherWindowSolver = 1;
constexpr int kVectorialOnlySolver = 3;
constexpr int kOtherFibreSolver = 4;
constexpr int kGaussianFibre = 5;

int SolverForWindow(int id) {
    int family = Family(id);
    int variant = Variant(id);
    if (family != kOtherWindowSolver && family != kVectorialOnlySolver && family != kEffectiveIndex)
        family = kFiniteDifference;
    const bool isSemiVectorial = (variant == kTE || variant == kTM) && family != kVectorialOnlySolver;
    if (family != kEffectiveIndex && !isSemiVectorial) variant = kVectorial;
    return (id & kComplex) | family | variant;
}

int SolverForFibre(int id, const FWGuide& fibre) {
    const int family = Family(id);
    const int variant = Variant(id);
    const int variantOrBoth = variant ? variant : kTEM;
    const int complexBit = id & kComplex;
    if (fibre.subtype == FWGuide::kGaussian) return kGaussianFibre | variantOrBoth;
    switch (family) {
        case kNull:
            return complexBit | (wgCalcEngines.GetInfo(kOtherFibreSolver).available ? kOtherFibreSolver | kVectorial
                                                                                    : kFibre | kTEM);
        case kFibre:
        case kGaussianFibre:  // a fibre that is gaussian no longer
            return complexBit | kFibre | variantOrBoth;
        case kOtherFibreSolver: return complexBit | family | (variant == kVectorial ? variant : 0);
        default: return complexBit | family | variant;
    }
}

/// Records replace any others.
bool HasKnownCodes(const wgSolverParms& parms) {
    const auto isSymmetry = [](int code) { return code >= 0 && code <= 3; };
    return (parms.solvid == kNull || wgCalcEngines.GetInfo(parms.solvid).id != kNull) && isSymmetry(parms.hsymmetry) &&
           isSymmetry(parms.vsymmetry);
}

}  // namespace

wgSolverParms::wgSolverParms() : lambda(WgSolverSettings.defaultWavelength) {}

void wgSolverParms::CopyFrom(ktNameSpace* ns, const wgSolverParms& source) {
    // Also when it is its own source, which then keeps only the values.
    lambda = ktParameter<double>(ns, source.lambda);
    hCurv = ktParameter<double>(ns, source.hCurv);
    solvid = source.solvid;
    hsymmetry = source.hsymmetry;
    vsymmetry = source.vsymmetry;
    buff = source.buff;
}

wgSolverParms wgSolverParms::Values() const {
    wgSolverParms values;
    values.CopyFrom(nullptr, *this);
    return values;
}

void wgSolverParms::SetParam(KTCommandElt& element, const char* value, const char* path) {
    const int familyBefore = GetFamily();
    const std::tuple before(solvid, hsymmetry, vsymmetry);
    KTObject::SetParam(element, value, path);
    if (!error && !HasKnownCodes(*this)) {
        std::tie(solvid, hsymmetry, vsymmetry) = before;
        error.set("could not set \"%s\" to \"%s\"\n", Excerpt(path).Chars(), Excerpt(value).Chars());
    }
    if (!error && element.getScalarPtr() == &solvid) {
        const wgCalcEngineInfo& info = wgCalcEngines.GetInfo(solvid);
        if (Variant(solvid) == 0) solvid |= info.defaultVariant;
        if (GetFamily() != familyBefore) {
            buff = "";
            info.NormaliseParms(*this, false);
        }
    }
    AnnounceChange();
}

void wgSolverParms::OnPublish() {
    KTObject::OnPublish();
    PublishVar("lambda", lambda, "[um] wavelength");
    PublishVar("hcurv", hCurv, "[1/um] horizontal waveguide curvature (=1/rad. of curvature)");
    PublishVar("solvid", solvid, "solver ID");
    ktPublishInRange(*this, "hsymmetry", hsymmetry, {0, 3},
                     "allowed horizontal mode symmetries"
                     "0=none,1=symmetric Ex,2=symmetric Ey,3=both");
    ktPublishInRange(*this, "vsymmetry", vsymmetry, {0, 3},
                     "allowed vertical mode symmetries"
                     "0=none,1=symmetric Ey,2=symmetric Ex,3=both");
    PublishVar("buff", buff, "solver-specific parameters");
}

bool wgSolverParmsValid(const wgSolverParms& parms) {
    return parms.lambda > 0 && wgCalcEngines.GetInfo(parms.solvid).ParmsValid(parms);
}

bool wgSolverParmsEqual(const wgSolverParms& a, const wgSolverParms& b) {
    return wgCalcEngines.GetInfo(a.solvid).ParmsEqual(a, b);
}

bool wgSolverParmsSameKey(const wgSolverParms& a, const wgSolverParms& b) {
    return a.lambda.ValueEquals(b.lambda) && a.solvid == b.solvid;
}

CheckSum wgSolverParmsCheckSum(const wgSolverParms& parms) {
    const wgCalcEngineInfo& info = wgCalcEngines.GetInfo(parms.solvid);
    if (info.id == kNull) error.set("Unexpected solver id\n");
    return info.ParmsCheckSum(parms);
}

KTString wgSymmetryName(int symmetry, bool horizontal) {
    if (symmetry == 1) return horizontal ? "ExHsymm" : "EyVsymm";
    if (symmetry == 2) return horizontal ? "EyHsymm" : "ExVsymm";
    return "";
}

void wgCheckSolverParms(wgSolverParms& parms, const WGuide* guide, bool oneDimensional) {
    const int familyBefore = parms.GetFamily();
    if (const auto* fibre = dynamic_cast<const FWGuide*>(guide))
        parms.solvid = SolverForFibre(parms.solvid, *fibre);
    else if (guide && guide->GetKind() != WGuide::kNoKind)
        parms.solvid = SolverForWindow(parms.solvid);
    if (parms.GetFamily() != familyBefore) parms.buff = "";

    for (int* symmetry : {&parms.hsymmetry, &parms.vsymmetry})
        if (*symmetry < 0 || *symmetry > 3) *symmetry = 0;
    wgCalcEngines.GetInfo(parms.solvid).NormaliseParms(parms, oneDimensional);
}
