#include "circuit/elements/vqobject.h"

#include <algorithm>

#include "circuit/document/vqdevice.h"
#include "circuit/document/vqnameregister.h"
#include "common/commands/callchecks.h"
#include "common/commands/visitvalue.h"
#include "common/records/recordline.h"
#include "common/text/ascii.h"
#include "editor/document/layercheck.h"
#include "wx/tdtw/calculator/tdevents.h"

namespace {

constexpr std::string_view kNameComment = " // name";
constexpr ktRecordLine kLayerIndex("objectlayerindex", std::identity());

/// Whether the name can stand at the start of a line without being taken for something else.
bool NeedsNoQuotes(const KTString& name) {
    const auto isPlain = [](char c) { return !IsAsciiSpace(c) && c != '"' && c != '/'; };
    const KTString lower = Downcase(name);
    return !name.Empty() && std::ranges::all_of(name.View(), isPlain) && !lower.View().starts_with("end") &&
           !lower.View().starts_with("begin");
}

}  // namespace

VqObject::~VqObject() = default;

VqDevice* VqObject::GetCircuit() const {
    return memberOf_ ? memberOf_ : dynamic_cast<VqDevice*>(GetDevice());
}

// Its name

void VqObject::SetName(const KTString& name) {
    const ktChange change(*this);
    name_ = name;
    UpdateListedName();
}

void VqObject::SetDefaultName() {
    VqDevice* circuit = GetCircuit();
    const KTString prefix = GetNamePrefix();
    if (circuit && !prefix.Empty()) SetName(circuit->names_->FirstFree(prefix));
}

void VqObject::UpdateListedName() {
    if (!memberOf_ || listedName_ == name_) return;
    memberOf_->names_->Remove(std::exchange(listedName_, name_));
    memberOf_->names_->Add(name_);
}

// Its place in the circuit

void VqObject::EnterCircuit(VqDevice& circuit) {
    memberOf_ = &circuit;
    listedIndex_ = circuit.GetNumObjects();  // where it most likely is
    if (name_.Empty()) SetDefaultName();
    UpdateListedName();
    UpdateRunMembers();
}

// Its signals and instruments leave the calculator's lists by themselves.
void VqObject::LeaveCircuit() {
    if (!memberOf_) return;
    memberOf_->names_->Remove(std::exchange(listedName_, ""));
    if (!std::exchange(listedMembers_, {}).IsEmpty()) memberOf_->SetIsHost(*this, false);
    memberOf_ = nullptr;
}

void VqObject::NotifyAfterRemoval() {
    ktAppPlacedObject::NotifyAfterRemoval();
    LeaveCircuit();
}

// Every statement ends here, so the lists are filled anew only when they would come out otherwise.
void VqObject::UpdateRunMembers() {
    if (!memberOf_) return;
    VqRunMembers now;
    CollectRunMembers(now);
    const VqRunMembers before = std::exchange(listedMembers_, now);
    if (now.IsEmpty() != before.IsEmpty()) memberOf_->SetIsHost(*this, !now.IsEmpty());

    if (now.driveSignals != before.driveSignals || now.sourceSignals != before.sourceSignals)
        memberOf_->ListSignalsOf(memberOf_->hosts_);
    else if (!now.driveSignals.empty() || !now.sourceSignals.empty())
        memberOf_->GetEventNode().RaiseEvent(VQEVT_SIGNALS_CHANGED);

    if (now.instruments != before.instruments)
        memberOf_->ListInstrumentsOf(memberOf_->hosts_);
    else if (!now.instruments.empty())
        memberOf_->GetEventNode().RaiseEvent(VQEVT_INSTRUMENTS_CHANGED);
}

// Changes and copies

void VqObject::FinishChange() {
    UpdateListedName();
    UpdateRunMembers();
    ktAppPlacedObject::FinishChange();
}

