#include "common/commands/ktcommandbase.h"

KTCommandBase::~KTCommandBase() {
    while (!gvars_.empty()) TakeGvar(KTString(gvars_.begin()->first));
}
