/*
 * Manages the ports and contacts of a circuit element, the size of its symbol, and its copies and
 * record. The published counts are requests: editing one changes nothing until RefreshPorts or
 * RefreshContacts compares it with the real lists and applies or refuses it. UpdateGeometry then
 * places the terminals from the element's placement and lets the attachments follow. Whatever sits
 * on a terminal is taken out of the circuit before that terminal is destroyed by these methods.
 * Ports stand in the list with the left side first.
 */
#include "circuit/elements/vqelement.h"

#include <algorithm>
#include <optional>

#include "circuit/document/vqdevice.h"
#include "circuit/elements/recordparts.h"
#include "circuit/elements/vqattachment.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqport.h"
#include "common/commands/callchecks.h"
#include "common/commands/statement.h"
#include "common/commands/valuelimits.h"
#include "common/geometry/vectors.h"
#include "editor/objects/diffscript.h"
#include "editor/objects/ktcopymap.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(VqElement, ktAppPlacedObject)

namespace {

constexpr TBlockSig kPortsList{"VqPortsList", 1, 0};
constexpr TBlockSig kContactsList{"VqContactsList", 1, 0};

/// The symbol has room for so many terminals in a row before it grows.
constexpr double kTerminalsPerEdge = 4;

// Up to 4 terminals leave the size alone; 6 make it 1.5 times as large.
double GrowthFor(int terminals) {
    return std::max(1.0, terminals / kTerminalsPerEdge);
}

/// Where the i-th of n terminals sits on an edge that runs from -0.5 to 0.5.
double PlaceOnEdge(int i, int n) {
    // Counts i from 1 and leaves half a share free at both ends: for n = 4 the places are -0.375,
    // -0.125, 0.125 and 0.375. n must not be 0.
    return (i - 0.5) / n - 0.5;
}

/// Takes what sits on the terminal out of its circuit.
void RemoveAttachments(VqTerminal& terminal) {
    for (;;) {
        // Searches from the start each time, because removing an attachment can change the list
        // that is being searched. Attachments outside a circuit stay where they are.
        const auto found = std::ranges::find_if(terminal.GetAttachments(), &VqObject::IsInCircuit);
        if (found == terminal.GetAttachments().end()) return;
        (*found)->GetCircuit()->RemoveObject(**found);
    }
}

/// A change of an element, and of all that it takes along, which the circuit reports as one.
class ChangeOfElement {
public:
    explicit ChangeOfElement(VqElement& element)
        : ofCircuit_(element.IsInCircuit() ? std::make_optional<ktChange>(*element.GetCircuit()) : std::nullopt),
          ofElement_(element) {}

private:
    // The order of these two members matters: the circuit's change begins first and, as members
    // are destroyed in reverse, ends last, so it encloses that of the element.
    std::optional<ktChange> ofCircuit_;
    ktChange ofElement_;
};

bool WriteTerminals(FBuff& out, const TBlockSig& signature, const char* title, const auto& terminals) {
    TextBlock list;
    list.StartWrite(signature, title);
    // Stops at the first terminal that fails, before anything has been appended to `out`.
    if (!std::ranges::all_of(terminals, [&](const auto& terminal) { return terminal->WriteBlock(list); })) return false;
    list.EndWrite();
    out.Append(list);
    return true;
}

/// Each block of the list is read as a Terminal, whatever its header says.
template <class Terminal>
bool ReadTerminals(TextBlock& in, const TBlockSig& signature, const char* complaint, VqElement& parent, auto append) {
    TextBlock list;
    if (!LoadNestedBlock(in, list, complaint) || !list.CheckStartRead(signature)) return false;
    while (!list.EOB()) {
        auto terminal = std::make_unique<Terminal>();
        // Set before the block is read, so that the terminal already has its parent while reading.
        terminal->SetParent(&parent);
        TextBlock block;
        const bool loaded = block.LoadBlock(list);
        if (loaded && !block.IsType(terminal->getClassName())) block.setType(terminal->getClassName());
        // Terminals read before the bad block have already been appended and stay on the element;
        // the caller only learns of the failure.
        if (!loaded || !terminal->ReadBlock(block))
            return ktRefuseLine("Failed to load %s\n", terminal->getClassName());
        append(std::move(terminal));
    }
    return true;
}

}  // namespace

