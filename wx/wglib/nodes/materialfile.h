#pragma once

#include <optional>

#include "common/text/ktstring.h"

class ktProjectNode;
class wgMaterbaseRef;

/// Loads the material database that a node names; an empty name gives none. A relative name counts from the folder of
/// the node's project, or without one from the working folder. Nothing, with the reason in `error`, when it fails.
std::optional<wgMaterbaseRef> wgLoadNodeMaterbase(const ktProjectNode& node, const KTString& fileName);

/// Makes a warning of the pending error, unless it is a request to stop or an internal fault.
void wgDowngradeError();
