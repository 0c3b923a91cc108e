#pragma once

#include <memory>

class CLSection;
class VqElement;
class VqSection;

/// The engine's counterpart of a section, with the present values of its parameters. Null, with the reason in `error`,
/// when a formula cannot be evaluated or the engine has no such section.
std::unique_ptr<CLSection> MakeEngineSection(VqSection& section);

/// For messages: the name of its class without the prefix, such as "Facet".
const char* KindName(const VqElement& element);
