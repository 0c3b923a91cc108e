#pragma once

#include <span>
#include <vector>

#include "common/containers/list.h"
#include "common/containers/points.h"
#include "common/geometry/recttransform.h"
#include "common/geometry/transforms.h"
#include "ui/drawing/pixelpainter.h"

class uiCanvas;
class uiLayer;
class wxBitmap;
class wxBrush;
class wxDC;
class wxPen;
class wxString;

/// What a canvas object or editor draws with: primitives in user coordinates, cut to the window at any zoom. They use
/// the pen and brush of the device context. Coordinates go through the matrix stack unless a name or a remark says
/// that they are absolute; angles are in degrees, anticlockwise.
class uiDrawOptions {
public:
    using Point = PointT<double>;
    using Rect = RectT<double>;

    /// Everything must outlive the options. Without a layer they draw in colour.
    uiDrawOptions(RectTransform& transform, uiLayer* layer, wxDC* dc, uiCanvas& canvas, const Rect& repaintRect,
                  ktMatrixStack& matrixStack)
        : dc_(dc),
          transform_(transform),
          layer_(layer),
          canvas_(canvas),
          repaintRect_(repaintRect),
          stack_(matrixStack) {}

    wxDC* getDC() const { return dc_; }
    RectTransform& getRectTransform() const { return transform_; }
    uiLayer* getLayer() const { return layer_; }
    uiCanvas& getCanvas() const { return canvas_; }
    const Rect& getRepaintRect() const { return repaintRect_; }
    ktMatrixStack& getMatrixStack() const { return stack_; }

    /// The given one when the layer is in colour, else grey.
    const wxPen& getLayerPen(const wxPen& pen) const;
    const wxBrush& getLayerBrush(const wxBrush& brush) const;
    /// The view and 4 pixels around it, in normal order.
    Rect GetDrawRect() const;
    Point ToAbs(const Point& p) const { return stack_.ToAbs(p); }
    DevPoint ToDev(const Point& p) const { return transform_.ToDev(ToAbs(p)); }

    // The clip region, which only UCS_DrawRect, UCS_DrawEllipse and UCS_DrawPolygon obey. There is one: a second push
    // does nothing. Here the forms without "Obj" are absolute.

    bool IsClipped() const { return !clip_.empty(); }
    void PushClipRect(const Rect& rect);
    void PushClipRectObj(const Rect& rect);
    void PushClipPolygon(const List<Point>& points);
    void PushClipPolygonObj(const List<Point>& points);
    void PopClipRegion() { clip_.unalloc(); }

    // Lines

    void UCS_DrawPoint(const Point& p);
    void UCS_DrawLine(const Point& p1, const Point& p2);
    void UCS_DrawLine(double x1, double y1, double x2, double y2) { UCS_DrawLine({x1, y1}, {x2, y2}); }
    /// A horizontal or vertical line covers both its end pixels fully.
    void UCS_DrawLineAccurate(const Point& p1, const Point& p2);
    void UCS_DrawLineAccurate(double x1, double y1, double x2, double y2) { UCS_DrawLineAccurate({x1, y1}, {x2, y2}); }
    void UCS_DrawCurve(const List<Point>& points);
    /// The brush fills the sector. Equal angles give the whole ellipse. Its axes do not turn with the frame.
    void UCS_DrawArc(const Point& centre, double rx, double ry, double start, double end);
    void UCS_DrawArc(const Point& centre, double r, double start, double end) { UCS_DrawArc(centre, r, r, start, end); }

    // Texts, at absolute positions, and pictures

    /// The top left corner lies dx and dy pixels from the point.
    void UCS_DrawText(const wxString& text, double x, double y, int dx, int dy);
    void UCS_DrawText(const wxString& text, double x, double y, bool centred);
    void UCS_DrawText(const wxString& text, const Point& p, bool centred) { UCS_DrawText(text, p.x, p.y, centred); }
    void UCS_DrawBitmapCentered(const wxBitmap& bitmap, const Point& p);

    // Areas

    void UCS_DrawRect(const Rect& rect);
    /// Draws nothing when the rectangle collapses to one row or column of pixels.
    void UCS_DrawRectAbs(const Rect& rect);
    void UCS_DrawEllipse(const Rect& rect);
    void UCS_DrawEllipseAbs(const Rect& rect);
    void UCS_DrawPolygon(const List<Point>& points);
    void UCS_DrawPolygonAbs(const List<Point>& points);

    // Selection marks, in pens of their own. a and b shorten a line at its ends, w is the distance of a sheath's two
    // lines from the middle; all three are pixels. The first three leave the transparent brush selected.

    void UCS_DrawSelectionRect(const Rect& rect);
    void UCS_DrawSelectionRectAbs(const Rect& rect);
    /// The points are absolute.
    void UCS_DrawSelectionLine(const Point& p1, const Point& p2, double a, double b);
    void UCS_DrawLineSelectionSheath(const Point& p1, const Point& p2, double a, double b, double w);
    void UCS_DrawCurveSelectionSheath(const List<Point>& points, double w);
    void UCS_DrawPolygonSelectionSheath(const List<Point>& points, double w);
    void UCS_DrawArcSelectionSheath(const Point& centre, double r, double start, double end, double w);

    /// For figures that are measured in pixels.
    ktPixelPainter Painter() const { return {*dc_, transform_.GetDevRect()}; }

private:
    Point ObjToPixels(const Point& p) const { return transform_.ToDevAccurate(ToAbs(p)); }
    /// These give a buffer that the next call of either overwrites.
    std::span<const Point> ObjToPixels(const List<Point>& points);
    std::span<const Point> AbsToPixels(const List<Point>& points);
    List<Point> ToAbs(const List<Point>& points) const;
    void DrawClipped(const List<Point>& points, ktPixelPainter::Vertices vertices);

    wxDC* dc_;
    RectTransform& transform_;
    uiLayer* layer_;
    uiCanvas& canvas_;
    const Rect& repaintRect_;
    ktMatrixStack& stack_;
    List<Point> clip_;
    std::vector<Point> pixels_;
};
