#include "structure/sectionviews/uidesignsection.h"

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

wxColour ColourOf(const Filling& filling) {
    if (!filling.layer) return ktIsDarkTheme() ? wxColour(36, 38, 52) : wxColour(234, 236, 252);
    const auto [red, green, blue] = filling.layer->GetColour();
    return wxColour(red, green, blue);
}

bool AreOfOnePiece(const Filling& a, const Filling& b) {
    return a.layer == b.layer && a.object == b.object;
}

uiInstrumentInk InkOf(const ktInstrument& instrument, bool outline) {
    const auto* sensor = dynamic_cast<const ktSensor*>(&instrument);
    if (!sensor) return outline ? uiInstrumentInk::kExcitorOutline : uiInstrumentInk::kExcitor;
    if (outline) return uiInstrumentInk::kSensorOutline;
    return sensor->IsReferenceSensor() ? uiInstrumentInk::kReferenceSensor : uiInstrumentInk::kSensor;
}

}  // namespace

uiDesignSection::uiDesignSection(const ktSection& section, bool showsInstruments)
    : section_(section), showsInstruments_(showsInstruments) {
    canSelect = canMultiSelect = canCopy = false;
}

bool uiDesignSection::EnsureStructure(const ktCutResolution& resolution) {
    const ktDevice& document = *section_.GetDevice();
    const std::array counts{document.GetChangeCount(), document.GetRootDevice().GetChangeCount(),
                            section_.GetChangeCount()};
    if (counts == changeCounts_ && !resolution_.IsTooCoarseFor(resolution)) return false;
    changeCounts_ = counts;
    resolution_ = resolution;
    structure_ = section_.BuildStructure(resolution.s / 2, resolution.y / 2);
    return true;
}

Rect uiDesignSection::getBoundingRect() const {
    const double start = section_.GetStartCoordinate();
    return {start, section_.GetDevice()->GetTotalThickness(), start + section_.GetAxisLength(), 0};
}

double uiDesignSection::getBoundingCircle() const {
    const Rect rect = getBoundingRect();
    return std::hypot(std::max(std::abs(rect.left), std::abs(rect.right)), rect.top);
}

std::vector<uiDesignSection::Cell> uiDesignSection::GetCells() const {
    std::vector<Cell> cells;
    double left = section_.GetStartCoordinate();
    for (int c = 1; const auto& column : structure_.columns) {
        double bottom = 0;
        for (int r = 1; const auto& row : column.rows) {
            cells.push_back({c, r++, {left, bottom + row.height, left + column.width, bottom}, row});
            bottom += row.height;
        }
        left += column.width;
        ++c;
    }
    return cells;
}

void uiDesignSection::Draw(uiDrawOptions& options) {
    EnsureStructure(uiGetCutResolution(options.getRectTransform()));
    const std::vector<Cell> cells = GetCells();
    wxDC& dc = *options.getDC();
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(wxBrush(ColourOf({})));
    uiDrawSectionOutline(options, ktGetRectOutline(getBoundingRect()));
    for (const Cell& cell : cells) {
        if (!cell.filling.layer) continue;
        dc.SetBrush(cell.filling.layer->GetBrush());
        uiDrawSectionOutline(options, ktGetRectOutline(cell.rect));
    }
    dc.SetPen(uiGetSectionBorderPen());
    DrawBorders(options, cells);
    DrawInstruments(options, false);
    if (EditorOptions.sectionViewShowMaterials) DrawLabels(options, cells);
}

void uiDesignSection::DrawLayer(uiDrawOptions& options, int layerIndex) {
    if (layerIndex != kOutlineLayer) return;
    EnsureStructure(uiGetCutResolution(options.getRectTransform()));
    options.getDC()->SetPen(ktMakeStructureOutlinePen());
    DrawBorders(options, GetCells());
    DrawInstruments(options, true);
}

void uiDesignSection::DrawBorders(uiDrawOptions& options, const std::vector<Cell>& cells) const {
    options.getDC()->SetBrush(*wxTRANSPARENT_BRUSH);
    uiDrawSectionOutline(options, ktGetRectOutline(getBoundingRect()));
    for (auto cell = cells.begin(); cell != cells.end(); ++cell) {
        const auto [left, top, right, bottom] = cell->rect;
        if (cell->row > 1 && !AreOfOnePiece(cell->filling, cell[-1].filling))
            options.UCS_DrawLineAccurate(left, bottom, right, bottom);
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

/// One for each run of cells that continue each other, in the widest stretch that has the room.
void uiDesignSection::DrawLabels(uiDrawOptions& options, const std::vector<Cell>& cells) const {
    constexpr double kWidths[] = {280, 140, 70, 31}, kHeight = 12.5;  // pixels
    const RectTransform& transform = options.getRectTransform();
    const double start = section_.GetStartCoordinate();
    for (const auto& [column, row, rect, filling] : cells) {
        if (structure_.ContinuesPreviousColumn(column, row)) continue;
        const ktMaterialSpec& material =
            filling.material ? *filling.material : section_.GetDevice()->GetBackground3DSpec();
        for (const double width : kWidths) {
            Rect place;
            if (!structure_.FindLabelPlace(column, row, transform.ToUsrDistanceX(width),
                                           transform.ToUsrDistanceY(kHeight), place))
                continue;
            uiDrawSectionRowLabel(options, {start + place.left, place.top, start + place.right, place.bottom},
                                  filling.graded, material, ColourOf(filling));
            break;
        }
    }
}
