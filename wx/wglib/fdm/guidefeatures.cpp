// The edges of the two kinds of guide that the finite-difference solver takes.

#include <algorithm>
#include <cmath>

#include "common/geometry/calcdiagnostics.h"
#include "wx/wglib/fdm/cellmarking.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/shapes/mwguide.h"

namespace {

constexpr double kThinCells = 3;

fdmFeature FeatureOf(const MWGShape& shape, double dx, double dy, int overSample) {
    double width, height;
    shape.GetSize(width, height);
    const bool isThin = (width > 0 && width <= kThinCells * dx) || (height > 0 && height <= kThinCells * dy);
    if ((isThin || shape.IsGraded()) && (width * overSample <= dx || height * overSample <= dy))
        calcDiagnostics.set("SFoverSample too low to resolve small features\n");
    return {shape.GetOutlines(MWGShape::kMostSegments), isThin, shape.IsGraded()};
}

/// A stretch of a slice that is of one material.
struct Band {
    double top;
    const CStensor* eps;
};

bool AreAlike(const CStensor& a, const CStensor& b) {
    return a.xx == b.xx && a.yy == b.yy && a.zz == b.zz;
}

std::vector<Band> BandsOf(const RWGuide::Stack& stack) {
    std::vector<Band> bands;
    for (double top = 0; const auto& [layer, size] : stack) {
        if (!(size > 0)) continue;
        if (!bands.empty() && AreAlike(*bands.back().eps, layer->eps)) bands.pop_back();
        bands.push_back({top += size, &layer->eps});
    }
    return bands;
}

/// The stretches over which two neighbouring slices differ.
void AddSliceInterface(std::vector<fdmOutline>& edges, double x, const std::vector<Band>& left,
                       const std::vector<Band>& right) {
    double bottom = 0;
    for (auto a = left.begin(), b = right.begin(); a != left.end() && b != right.end();) {
        const double top = std::min(a->top, b->top);
        if (!AreAlike(*a->eps, *b->eps)) edges.push_back({{x, bottom}, {x, top}});
        bottom = top;
        ++(a->top < b->top ? a : b);
    }
}

fdmFeature InterfacesOf(const RWGuide& guide) {
    fdmFeature interfaces;
    std::vector<Band> previous;
    double x = 0;
    for (int n = 1; const RWGuide::Stack& stack : guide.GetStacks()) {
        const double width = guide.slices[n++].width;
        if (!(width > 0)) continue;
        std::vector<Band> bands = BandsOf(stack);
        AddSliceInterface(interfaces.outlines, x, previous, bands);
        for (std::size_t k = 0; k + 1 < bands.size(); ++k)
            interfaces.outlines.push_back({{x, bands[k].top}, {x + width, bands[k].top}});
        previous = std::move(bands);
        x += width;
    }
    return interfaces;
}

}  // namespace

std::vector<fdmFeature> fdmCollectFeatures(const WGuide& guide, double dx, double dy, int overSample) {
    std::vector<fdmFeature> features;
    if (const auto* layered = dynamic_cast<const RWGuide*>(&guide)) features.push_back(InterfacesOf(*layered));
    if (const auto* general = dynamic_cast<const MWGuide*>(&guide))
        for (const auto& shape : general->shapes) features.push_back(FeatureOf(*shape, dx, dy, overSample));
    return features;
}
