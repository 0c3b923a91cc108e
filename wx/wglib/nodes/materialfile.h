#pragma once

#include "common/text/ktstring.h"

class Materbase;
class ktEvent;
class ktEventListener;
class ktProjectNode;
class wgMaterbaseRef;

/// The material database that a node names; an empty name gives none. A relative name counts from the folder of the
/// node's project, or without one from the working folder. With a failure in `error` the result awaits a sound file.
wgMaterbaseRef wgOpenNodeMaterbase(const ktProjectNode& node, const KTString& fileName);

void wgListenForNewFolders(ktEventListener& listener);
/// The event has put the node, alone or with its project, into a folder, perhaps the same as before.
bool wgIsNewFolder(const ktEvent& event, const ktProjectNode& node);
/// There a relative name may lead to another file. Warns where that holds other materials than the node has had, or is
/// missing. Null unless the node's database is now another one.
wgMaterbaseRef wgFollowMaterialFile(const ktEvent& event, const ktProjectNode& node, const KTString& fileName,
                                    const Materbase* database);

/// Makes a warning of the pending error, unless it is a request to stop or an internal fault.
void wgDowngradeError();
