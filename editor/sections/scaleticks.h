#pragma once

#include <string>
#include <vector>

/// Where the ticks and texts of a colour scale stand, in pixels from the left of its window.
struct ktScaleTicks {
    /// At each end of the scale the window shows this many pixels in the colour of the limit.
    static constexpr int kCapWidth = 16;
    struct Label {
        int x;
        std::string text;
    };

    ktScaleTicks(double minimum, double maximum, int windowWidth);

    /// Between the caps. A window without room for a scale has no ticks.
    int GetScaleWidth() const { return windowWidth_ - 2 * kCapWidth - 1; }
    int GetPosition(double value) const;

    std::vector<int> minorTicks;
    /// One for each major tick. A scale without a range has one, in its middle.
    std::vector<Label> labels;
    /// The middle of the title; -1 puts it at the right end.
    int titleCentre = -1;

private:
    double minimum_, range_;
    int windowWidth_;
};
