#include "common/commands/callchecks.h"

#include "common/errors/kterror.h"
#include "common/text/excerpt.h"
#include "common/text/numbertext.h"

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

bool ktCheckIndex(TextView kind, int index, int count) {
    const KTString name(kind);
    const char* extent = count > 1 ? "only 1 to " : count == 1 ? "only " : "nor any other";
    if (index < 1 || index > count)
        ktRefuseCall(ktFormat("there is no %s %d, %s", name.Chars(), index, extent) + (count > 0 ? numtoA(count) : ""));
    return !error;
}

bool ktCheckArgument(TextView name, double value, const ktLimits& limits) {
    if (!limits.Admit(value))
        ktRefuseCall(KTString(name) + " must be " + limits.Describe() + ktFormat(", not %g", value));
    return !error;
}
