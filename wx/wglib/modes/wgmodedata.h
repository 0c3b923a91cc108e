#pragma once

#include <cstdint>

#include "common/objects/ktchecksum.h"

class KTCommandArgList;
class wgCalcEngine;
class wgEngineCache;
class wgEval;

/// The quantities derived from a mode, computed on demand.
class wgModeData : public KTObject {
    KT_DECLARE_CLASS(wgModeData)
public:
    enum Flag : int {
        kEngineData = 0x01,  ///< the TE fraction
        kAttenuation = 0x02,
        kSidePowerLoss = 0x04,
        kGroupIndex = 0x40,  ///< with the dispersion
        kIntegrals = 0xBF,   ///< all that the profile gives: everything but the group index
        kEverything = 0xFF,
    };
    static constexpr int kUnknown = -99;

    explicit wgModeData(wgEval* owner = nullptr) : owner(owner) {}

    /// Computes the requested quantities that are not flagged yet.
    void Evaluate(wgCalcEngine* engine, int requested);

    /// May be null.
    wgEval* owner;
    double alpha = 0;       ///< 1/um; power loss
    int tefrac = kUnknown;  ///< per cent
    double gammaE = 0;      ///< confinement factor
    double gammaEy = 0;
    double fillFac = 0;
    double sideploss = 0;   ///< 1/um
    double dispersion = 0;  ///< ps/(nm km)
    double a_eff = 0;       ///< um^2
    double neffg = 0;
    int flags = 0;  ///< what has been computed
    /// Half a checksum of the guide at the neighbouring wavelengths that gave the group index, as the mode's record has
    /// room for no more. Files of earlier versions hold 0.
    std::uint64_t dispersionSum = 0;

protected:
    void OnPublish() override;

private:
    /// The call's data word is the mode's wgEVlist, or null.
    void UpdateCommand(KTCommandArgList& call);
};

/// Computes the attenuation of a real mode again when the guide's losses have changed.
class wgEVsynthBeta : public Updatable {
    KT_DECLARE_CLASS(wgEVsynthBeta)
public:
    explicit wgEVsynthBeta(wgEval* owner = nullptr) : owner(owner) {}

    wgEval* owner;
    CheckSum inputSum;  ///< the guide's, with its losses
    /// Neither is owned. A cache is asked for the engine of the owner's solver.
    wgCalcEngine* engine = nullptr;
    wgEngineCache* engineCache = nullptr;

protected:
    void OnDeclareChildren() override;
    void OnEvaluate() override;
};
