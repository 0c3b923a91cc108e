/*
 * Finds the materials along the visible stretch of a section and labels them. EnsureStructure
 * builds the structure for that stretch and remembers what it was built from; GetCells turns it
 * into rectangles, and DrawLabels writes into those. Both read what the last EnsureStructure left
 * behind, so it has to run before them.
 */
#include "editor/sections/uisectionmaterials.h"

#include <wx/colour.h>

#include "editor/document/ktdevice.h"
#include "editor/layers/ktlayer.h"
#include "editor/placed/ktsection.h"
#include "editor/sections/sectiondrawing.h"
#include "ui/canvas/drawoptions.h"
#include "ui/toolkit/theme.h"

wxColour uiSectionMaterials::GetColour(const ktSectionStructure::Filling& filling) {
    // A filling without a layer gets a fixed tint, dark or pale to suit the theme.
    if (!filling.layer) return ktIsDarkTheme() ? wxColour(36, 38, 52) : wxColour(234, 236, 252);
    const auto [red, green, blue] = filling.layer->GetColour();
    return wxColour(red, green, blue);
}

bool uiSectionMaterials::EnsureStructure(const uiDrawOptions& options) {
    const ktDevice& document = *section_.GetDevice();
    const double start = section_.GetStartCoordinate();
    const RectT<double> view = options.GetDrawRect();
    // Holds everything the structure depends on. Scrolling alters the range and zooming the
    // resolution, so either leads to a new build.
    const Source source{
        {document.GetChangeCount(), document.GetRootDevice().GetChangeCount(), section_.GetChangeCount()},
        std::max(start, view.left),
        std::min(start + section_.GetAxisLength(), view.right),
        uiGetCutResolution(options.getRectTransform())};
    if (source == source_) return false;
    source_ = source;
    // Cleared first, so that nothing stale stays when the view misses the cut: a section from 10
    // to 20 in a view from 30 to 50 gives from = 30 and to = 20, and no columns.
    structure_ = {};
    if (source.from < source.to)
        structure_ =
            ktSectionStructure::Build(document, section_.GetPointAt(source.from), section_.GetPointAt(source.to),
                                      source.resolution.s / 2, source.resolution.y / 2);
    return true;
}

// Each cell refers to a filling inside structure_, so use the cells before the next rebuild.
std::vector<uiSectionMaterials::Cell> uiSectionMaterials::GetCells() const {
    std::vector<Cell> cells;
    double left = source_.from;
    for (int c = 1; const auto& column : structure_.columns) {
        double bottom = 0;
        for (int r = 1; const auto& row : column.rows) {
            // Rows stack upwards from 0: with heights 2 and 3 the second cell has its bottom at 2
            // and its top at 5.
            cells.push_back({c, r++, {left, bottom + row.height, left + column.width, bottom}, row});
            bottom += row.height;
        }
        left += column.width;
        ++c;
    }
    return cells;
}

void uiSectionMaterials::DrawLabels(uiDrawOptions& options) const {
    // Pixels. Where there is room a label keeps away from the borders.
    constexpr SizeT<double> kPlaces[] = {{280, 50}, {140, 30}, {70, 24}, {140, 12.5}, {70, 12.5}, {31, 12.5}};
    const RectTransform& transform = options.getRectTransform();
    for (const auto& [column, row, rect, filling] : GetCells()) {
        if (structure_.ContinuesPreviousColumn(column, row)) continue;
        const ktMaterialSpec& material =
            filling.material ? *filling.material : section_.GetDevice()->GetBackground3DSpec();
        // Tried in order, and the first that fits ends the search. A run without room for even 31
        // by 12.5 pixels gets no label.
        for (const auto& [width, height] : kPlaces) {
            RectT<double> place;
            if (!structure_.FindLabelPlace(column, row, transform.ToUsrDistanceX(width),
                                           transform.ToUsrDistanceY(height), place))
                continue;
            // Places are measured from the start of the structure, hence the shift by
            // source_.from.
            uiDrawSectionRowLabel(options,
                                  {source_.from + place.left, place.top, source_.from + place.right, place.bottom},
                                  filling.graded, material, GetColour(filling));
            break;
        }
    }
}
