#include "wx/wglib/modewindows/wgtrmatrix.h"

#include "common/commands/ktcommand.h"

KT_IMPLEMENT_CLASS(wgTRmatrix, KTObject)

void wgTRmatrix::OnPublish() {
    KTObject::OnPublish();
    PublishObj("lr", PublishContainerMatrix(lr), "lr[op][ip]: tranmission L->R (op=output mode, ip=input mode)",
               kReadOnly);
    PublishObj("ll", PublishContainerMatrix(ll), "ll[op][ip]: reflections L->L (op=output mode, ip=input mode)",
               kReadOnly);
    PublishObj("rl", PublishContainerMatrix(rl), "rl[op][ip]: tranmission R->L (op=output mode, ip=input mode)",
               kReadOnly);
    PublishObj("rr", PublishContainerMatrix(rr), "rr[op][ip]: reflections R->R (op=output mode, ip=input mode)",
               kReadOnly);
}
