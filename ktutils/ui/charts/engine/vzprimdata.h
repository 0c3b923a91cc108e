#pragma once

// The recorded drawing of a chart. All positions are widget units. Every instruction carries its own pen and fill,
// so that a replay can begin anywhere.

#include <cstdint>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "common/containers/points.h"
#include "ui/charts/engine/vztext.h"
#include "ui/charts/engine/vztypes.h"

/// A colour of its own, or an entry of the palette, which changes when a chart is painted in monochrome.
struct vzInk {
    vzColour rgb;
    int paletteIndex = -1;

    static vzInk OfPalette(int index) { return {vzPaletteColour(index), index}; }
    bool operator==(const vzInk&) const = default;
};

struct vzPen {
    vzInk ink;
    int style = kvzSolid;
    int width = 1;  ///< Units; never painted thinner than a pixel.

    bool operator==(const vzPen&) const = default;
};

struct vzFill {
    vzInk ink;
    int style = kvzSolid;
    int monochromeDensity = 0;  ///< Dark pixels in 8 of the stipple that stands for it in monochrome; 0 for none.

    bool operator==(const vzFill&) const = default;
};

/// How a face of the 3D box lies on the widget: (x, y) of the face appears at origin + x across + y down.
struct projectPlaneParms {
    bool on = false;
    int a = 0, b = 0, c = 0, code = 0;  ///< As given to SetProjectPlane.
    PointT<double> origin{0, 0}, across{1, 0}, down{0, 1};

    PointT<double> Project(double x, double y) const {
        return {origin.x + x * across.x + y * down.x, origin.y + x * across.y + y * down.y};
    }
};

/// A grid of coloured cells, painted as one image. Where several cells share a pixel, it shows their mean level, or
/// that of a cell or line that stands out. So noise keeps its level, and peaks and weak lines stay visible at every
/// size.
struct vzCellImage {
    /// Units, ascending or descending; one more than there are cells. Cells may have no width.
    std::vector<float> xEdges, yEdges;
    /// Indices into `colours`; cell (i, j) is at i * (yEdges.size() - 1) + j. A level without colour is not painted.
    std::vector<std::uint16_t> levels;
    std::vector<vzColour> colours;
    bool showsValues = false;  ///< The levels stand for rising values, which monochrome shows as rising darkness.
};

/// The list of instructions.
class vzPrimData {
public:
    using Point = PointT<int>;

    struct Lines {
        vzPen pen;
        std::vector<Point> points;
    };
    struct Markers {
        vzPen pen;
        int shape;
        float size;
        std::vector<Point> points;
    };
    struct Polygon {
        vzPen pen;
        vzFill fill;
        std::vector<Point> points;
    };
    struct Rectangle {
        vzPen pen;
        vzFill fill;
        Point from, to;
    };
    struct Dot {
        vzPen pen;
        Point at;
        int pixels;
    };
    struct Text {
        vzPen pen;
        vzTextStyle style;
        Point at;
        std::string text;
        std::shared_ptr<const projectPlaneParms> plane;  ///< Null when flat.
    };
    struct Cells {
        std::shared_ptr<const vzCellImage> image;
        std::shared_ptr<const projectPlaneParms> plane;
    };
    using Instruction = std::variant<Lines, Markers, Polygon, Rectangle, Dot, Text, Cells>;

    /// How far a list had come. A default mark belongs to no list.
    struct Mark {
        std::uint64_t edition = 0;
        std::size_t count = 0;

        bool operator==(const Mark&) const = default;
    };

    void Append(Instruction instruction);
    /// Joins the line to the one before where it can. Of a run of points with one x only four are kept.
    void AppendLine(const vzPen& pen, Point from, Point to);
    void AppendMarker(const vzPen& pen, int shape, float size, Point at);
    void Clear();

    const std::vector<Instruction>& Instructions() const { return instructions_; }
    bool IsEmpty() const { return instructions_.empty(); }

    /// The present end; equal to an earlier one when nothing has changed since.
    Mark End() const;
    /// Whether the list has only grown since, so that a picture made then can be continued.
    bool Continues(const Mark& mark) const { return mark.edition == edition_.number; }

    /// What is recorded from now on is what Undo takes away.
    void SetUndoMark();
    bool CanUndo() const { return undoMark_ < instructions_.size(); }
    /// False when there was nothing to take away.
    bool Undo();

private:
    /// A number that no other list, and no copy of this one, has.
    struct Edition {
        Edition();
        Edition(const Edition&) : Edition() {}
        Edition& operator=(const Edition&);
        std::uint64_t number;
    };
    static constexpr std::size_t kNoUndo = -1;

    template <class Run>
    Run* OpenRun(const vzPen& pen);
    void DropForLackOfMemory();

    std::vector<Instruction> instructions_;
    Edition edition_;
    mutable std::size_t sealed_ = 0;  ///< Instructions before this may be in a picture and do not grow any more.
    std::size_t undoMark_ = kNoUndo;
};
