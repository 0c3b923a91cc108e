#pragma once

#include "structure/instruments/ktexcitor.h"

class ktDipoleYExcitor;
class ktDipoleZXExcitor;
class ktObsoleteDipole;

/// Dipoles at a point, or all over a line, an area or a box. It is never turned.
class ktDipoleExcitor : public ktExcitor {
    KT_DECLARE_CLASS(ktDipoleExcitor)
public:
    enum Polarisation : int { kAlongX = 1, kAlongY, kAlongZ };
    enum CoherenceSpec : int { kCoherenceTime = 1, kCoherenceLength, kBandwidthInTerahertz, kBandwidthInMicrons };

    ktDipoleExcitor() : ktExcitor(Footprint::kRectangle, Height::kRange) {}

    const char* GetTypeName() const override { return "dipole excitor"; }
    /// Any other code than a Polarisation stands for kAlongZ.
    void SetPolarisation(int code);
    /// For a new dipole.
    void ConvertFromZX(const ktDipoleZXExcitor& old);
    void ConvertFromY(const ktDipoleYExcitor& old);

    bool IsRotatable() const override { return false; }
    bool IsGeometryValid() const override;
    bool IsExpressionFree() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 2; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    int polarisation = kAlongZ;
    bool coherent = true;
    int coherenceSpec = kCoherenceTime;
    ktParameter<double> coherence = kDefaultCoherence;  ///< fs, um, THz or um, by coherenceSpec

protected:
    void OnPublish() override;

private:
    static constexpr double kDefaultCoherence = 100;

    void TakeOver(const ktObsoleteDipole& old);
    bool ReadCoherence(TextBlock& in);
    bool ReadIncoherenceFactor(TextBlock& in);
};

/// The dipoles of old files. A document replaces each by a ktDipoleExcitor as soon as it has read it.
class ktObsoleteDipole : public ktExcitor {
public:
    const char* GetTypeName() const override { return "obsolete dipole excitor"; }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 4; }

    int polarisation = ktDipoleExcitor::kAlongZ;

protected:
    ktObsoleteDipole() : ktExcitor(Footprint::kRectangle, Height::kRange) {}

    static Form GetFormOf(const TextBlock& in);
    /// The last step of both readers.
    bool FinishPolarisation(const TextBlock& in);
};

class ktDipoleZXExcitor : public ktObsoleteDipole {
    KT_DECLARE_CLASS(ktDipoleZXExcitor)
public:
    std::unique_ptr<ktAppPlacedObject> CreateReplacement() override;
    bool ReadContent(TextBlock& in) override;
};

class ktDipoleYExcitor : public ktObsoleteDipole {
    KT_DECLARE_CLASS(ktDipoleYExcitor)
public:
    std::unique_ptr<ktAppPlacedObject> CreateReplacement() override;
    bool ReadContent(TextBlock& in) override;
};
