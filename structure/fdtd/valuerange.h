#pragma once

#include "common/parameters/ktparameter.h"
#include "editor/objects/ktappobject.h"

/// Where a number must lie to have a meaning.
enum class ktValueRange { kAny, kPositive, kNotNegative };

bool ktIsInRange(double number, ktValueRange range);
/// Such as "greater than 0"; empty for kAny.
const char* ktDescribeRange(ktValueRange range);

/// For SetParam: assigns, and takes that back with a message when it brings the number out of its range. An expression
/// that cannot be evaluated yet stays.
template <class T>
void ktAssignInRange(ktAppObject& owner, const char* name, ktParameter<T>& number, ktValueRange range, auto assign) {
    const ktParameter<T> before = number;
    owner.StartChange();
    assign();
    if (!error && number != before && number.GetFault().Empty() && !ktIsInRange(number.GetValue(), range)) {
        number = before;
        error.set("The %s in the %s must be %s.\n", name, owner.GetTypeName(), ktDescribeRange(range));
    }
    owner.FinishChange();
}

/// For readers: a constant out of its range is reported and replaced by what was there before. An expression stays,
/// since its variables may yet change.
template <class T>
void ktKeepInRange(const char* name, ktParameter<T>& number, ktValueRange range, const ktParameter<T>& before) {
    if (!number.IsValue() || ktIsInRange(number.GetValue(), range)) return;
    wlprintf("Invalid %s: %s\n   it must be %s\n   reverting to %s\n", name, number.GetExpression().Chars(),
             ktDescribeRange(range), before.GetExpression().Chars());
    number = before;
}
