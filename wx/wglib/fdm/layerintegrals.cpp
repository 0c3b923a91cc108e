#include "wx/wglib/fdm/layerintegrals.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "wx/wglib/guides/rwguide.h"

namespace {

/// What the cell of a node covers of one direction of the window.
struct Interval {
    /// From the node, in steps along the mesh.
    double OffsetOf(double position) const { return (position - node) / step; }

    int index;
    double from;
    double to;
    double node;
    double step;  ///< negative in a mirror image
};

std::vector<Interval> CoverAxis(const fdmAxis& axis, fdmNodes nodes, const fdmRange& range, bool isMirrored) {
    const double step = axis.Step(), sliver = 1e-9 * step, end = 2 * axis.length;
    std::vector<Interval> cover;
    for (int i = range.first; i <= range.last; ++i) {
        const double node = axis.Position(i, nodes);
        const double from = std::max(node - step / 2, 0.0), to = std::min(node + step / 2, axis.length);
        if (!(to - from > sliver)) continue;
        cover.push_back({i, from, to, node, step});
        if (isMirrored) cover.push_back({i, end - to, end - from, end - node, -step});
    }
    return cover;
}

/// The layers of a guide with the sums that they collect.
class LayerStrips {
public:
    struct Layer {
        double top;
        std::array<double, 3> eps;
    };

    LayerStrips(const RWGuide& guide, const std::vector<wgStrip>& strips) : strips_(strips) {
        for (const RWGuide::Stack& stack : guide.GetStacks()) {
            std::vector<Layer>& layers = slices_.emplace_back();
            double top = 0;
            for (const auto& [layer, size] : stack) {
                const CStensor& eps = layer->eps;
                layers.push_back({top += size, {eps.xx.real(), eps.yy.real(), eps.zz.real()}});
            }
        }
        for (const wgStrip& strip : strips) sums.emplace_back(slices_[strip.slice].size());
    }

    const std::vector<wgStrip>& Strips() const { return strips_; }
    const std::vector<Layer>& LayersIn(std::size_t strip) const { return slices_[strips_[strip].slice]; }

    wgLayerTable sums;

private:
    const std::vector<wgStrip>& strips_;
    std::vector<std::vector<Layer>> slices_;
};

/// A part of a cell that lies in one layer.
struct Piece {
    double width;
    double height;
    double right;  ///< of its middle from the node, in steps
    double up;
    double eps;
    wgLayerSums* sums;
    double jump = 1;    ///< the field, in terms of that at the node, as the borders between the pieces make it
    double change = 1;  ///< the same, as the field changes on the way
};

/// Cuts the cells of a column into their pieces: a table of rows from below, each with PerRow() pieces from the left.
class CellCutter {
public:
    CellCutter(LayerStrips& layers, int component) : layers_(layers), component_(component) {}

    void SetColumn(const Interval& column) {
        columns_.clear();
        const std::vector<wgStrip>& strips = layers_.Strips();
        const auto first = std::ranges::upper_bound(strips, column.from, {}, &wgStrip::right);
        for (std::size_t s = first - strips.begin(); s < strips.size() && strips[s].left < column.to; ++s) {
            const double left = std::max(strips[s].left, column.from), right = std::min(strips[s].right, column.to);
            if (right > left && !layers_.LayersIn(s).empty())
                columns_.push_back({s, right - left, column.OffsetOf((left + right) / 2)});
        }
    }

    std::size_t PerRow() const { return columns_.size(); }

    std::span<Piece> Cut(const Interval& row) {
        borders_ = {row.from, row.to};
        for (const Column& column : columns_) {
            for (const LayerStrips::Layer& layer : layers_.LayersIn(column.strip))
                if (layer.top > row.from && layer.top < row.to) borders_.push_back(layer.top);
        }
        std::ranges::sort(borders_);

        pieces_.clear();
        for (std::size_t k = 1; k < borders_.size(); ++k) {
            const double height = borders_[k] - borders_[k - 1], middle = (borders_[k] + borders_[k - 1]) / 2;
            if (!(height > 0)) continue;
            for (const auto& [strip, width, right] : columns_) {
                const std::vector<LayerStrips::Layer>& stack = layers_.LayersIn(strip);
                const auto above = std::ranges::upper_bound(stack, middle, {}, &LayerStrips::Layer::top);
                const std::size_t layer = std::min<std::size_t>(above - stack.begin(), stack.size() - 1);
                pieces_.push_back({width, height, right, row.OffsetOf(middle), stack[layer].eps[component_],
                                   &layers_.sums[strip][layer]});
            }
        }
        return pieces_;
    }

private:
    struct Column {
        std::size_t strip;
        double width;
        double right;
    };

