#pragma once

#include <vector>

#include "common/containers/points.h"

class ktAppPlacedObject;
class ktDevice;
class ktLayer;
class ktMaterialSpec;

/// The materials along a cut, as columns of rows. It points into its document, so a change of that ends it.
struct ktSectionStructure {
    /// All pointers are null for the background.
    struct Filling {
        bool operator==(const Filling&) const = default;

        const ktLayer* layer = nullptr;
        const ktAppPlacedObject* object = nullptr;
        const ktMaterialSpec* material = nullptr;
        bool graded = false;
    };
    struct Row : Filling {
        double height = 0;
    };
    struct Column {
        double width = 0;
        std::vector<Row> rows;  ///< from the bottom
    };

    static ktSectionStructure Build(const ktDevice& document, const PointT<double>& start, const PointT<double>& end,
                                    double xResolution, double yResolution);

    /// Columns and rows count from 1. Whether a row with the same filling in the column before overlaps this one.
    bool ContinuesPreviousColumn(int column, int row) const;
    /// The first place, from the left, where the row and those that continue it leave room for a label. Its rectangle
    /// counts from the start of the cut and from y = 0.
    bool FindLabelPlace(int column, int row, double labelWidth, double labelHeight, RectT<double>& place) const;

    double width = 0;
    double height = 0;
    std::vector<Column> columns;
};
