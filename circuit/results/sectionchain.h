#pragma once

#include <span>
#include <vector>

#include "wx/tdtw/states/zprofiles.h"

class VqSection;

/// The sections in the order in which light passes them, from left to right; joins between them are passed through.
/// They must form one line or one ring, without branches. Else the chain is empty, with the reason in `error`.
std::vector<SelectedSection> GetSelectedSectionChain(std::span<const VqSection* const> selected);
