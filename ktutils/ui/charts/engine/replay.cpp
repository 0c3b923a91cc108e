/*
 * Turns recorded chart instructions into Cairo drawing on a wxWidgets device context.
 * ReplayInstructions builds a short-lived Painter on the context's own Cairo context, or goes
 * through a bitmap where there is none. The Painter first replaces the unit coordinates by a grid
 * of device pixels and derives its line and symbol sizes from that, then visits the instructions
 * in order, one call operator for each kind. These share the line width, which UsePen sets and
 * pixel snapping reads, so the pen comes before any snapped position. They also expect an empty
 * path at the start and leave one behind.
 */
#include "ui/charts/engine/replay.h"

#include <wx/dc.h>
#include <wx/graphics.h>
#include <wx/image.h>

#include <unordered_set>

namespace {

using Point = PointT<double>;
using CairoPattern = std::unique_ptr<cairo_pattern_t, decltype(&cairo_pattern_destroy)>;

/// Pixels for each unit in a chart of about 500 x 375, the size that the proportions of a chart are made for.
constexpr double kUsualScale = 1.0 / 16;
/// Beyond this the rasteriser's fixed-point numbers overflow.
constexpr double kFarthestPixel = 4e6;

// A recording surface counts as well, since its content can be played back later at another scale.
bool IsVectorSurface(cairo_surface_t* surface) {
    const cairo_surface_type_t type = cairo_surface_get_type(surface);
    return type == CAIRO_SURFACE_TYPE_PDF || type == CAIRO_SURFACE_TYPE_PS || type == CAIRO_SURFACE_TYPE_SVG ||
           type == CAIRO_SURFACE_TYPE_RECORDING;
}

/// In line widths.
std::vector<double> DashesOf(int style) {
    // Lengths of ink and gap alternate, so a dash-dot line is 8 on, 3 off, 2 on, 3 off. With a pen
    // 2 pixels wide that is 16, 6, 4 and 6 pixels. An empty list means a solid line.
    switch (style) {
        case kvzDot: return {1, 3};
        case kvzLongDash: return {9, 5};
        case kvzShortDash: return {4, 4};
        case kvzDotDash: return {8, 3, 2, 3};
        default: return {};
    }
}

/// Whether a pixel of the 8 x 8 tile of a hatch or a stipple is inked.
bool IsInked(const vzFill& fill, int x, int y) {
    const bool rising = x + y == 7, falling = x == y;
    switch (fill.style - kvzFirstHatch) {
        case 0: return rising;
        case 1: return rising || falling;
        case 2: return falling;
        case 3: return x == 0 || y == 0;
        case 4: return y == 0;
        case 5: return x == 0;
    }
    // Of the 64 pixels, density 1 inks 8: columns 3 and 7 of rows 0 and 4, and columns 1 and 5 of
    // rows 2 and 6. Density 2 inks 16, and higher ones the 32 of a chequerboard.
    if (fill.monochromeDensity == 1) return y % 2 == 0 && (x + y) % 4 == 3;
    return (x + y) % 2 == 0 && (fill.monochromeDensity > 2 || y % 2 == 0);
}

/// From white to black: the greys of a colour scheme would not rise with the value.
std::vector<vzColour> GreyRamp(std::size_t levels) {
    std::vector<vzColour> greys;
    for (std::size_t level = 0; level < levels; ++level) {
        // Five levels give 255, 192, 128, 64 and 0. The lower bound of 1 on the divisor keeps a
        // single level from dividing by zero, and that level is white.
        const auto grey = static_cast<unsigned char>(255 - 255 * level / std::max<std::size_t>(levels - 1, 1));
        greys.push_back({grey, grey, grey});
    }
    return greys;
}

/// Turns greys into black and white dots of that many pixels, by an ordered dither of 8 x 8.
void Halftone(cairo_surface_t& picture, int dotSize) {
    // The pointer runs through the rows without a stride, which fits a format of 32 bits a pixel
    // because its rows have no padding.
    auto* pixel = reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(&picture));
    const int width = cairo_image_surface_get_width(&picture), height = cairo_image_surface_get_height(&picture);
    for (int y = 0; pixel && y < height; ++y)
        for (int x = 0; x < width; ++x, ++pixel) {
            const unsigned column = x / dotSize, row = y / dotSize;
            unsigned rank = 0;
            // The bits of column and row are interleaved with the lowest first, so neighbouring
            // dots get ranks far apart: 0, 32, 48 and 16 for the first two by two. Only three bits
            // count, which repeats the pattern every 8 dots.
            for (int bit = 0; bit < 3; ++bit) rank = rank << 2 | ((column ^ row) >> bit & 1) << 1 | (row >> bit & 1);
            // The thresholds run from 1 to 253, so black stays fully black and white fully white.
            // Grey 128 exceeds the thresholds of ranks 0 to 31, which makes half of the dots
            // white. Pixels that are wholly transparent are left alone.
            if (*pixel != 0) *pixel = (*pixel & 0xFF) > 4 * rank + 1 ? 0xFFFFFFFFu : 0xFF000000u;
        }
    cairo_surface_mark_dirty(&picture);
}

