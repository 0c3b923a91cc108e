// The symbols of the sections. Coordinates are multiples of the symbol's length and width, from its middle.

#include <algorithm>

#include "circuit/sections/vqwgsection.h"
#include "circuit/views/sectionviews.h"
#include "circuit/views/symbolpainter.h"

namespace {

constexpr double kThinLine = 0.02, kGratingLine = 0.03;
/// Less than so many pixels apart, the lines of a grating would run together.
constexpr double kClosestLines = 2;

void DrawGrating(VqSymbolPainter& painter, double length) {
    // The five lines lie a tenth of the length apart. At 30 pixels of length the gaps are 3 pixels
    // and all are drawn. At 15 they would be 1.5, so only lines -2, 0 and 2 remain, 3 pixels
    // apart.
    const int step = painter.ToPixels(0.1 * length) < kClosestLines ? 2 : 1;
    painter.SetLine(VqColours::kGuide, kGratingLine);
    for (int line = -2; line <= 2; line += step) painter.DrawLine({{0.1 * line, -0.2}, {0.1 * line, 0.2}});
}

/// The sign of what can be tuned.
void DrawSlantedArrow(VqSymbolPainter& painter) {
    // This pen stays set after the arrow, and the letter of the simple modulator is drawn with it.
    painter.SetLine(VqColours::kGuide, kThinLine);
    painter.DrawLine({{-0.25, -0.35}, {0.25, 0.35}});
    painter.DrawLine({{0.15, 0.35}, {0.25, 0.35}, {0.25, 0.23}});
}

}  // namespace

void uiVqSection::DrawSymbol(VqSymbolPainter& painter) {
    painter.DrawBox(kBody, VqColours::kSection);
    if (!painter.ShowsDetailOf(GetElement().GetSymbolWidth())) return;
    // The marker comes before the figures, which may therefore cover it.
    if (IsZStepSection(&static_cast<VqSection&>(GetElement()))) DrawZStepMarker(painter);
    DrawFigures(painter);
}

void uiVqWGSection::DrawFigures(VqSymbolPainter& painter) {
    // The grating goes first, so that the core lies on top of it. A class with another shape of
    // guide replaces DrawCore alone and keeps the grating.
    if (GetWGSection().HasGrating()) DrawGrating(painter, GetElement().GetSymbolLength());
    DrawCore(painter);
}

void uiVqWGSection::DrawCore(VqSymbolPainter& painter) {
    painter.FillBar({-0.3, 0.05, 0.3, -0.05}, VqColours::kGuide);
}

// Two waves run each way, one ahead of the other.
void uiVqDispWGSection::DrawFigures(VqSymbolPainter& painter) {
    uiVqWGSection::DrawFigures(painter);
    // A way of -1 negates both coordinates, which turns the first pair of arrows half round the
    // middle to make the second.
    for (const double way : {1, -1}) {
        for (const auto& [tip, v] : {std::pair(0.25, 0.33), std::pair(0.1, 0.17)}) {
            const double head = tip - 0.07;
            // The pen is set anew for each arrow because FillPolygon leaves a transparent one
            // behind. With a tip at 0.25 the shaft ends at 0.18, where the head begins.
            painter.SetLine(VqColours::kGuide, kThinLine, true);
            painter.DrawLine({{way * -0.25, way * v}, {way * head, way * v}});
            painter.FillPolygon({{way * head, way * v + 0.06}, {way * tip, way * v}, {way * head, way * v - 0.06}},
                                VqColours::kGuide);
        }
    }
}

void uiVqEAModulator::DrawFigures(VqSymbolPainter& painter) {
    uiVqGainWGSection::DrawFigures(painter);
    DrawSlantedArrow(painter);
}

void uiVqSimpleModulator::DrawFigures(VqSymbolPainter& painter) {
    uiVqGainWGSection::DrawFigures(painter);
    DrawSlantedArrow(painter);
    // The letter S
    painter.DrawLine({{0.35, -0.15}, {0.3, -0.15}});
    // The upper arc runs from the top at v = -0.15 round the left to v = -0.25. The lower one
    // starts at the bottom, v = -0.35, and runs round the right to the same point, so the two
    // halves join there.
    painter.DrawArc({0.3, -0.2}, 0.05, 90, 180);
    painter.DrawArc({0.3, -0.3}, 0.05, -90, 180);
    painter.DrawLine({{0.3, -0.35}, {0.25, -0.35}});
}

// clang-format off

