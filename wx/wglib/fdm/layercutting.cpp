#include <algorithm>

#include "wx/wglib/fdm/cellcutting.h"
#include "wx/wglib/guides/rwguide.h"

namespace {

class LayerCutter final : public fdmCellCutter {
public:
    LayerCutter(const RWGuide& guide, const std::vector<wgStrip>& strips, int component, wgLayerTable& sums)
        : strips_(strips), sums_(sums) {
        for (const RWGuide::Stack& stack : guide.GetStacks()) {
            std::vector<Layer>& layers = slices_.emplace_back();
            double top = 0;
            for (const auto& [layer, size] : stack) layers.push_back({top += size, layer->eps[component + 1]});
        }
    }

    void SetColumn(const fdmCellRange& column) override {
        columns_.clear();
        const auto first = std::ranges::upper_bound(strips_, column.from, {}, &wgStrip::right);
        for (std::size_t s = first - strips_.begin(); s < strips_.size() && strips_[s].left < column.to; ++s) {
            const double left = std::max(strips_[s].left, column.from), right = std::min(strips_[s].right, column.to);
            if (right > left && !LayersIn(s).empty())
                columns_.push_back({s, right - left, column.OffsetOf((left + right) / 2)});
        }
    }

    fdmCutCell Cut(const fdmCellRange& row) override {
        borders_ = {row.from, row.to};
        for (const Column& column : columns_) {
            for (const Layer& layer : LayersIn(column.strip))
                if (layer.top > row.from && layer.top < row.to) borders_.push_back(layer.top);
        }
        std::ranges::sort(borders_);

        pieces_.clear();
        for (std::size_t k = 1; k < borders_.size(); ++k) {
            const double height = borders_[k] - borders_[k - 1], middle = (borders_[k] + borders_[k - 1]) / 2;
            if (!(height > 0)) continue;
            for (const auto& [strip, width, right] : columns_) {
                const std::vector<Layer>& stack = LayersIn(strip);
                const auto above = std::ranges::upper_bound(stack, middle, {}, &Layer::top);
                const std::size_t layer = std::min<std::size_t>(above - stack.begin(), stack.size() - 1);
                const std::complex<double>& eps = stack[layer].eps;
                pieces_.push_back(
                    {width, height, right, row.OffsetOf(middle), eps.real(), eps.imag(), &sums_[strip][layer]});
            }
        }
        return {pieces_, columns_.size(), false};
    }

private:
    struct Layer {
        double top;
        std::complex<double> eps;
    };
    struct Column {
        std::size_t strip;
        double width;
        double right;
    };

    const std::vector<Layer>& LayersIn(std::size_t strip) const { return slices_[strips_[strip].slice]; }

    const std::vector<wgStrip>& strips_;
    wgLayerTable& sums_;
    std::vector<std::vector<Layer>> slices_;
    std::vector<Column> columns_;
    std::vector<double> borders_;
    std::vector<fdmCellPiece> pieces_;
};

}  // namespace

std::unique_ptr<fdmCellCutter> fdmCutAlongLayers(const RWGuide& guide, const std::vector<wgStrip>& strips,
                                                 int component, wgLayerTable& sums) {
    return std::make_unique<LayerCutter>(guide, strips, component, sums);
}
