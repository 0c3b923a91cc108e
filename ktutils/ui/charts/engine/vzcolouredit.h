#pragma once

#include "ui/charts/engine/vztypes.h"

class wxWindow;

/// Runs the toolkit's colour dialog, whose custom colours are kept from call to call. On OK it changes red, green
/// and blue, not the transparent flag, and answers true.
bool vzColourEdit(wxWindow* parent, vzColour& colour);