/// Paints instructions in pixels, so that lines can be sharp and text undistorted whatever the shape of the window.
class Painter {
public:
    /// The context's matrix maps units. `density` is how many pixels of the device make a point of the desktop.
    Painter(cairo_t* context, const ReplayOptions& options, double density)
        : cr_(context), monochrome_(options.monochrome), density_(density) {
        // The destructor holds the matching restore, which is why a Painter cannot be copied: a
        // second restore would have no save to undo.
        cairo_save(cr_);
        // Saving the state does not cover the path, so one left by earlier drawing is dropped
        // here.
        cairo_new_path(cr_);
        // The order matters, because ChooseSizes works from the scale_ and density_ found here.
        SwitchToPixels(options);
        ChooseSizes(options.onScreen);
        cairo_set_operator(cr_, CAIRO_OPERATOR_OVER);
        cairo_set_antialias(cr_, CAIRO_ANTIALIAS_DEFAULT);
        cairo_set_fill_rule(cr_, CAIRO_FILL_RULE_EVEN_ODD);
    }
    Painter(const Painter&) = delete;
    ~Painter() { cairo_restore(cr_); }

    void Paint(std::span<const vzPrimData::Instruction> instructions) {
        // Written so that NaN is refused as well as zero. SwitchToPixels has not set its matrix in
        // that case.
        if (!(scale_.x > 0 && scale_.y > 0)) return;
        for (const auto& instruction : instructions) std::visit(*this, instruction);
    }

    void operator()(const vzPrimData::Lines& lines) {
        if (!UsePen(lines.pen)) return;
        const bool dashed = cairo_get_dash_count(cr_) > 0;
        if (IsRectilinear(lines.points)) {
            vzStroke stroke;
            // Snapping depends on the line width that UsePen has just set.
            for (const auto& p : lines.points) stroke.push_back(Snapped(ToPixels(p)));
            // Positions lie at pixel centres, so a solid line needs square caps to cover its end
            // pixels whole: from 10.5 to 20.5 it fills pixels 10 to 20. Such caps would eat into
            // the gaps of a dashed line, which gets shifted dashes instead.
            if (dashed)
                StartDashesOnWholePixels();
            else
                cairo_set_line_cap(cr_, CAIRO_LINE_CAP_SQUARE);
            Trace(stroke);
            cairo_stroke(cr_);
            return;
        }

        const ThinnedCurve curve = ThinCurve(lines.points, scale_);
        // Bars are filled as rectangles on whole pixels. With a width of 1, a bar at x = 10 from 5
        // to 8 covers column 10 and rows 5 to 8.
        for (const auto& [x, top, bottom] : curve.bars) {
            const double halfWidth = lineWidth_ / 2;
            const double from = std::floor(top + 0.5 - halfWidth), to = std::floor(bottom + 0.5 + halfWidth);
            cairo_rectangle(cr_, std::floor(x + 1 - halfWidth), from, std::round(lineWidth_), to - from);
            cairo_fill(cr_);
        }
        // Wider pens keep their width. The next UsePen sets Cairo's width afresh, so nothing has
        // to be put back.
        if (lineWidth_ == hairline_) cairo_set_line_width(cr_, kSlantedWidth * hairline_);
        for (const vzStroke& stroke : curve.strokes) StrokeInPieces(stroke, dashed);
    }

