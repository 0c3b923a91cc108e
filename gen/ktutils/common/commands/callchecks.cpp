#include "common/commands/callchecks.h"

#include "common/errors/kterror.h"
#include "common/text/excerpt.h"

void ktRefuseCall(TextView reason) {
    if (error) return;
    error.set("%s\n", Excerpt(reason).Chars());
    error.code = kErrorRefusedCall;
}

bool ktCheckCount(const KTCommandArgList& call, int least, int most) {
    if (call.nargs() < least) ktRefuseCall("insufficient arguments");
    if (call.nargs() > most) ktRefuseCall("too many arguments");
    return !error;
}
