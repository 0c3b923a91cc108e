/*
 * Works out the ticks and number texts of a ruler and paints them. ktRulerScale turns a range of
 * values and a length in pixels into ticks, and settles one notation for all labels. ktRuler::Draw
 * sets up the DC and runs a RulerPainter, which builds such a scale from the ruler. The unit has
 * to be drawn before the numbers, because it reserves the room that they must leave free.
 */
#include "ui/canvas/ruler.h"

#include <wx/dc.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "common/geometry/ticksteps.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr double kPixelsPerMajorTick = 50;
constexpr int kMajorTickLength = 6;
constexpr int kMinorTickLength = 3;
constexpr int kFontSize = 8;
/// Pixels kept free on either side of a text.
constexpr int kTextMargin = 5;

/// Gives a range too narrow for its ticks to be told apart a width.
void Widen(double& start, double& end) {
    constexpr double kNarrowest = 1e-10;
    const double magnitude = std::abs(start) + std::abs(end);
    // The limit grows with the values, and equal ends would later mean a division by zero. Two
    // ends at 5 have magnitude 10 and margin 1, giving 4 to 6; two ends at 0 give -0.1 to 0.1.
    if (std::abs(end - start) >= kNarrowest * std::max(magnitude, 1.0)) return;
    const double margin = magnitude < 0.01 ? 0.1 : magnitude / 10;
    start -= margin;
    end += margin;
}

int DecimalExponent(double value) {
    constexpr double kRoundingSlack = 1e-9;
    // The slack keeps a power of ten whose logarithm comes out a hair low from dropping to the
    // next exponent. 0.05 gives -2. The value must be above zero.
    return static_cast<int>(std::floor(std::log10(value) + kRoundingSlack));
}

std::string NumberText(double value, bool withExponent, int decimals) {
    char text[32];
    std::snprintf(text, sizeof text, withExponent ? "%.*e" : "%.*f", decimals, value);
    return text;
}

/// Draws in the terms of a ruler: along it from its start, and across it from the edge of the drawing area.
class RulerPainter {
public:
    RulerPainter(wxDC& dc, const ktRuler& ruler)
        : dc_(dc),
          ruler_(ruler),
          length_(ruler.horizontal ? ruler.band.width : ruler.band.height),
          scale_(ruler.start, ruler.end, length_),
          ink_(ruler.colour.GetLuminance() < 0.5 ? *wxWHITE : *wxBLACK),
          freeTo_(length_) {}

    void DrawBand() {
        const wxRect& band = ruler_.band;
        dc_.SetBrush(wxBrush(ruler_.colour));
        dc_.SetPen(wxPen(Shade(0.25)));
        dc_.DrawRectangle(band);
        dc_.SetPen(wxPen(ktMixColours(ruler_.colour, *wxWHITE, ink_ == *wxBLACK ? 0.7 : 0.06)));
        dc_.DrawLine(band.x + 1, band.y + 1, band.GetRight() - 1, band.y + 1);
        dc_.DrawLine(band.x + 1, band.y + 1, band.x + 1, band.GetBottom() - 1);
    }

    void DrawTicks() {
        dc_.SetPen(wxPen(Shade(0.6)));
        for (const auto& tick : scale_.ticks) {
            const int length = scale_.IsMajor(tick) ? kMajorTickLength : kMinorTickLength;
            dc_.DrawLine(PointAt(tick.offset, 0), PointAt(tick.offset, length));
        }
    }

    /// At the end of the larger values.
    void DrawUnit() {
        if (ruler_.unit.empty()) return;
        const int width = dc_.GetTextExtent(ruler_.unit).x;
        const int room = width + 2 * kTextMargin;
        // On a ruler 300 pixels long, a unit 20 wide needs room for 30: it starts at 275 and
        // numbers must end before 270. Reversed, it starts at 5 and numbers must start after 30.
        const bool reversed = ruler_.end < ruler_.start;
        (reversed ? freeFrom_ : freeTo_) = reversed ? room : length_ - room;
        dc_.SetTextForeground(ink_);
        DrawText(ruler_.unit, reversed ? kTextMargin : length_ - kTextMargin - width);
    }

    /// Long numbers go to every second or third major tick. None is drawn in part.
    void DrawNumbers() {
        struct Number {
            ktRulerScale::Tick tick;
            wxString text;
            int width;
        };
        std::vector<Number> numbers;
        int widest = 0;
        for (const auto& tick : scale_.ticks) {
            if (!scale_.IsMajor(tick)) continue;
            const wxString text = ToWx(scale_.Label(tick));
            numbers.push_back({tick, text, dc_.GetTextExtent(text).x});
            widest = std::max(widest, numbers.back().width);
        }
        // Also covers a scale that was given no pixels, whose pixelsPerStep of 0 must not reach
        // the division.
        if (numbers.empty()) return;

        // With the widest text 62 pixels and 40 pixels per step, 67 / 40 rounds up to 2, so every
        // second major tick gets a number.
        const auto stride = static_cast<long long>(std::ceil((widest + kTextMargin) / scale_.pixelsPerStep));
        dc_.SetTextForeground(Shade(0.8));
        for (const auto& [tick, text, width] : numbers) {
            const double from = tick.offset - width / 2;
            // The index counts from the value zero, not from the ruler's start, so scrolling does
            // not move numbers to other values. With stride 2 and minorCount 5, indexes divisible
            // by 10 qualify.
            if (tick.index % (stride * scale_.minorCount) == 0 && from > freeFrom_ && from + width < freeTo_)
                DrawText(text, from);
        }
    }

private:
    wxColour Shade(double share) const { return ktMixColours(ruler_.colour, ink_, share); }

