#pragma once

// How the relative permittivity, or permeability, of a material depends on frequency.

#include <memory>
#include <vector>

#include "structure/fdtd/ktparameterset.h"

/// A model or one of its poles. Its values stand on one line inside the record of its material.
class ktFDTDModel : public ktParameterSet {
public:
    /// The statements that make the model at `path`, which is like this one, equal to `edited`.
    virtual KTString GetStatements(const KTString& path, const ktFDTDModel& edited) const;

    bool WriteContent(FBuff& out) override { return WriteLine(out, line_); }
    bool ReadContent(TextBlock& in) override { return ReadLine(in, line_, subject_); }

protected:
    /// `subject` names it in messages, and `line` the values of its line. Both are literals.
    ktFDTDModel(const char* subject, const char* line, Comparison comparison = Comparison::kExact)
        : subject_(subject), line_(line), comparison_(comparison) {}

    const char* const subject_;

private:
    const char* const line_;
    const Comparison comparison_;
};

class ktFDTDDebyePoleParameters : public ktFDTDModel {
    KT_DECLARE_CLASS(ktFDTDDebyePoleParameters)
public:
    ktFDTDDebyePoleParameters();
    const char* GetTypeName() const override { return "Debye pole parameters"; }

    ktParameter<double> amplitude;
    ktParameter<double> relaxationTime;  ///< ps
};

class ktFDTDLorentzPoleParameters : public ktFDTDModel {
    KT_DECLARE_CLASS(ktFDTDLorentzPoleParameters)
public:
    ktFDTDLorentzPoleParameters();
    const char* GetTypeName() const override { return "Lorentz pole parameters"; }

    ktParameter<double> amplitude;          ///< THz^2
    ktParameter<double> dampingConstant;    ///< THz
    ktParameter<double> resonantFrequency;  ///< Trad/s
};

class ktFDTDLorentzStaticGainPoleParameters : public ktFDTDModel {
    KT_DECLARE_CLASS(ktFDTDLorentzStaticGainPoleParameters)
public:
    ktFDTDLorentzStaticGainPoleParameters();
    const char* GetTypeName() const override { return "Lorentz static gain pole parameters"; }

    ktParameter<double> peakGain;           ///< 1/cm
    ktParameter<double> decayRate;          ///< ps
    ktParameter<double> resonantFrequency;  ///< Trad/s
};

/// An unmagnetised cold plasma.
class ktFDTDDrudeParameters : public ktFDTDModel {
    KT_DECLARE_CLASS(ktFDTDDrudeParameters)
public:
    ktFDTDDrudeParameters();
    const char* GetTypeName() const override { return "Drude parameters"; }

    ktParameter<double> collisionFrequency;  ///< THz
    ktParameter<double> plasmaFrequency;     ///< Trad/s
};

/// A material without dispersion.
class ktFDTDStaticParameters : public ktFDTDModel {
    KT_DECLARE_CLASS(ktFDTDStaticParameters)
public:
    ktFDTDStaticParameters();
    const char* GetTypeName() const override { return "static parameters"; }

    ktParameter<double> valueStatic;
};

/// A sum of poles between a static value and one at infinite frequency. Poles count from 1; a new model has one.
class ktFDTDPoleModel : public ktFDTDModel {
public:
    /// Far beyond any fit, and keeps a slip of the hand from using up the memory.
    static constexpr int kMaxPoles = 1000;

    int GetNumPoles() const { return static_cast<int>(poles_.size()); }
    /// Null out of range.
    ktFDTDModel* GetPole(int i) const { return ktElementAt(poles_, i); }
    /// A number below 0 or above kMaxPoles is refused in `error`.
    void SetNumPoles(int count);
    /// Answers the number of poles.
    int AddPole();
    /// The last one stays.
    void RemovePole(int i);

    KTString GetChildPath(const ktAppObject& child) const override;
    bool IsExpressionFree() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetStatements(const KTString& path, const ktFDTDModel& edited) const override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> valueStatic;
    ktParameter<double> valueInfinity;

protected:
    ktFDTDPoleModel(const char* subject, const ktClassInfo& poleClass);
    void OnPublish() override;

private:
    std::unique_ptr<ktFDTDModel> NewPole() const;
    ktFDTDModel& AppendPole();
    KTString GetPoleStatements(const KTString& path, const ktFDTDPoleModel& edited) const;

    const ktClassInfo& poleClass_;
    std::vector<std::unique_ptr<ktFDTDModel>> poles_;
};

class ktFDTDDebyeParameters : public ktFDTDPoleModel {
    KT_DECLARE_CLASS(ktFDTDDebyeParameters)
public:
    ktFDTDDebyeParameters() : ktFDTDPoleModel("Debye", *ktFDTDDebyePoleParameters::getStaticClassInfo()) {}
    const char* GetTypeName() const override { return "Debye parameters"; }
    int GetVersionMinor() const override { return 1; }
};

class ktFDTDLorentzParameters : public ktFDTDPoleModel {
    KT_DECLARE_CLASS(ktFDTDLorentzParameters)
public:
    ktFDTDLorentzParameters() : ktFDTDPoleModel("Lorentz", *ktFDTDLorentzPoleParameters::getStaticClassInfo()) {}
    const char* GetTypeName() const override { return "Lorentz parameters"; }
};

/// Neither statements nor records can give it poles, so it has none.
class ktFDTDLorentzStaticGainParameters : public ktFDTDModel {
    KT_DECLARE_CLASS(ktFDTDLorentzStaticGainParameters)
public:
    ktFDTDLorentzStaticGainParameters();
    const char* GetTypeName() const override { return "Lorentz static gain parameters"; }

    ktParameter<double> gainMultiplier = 1.0;

protected:
    void OnPublish() override;
};

/// It has no values of its own.
class ktFDTDLorentzDynamicGainParameters : public ktAppObject {
    KT_DECLARE_CLASS(ktFDTDLorentzDynamicGainParameters)
public:
    const char* GetTypeName() const override { return "Lorentz static gain parameters"; }
};
