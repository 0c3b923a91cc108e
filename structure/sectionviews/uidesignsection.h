#pragma once

#include "editor/sections/uisectionmaterials.h"
#include "ui/canvas/uicobject.h"

class ktSection;

/// The materials along a section as coloured cells with borders and names. The section must outlive it.
class uiDesignSection : public UICObject {
public:
    /// In this canvas layer it draws its borders and names once more, over whatever lies between.
    static constexpr int kOutlineLayer = 3;

    uiDesignSection(const ktSection& section, bool showsInstruments);

    void Draw(uiDrawOptions& options) override;
    void DrawLayer(uiDrawOptions& options, int layerIndex) override;
    bool Contains(const PointT<double>&) const override { return false; }
    RectT<double> getBoundingRect() const override;
    double getBoundingCircle() const override;

private:
    using Cell = uiSectionMaterials::Cell;

    void DrawBorders(uiDrawOptions& options, const std::vector<Cell>& cells) const;
    void DrawInstruments(uiDrawOptions& options, bool outline) const;

    const ktSection& section_;
    bool showsInstruments_;
    uiSectionMaterials materials_;
};
