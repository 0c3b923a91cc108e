/*
 * Draws a wire between two contacts and keeps its resistance and the two places where it joins
 * them. Reposition derives the whole route from the contacts and these two fractions, so reading
 * and copying both end by having the route renewed. The fractions and the resistance are separate
 * record lines, which lets GetDiffScript compare the fractions alone and lets ReadContent say
 * which line it refuses.
 */
#include "circuit/elements/vqwire.h"

#include "circuit/elements/vqelement.h"
#include "common/commands/statement.h"
#include "common/geometry/vectors.h"
#include "common/records/recordline.h"
#include "editor/objects/diffscript.h"

KT_IMPLEMENT_CLASS(VqWire, ktAppPlacedObject)

namespace {

constexpr ktRecordLine kPositions("wireConn1Posn wireConn2Posn", &VqWire::wireconn1posn, &VqWire::wireconn2posn);
constexpr ktRecordLine kResistance("wireR[ohm]", &VqWire::wireR);

/// Where a wire that joins the contact at that fraction of its length is drawn to begin.
ktPlanPoint ConnectionPoint(const VqContactBase& contact, double fraction) {
    const auto [dz, dx] = contact.GetDirection();
    // (dx, -dz) is the facing direction turned by a quarter, so it runs along the contact: one
    // that faces (0, 1) is followed along (1, 0).
    return ktGetPointAlong(contact.GetPosition(), {dx, -dz}, contact.GetSymbolShift(fraction));
}

}  // namespace

int VqWire::GetContactWireEnd(const VqContactBase& contact) const {
    return GetContact(1) == &contact ? 1 : GetContact(2) == &contact ? 2 : 0;
}

void VqWire::Reposition() {
    // The route needs both contacts, and the lean needs the element of the first.
    if (!IsAttached()) return;
    const ktPlanPoint from = ConnectionPoint(*GetContact(1), wireconn1posn),
                      to = ConnectionPoint(*GetContact(2), wireconn2posn);
    const ktPlanPoint out1 = GetContact(1)->GetDirection(), out2 = GetContact(2)->GetDirection();

    // Each stub leans towards the other end, along its contact.
    const VqElement& section = *GetContact(1)->GetElement();
    // With up to four contacts the lean is a tenth of the symbol length; with eight it is a
    // twentieth, as the contacts stand closer.
    const double lean = 0.4 * section.GetSymbolLength() / std::max(section.GetNumContacts(), 4);
    const auto stubEnd = [&](const ktPlanPoint& start, const ktPlanPoint& out, double sideways) {
        // Only the axis across the facing direction counts. If both contacts face (0, 1) and `to`
        // has the larger x, this is (1, 0) for both stubs, and the negative lean brings the second
        // one back towards the first.
        const ktPlanPoint onwards(std::abs(out.y) * (from.x < to.x ? 1 : -1),
                                  std::abs(out.x) * (from.y < to.y ? 1 : -1));
        return ktGetPointAlong(ktGetPointAlong(start, out, kStubLength), onwards, sideways);
    };
    constexpr double kTop = VqContactBase::kSymbolHeight;
    SetRoute(ktGetMidpoint(from, to), {ktGetPointAlong(from, out1, kTop), stubEnd(from, out1, lean),
                                       stubEnd(to, out2, -lean), ktGetPointAlong(to, out2, kTop)});
}

bool VqWire::IsTaken(const VqTerminal& terminal) const {
    // Until the first end is chosen no contact is taken. After that, those already wired to it
    // are, which keeps a pair from getting two wires.
    return GetContact(1) && GetContact(1)->IsWiredTo(static_cast<const VqContactBase&>(terminal));
}

void VqWire::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqConnection::CopyFrom(source, map);
    CopyLines(*this, source, kPositions, kResistance);
    Reroute();
}

KTString VqWire::GetDiffScript(ktAppObject& edited, const ktCopyMap&) {
    // A change of resistance alone needs no refresh, since it does not move the drawing. The
    // command runs Reposition.
    return kPositions.AreEqual(*this, static_cast<const VqWire&>(edited))
               ? ""
               : ktScriptLine(Call(GetPath(), "refreshwire"));
}

bool VqWire::WriteContent(FBuff& out) {
    return WriteName(out) && WritePlace(out) && WriteLines(out, *this, kPositions, kResistance);
}

bool VqWire::ReadContent(TextBlock& in) {
    if (!ReadName(in) || !ReadPlace(in)) return false;
    if (!kPositions.Read(in, *this))
        return ktRefuseLine("Invalid contact connection position parameters: %s\nrequired format: %s\n",
                            in.getLastLine(), kPositions.Comment());
    if (!kResistance.Read(in, *this))
        return ktRefuseLine("Invalid wire resistance: %s\nrequired format: %s\n", in.getLastLine(),
                            kResistance.Comment());
    Reroute();
    return true;
}

void VqWire::OnPublish() {
    ktAppObject::OnPublish();
    PublishName(GetTypeName());
    PublishVar("wireconn1posn", wireconn1posn, "position of wire connection on first contact, from LHS of contact");
    PublishVar("wireconn2posn", wireconn2posn, "position of wire connection on second contact, from LHS of contact");
    PublishVar("wireR", wireR, "resistance of wire [ohm]");
    PublishPlaceCommands();
    PublishCommand("refreshwire", &VqWire::Reposition, "(): refresh the wire");
}