// Creates the ports without placing them; that is left to UpdateGeometry.
VqElement::VqElement(int numLhsPorts, int numRhsPorts) {
    SetPorts({numLhsPorts, numRhsPorts});
}

VqElement::~VqElement() = default;

// Ports

VqPort* VqElement::GetPort(int index) const {
    return ktElementAt(ports_, index);
}

// Counts the ports themselves, since `numlhsports` and `numrhsports` may hold a request that has
// not been applied yet.
VqPortCounts VqElement::GetPortCounts() const {
    const int lhs = static_cast<int>(std::ranges::count_if(ports_, &VqPort::IsLHS));
    return {lhs, GetNumPorts() - lhs};
}

bool VqElement::HasPortAttachments() const {
    return std::ranges::any_of(ports_, [](const auto& port) { return !port->GetAttachments().empty(); });
}

// The counts go to 0 together with the list because AppendPort counts them up again.
void VqElement::ClearPorts() {
    for (const auto& port : ports_) RemoveAttachments(*port);
    ports_.clear();
    numlhsports = numrhsports = 0;
}

VqPort& VqElement::AppendPort(std::unique_ptr<VqPort> port) {
    port->element_ = this;
    port->SetParent(this);
    (port->IsLHS() ? numlhsports : numrhsports) += 1;
    return *ports_.emplace_back(std::move(port));
}

// Puts a left port behind the other left ones and ahead of the right ones: L1 L2 R1 with L3 added
// becomes L1 L2 L3 R1. ReadPortsList refuses a list that breaks this order.
void VqElement::InsertPort(std::unique_ptr<VqPort> port) {
    AppendPort(std::move(port));
    std::ranges::stable_partition(ports_, &VqPort::IsLHS);
}

void VqElement::SetPorts(VqPortCounts counts) {
    ClearPorts();
    for (int i = 0; i < counts.lhs + counts.rhs; ++i) AppendPort(std::make_unique<VqPort>(i < counts.lhs));
    // Remembered as the counts that an element with fixed ports must keep, in RefreshPorts and in
    // ReadPortsList.
    ownPorts_ = counts;
}

// Builds all ports anew, even when the counts are unchanged, so everything attached to the old
// ports leaves the circuit. A refused request leaves ports and attachments alone and sets the
// counts back to the real ones.
void VqElement::RefreshPorts() {
    const ChangeOfElement change(*this);
    const VqPortCounts wanted{numlhsports, numrhsports};
    const bool possible = std::min(wanted.lhs, wanted.rhs) >= 0 && std::max(wanted.lhs, wanted.rhs) <= kMaxTerminals;
    if (HasFixedPorts() ? wanted != ownPorts_ : !possible) {
        error.set("The %s \"%s\" can not have %d LHS and %d RHS ports!\n", GetTypeName(), name_.Chars(), wanted.lhs,
                  wanted.rhs);
        numlhsports = GetNumLhsPorts();
        numrhsports = GetNumRhsPorts();
        return;
    }
    // SetPorts overwrites both counts with plain numbers as it clears and appends.
    const ktParameter<int> lhs = numlhsports, rhs = numrhsports;  // they may be expressions
    SetPorts(wanted);
    numlhsports = lhs;
    numrhsports = rhs;
    UpdateGeometry();
}

// Contacts

VqContactBase* VqElement::GetContact(int index) const {
    return ktElementAt(contacts_, index);
}

std::unique_ptr<VqContactBase> VqElement::NewContact() {
    return std::make_unique<VqContact>();
}

// An element that is already in a circuit brings the new contact in at once; otherwise
// EnterCircuit does so later for the whole list.
VqContactBase& VqElement::AppendContact(std::unique_ptr<VqContactBase> contact) {
    VqContactBase& added = *contacts_.emplace_back(std::move(contact));
    added.element_ = this;
    Adopt(added);
    numcontacts = GetNumContacts();
    if (memberOf_) added.EnterCircuit(*memberOf_);
    return added;
}

