#include "wx/wglib/profiles/wgjointalignment.h"

#include "common/commands/valuelimits.h"
#include "common/numbers/ktnumeric.h"

KT_IMPLEMENT_CLASS(wgJointAlignment, KTObject)

void wgJointAlignment::OnPublish() {
    KTObject::OnPublish();
    Limit(xalign, kCentres, kHighEdges);
    Limit(yalign, kCentres, kHighEdges);
    ktPublishInRange(*this, "xalign", xalign, {0, 2}, "X alignment type: 0=Cntr,1=Left,2=Right");
    ktPublishInRange(*this, "yalign", yalign, {0, 2}, "Y alignment type: 0=Cntr,1=Bott,2=Top");
    PublishVar("xoff", xoff, "[um] X offset");
    PublishVar("yoff", yoff, "[um] Y offset");
}
