#pragma once

#include "circuit/elements/vqterminal.h"
#include "wx/tdtw/instruments/driveinstruments.h"

class VqContactRef;
class VqElecDrive;
class VqWire;

/// Where an element is connected electrically. It carries any number of wires, and at most one drive.
class VqContactBase : public VqTerminal {
    KT_DECLARE_CLASS(VqContactBase)
public:
    /// Across the element, on whose upper edge the symbol stands.
    static constexpr double kSymbolHeight = 0.1;
    /// Of its share of that edge.
    static constexpr double kSymbolFill = 0.8;

    ~VqContactBase() override;

    const char* GetTypeName() const override { return "contact"; }
    /// From left to right.
    int GetContactIndex() const { return GetIndex(); }
    int GetIndex() const override;
    ktPlanPoint GetDirection() const override;
    double GetSymbolWidth() const;
    /// How far from the middle of the symbol, along it, something is drawn that joins the contact at this fraction of
    /// its length. The symbol knows three spots only.
    double GetSymbolShift(double fraction) const;

    /// Null when there is none.
    VqElecDrive* GetDrive() const;
    /// As a fraction of its length, from the left.
    virtual double GetDrivePosition() const { return 0.5; }
    std::vector<VqWire*> GetWires() const;
    bool IsWiredTo(const VqContactBase& other) const;

    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    bool WriteContent(FBuff&) override { return true; }
    bool ReadContent(TextBlock&) override { return true; }

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "ContactBase"; }

private:
    friend class VqContactRef;

    VqContactRef* reference_ = nullptr;  ///< the one that stands for it
};

/// An electrode of a section.
class VqContact : public VqContactBase {
    KT_DECLARE_CLASS(VqContact)
public:
    /// The codes of `twmodel`. Every other one means the second.
    enum LineModel : int { kFromIndexAndImpedance = 0, kFromInductanceAndCapacitance = 1 };

    VqContact();

    double GetDrivePosition() const override { return driveposn; }
    void CollectRunMembers(VqRunMembers& members) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override;
    bool AcceptsVersion(int major, int minor) const override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    // um; 1 is the left end, and offsets count from the middle of the waveguide
    ktParameter<double> depth;
    ktParameter<double> width1 = 2.0, width2 = 2.0;
    ktParameter<double> offset1, offset2;

    // Fractions of its length from the left end, and ohm
    ktParameter<double> driveposn = 0.5, driver = 1.0;
    ktParameter<double> termposn = 0.5, termr = 1e30;

    // The travelling-wave electrode
    bool twmenable = false;
    int twmodel = kFromIndexAndImpedance;
    ktParameter<double> l = 1e-6, c = 3e-10, r;  ///< H/m, F/m, ohm/m
    ktParameter<double> neff = 5.0, z = 50.0;    ///< of the electrical mode; ohm

    ContactInstrument voltinst{ContactInstrument::kVoltage};
    ContactInstrument currinst{ContactInstrument::kLongitudinalCurrent};
    ContactInstrument junciinst{ContactInstrument::kJunctionCurrent};
    bool enablevoltinst = false, enablecurrinst = false, enablejunciinst = false;

    int contactNumber = -1;  ///< in the engine, from 1; set by the launcher

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "Contact"; }
    bool CheckValues() const override;
};

/// A contact of a building-block reference, which stands for a labelled contact of the circuit inside.
class VqContactRef : public VqContactBase {
    KT_DECLARE_CLASS(VqContactRef)
public:
    ~VqContactRef() override { SetTargetContact(nullptr); }

    const char* GetTypeName() const override { return "contactRef"; }
    /// Null in a copy, and when the target is gone.
    VqContactBase* GetTargetContact() const { return target_; }
    void SetTargetContact(VqContactBase* target);
    bool IsLost() const override { return !target_; }

protected:
    void OnPublish() override { ktAppObject::OnPublish(); }
    KTString GetNamePrefix() const override { return "ContactRef"; }

private:
    VqContactBase* target_ = nullptr;
};
