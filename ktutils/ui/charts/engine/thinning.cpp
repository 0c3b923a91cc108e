// Reducing curves and colour maps to the pixels that show them, without losing a peak.

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "common/containers/list.h"
#include "ui/charts/engine/replay.h"

namespace {

/// Consecutive points within one pixel column.
struct Column {
    double x;
    PointT<double> first, top, bottom, last;
    bool topFirst = true;

    explicit Column(const PointT<double>& p) : x(std::floor(p.x)), first(p), top(p), bottom(p), last(p) {}

    bool Holds(const PointT<double>& p) const { return p.x >= x && p.x < x + 1; }
    void Add(const PointT<double>& p) {
        if (p.y < top.y) top = p, topFirst = false;
        if (p.y > bottom.y) bottom = p, topFirst = true;
        last = p;
    }
    bool TurnsBack() const {
        constexpr double kVisibleSwing = 2;
        return bottom.y - top.y > std::abs(last.y - first.y) + kVisibleSwing;
    }
};

class CurveThinner {
public:
    CurveThinner() { curve_.strokes.emplace_back(); }

    void Add(const Column& column) {
        if (column.TurnsBack()) {
            AddBar(column);
            return;
        }
        AddPoint(column.first);
        AddPoint(column.topFirst ? column.top : column.bottom);
        AddPoint(column.topFirst ? column.bottom : column.top);
        AddPoint(column.last);
        afterBar_ = false;
    }

    ThinnedCurve Finish() { return std::move(curve_); }

private:
    bool IsBesideBar(const Column& column) const { return afterBar_ && std::abs(curve_.bars.back().x - column.x) == 1; }

    void AddPoint(const PointT<double>& p) {
        vzStroke& stroke = curve_.strokes.back();
        if (stroke.empty() || stroke.back() != p) stroke.push_back(p);
    }

    void AddBar(Column column) {
        const PointT<double> last = column.last;
        if (IsBesideBar(column)) {
            column.Add(curve_.strokes.back().back());
            curve_.strokes.back().clear();
        } else {
            AddPoint(column.first);
            curve_.strokes.emplace_back();
        }
        curve_.bars.push_back({column.x, column.top.y, column.bottom.y});
        AddPoint(last);
        afterBar_ = true;
    }

    ThinnedCurve curve_;
    bool afterBar_ = false;
};

struct CellRange {
    int first = 0, end = 0;

    int Count() const { return end - first; }
    int Middle() const { return (first + end) / 2; }
    bool operator==(const CellRange&) const = default;
};

/// For each of the pixels between `from` and `to`: the cell under its centre, and every cell that is too narrow to
/// lie under any centre but whose middle is in this pixel.
std::vector<CellRange> CellsOfPixels(const std::vector<float>& edges, double from, double to, int pixels) {
    std::vector<CellRange> ranges(pixels);
    const auto toPixel = [&](double units) { return std::clamp((units - from) / (to - from), 0.0, 1.0) * pixels; };
    for (int cell = 0; cell + 1 < std::ssize(edges); ++cell) {
        const double a = toPixel(edges[cell]), b = toPixel(edges[cell + 1]);
        if (!(std::abs(a - b) > 0)) continue;
        int first = static_cast<int>(std::lround(std::min(a, b))), end = static_cast<int>(std::lround(std::max(a, b)));
        if (first == end) first = std::min(static_cast<int>((a + b) / 2), pixels - 1), end = first + 1;
        for (CellRange& range : std::span(ranges).subspan(first, end - first))
            range = {range.end > range.first ? range.first : cell, cell + 1};
    }
    return ranges;
}

/// By how many levels neighbouring cells usually differ: little where there is no noise.
int FindRoughness(const vzCellImage& cells) {
    constexpr std::size_t kSamples = 10007;
    const std::size_t stride = cells.levels.size() / kSamples | 1;
    std::vector<int> steps;
    for (std::size_t i = 1; i < cells.levels.size(); i += stride) {
        const int level = cells.levels[i], before = cells.levels[i - 1];
        if (std::max(level, before) < std::ssize(cells.colours)) steps.push_back(std::abs(level - before));
    }
    if (steps.empty()) return 0;
    const auto median = steps.begin() + std::ssize(steps) / 2;
    std::ranges::nth_element(steps, median);
    return *median;
}

/// Gives pixels that lie over several cells their levels. Each shows the first of these that there is:
/// - a cell that stands out from the others by more than noise does;
/// - its part of a line along an axis, if the line does so in the mean of 16 cells: 3 dB above noise are enough;
/// - the mean of its cells.
class CellThinner {
public:
    explicit CellThinner(const vzCellImage& cells)
        : cells_(cells),
          width_(static_cast<int>(cells.xEdges.size()) - 1),
          height_(static_cast<int>(cells.yEdges.size()) - 1),
          colourless_(static_cast<int>(cells.colours.size())),
          roughness_(FindRoughness(cells)) {
        SumLines();
    }

