#pragma once

#include <array>
#include <vector>

#include "editor/placed/ktsectionstructure.h"
#include "editor/sections/maskcut.h"

class ktSection;
class uiDrawOptions;
class wxColour;

/// The materials along that part of a section which a window shows.
class uiSectionMaterials {
public:
    struct Cell {
        int column, row;  ///< from 1
        RectT<double> rect;
        const ktSectionStructure::Filling& filling;
    };

    explicit uiSectionMaterials(const ktSection& section) : section_(section) {}

    /// Before each drawing. True when they had to be found anew: the document, the section or the view has changed.
    bool EnsureStructure(const uiDrawOptions& options);
    /// Column by column, from the bottom.
    std::vector<Cell> GetCells() const;
    /// One for each run of cells that continue each other, in the widest stretch that has the room.
    void DrawLabels(uiDrawOptions& options) const;

    static wxColour GetColour(const ktSectionStructure::Filling& filling);

private:
    struct Source {
        bool operator==(const Source&) const = default;

        std::array<int, 3> changeCounts{};
        double from = 0, to = 0;
        ktCutResolution resolution;
    };

    const ktSection& section_;
    Source source_;
    ktSectionStructure structure_;
};
