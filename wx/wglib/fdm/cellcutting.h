#pragma once

// Cells are cut along the borders between materials, so that an integral sees all that lies between the nodes.

#include <memory>
#include <span>
#include <vector>

#include "wx/wglib/engines/layersums.h"

class MWGuide;
class RWGuide;

/// What the cell of a node covers of one direction of the window.
struct fdmCellRange {
    /// From the node, in steps along the mesh.
    double OffsetOf(double position) const { return (position - node) / step; }

    int index;
    double from;
    double to;
    double node;
    double step;  ///< negative in a mirror image
};

/// A part of a cell that is of one material.
struct fdmCellPiece {
    double Area() const { return width * height; }

    double width;
    double height;
    double right;  ///< of its middle from the node, in steps
    double up;
    double eps;  ///< for the field component of the node
    double absorption;
    wgLayerSums* sums;
};

struct fdmCutCell {
    /// Rows from below, each from the left.
    std::span<const fdmCellPiece> pieces;
    std::size_t perRow;
    bool hasObliqueBorder;
};

/// Cuts the cells of one field component, column by column.
class fdmCellCutter {
public:
    virtual ~fdmCellCutter() = default;
    virtual void SetColumn(const fdmCellRange& column) = 0;
    /// Valid until the next call.
    virtual fdmCutCell Cut(const fdmCellRange& row) = 0;
};

/// The piece of each layer in each strip has its own sums. Components count from 0.
std::unique_ptr<fdmCellCutter> fdmCutAlongLayers(const RWGuide& guide, const std::vector<wgStrip>& strips,
                                                 int component, wgLayerTable& sums);
/// Along the outlines. An oblique one is a staircase within each cell.
std::unique_ptr<fdmCellCutter> fdmCutAlongShapes(const MWGuide& guide, int component, wgShapeSums& sums);
