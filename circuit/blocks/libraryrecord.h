#pragma once

// The lines that the records of a library and of its blocks have in common.

#include "common/text/ktstring.h"

class FBuff;
class KTObject;

/// False, with the reason in `error`, for a negative number.
bool VqCheckVersionNumber(double version);

void VqWriteVersionLine(FBuff& out, double version);
bool VqReadVersionLine(const FBuff& in, const KTObject& owner, double& version);

/// A name by which a PDAFlow design flow knows something; `what` is "foundry", "BB", "CS" or "CS flow".
void VqWriteFlowNameLine(FBuff& out, const char* what, const KTString& name);
bool VqReadFlowNameLine(const FBuff& in, const KTObject& owner, const char* what, KTString& name);