// There must be at least one contact. Its attachments go first, while the contact they point to
// still exists.
void VqElement::RemoveLastContact() {
    RemoveAttachments(*contacts_.back());
    ktRemoveFrom(contacts_, *contacts_.back());
    numcontacts = GetNumContacts();
}

void VqElement::ClearContacts() {
    while (!contacts_.empty()) RemoveLastContact();
    numcontacts = 0;
}

// Unlike RefreshPorts it keeps the contacts that remain: going from 5 to 3 drops the fifth and the
// fourth with what sits on them, and the first three keep their wires and drives.
void VqElement::RefreshContacts() {
    const ChangeOfElement change(*this);
    // Taken as a number beforehand, because removing and appending both overwrite `numcontacts`.
    const int wanted = numcontacts;
    if (wanted < GetMinContacts() || wanted > kMaxTerminals) {
        error.set("The %s \"%s\" can not have %d contacts!\n", GetTypeName(), name_.Chars(), wanted);
        numcontacts = GetNumContacts();
        return;
    }
    while (GetNumContacts() > wanted) RemoveLastContact();
    while (GetNumContacts() < wanted) AppendContact(NewContact());
    UpdateGeometry();
    // Contacts bring instruments into a run, so the collected members have to follow the new list.
    UpdateRunMembers();
}

// Takes a point in the element's own frame and returns the contact's index from 1, or 0 for a
// miss.
int VqElement::GetContactIndexAt(double z, double x) const {
    const double length = GetSymbolLength(), edge = GetSymbolWidth() / 2;
    // Written as a negation so that a NaN coordinate also counts as a miss and does not reach the
    // cast below.
    if (!(x >= edge && x <= edge + VqContactBase::kSymbolHeight && std::abs(z) <= length / 2)) return 0;
    const double shares = (z / length + 0.5) * GetNumContacts();
    const int before = static_cast<int>(shares);
    // With 4 contacts on a length of 4, z = -1.5 gives 0.5 shares, the middle of contact 1. z =
    // -1.05 gives 0.95, which is 0.45 from that middle and over the limit of 0.4, so it falls in
    // the gap. Without contacts the distance is 0.5, again a miss.
    return std::abs(shares - before - 0.5) <= VqContactBase::kSymbolFill / 2 ? before + 1 : 0;
}

// The symbol

double VqElement::GetSymbolLength() const {
    return GetDefaultSymbolLength() * GrowthFor(GetNumContacts());
}

// The fuller side decides: 2 left and 6 right ports give a factor of 1.5.
double VqElement::GetSymbolWidth() const {
    const auto [lhs, rhs] = GetPortCounts();
    return GetDefaultSymbolWidth() * GrowthFor(std::max(lhs, rhs));
}

bool VqElement::ContainsLocal(const ktPlanPoint& point, double) const {
    const auto isNear = [&](const auto& port) {
        // Port positions are absolute, so they are brought into the element's frame first.
        return ktGetDistance(point, placement_.ToObj(port->GetPosition())) <= VqPort::kHitRadius;
    };
    return (std::abs(point.x) <= GetSymbolLength() / 2 && std::abs(point.y) <= GetSymbolWidth() / 2) ||
           std::ranges::any_of(ports_, isNear) || GetContactIndexAt(point.x, point.y) > 0;
}

// Call it after any change of placement or of the number of terminals. The attachments come last
// because they read the new places of the terminals.
void VqElement::UpdateGeometry() {
    const ChangeOfElement change(*this);
    PlacePorts();
    PlaceContacts();
    for (VqAttachment* attachment : GetAttachments()) attachment->Reposition();
}

