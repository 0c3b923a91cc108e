// The permittivity maps of the guides that are made of layers.

#include <algorithm>

#include "wx/wglib/guides/fwguide.h"
#include "wx/wglib/guides/rwguide.h"

namespace {

/// Consecutive stretches of an axis, by their upper ends.
class Stretches {
public:
    void Add(double upperEnd) { ends_.push_back(upperEnd); }
    bool IsEmpty() const { return ends_.empty(); }

    /// The first that ends at or above the position, else the last. Neighbouring queries mostly meet the same one.
    std::size_t Find(double position) {
        const bool isSame = position <= ends_[last_] && (last_ == 0 || position > ends_[last_ - 1]);
        if (!isSame) last_ = std::lower_bound(ends_.begin(), ends_.end() - 1, position) - ends_.begin();
        return last_;
    }

private:
    std::vector<double> ends_;
    std::size_t last_ = 0;
};

/// Permittivities along one axis; vacuum without any.
class Layering {
public:
    void Add(double upperEnd, const CStensor& eps) {
        stretches_.Add(upperEnd);
        eps_.push_back(eps);
    }
    CStensor At(double position) { return eps_.empty() ? CStensor(1.0) : eps_[stretches_.Find(position)]; }

private:
    Stretches stretches_;
    std::vector<CStensor> eps_;
};

class wgRWGMap final : public wgRixMap {
public:
    explicit wgRWGMap(const RWGuide& guide) {
        double right = 0;
        for (int n = 1; const RWGuide::Stack& stack : guide.GetStacks()) {
            const double width = guide.slices[n++].width;
            if (!(width > 0)) continue;
            slices_.Add(right += width);
            Layering& layers = stacks_.emplace_back();
            for (double top = 0; const auto& [layer, size] : stack)
                if (size > 0) layers.Add(top += size, layer->eps);
        }
    }

    void Eps(double x, double y, CStensor& out) override {
        out = slices_.IsEmpty() ? CStensor(1.0) : stacks_[slices_.Find(x)].At(y);
    }

private:
    Stretches slices_;
    std::vector<Layering> stacks_;
};

class wgFWGMap final : public wgRixMap {
public:
    explicit wgFWGMap(const FWGuide& fibre) : aspect_(fibre.GetAspect()) {
        fibre.GetSize(width_, height_);
        double radius = 0;
        for (int ring = 1; ring <= fibre.nprof; ++ring) {
            radius += fibre.profSize[ring];
            if (fibre.profSize[ring] > 0) bySquaredRadius_.Add(radius * radius, fibre.profEps[ring]);
        }
    }

    void Eps(double x, double y, CStensor& out) override {
        const double dx = (x - width_ / 2) / aspect_;
        const double dy = (y - height_ / 2) * aspect_;
        out = bySquaredRadius_.At(dx * dx + dy * dy);
    }

private:
    double aspect_;
    double width_ = 0;
    double height_ = 0;
    Layering bySquaredRadius_;
};

}  // namespace

std::unique_ptr<wgRixMap> RWGuide::NewRixMap() const {
    return std::make_unique<wgRWGMap>(*this);
}

std::unique_ptr<wgRixMap> FWGuide::NewRixMap() const {
    return std::make_unique<wgFWGMap>(*this);
}
