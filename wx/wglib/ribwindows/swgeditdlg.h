#pragma once

#include "wx/wglib/panels/layereditor.h"

class wgSlabWG;

/// The dialog of a slab's layers and temperature, opened at a layer (from 1, the bottom) or with 0 at the top. Only OK
/// changes the slab, which then announces it; true in that case.
bool wgEditSlab(wxWindow* parent, wgSlabWG& slab, const wgMaterialContext& materials, int layer,
                ktNameSpace* nameSpace);
