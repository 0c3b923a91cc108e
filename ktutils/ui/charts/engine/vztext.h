#pragma once

// Chart text, written with stroke fonts. A text is UTF-8 with this markup: \a is a Greek letter, ^ raises and
// _ lowers the next character or {group}, and \ before any other character stands for that character.

#include <string_view>
#include <vector>

#include "common/containers/points.h"

template <class T>
class List;

enum vzFont : int { kvzSimplex, kvzSansSerif, kvzSerif, kvzTriplex, kvzFontCount, kvzDeviceFont = 0x10 };
enum vzHorizontalAlign : int { kvzAlignLeft, kvzAlignCentre, kvzAlignRight };
enum vzVerticalAlign : int { kvzAlignBaseline, kvzAlignMiddle, kvzAlignLineTop, kvzAlignBottom, kvzAlignTop };
enum vzTextFlag : int { kvzMirrorAcross = 1, kvzMirrorDown = 2 };

struct vzTextStyle {
    int font = kvzSimplex;  ///< With kvzDeviceFont nothing is drawn and every measure is 10.
    float angle = 0;        ///< Degrees, anticlockwise.
    float size = 18;        ///< Capitals are size / 560 of the widget's height.
    int flags = 0;
    int horizontal = kvzAlignLeft;
    int vertical = kvzAlignBaseline;
    float aspect = 1;
};

/// Text is never stretched with its chart. In a low, wide one it may be this much taller than measured, but no wider.
constexpr double kvzTextHeadroom = 1.18;

// Measures in widget units.
double vzCapitalHeight(const vzTextStyle& style);
/// From the descenders to the top of the capitals.
int vzTextHeight(const vzTextStyle& style);
int vzTextWidth(std::string_view text, const vzTextStyle& style);

using vzStroke = std::vector<PointT<double>>;
/// The strokes in widget units from the point at which the text is written.
std::vector<vzStroke> vzTextStrokes(std::string_view text, const vzTextStyle& style);

/// The functions below measure in the style last prepared by any widget.
void vzPrepareTextStyle(const vzTextStyle& style);
int vzTextHeight(const char* text);
int vzTextWidth(const char* text, float aspect);
/// From glyph units to widget units, y upwards.
void vzTextTransform(int& x, int& y);

/// Appends the strokes in user coordinates, y upwards; the caller owns them. `size` is the height of a line.
void vzGenerateTextPolylines(List<List<PointT<double>>*>& out, const char* text, const PointT<double>& origin,
                             double angleDegrees, double size, double stretch, int font, int h, int v, int flags);
/// The upright rectangle round the same text; all zero for size 0 or a device font.
RectT<double> vzGetTextBoundingRect(const char* text, const PointT<double>& origin, double angleDegrees, double size,
                                    double stretch, int font, int h, int v, int flags);
