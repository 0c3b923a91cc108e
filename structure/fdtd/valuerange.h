#pragma once

#include "common/commands/valuelimits.h"
#include "common/errors/kterror.h"
#include "common/parameters/ktparameter.h"

/// For readers: a constant out of its range is reported and replaced by what was there before. An expression stays,
/// since its variables may yet change.
template <class T>
void ktKeepInRange(const char* name, ktParameter<T>& number, const ktLimits& range, const ktParameter<T>& before) {
    if (!number.IsValue() || range.Admit(number.GetValue())) return;
    wlprintf("Invalid %s: %s\n   it must be %s\n   reverting to %s\n", name, number.GetExpression().Chars(),
             range.Describe().Chars(), before.GetExpression().Chars());
    number = before;
}
