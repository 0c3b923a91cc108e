#pragma once

#include "common/parameters/ktparameter.h"

class KTObject;

/// False when a published parameter of the object, or of a part of it, holds a formula that cannot be evaluated.
/// Then `error` names the parameter and `ownerName`.
bool CheckFormulas(KTObject& object, const KTString& ownerName);
