#pragma once

#include <vector>

#include "common/objects/ktobject.h"
#include "ktnr/functions/function2d.h"
#include "ktnr/functions/userdeffunction.h"

class TextBlock;

/// A measured table over wavelength and bias, with the spline through it.
class SMFuncData {
public:
    /// The bias is the contact's voltage (V), or its current per length (mA/um).
    enum BiasType : int { kVoltage = 0, kCurrent = 1 };

    SMFuncData() { Reset(); }

    /// The texts are not owned.
    void SetLabels(const char* title, const char* valueName, const char* valueUnit);
    /// Unprepared and against voltage; the values stay.
    void Reset();
    void SetSignalType(int type);
    bool IsAgainstCurrent() const { return biasType_ == kCurrent; }

    /// A table without a wavelength or with fewer than two biases stays unprepared.
    void Prepare();
    bool IsPrepared() const { return prepared_; }
    /// 0 unless prepared. An argument outside the table is an error, but a single wavelength stands for all.
    double Evaluate(double lambda, double bias) const;
    /// Has the labels and the limits.
    const CSplineFunction2D& GetSpline() const { return spline_; }

    bool EqualsTo(const SMFuncData& other) const;
    /// Prepares the table. A failure is in `error` and changes nothing.
    bool ReadTB(TextBlock& block);
    bool WriteTB(TextBlock& block) const;

    std::vector<double> wavelengths;  ///< um
    std::vector<double> biases;
    std::vector<std::vector<double>> values;  ///< [wavelength][bias], from 0

private:
    BiasType biasType_ = kVoltage;
    CSplineFunction2D spline_;
    bool prepared_ = false;
};

/// The simple modulator-detector: how the bias changes the index and the loss of its modes, and its photocurrent.
class SMModelA : public KTObject {
    KT_DECLARE_CLASS(SMModelA)

public:
    static constexpr const char* kBlockType = "SMModelA";

    SMModelA() { SetDefaults(); }

    void SetDefaults();
    bool EqualsTo(const KTObject& other) const override;
    bool ReadTB(TextBlock& block);
    bool WriteTB(TextBlock& block) const;
    /// Needed before anything is evaluated.
    bool Prepare();

    SMFuncData deltaEffIndexTE;
    SMFuncData deltaEffIndexTM;
    SMFuncData deltaEffLossTE;     ///< 1/cm
    SMFuncData deltaEffLossTM;     ///< 1/cm
    UserDefFunction escapeRateFn;  ///< 1/ns, against the contact voltage
    bool enablePhotoCurrent = false;
};
