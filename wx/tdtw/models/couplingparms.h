#pragma once

#include <complex>
#include <vector>

#include "common/parameters/ktparameter.h"
#include "wx/tdtw/models/announcing.h"

class TextBlock;

/// How strongly a grating couples the forward and the backward wave of one mode.
struct ModeKappas {
    bool operator==(const ModeKappas&) const = default;

    std::complex<double> realKappa;  ///< through the index, 1/um
    std::complex<double> lossKappa;  ///< through the loss, 1/um
    std::complex<double> gainKappa;  ///< per unit of the modal gain of the active layer
};

/// One Bragg grating of a section. Its two functions are expressions of Z = z/L, a variable of the section.
class CouplingParms : public Announcing<> {
    KT_DECLARE_CLASS(CouplingParms)

public:
    static constexpr const char* kBlockType = "gratparms";

    /// Takes the name space, and the other's values with the functions made anew in it. After plain copying they would
    /// go on reading the Z of the other's section.
    void CopyFrom(ktNameSpace* newNameSpace, const CouplingParms& other);
    bool EqualsTo(const KTObject& other) const override;
    bool ReadTB(TextBlock& block, ktNameSpace* newNameSpace);
    bool WriteTB(TextBlock& block) const;
    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

    /// Those of the first mode, which a run uses for all modes.
    ModeKappas& Kappas() { return modes_.front(); }
    const ModeKappas& Kappas() const { return modes_.front(); }
    int GetNumModes() const { return static_cast<int>(modes_.size()); }
    /// A run takes the grating itself from a section's first set. False for a further one that leaves it unset.
    bool AsksForOtherGrating(const CouplingParms& first) const;

    int gOrder = 1;
    double gPhase = 0;                    ///< degrees
    double gPeriod = 0;                   ///< um
    ktParameter<double> chirpFunc = 1.0;  ///< multiplies the period
    ktParameter<double> apodFunc = 1.0;   ///< multiplies the kappas
    int alGainKappa = 0;                  ///< the active layer of gainKappa, from 1 at the bottom; 0 for none
    double gainVolFrac = 1;               ///< the share of that layer which has gain
    bool userDefined = true;              ///< false: computed from the waveguide for a run, and not saved

protected:
    void OnPublish() override;

private:
    bool ReadLines(TextBlock& block);

    std::vector<ModeKappas> modes_{1};
    int publishedNumModes_ = 1;
};

/// The present value. A negative one is an error and gives 0.
double GetChirpFuncValue(const ktParameter<double>& chirpFunc);
inline double GetApodFuncValue(const ktParameter<double>& apodFunc) {
    return apodFunc.GetValue();
}
/// The function that old records give by two numbers: 1 + deltaPeriod Z^power, or 1 when both are 0.
ktParameter<double> ChirpOfOldRecord(ktNameSpace* nameSpace, double deltaPeriod, double power);
