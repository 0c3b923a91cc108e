#include "circuit/elements/vqattachment.h"

#include <algorithm>

#include "circuit/document/vqdevice.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqelement.h"
#include "circuit/elements/vqport.h"
#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "common/records/recordline.h"
#include "common/text/numbertext.h"
#include "editor/objects/ktclipboard.h"

namespace {

/// A statement that names a position with six decimals still names the same one.
constexpr double kPositionTolerance = 1e-6;

}  // namespace

VqAttachment::~VqAttachment() {
    Detach();
}

// Its ends

bool VqAttachment::IsAttached() const {
    return std::ranges::count(GetEnds(), nullptr) == 0;
}

void VqAttachment::SetEnd(int end, VqTerminal* terminal) {
    if (VqTerminal* old = std::exchange(ends_[end], terminal))
        old->attachments_.erase(std::ranges::find(old->attachments_, this));
    if (terminal) terminal->attachments_.push_back(this);
}

void VqAttachment::Detach() {
    for (int end = 0; end < numEnds_; ++end) SetEnd(end, nullptr);
}

VqTerminal* VqAttachment::TerminalOf(VqElement& element, int index) const {
    if (terminals_ == Terminals::kPorts) return element.GetPort(index);
    return element.GetContact(index);
}

VqTerminal* VqAttachment::RecoverTerminal(VqElement& element, int index) const {
    if (terminals_ == Terminals::kPorts) return element.RecoverPort(index);
    return element.RecoverContact(index);
}

std::optional<VqAttachment::Refusal> VqAttachment::TryAttach(std::span<const VqTerminalAddress> addresses,
                                                             TerminalFinder find) {
    Detach();
    const VqDevice* circuit = GetCircuit();
    for (int end = 0; end < numEnds_; ++end) {
        VqElement* element = circuit ? circuit->GetElementAt(addresses[end].object) : nullptr;
        VqTerminal* terminal = element ? (this->*find)(*element, addresses[end].terminal) : nullptr;
        if (!terminal || IsTaken(*terminal)) {
            Detach();
            return Refusal{terminal ? Refusal::kTaken : element ? Refusal::kNoTerminal : Refusal::kNoElement, end};
        }
        SetEnd(end, terminal);
    }
    Reposition();
    return std::nullopt;
}

bool VqAttachment::AttachAt(std::span<const VqTerminalAddress> addresses) {
    const std::optional<Refusal> refusal = TryAttach(addresses, &VqAttachment::TerminalOf);
    if (!refusal) return true;
    const auto [object, terminal] = addresses[refusal->end];
    error.set("Can not add the %s: ", GetTypeName());
    if (refusal->reason == Refusal::kNoElement) {
        error.set("object %d is not an element of the circuit\n", object);
        return false;
    }
    const KTString element = GetCircuit()->GetElementAt(object)->GetName();
    if (refusal->reason == Refusal::kNoTerminal)
        error.set("\"%s\" has no %s %d\n", element.Chars(), TerminalWord(), terminal);
    else
        error.set("%s %d of \"%s\" has such a %s already\n", TerminalWord(), terminal, element.Chars(), GetKindName());
    return false;
}

// Its position

ktPlanPoint VqAttachment::GetHomePosition() const {
    return ktGetMidpoint(GetEnds().front()->GetPosition(), GetEnds().back()->GetPosition());
}

bool VqAttachment::IsAtHomePosition(double z, double x) const {
    if (!IsAttached()) return false;
    const auto [dz, dx] = ktGetVector(GetHomePosition(), {z, x});
    return std::abs(dz) < kPositionTolerance && std::abs(dx) < kPositionTolerance;
}

void VqAttachment::PublishPlaceCommands() {
    const auto move = [this](double z, double x) {
        if (IsAtHomePosition(z, x))
            SetPositionZX(z, x);
        else
            error.set("Can not set the new position of the %s!\n", GetTypeName());
    };
    PublishCommand("setposition", move, ktFormat("( z, x ): move the %s to the specified position", GetKindName()));
    PublishLayerCommands(GetKindName());
}

// Copies

