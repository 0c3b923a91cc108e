#include "circuit/document/vqdevice.h"

#include <algorithm>

#include "circuit/blocks/vqbbdevice.h"
#include "circuit/blocks/vqbblibrarylist.h"
#include "circuit/blocks/vqbbref.h"
#include "circuit/blocks/vqdevicelabels.h"
#include "circuit/blocks/vqdeviceref.h"
#include "circuit/document/vqdevicenode.h"
#include "circuit/document/vqnameregister.h"
#include "circuit/elements/vqattachment.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/passives/vqsection.h"
#include "editor/objects/ktcopymap.h"
#include "wx/tdtw/calculator/tdcalculator.h"

KT_IMPLEMENT_CLASS(VqDevice, ktDevice)

namespace {

VqRunMembers RunMembersOf(const std::vector<VqObject*>& objects) {
    VqRunMembers members;
    for (VqObject* object : objects) object->CollectRunMembers(members);
    return members;
}

template <class Member>
void Refill(RunList<Member>& list, const std::vector<Member*>& members) {
    list.clear();
    for (Member* member : members) list.append(member);
}

}  // namespace

VqDevice::VqDevice()
    : names_(std::make_unique<VqNameRegister>()),
      libraries_(std::make_unique<VqBBLibraryList>(this)),
      labels_(std::make_unique<VqDeviceLabelsList>()) {
    Adopt(*labels_);
    GetEventNode().ListenTo(GetEventNode(), KTEVT_CHILD_INSERTED);
    CreateDefaultContents();
}

VqDevice::~VqDevice() {
    NotifyDeleting();
}

std::unique_ptr<ktObjectLayerList> VqDevice::NewObjectLayerList() {
    auto list = std::make_unique<ktObjectLayerList>();
    list->AddLayer(std::make_unique<ktPICSymbolLayer>());
    return list;
}

// What belongs to its node

VqDeviceNode* VqDevice::GetCircuitNode() const {
    return dynamic_cast<VqDeviceNode*>(GetProjectNode());
}

VqDeviceNode* VqDevice::ExpectCircuitNode(const char* caller) const {
    VqDeviceNode* node = GetCircuitNode();
    if (!node) CodeError(ktFormat("VqDevice::%s : not a VqDeviceNode", caller), __FILE__, __LINE__);
    return node;
}

TDCalculator* VqDevice::GetTDCalculator() const {
    const VqDeviceNode* node = ExpectCircuitNode(__func__);
    return node ? &node->GetTDCalculator() : nullptr;
}

TdtwLorentzModelDBase* VqDevice::GetLorentzModelDBase() const {
    const VqDeviceNode* node = ExpectCircuitNode(__func__);
    return node ? &node->GetLorentzModelDBase() : nullptr;
}

IntWGList* VqDevice::GetIntWGList() const {
    const VqDeviceNode* node = ExpectCircuitNode(__func__);
    return node ? &node->GetIntWGList() : nullptr;
}

/// The calculator that runs this very circuit; null for copies and for the circuits inside others.
TDCalculator* VqDevice::GetOwnCalculator() const {
    const VqDeviceNode* node = GetCircuitNode();
    return node && node->GetTDCalculator().GetDevice() == this ? &node->GetTDCalculator() : nullptr;
}

void VqDevice::UpdateSigList() {
    ListSignalsOf(GetAll<VqObject>());
}

void VqDevice::UpdateInstList() {
    ListInstrumentsOf(GetAll<VqObject>());
}

void VqDevice::SetIsHost(VqObject& object, bool isHost) {
    if (isHost) {
        const auto indexOf = [this](const VqObject* each) { return GetObjectIndex(each); };
        hosts_.insert(std::ranges::upper_bound(hosts_, indexOf(&object), {}, indexOf), &object);
    } else {
        hosts_.erase(std::next(std::find(hosts_.rbegin(), hosts_.rend(), &object)).base());
    }
}

void VqDevice::ListSignalsOf(const std::vector<VqObject*>& objects) {
    TDCalculator* calculator = GetOwnCalculator();
    if (!calculator) return;
    const VqRunMembers members = RunMembersOf(objects);
    Refill(calculator->settings.signals, members.driveSignals);
    Refill(calculator->settings.optoSignals, members.sourceSignals);
    GetEventNode().RaiseEvent(VQEVT_SIGNALS_CHANGED);
}

void VqDevice::ListInstrumentsOf(const std::vector<VqObject*>& objects) {
    TDCalculator* calculator = GetOwnCalculator();
    if (!calculator) return;
    auto instruments = RunMembersOf(objects).instruments;
    std::ranges::stable_sort(instruments, {},
                             [](const auto& entry) { return std::pair(entry.first, &entry.second->GetKind()); });
    calculator->settings.instruments.clear();
    for (const auto& [group, instrument] : instruments) calculator->settings.instruments.append(instrument);
    GetEventNode().RaiseEvent(VQEVT_INSTRUMENTS_CHANGED);
}

void VqDevice::SetLam0(double wavelength) {
    for (VqBBRef* reference : GetAll<VqBBRef>())
        if (VqDevice* inside = reference->GetDevice()) inside->SetLam0(wavelength);
}

// Objects

