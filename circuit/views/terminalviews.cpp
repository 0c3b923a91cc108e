/*
 * Draws sources, drives and monitors as a head on a stem. Each Draw first calls DrawStem, which
 * paints the stem in the circuit's frame and hands back a painter centred on the head but not
 * turned with the object, so that suns and letters stay upright. The head then covers the end of
 * the stem, which is why that order matters. Current and voltage drives share one Draw and differ
 * in their letter.
 */
#include "circuit/views/terminalviews.h"

#include <wx/menu.h>

#include <algorithm>

#include "circuit/elements/vqelecdrive.h"
#include "circuit/elements/vqmonitor.h"
#include "circuit/elements/vqoptosource.h"
#include "circuit/frame/vqcommandids.h"
#include "circuit/results/runresults.h"
#include "circuit/sheets/attachmentsheets.h"
#include "circuit/views/symbolpainter.h"
#include "wx/tdtw/calculatorwindow/instrumentsmenu.h"

// The macro also defines CreatePropertyEditor for the view. uiVqElecDrive leaves DrawLetter pure
// and cannot be created, so it gets a class record without a factory, and its two subclasses bring
// their own sheets.
VQ_IMPLEMENT_VIEW(VqOptoSource, uiAppPlacedObject)
KT_IMPLEMENT_CLASS_NO_FACTORY(uiVqElecDrive, uiAppPlacedObject)
VQ_IMPLEMENT_VIEW(VqCurrDrive, uiAppPlacedObject)
VQ_IMPLEMENT_VIEW(VqVoltDrive, uiAppPlacedObject)
VQ_IMPLEMENT_VIEW(VqMonitor, uiAppPlacedObject)

namespace {

using Point = PointT<double>;

/// Draws the stem, from `start` to the head, along a direction of the object's frame. Answers a painter round the
/// middle of the head, whose axes are those of the circuit.
template <class Attachment>
VqSymbolPainter DrawStem(uiDrawOptions& options, const VqObject& object, const Point& direction, double start) {
    const auto along = [&](double distance) {
        return object.GetPlacement().ToAbs({direction.x * distance, direction.y * distance});
    };
    // The stem runs on to the middle of the head rather than to its edge, so no gap can show
    // between them after rounding to pixels.
    const Point middle = along(Attachment::kStemLength + Attachment::kHeadSize / 2);
    VqSymbolPainter stem(options);
    stem.SetLine(VqColours::Ink(), Attachment::kStemWidth);
    stem.DrawRoute({{along(start), middle}});
    return {options, middle, 0};
}

/// The rim never gets thinner than a pixel, and is left out where it would hide the face.
void DrawDial(VqSymbolPainter& painter, double diameter, double rim, const wxColour& face) {
    if (!painter.ShowsDetailOf(diameter)) return painter.FillDisc({}, diameter / 2, face);
    painter.FillDisc({}, diameter / 2, VqColours::Ink());
    // One divided by the pixels of a unit is the size of a pixel in user units. At 40 pixels per
    // unit that is 0.025, so a rim of 0.02 would be drawn 0.025 wide.
    painter.FillDisc({}, diameter / 2 - std::max(rim, 1 / painter.ToPixels(1)), face);
}

}  // namespace

void uiVqOptoSource::Draw(uiDrawOptions& options) {
    constexpr double kHalfSide = VqOptoSource::kHeadSize / 2, kLine = VqOptoSource::kStemWidth;
    constexpr double kSun = 0.05, kRayStart = 0.1, kRayEnd = 0.2;
    VqSymbolPainter head = DrawStem<VqOptoSource>(options, GetObject(), {1, 0}, VqSymbolPainter::kPortClearance);
    head.FillBar({-kHalfSide, kHalfSide, kHalfSide, -kHalfSide}, VqColours::Ink());
    // When small, the head stays a solid square of ink.
    if (!head.ShowsDetailOf(VqOptoSource::kHeadSize)) return;

    const double inside = kHalfSide - std::max(kLine, 1 / head.ToPixels(1));
    head.FillBar({-inside, inside, inside, -inside}, VqColours::Paper());
    head.FillDisc({}, kSun, VqColours::Ink());
    // Eight rays, from 0 to 315 degrees. Each is a thin rectangle along u, turned about the
    // centre; it starts at 0.1, which leaves a gap of 0.05 round the sun.
    for (int degrees = 0; degrees < 360; degrees += 45) {
        const ktTransformMatrix turn(degrees, 0, 0);
        head.FillPolygon({turn.Multiply({kRayStart, kLine / 2}), turn.Multiply({kRayEnd, kLine / 2}),
                          turn.Multiply({kRayEnd, -kLine / 2}), turn.Multiply({kRayStart, -kLine / 2})},
                         VqColours::Ink());
    }
}

void uiVqElecDrive::Draw(uiDrawOptions& options) {
    constexpr double kRadius = VqElecDrive::kHeadSize / 2;
    VqSymbolPainter head = DrawStem<VqElecDrive>(options, GetObject(), {0, 1}, 0);
    DrawDial(head, VqElecDrive::kHeadSize, VqElecDrive::kStemWidth, VqColours::kGuide);
    // Asking for 0.7 of the head is stricter than the test in DrawDial, so on zooming out the
    // letter goes before the rim does.
    if (!head.ShowsDetailOf(VqElecDrive::kHeadSize * 0.7)) return;
    // Has to come before DrawLetter, whose coordinates are fractions of the radius.
    head.SetUnits(kRadius, kRadius);
    DrawLetter(head);
}

// clang-format off

void uiVqCurrDrive::DrawLetter(VqSymbolPainter& painter) {
    // The farthest corners, at 0.3 and 0.5, lie about 0.58 of the radius from the middle, so the
    // letter stays within the dial. It is black in both themes because the face keeps its colour
    // too.
    painter.FillPolygon({{-0.3, 0.5}, {-0.3, 0.3}, {-0.1, 0.3}, {-0.1, -0.3}, {-0.3, -0.3}, {-0.3, -0.5},
                         {0.3, -0.5}, {0.3, -0.3}, {0.1, -0.3}, {0.1, 0.3}, {0.3, 0.3}, {0.3, 0.5}}, VqColours::kBlack);
}

// clang-format on

void uiVqVoltDrive::DrawLetter(VqSymbolPainter& painter) {
    painter.FillPolygon({{-0.4, 0.4}, {-0.1, -0.5}, {0.1, -0.5}, {0.4, 0.4}, {0.2, 0.4}, {0, -0.2}, {-0.2, 0.4}},
                        VqColours::kBlack);
}

void uiVqMonitor::Draw(uiDrawOptions& options) {
    VqSymbolPainter head = DrawStem<VqMonitor>(options, GetObject(), {1, 0}, VqSymbolPainter::kPortClearance);
    DrawDial(head, VqMonitor::kHeadSize, VqMonitor::kStemWidth, VqColours::kMonitor);
}

void uiVqMonitor::AddContextMenuItems(wxMenu& menu) {
    menu.AppendSeparator();
    // The submenu belongs to the menu once appended, and its instruments are looked up anew for
    // each menu.
    menu.Append(kVqIdInstrumentsMenu, "&Instruments results",
                new InstrumentsMenu(GetMonitorInstruments(static_cast<VqMonitor&>(GetObject()))));
    menu.Append(kVqIdSpectraResults, "&Spectra results");
}
