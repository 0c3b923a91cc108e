#include "circuit/elements/vqlink.h"

#include "common/geometry/vectors.h"

KT_IMPLEMENT_CLASS(VqLink, ktAppPlacedObject)

void VqLink::Reposition() {
    if (!IsAttached()) return;
    const auto stubEnd = [](const VqPort* port) {
        return ktGetPointAlong(port->GetPosition(), port->GetDirection(), kStubLength);
    };
    SetRoute(GetHomePosition(),
             {GetPort(1)->GetPosition(), stubEnd(GetPort(1)), stubEnd(GetPort(2)), GetPort(2)->GetPosition()});
}

bool VqLink::IsTaken(const VqTerminal& terminal) const {
    return static_cast<const VqPort&>(terminal).GetLink();
}

void VqLink::OnPublish() {
    ktAppObject::OnPublish();
    PublishPlaceCommands();
}
