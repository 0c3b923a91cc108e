#include "wx/wglib/shapes/rixprofile.h"

#include <algorithm>

#include "common/records/blocktypes.h"
#include "common/text/taketext.h"
#include "wx/wglib/guides/wgrecord.h"
#include "wx/wglib/guides/wgregion.h"
#include "wx/wglib/shapes/grading.h"

KT_IMPLEMENT_CLASS(RixProfile, KTObject)

namespace {

constexpr TBlockSig kSignature{"rixprofile", 1, 0};
constexpr char kTemplate[] = R"(begin <rixprofile(1.0)>
  0 2 2 0 0 // radial(0=grid,1=radial) nx ny width[um] height[um] (0=none)
  1 0 1 0 // nr alphaCM of each point
end
)";

constexpr long kMostPoints = 4'000'000;

auto SizeItems(auto& p) {
    return std::tie(p.radial, p.nx, p.ny, p.width, p.height);
}

/// Where a fraction of an axis lies between its `count` points, which count from 1.
struct Between {
    Between(double fraction, int count) {
        const double position = fraction > 0 ? std::min(fraction, 1.0) * (count - 1) : 0;
        lower = static_cast<int>(position) + 1;
        upper = std::min(lower + 1, count);
        share = position - (lower - 1);
    }

    int lower;
    int upper;
    double share;  ///< of the upper point
};

double Interpolate(const Array2d<double>& table, const Between& x, const Between& y) {
    const auto alongX = [&](int j) { return std::lerp(table[x.lower][j], table[x.upper][j], x.share); };
    return std::lerp(alongX(y.lower), alongX(y.upper), y.share);
}

void AllocVacuum(RixProfile& profile) {
    profile.nr.alloc(1, profile.nx, 1, profile.ny);
    profile.alphaCM.alloc(1, profile.nx, 1, profile.ny);
    std::ranges::fill(profile.nr, 1.0);
    std::ranges::fill(profile.alphaCM, 0.0);
}

bool TakeRow(RixProfile& profile, int j, KTString& line) {
    std::string_view rest = line;
    for (int i = 1; i <= profile.nx; ++i) {
        const std::optional<double> n = TakeNumber(rest);
        const std::optional<double> alpha = TakeNumber(rest);
        if (!n || !alpha) return false;
        profile.nr[i][j] = *n;
        profile.alphaCM[i][j] = *alpha;
    }
    line = KTString(rest);
    return true;
}

}  // namespace

void RixProfile::SetDefault(bool isRadial) {
    radial = isRadial;
    nx = 2;
    ny = radial ? 1 : 2;
    width = height = 0;
    AllocVacuum(*this);
}

void RixProfile::Value(double u, double v, double& n, double& alpha) const {
    const Between x(radial ? wgRadialFraction(u, v) : u, nx);
    const Between y(radial ? 0 : v, ny);
    n = Interpolate(nr, x, y);
    alpha = Interpolate(alphaCM, x, y);
}

bool RixProfile::IsLossless() const {
    return std::ranges::all_of(alphaCM, [](double alpha) { return alpha == 0; });
}

void RixProfile::AppendCheckSum(CheckSum& sum, int kind) const {
    sum.Append(radial);
    sum.Append(nx);
    for (const double n : nr) sum.Append(n);
    if (kind != kSumReal)
        for (const double alpha : alphaCM) sum.Append(alpha);
}

bool RixProfile::ReadTB(TextBlock& block) {
    if (!block.CheckStartRead(kSignature)) return false;
    RixProfile read;
    read.name = block.getName();
    wgRecord::ReadLine(block, SizeItems(read), nullptr);
    if (read.nx < 1 || read.ny < 1 || static_cast<long>(read.nx) * read.ny > kMostPoints) {
        error.set("Invalid size of index profile \"%s\"\n", read.name.Chars());
        return false;
    }

    AllocVacuum(read);
    for (int j = 1; j <= read.ny; ++j) {
        const bool isMissing = !wgRecord::HasOwnLine(block);
        wgRecord::ReadLineWith(block, [&](KTString& line) { return TakeRow(read, j, line); });
        if (isMissing) break;
    }
    ktCheckAllRead(block, kSignature.type);
    block.EndRead();
    *this = read;
    return !error;
}

bool RixProfile::WriteTB(TextBlock& block) const {
    block.StartWrite(kSignature, name, kTemplate);
    wgRecord::WriteLine(block, SizeItems(*this));
    for (int j = 1; j <= ny; ++j) {
        KTString line;
        for (int i = 1; i <= nx; ++i) line += wgRecord::ItemsText(std::tie(nr[i][j], alphaCM[i][j]));
        block.WriteLine(line);
    }
    block.EndWrite();
    return !error;
}

bool RixProfile::ReadFile(const KTString& path) {
    const ktFileWatch watch(path);
    FBuff file;
    file.LoadFile(path);
    if (error) return false;
    file.SkipComments(true);

    // What a damaged table lacks would count as vacuum in the solver.
    const int syntaxErrorsBefore = GetSyntaxErrCount();
    TextBlock block;
    RixProfile read;
    if (!block.LoadBlock(file) || !read.ReadTB(block) || GetSyntaxErrCount() != syntaxErrorsBefore) {
        error.set("\"%s\" holds no valid index profile\n", path.Chars());
        return false;
    }
    *this = read;
    source = watch;
    return true;
}
