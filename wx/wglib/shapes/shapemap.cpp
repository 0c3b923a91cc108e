// The permittivity map of a general guide, and the inside tests that it runs for every point.

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <set>

#include "common/errors/kterror.h"
#include "wx/wglib/shapes/mwgholeyfibre.h"
#include "wx/wglib/shapes/mwguide.h"
#include "wx/wglib/shapes/rixprofile.h"

namespace {

using Point = PointT<double>;

constexpr double kMicronsPerCentimetre = 1e4;

double SquaredDistance(const Point& a, const Point& b) {
    return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}

/// Index and loss [1/um] of the three components.
struct Optics {
    static Optics Of(const wgRegion& region) {
        return {{region.nr.xx, region.nr.yy, region.nr.zz}, {region.alpha.xx, region.alpha.yy, region.alpha.zz}};
    }
    static Optics Isotropic(double n, double alpha) { return {{n, n, n}, {alpha, alpha, alpha}}; }

    void Add(const Optics& other, double share) {
        for (int i = 0; i < 3; ++i) {
            n[i] += share * other.n[i];
            alpha[i] += share * other.alpha[i];
        }
    }

    std::array<double, 3> n{};
    std::array<double, 3> alpha{};
};

struct Material {
    explicit Material(const wgRegion& region) : optics(Optics::Of(region)), eps(region.eps) {}

    Optics optics;
    CStensor eps;
};

/// What the shapes of a guide can add to the composition of a material behind them, in equal steps.
struct AddedCompositions {
    static constexpr int kSteps = 256;

    explicit AddedCompositions(const MWGuide& guide) : guide(guide) {
        for (const auto& shape : guide.shapes)
            if (shape->transparencymode == MWGShape::kIncrementalComposition)
                (shape->mx < 0 ? lowest : highest) += shape->mx;
    }

    bool ChangeMaterialOf(const MWGShape& shape) const {
        return shape.transparencymode == MWGShape::kOpaque && !shape.material.Empty() && lowest < highest;
    }
    double GetStep() const { return (highest - lowest) / kSteps; }

    /// Shows the region to `visit` with each composition.
    void ForEach(const wgRegion& region, auto visit) const {
        wgRegion sample;
        sample.CopyFrom(nullptr, region);
        for (int k = 0; k <= kSteps; ++k) {
            sample.mx = region.mx + lowest + k * GetStep();
            sample.SetWavelength(guide.lambda, guide.materbase, guide.temp, guide.dispersionCentre);
            visit(sample);
        }
    }

    const MWGuide& guide;
    double lowest = 0;
    double highest = 0;
};

/// A material with each of these compositions.
class CompositionTable {
public:
    CompositionTable(const AddedCompositions& added, const wgRegion& base)
        : lowest_(added.lowest), step_(added.GetStep()) {
        added.ForEach(base, [this](const wgRegion& sample) { samples_.push_back(Optics::Of(sample)); });
    }

    Optics At(double added) const {
        constexpr int kSteps = AddedCompositions::kSteps;
        const double position = std::clamp((added - lowest_) / step_, 0.0, static_cast<double>(kSteps));
        const int k = std::min(static_cast<int>(position), kSteps - 1);
        Optics optics;
        optics.Add(samples_[k], 1 - (position - k));
        optics.Add(samples_[k + 1], position - k);
        return optics;
    }

private:
    double lowest_;
    double step_;
    std::vector<Optics> samples_;
};

/// A shape as plain numbers.
struct FlatShape {
    FlatShape(const MWGShape& shape, double lambda)
        : box(shape.GetBox()),
          origin(shape.placement.GetPlanePosition()),
          xAxis(KTPlacement(0, 0, shape.placement.angle, 1).ToAbs({1, 0})),
          ownBox(shape.GetOwnBox()),
          type(shape.GetShapeType()),
          mode(shape.transparencymode),
          grading(shape),
          composition(shape.mx),
          material(shape),
          holeMaterial(shape) {
        if (shape.UsesProfile() && shape.profile) profile = *shape.profile;
        if (type == MWGShape::kPolygon) polygon = static_cast<const MWGSimpleShape&>(shape).GetOwnOutline();
        if (const auto* fibre = dynamic_cast<const MWGHoleyFibre*>(&shape)) {
            holes = fibre->GetLayout();
            wgRegion region = fibre->GetHoleRegion();
            region.SetWavelength(lambda, nullptr);
            holeMaterial = Material(region);
        }
    }

    Point ToOwn(double x, double y) const {
        x -= origin.x;
        y -= origin.y;
        return {x * xAxis.x + y * xAxis.y, y * xAxis.x - x * xAxis.y};
    }

    /// Null outside the shape.
    const Material* MaterialAt(const Point& p) const {
        const double a = ownBox.right, b = ownBox.top;
        switch (type) {
            case MWGShape::kRectangle: return std::abs(p.x) <= a && std::abs(p.y) <= b ? &material : nullptr;
            case MWGShape::kEllipse: return (p.x / a) * (p.x / a) + (p.y / b) * (p.y / b) <= 1 ? &material : nullptr;
            case MWGShape::kPolygon: return wgOutlineContains(polygon, p) ? &material : nullptr;
            default: break;
        }
        const wgHoleLayout::Material found = holes.MaterialAt(p);
        if (found == wgHoleLayout::Material::kNone) return nullptr;
        return found == wgHoleLayout::Material::kHole ? &holeMaterial : &material;
    }

    /// From (0, 0) to (1, 1).
    Point AcrossBox(const Point& p) const {
        return {(p.x - ownBox.left) / ownBox.Width(), (p.y - ownBox.bottom) / ownBox.Height()};
    }

