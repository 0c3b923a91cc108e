#pragma once

// The labels of an instrument's choice rows stand for the codes from 1 on.

#include <array>

#include "editor/sheets/rowrules.h"

inline constexpr std::array ktCodesFromOne{1, 2, 3, 4};

/// One more than the last while the row holds a code that has no label.
inline int ktGetChosenCode(const wxPropEditorRow* row) {
    return ktGetChoice(row) + 1;
}
