#pragma once

#include <array>

/// The material at a point. The columns are the isotropic value and the components 33, 11, 22, 23, 12 and 13.
using FsMaterialTable = std::array<std::array<double, 7>, 4>;

enum FsMaterialRow : int { kIndexRow, kLossRow, kPermeabilityRow, kWeightRow };

/// Index and permeability are 1 on the diagonal; there is no loss and no weight.
inline constexpr FsMaterialTable kDefaultMaterialTable{{{1, 1, 1, 1}, {}, {1, 1, 1, 1}, {}}};
