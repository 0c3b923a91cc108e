#include "circuit/blocks/vqdevicelabels.h"

#include <algorithm>

#include "circuit/document/vqdevice.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqelement.h"
#include "circuit/elements/vqport.h"
#include "common/commands/valuelimits.h"
#include "common/records/recordline.h"
#include "common/text/numbertext.h"

KT_IMPLEMENT_CLASS(VqDeviceLabelsList, ktAppObject)

// One label

VqDeviceLabel::VqDeviceLabel(VqDeviceLabelsList& list, VqTerminal& terminal, KTString text, Side side)
    : list_(list),
      terminal_(&terminal),
      terminalEvents_(&terminal.GetEventNode()),
      text_(std::move(text)),
      side_(side) {}

VqPort* VqDeviceLabel::GetPort() const {
    return dynamic_cast<VqPort*>(terminal_);
}

VqContactBase* VqDeviceLabel::GetContact() const {
    return dynamic_cast<VqContactBase*>(terminal_);
}

KTString VqDeviceLabel::GetText() const {
    if (!text_.Empty()) return text_;
    const char letter = GetType() == kContact ? 'C' : side_ == kLeft ? 'L' : 'R';
    return letter + numtoA(list_.GetLabelRank(*this, true, true));
}

void VqDeviceLabel::SetText(const KTString& text) {
    const ktChange change(list_);
    text_ = text;
}

void VqDeviceLabel::SetSide(Side side) {
    const ktChange change(list_);
    side_ = side;
}

void VqDeviceLabel::SetParam(KTCommandElt& element, const char* value, const char* path) {
    const ktChange change(list_);
    KTObject::SetParam(element, value, path);
}

void VqDeviceLabel::OnPublish() {
    KTObject::OnPublish();
    PublishVar("labeltext", text_, "device label text");
    if (GetType() == kPort)
        ktPublishInRange(*this, "side", side_, {kLeft, kRight},
                         "side of BB/sub-device Ref on which port will appear (1=left, 2=right)");
}

// Queries

std::vector<VqDeviceLabel*> VqDeviceLabelsList::GetLabels(Type type, Side side) const {
    std::vector<VqDeviceLabel*> found;
    for (const auto& label : labels_)
        if ((type <= Type::kAnyType || label->GetType() == type) && (side <= Side::kAnySide || label->side_ == side))
            found.push_back(label.get());
    return found;
}

VqDeviceLabel* VqDeviceLabelsList::GetLabel(int n, Type type, Side side) const {
    const std::vector<VqDeviceLabel*> labels = GetLabels(type, side);
    return n >= 1 && n <= std::ssize(labels) ? labels[n - 1] : nullptr;
}

int VqDeviceLabelsList::GetLabelRank(const VqDeviceLabel& label, bool matchType, bool matchSide) const {
    int rank = 0;
    for (const auto& other : labels_) {
        if ((!matchType || other->GetType() == label.GetType()) && (!matchSide || other->side_ == label.side_)) ++rank;
        if (other.get() == &label) return rank;
    }
    return -1;
}

VqDeviceLabel* VqDeviceLabelsList::FindLabel(const VqTerminal& terminal) const {
    const auto found = std::ranges::find(labels_, &terminal, [](const auto& label) { return label->terminal_; });
    return found == labels_.end() ? nullptr : found->get();
}

VqDeviceLabelsList::Place VqDeviceLabelsList::PlaceOf(const VqDeviceLabel& label) const {
    const VqTerminal& terminal = *label.terminal_;
    return {GetDevice()->GetObjectIndex(terminal.GetElement()), terminal.GetIndex(), label.GetType()};
}

VqTerminal* VqDeviceLabelsList::TerminalAt(const Place& place) const {
    const ktDevice* circuit = GetDevice();
    const auto* element = circuit ? dynamic_cast<const VqElement*>(circuit->GetObjectAt(place.object)) : nullptr;
    if (element && place.type == Type::kPort) return element->GetPort(place.index);
    if (element && place.type == Type::kContact) return element->GetContact(place.index);
    return nullptr;
}

// Changes

void VqDeviceLabelsList::AddLabel(VqTerminal& terminal, const KTString& text, Side side) {
    const ktChange change(*this);
    RemoveLabel(terminal);
    labels_.emplace_back(new VqDeviceLabel(*this, terminal, text, side));
    GetEventNode().ListenTo(terminal.GetEventNode(), KTEVT_DELETING);
}

void VqDeviceLabelsList::RemoveLabel(const VqTerminal& terminal) {
    const VqDeviceLabel* label = FindLabel(terminal);
    if (!label) return;
    const ktChange change(*this);
    GetEventNode().RemoveSource(label->terminal_->GetEventNode());
    std::erase_if(labels_, [label](const auto& each) { return each.get() == label; });
}

void VqDeviceLabelsList::RemoveAll() {
    GetEventNode().RemoveAllSources(KTEVT_DELETING);
    labels_.clear();
}