    void operator()(const vzPrimData::Markers& markers) {
        if (!UsePen(markers.pen)) return;
        cairo_set_dash(cr_, nullptr, 0, 0);
        const double size = markers.size * symbolScale_;
        std::unordered_set<std::int64_t> marked;
        for (const auto& point : markers.points) {
            const Point centre = Snapped(ToPixels(point));
            // Markers that fall on the same pixel are drawn once, which saves time on dense
            // curves. Centres lie on whole or half pixels, so doubling makes them whole numbers:
            // (10.5, 20.5) becomes 21 in the upper half of the key and 41 in the lower.
            if (!marked.insert(std::llround(centre.x * 2) * (1LL << 32) + std::llround(centre.y * 2)).second) continue;
            for (vzStroke stroke : MarkerStrokes(markers.shape)) {
                // The offsets are rounded apart from the centre, and rounding is symmetric about
                // zero, so the two sides of a marker stay equal.
                for (Point& p : stroke) p = {centre.x + std::round(p.x * size), centre.y + std::round(p.y * size)};
                Trace(stroke);
            }
            cairo_stroke(cr_);
        }
    }

    void operator()(const vzPrimData::Polygon& polygon) {
        // On an empty path the first line only sets the starting point.
        for (const auto& point : polygon.points) LineTo(ToPixels(point));
        cairo_close_path(cr_);
        if (UseFill(polygon.fill)) {
            // Smoothed edges would leave seams between the facets of a surface.
            cairo_set_antialias(cr_, CAIRO_ANTIALIAS_NONE);
            cairo_fill_preserve(cr_);
            cairo_set_antialias(cr_, CAIRO_ANTIALIAS_DEFAULT);
            if (isVector_ && polygon.pen.style == kvzTransparent) CoverSeams();
        }
        // The path survives the fill, since that preserves it, and the pen goes on top. UsePen
        // replaces the colour, so it has to wait until the filling and CoverSeams are done.
        if (UsePen(polygon.pen)) cairo_stroke(cr_);
        // Without a stroke the outline would still be there and would join the next instruction's
        // path.
        cairo_new_path(cr_);
    }

    void operator()(const vzPrimData::Rectangle& rectangle) {
        const Point from = ToPixels(rectangle.from), to = ToPixels(rectangle.to);
        if (UseFill(rectangle.fill)) {
            // Both corners are rounded down, so rectangles that share an edge neither overlap nor
            // leave a gap: one ends at pixel 20 and the next begins there.
            TraceRectangle(Floored(from), Floored(to));
            cairo_fill(cr_);
        }
        if (UsePen(rectangle.pen)) {
            cairo_set_line_join(cr_, CAIRO_LINE_JOIN_MITER);
            TraceRectangle(Snapped(from), Snapped(to));
            cairo_stroke(cr_);
        }
    }

    void operator()(const vzPrimData::Dot& dot) {
        if (!UsePen(dot.pen)) return;
        const double side = std::max(dot.pixels, 1) * hairline_;
        const Point at = Floored(ToPixels(dot.at));
        // Centres the dot on its pixel: 3 pixels wide at 10, it covers columns 9 to 11.
        cairo_rectangle(cr_, at.x - std::floor(side / 2), at.y - std::floor(side / 2), side, side);
        cairo_fill(cr_);
    }

    void operator()(const vzPrimData::Text& text) {
        const double capitals = vzCapitalHeight(text.style);
        if (!(capitals > 0) || !UsePen(text.pen)) return;
        // Capitals get a whole number of pixels, at least 1. Adding 0.25 rounds up only from three
        // quarters: 9.7 becomes 9, and 9.8 becomes 10.
        const double capitalPixels = std::max(1.0, std::floor(capitals * symbolScale_ + 0.25));
        // The strokes of letters follow the text size and not the pen's width: capitals of 20
        // pixels in kvzSimplex give 1.7. The member has to change too, because LayFlat snaps by
        // it.
        lineWidth_ = std::max(hairline_, capitalPixels * (text.style.font == kvzSimplex ? 0.085 : 0.06));
        cairo_set_line_width(cr_, lineWidth_);
        cairo_set_dash(cr_, nullptr, 0, 0);

        std::vector<vzStroke> strokes = vzTextStrokes(text.text, text.style);
        if (text.plane)
            LayOnPlane(strokes, text);
        else
            LayFlat(strokes, text, capitalPixels / capitals);
        for (const vzStroke& stroke : strokes) Trace(stroke);
        cairo_stroke(cr_);
    }

