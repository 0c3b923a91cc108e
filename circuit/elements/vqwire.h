#pragma once

#include "circuit/elements/vqattachment.h"
#include "circuit/elements/vqcontact.h"

/// The electrical connection of two contacts, through a resistance. No two wires join the same two.
class VqWire : public VqConnection {
    KT_DECLARE_CLASS(VqWire)
public:
    VqWire() : VqConnection(Terminals::kContacts) {}

    const char* GetTypeName() const override { return "wire"; }
    /// Of end 1 or 2.
    VqContactBase* GetContact(int end) const { return static_cast<VqContactBase*>(GetEnd(end)); }
    ktParameter<double>& GetContactConPosition(int end) { return end == 2 ? wireconn2posn : wireconn1posn; }
    /// 1 or 2; 0 when it does not end there.
    int GetContactWireEnd(const VqContactBase& contact) const;

    void Reposition() override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> wireR = 1.0;  ///< ohm
    /// Fractions of each contact's length, from its left end.
    ktParameter<double> wireconn1posn = 0.5, wireconn2posn = 0.5;

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "Wire"; }
    bool IsTaken(const VqTerminal& terminal) const override;
};
