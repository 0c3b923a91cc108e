#pragma once

#include <memory>

#include "circuit/blocks/vqbbrefvariables.h"
#include "circuit/elements/vqelement.h"

class VqBB;
class VqBBDevice;
class VqSection;

/// A building block placed in a circuit. It holds a copy of the block's circuit, evaluated with its own variables;
/// its ports and contacts stand for the labelled ones of that copy.
class VqBBRef : public VqElement {
    KT_DECLARE_CLASS(VqBBRef)
public:
    VqBBRef();
    ~VqBBRef() override;

    const char* GetTypeName() const override { return "building block reference"; }

    /// Takes a fresh copy of the block's circuit into `circuit`; null stands for the block it has. Another block
    /// resets the variables. What is attached stays, also on a port or contact that the block does not have.
    /// False, with the reason in `error`, for a block without a circuit.
    bool BindToBlock(VqDevice& circuit, VqBB* block = nullptr);

    /// In the database; null until the reference is bound.
    VqBB* GetBB() const { return block_; }
    /// Of the block's library, without the folder.
    KTString GetLibraryFileName() const;
    /// The copy of the block's circuit, not the circuit that holds the reference. Null on the clipboard.
    VqBBDevice* GetDevice() const { return device_.get(); }
    /// From ktIdentity, and not saved. A copy has the same, until it is pasted.
    int GetIdentityNumber() const { return identity_; }
    /// The only section of that copy, FIR sections apart; null unless there is exactly one.
    VqSection* GetSingleSection() const;
    VqBBRefVariables& GetVariables() { return variables_; }

    int GetNumModes() const override { return 0; }
    int GetModePol() const override { return kTEModes; }
    /// The labels of the block decide how many there are.
    void RefreshPorts() override;
    /// A port or contact that the block has lost since comes back, so that nothing on it is lost. It leads nowhere,
    /// until the block has it again.
    VqPort* RecoverPort(int index) override;
    VqContactBase* RecoverContact(int index) override;

    void SetParent(KTObject* parent) override;
    void OnPaste(ktDevice& circuit) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

    int GetVersionMinor() const override { return 1; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override;
    double GetDefaultSymbolLength() const override;
    double GetDefaultSymbolWidth() const override;

private:
    void CopyCircuit(const VqBBDevice& source, VqDevice& holder, ktCopyMap& map);
    void MergeGainModels(const VqDevice& circuit) const;
    bool FillSide(bool isLhs, int numPorts);
    void AimPorts();
    void AimContacts();
    VqBB* ReadBlockName(TextBlock& in);

    VqBB* block_ = nullptr;
    VqPortCounts savedPorts_;  ///< those that its record tells of; the block may have got others since
    VqBBRefVariables variables_;
    std::unique_ptr<VqBBDevice> device_;
    int identity_ = ktIdentity::Next();
};
