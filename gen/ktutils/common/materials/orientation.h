#pragma once

#include <optional>
#include <string_view>

#include "common/materials/materialdefinition.h"
#include "ktnr/matrices/ktmatrix.h"

/// How the axes of a crystal lie: "<XCUT>", "<YCUT>", "<ZCUT>" or three rows, "<(1 0 0) (0 1 0) (0 0 1)>".
struct CrystalOrientation {
    /// Removes an orientation from the front of the text. A failure is recorded in `error`.
    static std::optional<CrystalOrientation> Take(std::string_view& text);

    /// Turns the rows 1 to 3 of the table; the rows 4 to 6 stay.
    void Rotate(MaterialDefinition::CouplingTable& table) const;

    int cut = -1;  ///< A CrystalCut, or -1.
    Matrix<double> axes;
};
