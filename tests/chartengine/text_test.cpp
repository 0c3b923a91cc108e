/*
 * Measures the strokes that chart text turns into, without drawing any. InkOf shrinks the strokes
 * to one rectangle in units of the capital height, so sizes, shifts and angles can be checked as
 * plain ratios. Widths and the polyline functions are called directly.
 */
#include "chartfixture.h"
#include "common/containers/list.h"

namespace {

/// Of the strokes, in capital heights with y upwards.
RectT<double> InkOf(std::string_view text, vzTextStyle style = {}) {
    // Starts inside out, so that the first point sets all four sides; text without strokes leaves
    // it that way.
    RectT<double> ink(1e9, -1e9, -1e9, 1e9);
    for (const vzStroke& stroke : vzTextStrokes(text, style))
        for (const auto& p : stroke) {
            // Strokes have y downwards, hence the minus sign: a plain capital reaches from 0 up to
            // 1.
            const double x = p.x / vzCapitalHeight(style), y = -p.y / vzCapitalHeight(style);
            ink = {std::min(ink.left, x), std::max(ink.top, y), std::max(ink.right, x), std::min(ink.bottom, y)};
        }
    return ink;
}

TEST(ChartText, EveryFontWritesEveryCharacter) {
    for (int font = 0; font < kvzFontCount; ++font) {
        EXPECT_NEAR(InkOf("H", {font}).top, 1, 1e-9);
        EXPECT_NEAR(InkOf("H", {font}).bottom, 0, 1e-9);
        for (char c = '!'; c <= '~'; ++c) EXPECT_FALSE(vzTextStrokes(std::string{'\\', c}, {font}).empty()) << c;
    }
    EXPECT_TRUE(vzTextStrokes("H", {kvzDeviceFont}).empty());
    EXPECT_EQ(vzTextWidth("", vzTextStyle{kvzDeviceFont}), 10);
    EXPECT_EQ(vzTextWidth("", vzTextStyle()), 0);
}

TEST(ChartText, OtherSpellingsGiveTheSameStrokes) {
    // "\xB5" alone is not valid UTF-8 and is read as the Latin-1 micro sign. An accent is dropped,
    // a character without strokes becomes "?", and a backslash at the end vanishes.
    const std::pair<const char*, const char*> cases[] = {{"\\p\\l\\W", "πλΩ"}, {"\\mm", "µm"}, {"\xB5m", "µm"},
                                                         {"cm^{-3}", "cm⁻³"},  {"é漢", "e?"},  {"a\\", "a"}};
    for (const auto& [one, other] : cases) EXPECT_EQ(vzTextStrokes(one, {}), vzTextStrokes(other, {})) << other;
}

TEST(ChartText, ScriptsAreSmallerShiftedAndStacked) {
    EXPECT_NEAR(InkOf("^H").Height(), 0.75, 1e-9);
    EXPECT_GT(InkOf("^H").bottom, 0.3);
    EXPECT_LT(InkOf("_{HH}").top, 0.5);
    // Without braces only the first H is lowered, so the second still reaches full height.
    EXPECT_NEAR(InkOf("_HH").top, 1, 1e-9);
    EXPECT_EQ(vzTextWidth("x_1^2", vzTextStyle()), vzTextWidth("x^2", vzTextStyle()));
}

TEST(ChartText, AlignmentMirrorAndAngle) {
    const RectT<double> centred = InkOf("HH", {.horizontal = kvzAlignCentre, .vertical = kvzAlignMiddle});
    EXPECT_NEAR(centred.left, -centred.right, 1e-9);
    EXPECT_NEAR(centred.top, -centred.bottom, 1e-9);
    EXPECT_GT(InkOf("HL", {.flags = kvzMirrorAcross}).left, 0);
    EXPECT_GT(InkOf("HHHH", {.angle = 90}).top, 3);
    // At 90 degrees the text runs upwards and the tops of its letters point left, to -1.
    EXPECT_NEAR(InkOf("HHHH", {.angle = 90}).left, -1, 1e-9);
}

TEST(ChartText, OutlinesLieInTheirBoundingRectangle) {
    for (const double angle : {0, 30, 200}) {
        List<List<PointT<double>>*> lines;
        vzGenerateTextPolylines(lines, "Hag", {5, 7}, angle, 2, 1.5, kvzSerif, 1, 0, 0);
        RectT<double> box = vzGetTextBoundingRect("Hag", {5, 7}, angle, 2, 1.5, kvzSerif, 1, 0, 0);
        // Only the unturned box is as high as the text; turning it changes the height.
        EXPECT_TRUE(angle != 0 || std::abs(box.Height() - 2) < 1e-9);
        box.top += 1e-9, box.bottom -= 1e-9;
        EXPECT_FALSE(lines.empty());
        for (List<PointT<double>>* line : lines) {
            for (const auto& p : *line) EXPECT_TRUE(box.Contains(p));
            // The caller owns the generated lines.
            delete line;
        }
    }
    EXPECT_EQ(vzGetTextBoundingRect("H", {5, 7}, 0, 0, 1, 0, 0, 0, 0), RectT<double>());
}

}  // namespace
