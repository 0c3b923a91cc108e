/*
 * Supplies the colours and defaults that charts share. A colour scheme is a row of positions with
 * colours; a lookup bends the value by the scheme's exponent, finds the two points round it and
 * mixes their colours. The schemes and the defaults are single objects handed out by reference, so
 * a change made through one caller is seen by all later ones.
 */
#include "ui/charts/engine/vztypes.h"

#include <cmath>

#include "common/text/utf8.h"

namespace {

using C = vzColour;
constexpr C kBlack(0, 0, 0), kWhite(255, 255, 255), kRed(255, 0, 0), kGreen(0, 255, 0), kBlue(0, 0, 255);
constexpr C kYellow(255, 255, 0), kCyan(0, 255, 255);

// The place in this table is the palette index that charts store, so entries may be recoloured but
// not moved.
constexpr std::array<C, kvzPaletteSize> kPalette{kWhite,
                                                 kBlack,
                                                 kBlue,
                                                 C(0, 128, 0),
                                                 kRed,
                                                 C(0, 128, 128),
                                                 C(128, 0, 128),
                                                 kYellow,
                                                 C(192, 192, 192),
                                                 C(128, 128, 128),
                                                 C(255, 128, 128),
                                                 C(125, 0, 0),
                                                 C(0, 128, 0),
                                                 C(0, 0, 128),
                                                 kCyan,
                                                 C(255, 0, 255),
                                                 C(255, 255, 128),
                                                 C(255, 128, 160),
                                                 C(128, 255, 128),
                                                 C(128, 160, 255),
                                                 C(192, 255, 255),
                                                 C(224, 192, 255),
                                                 C(255, 255, 192),
                                                 C(255, 192, 208),
                                                 C(192, 255, 192),
                                                 C(192, 208, 255)};

// The place in this list is the scheme number, which the default properties and the constants for
// the two user schemes rely on: 9 is the Gouraud default, 12 and 13 are User1 and User2. The count
// in each entry must equal the number of its position and colour pairs.
std::array<vzMapScheme, kvzMapSchemeCount> BuiltInSchemes() {
    const C deepBlue(0, 0, 121), violet(78, 38, 196), brightBlue(20, 40, 255);
    return {{
        {"Thermal", 4, 1, 0, kBlack, 0.375f, kRed, 0.75f, kYellow, 1, kWhite},
        {"Thermal-Negative", 4, 1, 0, kBlack, 0.375f, kBlue, 0.75f, kCyan, 1, kWhite},
        vzMapScheme("Thermal-Plus", 8, 1, 0, C(0, 0, 128), 0.1f, kBlue, 0.2f, kCyan, 0.3f, kGreen, 0.4f, C(128, 0, 128),
                    0.6f, kRed, 0.8f, kYellow, 1, kWhite),
        {"Yellow on Blue", 3, 1, 0, kBlue, 0.5f, C(0, 128, 0), 1, kYellow},
        {"Enhanced Yellow-Blue", 3, 0.5f, 0, brightBlue, 0.4f, kGreen, 1, kYellow},
        {"RGB", 3, 1, 0, kBlue, 0.5f, kGreen, 1, kRed},
        vzMapScheme("Spectrum", 8, 1, 0, C(143, 0, 220), 0.1f, kBlue, 0.3f, C(0, 244, 244), 0.5f, kGreen, 0.55f,
                    C(127, 255, 0), 0.75f, kYellow, 0.9f, kRed, 1, C(217, 0, 0)),
        {"Black on White", 2, 1, 0, kWhite, 1, kBlack},
        {"White on Black", 2, 1, 0, kBlack, 1, kWhite},
        {"Gouraud Shade", 3, 0.5f, 0, deepBlue, 0.3f, violet, 1, kWhite},
        vzMapScheme("Bipolar Thermal", 7, 1, 0, kWhite, 0.25f, kYellow, 0.4f, kRed, 0.5f, kBlack, 0.59f, kBlue, 0.75f,
                    kCyan, 1, kWhite),
        vzMapScheme("Bipolar RThermal", 7, 1, 0, kBlack, 0.25f, kRed, 0.4f, kYellow, 0.5f, kWhite, 0.6f, kCyan, 0.75f,
                    kBlue, 1, kBlack),
        {"User1", 3, 0.5f, 0, deepBlue, 0.3f, violet, 1, kWhite},
        {"User2", 3, 1, 0, brightBlue, 0.4f, kGreen, 1, kYellow},
    }};
}

}  // namespace