    /// Beyond the colours where nothing is to be painted.
    int LevelOf(const CellRange& columns, const CellRange& rows) const {
        if (columns.Count() == 1 && rows.Count() == 1)
            return std::min<int>(Column(columns.first)[rows.first], colourless_);
        const Together pixel = Gather(columns, rows);
        if (pixel.count == 0) return colourless_;
        if (const std::optional<int> level = FindOutstandingCell(pixel)) return *level;
        if (const std::optional<int> row = FindRow(columns, rows)) return MeanOf(Gather(columns, {*row, *row + 1}));
        if (const std::optional<int> column = FindColumn(columns, rows))
            return MeanOf(Gather({*column, *column + 1}, rows));
        return MeanOf(pixel);
    }

private:
    static constexpr int kLineLength = 16;

    /// What some cells have in common, but for those without a colour.
    struct Together {
        int count = 0, sum = 0, lowest = 0xFFFF, highest = 0;
    };

    const std::uint16_t* Column(int i) const { return cells_.levels.data() + static_cast<std::size_t>(i) * height_; }

    Together Gather(const CellRange& columns, const CellRange& rows) const {
        Together all;
        for (int i = columns.first; i < columns.end; ++i)
            for (const int level : std::span(Column(i) + rows.first, rows.Count())) {
                if (level >= colourless_) continue;
                ++all.count;
                all.sum += level;
                all.lowest = std::min(all.lowest, level);
                all.highest = std::max(all.highest, level);
            }
        return all;
    }

    int MeanOf(const Together& cells) const {
        return cells.count > 0 ? (cells.sum + cells.count / 2) / cells.count : colourless_;
    }

    /// In decibels noise has deep dips, so a low cell counts only where it is alone.
    std::optional<int> FindOutstandingCell(const Together& cells) const {
        constexpr int kTwiceNoisePeak = 5, kNoiseDip = 15, kAlone = 4;
        // How far the highest and the lowest lie from the mean of the others, and the roughness, each times their
        // number.
        const long above = 1L * cells.highest * cells.count - cells.sum,
                   below = cells.sum - 1L * cells.lowest * cells.count;
        const long usual = 1L * roughness_ * (cells.count - 1);
        if (below > kNoiseDip * usual && below > kAlone * above) return cells.lowest;
        if (2 * above > kTwiceNoisePeak * usual) return cells.highest;
        return std::nullopt;
    }

    // Lines. The map is cut into pieces of rows and of columns, so that each cell is read only once.

    static int CountPieces(int cells) { return (cells + kLineLength - 1) / kLineLength; }

    void SumLines() {
        rowPieces_.resize(static_cast<std::size_t>(CountPieces(width_)) * height_);
        columnPieces_.reserve(static_cast<std::size_t>(CountPieces(height_)) * width_);
        for (int i = 0; i < width_; ++i) {
            const std::span column(Column(i), height_);
            const std::span rows(rowPieces_.data() + 1L * (i / kLineLength) * height_, height_);
            for (int j = 0; j < height_; j += kLineLength) {
                const int length = std::min(kLineLength, height_ - j);
                columnPieces_.push_back(AddPiece(column.subspan(j, length), rows.subspan(j, length), colourless_));
            }
        }
    }

    /// Adds each level to its row, and gives their sum.
    static int AddPiece(std::span<const std::uint16_t> levels, std::span<int> rows, int colourless) {
        int sum = 0;
        for (std::size_t j = 0; j < levels.size(); ++j) {
            const int level = levels[j] < colourless ? levels[j] : 0;
            rows[j] += level;
            sum += level;
        }
        return sum;
    }

    /// Of some lines side by side.
    struct Brightest {
        int line = 0, sum = -1, count = 0;
        long sumOfAll = 0;