// The minus sign puts the first port of each side at the top: on a width of 2, two left ports sit
// at 0.5 and -0.5. The two sides are numbered separately.
void VqElement::PlacePorts() {
    const double length = GetSymbolLength(), width = GetSymbolWidth();
    const VqPortCounts counts = GetPortCounts();
    VqPortCounts placed;
    for (const auto& port : ports_) {
        const ktPlanPoint local = port->IsLHS()
                                      ? ktPlanPoint(-length / 2, -width * PlaceOnEdge(++placed.lhs, counts.lhs))
                                      : ktPlanPoint(length / 2, -width * PlaceOnEdge(++placed.rhs, counts.rhs));
        const auto [z, x] = placement_.ToAbs(local);
        port->SetPositionZX(z, x);
    }
}

// Lines the contacts up on the upper edge from left to right. They also take the element's angle,
// which a drive later takes from its contact.
void VqElement::PlaceContacts() {
    const double length = GetSymbolLength(), width = GetSymbolWidth();
    for (int i = 1; i <= GetNumContacts(); ++i) {
        const auto [z, x] = placement_.ToAbs({length * PlaceOnEdge(i, GetNumContacts()), width / 2});
        GetContact(i)->SetPosition(z, x, placement_.angle);
    }
}

// A fresh list, not a view of the terminals' own. A connection with both ends on this element
// appears in it twice.
std::vector<VqAttachment*> VqElement::GetAttachments() const {
    std::vector<VqAttachment*> all;
    const auto add = [&](const auto& terminal) {
        std::ranges::copy(terminal->GetAttachments(), std::back_inserter(all));
    };
    std::ranges::for_each(ports_, add);
    std::ranges::for_each(contacts_, add);
    return all;
}

// Its place in the circuit

KTString VqElement::GetChildPath(const ktAppObject& child) const {
    // Contacts are addressed by their place in the list, from 1, as in `contacts[2]` behind the
    // element's path. The path is empty when the element has none or the contact is not in the
    // list.
    if (!child.IsKindOf(VqContact::getStaticClassInfo())) return VqObject::GetChildPath(child);
    const int index = ktIndexIn(contacts_, &child);
    const KTString path = GetPath();
    return index == 0 || path.Empty() ? "" : ktFormat("%s.contacts[%d]", path.Chars(), index);
}

void VqElement::EnterCircuit(VqDevice& circuit) {
    VqObject::EnterCircuit(circuit);
    for (const auto& contact : contacts_) contact->EnterCircuit(circuit);
}

void VqElement::LeaveCircuit() {
    // The reverse of EnterCircuit: the contacts leave while the element is still a member.
    for (const auto& contact : contacts_) contact->LeaveCircuit();
    VqObject::LeaveCircuit();
}

void VqElement::CollectRunMembers(VqRunMembers& members) {
    for (const auto& contact : contacts_) contact->CollectRunMembers(members);
}

// Clears the terminals before the base class is told, so no attachment stays in the circuit on an
// element that has left it.
void VqElement::NotifyBeforeRemoval() {
    for (const auto& port : ports_) RemoveAttachments(*port);
    for (const auto& contact : contacts_) RemoveAttachments(*contact);
    VqObject::NotifyBeforeRemoval();
}

// Copies

void VqElement::OnPaste(ktDevice& circuit) {
    VqObject::OnPaste(circuit);
    SetName("");
    for (const auto& contact : contacts_) contact->SetName("");
    UpdateGeometry();
}

void VqElement::CopyFrom(const ktAppObject& object, ktCopyMap& map) {
    const auto& source = static_cast<const VqElement&>(object);
    VqObject::CopyFrom(source, map);
    // The constructor has already made ports, which would otherwise stand in front of the copied
    // ones.
    ClearPorts();
    for (const auto& port : source.ports_) AppendPort(ktCopyOf(*port, map, this));
    ClearContacts();
    for (const auto& contact : source.contacts_) AppendContact(ktCopyOf(*contact, map, this));
    // Comes last because clearing and appending overwrite the counts; this brings back what the
    // source holds, expressions included.
    for (const auto count : {&VqElement::numlhsports, &VqElement::numrhsports, &VqElement::numcontacts})
        (this->*count).CopyFrom(GetNameSpace(), source.*count);
}