void VqObject::SetParam(KTCommandElt& element, const char* value, const char* path) {
    const auto assignOrTakeBack = [&]<class T>(T& member) {
        if constexpr (std::same_as<T, KTObject> || std::same_as<T, CharArray>) {
            return false;
        } else {
            const T before = member;
            ktAppPlacedObject::SetParam(element, value, path);
            const bool isNameless = element.getScalarPtr() == &name_ && name_.Empty();
            if (isNameless) error.set("The name of the %s can not be empty!\n", GetTypeName());
            if (isNameless || !CheckValues()) member = before;
            return true;
        }
    };
    StartChange();
    if (!element.alloced() || !VisitValue(element.getScalarPtr(), element.getType(), assignOrTakeBack))
        ktAppPlacedObject::SetParam(element, value, path);
    FinishChange();
}

void VqObject::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppPlacedObject::CopyFrom(source, map);
    SetName(source.GetName());
}

void VqObject::OnPaste(ktDevice& circuit) {
    ktObjectLayer* layer = circuit.GetObjectLayer(GetObjectLayerIndex());
    SetObjectLayer(dynamic_cast<ktPICSymbolLayer*>(layer));
}

// Publishing

void VqObject::PublishName(const char* ofWhat) {
    if (IsAskedFor("name")) PublishVar("name", name_, KTString("name of the ") + ofWhat);
}

void VqObject::PublishLayerCommands(const char* ofWhat) {
    const auto setLayer = [this](int index) {
        if (!ktCheckObjectLayer(GetDevice(), *this, index)) return;
        ktObjectLayer* layer = GetDevice()->GetObjectLayer(index);
        if (!layer->IsKindOf("ktPICSymbolLayer"))
            return ktRefuseCall(ktFormat("object layer %d (%s) is not for circuits", index, layer->GetTypeName()));
        SetObjectLayer(layer);
    };
    PublishCommand("getobjectlayerindex", &VqObject::GetObjectLayerIndex,
                   KTString("(): get the index of the object layer of the ") + ofWhat);
    PublishCommand("setobjectlayerindex", setLayer,
                   KTString("( index ): set the index of the object layer of the ") + ofWhat);
}

// Its record

bool VqObject::WriteName(FBuff& out) const {
    out.Append((NeedsNoQuotes(name_) ? name_ : InsertCtlChars(name_)) + kNameComment + "\n");
    return true;
}

bool VqObject::ReadName(TextBlock& in) {
    const KTString line = in.EOB() ? "" : in.gets();
    const std::size_t comment = line.View().rfind(kNameComment);
    const KTString name =
        Trimmed(line.View().substr(0, comment != std::string_view::npos ? comment : line.View().find("//")));
    if (name.Empty()) return RefuseLastLine(in, "parameter : name");
    SetName(Unquoted(name));
    return true;
}

bool VqObject::WriteLayerIndex(FBuff& out) const {
    const int index = GetObjectLayerIndex();
    return kLayerIndex.Write(out, index);
}

bool VqObject::ReadLayerIndex(TextBlock& in) {
    int index = 0;
    if (!kLayerIndex.Read(in, index))
        return ktRefuseLine("Invalid %s %s in line:\n   %s   required format: objectlayerindex\n", getClassName(),
                            IsKindOf("VqElement") ? "parameter" : "parameters", in.getLastLine());
    ktObjectLayer* layer = GetDevice() ? GetDevice()->GetObjectLayer(index) : nullptr;
    if (!dynamic_cast<ktPICSymbolLayer*>(layer))
        return ktRefuseLine("Invalid object layer index: %d\n   of %s parameters in line:\n   %s%s", index,
                            getClassName(), in.getLastLine(),
                            layer ? "   specified object layer is not a ktPICSymbolLayer\n" : "");
    SetObjectLayer(layer);
    return true;
}

bool VqObject::RefuseLastLine(const TextBlock& in, const char* what) const {
    return ktRefuseLine("Invalid %s %s in line:\n   %s", getClassName(), what, in.getLastLine());
}
