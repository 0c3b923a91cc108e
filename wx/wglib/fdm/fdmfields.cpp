#include "wx/wglib/fdm/fdmfields.h"

#include <algorithm>
#include <cmath>

#include "common/numbers/constants.h"

namespace {

/// The value of the node next to the end of a line of nodes, from the last two and from the one at the other end.
double OuterValue(const fdmSide& side, fdmNodes nodes, double last, double lastButOne, double farEnd) {
    if (side.wall == fdmWall::kPeriodic) return farEnd;
    // A mere copy would put a kink into the field, and a spike into its derivatives.
    if (side.IsOpen()) return 2 * last - lastButOne;
    // The components whose nodes lie on a closed wall vanish there; the others are even about it.
    const bool isOnWall = (side.wall == fdmWall::kMetal) == (nodes == fdmNodes::kOnCorners);
    return isOnWall ? 0 : last;
}

void ExtendLine(const fdmAxis& axis, fdmNodes nodes, const fdmRange& own, const auto& at) {
    const auto [first, last] = own;
    at(first - 1) = OuterValue(axis.low, nodes, at(first), at(std::min(first + 1, last)), at(last));
    at(last + 1) = OuterValue(axis.high, nodes, at(last), at(std::max(last - 1, first)), at(first));
}

struct Between {
    int index;
    double fraction;
};

Between Locate(double position, const fdmAxis& axis, fdmNodes nodes, const fdmRange& range) {
    const double index = axis.IndexAt(position, nodes);
    const int below =
        index > range.first ? static_cast<int>(std::floor(std::min<double>(index, range.last - 1))) : range.first;
    return {below, index - below};
}

double SumOfProductSizes(const fdmNodeField& a, const fdmNodeField& b) {
    const fdmIndexBox& box = a.GetUnknowns();
    double sum = 0;
    for (int i = box.x.first; i <= box.x.last; ++i)
        for (int j = box.y.first; j <= box.y.last; ++j) sum += std::abs(a(i, j) * b(i, j));
    return sum;
}

}  // namespace

fdmNodeField::fdmNodeField(const fdmMesh& mesh, fdmLattice lattice)
    : x_(mesh.X()),
      y_(mesh.Y()),
      lattice_(lattice),
      own_(mesh.Unknowns(lattice)),
      stored_(own_.Widened()),
      values_(stored_.Count()) {}

void fdmNodeField::FillOuterNodes() {
    for (int j = own_.y.first; j <= own_.y.last; ++j)
        ExtendLine(x_, lattice_.x, own_.x, [&](int i) -> double& { return values_[stored_.Number(i, j)]; });
    for (int i = stored_.x.first; i <= stored_.x.last; ++i)
        ExtendLine(y_, lattice_.y, own_.y, [&](int j) -> double& { return values_[stored_.Number(i, j)]; });
}

double fdmNodeField::AtPoint(double x, double y) const {
    const auto [i, u] = Locate(x, x_, lattice_.x, stored_.x);
    const auto [j, v] = Locate(y, y_, lattice_.y, stored_.y);
    const fdmNodeField& f = *this;
    return (1 - v) * ((1 - u) * f(i, j) + u * f(i + 1, j)) + v * ((1 - u) * f(i, j + 1) + u * f(i + 1, j + 1));
}

fdmTransverseField::fdmTransverseField(const fdmMesh& mesh, const fdmProblem& problem, std::span<const double> vector)
    : ex(mesh, kExLattice), ey(mesh, kEyLattice) {
    for (const fdmComponentBlock& block : fdmStoredUnknowns(mesh, problem))
        (block.isEx ? ex : ey).Fill([&](int i, int j) { return vector[block.Number(i, j)]; });
}

