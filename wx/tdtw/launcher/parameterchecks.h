#pragma once

#include <initializer_list>

class KTObject;
class KTString;
class VqElement;

/// False when a parameter that the object publishes holds a formula that cannot be evaluated. Then `error` names the
/// parameter and `ownerName`.
bool CheckFormulas(KTObject& object, const KTString& ownerName);
/// False, with the reason in `error`, unless all lie between 0 and 1.
bool CheckShares(const VqElement& element, std::initializer_list<double> shares);