    void operator()(const vzPrimData::Cells& cells) {
        const vzCellImage& image = *cells.image;
        // The edges may run in either direction, so the extent is sorted here. An extent that is
        // empty or not a number is refused below.
        const auto [left, right] = std::minmax(image.xEdges.front(), image.xEdges.back());
        const auto [top, bottom] = std::minmax(image.yEdges.front(), image.yEdges.back());
        if (!(left < right && top < bottom)) return;
        if (cells.plane)
            PaintOnPlane(image, {left, top, right, bottom}, *cells.plane);
        else
            PaintFlat(image, {left, top, right, bottom});
    }

private:
    /// A smoothed line of one pixel looks paler than a sharp one.
    static constexpr double kSlantedWidth = 1.25;
    static constexpr double kLargestImageSide = 4096;

    void SwitchToPixels(const ReplayOptions& options) {
        constexpr double kPixelsPerPoint = 4;
        cairo_surface_t* const surface = cairo_get_target(cr_);
        double surfaceScale, unused;
        cairo_surface_get_device_scale(surface, &surfaceScale, &unused);
        isVector_ = !options.onScreen && IsVectorSurface(surface);
        // A vector surface has no pixels of its own, so the grid is a made-up one of 4 to the
        // point, fine enough for snapping not to show as uneven spacing.
        if (isVector_) surfaceScale = kPixelsPerPoint;
        density_ = std::max(density_, surfaceScale);

        cairo_matrix_t m;
        cairo_get_matrix(cr_, &m);
        cairo_matrix_translate(&m, options.origin.x, options.origin.y);
        cairo_matrix_scale(&m, options.scale.x, options.scale.y);
        // The lengths of the transformed unit vectors give the pixels for a unit, even under a
        // rotation. A matrix scale of 0.0625 on a surface with device scale 2 gives 0.125.
        scale_ = {std::hypot(m.xx, m.yx) * surfaceScale, std::hypot(m.xy, m.yy) * surfaceScale};
        if (!(scale_.x > 0 && scale_.y > 0)) return;
        // Dividing the scale out leaves one step for each device pixel: 0.0625 / 0.125 = 0.5,
        // which the device scale of 2 makes up for. The rounded origin keeps the grid in line with
        // the device's, without which snapped lines would blur.
        m = {m.xx / scale_.x, m.yx / scale_.x, m.xy / scale_.y, m.yy / scale_.y, std::round(m.x0), std::round(m.y0)};
        cairo_set_matrix(cr_, &m);
    }

    void ChooseSizes(bool onScreen) {
        constexpr double kGrowthOnScreen = 0.35;
        const double smaller = std::min(scale_.x, scale_.y);
        const double usual = kUsualScale * density_;
        // Text and markers take one scale for both directions. In a wide, low window the height
        // limits it, with kvzTextHeadroom as the allowance.
        symbolScale_ = std::min(scale_.x, kvzTextHeadroom * scale_.y);
        // Above the usual size symbols grow more slowly than the window: at twice the scale they
        // are 2 to the power 0.35, or 1.27 times as large. The two rules meet at the usual size,
        // so nothing jumps while resizing.
        if (onScreen && symbolScale_ > usual) symbolScale_ = usual * std::pow(symbolScale_ / usual, kGrowthOnScreen);
        // Off the screen the thinnest line grows with the picture: a smaller scale of 0.5 gives
        // 0.5 * 16 / 2 = 4 pixels.
        hairline_ =
            onScreen ? density_ : std::max({1.0, std::round(density_ / 2), std::round(smaller / kUsualScale / 2)});
    }

    Point ToPixels(const PointT<int>& p) const { return {p.x * scale_.x, p.y * scale_.y}; }
    Point ToPixels(const Point& p) const { return {p.x * scale_.x, p.y * scale_.y}; }
    /// The small addition keeps a position that is a whole pixel but for rounding in that pixel.
    static Point Floored(const Point& p) { return {std::floor(p.x + 1e-6), std::floor(p.y + 1e-6)}; }
    /// Where a level or upright line of the present width is sharp.
    Point Snapped(const Point& p) const {
        // A line of odd width is sharp when centred in a pixel, one of even width when centred
        // between two: width 1 at 10.5 fills pixel 10, and width 2 at 10 fills 9 and 10.
        const double half = std::lround(lineWidth_) % 2 ? 0.5 : 0;
        const Point pixel = Floored(p);
        return {pixel.x + half, pixel.y + half};
    }

