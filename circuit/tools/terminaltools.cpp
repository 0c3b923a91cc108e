/*
 * Places what hangs on terminals: links, wires, sources, drives, monitors and labels. The shared
 * base finds ports and contacts under the pointer; each tool's FindTarget says which of them it
 * can use, and both the cursor while moving and the click rely on that one answer. On a click,
 * TakeTarget turns the target into a call, which Place runs. Links and wires need two clicks, so
 * their first one only stores an end and yields an empty call.
 */
#include "circuit/tools/terminaltools.h"

#include "circuit/blocks/vqdevicelabels.h"
#include "circuit/document/vqdevice.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqport.h"
#include "circuit/passives/vqsection.h"
#include "common/commands/statement.h"
#include "common/geometry/vectors.h"
#include "editor/frame/kteditorframe.h"

namespace {

using Point = PointT<double>;

struct AttachmentNames {
    const char* command;
    const char* waitingCursor;
    const char* foundCursor;
};

// The one place that ties a kind to its command and cursors; a new kind needs a case here, or it
// gets null pointers.
AttachmentNames NamesOf(uiVqAttachmentPlacementEditor::Kind kind) {
    using Tool = uiVqAttachmentPlacementEditor;
    switch (kind) {
        case Tool::kOptoSource:
            return {"addoptosource", "IDC_Vq_opto_source_port_waiting", "IDC_Vq_opto_source_port_found"};
        case Tool::kCurrDrive:
            return {"addcurrdrive", "IDC_Vq_curr_drive_contact_waiting", "IDC_Vq_curr_drive_contact_found"};
        case Tool::kVoltDrive:
            return {"addvoltdrive", "IDC_Vq_volt_drive_contact_waiting", "IDC_Vq_volt_drive_contact_found"};
        case Tool::kMonitor: return {"addmonitor", "IDC_Vq_monitor_port_waiting", "IDC_Vq_monitor_port_found"};
    }
    return {};
}

constexpr char kPortIsLinked[] = "This port already has a link.";

/// The terminal if it is a port and lies under the point, else null.
const VqPort* PortIfHit(const VqTerminal* terminal, const Point& point) {
    // The cast gives null both for a null terminal and for a contact, so callers need not test
    // either.
    const auto* port = dynamic_cast<const VqPort*>(terminal);
    return port && ktGetDistance(port->GetPosition(), point) <= VqPort::kHitRadius ? port : nullptr;
}

}  // namespace

// uiVqTerminalPlacementEditor

const VqObject* uiVqTerminalPlacementEditor::FindObjectAt(const Point& point) const {
    // Null when nothing is hit, and also when the object found is not a VqObject.
    uiObjRef found;
    return getCanvas().FindObject(found, point) ? dynamic_cast<VqObject*>(found.object->getPrjObject()) : nullptr;
}

const VqPort* uiVqTerminalPlacementEditor::SearchPort(const Point& point) const {
    // The canvas may report an attachment drawn at a port instead of the element, so its ends are
    // searched as well. The first port within the radius wins, not the nearest.
    const VqObject* object = FindObjectAt(point);
    if (const auto* element = dynamic_cast<const VqElement*>(object)) {
        for (const auto& port : element->GetPorts())
            if (PortIfHit(port.get(), point)) return port.get();
    } else if (const auto* attachment = dynamic_cast<const VqAttachment*>(object)) {
        for (const VqTerminal* end : attachment->GetEnds())
            if (const VqPort* port = PortIfHit(end, point)) return port;
    }
    return nullptr;
}

const VqContactBase* uiVqTerminalPlacementEditor::SearchContact(const Point& point) const {
    const auto* element = dynamic_cast<const VqElement*>(FindObjectAt(point));
    if (!element) return nullptr;
    // Contacts are looked up in the element's own coordinates, so its placement must be undone
    // first. Unlike ports, contacts are not searched through an attachment.
    const auto [z, x] = element->GetPlacement().ToObj(point);
    return element->GetContact(element->GetContactIndexAt(z, x));
}

VqTerminalAddress uiVqTerminalPlacementEditor::AddressOf(const VqTerminal& terminal) const {
    // Indices instead of pointers, because the statements are text. They hold only until the
    // circuit changes.
    return {GetCircuit().GetObjectIndex(terminal.GetElement()), terminal.GetIndex()};
}

