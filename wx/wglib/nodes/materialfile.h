#pragma once

#include "common/text/ktstring.h"

class ktProjectNode;
class wgMaterbaseRef;

/// The material database that a node names; an empty name gives none. A relative name counts from the folder of the
/// node's project, or without one from the working folder. With a failure in `error` the result awaits a sound file.
wgMaterbaseRef wgOpenNodeMaterbase(const ktProjectNode& node, const KTString& fileName);

/// Makes a warning of the pending error, unless it is a request to stop or an internal fault.
void wgDowngradeError();
