/*
 * Declares the drive that feeds one contact, with the signal it applies and two instruments that
 * can be enabled separately. The base class holds everything but the kind of source, which the
 * current and the voltage drive pass to its constructor and report through IsCurrentDrive.
 * Attaching comes from VqAttachment, which asks IsTaken whether a contact is free.
 */
#pragma once

#include "circuit/elements/vqattachment.h"
#include "circuit/elements/vqcontact.h"
#include "wx/tdtw/signals/tdsignal.h"

/// Feeds a contact with a current or a voltage.
class VqElecDrive : public VqAttachment {
    KT_DECLARE_CLASS(VqElecDrive)
public:
    // The symbol: a stem along its own x, then a round head.
    static constexpr double kStemLength = 0.3, kStemWidth = 0.02, kHeadSize = 0.4;

    // Ends count from 1. Null while the drive is not attached; the cast holds because the
    // constructor admits contacts only.
    VqContactBase* GetContact() const { return static_cast<VqContactBase*>(GetEnd(1)); }
    virtual bool IsCurrentDrive() const = 0;

    void Reposition() override;
    ktPlanRect GetBoundingRect() const override;
    bool ContainsLocal(const ktPlanPoint& point, double tolerance) const override;
    void CollectRunMembers(VqRunMembers& members) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    // Held by value and handed out by address in CollectRunMembers.
    TDsignal elecsig;
    DrvNodeInstrument currinst{DrvNodeInstrument::kCurrent};
    DrvNodeInstrument voltinst{DrvNodeInstrument::kVoltage};
    bool enablecurrinst = false, enablevoltinst = false;

protected:
    explicit VqElecDrive(SourceType type);

    void OnPublish() override;
    bool IsTaken(const VqTerminal& terminal) const override;
    const char* GetKindName() const override { return "electric drive"; }
    ktPlanPoint GetHomePosition() const override;
};

class VqCurrDrive : public VqElecDrive {
    KT_DECLARE_CLASS(VqCurrDrive)
public:
    // The source type given here and the answer of IsCurrentDrive() have to agree, as nothing
    // derives one from the other.
    VqCurrDrive() : VqElecDrive(kCurrentSource) {}

    const char* GetTypeName() const override { return "current drive"; }
    bool IsCurrentDrive() const override { return true; }

protected:
    KTString GetNamePrefix() const override { return "CurrentDrive"; }
};

class VqVoltDrive : public VqElecDrive {
    KT_DECLARE_CLASS(VqVoltDrive)
public:
    VqVoltDrive() : VqElecDrive(kVoltageSource) {}

    const char* GetTypeName() const override { return "voltage drive"; }
    bool IsCurrentDrive() const override { return false; }

protected:
    KTString GetNamePrefix() const override { return "VoltageDrive"; }
};