        void Add(int next, int sumOfNext) {
            if (sumOfNext > sum) line = next, sum = sumOfNext;
            sumOfAll += sumOfNext;
            ++count;
        }
    };

    std::optional<int> FindRow(const CellRange& columns, const CellRange& rows) const {
        const int* const piece = rowPieces_.data() + 1L * (columns.Middle() / kLineLength) * height_;
        Brightest row;
        for (int j = rows.first; j < rows.end; ++j) row.Add(j, piece[j]);
        return LineIfOutstanding(row);
    }

    std::optional<int> FindColumn(const CellRange& columns, const CellRange& rows) const {
        const int piece = rows.Middle() / kLineLength, pieces = CountPieces(height_);
        Brightest column;
        for (int i = columns.first; i < columns.end; ++i) column.Add(i, columnPieces_[1L * i * pieces + piece]);
        return LineIfOutstanding(column);
    }

    /// The sum of n cells of noise varies by the root of n more than a cell does.
    std::optional<int> LineIfOutstanding(const Brightest& brightest) const {
        constexpr double kNoisePeak = 3.5;
        // How far it lies above the mean of the others, and the roughness, each times their number.
        const auto above = static_cast<double>(1L * brightest.sum * brightest.count - brightest.sumOfAll);
        const double usual = kNoisePeak * kNoisePeak * kLineLength * roughness_ * roughness_;
        const bool isOutstanding = above > 0 && above * above > usual * brightest.count * (brightest.count - 1);
        return isOutstanding ? std::optional(brightest.line) : std::nullopt;
    }

    const vzCellImage& cells_;
    int width_, height_, colourless_, roughness_;
    std::vector<int> rowPieces_, columnPieces_;  ///< sums of levels
};

std::uint32_t ToArgb(vzColour c) {
    return c.transparent ? 0 : 0xFF000000u | c.red << 16 | c.green << 8 | c.blue;
}

}  // namespace

ThinnedCurve ThinCurve(std::span<const PointT<int>> points, const PointT<double>& scale) {
    const auto toPixels = [&](const PointT<int>& p) { return PointT<double>(p.x * scale.x, p.y * scale.y); };
    CurveThinner thinner;
    Column column(toPixels(points.front()));
    for (const PointT<int>& point : points.subspan(1)) {
        const PointT<double> p = toPixels(point);
        if (column.Holds(p))
            column.Add(p);
        else
            thinner.Add(std::exchange(column, Column(p)));
    }
    thinner.Add(column);
    return thinner.Finish();
}

CairoSurface RenderCells(const vzCellImage& cells, const std::vector<vzColour>& colours, const RectT<double>& area,
                         int width, int height) {
    CairoSurface image(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height), cairo_surface_destroy);
    auto* const pixels = reinterpret_cast<std::uint32_t*>(cairo_image_surface_get_data(image.get()));
    if (!pixels) return image;

    const std::vector<CellRange> columns = CellsOfPixels(cells.xEdges, area.left, area.right, width);
    const std::vector<CellRange> rows = CellsOfPixels(cells.yEdges, area.top, area.bottom, height);
    std::vector<std::uint32_t> inks(cells.colours.size() + 1, 0);
    std::ranges::transform(colours, inks.begin(), ToArgb);
    const CellThinner thinner(cells);

    // The cells lie column by column and the pixels row by row: a strip of columns at a time keeps both in the cache.
    constexpr int kStrip = 16;
    std::vector<std::uint32_t> strip(static_cast<std::size_t>(kStrip) * height);
    for (int left = 0; left < width; left += kStrip) {
        const int count = std::min(kStrip, width - left);
        for (int k = 0; k < count; ++k) {
            const CellRange& column = columns[left + k];
            const bool isLikeLast = k > 0 && column == columns[left + k - 1];
            for (int y = 0; y < height; ++y) {
                std::uint32_t* const pixel = &strip[y * kStrip + k];
                if (isLikeLast)
                    *pixel = pixel[-1];
                else if (y > 0 && rows[y] == rows[y - 1])
                    *pixel = pixel[-kStrip];
                else
                    *pixel = inks[thinner.LevelOf(column, rows[y])];
            }
        }
        for (int y = 0; y < height; ++y)
            std::copy_n(&strip[y * kStrip], count, pixels + static_cast<std::size_t>(y) * width + left);
    }
    cairo_surface_mark_dirty(image.get());
    return image;
}
