#pragma once

// The plain records of the charts. Their numbers are stored in chart files and options and must stay as they are.

#include <array>
#include <cstdint>
#include <numbers>

struct vzColour {
    std::uint8_t red = 0, green = 0, blue = 0;
    std::uint8_t transparent = 0;

    constexpr vzColour() = default;
    constexpr vzColour(std::uint8_t r, std::uint8_t g, std::uint8_t b, bool isTransparent = false)
        : red(r), green(g), blue(b), transparent(isTransparent) {}
    /// Red in the lowest byte, the transparent flag in the highest.
    constexpr vzColour(int packed) : red(packed), green(packed >> 8), blue(packed >> 16), transparent(packed >> 24) {}

    constexpr int Packed() const { return red | green << 8 | blue << 16 | transparent << 24; }

    friend constexpr bool operator==(const vzColour&, const vzColour&) = default;
};

/// (1 - w) a + w b, opaque. Channels are truncated and wrap round.
vzColour weightColour(vzColour a, vzColour b, double w);

constexpr int kvzPaletteSize = 26;
/// An index outside the palette gives black.
vzColour vzPaletteColour(int index, bool monochrome = false);

/// Styles of pens and fills; the numbers are the toolkit's.
enum vzStyle : int {
    kvzSolid = 100,
    kvzDot = 101,
    kvzLongDash = 102,
    kvzShortDash = 103,
    kvzDotDash = 104,
    kvzTransparent = 106,
    kvzFirstHatch = 111,
    kvzLastHatch = 116,
};

/// Turns a number from 0 to 1 into a colour.
struct vzMapScheme {
    static constexpr int kMaxPoints = 8;
    static constexpr int kMaxNameLength = 27;

    vzMapScheme() = default;
    vzMapScheme(const char* name, int count, float distortion, float p0, vzColour c0, float p1, vzColour c1,
                float p2 = 0, vzColour c2 = {}, float p3 = 0, vzColour c3 = {}, float p4 = 0, vzColour c4 = {},
                float p5 = 0, vzColour c5 = {}, float p6 = 0, vzColour c6 = {}, float p7 = 0, vzColour c7 = {});

    void SetName(const char* text);
    /// Keep x within 0 to 1: beyond, the channels wrap round. A scheme of one point has that colour everywhere.
    vzColour GetColour(float x) const;
    vzColour getColour(float x) const { return GetColour(x); }

    char name[kMaxNameLength + 1] = {};
    int count = 0;
    std::array<float, kMaxPoints> positions{};  ///< Ascending.
    float distortion = 1;                       ///< The exponent applied to a value before it is looked up.
    std::array<vzColour, kMaxPoints> colours{};
};

constexpr int kvzMapSchemeCount = 14;
constexpr int kvzUser1MapScheme = 12;
constexpr int kvzUser2MapScheme = 13;
/// The scheme that all charts share; an unknown number gives scheme 0.
vzMapScheme& vzGetMapScheme(int n);

/// Viewing angles in radians and the sides of the 3D box.
struct vzViewpoint {
    float thetax = 0.5f, thetay = 0.5f, thetaz = 0;
    float xside3d = 0.6f, yside3d = 0.35f, zside3d = 0.48f;
};

// The properties of the views. An axis colour is an index into the palette.

struct vzMeshProperties {
    vzColour meshColour{0, 0, 255}, topColour{191, 226, 255}, bottomColour{0, 122, 213};
    vzColour widgetColour{0, 0, 160}, wallColour{128, 128, 255};
    int axisPlanesColour = 0;
    bool isTransparent = false, areWallsTransparent = false;
};

struct vzColourMapProperties {
    int fillSchemeIdx = 3;
    vzColour widgetColour{255, 255, 255}, graphColour{155, 155, 155};
    int nlevels = 80;
    int axisColour = 1;
    bool widgetIsTransparent = false, graphIsTransparent = false;
};

struct vzGouraudProperties {
    float lightDirX = std::numbers::inv_sqrt3_v<float>;
    float lightDirY = std::numbers::inv_sqrt3_v<float>;
    float lightDirZ = -std::numbers::inv_sqrt3_v<float>;
    int fillSchemeIdx = 9;
    vzColour wallColour{128, 128, 255}, widgetColour{0, 0, 160};
    int axisPlanesColour = 0;
    bool wallsAreTransparent = false, widgetIsTransparent = false;
};

struct vzContourProperties {
    vzColour widgetColour{255, 255, 255}, graphColour{155, 155, 155};
    float interval = -10;
    vzColour penColour{255, 0, 0};
    int contourlabelspace = 0;
    bool contourLabels = false;
    int axisColour = 1;
    bool widgetIsTransparent = false, graphIsTransparent = false;
};

struct vzVectorPlotProperties {
    vzColour widgetColour{255, 255, 255}, graphColour{230, 230, 230};
    int noOfThicknesses = 20;
    int axisColour = 1;
    vzColour penColour{255, 0, 0};
    int fillSchemeIdx = 3, penSchemeIdx = 6;
    bool hasColourMap = true;
    int noOfColLevels = 80;
    bool usePenScheme = true;
};

struct vzSlicePlotProperties {
    vzColour widgetColour{255, 255, 255}, graphColour{200, 200, 200}, sliceColour{220, 220, 220}, penColour{255, 0, 0};
    bool widgetIsTransparent = false, graphIsTransparent = false;
    int axisColour = 1;
    double theta = 45;  ///< Degrees.
    int dispmt = 5;
    bool doRows = false;
};

constexpr int kvzPairCount = 10;
constexpr int kvzColourTableSize = 20;
/// The entries of a colour table that the engine paints with.
enum vzTableEntry : int { kvzWidgetBackground = 0, kvzPlotBackground = 1 };

/// What every new chart starts from.
struct vzDefaults {
    float fontsize = 18, markerSize = 20, aspect = 1;
    short outticks = 0, nowinframe = 0, fontnum = 0, winx = 500, winy = 400;
    int nxano = 7, nyano = 7, nzano = 7;
    short numspace = 5;  ///< Significant digits of axis numbers.
    vzViewpoint vpt;
    int maxx = 0, miny = 0, maxy = 0;
    float contourlabelsize = 0.6f;
    std::array<int, kvzPairCount> cursoripen{1, 2, 3, 4, 6, 5, 7, 8, 9, 1};
    std::array<int, 4> axisipen{1, -1, -1, -1};
    std::array<int, kvzPairCount> markstyle{}, linestyle{};
    std::array<vzColour, kvzColourTableSize> componentColour{vzColour(255, 255, 255, true), vzColour(200, 207, 227)};
    vzMeshProperties meshProp;
    vzColourMapProperties colMapProp;
    vzGouraudProperties gorProp;
    vzContourProperties conProp;
    vzVectorPlotProperties vecProp;
    vzSlicePlotProperties sliceProp;
    int type3d = 3;
    bool isContourShown = false, isColourMapShown = false;
    int contourPosition = 0, colourMapPosition = 0;
};

vzDefaults& vzp();