    double GradingAt(const Point& p) const {
        const auto [u, v] = AcrossBox(p);
        return grading.Factor(u, v, ownBox.Width(), ownBox.Height());
    }

    Optics ProfileAt(const Point& p) const {
        const auto [u, v] = AcrossBox(p);
        double n = 1, alphaCM = 0;
        if (profile) profile->Value(u, v, n, alphaCM);
        return Optics::Isotropic(n, alphaCM / kMicronsPerCentimetre);
    }

    RectT<double> box;
    Point origin;
    Point xAxis;
    RectT<double> ownBox;
    int type;
    int mode;
    wgGrading grading;
    double composition;
    Material material;
    Material holeMaterial;
    MWGShape::Outline polygon;
    wgHoleLayout holes;
    std::optional<RixProfile> profile;
    std::optional<CompositionTable> compositions;
};

class wgMWGMap final : public wgRixMap {
public:
    explicit wgMWGMap(const MWGuide& guide) : width_(guide.width), height_(guide.height), lambda_(guide.lambda) {
        const AddedCompositions added(guide);
        for (const auto& shape : guide.shapes) {
            const RectT<double> box = shape->GetOwnBox();
            if (!(box.Width() > 0 && box.Height() > 0)) continue;
            FlatShape& flat = shapes_.emplace_back(*shape, lambda_);
            if (added.ChangeMaterialOf(*shape)) flat.compositions.emplace(added, *shape);
        }
    }

    void Eps(double x, double y, CStensor& out) override {
        // Just inside the window, so that a shape which fills it is found beyond its borders too.
        constexpr double kMargin = 1e-9;
        x = std::max(kMargin * width_, std::min(x, (1 - kMargin) * width_));
        y = std::max(kMargin * height_, std::min(y, (1 - kMargin) * height_));

        // From the front: increments add up until an opaque shape gives the base.
        Optics sum;
        double addedComposition = 0;
        bool hasIncrements = false;
        for (const FlatShape& shape : shapes_) {
            if (x < shape.box.left || x > shape.box.right || y < shape.box.bottom || y > shape.box.top) continue;
            const Point own = shape.ToOwn(x, y);
            const Material* material = shape.MaterialAt(own);
            if (!material) continue;

            switch (shape.mode) {
                case MWGShape::kIncrementalIndex: sum.Add(material->optics, shape.GradingAt(own)); break;
                case MWGShape::kIncrementalComposition:
                    addedComposition += shape.GradingAt(own) * shape.composition;
                    break;
                case MWGShape::kIncrementalProfile:
                case MWGShape::kIncrementalRadialProfile: sum.Add(shape.ProfileAt(own), 1); break;
                case MWGShape::kOpaqueProfile:
                case MWGShape::kOpaqueRadialProfile: return Combine(sum, shape.ProfileAt(own), out);
                default:
                    if (addedComposition != 0 && shape.compositions && material == &shape.material)
                        return Combine(sum, shape.compositions->At(addedComposition), out);
                    if (hasIncrements) return Combine(sum, material->optics, out);
                    out = material->eps;
                    return;
            }
            hasIncrements = true;
        }
        Combine(sum, Optics::Isotropic(1, 0), out);
    }

private:
    void Combine(Optics sum, const Optics& base, CStensor& out) const {
        sum.Add(base, 1);
        for (int i = 0; i < 3; ++i) out[i + 1] = wgPermittivity(sum.n[i], sum.alpha[i], lambda_);
    }

    double width_;
    double height_;
    double lambda_;
    std::vector<FlatShape> shapes_;
};

}  // namespace

bool wgOutlineContains(const MWGShape::Outline& outline, const Point& point) {
    if (outline.empty()) return false;
    int winding = 0;
    Point from = outline.back();
    for (const Point& to : outline) {
        if ((from.y <= point.y) != (to.y <= point.y)) {
            const double side = (to.x - from.x) * (point.y - from.y) - (point.x - from.x) * (to.y - from.y);
            winding += to.y > from.y ? side > 0 : -(side < 0);
        }
        from = to;
    }
    return winding != 0;
}

wgHoleLayout::Material wgHoleLayout::MaterialAt(const Point& point) const {
    const double squaredRadius = SquaredDistance(point, {});
    if (squaredRadius > claddingRadius * claddingRadius) return Material::kNone;
    if (squaredRadius <= coreRadius * coreRadius) {
        if (wgOutlineContains(core, point)) return Material::kHole;
        if (wgOutlineContains(wall, point)) return Material::kGlass;
    }
    for (const Hole& hole : holes) {
        if (SquaredDistance(point, hole.centre) < hole.radius * hole.radius && !hole.removed &&
            (hole.polygon.empty() || wgOutlineContains(hole.polygon, point)))
            return Material::kHole;
    }
    return Material::kGlass;
}

std::unique_ptr<wgRixMap> MWGuide::NewRixMap() const {
    return std::make_unique<wgMWGMap>(*this);
}

void MWGuide::AppendCompositions(CheckSum& sum, int kind) const {
    const ErrorSetAside earlier;
    const AddedCompositions added(*this);
    std::set<CheckSum::Words> seen;
    for (const auto& shape : shapes) {
        if (!added.ChangeMaterialOf(*shape)) continue;
        CheckSum material;  // which hundreds of shapes may share
        shape->AppendCheckSum(material, kSumDesign);
        if (seen.insert(material.GetWords()).second)
            added.ForEach(*shape, [&](const wgRegion& sample) { sample.AppendCheckSum(sum, kind); });
    }
    error.reset();  // a composition that the material refuses is reported when the guide is sampled
}