bool uiVqTerminalPlacementEditor::IsLabelled(const VqTerminal& terminal) const {
    return GetCircuit().GetLabelsList().FindLabel(terminal) != nullptr;
}

void uiVqTerminalPlacementEditor::ShowCursor(const VqTerminal* target, const wxPoint& pixel) {
    SetCursor(GetNamedCursor(GetCursorName(target)));
    UpdatePlacementCursor(pixel);
}

bool uiVqTerminalPlacementEditor::OnMoving(wxMouseEvent& event, Point& point) {
    // FindTarget may ask for the circuit, which must exist for that.
    if (GetFrame().GetDevice()) ShowCursor(FindTarget(point), event.GetPosition());
    return false;
}

bool uiVqTerminalPlacementEditor::Place(const wxPoint& pixel, Point point) {
    const VqTerminal* target = FindTarget(point);
    // The reason is asked for only when there is no target; DescribeTakenTerminal relies on this
    // and does not test again everything that FindTarget did.
    ShowStatus(target ? "" : DescribeTakenTerminal(point));
    if (!target) return false;
    // The order matters. TakeTarget moves a connection to its next stage, which the cursor then
    // shows, and the statement runs last because it may delete the tool. The waiting cursor
    // appears even though the pointer is still on the terminal, until the next move.
    const KTString call = TakeTarget(*target);
    ShowCursor(nullptr, pixel);
    if (!call.Empty()) Run(call);
    return true;
}

// Links and wires

std::optional<VqTerminalAddress> uiVqConnectionPlacementEditor::GetFirstEnd() const {
    // Any change to the circuit since the first click drops that end: its indices might by now
    // mean another terminal or none.
    return GetCircuit().GetChangeCount() == changeCountAtFirstEnd_ ? firstEnd_ : std::nullopt;
}

const char* uiVqConnectionPlacementEditor::GetCursorName(const VqTerminal* target) const {
    // The first index is the stage, the second whether there is a target. With one end held and
    // nothing under the pointer, a link shows [1][0], the waiting cursor for port 2.
    return cursorNames_[GetFirstEnd().has_value()][target != nullptr];
}

KTString uiVqConnectionPlacementEditor::TakeTarget(const VqTerminal& target) {
    const std::optional<VqTerminalAddress> first = GetFirstEnd();
    const VqTerminalAddress clicked = AddressOf(target);
    if (!first) {
        firstEnd_ = clicked;
        // Stored together with the end, as GetFirstEnd accepts the one only while the other still
        // matches.
        changeCountAtFirstEnd_ = GetCircuit().GetChangeCount();
        return "";
    }
    // first is a copy and outlives the reset. Since the end is given up before the statement runs,
    // the next click starts a new connection even if the statement fails.
    firstEnd_.reset();
    return Call("", command_, GetObjectLayer(), first->object, first->terminal, clicked.object, clicked.terminal);
}

uiVqLinkPlacementEditor::uiVqLinkPlacementEditor(VqEditorFrame& frame)
    : uiVqConnectionPlacementEditor(frame, "addlink",
                                    {{{"IDC_Vq_link_port1_waiting", "IDC_Vq_link_port1_found"},
                                      {"IDC_Vq_link_port2_waiting", "IDC_Vq_link_port2_found"}}}) {}

const VqTerminal* uiVqLinkPlacementEditor::FindTarget(const Point& point) const {
    const VqPort* port = SearchPort(point);
    if (!port || port->GetLink() || IsLabelled(*port)) return nullptr;
    const std::optional<VqTerminalAddress> first = GetFirstEnd();
    // Refuses the port already held, so that a link cannot join a port to itself. The lookup by
    // index is valid because GetFirstEnd has just ruled out changes.
    return first && GetCircuit().GetElementAt(first->object)->GetPort(first->terminal) == port ? nullptr : port;
}

const char* uiVqLinkPlacementEditor::DescribeTakenTerminal(const Point& point) const {
    const VqPort* port = SearchPort(point);
    // The label is tested first, as in this case the link does not matter. A click on the held
    // port itself gives no message.
    if (port && IsLabelled(*port)) return "A labelled port takes no link.";
    return port && port->GetLink() ? kPortIsLinked : "";
}

