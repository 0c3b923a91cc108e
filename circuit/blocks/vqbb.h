#pragma once

#include "circuit/blocks/vqbbpicture.h"
#include "circuit/blocks/vqbbvariables.h"
#include "common/files/textblock.h"
#include "ui/projects/ktprojnode.h"

class VqBBDevice;
class VqBBDeviceNode;
class WGuide;

/// A building block in its library: variables, a symbol, and at most one child node with its circuit.
/// The setters leave the reason for a refusal in `error`.
class VqBB : public ktProjectNode {
    KT_DECLARE_CLASS(VqBB)
public:
    static constexpr TBlockSig kSignature{"VqBB", 1, 1};
    static constexpr double kMinSymbolSize = 0.5;

    VqBB() = default;
    ~VqBB() override;

    /// Null while the block has no circuit.
    VqBBDevice* GetDevice() const;
    /// The waveguide at a path that starts from the node of the block's circuit, or null.
    WGuide* FindWaveguideNode(const KTString& path) const;

    VqBBVariables& GetVariables() { return variables_; }
    const VqBBVariables& GetVariables() const { return variables_; }
    /// That of its variables, also for all nodes below it.
    ktNameSpace* GetNameSpace() override { return variables_.GetNameSpace(); }

    double GetVersion() const { return version_; }
    bool SetVersion(double version);

    double GetSymbolSizeZ() const { return symbolSizeZ_; }
    double GetSymbolSizeX() const { return symbolSizeX_; }
    void SetSymbolSizeZ(double size);
    void SetSymbolSizeX(double size);

    const VqBBPicture& GetObjectPicture() const { return objectPicture_; }
    const VqBBPicture& GetToolPicture() const { return toolPicture_; }
    bool SetObjectBitmap(const KTString& path);
    bool SetToolBitmap(const KTString& path);

    bool CanContainItem(const TBlockSig& sig) const override;
    bool CanEnPaste() const override;
    bool CanEnShow() const override { return true; }

    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;
    /// A picture that cannot be loaded is only a warning, and its path is kept.
    void Prepare() override;

protected:
    void OnPublish() override;
    bool ReadChild(TextBlock& block) override;

private:
    struct Lines;

    VqBBDeviceNode* GetDeviceNode() const;
    bool IsSecondCircuit(const TBlockSig& sig) const;
    bool ReadOwnLines(TextBlock& block);

    double version_ = 1;
    VqBBPicture objectPicture_{VqBBPicture::Kind::kSymbol};
    VqBBPicture toolPicture_{VqBBPicture::Kind::kTool};
    double symbolSizeZ_ = 1.5;
    double symbolSizeX_ = 1;
    VqBBVariables variables_{*this};
    // What a design flow calls the block and its cross-section; only carried through.
    KTString pdaflowBBName_;
    KTString pdaflowCSName_;
    KTString pdaflowCSFlowName_;
};
