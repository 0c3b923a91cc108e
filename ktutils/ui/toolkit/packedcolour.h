#pragma once

// Colours as files and scripts hold them: red + 256 green + 65536 blue.

#include <wx/colour.h>

inline wxColour int_to_colour(int packed) {
    const auto byte = [packed](int index) { return static_cast<unsigned char>(packed >> (8 * index)); };
    return {byte(0), byte(1), byte(2)};
}

/// 0 for a colour that was never set.
inline int colour_to_int(const wxColour& colour) {
    return colour.IsOk() ? colour.Red() | colour.Green() << 8 | colour.Blue() << 16 : 0;
}
