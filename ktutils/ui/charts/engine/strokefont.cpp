#include "ui/charts/engine/strokefont.h"

#include <glib.h>
#include <utility>

namespace {

constexpr std::u32string_view kGreek = U"ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩαβγδεζηθικλμνξοπρστυφχψω";

/// Signs that units and titles need, in the notation of the fonts.
constexpr std::pair<char32_t, std::string_view> kSigns[] = {
    {U'°', "KYQFOGNINKOMQNSNUMVKVIUGSFQF"},
    {U'±', "H\\RHRV RKOYO RK[Y["},
    {U'×', "H\\LLXX RXLLX"},
    {U'·', "MWRQQRRSSRRQ"},
    {U'-', "J[MSXS"},
    {U'−', "H\\KRYR"},
    {U'+', "H\\RKRY RKRYR"},
    {U'=', "H\\KOYO RKUYU"},
    {U'Å', "I[RFJ[ RRFZ[ RMTWT RRFPDRBTDRF"},
    {U'√', "H\\ISLQQ[ZD"},
};

/// Characters that are written like another.
constexpr std::pair<char32_t, char32_t> kLookAlikes[] = {
    {U'\u00B5', U'μ'}, {U'\u2126', U'Ω'}, {U'\u212B', U'Å'}, {U'\u2206', U'Δ'},
    {U'–', U'−'},      {U'\u00A0', U' '}, {U'\t', U' '},     {U'ς', U'σ'},
};

std::string_view TakeLine(std::string_view& text) {
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(line.size() + 1);
    return line;
}

}  // namespace

const StrokeFont& StrokeFont::OfNumber(int number) {
    static const std::vector<StrokeFont> fonts(kStrokeFontSources.begin(), kStrokeFontSources.end());
    return fonts[number >= 0 && number < kvzFontCount ? number : 0];
}

StrokeFont::StrokeFont(const StrokeFontSource& source) : glyphUnits_(source.capitalHeight) {
    std::string_view ascii = source.ascii, greek = source.greek;
    for (char32_t character = ' '; character <= '~'; ++character) glyphs_[character] = Parse(TakeLine(ascii));
    for (const char32_t character : kGreek) glyphs_[character] = Parse(TakeLine(greek));
    for (const auto& [character, line] : kSigns) glyphs_[character] = Parse(line);
    for (const auto& [character, model] : kLookAlikes) glyphs_[character] = glyphs_.at(model);
}

StrokeFont::Glyph StrokeFont::Parse(std::string_view line) const {
    constexpr double kCapitals = 21, kBaseline = 9;
    // The outlines are wide; this gives them the proportions of a printed face.
    constexpr double kWidthFactor = 0.82 / kCapitals;

    const char left = line[0];
    Glyph glyph{(line[1] - left) * kWidthFactor, {}};
    bool lifted = true;
    for (std::size_t i = 2; i + 1 < line.size(); i += 2) {
        if (line[i] == ' ') {
            lifted = true;
            continue;
        }
        if (std::exchange(lifted, false)) glyph.strokes.emplace_back();
        const double height = kBaseline - (line[i + 1] - 'R');
        glyph.strokes.back().emplace_back((line[i] - left) * kWidthFactor,
                                          height / (height > 0 ? kCapitals : glyphUnits_));
    }
    return glyph;
}

const StrokeFont::Glyph& StrokeFont::GlyphOf(char32_t character) const {
    auto found = glyphs_.find(character);
    if (gunichar base, accent; found == glyphs_.end() && g_unichar_decompose(character, &base, &accent))
        found = glyphs_.find(base);
    return found != glyphs_.end() ? found->second : glyphs_.at('?');
}
