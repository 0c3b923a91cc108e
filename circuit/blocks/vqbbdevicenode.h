#pragma once

#include "circuit/document/vqdevicenode.h"

/// The node, below a building block, that holds the block's circuit.
class VqBBDeviceNode : public VqDeviceNode {
    KT_DECLARE_CLASS(VqBBDeviceNode)
public:
    VqBBDeviceNode();

    const char* GetDeviceVarName() const override { return "vqbbdevice"; }
    const char* GetDeviceDescription() const override { return "Trelion building block device"; }

protected:
    /// Its author may try the circuit out; the copy in the database is never run.
    bool PublishesCalculator() const override;
};