    vzColour ColourOf(const vzInk& ink) const {
        // Palette colours are looked up again for monochrome output. An ink with a negative index
        // keeps its own colour.
        return monochrome_ && ink.paletteIndex >= 0 ? vzPaletteColour(ink.paletteIndex, true) : ink.rgb;
    }
    void UseColour(vzColour c) { cairo_set_source_rgb(cr_, c.red / 255.0, c.green / 255.0, c.blue / 255.0); }

    // Returns false for a transparent pen and leaves the state untouched, so callers must skip
    // their stroke. Otherwise it sets colour, width, dashes, caps and joins.
    bool UsePen(const vzPen& pen) {
        if (pen.style == kvzTransparent) return false;
        UseColour(ColourOf(pen.ink));
        // The two scales may differ, so the width uses their geometric mean: 0.04 and 0.09 give
        // 0.06. A pen of width 0 becomes a hairline.
        lineWidth_ = std::max(hairline_, pen.width * std::sqrt(scale_.x * scale_.y));
        std::vector<double> dashes = DashesOf(pen.style);
        for (double& dash : dashes) dash *= lineWidth_;
        cairo_set_line_width(cr_, lineWidth_);
        cairo_set_dash(cr_, dashes.data(), static_cast<int>(dashes.size()), 0);
        // Round caps would lengthen each dash into the gaps.
        cairo_set_line_cap(cr_, dashes.empty() ? CAIRO_LINE_CAP_ROUND : CAIRO_LINE_CAP_BUTT);
        cairo_set_line_join(cr_, CAIRO_LINE_JOIN_ROUND);
        return true;
    }

    void StartDashesOnWholePixels() {
        std::vector<double> dashes(cairo_get_dash_count(cr_));
        cairo_get_dash(cr_, dashes.data(), nullptr);
        // The line begins at a pixel centre, so the pattern starts half a width in. With width 1
        // and dashes of 4, a line from 10.5 ends its first dash at 14 exactly.
        cairo_set_dash(cr_, dashes.data(), static_cast<int>(dashes.size()), lineWidth_ / 2);
    }

    bool UseFill(const vzFill& fill) {
        if (fill.style == kvzTransparent) return false;
        if (fill.style >= kvzFirstHatch && fill.style <= kvzLastHatch)
            UseTile(fill, 0xFF000000u | Rgb(ColourOf(fill.ink)), 0);
        else if (monochrome_ && fill.monochromeDensity)
            UseTile(fill, 0xFF000000u, 0xFFFFFFFFu);
        else
            UseColour(ColourOf(fill.ink));
        return true;
    }

    /// Whoever shows a drawing smooths its edges after all, so each facet overlaps its neighbours by a line of its
    /// fill.
    void CoverSeams() {
        cairo_set_line_width(cr_, density_);
        cairo_set_line_join(cr_, CAIRO_LINE_JOIN_ROUND);
        cairo_set_dash(cr_, nullptr, 0, 0);
        cairo_stroke_preserve(cr_);
    }

    static std::uint32_t Rgb(vzColour c) { return c.red << 16 | c.green << 8 | c.blue; }

