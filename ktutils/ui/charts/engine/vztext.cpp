/*
 * Turns marked-up text into strokes and measures it. The markup is first read into letters with a
 * script, which are then set side by side in units of one capital height; alignment, mirroring,
 * turning and aspect are applied to points only when strokes or corners are asked for. The callers
 * scale the result, either to widget units with y downwards or to user coordinates with y upwards.
 * The measuring functions that take no style share one prepared style, so vzPrepareTextStyle has
 * to run before them.
 */
#include "ui/charts/engine/vztext.h"

#include <glib.h>

#include <cmath>
#include <complex>
#include <numbers>

#include "common/containers/list.h"
#include "common/text/utf8.h"
#include "ui/charts/engine/strokefont.h"

namespace {

constexpr int kDeviceFontMeasure = 10;
constexpr double kScriptSize = 0.75;
constexpr double kScriptShift = 0.5;

vzTextStyle preparedStyle;

// The sign is tested first because a negative number can have the device bit set as well: -1 &
// 0x10 is 0x10.
bool IsDeviceFont(int font) {
    return font >= 0 && (font & kvzDeviceFont);
}

// Drops the fraction. The limit comes before the cast, since converting a double beyond the range
// of int is undefined.
int ToMeasure(double units) {
    return static_cast<int>(std::min(std::abs(units), 1e7));
}

// Each table is indexed by the distance from 'a' or 'A' and so needs exactly 26 entries in that
// order: 'c' is entry 2, χ. Other characters come back unchanged, which is how an escaped brace or
// backslash stands for itself.
char32_t GreekFor(char32_t letter) {
    constexpr std::u32string_view kSmall = U"αβχδεφγηιφκλμνοπθρστυωωξψζ";
    constexpr std::u32string_view kCapital = U"ΑΒΧΔΕΦΓΗΙθΚΛΜΝΟΠΘΡΣΤΥσΩΞΨΖ";
    if (letter >= 'a' && letter <= 'z') return kSmall[letter - 'a'];
    if (letter >= 'A' && letter <= 'Z') return kCapital[letter - 'A'];
    return letter;
}

enum class Script { kLowered = -1, kPlain = 0, kRaised = 1 };

struct Letter {
    char32_t character;
    Script script;
};

// A script mark holds for one character, or inside braces until the closing one: in "x^{10}y" both
// digits are raised and y is plain again. A mark within a group changes the script for the rest of
// that group.
std::vector<Letter> ReadMarkup(std::string_view text) {
    constexpr std::u32string_view kRaisedForms = U"⁰¹²³⁴⁵⁶⁷⁸⁹⁻", kPlainForms = U"0123456789-";
    const std::string utf8 = ToUtf8(std::string(text));

    std::vector<Letter> letters;
    Script script = Script::kPlain;
    bool inGroup = false, escaped = false;
    const auto add = [&](char32_t character) {
        // Superscript characters such as ² become the ordinary digit, raised, whatever the current
        // script is. The two strings must stay parallel, as the position in one is used in the
        // other.
        const std::size_t raised = kRaisedForms.find(character);
        letters.push_back(raised == kRaisedForms.npos ? Letter{character, script}
                                                      : Letter{kPlainForms[raised], Script::kRaised});
        if (!inGroup) script = Script::kPlain;
    };
    for (const char* next = utf8.c_str(); *next; next = g_utf8_next_char(next)) {
        const char32_t character = g_utf8_get_char(next);
        // The flag is cleared as it is read, so it covers one character only. The script is left
        // alone, so "^\a" gives a raised α.
        if (std::exchange(escaped, false)) {
            add(GreekFor(character));
        } else if (character == '\\') {
            escaped = true;
        } else if (character == '^' || character == '_') {
            script = character == '^' ? Script::kRaised : Script::kLowered;
        } else if (character == '{') {
            inGroup = true;
        } else if (character == '}') {
            inGroup = false;
            script = Script::kPlain;
        } else if (character >= ' ' || character == '\t') {
            add(character);
        }
    }
    return letters;
}

/// A text set in one line, in capital heights from the start of its baseline.
class SetText {
public:
    SetText(std::string_view text, int fontNumber) : font_(StrokeFont::OfNumber(fontNumber)) {
        // A subscript and a superscript that follow each other stand one above the other.
        double afterLowered = 0, afterRaised = 0;
        for (const auto [character, script] : ReadMarkup(text)) {
            const StrokeFont::Glyph& glyph = font_.GlyphOf(character);
            // Plain letters advance the total width itself, while raised and lowered ones each
            // advance a position of their own from the end of the last plain letter. If that end
            // is 1.0, a subscript 0.6 wide and a superscript 1.2 wide both start at 1.0, and the
            // next plain letter starts at 2.2.
            double& x = script == Script::kPlain ? width_ : script == Script::kRaised ? afterRaised : afterLowered;
            // Only the address is kept, so the font's glyphs must stay in place as long as this
            // object is used.
            glyphs_.push_back({&glyph, x, script});
            x += glyph.advance * SizeOf(script);
            width_ = std::max(width_, x);
            if (script == Script::kPlain) afterLowered = afterRaised = width_;
        }
    }

