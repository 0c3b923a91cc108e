#pragma once

// Everything in a circuit is one of three things:
//
//     VqElement      a section, a join or a building block. It owns its terminals.
//     VqTerminal     a port or a contact of an element.
//     VqAttachment   a link, wire, source, drive or monitor. It sits on one or two terminals, and goes when one does.
//
// Indices count from 1, and are worked out when a statement or a record needs them.

#include "circuit/elements/vqrunmembers.h"
#include "editor/placed/ktappplacedobject.h"

class VqDevice;

/// What all objects of a circuit share: a name, a symbol layer, and the signals and instruments that they give a run.
class VqObject : public ktAppPlacedObject {
public:
    ~VqObject() override;

    /// The circuit above it, also for a copy that is no part of it; null when there is none.
    VqDevice* GetCircuit() const;
    /// False before it is inserted, and for the copies behind a property sheet or on the clipboard.
    bool IsInCircuit() const { return memberOf_ != nullptr; }

    KTString GetName() const override { return name_; }
    void SetName(const KTString& name);
    /// The first of "Prefix-1", "Prefix-2", ... that is free in its circuit. An object that enters a circuit without a
    /// name gets it by itself.
    void SetDefaultName();

    /// Adds what it has for a run, its terminals' share too.
    virtual void CollectRunMembers(VqRunMembers&) {}

    /// Has the circuit bring the lists of its calculator up to date, at every call.
    void FinishChange() override;
    void NotifyAfterRemoval() override;
    void OnPaste(ktDevice& circuit) override;
    /// An assignment that CheckValues refuses is taken back.
    void SetParam(KTCommandElt& element, const char* value, const char* path) override;
    bool IsExpressionFree() const override { return false; }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

protected:
    /// Of its default names; empty for an object without a name.
    virtual KTString GetNamePrefix() const { return ""; }
    /// False, with the reason in `error`, for values with which its record could not be read again.
    virtual bool CheckValues() const { return true; }

    /// The circuit calls these when the object has entered its list, and when it has left it.
    virtual void EnterCircuit(VqDevice& circuit);
    virtual void LeaveCircuit();
    /// For a change of what CollectRunMembers gives that no FinishChange follows.
    virtual void UpdateRunMembers();

    void PublishName(const char* ofWhat);
    void PublishLayerCommands(const char* ofWhat);
    /// The lines "// name" and "// objectlayerindex".
    bool WriteName(FBuff& out) const;
    bool ReadName(TextBlock& in);
    bool WriteLayerIndex(FBuff& out) const;
    bool ReadLayerIndex(TextBlock& in);
    /// Reports the last line read as "Invalid <class> <what> in line:", and answers false.
    bool RefuseLastLine(const TextBlock& in, const char* what = "parameters") const;

    KTString name_ = "";  ///< signals and instruments point at it; change it with SetName

private:
    friend class VqDevice;
    friend class VqElement;
    friend class VqTerminal;

    void UpdateListedName();

    VqDevice* memberOf_ = nullptr;
    // What that circuit knows of the object
    KTString listedName_ = "";
    VqRunMembers listedMembers_;
    int listedIndex_ = 0;  ///< may be out of date
};
