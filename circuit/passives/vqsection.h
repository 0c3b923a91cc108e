#pragma once

#include "circuit/elements/vqelement.h"

/// The modes of a guide that is given by numbers: one TE-like and one TM-like. A base of the sections that have them.
struct VqEffectiveValues {
    /// The indices start at the application's defaults.
    VqEffectiveValues();

    // Phase index, group index, and loss of power in 1/cm
    ktParameter<double> effindexte, effgroupindexte, efflosste;
    ktParameter<double> effindextm, effgroupindextm, efflosstm;
};

/// An element with a length, which the engine turns into a section. Its record has the lines of an element.
class VqSection : public VqElement {
    KT_DECLARE_CLASS(VqSection)
public:
    const char* GetTypeName() const override { return "section"; }

    // Here: one mode of each polarisation that `modepol` admits.
    int GetModePol() const override { return modepol; }
    int GetNumModes() const override { return modepol == kAnyModes ? 2 : 1; }
    virtual int GetNumTEModes() const { return modepol == kTMModes ? 0 : 1; }
    virtual int GetNumTMModes() const { return modepol == kTEModes ? 0 : 1; }
    /// False, with the reason in `error`, when a formula that a run uses cannot be evaluated.
    virtual bool CheckFormulas();

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

    int modepol = kTEModes;
    int nummodes = 1;

protected:
    explicit VqSection(int numLhsPorts = 1, int numRhsPorts = 1) : VqElement(numLhsPorts, numRhsPorts) {}

    void OnPublish() override;
    double GetDefaultSymbolWidth() const override { return 0.7; }
    bool HasFixedPorts() const override { return true; }

    /// For a line that came with version 1.2 and has had its present form since 1.3.
    bool ReadValues(TextBlock& in, auto& section, const auto& line, const auto& lineOf12) const {
        if (in.VersionAtLeast(1, 3)) return line.Read(in, section) || RefuseLastLine(in, "waveguide parameters");
        return in.IsBeforeVersion(1, 2) || lineOf12.Read(in, section) || RefuseLastLine(in, "physical parameters");
    }
    /// The three values of the TE-like mode, and of the TM-like one.
    void PublishTEValues(VqEffectiveValues& values);
    void PublishTMValues(VqEffectiveValues& values);
};
