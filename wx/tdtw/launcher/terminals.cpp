#include "wx/tdtw/launcher/terminals.h"

#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqport.h"

const VqPort* ResolvePort(const VqPort* port) {
    while (const auto* reference = dynamic_cast<const VqPortRef*>(port)) port = reference->GetTargetPort();
    return port;
}

const VqContact* ResolveContact(const VqContactBase* contact) {
    while (const auto* reference = dynamic_cast<const VqContactRef*>(contact)) contact = reference->GetTargetContact();
    return dynamic_cast<const VqContact*>(contact);
}

const VqPort* FindLinkedPort(const VqPort& port) {
    for (const VqPort* level = &port; level; level = level->GetPortRef()) {
        if (const VqPort* linked = level->GetLinkedPort()) return ResolvePort(linked);
    }
    return nullptr;
}