    void UseTile(const vzFill& fill, std::uint32_t ink, std::uint32_t paper) {
        constexpr int kSide = 8;
        const CairoSurface tile(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, kSide, kSide), cairo_surface_destroy);
        auto* const pixels = reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(tile.get()));
        for (int i = 0; i < kSide * kSide; ++i) pixels[i] = IsInked(fill, i % kSide, i / kSide) ? ink : paper;
        cairo_surface_mark_dirty(tile.get());

        const CairoPattern pattern(cairo_pattern_create_for_surface(tile.get()), cairo_pattern_destroy);
        cairo_matrix_t toTile;
        // A pattern's matrix leads from the drawing to the tile, hence the inverse: with a
        // hairline of 2, each tile pixel covers 2 x 2 pixels.
        cairo_matrix_init_scale(&toTile, 1 / hairline_, 1 / hairline_);
        cairo_pattern_set_matrix(pattern.get(), &toTile);
        cairo_pattern_set_extend(pattern.get(), CAIRO_EXTEND_REPEAT);
        cairo_pattern_set_filter(pattern.get(), CAIRO_FILTER_NEAREST);
        // The context keeps its own reference to the pattern, and the pattern one to the tile, so
        // both handles can be released on return.
        cairo_set_source(cr_, pattern.get());
    }

    static Point WithinReach(const Point& p) {
        return {std::clamp(p.x, -kFarthestPixel, kFarthestPixel), std::clamp(p.y, -kFarthestPixel, kFarthestPixel)};
    }
    void LineTo(const Point& p) {
        const Point held = WithinReach(p);
        cairo_line_to(cr_, held.x, held.y);
    }
    void Trace(std::span<const Point> points) {
        // Starts apart from whatever is already in the path, so several strokes can be gathered
        // and drawn together without lines between them.
        cairo_new_sub_path(cr_);
        for (const Point& p : points) LineTo(p);
    }
    void TraceRectangle(const Point& a, const Point& b) {
        Trace(std::array{a, Point(b.x, a.y), b, Point(a.x, b.y)});
        cairo_close_path(cr_);
    }

    /// The time for one path grows faster than its length. Dashes would start anew in each piece.
    void StrokeInPieces(std::span<const Point> points, bool dashed) {
        const std::size_t piece = dashed ? 4096 : 64;
        if (!dashed) cairo_set_line_join(cr_, points.size() > piece ? CAIRO_LINE_JOIN_BEVEL : CAIRO_LINE_JOIN_ROUND);
        // A lone point is given as a line of no length, which round caps turn into a dot.
        if (points.size() == 1) Trace(std::array{points[0], points[0]});
        // Neighbouring pieces share a point, so the curve has no breaks: 130 points in pieces of
        // 64 become 0 to 64, 64 to 128 and 128 to 129.
        for (std::size_t first = 0; first == 0 || first + 1 < points.size(); first += piece) {
            Trace(points.subspan(first, std::min(piece + 1, points.size() - first)));
            cairo_stroke(cr_);
        }
    }

    /// Axes, ticks and frames, as opposed to curves.
    static bool IsRectilinear(const std::vector<PointT<int>>& points) {
        constexpr std::size_t kMostPoints = 16;
        const auto slanted = [](const auto& a, const auto& b) { return a.x != b.x && a.y != b.y; };
        // The limit keeps long step-shaped curves out, so that they still go through ThinCurve.
        return points.size() <= kMostPoints && std::ranges::adjacent_find(points, slanted) == points.end();
    }

    void LayOnPlane(std::vector<vzStroke>& strokes, const vzPrimData::Text& text) const {
        // Glyphs are laid out in units here, so the slower growth of symbols is applied as a
        // factor. With a smaller scale of 0.125 and a symbol scale of 0.1 it is 0.8, and it never
        // enlarges.
        const double shrink = std::min(1.0, symbolScale_ / std::min(scale_.x, scale_.y));
        for (vzStroke& stroke : strokes)
            for (Point& p : stroke)
                p = ToPixels(text.plane->Project(text.at.x + p.x * shrink, text.at.y + p.y * shrink));
    }

    void LayFlat(std::vector<vzStroke>& strokes, const vzPrimData::Text& text, double pixelsPerUnit) const {
        Point at = Snapped(ToPixels(text.at));
        // Text that is centred on its capitals has its baseline half their height away.
        const bool halfPixelOff =
            text.style.vertical == kvzAlignMiddle && std::lround(vzCapitalHeight(text.style) * pixelsPerUnit) % 2;
        // Capitals 9 pixels high put the baseline 4.5 away from the middle, between two snapped
        // positions, and the extra half pixel brings it back onto one.
        if (halfPixelOff) (text.style.angle == 0 ? at.y : at.x) += 0.5;
        for (vzStroke& stroke : strokes) {
            for (Point& p : stroke) p = {at.x + p.x * pixelsPerUnit, at.y + p.y * pixelsPerUnit};
            if (text.style.font == kvzSimplex && std::fmod(text.style.angle, 90) == 0) SharpenStems(stroke);
        }
    }

    /// Moves the level and upright parts of a glyph onto pixels.
    void SharpenStems(vzStroke& stroke) const {
        constexpr double kShortestStem = 2.5, kStraight = 1e-3;
        // Segments are measured on a copy, because moving one end of a segment would make the next
        // look slanted.
        const vzStroke drawn = stroke;
        for (std::size_t i = 1; i < drawn.size(); ++i) {
            const double dx = std::abs(drawn[i].x - drawn[i - 1].x), dy = std::abs(drawn[i].y - drawn[i - 1].y);
            // Both ends get the same x, so the stem stays upright. A corner between an upright and
            // a level part gets its x from one and its y from the other. Short pieces, as in
            // curves, are left alone.
            if (dx < kStraight && dy > kShortestStem) stroke[i - 1].x = stroke[i].x = Snapped(drawn[i]).x;
            if (dy < kStraight && dx > kShortestStem) stroke[i - 1].y = stroke[i].y = Snapped(drawn[i]).y;
        }
    }

    void PaintFlat(const vzCellImage& image, const RectT<double>& extent) {
        RectT<double> visible;
        // Only the visible part is rendered, so the size of the picture is bounded by the clip and
        // not by how far the chart is enlarged.
        cairo_clip_extents(cr_, &visible.left, &visible.top, &visible.right, &visible.bottom);
        const Point from =
            Floored({std::max(extent.left * scale_.x, visible.left), std::max(extent.top * scale_.y, visible.top)});
        const Point to = Floored(
            {std::min(extent.right * scale_.x, visible.right), std::min(extent.bottom * scale_.y, visible.bottom)});
        // The whole pixels are converted back to units, so that the cells are sampled for exactly
        // the part being painted.
        const RectT<double> area(from.x / scale_.x, from.y / scale_.y, to.x / scale_.x, to.y / scale_.y);
        if (to.x > from.x && to.y > from.y) PaintImage(image, area, from, {to.x - from.x, 0}, {0, to.y - from.y});
    }

    void PaintOnPlane(const vzCellImage& image, const RectT<double>& extent, const projectPlaneParms& plane) {
        const Point corner = ToPixels(plane.Project(extent.left, extent.top));
        const Point right = ToPixels(plane.Project(extent.right, extent.top));
        const Point below = ToPixels(plane.Project(extent.left, extent.bottom));
        const Point across(right.x - corner.x, right.y - corner.y), down(below.x - corner.x, below.y - corner.y);
        // The cross product is the parallelogram's area in pixels. A plane seen edge-on has almost
        // none, and its matrix could not be inverted, which would put the Cairo context into an
        // error state.
        if (std::abs(across.x * down.y - across.y * down.x) >= 1) PaintImage(image, extent, corner, across, down);
    }

    /// Paints `area` of the cells into the parallelogram with this corner and these sides.
    void PaintImage(const vzCellImage& image, const RectT<double>& area, Point corner, Point across, Point down) {
        const auto pixelsAlong = [](const Point& side) {
            // A longer side is rendered at the limit and stretched by the matrix below. The
            // minimum of 1 avoids a division by zero there.
            return static_cast<int>(std::clamp(std::hypot(side.x, side.y), 1.0, kLargestImageSide));
        };
        const int width = pixelsAlong(across), height = pixelsAlong(down);
        const bool inGreys = monochrome_ && image.showsValues;
        const CairoSurface picture =
            RenderCells(image, inGreys ? GreyRamp(image.colours.size()) : image.colours, area, width, height);
        // Vector output keeps real greys.
        if (inGreys && !isVector_) Halftone(*picture, static_cast<int>(hairline_));
        // Maps the picture's pixels onto the parallelogram: its right edge, at x = width, lands at
        // corner + across.
        const cairo_matrix_t place{across.x / width, across.y / width, down.x / height,
                                   down.y / height,  corner.x,         corner.y};
        cairo_save(cr_);
        cairo_transform(cr_, &place);
        cairo_set_source_surface(cr_, picture.get(), 0, 0);
        cairo_pattern_set_filter(cairo_get_source(cr_), CAIRO_FILTER_NEAREST);
        cairo_rectangle(cr_, 0, 0, width, height);
        cairo_fill(cr_);
        cairo_restore(cr_);
    }

    cairo_t* cr_;
    bool monochrome_;
    bool isVector_ = false;
    double density_;          ///< Pixels for each point of the device.
    Point scale_;             ///< Pixels for each unit.
    double symbolScale_ = 0;  ///< The same for text and markers, which are not stretched.
    double hairline_ = 1;
    // In pixels. Kept beside Cairo's own setting because snapping and the bars of a curve need it.
    double lineWidth_ = 1;
};

