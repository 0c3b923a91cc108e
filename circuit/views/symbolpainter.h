#pragma once

#include <wx/colour.h>

#include <initializer_list>
#include <span>
#include <vector>

#include "common/containers/points.h"
#include "ui/drawing/pixelpainter.h"

class KTPlacement;
class uiDrawOptions;
class wxBitmap;
class wxDC;

/// What a circuit is drawn with. Only the ink follows the theme: all the others read on a light and on a dark ground.
struct VqColours {
    /// Of outlines, links, ports and texts, and the opposite of it.
    static const wxColour& Ink();
    static const wxColour& Paper();

    static inline const wxColour kSection{26, 95, 180};
    static inline const wxColour kJoin{85, 170, 255};
    static inline const wxColour kGuide{255, 230, 64};
    static inline const wxColour kElectrical{10, 173, 30};
    static inline const wxColour kMonitor{51, 221, 229};
    static inline const wxColour kBlack{0, 0, 0};
    static inline const wxColour kWhite{255, 255, 255};
};

/// Draws the figures of one symbol, in its own frame: u along it, v across it. Lines get thicker as the user zooms in.
/// The origin lies on a pixel, so that a symbol is symmetric and looks the same wherever it stands.
class VqSymbolPainter {
public:
    using Point = PointT<double>;
    using Rect = RectT<double>;
    using Points = std::initializer_list<Point>;

    /// In the frame of the object's parent.
    explicit VqSymbolPainter(uiDrawOptions& options) : VqSymbolPainter(options, {}, 0) {}
    VqSymbolPainter(uiDrawOptions& options, const KTPlacement& placement);
    /// The angle is in degrees.
    VqSymbolPainter(uiDrawOptions& options, const Point& origin, double angle);

    /// From now on coordinates are multiples of this length along u and of this width along v.
    void SetUnits(double length, double width) { units_ = {length, width}; }
    /// The pixels of a length in user units.
    double ToPixels(double length) const { return length * scale_; }
    /// Whether something of this length in user units is large enough to show an outline or an inside.
    bool ShowsDetailOf(double length) const;

    /// Both with sharp edges, and an outline in ink while it is large enough.
    void DrawBox(const Rect& rect, const wxColour& colour);
    void DrawPolygon(Points points, const wxColour& colour);
    /// With sharp edges, and at least one pixel thick.
    void FillBar(const Rect& rect, const wxColour& colour);
    void FillPolygon(Points points, const wxColour& colour);
    /// The radius is in user units.
    void FillDisc(const Point& centre, double radius, const wxColour& colour);
    /// Centred on the origin, and not turned.
    void DrawBitmap(const wxBitmap& bitmap);

    /// Of the lines that follow; the thickness is in user units.
    void SetLine(const wxColour& colour, double thickness, bool dotted = false);
    /// Between whole pixels.
    void DrawLine(Points points);
    /// The same pixels whichever painter draws it: for what must meet a port or a contact.
    void DrawRoute(std::span<const Point> points);
    /// Anticlockwise, in degrees.
    void DrawArc(const Point& centre, double radius, double start, double sweep);

    /// That of links, wires and outlines.
    static constexpr double kOutlineThickness = 0.02;
    /// So far from the middle of a port does a line begin that leaves it.
    static constexpr double kPortClearance = 0.06;

private:
    Point Offset(const Point& point) const;
    Point OnPixel(const Point& point) const;
    Point Exact(const Point& point) const;
    void SetFill(const wxColour& colour, const wxColour& outline, int outlinePixels);
    void DrawRectangle(const Rect& rect);
    int ToPenWidth(double thickness) const;
    int GetOutlineWidth() const;

    wxDC& dc_;
    ktPixelPainter pixels_;
    // In pixels: the origin, and one user unit along u and along v
    Point origin_, alongU_, alongV_;
    double scale_;
    Point units_{1, 1};
    std::vector<Point> vertices_;
};