    double Width() const { return width_; }

    /// Aligned, mirrored and turned; y upwards.
    std::vector<vzStroke> Strokes(const vzTextStyle& style) const {
        std::vector<vzStroke> strokes;
        for (const auto& [glyph, x, script] : glyphs_) {
            const double size = SizeOf(script), shift = kScriptShift * static_cast<int>(script);
            for (vzStroke stroke : glyph->strokes) {
                // The shift is scaled along with the glyph: a raised baseline lies at 0.5 * 0.75 =
                // 0.375 and the top of its capitals at 1.125, a lowered baseline at -0.375.
                for (auto& p : stroke) p = Place({x + p.x * size, (p.y + shift) * size}, style);
                strokes.push_back(std::move(stroke));
            }
        }
        return strokes;
    }

    // The box reaches from the descenders to the top of plain capitals. It does not grow for
    // raised letters, which can stand out above it.
    vzStroke Corners(const vzTextStyle& style) const {
        vzStroke corners;
        for (const double x : {0.0, width_})
            for (const double y : {-font_.Descender(), 1.0}) corners.push_back(Place({x, y}, style));
        return corners;
    }

private:
    struct PlacedGlyph {
        const StrokeFont::Glyph* glyph;
        double x;
        Script script;
    };

    static double SizeOf(Script script) { return script == Script::kPlain ? 1 : kScriptSize; }

    /// Mirroring also exchanges opposite alignments, so that the text stays on its side of the point.
    PointT<double> Place(PointT<double> p, const vzTextStyle& style) const {
        // The order matters: alignment needs the unturned box, and mirroring is about the point of
        // writing, so both come before the turn.
        const bool across = style.flags & kvzMirrorAcross, down = style.flags & kvzMirrorDown;
        const double share = std::clamp(style.horizontal, 0, 2) / 2.0;
        // Right alignment has share 1 and puts the text at -width to 0. Mirrored, the share
        // becomes 0, the text lies at 0 to width, and the change of sign brings it back to -width
        // to 0.
        p.x -= width_ * (across ? 1 - share : share);
        p.y -= HeightOf(style.vertical, down);
        if (across) p.x = -p.x;
        if (down) p.y = -p.y;

        const double angle = style.angle * std::numbers::pi / 180;
        const double cos = std::cos(angle), sin = std::sin(angle);
        // The aspect divides x after the turn, so it acts along the horizontal axis of the chart
        // and not along the line of text.
        return {(p.x * cos - p.y * sin) / style.aspect, p.x * sin + p.y * cos};
    }

    // The height above the baseline that is laid on the point. With a descender of 0.3, bottom
    // alignment gives -0.3, so the text spans 0 to 1.3; mirrored it gives 1, the text spans -1.3
    // to 0, and the change of sign makes that 0 to 1.3 again. An unknown alignment counts as
    // baseline.
    double HeightOf(int alignment, bool mirrored) const {
        const double lineTop = 1 + font_.Descender(), bottom = -font_.Descender();
        switch (alignment) {
            case kvzAlignMiddle: return 0.5;
            case kvzAlignLineTop: return mirrored ? 0 : lineTop;
            case kvzAlignBottom: return mirrored ? 1 : bottom;
            case kvzAlignTop: return mirrored ? bottom : 1;
            default: return mirrored ? lineTop : 0;
        }
    }

    const StrokeFont& font_;
    std::vector<PlacedGlyph> glyphs_;
    double width_ = 0;
};

/// A text in user coordinates.
struct UserText {
    // The size covers descenders and capitals together, so with a descender of 0.3 a size of 13
    // gives capitals of 10. Stretch is the inverse of aspect: 2 becomes 0.5, which doubles x. The
    // style's own size stays 0, because ToUser does the scaling.
    UserText(const PointT<double>& at, double angle, double size, double stretch, int font, int h, int v, int flags)
        : style{font, static_cast<float>(angle), 0, flags, h, v, stretch != 0 ? static_cast<float>(1 / stretch) : 1},
          origin(at),
          capitals(size / (1 + StrokeFont::OfNumber(font).Descender())) {}

