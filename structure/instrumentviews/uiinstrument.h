#pragma once

#include <wx/colour.h>
#include <wx/pen.h>

#include <array>

#include "editor/views/uiappplacedobject.h"

class ktInstrument;

/// The view of a sensor, an excitor or an electrical source. Its family gives the colours, its class the marks.
class uiInstrument : public uiAppPlacedObject {
    KT_DECLARE_CLASS(uiInstrument)
public:
    using Point = PointT<double>;
    using Rect = RectT<double>;
    /// In the plan. The lines lie along the instrument's own axes.
    enum class Shape { kPoint, kXLine, kZLine, kArea };

    ktInstrument& GetInstrument() const;
    Shape GetShape() const;

    void Draw(uiDrawOptions& options) override;
    /// The thin outline that is shown over an overlay.
    void DrawLayer(uiDrawOptions& options, int layer) override;
    void DrawSelection(uiDrawOptions& options) override;
    /// Of an area only the outline counts.
    bool Contains(const Point& point) const override;
    Rect getBoundingRect() const override;
    Rect getInvalidateRect() const override;
    bool DrawsWithinBounds() const override { return false; }

    bool CanMove() const override { return !GetSection(); }
    bool CanResize() const override { return !GetSection() && GetShape() == Shape::kArea; }
    bool CanRotate() const override { return !GetSection() && GetShape() == Shape::kXLine; }

    void SaveDragStart() override;

    // The handles at the ends of a line

    std::vector<Point> GetEditHandles() const override;
    void MoveEditHandle(int handle, const Point& point, bool ctrl, bool alt) override;
    void GenerateEditHandleCommand(int handle) override;

    // What the align tools take hold of: the point, the ends of a line, or the middles of an area's sides

    int GetSnapEdgeCount() const override;
    Point GetSnapPoint(int side) const override;
    void GetSnapEdge(int side, Point& start, Point& end) const override;
    void MoveSide(int side, const Point& point) override;
    void GenerateMoveSideCommand(int side, const Point& start, const Point& end) override;

    // Its looks. The colours follow the theme.

    virtual wxColour GetColour() const = 0;
    virtual wxColour GetOutlineColour() const = 0;
    wxPen GetLinePen() const { return MakeLinePen(GetColour()); }
    wxPen GetOutlinePen() const { return wxPen(GetOutlineColour()); }
    /// With the line pen selected.
    virtual void DrawInstrumentLine(uiDrawOptions& options, const Point& from, const Point& to) const;
    virtual bool HasEndTicks() const { return false; }
    virtual bool ShowsDirection() const { return false; }
    /// 1 towards +y, 0 towards -y.
    virtual int GetYDirection() const { return 1; }

    // Marks of a fixed size on the screen. Their points go through the matrix stack; pen and brush stay as they were.

    /// No mark reaches further from its point.
    static constexpr double kMarkPixels = 9;
    static wxPen MakeLinePen(const wxColour& colour);
    /// A disc, or for the outline a plus sign.
    static void DrawPointMark(uiDrawOptions& options, const Point& point, const wxColour& colour, bool outline = false);
    /// An arrowhead; the angle [degrees] is that on the screen, anticlockwise from the right.
    static void DrawDirectionMark(uiDrawOptions& options, const Point& point, double angle);
    /// A ring with a dot, or with a cross for into the screen.
    static void DrawDepthMark(uiDrawOptions& options, const Point& point, bool outOfScreen);
    /// Across both ends of the line, with the present pen.
    static void DrawEndTicks(uiDrawOptions& options, const Point& from, const Point& to);

protected:
    // Along a section's cut. The rectangle is all 0 for an instrument that the cut misses.

    bool GetSectionRect(Rect& rect) const;
    void DrawInSection(uiDrawOptions& options);
    void DrawSectionOutline(uiDrawOptions& options);
    void DrawSectionSelection(uiDrawOptions& options);
    bool SectionContains(const Point& point) const;

    /// How far from a point instrument it is hit and marked as selected [pixels].
    virtual Point GetPointReach() const { return {6, 6}; }
    /// From the instrument's own coordinates.
    Point ToPlan(const Point& local) const;

private:
    bool IsLine() const { return GetShape() == Shape::kXLine || GetShape() == Shape::kZLine; }
    /// Of a line, in the plan.
    std::array<Point, 2> GetEnds() const { return {ToPlan(GetSnapPoint(1)), ToPlan(GetSnapPoint(2))}; }
    /// Position, and sizes along z and x.
    std::array<Point, 2> GetFootprint() const;
    /// Whether that side or end moves along the instrument's own x; else along its z.
    bool MovesAlongX(int side) const;
    /// As near to the point as the side can go; the opposite one stays.
    void StretchTo(int side, const Point& point);
    void RunSizeStatement();

    std::array<Point, 2> startFootprint_{};
};
