#pragma once

#include "circuit/elements/vqattachment.h"
#include "circuit/elements/vqport.h"

/// The optical connection of two ports: what leaves one enters the other.
class VqLink : public VqConnection {
    KT_DECLARE_CLASS(VqLink)
public:
    VqLink() : VqConnection(Terminals::kPorts) {}

    const char* GetTypeName() const override { return "link"; }
    /// Of end 1 or 2.
    VqPort* GetPort(int end) const { return static_cast<VqPort*>(GetEnd(end)); }

    void Reposition() override;
    bool WriteContent(FBuff& out) override { return WritePlace(out); }
    bool ReadContent(TextBlock& in) override { return ReadPlace(in); }

protected:
    void OnPublish() override;
    bool IsTaken(const VqTerminal& terminal) const override;
};
