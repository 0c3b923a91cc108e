/*
 * Draws the key to a map: a bar of stacked colours with a numbered scale and a heading beside the
 * plot, and a one-line remark in the corner. Both entry points first measure their text and shrink
 * it to the room there is, then draw, and finally set the text to the widget's standard size and
 * alignment. The bar and its ticks are placed from the same value range, which is what makes a
 * number stand beside its colour.
 */
#include "ui/charts/maps/maplegend.h"

#include <algorithm>
#include <cmath>

#include "ui/charts/engine/vzplotrane.h"

namespace {

constexpr float kSmallText = 0.85f;
/// A narrow window paints text somewhat larger than it was measured.
constexpr double kTextGrowth = 1.18;

// The wanted size is set first because the measuring uses the current style. Text is only ever
// made smaller: with a share of 0.85, a widest text of 100 and room for 80, the share becomes
// 0.68.
void ChooseTextSize(vzPlotraneW& widget, float share, const std::vector<std::string>& texts, int room) {
    widget.SetTextStyle(-1, 0, share * widget.TextSize(), 0);
    double widest = 0;
    for (const std::string& text : texts)
        widest = std::max(widest, kTextGrowth * vzTextWidth(text, widget.DrawingState().text));
    if (widest > room) widget.SetTextStyle(-1, 0, static_cast<float>(share * widget.TextSize() * room / widest), 0);
}

// Sets fixed defaults instead of what was there before, so an angle or alignment chosen by the
// caller does not survive.
void RestoreTextStyle(vzPlotraneW& widget) {
    widget.SetTextStyle(-1, 0, widget.TextSize(), 0);
    widget.TextAlign(kvzAlignLeft, kvzAlignTop);
}

void PaintBar(vzPlotraneW& widget, const RectT<int>& bar, std::vector<vzColour> colours) {
    vzCellImage cells{{1.0f * bar.left, 1.0f * bar.right}, {1.0f * bar.bottom}, {}, std::move(colours), true};
    for (std::uint16_t level = 0; level < cells.colours.size(); ++level) {
        cells.levels.push_back(level);
        // The edges rise from the bottom, which is already in the list, so n colours get n + 1
        // edges and the first colour lies lowest. A bar from 200 up to 100 with 4 colours has
        // edges at 200, 175, 150, 125 and 100.
        cells.yEdges.push_back(bar.bottom - bar.Height() * (level + 1.0f) / cells.colours.size());
    }
    widget.FillCells(std::move(cells));
    widget.RectangleW(bar.left, bar.top, bar.right, bar.bottom);
}

}  // namespace

void vzDrawColourBar(vzPlotraneW& widget, std::vector<vzColour> colours, const vzValueRange& range,
                     const std::string& title) {
    const RectT<int> plot = widget.PlotRect();
    const int unit = widget.CharWidth(), edge = widget.UnitWidth() - widget.TextGap();
    // An empty range is refused here because the position of a tick is divided by max - min.
    if (edge - plot.right < 4 * unit || range.IsEmpty()) return;
    // One character wide: with a unit of 9 and the plot ending at 400 the bar runs from 406 to
    // 415.
    const RectT<int> bar(plot.right + unit * 2 / 3, plot.top, plot.right + unit * 5 / 3, plot.bottom);
    PaintBar(widget, bar, std::move(colours));

    const vzAxisTicks scale =
        vzMakeTicks(range.min, range.max, -widget.DefaultIntervals(kvzZ), false, widget.SignificantDigits());
    std::vector<std::string> numbers;
    for (const vzTick& tick : scale.ticks) numbers.push_back(tick.number);
    const int tickEnd = bar.right + unit / 4, numberStart = tickEnd + unit / 4;
    ChooseTextSize(widget, kSmallText, numbers, edge - numberStart);
    widget.TextAlign(kvzAlignLeft, kvzAlignMiddle);
    for (const vzTick& tick : scale.ticks) {
        if (!tick.major) continue;
        // Linear like the colours: on a bar from 200 up to 100 for the range 0 to 10, the value
        // 2.5 stands at 175.
        const int y =
            vzPlotraneW::ToUnit(bar.bottom - bar.Height() * (tick.value - range.min) / (range.max - range.min));
        widget.MoveToW(bar.right, y);
        widget.LineToW(tickEnd, y);
        widget.OutTextXY(numberStart, y, tick.number.c_str());
    }

    const std::string heading = scale.offset.empty() ? title : title + "   " + scale.offset;
    ChooseTextSize(widget, 1, {heading}, edge - plot.left);
    const int halfWidth = vzPlotraneW::ToUnit(kTextGrowth * vzTextWidth(heading, widget.DrawingState().text) / 2);
    widget.TextAlign(kvzAlignCentre, kvzAlignBottom);
    // Centred over the bar unless that would pass the right edge. With the bar's centre at 410,
    // the edge at 440 and a half width of 60, the centre moves to 380.
    widget.OutTextXY(std::min(bar.getCentre().x, edge - halfWidth), bar.top - 2 * widget.TextGap(), heading.c_str());
    RestoreTextStyle(widget);
}

void vzWriteRemark(vzPlotraneW& widget, const std::string& text) {
    ChooseTextSize(widget, kSmallText, {text}, widget.UnitWidth() - 2 * widget.TextGap());
    widget.TextAlign(kvzAlignLeft, kvzAlignTop);
    widget.OutTextXY(widget.TextGap(), widget.TextGap(), text.c_str());
    RestoreTextStyle(widget);
}
