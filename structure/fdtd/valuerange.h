#pragma once

#include "common/parameters/ktparameter.h"
#include "editor/objects/ktappobject.h"

/// Where a number must lie to have a meaning.
enum class ktValueRange { kAny, kPositive, kNotNegative };

/// Such as "must be greater than 0"; empty for a number in the range.
KTString ktFindRangeFault(ktValueRange range, double number);

/// For SetParam: assigns, and takes that back with a message when it brings the number out of its range. An expression
/// that cannot be evaluated yet stays.
template <class T>
void ktAssignInRange(ktAppObject& owner, const char* name, ktParameter<T>& number, ktValueRange range, auto assign) {
    const ktParameter<T> before = number;
    owner.StartChange();
    assign();
    const bool canTell = !error && number != before && number.GetFault().Empty();
    const KTString fault = canTell ? ktFindRangeFault(range, number.GetValue()) : "";
    if (!fault.Empty()) {
        number = before;
        error.set("The %s in the %s %s.\n", name, owner.GetTypeName(), fault.Chars());
    }
    owner.FinishChange();
}

/// For readers: a constant out of its range is reported and replaced by what was there before. An expression stays,
/// since its variables may yet change.
template <class T>
void ktKeepInRange(const char* name, ktParameter<T>& number, ktValueRange range, const ktParameter<T>& before) {
    const KTString fault = number.IsValue() ? ktFindRangeFault(range, number.GetValue()) : "";
    if (fault.Empty()) return;
    wlprintf("Invalid %s: %s\n   it %s\n   reverting to %s\n", name, number.GetExpression().Chars(), fault.Chars(),
             before.GetExpression().Chars());
    number = before;
}
