// The surface of an array chart, as a mesh or shaded, painted facet by facet from the back.

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "ui/charts/maps/vzarrayw.h"

namespace {

// Paints an array as a surface in the 3D box, facet by facet from the back, so that nearer facets
// cover those behind them. DoMesh and DoGouraud prepare the fills and then call DoMeshOrGouraud,
// where Facets supplies the projected outline and the normal of each facet. Up to kMostPolygons
// facets are drawn as polygons; a larger number is painted into a ShadeImage, which is drawn as
// one picture. Both views use the same fill slots, so the fills must be set again before each
// drawing.
constexpr int kTopFill = kvzFirstLevelFill, kBottomFill = kvzFirstLevelFill + 1;
constexpr int kShadeCount = 256;
constexpr int kMostOutlinePoints = 40;
/// Beyond this, facets are no larger than pixels, and one image of them repaints far faster.
constexpr std::size_t kMostPolygons = 100'000;

/// One direction of the grid inside the box.
struct Direction {
    // Needs at least two coordinates, because the upper bound of the clamp is their count less one
    // and must not fall below 1.
    Direction(const vzPlotraneW& widget, int axis, const std::vector<float>& coordinates, int wantedSkip)
        : skip(std::clamp<int>(wantedSkip, 1, std::ssize(coordinates) - 1)) {
        for (const float value : coordinates)
            units.push_back(vzHoldInBox(widget.Box3D(), axis, vzToBox(widget, axis, value, -1)));
        reversed = units.back() < units.front();

        const int count = static_cast<int>(units.size());
        // Step tells whether the axis leads away from the viewer. Where the units fall as the
        // index rises, the answer for the indices is the opposite.
        const bool endIsFarther = (vzProjection(widget).Step(axis)[kvzZ] > 0) != reversed;
        for (int k = 0; k < (count - 1) / skip; ++k) {
            // Coordinates that do not fill a whole facet are left over at the near side: 11
            // coordinates with a skip of 3 give the starts 0, 3, 6, or 7, 4, 1 when the end is
            // farther.
            const int start = endIsFarther ? count - 1 - (k + 1) * skip : k * skip;
            // A facet outside the range of the axis has been pressed flat against the box.
            if (std::abs(units[start + skip] - units[start]) > 0) starts.push_back(start);
        }
    }

    int skip;
    std::vector<double> units;
    bool reversed;
    std::vector<int> starts;  ///< The first index of each facet, from the back to the front.
};

// Joins the two grid directions into facets. The y data run along the z axis of the box, because
// the values take its y axis.
class Facets {
public:
    Facets(const vzArrayW& chart, int skipX, int skipY)
        : chart_(chart),
          projection_(chart),
          x_(chart, kvzX, chart.XData().values, skipX),
          y_(chart, kvzZ, chart.YData().values, skipY) {}

    // An upper limit for ForEach, since facets with values that are not finite are counted here
    // but skipped there.
    std::size_t Count() const { return x_.starts.size() * y_.starts.size(); }

    /// Calls visit(outline, normal) for each facet whose values are finite. The normal points to the upper side.
    void ForEach(auto visit) const {
        // One buffer serves all facets, so the span is valid only during the call of visit.
        std::vector<vzPoint3D> outline;
        for (const int i : x_.starts)
            for (const int j : y_.starts)
                if (Walk(i, j, outline)) visit(std::span<const vzPoint3D>(outline), Normal(outline));
    }

private:
    // Goes once round the border in single grid steps, so the outline follows the data between the
    // corners. Skips of 2 and 1 give 2 * (2 + 1) = 6 points; the first is not repeated. On false
    // the outline is incomplete and must not be used. Values inside the border are not looked at.
    bool Walk(int i, int j, std::vector<vzPoint3D>& outline) const {
        outline.clear();
        for (const auto& [di, dj] : {PointT(1, 0), PointT(0, 1), PointT(-1, 0), PointT(0, -1)})
            for (int steps = di ? x_.skip : y_.skip; steps > 0; --steps, i += di, j += dj) {
                const float value = chart_.ZData()[i][j];
                if (!std::isfinite(value)) return false;
                // Values beyond the axis range are pressed against the top or bottom of the box
                // instead of leaving it.
                const double height = vzHoldInBox(chart_.Box3D(), kvzY, vzToBox(chart_, kvzY, value, -1));
                outline.push_back(projection_.Project({x_.units[i], height, y_.units[j]}));
            }
        return true;
    }