void VqAttachment::CopyToClipboard() {
    const ktCopyMap* group = ktGetClipboard().GetGroupMap();
    const auto isCopiedToo = [&](const VqTerminal* end) { return group && end && group->Holds(end->GetElement()); };
    if (std::ranges::all_of(GetEnds(), isCopiedToo)) return VqObject::CopyToClipboard();

    const KTString text = ktFormat("A selected %s is connected to an unselected element. The %s %s be copied.",
                                   GetKindName(), GetKindName(), IsKindOf("VqWire") ? "cannot" : "can not");
    if (onNotCopied)
        onNotCopied("Copying " + Capitalize(GetKindName()), text);
    else
        wlprintf("%s\n", text.Chars());
}

void VqAttachment::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqObject::CopyFrom(source, map);
    for (int end = 0; end < numEnds_; ++end) {
        const VqTerminal* original = static_cast<const VqAttachment&>(source).ends_[end];
        SetEnd(end, original ? TerminalOf(*map.Map(original->GetElement()), original->GetIndex()) : nullptr);
    }
    Reposition();
}

void VqAttachment::OnPaste(ktDevice& circuit) {
    VqObject::OnPaste(circuit);
    if (numEnds_ == 1) SetName("");  // a wire keeps its name
    Reposition();
}

// Its record

KTString VqAttachment::EndsComment() const {
    const char* word = TerminalWord();
    return numEnds_ == 1 ? ktFormat("// idxobj idx%s", word) : ktFormat("// idxobj1 idx%s1 idxobj2 idx%s2", word, word);
}

bool VqAttachment::WritePlace(FBuff& out) const {
    const VqDevice* circuit = GetCircuit();
    KTString line;
    for (const VqTerminal* end : GetEnds()) {
        const int object = circuit && end ? circuit->GetObjectIndex(end->GetElement()) : -1;
        line += numtoA(object) + " " + numtoA(end ? end->GetIndex() : 0) + " ";
    }
    WriteLayerIndex(out);
    out.Append(line + EndsComment() + "\n");
    return true;
}

bool VqAttachment::ReadPlace(TextBlock& in) {
    if (!ReadLayerIndex(in)) return false;
    std::vector<VqTerminalAddress> addresses(numEnds_);
    KTString line = ktNextRecordLine(in);
    const bool complete = std::ranges::all_of(addresses, [&](VqTerminalAddress& end) {
        return ktRecordField::Take(end.object, line) && ktRecordField::Take(end.terminal, line);
    });
    if (!complete || !ktIsEndOfLine(line))
        return ktRefuseLine("Invalid %s parameters in line:\n   %s   required format%s: %s\n", getClassName(),
                            in.getLastLine(), numEnds_ == 1 ? "" : " ", EndsComment().Chars());

    const std::optional<Refusal> refusal = TryAttach(addresses, &VqAttachment::RecoverTerminal);
    if (!refusal) {
        WarnOfLostTerminals();
        return true;
    }
    const char* which = numEnds_ == 1 ? "" : refusal->end == 0 ? "first " : "second ";
    const bool lacksElement = refusal->reason == Refusal::kNoElement;
    const auto [object, terminal] = addresses[refusal->end];
    return ktRefuseLine("Invalid %s%s index: %d\n   of %s parameters in line:\n   %s", which,
                        lacksElement ? "element" : TerminalWord(), lacksElement ? object : terminal, getClassName(),
                        in.getLastLine());
}

void VqAttachment::WarnOfLostTerminals() const {
    const KTString name = GetName().Empty() ? KTString() : ktFormat(" \"%s\"", GetName().Chars());
    for (const VqTerminal* end : GetEnds())
        if (end->IsLost())
            wlprintf(
                "The building block of \"%s\" has lost its %s %d. The %s%s stays there, and keeps the circuit from "
                "running.\n",
                end->GetElement()->GetName().Chars(), TerminalWord(), end->GetIndex(), GetTypeName(), name.Chars());
}

// VqConnection

void VqConnection::SetRoute(const ktPlanPoint& position, const Route& route) {
    const ktChange change(*this);
    SetPositionZX(position.x, position.y);
    route_ = route;
}

ktPlanRect VqConnection::GetBoundingRect() const {
    if (!IsAttached()) return {};
    ktPlanRect rect = ktGetPointRect(ktGetVector(GetPosition(), route_.front()));
    for (const ktPlanPoint& point : route_) ktAccumulatePoint(rect, ktGetVector(GetPosition(), point));
    return rect;
}
