#pragma once

#include "circuit/passives/vqsection.h"
#include "wx/tdtw/filters/smatspectrum.h"

/// A section that is known by its scattering matrix against wavelength, from which a run makes filters. It has the
/// ports of that spectrum.
class VqFIRSection : public VqSection {
    KT_DECLARE_CLASS(VqFIRSection)
public:
    VqFIRSection() : VqSection(0, 0) {}

    const char* GetTypeName() const override { return "fir section"; }

    /// Leaves the ports alone when the spectrum has as many on each side.
    void RefreshPorts() override;
    bool WriteSMatrixSpectrum(FBuff& out) const;
    /// RefreshPorts is the caller's. A spectrum with other ports is refused, with the reasons in `error`, while
    /// something sits on the present ones, or when a side would have none.
    bool ReadSMatrixSpectrum(TextBlock& block);

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    int GetVersionMinor() const override { return 3; }
    bool AcceptsVersion(int major, int minor) const override { return major == 1 && minor >= 0 && minor <= 4; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<int> firlength = 64;  ///< taps
    ktParameter<double> tailwidth;
    int tailtype = 0;
    SmatSpectrum smatspectrum;

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "FIRSection"; }
    bool HasFixedPorts() const override { return false; }
    bool CheckValues() const override;

private:
    bool CheckPortsCanBecome(VqPortCounts wanted) const;
    /// A copy behind a property sheet answers for its original.
    bool ArePortsInUse() const { return IsInCircuit() ? HasPortAttachments() : originalPortsInUse_; }

    bool originalPortsInUse_ = false;
};