    LayerStrips& layers_;
    int component_;
    std::vector<Column> columns_;
    std::vector<double> borders_;
    std::vector<Piece> pieces_;
};

/// Finds the field in each piece of a cell from that at its node.
class PieceFields {
public:
    PieceFields(const fdmNodeField& field, const fdmMesh& mesh, int component)
        : field_(field), mesh_(mesh), component_(component) {}

    void Set(std::span<Piece> pieces, std::size_t perRow, int i, int j) const {
        if (pieces.size() == 1) return;
        const double eps = mesh_.Eps(i, j)[component_];
        if (component_ != 2) SetJumps(pieces, perRow, eps);
        for (Piece& piece : pieces) piece.change = GetChange(piece, i, j, eps);
    }

private:
    /// Along the field, eps times the field is the same in all pieces, and their mean is the field at the node. Where
    /// that mean may vanish, beside a metal, eps times the field at the node goes on.
    void SetJumps(std::span<Piece> pieces, std::size_t perRow, double eps) const {
        const bool isAlongRows = component_ == 0;
        const std::size_t lines = isAlongRows ? pieces.size() / perRow : perRow, stride = isAlongRows ? 1 : perRow;
        const std::size_t perLine = pieces.size() / lines;
        for (std::size_t line = 0; line < lines; ++line) {
            const std::size_t first = isAlongRows ? line * perRow : line, end = first + perLine * stride;
            double length = 0, inverse = 0;
            bool hasMetal = false, hasDielectric = false;
            for (std::size_t k = first; k < end; k += stride) {
                const double own = isAlongRows ? pieces[k].width : pieces[k].height;
                length += own;
                inverse += own / pieces[k].eps;
                (pieces[k].eps > 0 ? hasDielectric : hasMetal) = true;
            }
            const double displacement = hasMetal && hasDielectric ? eps : length / inverse;
            for (std::size_t k = first; k < end; k += stride) pieces[k].jump = displacement / pieces[k].eps;
        }
    }

    /// From the next nodes on the piece's sides, by what goes on across borders.
    double GetChange(const Piece& piece, int i, int j, double eps) const {
        const double here = field_(i, j);
        if (here == 0) return 1;
        const fdmIndexBox& nodes = field_.GetNodes();
        const int k = std::clamp(i + (piece.right > 0 ? 1 : -1), nodes.x.first, nodes.x.last);
        const int l = std::clamp(j + (piece.up > 0 ? 1 : -1), nodes.y.first, nodes.y.last);
        const double beside = field_(k, j) * (component_ == 0 ? mesh_.Eps(k, j)[0] / eps : 1);
        const double above = field_(i, l) * (component_ == 1 ? mesh_.Eps(i, l)[1] / eps : 1);
        const double change = std::abs(piece.right) * (beside - here) + std::abs(piece.up) * (above - here);
        return std::clamp(1 + change / here, 0.0, 2.0);  // a node near a zero of the field tells nothing of it
    }

    const fdmNodeField& field_;
    const fdmMesh& mesh_;
    int component_;
};

}  // namespace

wgLayerTable fdmIntegrateOverLayers(const fdmModeFields& fields, const fdmMirroredMesh& mirrored, const RWGuide& guide,
                                    const std::vector<wgStrip>& strips) {
    constexpr std::array kSquares{&wgLayerSums::ex2, &wgLayerSums::ey2, &wgLayerSums::ez2};
    const fdmMesh& mesh = mirrored.mesh;
    LayerStrips layers(guide, strips);
    for (const int number : {0, 1, 2}) {
        const FieldComponent component = kFieldComponents[number];
        const fdmLattice lattice = kEpsilonLattices[number];
        const fdmNodeField& field = fields.GetElectric(component);
        const std::vector<Interval> rows = CoverAxis(mesh.Y(), lattice.y, field.GetNodes().y, mirrored.top);

        CellCutter cutter(layers, number);
        const PieceFields pieceFields(field, mesh, number);
        for (const Interval& column : CoverAxis(mesh.X(), lattice.x, field.GetNodes().x, mirrored.right)) {
            cutter.SetColumn(column);
            if (cutter.PerRow() == 0) continue;
            const double bend = mesh.CurvatureFactor(column.index, lattice.x);
            for (const Interval& row : rows) {
                const std::span<Piece> pieces = cutter.Cut(row);
                pieceFields.Set(pieces, cutter.PerRow(), column.index, row.index);
                const double intensity = bend * fields.GetIntensity(component, column.index, row.index);
                const double power = fields.GetPowerDensity(component, column.index, row.index);
                for (const Piece& piece : pieces) {
                    const double weight = piece.width * piece.height * piece.change * piece.change * piece.jump;
                    piece.sums->*kSquares[number] += weight * piece.jump * intensity;
                    piece.sums->power += weight * power;
                }
            }
        }
    }
    return layers.sums;
}