vzColour weightColour(vzColour a, vzColour b, double w) {
    const auto mix = [w](int from, int to) {
        // Halfway from 0 to 255 is 127.5, stored as 127. With a weight of 2 the channel is 510,
        // which wraps to 254. A huge or undefined result would make the cast to int undefined, so
        // the channel of the first colour is used instead.
        const long double channel = from + static_cast<long double>(w) * (to - from);
        return static_cast<std::uint8_t>(std::abs(channel) < 1e9 ? static_cast<int>(channel) : from);
    };
    return {mix(a.red, b.red), mix(a.green, b.green), mix(a.blue, b.blue)};
}

vzColour vzPaletteColour(int index, bool monochrome) {
    constexpr int kLightGrey = 8;
    // In monochrome the two lightest backgrounds, white and light grey, become white, and every
    // other index, even one outside the palette, black.
    if (monochrome) return index == 0 || index == kLightGrey ? kWhite : kBlack;
    return index >= 0 && index < kvzPaletteSize ? kPalette[index] : kBlack;
}

// Points that are left out are zero and black. They do no harm as long as count excludes them,
// since GetColour reads only the first count points.
vzMapScheme::vzMapScheme(const char* name, int count, float distortion, float p0, vzColour c0, float p1, vzColour c1,
                         float p2, vzColour c2, float p3, vzColour c3, float p4, vzColour c4, float p5, vzColour c5,
                         float p6, vzColour c6, float p7, vzColour c7)
    : count(count), positions{p0, p1, p2, p3, p4, p5, p6, p7}, distortion(distortion), colours{c0, c1, c2, c3,
                                                                                               c4, c5, c6, c7} {
    SetName(name);
}

void vzMapScheme::SetName(const char* text) {
    // The length passed is the whole buffer, 27 characters and the terminating zero.
    CopyToBuffer(name, kMaxNameLength + 1, text);
}

vzColour vzMapScheme::GetColour(float x) const {
    // The count can be set from outside, so it is limited to the size of the arrays before it
    // serves as an index.
    const int points = std::min(count, kMaxPoints);
    if (points < 2) return colours[0];
    // The absolute values keep pow from returning NaN for a negative x with a fractional exponent,
    // and from dividing by zero at x = 0. With a distortion of 0.5, 0.25 is looked up as 0.5.
    if (distortion != 1) x = std::pow(std::abs(x), std::abs(distortion));

    // The search ends at the last pair at the latest, so i + 1 stays a valid point. In Gouraud
    // Shade, 0.5 lies between 0.3 and 1: the weight is 0.2 / 0.7, about 0.286, and red goes from
    // 78 towards 255 to give 128.
    int i = 0;
    while (i < points - 2 && positions[i + 1] < x) ++i;
    const double length = static_cast<double>(positions[i + 1]) - positions[i];
    // Two points at one position have no length to divide by; the later colour is taken.
    return weightColour(colours[i], colours[i + 1], length != 0 ? (static_cast<double>(x) - positions[i]) / length : 1);
}

// The table is built on the first call and lives until the program ends, so the reference may be
// kept. Writing to it changes the scheme for every chart that uses it.
vzMapScheme& vzGetMapScheme(int n) {
    static auto schemes = BuiltInSchemes();
    return schemes[n >= 0 && n < kvzMapSchemeCount ? n : 0];
}

// Being built on first use, the defaults are also ready for code that runs during static
// initialisation.
vzDefaults& vzp() {
    static vzDefaults defaults;
    return defaults;
}