void VqDevice::OnEvent(ktEvent& event, int datum) {
    if (event.id != KTEVT_CHILD_INSERTED) return ktDevice::OnEvent(event, datum);
    if (auto* object = dynamic_cast<VqObject*>(static_cast<ktAppObject*>(event.data1))) object->EnterCircuit(*this);
}

VqElement* VqDevice::GetElementAt(int i) const {
    return dynamic_cast<VqElement*>(GetObjectAt(i));
}

// A record asks this for every end of every link, so each object remembers the answer until the list shifts.
int VqDevice::GetObjectIndex(const ktAppObject* object) const {
    const auto* member = dynamic_cast<const VqObject*>(object);
    if (!member || member->memberOf_ != this) return ktDevice::GetObjectIndex(object);
    if (GetObjectAt(member->listedIndex_) != member)
        for (int i = 1; i <= GetNumObjects(); ++i)
            if (auto* each = dynamic_cast<VqObject*>(GetObjectAt(i))) each->listedIndex_ = i;
    return GetObjectAt(member->listedIndex_) == member ? member->listedIndex_ : -1;
}

ktAppPlacedObject* VqDevice::FindObjectByName(const KTString& name) const {
    if (name.Empty() || !names_->Holds(name)) return nullptr;
    for (const auto& object : GetObjects()) {
        if (object->GetName() == name) return object.get();
        if (const auto* section = dynamic_cast<const VqSection*>(object.get()))
            for (const auto& contact : section->GetContacts())
                if (contact->GetName() == name) return contact.get();
    }
    return nullptr;
}

VqSection* VqDevice::FindSectionBySecIndex(int elementNumber) const {
    for (VqSection* section : GetAll<VqSection>())
        if (section->elementNumber == elementNumber) return section;
    return nullptr;
}

VqBBDevice* VqDevice::FindBBRefDevice(const VqBBDevice& other) const {
    for (const VqBBRef* reference : GetAll<VqBBRef>())
        if (other.GetBBRef() && reference->GetIdentityNumber() == other.GetBBRef()->GetIdentityNumber())
            return reference->GetDevice();
    return nullptr;
}

bool VqDevice::CheckTakesBlocks() const {
    const bool isBlock = IsKindOf(VqBBDevice::getStaticClassInfo());
    if (isBlock) error.set("%s", VqBBDevice::kNoNestedBlocks);
    return !isBlock;
}

bool VqDevice::UsesObjectLayer(const ktObjectLayer& layer) const {
    const auto usesIt = [&](const VqBBRef* each) {
        return each->GetDevice() && each->GetDevice()->UsesObjectLayer(layer);
    };
    return ktDevice::UsesObjectLayer(layer) || std::ranges::any_of(GetAll<VqBBRef>(), usesIt);
}

KTString VqDevice::GetChildPath(const ktAppObject& child) const {
    const auto* inside = dynamic_cast<const VqBBDevice*>(&child);
    if (!inside || !inside->GetBBRef()) return ktDevice::GetChildPath(child);
    const KTString path = inside->GetBBRef()->GetPath();
    return path.Empty() ? path : path + ".bbrefdevice";
}

// Sub-circuits

const ktSubDeviceKind* VqDevice::GetSubDeviceKind() const {
    static const ktSubDeviceKind kind{getStaticClassInfo(), "SubVqDevices",      "subvqdevices",
                                      "addsubvqdevice",     "removesubvqdevice", "duplicatesubvqdevice"};
    return &kind;
}

bool VqDevice::IsSubDeviceReferenced(const ktDevice& circuit) const {
    return std::ranges::any_of(GetAll<VqDeviceRef>(),
                               [&](const VqDeviceRef* each) { return each->GetSubDevice() == &circuit; });
}

// Copies

void VqDevice::CopyFrom(const ktAppObject& object, ktCopyMap& map) {
    const auto& source = static_cast<const VqDevice&>(object);
    const ktChange change(*this);
    ktDevice::CopyFrom(source, map);
    labels_->CopyFrom(*source.labels_, map);
    libraries_->CopyFrom(*source.libraries_);
}

bool VqDevice::CanPasteObject(const ktAppObject& object, KTString& reason) const {
    if (const auto* reference = dynamic_cast<const VqDeviceRef*>(&object))
        return reference->CanBePastedInto(*this, reason);
    const auto* attachment = dynamic_cast<const VqAttachment*>(&object);
    if (!attachment && !dynamic_cast<const VqElement*>(&object)) return ktDevice::CanPasteObject(object, reason);

    const auto refuse = [&](const KTString& why) {
        reason = why;
        return false;
    };
    if (attachment && !attachment->IsAttached()) return refuse("it is not connected to an element");
    const ktObjectLayer* layer = GetObjectLayer(static_cast<const VqObject&>(object).GetObjectLayerIndex());
    if (!layer) return refuse("the relevant object layer does not exist in this device");
    if (!dynamic_cast<const ktPICSymbolLayer*>(layer))
        return refuse("the relevant object layer is not a ktPICSymbolLayer");

    const auto* block = dynamic_cast<const VqBBRef*>(&object);
    if (!block) return true;
    if (IsKindOf(VqBBDevice::getStaticClassInfo())) return refuse(VqBBDevice::kNoNestedBlocks);
    return libraries_->FindLibrary(block->GetLibraryFileName()) ||
           refuse("the target device is not using the BB Library project \"" + block->GetLibraryFileName() +
                  "\". (First add this library in \\Edit\\BB Libraries, then try again)");
}
