#pragma once

#include "wx/wglib/panels/layereditor.h"

class RWGuide;

/// The dialog of a rib's slices, walls and temperature, opened at a slice (from 1). Only OK changes the guide, which
/// then announces it; true in that case. A slab node that is edited from the dialog changes at once.
bool wgEditRib(wxWindow* parent, RWGuide& guide, const wgMaterialContext& materials, int slice);
