#pragma once

#include "wx/wglib/panels/layereditor.h"

class FWGuide;

/// The dialog of a fibre's profile, wall and temperature. Only OK changes the fibre, which then announces it; true in
/// that case.
bool wgEditFibre(wxWindow* parent, FWGuide& fibre, const wgMaterialContext& materials);
