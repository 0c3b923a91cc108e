/*
 * Draws a cut through the device as a picture that cannot be selected or copied. Draw paints a
 * background, the cells of the materials, their borders, the instruments and, if the option is on,
 * the labels; DrawLayer later repeats borders and instruments as outlines over what was drawn
 * between. Both first let the shared uiSectionMaterials bring its structure up to date and then
 * take the cells from it, so that order must be kept. Positions run along the section horizontally
 * and from 0 to the total thickness vertically.
 */
#include "structure/sectionviews/uidesignsection.h"

#include <wx/brush.h>
#include <wx/dc.h>

#include "editor/document/ktdevice.h"
#include "editor/options/kteditoroptions.h"
#include "editor/placed/ktsection.h"
#include "editor/sections/sectiondrawing.h"
#include "structure/instruments/ktsensors.h"
#include "structure/instrumentviews/instrumentcolours.h"
#include "structure/sectionviews/instrumentsinsection.h"
#include "ui/canvas/drawoptions.h"
#include "ui/toolkit/theme.h"

namespace {

using Rect = RectT<double>;
using Filling = ktSectionStructure::Filling;

// Both layer and object must match, so two touching objects of the same layer still get a border
// between them.
bool AreOfOnePiece(const Filling& a, const Filling& b) {
    return a.layer == b.layer && a.object == b.object;
}

// Whatever is not a sensor gets the excitor's inks. Reference sensors differ from other sensors in
// their filling only, not in their outline.
uiInstrumentInk InkOf(const ktInstrument& instrument, bool outline) {
    const auto* sensor = dynamic_cast<const ktSensor*>(&instrument);
    if (!sensor) return outline ? uiInstrumentInk::kExcitorOutline : uiInstrumentInk::kExcitor;
    if (outline) return uiInstrumentInk::kSensorOutline;
    return sensor->IsReferenceSensor() ? uiInstrumentInk::kReferenceSensor : uiInstrumentInk::kSensor;
}

}  // namespace

uiDesignSection::uiDesignSection(const ktSection& section, bool showsInstruments)
    : section_(section), showsInstruments_(showsInstruments), materials_(section) {
    canSelect = canMultiSelect = canCopy = false;
}

Rect uiDesignSection::getBoundingRect() const {
    const double start = section_.GetStartCoordinate();
    return {start, section_.GetDevice()->GetTotalThickness(), start + section_.GetAxisLength(), 0};
}

// The radius is taken about the origin, not about the middle of the section. The bottom lies at 0,
// so an upper corner is farthest: from -3 to 2 with a thickness of 4 it is hypot(3, 4) = 5.
double uiDesignSection::getBoundingCircle() const {
    const Rect rect = getBoundingRect();
    return std::hypot(std::max(std::abs(rect.left), std::abs(rect.right)), rect.top);
}

void uiDesignSection::Draw(uiDrawOptions& options) {
    materials_.EnsureStructure(options);
    const std::vector<Cell> cells = materials_.GetCells();
    wxDC& dc = *options.getDC();
    dc.SetPen(*wxTRANSPARENT_PEN);
    // The colour of an empty filling goes under the whole section first, which is why cells
    // without a layer can be skipped below.
    dc.SetBrush(wxBrush(uiSectionMaterials::GetColour({})));
    uiDrawSectionOutline(options, ktGetRectOutline(getBoundingRect()));
    for (const Cell& cell : cells) {
        if (!cell.filling.layer) continue;
        dc.SetBrush(cell.filling.layer->GetBrush());
        uiDrawSectionOutline(options, ktGetRectOutline(cell.rect));
    }
    dc.SetPen(uiGetSectionBorderPen());
    DrawBorders(options, cells);
    DrawInstruments(options, false);
    if (EditorOptions.sectionViewShowMaterials) materials_.DrawLabels(options);
}

void uiDesignSection::DrawLayer(uiDrawOptions& options, int layerIndex) {
    if (layerIndex != kOutlineLayer) return;
    materials_.EnsureStructure(options);
    options.getDC()->SetPen(ktMakeStructureOutlinePen());
    DrawBorders(options, materials_.GetCells());
    DrawInstruments(options, true);
}

void uiDesignSection::DrawBorders(uiDrawOptions& options, const std::vector<Cell>& cells) const {
    options.getDC()->SetBrush(*wxTRANSPARENT_BRUSH);
    uiDrawSectionOutline(options, ktGetRectOutline(getBoundingRect()));
    for (auto cell = cells.begin(); cell != cells.end(); ++cell) {
        const auto [left, top, right, bottom] = cell->rect;
        // This relies on the order of the cells: column by column, and upwards within each, with
        // rows counted from 1. The cell before is then the one beneath, and the first row needs no
        // line, as the outer outline runs there.
        if (cell->row > 1 && !AreOfOnePiece(cell->filling, cell[-1].filling))
            options.UCS_DrawLineAccurate(left, bottom, right, bottom);
        // Walks back through the lower cells of the same column and on through the column to the
        // left, then stops. Lower cells of the same column share no height with this one, so they
        // yield no line. A cell from 0 to 3 beside one from 2 to 5 gets a line from 2 to 3.
        for (auto other = std::reverse_iterator(cell); other != cells.rend() && other->column >= cell->column - 1;
             ++other) {
            const double from = std::max(bottom, other->rect.bottom), to = std::min(top, other->rect.top);
            if (to - from > ktCutTolerance && !AreOfOnePiece(cell->filling, other->filling))
                options.UCS_DrawLineAccurate(left, from, left, to);
        }
    }
}

void uiDesignSection::DrawInstruments(uiDrawOptions& options, bool outline) const {
    const ktDevice& document = *section_.GetDevice();
    if (!showsInstruments_ || !document.IsLayerVisible(ktOverlay::kInstrument)) return;
    for (const ktAppPlacedObject* object : document.GetInstruments()) {
        const auto& instrument = static_cast<const ktInstrument&>(*object);
        if (const auto cut = ktCutInstrument(instrument, ktCutLine::Of(section_)))
            uiDrawInstrumentCut(options, *cut, uiGetInstrumentColour(InkOf(instrument, outline)), outline);
    }
}