// Setting a count in the script does not yet change the terminals, so the refresh commands follow
// the base script. One `refreshports` covers both sides.
KTString VqElement::GetDiffScript(ktAppObject& object, const ktCopyMap& map) {
    const auto& edited = static_cast<const VqElement&>(object);
    KTString script = VqObject::GetDiffScript(object, map);
    if (!edited.numlhsports.ValueEquals(numlhsports) || !edited.numrhsports.ValueEquals(numrhsports))
        script += ktScriptLine(Call(GetPath(), "refreshports"));
    if (!edited.numcontacts.ValueEquals(numcontacts)) script += ktScriptLine(Call(GetPath(), "refreshcontacts"));
    return script;
}

// Its record

bool VqElement::WriteContent(FBuff& out) {
    return VqObject::WriteContent(out) && WriteName(out) && WriteLayerIndex(out) &&
           WriteTerminals(out, kPortsList, "Ports", ports_);
}

bool VqElement::ReadContent(TextBlock& in) {
    if (!VqObject::ReadContent(in) || !ReadName(in) || !ReadLayerIndex(in) || !ReadPortsList(in)) return false;
    // The places of the ports are worked out from the placement that has just been read.
    UpdateGeometry();
    return true;
}

bool VqElement::ReadPortsList(TextBlock& in) {
    ClearPorts();
    const auto append = [this](auto port) { AppendPort(std::move(port)); };
    if (!ReadTerminals<VqPort>(in, kPortsList, "Failed to load ports list text block\n", *this, append)) return false;
    // Left ports must all come before right ones, so left, right, left is refused. With fixed
    // ports the counts must also match those set by SetPorts.
    if (std::ranges::is_partitioned(ports_, &VqPort::IsLHS) && (!HasFixedPorts() || GetPortCounts() == ownPorts_))
        return true;
    return ktRefuseLine("Invalid port in %s text block:\n   %s", getClassName(), in.getHeader());
}

bool VqElement::WriteContactsList(FBuff& out) {
    return WriteTerminals(out, kContactsList, "Contacts", contacts_);
}

// Replaces the contacts the element had, and refuses a list shorter than the element's minimum.
bool VqElement::ReadContactsList(TextBlock& in) {
    ClearContacts();
    const auto append = [this](auto contact) { AppendContact(std::move(contact)); };
    if (!ReadTerminals<VqContact>(in, kContactsList, "Failed to load contacts list text block\n", *this, append))
        return false;
    if (GetNumContacts() < GetMinContacts())
        return ktRefuseLine("Invalid contacts number in %s text block\n", getClassName());
    UpdateGeometry();
    return true;
}

// Publishing

void VqElement::OnPublish() {
    ktAppObject::OnPublish();  // not the placement: it changes only through the commands here
    const KTString type = GetTypeName();
    // Moving the element alone would leave its terminals and their attachments at the old place.
    const auto move = [this](double z, double x) {
        SetPositionZX(z, x);
        UpdateGeometry();
    };
    ktPublishInRange(*this, "numlhsports", numlhsports, {0, kMaxTerminals}, "number of LHS ports of the " + type);
    ktPublishInRange(*this, "numrhsports", numrhsports, {0, kMaxTerminals}, "number of RHS ports of the " + type);
    PublishName(type);
    PublishLayerCommands("element");
    PublishEdit("setposition", move, "( z, x ): move the " + type + " to the specified position");
    PublishEdit("setangle", &VqElement::SetAngleCommand, "( theta ): rotate in 90 degree increments");
    PublishEdit("refreshports", &VqElement::RefreshPorts, "(): reset ports of the " + type);
}

void VqElement::SetAngleCommand(double degrees) {
    if (!std::isfinite(degrees)) return ktRefuseCall("theta must be finite");
    // Rounds to whole quarter turns and drops full circles: 100 becomes 90, 450 becomes 90, and
    // 270 is stored as -90.
    const double quarterTurns = std::fmod(std::round(degrees / 90), 4);
    SetPosition(ktUnchanged, ktUnchanged, 90 * (quarterTurns == 3 ? -1 : quarterTurns));
    UpdateGeometry();
}
