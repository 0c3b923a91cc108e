#pragma once

// Looking through building blocks, whose ports and contacts stand for those of the circuit inside.

class VqContact;
class VqContactBase;
class VqPort;

/// The port of a section or join that this one is or stands for; null for null, and when it stands for none.
const VqPort* ResolvePort(const VqPort* port);
/// The same for a contact.
const VqContact* ResolveContact(const VqContactBase* contact);
/// The port of a section or join that this one is linked to, be it by a link of a block around it; null for none.
const VqPort* FindLinkedPort(const VqPort& port);