cairo_t* CairoOf(wxGraphicsContext& context) {
    // The cast is unchecked, so the graphics context must be one that wxWidgets draws through
    // Cairo.
    return static_cast<cairo_t*>(context.GetNativeContext());
}

/// For a context that does not draw through Cairo.
void ReplayAsImage(wxDC& dc, std::span<const vzPrimData::Instruction> instructions, const ReplayOptions& options) {
    constexpr double kLargestSide = 3000;
    const wxSize size = dc.GetSize();
    if (size.x <= 0 || size.y <= 0) return;
    // A device of 6000 x 4000 gives 0.5, and so an image of 3000 x 2000.
    const double reduction = std::min(1.0, kLargestSide / std::max(size.x, size.y));
    wxImage image(wxRound(size.x * reduction), wxRound(size.y * reduction));
    image.InitAlpha();
    // The image starts out transparent, so the device's background stays visible wherever nothing
    // is drawn.
    std::fill_n(image.GetAlpha(), image.GetWidth() * image.GetHeight(), wxIMAGE_ALPHA_TRANSPARENT);

    Point scale;
    dc.GetUserScale(&scale.x, &scale.y);
    const wxPoint origin = dc.GetDeviceOrigin();
    {
        // The block ends the context's life before the image is used, because wxWidgets writes the
        // drawing back into the image when the context is destroyed.
        const std::unique_ptr<wxGraphicsContext> context(wxGraphicsContext::Create(image));
        // The reduction comes first and so also shrinks the device's origin and scale, which are
        // repeated after it.
        context->Scale(reduction, reduction);
        context->Translate(origin.x, origin.y);
        context->Scale(scale.x, scale.y);
        Painter(CairoOf(*context), options, 1).Paint(instructions);
    }
    dc.SetDeviceOrigin(0, 0);
    // Enlarges the reduced image to the device's full size, with the origin and scale put back
    // afterwards for the caller.
    dc.SetUserScale(1 / reduction, 1 / reduction);
    dc.DrawBitmap(wxBitmap(image), 0, 0, true);
    dc.SetUserScale(scale.x, scale.y);
    dc.SetDeviceOrigin(origin.x, origin.y);
}

}  // namespace

