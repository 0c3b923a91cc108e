#pragma once

#include <gmock/gmock.h>

#include "common/parameters/ktnamespace.h"

/// Adds a variable, which the scope owns.
inline ktNamedVariable* Define(ktNameSpace& scope, const KTString& name, const KTString& valueOrExpression) {
    auto* variable = new ktNamedVariable(&scope);
    EXPECT_TRUE(variable->SetName(name)) << name;
    variable->SetValueOrExpression(valueOrExpression);
    return variable;
}
