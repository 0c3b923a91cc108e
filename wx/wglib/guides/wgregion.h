#pragma once

#include <complex>

#include "common/objects/ktchecksum.h"
#include "common/parameters/tensors.h"
#include "wx/wglib/guides/wgpart.h"

class MaterB;
class Materbase;

/// Stands for "take the temperature of what lies around it, or else the material's own".
inline constexpr double kTemperatureNotSet = -1000;
/// For OnPublish; a blank temperature is not set either.
void wgPublishTemperature(KTObject& object, const char* name, ktParameter<double>& temperature);

/// What a checksum of a guide covers. All but the first hold for the wavelength set last.
enum wgCheckSumKind : int {
    kSumDesign = 1,  ///< what the user entered, except the walls
    kSumReal = 2,    ///< geometry and real indices
    kSumLossy = 3,   ///< geometry, indices and losses
    kSumRealWithWalls = 4,
    kSumLossyWithWalls = 5,
};

/// (n + i kappa)^2 for a power loss alpha [1/um] at the wavelength lambda [um].
std::complex<double> wgPermittivity(double n, double alpha, double lambda);

/// A piece of material, given by an index and a loss or by a material of the database.
class wgRegion : public wgPart {
    KT_DECLARE_CLASS(wgRegion)
public:
    static constexpr int kFlagsSize = 60;

    /// Like assignment, but re-creates the expressions in `ns`.
    void CopyFrom(ktNameSpace* ns, const wgRegion& source);

    /// Looks the material up anew.
    void SetMaterbase(Materbase* database);
    /// Evaluates index, loss and permittivity; the temperature counts unless the region has its own. For the centre see
    /// WGuide::dispersionCentre.
    void SetWavelength(double lambda, Materbase* database, double temperature = kTemperatureNotSet,
                       double dispersionCentre = 0);

    bool IsIsotropic() const;
    bool IsLossless() const;
    /// Such as "AlGaAs(0.3)".
    KTString GetMaterialText() const;
    /// For the kinds 1 to 3.
    void AppendCheckSum(CheckSum& sum, int kind) const;
    /// False, with the reason in `error`, when an expression cannot be evaluated.
    bool CheckFormulas(TextView owner) const;

    /// The region's items of a record line.
    KTString GetItems() const;
    bool ReadItems(ktNameSpace* ns, KTString& line);

    KTString material;  ///< empty: index and loss are given directly
    ktParameter<double> mx;
    ktParameter<double> my;
    DStensor nr = 1.0;                           ///< with a material, as last evaluated
    DStensor alphaCM = 0.0;                      ///< 1/cm; with a material, as last evaluated
    DStensor alpha = 0.0;                        ///< 1/um, derived by SetWavelength
    int cfseg = 0;                               ///< counts as active in the confinement factor
    int cornerp = 0;                             ///< a corner point of a spline fibre
    char flags[kFlagsSize] = {};                 ///< free text; "name:n" names a grating profile
    ktParameter<double> T = kTemperatureNotSet;  ///< degrees Celsius
    ktParameter<double> ex;
    ktParameter<double> ey;

    CStensor eps{1.0};  ///< as last evaluated
    /// Not owned; valid from SetMaterbase to the next change of the database.
    Materbase* materbase = nullptr;
    MaterB* mater = nullptr;

protected:
    void OnPublish() override;
};

/// A region with a thickness.
class wgLayer : public wgRegion {
    KT_DECLARE_CLASS(wgLayer)
public:
    void CopyFrom(ktNameSpace* ns, const wgLayer& source);
    bool CheckFormulas(TextView owner) const;

    KTString GetItems() const;
    bool ReadItems(ktNameSpace* ns, KTString& line);

    ktParameter<double> size = 1.0;  ///< um

protected:
    void OnPublish() override;
};