    // The cross product of the two diagonals, which also works when the four corners do not lie in
    // one plane. With skips of 2 and 1 the corners are the points 0, 2, 3 and 5, so the diagonals
    // run from 0 to 3 and from 2 to 5.
    vzPoint3D Normal(const std::vector<vzPoint3D>& outline) const {
        const auto diagonal = [&](int from) {
            const vzPoint3D &a = outline[from], &b = outline[from + x_.skip + y_.skip];
            return vzPoint3D{b[0] - a[0], b[1] - a[1], b[2] - a[2]};
        };
        vzPoint3D u = diagonal(0), v = diagonal(x_.skip);
        // One reversed axis turns the sense of the walk and would flip the normal; two cancel each
        // other out.
        if (x_.reversed != y_.reversed) std::swap(u, v);
        return {u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]};
    }

    const vzArrayW& chart_;
    vzProjection projection_;
    Direction x_, y_;
};

// Maps the cosine-like product from -1..1 to the shades 0..255, so a facet edge-on to the light
// gets 127. A facet without area has a normal of length 0; the division then gives NaN, and the
// middle shade is used.
int ShadeOf(const vzPoint3D& normal, const vzGouraudProperties& light) {
    const double length = std::sqrt(normal[0] * normal[0] + normal[1] * normal[1] + normal[2] * normal[2]);
    const double lit =
        (light.lightDirX * normal[0] + light.lightDirY * normal[1] + light.lightDirZ * normal[2]) / length;
    return static_cast<int>((kShadeCount - 1) * (std::isfinite(lit) ? std::clamp((lit + 1) / 2, 0.0, 1.0) : 0.5));
}

// The fixed buffer holds kMostOutlinePoints points. DoMeshOrGouraud refuses larger facets before
// it gets here.
void DrawFacet(vzPlotraneW& widget, std::span<const vzPoint3D> outline, int fill) {
    std::array<int, 2 * kMostOutlinePoints> xy;
    for (auto out = xy.begin(); const vzPoint3D& point : outline) {
        *out++ = vzPlotraneW::ToUnit(point[kvzX]);
        *out++ = vzPlotraneW::ToUnit(point[kvzY]);
    }
    widget.SelectFill(fill);
    widget.PolygonW(static_cast<int>(outline.size()), xy.data());
}

// Reads back the fills that DoGouraud has set, so the image shows the same colours as the polygons
// would.
std::vector<vzColour> LoadedShades(const vzPlotraneW& widget) {
    std::vector<vzColour> shades;
    for (int shade = 0; shade < kShadeCount; ++shade)
        shades.push_back(widget.DrawingState().Fill(kvzFirstLevelFill + shade).ink.rgb);
    return shades;
}

/// Lines that lie closer than pixels merge into their colour; a little of the fill keeps the relief visible.
std::vector<vzColour> ShadesOfFineMesh(const vzMeshProperties& mesh) {
    constexpr double kMostFill = 0.6;
    std::vector<vzColour> shades;
    // The weight rises from 0 at shade 0 to about 0.598 at shade 255.
    for (int shade = 0; shade < kShadeCount; ++shade)
        shades.push_back(weightColour(mesh.meshColour, mesh.topColour, kMostFill * shade / kShadeCount));
    return shades;
}

/// A picture of the whole widget into which tiny facets are painted.
class ShadeImage {
public:
    ShadeImage(const vzPlotraneW& widget, std::vector<vzColour> shades)
        : width_(widget.UnitWidth() / kCellSize), height_(widget.UnitHeight() / kCellSize) {
        // There is one edge more than there are cells. A remainder of the widget smaller than a
        // cell is left out at the right and the bottom.
        for (int i = 0; i <= width_; ++i) image_.xEdges.push_back(1.0f * i * kCellSize);
        for (int j = 0; j <= height_; ++j) image_.yEdges.push_back(1.0f * j * kCellSize);
        image_.colours = std::move(shades);
        // One past the last shade, which tells untouched cells from painted ones.
        image_.levels.assign(static_cast<std::size_t>(width_) * height_, kShadeCount);
    }