void ReplayInstructions(wxDC& dc, std::span<const vzPrimData::Instruction> instructions, const ReplayOptions& options) {
    if (wxGraphicsContext* const context = dc.GetGraphicsContext())
        Painter(CairoOf(*context), options, dc.GetContentScaleFactor()).Paint(instructions);
    else
        ReplayAsImage(dc, instructions, options);
}

// Shapes count from 1, and other numbers give an empty span, which SetMarker uses to reject them.
// Coordinates run from -3 to 3 about the centre. The table is static, so the span stays valid
// after the return.
std::span<const vzStroke> MarkerStrokes(int shape) {
    static const std::vector<std::vector<vzStroke>> shapes{
        {{{-1, -3}, {-3, -1}, {-3, 1}, {-1, 3}, {1, 3}, {3, 1}, {3, -1}, {1, -3}, {-1, -3}}},
        {{{-3, -3}, {-3, 3}, {3, 3}, {3, -3}, {-3, -3}}},
        {{{-3, 0}, {0, 3}, {3, 0}, {0, -3}, {-3, 0}}},
        {{{-3, 2}, {0, -3}, {3, 2}, {-3, 2}}},
        {vzStroke{{-3, 0}, {3, 0}}, vzStroke{{0, -3}, {0, 3}}},
        {vzStroke{{-3, -3}, {3, 3}}, vzStroke{{-3, 3}, {3, -3}}},
    };
    if (shape < 1 || shape > std::ssize(shapes)) return {};
    return shapes[shape - 1];
}
