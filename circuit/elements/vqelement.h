#pragma once

#include <memory>
#include <vector>

#include "circuit/elements/vqobject.h"

class VqAttachment;
class VqContactBase;
class VqPort;

/// The codes of `modepol`.
enum VqModePolarisation : int { kTEModes = 0, kTMModes = 1, kAnyModes = 2 };

struct VqPortCounts {
    bool operator==(const VqPortCounts&) const = default;

    int lhs = 0;
    int rhs = 0;
};

/// An optical element: a rectangular symbol with ports on its two sides and contacts along its upper edge.
/// What sits on a port or contact leaves the circuit with it.
///
/// A concrete class supplies GetTypeName, GetNamePrefix and GetVersionMinor, and its members as every ktAppObject does.
class VqElement : public VqObject {
    KT_DECLARE_CLASS(VqElement)
public:
    /// Of the ports of one side, and of contacts.
    static constexpr int kMaxTerminals = 1000;

    ~VqElement() override;

    virtual int GetNumModes() const = 0;
    /// A VqModePolarisation.
    virtual int GetModePol() const = 0;
    /// Whether it holds carriers.
    virtual bool IsActive() const { return false; }

    // Ports: the left-hand ones first, each side from the top

    const std::vector<std::unique_ptr<VqPort>>& GetPorts() const { return ports_; }
    int GetNumPorts() const { return static_cast<int>(ports_.size()); }
    /// Null out of range.
    VqPort* GetPort(int index) const;
    /// Of the ports that it has, whatever `numlhsports` and `numrhsports` ask for.
    VqPortCounts GetPortCounts() const;
    int GetNumLhsPorts() const { return GetPortCounts().lhs; }
    int GetNumRhsPorts() const { return GetPortCounts().rhs; }
    /// Whether a port carries a link, a source or a monitor.
    bool HasPortAttachments() const;
    /// Replaces all ports by as many as are asked for. A number that it cannot have is an error and changes nothing.
    virtual void RefreshPorts();

    // Contacts: from left to right

    const std::vector<std::unique_ptr<VqContactBase>>& GetContacts() const { return contacts_; }
    int GetNumContacts() const { return static_cast<int>(contacts_.size()); }
    /// Null out of range.
    VqContactBase* GetContact(int index) const;
    /// The one whose symbol holds the local point; 0 for none.
    int GetContactIndexAt(double z, double x) const;
    virtual int GetMinContacts() const { return 0; }
    /// Removes the last contacts, or adds some, until there are `numcontacts`; the others stay as they are.
    /// A number that it cannot have is an error and changes nothing.
    void RefreshContacts();

    // For the records of what sits on them: the port or contact that had this index when the circuit was saved. Null
    // when there was none.

    virtual VqPort* RecoverPort(int index) { return GetPort(index); }
    virtual VqContactBase* RecoverContact(int index) { return GetContact(index); }

    // The symbol, which grows with more than four ports on a side, or contacts

    double GetSymbolLength() const;
    double GetSymbolWidth() const;
    double GetSizeZ() const override { return GetSymbolLength(); }
    double GetSizeX() const override { return GetSymbolWidth(); }
    /// The symbol, the surroundings of the ports, and the contacts.
    bool ContainsLocal(const ktPlanPoint& point, double tolerance) const override;
    /// Moves the terminals to their places, and what sits on them along.
    void UpdateGeometry();

    /// Here: those of its contacts.
    void CollectRunMembers(VqRunMembers& members) override;
    KTString GetChildPath(const ktAppObject& child) const override;
    void NotifyBeforeRemoval() override;
    void OnPaste(ktDevice& circuit) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    /// The placement, the name, the layer and the ports.
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    /// What RefreshPorts and RefreshContacts are to build.
    ktParameter<int> numlhsports, numrhsports, numcontacts;
    /// Of its section or joint in the engine, from 1; set by the launcher.
    int elementNumber = -1;

protected:
    VqElement(int numLhsPorts, int numRhsPorts);

    void OnPublish() override;
    void EnterCircuit(VqDevice& circuit) override;
    void LeaveCircuit() override;

    virtual double GetDefaultSymbolLength() const { return 1; }
    virtual double GetDefaultSymbolWidth() const { return 1; }

    /// Whether it can have only the ports that its constructor gave it, or SetPorts. Then RefreshPorts refuses others,
    /// and ReadContent reports them as "Invalid port in ... text block".
    virtual bool HasFixedPorts() const { return false; }
    /// Replaces the ports by plain ones.
    void SetPorts(VqPortCounts counts);
    /// For ports of another class. Both keep `numlhsports` and `numrhsports` equal to what is there; UpdateGeometry is
    /// the caller's.
    void ClearPorts();
    VqPort& AppendPort(std::unique_ptr<VqPort> port);
    /// Behind the others of its side. The right-hand ones move on for a left-hand one.
    void InsertPort(std::unique_ptr<VqPort> port);

    /// For RefreshContacts: here a VqContact.
    virtual std::unique_ptr<VqContactBase> NewContact();
    /// Both keep `numcontacts` equal to what is there; UpdateGeometry is the caller's. A contact without a name gets
    /// one as soon as the element is in a circuit.
    void ClearContacts();
    VqContactBase& AppendContact(std::unique_ptr<VqContactBase> contact);
    /// The block "VqContactsList". Reading replaces the contacts.
    bool WriteContactsList(FBuff& out);
    bool ReadContactsList(TextBlock& in);

private:
    void SetAngleCommand(double degrees);
    bool ReadPortsList(TextBlock& in);
    void RemoveLastContact();
    void PlacePorts();
    void PlaceContacts();
    /// Those of all ports, then of all contacts; one between two of them comes twice.
    std::vector<VqAttachment*> GetAttachments() const;

    std::vector<std::unique_ptr<VqPort>> ports_;
    std::vector<std::unique_ptr<VqContactBase>> contacts_;
    VqPortCounts ownPorts_;  ///< see HasFixedPorts
};