    bool IsVisible() const { return capitals != 0 && !IsDeviceFont(style.font); }
    PointT<double> ToUser(const PointT<double>& p) const {
        return {origin.x + p.x * capitals, origin.y + p.y * capitals};
    }

    vzTextStyle style;
    PointT<double> origin;
    double capitals;
};

}  // namespace

// Size 56 gives 600 units.
double vzCapitalHeight(const vzTextStyle& style) {
    constexpr double kUnitsPerSize = 6000.0 / 560;
    return style.size * kUnitsPerSize;
}

int vzTextHeight(const vzTextStyle& style) {
    if (IsDeviceFont(style.font)) return kDeviceFontMeasure;
    return ToMeasure(vzCapitalHeight(style) * (1 + StrokeFont::OfNumber(style.font).Descender()));
}

int vzTextWidth(std::string_view text, const vzTextStyle& style) {
    // This comes before the test for empty text, so a device font measures 10 even then.
    if (IsDeviceFont(style.font)) return kDeviceFontMeasure;
    return text.empty() ? 0 : ToMeasure(SetText(text, style.font).Width() * vzCapitalHeight(style) / style.aspect);
}

std::vector<vzStroke> vzTextStrokes(std::string_view text, const vzTextStyle& style) {
    if (IsDeviceFont(style.font)) return {};
    const double capitals = vzCapitalHeight(style);
    std::vector<vzStroke> strokes = SetText(text, style.font).Strokes(style);
    // The set text has y upwards and widget units run downwards, hence the minus.
    for (vzStroke& stroke : strokes)
        for (auto& p : stroke) p = {p.x * capitals, -p.y * capitals};
    return strokes;
}

void vzPrepareTextStyle(const vzTextStyle& style) {
    preparedStyle = style;
}

// The height depends on the style alone, so the text is ignored.
int vzTextHeight(const char* /*text*/) {
    return vzTextHeight(preparedStyle);
}

// The given aspect replaces the prepared one, and one that is not positive counts as 1. A null
// text is measured as an empty one.
int vzTextWidth(const char* text, float aspect) {
    vzTextStyle style = preparedStyle;
    style.aspect = aspect > 0 ? aspect : 1;
    return vzTextWidth(text ? text : "", style);
}

void vzTextTransform(int& x, int& y) {
    const vzTextStyle& style = preparedStyle;
    const double unit = vzCapitalHeight(style) / StrokeFont::OfNumber(style.font).GlyphUnits();
    const std::complex<double> mirrored(style.flags & kvzMirrorAcross ? -x : x, style.flags & kvzMirrorDown ? -y : y);
    // Multiplying by a complex number of length 1 turns the point anticlockwise: at 90 degrees and
    // a unit of 0.5, (10, 0) becomes (0, 5). No alignment is applied here.
    const std::complex<double> turned = mirrored * unit * std::polar(1.0, style.angle * std::numbers::pi / 180);
    x = static_cast<int>(std::lround(turned.real() / style.aspect));
    y = static_cast<int>(std::lround(turned.imag()));
}

void vzGenerateTextPolylines(List<List<PointT<double>>*>& out, const char* text, const PointT<double>& origin,
                             double angleDegrees, double size, double stretch, int font, int h, int v, int flags) {
    const UserText user(origin, angleDegrees, size, stretch, font, h, v, flags);
    if (!text || !user.IsVisible()) return;
    for (const vzStroke& stroke : SetText(text, font).Strokes(user.style)) {
        auto polyline = std::make_unique<List<PointT<double>>>();
        for (const auto& p : stroke) polyline->append(user.ToUser(p));
        // Until it is complete the polyline belongs to the unique_ptr; from here on the caller has
        // to delete it.
        out.append(polyline.release());
    }
}

RectT<double> vzGetTextBoundingRect(const char* text, const PointT<double>& origin, double angleDegrees, double size,
                                    double stretch, int font, int h, int v, int flags) {
    const UserText user(origin, angleDegrees, size, stretch, font, h, v, flags);
    if (!text || !user.IsVisible()) return {};
    // The corners are turned before the extremes are taken, so the rectangle encloses the slanted
    // box. Unturned at the origin, with a width of 4, a descender of 0.3 and capitals of 10, it is
    // left 0, top 10, right 40, bottom -3.
    vzStroke corners = SetText(text, font).Corners(user.style);
    for (auto& p : corners) p = user.ToUser(p);
    const auto [left, right] = std::ranges::minmax(corners, {}, &PointT<double>::x);
    const auto [bottom, top] = std::ranges::minmax(corners, {}, &PointT<double>::y);
    return {left.x, top.y, right.x, bottom.y};
}