    // across counts away from the drawing area, so its direction depends on the side the band is
    // on. On a vertical ruler along counts upwards from the bottom, against pixel y.
    wxPoint PointAt(double along, int across) const {
        const wxRect& band = ruler_.band;
        const int pixels = static_cast<int>(std::lround(along));
        if (ruler_.horizontal)
            return {band.x + pixels, ruler_.beforeArea ? band.GetBottom() - across : band.y + across};
        return {ruler_.beforeArea ? band.GetRight() - across : band.x + across, band.y + band.height - pixels};
    }

    /// Texts of a vertical ruler read upwards.
    void DrawText(const wxString& text, double along) {
        // The point is the text's upper left corner, so a band before the area needs the text
        // height on top of the tick length to clear the ticks.
        const wxPoint corner = PointAt(along, kMajorTickLength + (ruler_.beforeArea ? dc_.GetCharHeight() : 1));
        if (ruler_.horizontal)
            dc_.DrawText(text, corner);
        else
            dc_.DrawRotatedText(text, corner, 90);
    }

    wxDC& dc_;
    const ktRuler& ruler_;
    int length_;
    ktRulerScale scale_;
    wxColour ink_;
    /// The stretch that the unit leaves for the numbers.
    int freeFrom_ = 0;
    int freeTo_;
};

}  // namespace

ktRulerScale::ktRulerScale(double start, double end, int pixels) {
    // Leaves the scale without ticks.
    if (pixels <= 0 || !std::isfinite(end - start)) return;
    Widen(start, end);
    const auto [low, high] = std::minmax(start, end);
    step = vzIncrement(high - low, std::max(1.0, pixels / kPixelsPerMajorTick));
    minorCount = vzSubIncrement(step);
    pixelsPerStep = step / (high - low) * pixels;
    ChooseNotation(low, high);

    constexpr double kEndSlack = 1e-4;  // keeps a tick that lies exactly on an end
    const double minorStep = step / minorCount;
    const auto last = static_cast<long long>(std::floor(high / minorStep + kEndSlack));
    // Ticks are whole multiples of the minor step, which avoids the error of repeated adding. With
    // a minor step of 0.5 and low at 1.2, the first index is 3, for the value 1.5.
    for (auto i = static_cast<long long>(std::ceil(low / minorStep - kEndSlack)); i <= last; ++i) {
        const double value = static_cast<double>(i) * minorStep;
        // A reversed range makes both differences negative, so offsets still count from start:
        // from 10 down to 0 over 200 pixels, 7.5 lies at 50.
        ticks.push_back({i, value, (value - start) / (end - start) * pixels});
    }
}

/// Very large and very small numbers get an exponent, unless that makes them longer.
void ktRulerScale::ChooseNotation(double low, double high) {
    // Including step keeps mantissaDecimals from going negative.
    const double largest = std::max({std::abs(low), std::abs(high), step});
    const int plainDecimals = std::max(0, -DecimalExponent(step));
    const int mantissaDecimals = DecimalExponent(largest) - DecimalExponent(step);
    const bool extreme = high > 99999 || low < -9999 || largest < 0.002;
    // 12000000 with a step of 2000000 becomes 1.2e+07, 7 characters against 8. 250000 with a step
    // of 50000 stays plain, as 2.5e+05 is longer.
    withExponent_ = extreme && NumberText(largest, true, mantissaDecimals).size() <
                                   NumberText(largest, false, plainDecimals).size();
    decimals_ = withExponent_ ? mantissaDecimals : plainDecimals;
}

std::string ktRulerScale::Label(const Tick& tick) const {
    return tick.index == 0 && withExponent_ ? "0" : NumberText(tick.value, withExponent_, decimals_);
}

void ktRuler::Draw(wxDC& dc) const {
    if (band.IsEmpty()) return;
    const wxDCClipper clip(dc, band);
    // Set before the painter runs, because it measures texts with this font.
    const wxDCFontChanger font(dc, wxFontInfo(kFontSize).Family(wxFONTFAMILY_SWISS));
    const wxDCTextColourChanger textColour(dc, colour);

    RulerPainter painter(dc, *this);
    painter.DrawBand();
    painter.DrawTicks();
    painter.DrawUnit();
    painter.DrawNumbers();
}
