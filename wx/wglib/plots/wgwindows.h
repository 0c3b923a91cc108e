#pragma once

// What the windows of waveguides and modes share.

#include "common/containers/list.h"
#include "common/objects/ktevents.h"
#include "common/text/ktstring.h"

class KTObject;
class RWGuide;
class uiLayer;
class wgSlabWG;
class wxWindow;
struct uiObjRef;

/// The path in a statement of a project node, of its document, or of its view or frame; anything else is an internal
/// fault. For a view that no variable names yet it is two lines: the first binds one, the second is its name.
KTString GetCmdName(const KTObject* object);
/// The path of a slab: that of the first slice of `rwg` that uses it or, when `rwg` is null, that of its own node.
KTString wgGetCmdName(const RWGuide* rwg, const wgSlabWG* swg);

// The positions, from 1, of selected canvas objects, such as "2,5".
KTString wgSelectedObjectList(const uiLayer& layer);
KTString wgObjRefIndexList(const List<uiObjRef>& references);

/// Closes the chart that `window` has opened before. The parent for the next one is `window` or, so that the chart
/// outlives it, the main window.
wxWindow* GetPlotParent(wxWindow* window, bool toTop);

/// Does nothing when the system's clipboard cannot be opened.
void CopyTextToClipboard(TextView text);

/// Announces that a project node or a document has changed. It may be null.
void wgRaisePropChanged(auto* object) {
    if (object) RaisePropChanged(object->getEventNode());
}

/// False when there is no window.
bool wgShowWindow(wxWindow* window, bool show);
