#pragma once

#include <wx/colour.h>
#include <wx/gdicmn.h>
#include <wx/string.h>

#include <string>
#include <vector>

class wxDC;

/// The ticks of a ruler and their texts.
struct ktRulerScale {
    struct Tick {
        long long index;  ///< the value in minor steps
        double value;
        double offset;  ///< pixels from the start
    };

    /// About one major tick for every 50 pixels. The ends may come in either order.
    ktRulerScale(double start, double end, int pixels);

    bool IsMajor(const Tick& tick) const { return tick.index % minorCount == 0; }
    /// With as many digits as tell the major ticks apart.
    std::string Label(const Tick& tick) const;

    std::vector<Tick> ticks;
    double step = 1;  ///< between major ticks
    int minorCount = 1;
    double pixelsPerStep = 0;

private:
    void ChooseNotation(double low, double high);

    bool withExponent_ = false;
    int decimals_ = 0;
};

/// A band with ticks and numbers along one side of a drawing area.
struct ktRuler {
    void Draw(wxDC& dc) const;

    wxRect band;
    bool horizontal = true;
    /// Whether the band lies above or to the left of the drawing area.
    bool beforeArea = true;
    /// The values at the left or bottom end, and at the other.
    double start = 0;
    double end = 1;
    wxString unit;
    wxColour colour;
};
