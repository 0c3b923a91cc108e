#pragma once

#include "common/objects/ktobject.h"
#include "ktnr/functions/userdeffunction.h"

class Mater;
class TextBlock;
struct MaterGainData;

/// Electro-absorption: how the contact voltage (V) changes the gain spectrum and lets carriers escape.
class EAModelA : public KTObject {
    KT_DECLARE_CLASS(EAModelA)

public:
    static constexpr const char* kBlockType = "eamodela";

    EAModelA() { SetDefaults(); }

    /// Labels the functions and marks them unprepared; their values stay.
    void SetDefaults();
    bool EqualsTo(const KTObject& other) const override;
    bool ReadTB(TextBlock& block);
    bool WriteTB(TextBlock& block) const;
    /// Needed before the functions are evaluated.
    bool Prepare();

    /// The material's parabolic gain, scaled and shifted for the voltage.
    void EvalGainTE(const Mater& material, double V, double N, double lambda, double T, MaterGainData& result) const;
    void EvalGainTM(const Mater& material, double V, double N, double lambda, double T, MaterGainData& result) const;
    /// The second half of these, for a gain that is evaluated already.
    void ApplyVoltage(double V, double lambda, MaterGainData& gain) const;

    UserDefFunction escapeRateFn;    ///< 1/ns
    UserDefFunction gainPeakFn;      ///< a factor
    UserDefFunction gainPeakPosnFn;  ///< um
};
