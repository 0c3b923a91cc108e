#pragma once

#include <initializer_list>
#include <string_view>
#include <vector>

class KTString;
class VqContact;
class VqElement;
class VqWGSection;

/// False, with the reason in `error`, unless all lie between 0 and 1.
bool CheckShares(const VqElement& element, std::initializer_list<double> shares);

/// By their published names: those that a run does not use as the contact is set.
std::vector<std::string_view> GetUnusedNumbers(const VqContact& contact);

/// Names in the warnings window what has been set and does nothing in a run. Both take the name that the section has
/// there.
void WarnOfIdleSettings(const VqContact& contact, const KTString& section);
void WarnOfIdleSettings(const VqWGSection& section, const KTString& name);
