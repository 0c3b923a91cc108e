#pragma once

#include "circuit/elements/vqattachment.h"
#include "circuit/elements/vqport.h"
#include "wx/tdtw/instruments/instrumentlist.h"

/// Watches the light at a port, with instruments and for the spectrum analyser.
class VqMonitor : public VqAttachment {
    KT_DECLARE_CLASS(VqMonitor)
public:
    // The symbol: a stem along its own z, then a round head.
    static constexpr double kStemLength = 0.3, kStemWidth = 0.04, kHeadSize = 0.4;
    /// The codes of `enablespecmeas`.
    enum Spectrum : int { kNoSpectrum = 0, kOfLeavingLight = 1, kOfEnteringLight = 2 };

    VqMonitor();

    const char* GetTypeName() const override { return "monitor"; }
    VqPort* GetPort() const { return static_cast<VqPort*>(GetEnd(1)); }

    void Reposition() override;
    ktPlanRect GetBoundingRect() const override;
    bool ContainsLocal(const ktPlanPoint& point, double tolerance) const override;
    void CollectRunMembers(VqRunMembers& members) override {
        members.Add(VqInstrumentGroup::kOfMonitors, instrumentlist);
    }
    void OnEvent(ktEvent& event, int datum) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    InstrumentList instrumentlist;
    int enablespecmeas = kNoSpectrum;

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "Monitor"; }
    bool IsTaken(const VqTerminal& terminal) const override;
};
