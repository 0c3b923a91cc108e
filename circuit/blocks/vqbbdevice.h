#pragma once

#include "circuit/document/vqdevice.h"

class VqBB;
class VqBBRef;

/// The circuit of a building block: the master in its library, or the copy inside a reference.
class VqBBDevice : public VqDevice {
    KT_DECLARE_CLASS(VqBBDevice)
public:
    static constexpr char kNoNestedBlocks[] = "building blocks cannot contain building block references";

    explicit VqBBDevice(VqBBRef* reference = nullptr) : reference_(reference) {}
    ~VqBBDevice() override;

    const char* GetTypeName() const override { return "building block"; }

    bool IsReferenced() const { return reference_ != nullptr; }
    /// Null for a master.
    VqBBRef* GetBBRef() const { return reference_; }
    /// The block that it is the circuit of, or a copy of that; null outside a block.
    VqBB* GetBB() const;

    /// They serve the author's trials, and have no place inside a reference.
    void RemoveSourcesDrivesMonitors();

    /// That of the block's variables, or of the reference's.
    ktNameSpace* GetNameSpace() override;
    void SetLam0(double wavelength) override;
    KTString GetChildPath(const ktAppObject& child) const override;
    bool CanPasteObject(const ktAppObject& object, KTString& reason) const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

    int GetVersionMinor() const override { return 0; }
    bool AcceptsVersion(int major, int minor) const override { return major == 1 && (minor == 0 || minor == 1); }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;

private:
    bool ReadLabels(TextBlock& in);

    VqBBRef* reference_;
};
