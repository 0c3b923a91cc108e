#pragma once

// The glyphs of the chart fonts. For the sources of this folder only.

#include <array>
#include <string_view>
#include <unordered_map>

#include "ui/charts/engine/vztext.h"

/// One line for each glyph, made of pairs of letters that count from 'R': first the left and the right edge, then the
/// points, y downwards; " R" lifts the pen.
struct StrokeFontSource {
    std::string_view ascii;  ///< From the blank to the tilde.
    std::string_view greek;  ///< The 24 capitals, then the 24 small letters.
    int capitalHeight;       ///< In glyph units, of which the descenders have 7.
};
extern const std::array<StrokeFontSource, kvzFontCount> kStrokeFontSources;

/// Its unit is the height of the capitals; y runs upwards from the baseline.
class StrokeFont {
public:
    struct Glyph {
        double advance = 0;
        std::vector<vzStroke> strokes;
    };

    /// An unknown number gives font 0.
    static const StrokeFont& OfNumber(int number);

    explicit StrokeFont(const StrokeFontSource& source);

    /// A letter loses its accent; what the font lacks altogether is a question mark.
    const Glyph& GlyphOf(char32_t character) const;
    double Descender() const { return 7.0 / glyphUnits_; }
    int GlyphUnits() const { return glyphUnits_; }

private:
    Glyph Parse(std::string_view line) const;

    int glyphUnits_;
    std::unordered_map<char32_t, Glyph> glyphs_;
};