    /// Covers every cell that the outline touches or encloses, so the thinnest spike stays.
    void Paint(std::span<const vzPoint3D> outline, int shade) {
        // Finds the columns that the outline spans, then the vertical extent within each. Later
        // facets overwrite earlier ones, so this too relies on the order from back to front.
        const auto [left, right] = std::ranges::minmax(outline, {}, [](const vzPoint3D& p) { return p[kvzX]; });
        for (int i = std::max(Cell(left[kvzX]), 0); i <= std::min(Cell(right[kvzX]), width_ - 1); ++i) {
            const auto [top, bottom] = ExtentBetween(outline, 1.0 * i * kCellSize, (i + 1.0) * kCellSize);
            for (int j = std::max(Cell(top), 0); j <= std::min(Cell(bottom), height_ - 1); ++j)
                image_.levels[static_cast<std::size_t>(i) * height_ + j] = static_cast<std::uint16_t>(shade);
        }
    }

    // Leaves the object without its image, so nothing may be painted afterwards.
    vzCellImage Take() { return std::move(image_); }

private:
    static constexpr int kCellSize = 4;

    // Subtracting a half turns rounding into the choice of the cell that contains the position: 10
    // units give 10 / 4 - 0.5 = 2, the cell from 8 to 12.
    static int Cell(double units) { return vzPlotraneW::ToUnit(units / kCellSize - 0.5); }

    static std::pair<double, double> ExtentBetween(std::span<const vzPoint3D> outline, double left, double right) {
        double top = HUGE_VAL, bottom = -HUGE_VAL;
        // Starts at the last point, so the edge that closes the outline is included.
        for (const vzPoint3D* from = &outline.back(); const vzPoint3D& to : outline) {
            const vzPoint3D& a = *std::exchange(from, &to);
            if (std::max(a[kvzX], to[kvzX]) < left || std::min(a[kvzX], to[kvzX]) > right) continue;
            // A vertical edge that gets this far lies within the strip, so its ends are not moved
            // and a slope of 0 does no harm.
            const double slope = a[kvzX] != to[kvzX] ? (to[kvzY] - a[kvzY]) / (to[kvzX] - a[kvzX]) : 0;
            for (const vzPoint3D* end : {&a, &to}) {
                // Moves an end outside the strip along the edge to its border. For an edge from
                // (0, 0) to (8, 16) and a strip from 4 to 8, the first end moves to y = 0 + 2 * 4
                // = 8.
                const double y = (*end)[kvzY] + slope * (std::clamp((*end)[kvzX], left, right) - (*end)[kvzX]);
                top = std::min(top, y);
                bottom = std::max(bottom, y);
            }
        }
        return {top, bottom};
    }

    int width_, height_;
    vzCellImage image_;
};

}  // namespace

void vzArrayW::DoMesh() {
    SetPenStyleA(kvzScratchPen, cfg_->meshProp.meshColour, kvzSolid, 1);
    SetFillStyleA(cfg_->meshProp.topColour, kvzSolid, kTopFill);
    SetFillStyleA(cfg_->meshProp.bottomColour, kvzSolid, kBottomFill);
    DoMeshOrGouraud();
}

void vzArrayW::DoGouraud() {
    SelectPen(-1);
    mapScheme_ = cfg_->gorProp.fillSchemeIdx;
    for (int shade = 0; shade < kShadeCount; ++shade)
        SetFillStyleA(vzGetMapScheme(mapScheme_).GetColour(shade / (kShadeCount - 1.0f)), kvzSolid,
                      kvzFirstLevelFill + shade);
    DoMeshOrGouraud();
}

void vzArrayW::DoMeshOrGouraud() {
    if (!Check() || !HasCells()) return;
    const int skipX = std::max<int>(cfg_->skipX, 1), skipY = std::max<int>(cfg_->skipY, 1);
    // The largest sum of skips that passes is 19, which gives 38 outline points.
    if (2 * (skipX + skipY) + 1 > kMostOutlinePoints) return ReportError("mesh square too large");

    const Facets facets(*this, skipX, skipY);
    const bool isMesh = cfg_->type3d != kvzGouraudView;
    if (facets.Count() <= kMostPolygons) {
        facets.ForEach([&](auto outline, const vzPoint3D& normal) {
            // The normal points to the upper side, so when it leads away from the viewer, the
            // underside is what shows.
            const int side = normal[kvzZ] > 0 ? kBottomFill : kTopFill;
            DrawFacet(*this, outline, isMesh ? side : kvzFirstLevelFill + ShadeOf(normal, cfg_->gorProp));
        });
        return;
    }
    ShadeImage image(*this, isMesh ? ShadesOfFineMesh(cfg_->meshProp) : LoadedShades(*this));
    facets.ForEach(
        [&](auto outline, const vzPoint3D& normal) { image.Paint(outline, ShadeOf(normal, cfg_->gorProp)); });
    FillCells(image.Take());
}
