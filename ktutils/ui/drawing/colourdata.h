#pragma once

#include <wx/colour.h>

/// A colour together with the default that the colour dialog offers for it.
struct ktColourData {
    ktColourData() = default;
    explicit ktColourData(const wxColour& theDefault) : defaultColour(theDefault) {}
    ktColourData(const wxColour& current, const wxColour& theDefault) : colour(current), defaultColour(theDefault) {}

    bool operator==(const ktColourData&) const = default;

    wxColour colour{255, 255, 255};
    wxColour defaultColour{255, 255, 255};
};
