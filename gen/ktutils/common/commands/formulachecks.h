#pragma once

#include <span>
#include <string_view>

class KTObject;
class KTString;

/// False when a parameter that the object publishes is blank without a meaning, or holds a formula that cannot be
/// evaluated. Then `error` names the parameter and `ownerName`. Those in `unused` are passed over, those in
/// `noneWhenBlank` when they are blank, and so are those of other objects that it publishes.
bool CheckFormulas(KTObject& object, const KTString& ownerName, std::span<const std::string_view> unused = {},
                   std::span<const std::string_view> noneWhenBlank = {});
