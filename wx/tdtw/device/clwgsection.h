#pragma once

#include <array>
#include <complex>
#include <span>
#include <vector>

#include "wx/tdtw/device/clsection.h"
#include "wx/tdtw/filters/firfilter.h"
#include "wx/tdtw/models/couplingparms.h"
#include "wx/tdtw/models/csmodel.h"
#include "wx/tdtw/models/eamodel.h"
#include "wx/tdtw/models/smmodel.h"
#include "wx/tdtw/models/thermalmodel.h"

class DispModel;
class WGuide;
class ktNamedVariable;
class ktProjectNode;

/// One cross-section of a section, with the models that belong to it.
struct XSection {
    /// Failures are in `error`.
    bool PrepareSubModels();

    /// Not owned, and used only while the run is prepared. Null without a waveguide.
    WGuide* wg = nullptr;
    KTString wgPath;
    int ncellW = 0;                 ///< core cells across the whole guide
    double Tsub = 0;                ///< degrees Celsius
    std::vector<ModeParams> modes;  ///< the TE-like ones first; filled by the preparation
    CSModelA csModel;
    EAModelA eaModel;
    SMModelA smModel;
    ThermModelA thermModel;
    std::vector<CouplingParms> couplings;
};

/// A section that guides modes along z: those of a waveguide, or ones given by their effective values.
class CLWGSection : public CLSection {
public:
    double GetLength() const override { return length; }
    double GetWidth() const override;
    double GetHeight() const override;
    bool Prepare() override;
    bool Validate() override;
    bool IsActive() const override { return kind == kGainSection || kind == kEAModulatorSection; }

    /// The cross-sections from left to right: one, except in a taper.
    virtual std::span<XSection> GetXSections() { return {&wgRef, 1}; }
    /// The waveguides that run side by side.
    virtual int GetNumArms() const { return 1; }
    /// Of the waveguide at each end; 1 by 1 without one.
    virtual void GetLHSSize(double& width, double& height) const { GetSizeOf(wgRef, width, height); }
    virtual void GetRHSSize(double& width, double& height) const { GetSizeOf(wgRef, width, height); }

    /// Sets the variable of the grating functions to a fraction of the length.
    void SetZ(double z);
    /// Whether a filter takes the place of its z-cells.
    bool IsDispersive() const { return kind == kDispersiveSection && hasWG; }
    /// For the time step dt (ns). False with the reason in `error`.
    bool BuildDispersionFilters(double dt, double lambda);

    bool hasWG = false;
    // Without a waveguide; the losses are in 1/cm.
    double effIndexTE = 1, effGroupIndexTE = 1, effLossTE = 0;
    double effIndexTM = 1, effGroupIndexTM = 1, effLossTM = 0;

    double length = 1;
    double gratPhaseShift = 0;            ///< degrees
    double sponBetaNA = 0.0001;           ///< the share of spontaneous emission that goes into a mode
    bool sponBetaAuto = false;            ///< compute that share instead
    ktNamedVariable* zVar = nullptr;      ///< the "Z" of the circuit's section; not owned
    ktProjectNode* lookupNode = nullptr;  ///< where the search for grating profiles begins; null for the device's node
    DispModel* dispModel = nullptr;       ///< of a dispersive section; not owned
    FirFilterBank dispFIR;
    XSection wgRef;

protected:
    // Parts of the checks, for derived classes. False with the reason in `error`.
    bool CheckModeCounts() const;
    /// `side` is "", "lhs " or "rhs ".
    bool CheckHasModes(const XSection& crossSection, const char* side) const;
    /// Sub-models and waveguide of wgRef.
    bool CheckCrossSection();
    bool CheckLength() const;
    /// Length, spontaneous coupling and number of core cells.
    bool CheckParameters(const XSection& crossSection) const;

    void GetSizeOf(const XSection& crossSection, double& width, double& height) const;
};

/// A modulator or detector whose index and loss are tabulated against its bias.
class CLSimpleModulator : public CLWGSection {
public:
    CLSimpleModulator() { kind = kSimpleModulatorSection; }

    bool Validate() override;
    bool IsActive() const override { return true; }

    double resistance = 1e50;  ///< ohm, from the contact to the junction
};

/// Two arms between two ideal splitters. It does not use `length`.
class CLMZISection : public CLWGSection {
public:
    double GetLength() const override { return arm1Length; }
    bool Validate() override;
    int GetNumArms() const override { return 2; }
    /// Of arm 1 or 2.
    double GetArmLength(int arm) const { return arm == 2 ? arm1Length + deltaLength : arm1Length; }

    double arm1Length = 1;
    double deltaLength = 0;
};

class CLYJunction : public CLWGSection {
public:
    bool Validate() override;
    int GetNumRHSPorts() const override { return 2; }

    double couplingEff = 0.5;  ///< the share of the power that takes the first right-hand port
};

class CLDirCoupler : public CLWGSection {
public:
    int GetNumArms() const override { return 2; }
    int GetNumLHSPorts() const override { return 2; }
    int GetNumRHSPorts() const override { return 2; }

    double kappaTE = 0;  ///< 1/um, for the TE-like modes
    double kappaTM = 0;
};

/// Two waveguides that cross in their middles. Its `length` is twice `armLength`.
class CLWGCross : public CLWGSection {
public:
    /// Reflected back, reflected aside, passed on and turned aside.
    using Amplitudes = std::array<std::complex<double>, 4>;

    /// From the power shares that are reflected and that change the waveguide.
    static Amplitudes MakeAmplitudes(double reflection, double coupling);

    bool Validate() override;
    int GetNumArms() const override { return 2; }
    int GetNumLHSPorts() const override { return 2; }
    int GetNumRHSPorts() const override { return 2; }

    double armLength = 10;
    std::array<Amplitudes, 2> crossAmps{};  ///< by ModePolarisation
};
