/*
 * Helpers for colours, bitmaps, text and durations that keep no state between calls. Brightening
 * and darkening hand factors below 1 to each other as the reciprocal, so each formula deals only
 * with factors from 1 up. Recolouring rewrites an image's RGB bytes pixel by pixel, and a duration
 * goes to one of two helpers, depending on whether it reaches an hour.
 */
#include "ui/toolkit/guiutils.h"

#include <wx/image.h>
#include <wx/tokenzr.h>
#include <wx/window.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

namespace {

constexpr int kFull = 255;

// The cap matters because widened channels reach 256, which would wrap to 0 in the cast. Nothing
// limits the lower end, so the value must not be negative.
unsigned char Nearest(double channel) {
    return static_cast<unsigned char>(std::min<long>(std::lround(channel), kFull));
}

/// Channels run to 256 here, so that full blue gives the full target colour.
int Widened(int channel) {
    return channel == kFull ? kFull + 1 : channel;
}

void RecolourPixel(std::span<unsigned char, 3> pixel, const std::array<int, 3>& target) {
    constexpr double kScale = kFull + 1;
    constexpr int kRedLimit = 8;     // below it a pixel is a shade of blue, above it perhaps a tint
    constexpr int kBlueLimit = 248;  // above it blue counts as full
    constexpr std::array<unsigned char, 3> kToolkitMaskColour{1, 2, 3};

    // Copied first, because the loop overwrites the channels from which it computes the later
    // ones.
    const int red = pixel[0];
    const int blue = pixel[2];
    // A pixel in the mask colour has to stay exactly as it is, or it would no longer match the
    // mask.
    if (std::ranges::equal(pixel, kToolkitMaskColour) || red == kRedLimit || blue == kBlueLimit) return;
    if (red > kRedLimit && blue < kBlueLimit) return;

    // For a target channel of 100, a tint with red 128 gives 100 + 128 / 256 * 156 = 178, and a
    // shade with blue 128 gives 128 / 256 * 100 = 50. White stays white, since red 255 widens to
    // 256 and the result is capped at 255.
    for (std::size_t i = 0; i < pixel.size(); ++i) {
        if (red > kRedLimit)
            pixel[i] = Nearest(target[i] + Widened(red) / kScale * (kScale - target[i]));
        else
            pixel[i] = Nearest(blue > kBlueLimit ? target[i] : blue / kScale * target[i]);
    }
}

// Halves go up: 4 gives 0, 5 gives 10 and 55 gives 60.
int RoundedToTens(int count) {
    return (count + 5) / 10 * 10;
}

wxString Minutes(int minutes) {
    return wxString::Format(minutes == 1 ? "%d minute" : "%d minutes", minutes);
}

wxString DescribeHours(int hours, int minutes) {
    if (hours == 1) return minutes == 0 ? "1 hour" : "1 hour " + Minutes(minutes);
    const int rounded = RoundedToTens(minutes);
    // The rounding may fill the hour: 2 hours 57 minutes become 3 hours, while 2 hours 4 minutes
    // become 2 hours.
    if (rounded % 60 == 0) return wxString::Format("%d hours", hours + rounded / 60);
    return wxString::Format("%d hours ", hours) + Minutes(rounded);
}

wxString DescribeMinutes(int minutes, int seconds) {
    const int rounded = RoundedToTens(seconds);
    // From two minutes on the seconds are dropped, so 179 seconds are 2 minutes.
    if (minutes >= 2) return Minutes(minutes);
    if (minutes == 0 && seconds < 10) return "less than 10 seconds";
    if (rounded % 60 == 0) return Minutes(1);
    return wxString::Format(minutes == 1 ? "1 minute %d seconds" : "%d seconds", rounded);
}

}  // namespace

wxColour ktBrightenColour(const wxColour& colour, double factor) {
    // Put as a negation so that NaN, like zero and negative factors, returns the colour unchanged.
    if (!(factor > 0)) return colour;
    if (factor < 1) return ktDarkenColour(colour, 1 / factor);
    // With factor 2, a channel of 55 is 200 away from white; half of that is 100, which gives 155.
    const auto brighten = [=](int value) { return Nearest(kFull - Nearest((kFull - value) / factor)); };
    return {brighten(colour.Red()), brighten(colour.Green()), brighten(colour.Blue())};
}

wxColour ktDarkenColour(const wxColour& colour, double factor) {
    if (!(factor > 0)) return colour;
    if (factor < 1) return ktBrightenColour(colour, 1 / factor);
    return {Nearest(colour.Red() / factor), Nearest(colour.Green() / factor), Nearest(colour.Blue() / factor)};
}

bool ktColoursMatch(const wxColour& a, const wxColour& b, int tolerance) {
    return std::max({std::abs(a.Red() - b.Red()), std::abs(a.Green() - b.Green()), std::abs(a.Blue() - b.Blue())}) <=
           tolerance;
}

wxBitmap ktChangeBlueBitmapColour(const wxBitmap& bitmap, const wxColour& colour) {
    if (!bitmap.IsOk()) return bitmap;
    wxImage image = bitmap.ConvertToImage();
    const std::array target{Widened(colour.Red()), Widened(colour.Green()), Widened(colour.Blue())};
    // The span covers the image's own buffer, so writing to it changes the image. The toolkit
    // keeps alpha in a separate buffer, which stays untouched.
    const std::span data(image.GetData(), 3 * image.GetWidth() * image.GetHeight());
    for (std::size_t i = 0; i < data.size(); i += 3) RecolourPixel(data.subspan(i).first<3>(), target);
    return image;
}

char ktRomanToGreek(char letter) {
    // The Latin letter for each code from alpha on; a blank where there is none.
    constexpr std::string_view kCapitals = "ABGDEZHWIKLMNX PR STUFCYO";
    constexpr std::string_view kSmall = "abgdezhwiklmnx pr stufcyo";
    constexpr int kCapitalAlpha = 193;
    constexpr int kSmallAlpha = 225;

    // Must come before the searches: the tables contain blanks as fillers, and the first, at index
    // 14, would turn a blank into code 207.
    if (letter == ' ') return letter;
    // The index is the distance from alpha: G is at 2 and gives 195.
    if (const auto at = kCapitals.find(letter); at != kCapitals.npos) return static_cast<char>(kCapitalAlpha + at);
    if (const auto at = kSmall.find(letter); at != kSmall.npos) return static_cast<char>(kSmallAlpha + at);
    return letter;
}

wxSize ktCalcDropDownWindowSize(int columns, int rows, int toolWidth, int toolHeight) {
    const wxSize padding(7, 6);
    return {columns * (toolWidth + padding.x), rows * (toolHeight + padding.y)};
}

void ktGetTextExtent(const wxWindow* window, const wxString& text, int& width, int& height) {
    width = height = 0;
    // This mode also returns empty lines, as a lone line feed. They are measured as a blank, which
    // gives them their height; an empty text has no lines and stays 0 by 0.
    for (const wxString& line : wxStringTokenize(text, "\n", wxTOKEN_RET_DELIMS)) {
        const wxString shown = line.BeforeFirst('\n');
        const wxSize extent = window->GetTextExtent(shown.empty() ? wxString(" ") : shown);
        width = std::max(width, extent.x);
        height += extent.y;
    }
}

wxString ktGetTimeRemainingDescription(int seconds) {
    const int minutes = seconds / 60;
    // From an hour on the seconds are lost: 7500 seconds are 125 minutes, passed on as 2 and 5 and
    // described as 2 hours 10 minutes.
    return minutes >= 60 ? DescribeHours(minutes / 60, minutes % 60) : DescribeMinutes(minutes, seconds % 60);
}