uiVqWirePlacementEditor::uiVqWirePlacementEditor(VqEditorFrame& frame)
    : uiVqConnectionPlacementEditor(frame, "addwire",
                                    {{{"IDC_Vq_wire_contact1_waiting", "IDC_Vq_wire_contact1_found"},
                                      {"IDC_Vq_wire_contact2_waiting", "IDC_Vq_wire_contact2_found"}}}) {}

const VqTerminal* uiVqWirePlacementEditor::FindTarget(const Point& point) const {
    const VqContactBase* contact = SearchContact(point);
    if (!contact || IsLabelled(*contact)) return nullptr;
    const std::optional<VqTerminalAddress> first = GetFirstEnd();
    const VqContactBase* held = first ? GetCircuit().GetElementAt(first->object)->GetContact(first->terminal) : nullptr;
    // Unlike a port with its one link, a contact that has wires can take more. Refused are the
    // held contact itself and one that it is already wired to.
    return held && (held == contact || held->IsWiredTo(*contact)) ? nullptr : contact;
}

// Sources, drives and monitors

const VqTerminal* uiVqAttachmentPlacementEditor::FindTarget(const Point& point) const {
    if (kind_ == kCurrDrive || kind_ == kVoltDrive) {
        const VqContactBase* contact = SearchContact(point);
        return contact && !contact->GetDrive() ? contact : nullptr;
    }
    const VqPort* port = SearchPort(point);
    if (!port) return nullptr;
    // A monitor only excludes a second monitor and may sit on a linked port, while an optical
    // source needs a port with neither source nor link.
    const bool isTaken = kind_ == kMonitor ? port->GetMonitor() != nullptr : port->GetOptoSource() || port->GetLink();
    return isTaken ? nullptr : port;
}

const char* uiVqAttachmentPlacementEditor::DescribeTakenTerminal(const Point& point) const {
    if (kind_ == kCurrDrive || kind_ == kVoltDrive)
        return SearchContact(point) ? "This contact already has a drive." : "";
    const VqPort* port = SearchPort(point);
    if (!port) return "";
    if (kind_ == kMonitor) return "This port already has a monitor.";
    // Only two causes remain for a source, so without a link it must be the other source.
    return port->GetLink() ? kPortIsLinked : "This port already has an optical source.";
}

const char* uiVqAttachmentPlacementEditor::GetCursorName(const VqTerminal* target) const {
    return target ? NamesOf(kind_).foundCursor : NamesOf(kind_).waitingCursor;
}

KTString uiVqAttachmentPlacementEditor::TakeTarget(const VqTerminal& target) {
    const auto [object, terminal] = AddressOf(target);
    return Call("", NamesOf(kind_).command, GetObjectLayer(), object, terminal);
}

// Labels

const VqTerminal* uiVqLabelPlacementEditor::FindTarget(const Point& point) const {
    const VqContactBase* contact = SearchContact(point);
    // Contacts of elements other than sections don't count as hits, so a port at the same spot can
    // still be taken.
    if (contact && !dynamic_cast<VqSection*>(contact->GetElement())) contact = nullptr;
    const VqPort* port = SearchPort(point);
    if (!port) return contact;
    // With both a contact and a port under the pointer the choice would be ambiguous, and neither
    // is taken. An existing label is no obstacle, so a labelled port can be clicked again.
    return contact || port->GetLink() ? nullptr : port;
}

const char* uiVqLabelPlacementEditor::GetCursorName(const VqTerminal* target) const {
    // Ports have a cursor for each side. The cast also fails for null, which leaves contact and no
    // target to the last line.
    if (const auto* port = dynamic_cast<const VqPort*>(target))
        return port->IsLHS() ? "IDC_Vq_label_lhs_port_found" : "IDC_Vq_label_rhs_port_found";
    return target ? "IDC_Vq_label_contact_found" : "IDC_Vq_label_waiting";
}

KTString uiVqLabelPlacementEditor::TakeTarget(const VqTerminal& target) {
    const auto [object, terminal] = AddressOf(target);
    // Ports and contacts are numbered separately, so the command must say which kind the index
    // means. The call goes to labelslist and, unlike those of the other tools here, passes no
    // layer.
    return Call("labelslist", dynamic_cast<const VqPort*>(&target) ? "setportlabel" : "setcontactlabel", object,
                terminal);
}