std::vector<double> fdmTransverseField::Resample(const fdmMesh& mesh, const fdmProblem& problem) const {
    std::vector<double> vector;
    for (const fdmComponentBlock& block : fdmUnknowns(mesh, problem)) {
        const fdmNodeField& field = block.isEx ? ex : ey;
        for (int i = block.box.x.first; i <= block.box.x.last; ++i) {
            const double x = mesh.X().Position(i, block.lattice.x);
            for (int j = block.box.y.first; j <= block.box.y.last; ++j)
                vector.push_back(field.AtPoint(x, mesh.Y().Position(j, block.lattice.y)));
        }
    }
    return vector;
}

fdmModeFields::fdmModeFields(const fdmMesh& mesh, const fdmProblem& problem, std::span<const double> vector, double k0,
                             std::complex<double> beta)
    : beta_(beta),
      e_(mesh, problem, vector),
      hzOverI_(mesh, kHzLattice),
      betaHx_(mesh, kEyLattice),
      betaHy_(mesh, kExLattice),
      betaEzOverI_(mesh, kEzLattice) {
    constexpr double kZ0 = physics::kVacuumImpedance;
    const double dx = mesh.X().Step(), dy = mesh.Y().Step();
    const fdmNodeField &ex = e_.ex, &ey = e_.ey, &hz = hzOverI_, &hx = betaHx_, &hy = betaHy_;
    const auto omegaEps = [&](int component, int i, int j) { return k0 / kZ0 * mesh.Eps(i, j)[component]; };
    const auto bend = [&](int i, fdmNodes nodes) { return mesh.CurvatureFactor(i, nodes); };

    // Faraday's law along z, then the three components of Ampere's, in the cylindrical coordinates of a bend.
    constexpr fdmNodes kCorners = fdmNodes::kOnCorners, kBetween = fdmNodes::kBetweenCorners;
    hzOverI_.Fill(
        [&](int i, int j) { return -((ey(i + 1, j) - ey(i, j)) / dx - (ex(i, j + 1) - ex(i, j)) / dy) / (k0 * kZ0); });
    betaHx_.Fill([&](int i, int j) {
        return -bend(i, kCorners) * omegaEps(1, i, j) * ey(i, j) +
               (bend(i, kBetween) * hz(i, j) - bend(i - 1, kBetween) * hz(i - 1, j)) / dx;
    });
    betaHy_.Fill([&](int i, int j) {
        return bend(i, kBetween) * (omegaEps(0, i, j) * ex(i, j) + (hz(i, j) - hz(i, j - 1)) / dy);
    });
    betaEzOverI_.Fill([&](int i, int j) {
        return ((hy(i, j) - hy(i - 1, j)) / dx - (hx(i, j) - hx(i, j - 1)) / dy) / omegaEps(2, i, j);
    });
}

std::complex<double> fdmModeFields::AtPoint(FieldComponent component, double x, double y) const {
    constexpr std::complex<double> kI(0, 1);
    switch (component) {
        case kEx: return e_.ex.AtPoint(x, y);
        case kEy: return e_.ey.AtPoint(x, y);
        case kEz: return kI * betaEzOverI_.AtPoint(x, y) / beta_;
        case kHx: return betaHx_.AtPoint(x, y) / beta_;
        case kHy: return betaHy_.AtPoint(x, y) / beta_;
        case kHz: return kI * hzOverI_.AtPoint(x, y);
    }
    return 0;
}

double fdmModeFields::GetIntensity(FieldComponent component, int i, int j) const {
    const double e = GetElectric(component)(i, j);
    return component == kEz ? e * e / std::norm(beta_) : e * e;
}

double fdmModeFields::GetPowerDensity(FieldComponent component, int i, int j) const {
    const double inverseBeta = (1.0 / beta_).real();
    switch (component) {
        case kEx: return inverseBeta * e_.ex(i, j) * betaHy_(i, j);
        case kEy: return -inverseBeta * e_.ey(i, j) * betaHx_(i, j);
        default: return 0;
    }
}

int fdmModeFields::GetTEFraction() const {
    const double te = SumOfProductSizes(e_.ex, betaHy_), tm = SumOfProductSizes(e_.ey, betaHx_);
    return te + tm > 0 && std::isfinite(te + tm) ? static_cast<int>(te / (te + tm) * 100 + 0.499) : 0;
}