void VqDeviceLabelsList::OnEvent(ktEvent& event, int datum) {
    if (event.id != KTEVT_DELETING) return ktAppObject::OnEvent(event, datum);
    // Before the notification, since the terminal is half gone and no listener must meet it.
    std::erase_if(labels_, [&](const auto& label) { return label->terminalEvents_ == event.data1; });
    const ktChange change(*this);
}

void VqDeviceLabelsList::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppObject::CopyFrom(source, map);
    const auto& other = static_cast<const VqDeviceLabelsList&>(source);
    const Silence silence(*this);
    RemoveAll();
    for (const auto& label : other.labels_) {
        VqTerminal* terminal = TerminalAt(other.PlaceOf(*label));
        if (!terminal) return CodeError("VqDeviceLabelsList::operator= : can not find VqPort!\n", __FILE__, __LINE__);
        AddLabel(*terminal, label->text_, label->GetSide());
    }
}

// The record

namespace {

struct LabelLine {
    int object = 0;
    int index = 0;
    VqDeviceLabel::Type type{};
    VqDeviceLabel::Side side{};
    KTString text;
};

constexpr ktRecordLine kLabelLine("idxObj idxPortOrContact labelType labelSide labelText", &LabelLine::object,
                                  &LabelLine::index, &LabelLine::type, &LabelLine::side, &LabelLine::text);

bool RefuseLabel(const KTString& line) {
    return ktRefuseLine("Invalid label parameters of VqDeviceLabelsList in line\n   %s\n", line.Chars());
}

}  // namespace

bool VqDeviceLabelsList::WriteContent(FBuff& out) {
    for (const auto& label : labels_) {
        const Place place = PlaceOf(*label);
        kLabelLine.Write(out, LabelLine{place.object, place.index, place.type, label->GetSide(), label->text_});
    }
    return true;
}

bool VqDeviceLabelsList::ReadContent(TextBlock& in) {
    const Silence silence(*this);
    RemoveAll();
    if (in.IsBeforeVersion(1, 1)) {
        return ReadOldLabels(in.gets(), Type::kContact, Side::kLeft) &&
               ReadOldLabels(in.gets(), Type::kPort, Side::kLeft) &&
               ReadOldLabels(in.gets(), Type::kPort, Side::kRight);
    }
    while (!in.EOB())
        if (!ReadLabel(Trimmed(in.gets()))) return false;
    return true;
}

bool VqDeviceLabelsList::ReadLabel(const KTString& line) {
    LabelLine label;
    if (!kLabelLine.ParseWhole(line, label, nullptr))
        return ktRefuseLine("Expected %d label parameters in line\n   %s\n", 5, line.Chars());
    VqTerminal* terminal = TerminalAt({label.object, label.index, label.type});
    if (!terminal) return RefuseLabel(line);
    AddLabel(*terminal, label.text, label.side);
    return true;
}

/// A count, and then "[object,index]" for each label.
bool VqDeviceLabelsList::ReadOldLabels(const KTString& line, Type type, Side side) {
    const char* rest = line.Chars();
    int count = 0, length = 0;
    if (ktScan(rest, "%d%n", &count, &length) != 1)
        return ktRefuseLine("Invalid label parameters of %s in line:\n%s\n", getClassName(), line.Chars());

    for (; count > 0; --count) {
        rest += std::exchange(length, 0);
        Place place{.type = type};
        ktScan(rest, " [%d ,%d ]%n", &place.object, &place.index, &length);
        VqTerminal* terminal = length > 0 ? TerminalAt(place) : nullptr;
        if (!terminal) return RefuseLabel(line);
        AddLabel(*terminal, "", side);
    }
    return true;
}

// Commands

void VqDeviceLabelsList::Toggle(const Place& place) {
    VqTerminal* terminal = TerminalAt(place);
    if (!terminal)
        return error.set("object %d has no %s %d\n", place.object, place.type == Type::kPort ? "port" : "contact",
                         place.index);
    if (FindLabel(*terminal)) return RemoveLabel(*terminal);

    const auto* port = dynamic_cast<const VqPort*>(terminal);
    AddLabel(*terminal, "", port && !port->IsLHS() ? Side::kRight : Side::kLeft);
}

void VqDeviceLabelsList::OnPublish() {
    ktAppObject::OnPublish();
    for (int i = 0; i < std::ssize(labels_); ++i) PublishVar("label" + numtoA(i + 1), *labels_[i], "label");
    PublishCommand(
        "setportlabel",
        [this](int object, int port) {
            Toggle({object, port, Type::kPort});
        },
        "( idxObj, idxPort ): add a port label to the device");
    PublishCommand(
        "setcontactlabel",
        [this](int object, int contact) {
            Toggle({object, contact, Type::kContact});
        },
        "( idxObj, idxContact ): add a contact label to the device");
}