void uiVqTaperSection::DrawCore(VqSymbolPainter& painter) {
    // The guide is 0.1 of the width on the left and 0.3 on the right. It widens between u = -0.2
    // and 0.2, with straight ends.
    painter.FillPolygon({{-0.3, 0.05}, {-0.2, 0.05}, {0.2, 0.15}, {0.3, 0.15},
                         {0.3, -0.15}, {0.2, -0.15}, {-0.2, -0.05}, {-0.3, -0.05}}, VqColours::kGuide);
}

void uiVqTaperEAModulator::DrawFigures(VqSymbolPainter& painter) {
    uiVqGainTaperSection::DrawFigures(painter);
    DrawSlantedArrow(painter);
}

void uiVqYJunction::DrawFigures(VqSymbolPainter& painter) {
    // The arms part at the inner corner {0, 0} and end centred on v = 0.25 and -0.25.
    painter.FillPolygon({{-0.3, -0.05}, {-0.05, -0.05}, {0.2, -0.3}, {0.3, -0.3}, {0.3, -0.2}, {0.2, -0.2}, {0, 0},
                         {0.2, 0.2}, {0.3, 0.2}, {0.3, 0.3}, {0.2, 0.3}, {-0.05, 0.05}, {-0.3, 0.05}},
                        VqColours::kGuide);
}

void uiVqDireCoupler::DrawFigures(VqSymbolPainter& painter) {
    // The second guide mirrors the first across v = 0. Between u = -0.1 and 0.1 they run closest,
    // with a gap of 0.1 of the width.
    for (const double s : {1, -1})
        painter.FillPolygon({{-0.3, s * 0.2}, {-0.2, s * 0.2}, {-0.1, s * 0.05}, {0.1, s * 0.05}, {0.2, s * 0.2},
                             {0.3, s * 0.2}, {0.3, s * 0.3}, {0.2, s * 0.3}, {0.1, s * 0.15}, {-0.1, s * 0.15},
                             {-0.2, s * 0.3}, {-0.3, s * 0.3}}, VqColours::kGuide);
}

void uiVqWGCross::DrawFigures(VqSymbolPainter& painter) {
    // Each pass fills one slanted band, and the sign of s picks the diagonal.
    for (const double s : {1, -1})
        painter.FillPolygon({{-0.25, s * 0.3}, {-0.3, s * 0.2}, {0.25, s * -0.3}, {0.3, s * -0.2}}, VqColours::kGuide);
}

void uiVqMZI::DrawFigures(VqSymbolPainter& painter) {
    // Both arms are filled as one solid shape, out of which the next polygon cuts the middle by
    // painting it in the colour of the box. The order matters, and that colour must stay the one
    // DrawSymbol gives the box.
    painter.FillPolygon({{-0.3, -0.05}, {-0.2, -0.05}, {-0.2, -0.2}, {-0.1, -0.3}, {0.1, -0.3}, {0.2, -0.2},
                         {0.2, -0.05}, {0.3, -0.05}, {0.3, 0.05}, {0.2, 0.05}, {0.2, 0.2}, {0.1, 0.3}, {-0.1, 0.3},
                         {-0.2, 0.2}, {-0.2, 0.05}, {-0.3, 0.05}}, VqColours::kGuide);
    // The room between the arms
    painter.FillPolygon({{-0.1, -0.15}, {-0.05, -0.2}, {0.05, -0.2}, {0.1, -0.15},
                         {0.1, 0.15}, {0.05, 0.2}, {-0.05, 0.2}, {-0.1, 0.15}}, VqColours::kSection);
}

// clang-format on

// A matrix of three by three cells, square whatever the number of ports.
void uiVqFIRSection::DrawFigures(VqSymbolPainter& painter) {
    const double length = GetElement().GetSymbolLength(), width = GetElement().GetSymbolWidth();
    // The cell is sized by the shorter side, then divided by length and width to get multiples of
    // each. With length 20 and width 10 it is 1.82, so u is 0.091 and v is 0.182, and the block
    // measures 5.46 both ways.
    const double cell = 0.182 * std::min(length, width);
    const double u = cell / length, v = cell / width;
    painter.FillBar({-1.5 * u, 1.5 * v, 1.5 * u, -1.5 * v}, VqColours::kWhite);
    if (painter.ToPixels(cell) < kClosestLines) return;
    // Lines in the colour of the box look like gaps between white cells. When the cells are too
    // small for them, the plain white square remains.
    painter.SetLine(VqColours::kSection, kThinLine);
    for (const double side : {0.5, -0.5}) {
        painter.DrawLine({{side * u, -1.5 * v}, {side * u, 1.5 * v}});
        painter.DrawLine({{-1.5 * u, side * v}, {1.5 * u, side * v}});
    }
}
