#pragma once

#include <memory>

#include "editor/nodes/kteditornode.h"

class IntWGList;
class TDCalculator;
class TdtwLorentzModelDBase;
class VqDevice;

/// The project node of a circuit. It also owns what outlasts an undo: the calculator, the gain models, and the
/// waveguides that runs have made.
class VqDeviceNode : public ktEditorNode {
    KT_DECLARE_CLASS(VqDeviceNode)
public:
    VqDeviceNode();
    ~VqDeviceNode() override;

    VqDevice* GetCircuit() const;
    TDCalculator& GetTDCalculator() const { return *calculator_; }
    TdtwLorentzModelDBase& GetLorentzModelDBase() const { return *gainModels_; }
    IntWGList& GetIntWGList() const { return *waveguides_; }

    /// The document is a VqDevice.
    std::unique_ptr<ktDevice> SetDevice(std::unique_ptr<ktDevice> device) override;
    const char* GetDeviceVarName() const override { return "vqdevice"; }
    const char* GetDeviceDescription() const override { return "Lunvero Device"; }

    /// Keeps the waveguides that its sections name by a path, whatever happens to the names of nodes.
    void OnEvent(ktEvent& event, int datum) override;

    bool CanShowAsText() const override { return true; }
    bool Copy() override;
    void OnPaste() override;
    bool ReadTB(TextBlock& block) override;
    void Prepare() override;
    void ExtractSFiles(FILE* sideFile) override;
    void StoreSFiles(FILE* sideFile) override;

protected:
    /// For a node with another kind of circuit, which gets these extents: z from 0, and x around 0.
    VqDeviceNode(std::unique_ptr<VqDevice> circuit, double sizeZ, double sizeX);

    void OnPublish() override;
    virtual bool PublishesCalculator() const { return true; }

private:
    std::unique_ptr<TdtwLorentzModelDBase> gainModels_;
    std::unique_ptr<IntWGList> waveguides_;
    std::unique_ptr<TDCalculator> calculator_;
};
