/*
 * Ties an optical signal, the mode that it feeds and two instruments to a single port. The port
 * gives the place, a run collects the signal and the instruments, and the two flags, both off at
 * first, decide which instruments take part.
 */
#pragma once

#include "circuit/elements/vqattachment.h"
#include "circuit/elements/vqport.h"
#include "wx/tdtw/instruments/driveinstruments.h"
#include "wx/tdtw/signals/optosignal.h"

/// Sends light into one mode of a port.
class VqOptoSource : public VqAttachment {
    KT_DECLARE_CLASS(VqOptoSource)
public:
    // The symbol: a stem along its own z, then a square head.
    static constexpr double kStemLength = 0.3, kStemWidth = 0.04, kHeadSize = 0.6;

    VqOptoSource();

    const char* GetTypeName() const override { return "optical source"; }
    // Null while it sits on no port.
    VqPort* GetPort() const { return static_cast<VqPort*>(GetEnd(1)); }

    void Reposition() override;
    ktPlanRect GetBoundingRect() const override;
    bool ContainsLocal(const ktPlanPoint& point, double tolerance) const override;
    void CollectRunMembers(VqRunMembers& members) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    // WriteContent writes the settings of this version, so raising it calls for a new case in
    // ReadSettings.
    int GetVersionMinor() const override { return 3; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    OptoSignal optosig;
    int modepol = 0;                 ///< 0 TE-like, 1 TM-like
    ktParameter<int> modeindex = 1;  ///< among the modes of that polarisation
    OptoSignalInstrument powerinst{OptoSignalInstrument::kPower};
    OptoSignalInstrument lambdainst{OptoSignalInstrument::kWavelength};
    bool enableoptopinst = false, enableoptolinst = false;

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "OptoSource"; }
    bool IsTaken(const VqTerminal& terminal) const override;
};
