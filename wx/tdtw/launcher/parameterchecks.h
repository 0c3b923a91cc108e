#pragma once

#include <initializer_list>

class VqElement;

/// False, with the reason in `error`, unless all lie between 0 and 1.
bool CheckShares(const VqElement& element, std::initializer_list<double> shares);
