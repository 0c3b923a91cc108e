#pragma once

#include <optional>

#include "editor/placed/ktsectionstructure.h"
#include "editor/sections/maskcut.h"
#include "ui/canvas/uicobject.h"

class ktSection;

/// The materials along a section as coloured cells with borders and names. The section must outlive it.
class uiDesignSection : public UICObject {
public:
    /// In this canvas layer it draws its borders and names once more, over whatever lies between.
    static constexpr int kOutlineLayer = 5;

    uiDesignSection(const ktSection& section, bool showsInstruments);

    /// True when it had to be built: the document or the section has changed, or the view is enlarged more than twice.
    bool EnsureStructure(const ktCutResolution& resolution);

    void Draw(uiDrawOptions& options) override;
    void DrawLayer(uiDrawOptions& options, int layerIndex) override;
    bool Contains(const PointT<double>&) const override { return false; }
    RectT<double> getBoundingRect() const override;
    double getBoundingCircle() const override;

private:
    struct Cell {
        int column, row;  ///< from 1
        RectT<double> rect;
        const ktSectionStructure::Filling& filling;
    };

    std::vector<Cell> GetCells() const;
    void DrawBorders(uiDrawOptions& options, const std::vector<Cell>& cells) const;
    void DrawInstruments(uiDrawOptions& options, bool outline) const;
    void DrawLabels(uiDrawOptions& options, const std::vector<Cell>& cells) const;

    const ktSection& section_;
    bool showsInstruments_;
    ktSectionStructure structure_;
    std::optional<std::array<int, 3>> changeCounts_;
    ktCutResolution resolution_;
};
