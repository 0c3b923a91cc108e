#pragma once

#include <vector>

#include "common/expressions/ktfuncparser.h"

namespace formula {

/// The functions that every parser starts with.
template <class T>
std::vector<FuncDataEltT<T>> BuiltInFunctions();

/// The body of pow and of the operator **.
template <class T>
T Power(const ParListT<T>& arguments);

}  // namespace formula
