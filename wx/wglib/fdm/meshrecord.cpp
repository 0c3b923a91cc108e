// A mesh in the engine's state file.

#include <sys/stat.h>

#include <cmath>
#include <complex>
#include <cstdint>
#include <cstring>

#include "wx/wglib/fdm/fdmmesh.h"

namespace {

constexpr std::int32_t kVersion = 1;
constexpr double kPmlStrength = 0.1;

struct [[gnu::packed]] Header {
    std::int32_t version = kVersion;
    double pmlLeft, pmlRight, pmlTop, pmlBottom;
    double pmlStrengths[4] = {kPmlStrength, kPmlStrength, kPmlStrength, kPmlStrength};
    std::uint8_t setUp = 1;
    std::int32_t nx, ny, ixFirst, ixLast, iyFirst, iyLast;
    std::int32_t unknownRanges[8];
    std::int32_t unknownCounts[6];
    double hCurv, width, height;
    std::int32_t anyPml;
    std::uint8_t isotropic;
    std::uint8_t pmlActive[5] = {};
    double dx, dy;
    std::int32_t bcLeft, bcRight, bcTop, bcBottom;
    double impedanceLeft, impedanceRight, impedanceBottom, impedanceTop;
    double shift;
};
static_assert(sizeof(Header) == 255);

using StoredCell = std::array<std::complex<double>, 3>;

Header HeaderOf(const fdmMesh& mesh) {
    const fdmAxis &x = mesh.X(), &y = mesh.Y();
    const fdmIndexBox te = mesh.Unknowns(kExLattice), tm = mesh.Unknowns(kEyLattice);
    const auto code = [](const fdmSide& side) { return static_cast<std::int32_t>(side.wall); };
    return {
        .pmlLeft = x.low.pml,
        .pmlRight = x.high.pml,
        .pmlTop = y.high.pml,
        .pmlBottom = y.low.pml,
        .nx = x.cells,
        .ny = y.cells,
        .ixFirst = x.Cells().first,
        .ixLast = x.Cells().last,
        .iyFirst = y.Cells().first,
        .iyLast = y.Cells().last,
        .unknownRanges = {te.x.first, te.x.last, te.y.first, te.y.last, tm.x.first, tm.x.last, tm.y.first, tm.y.last},
        .unknownCounts = {te.x.Count(), tm.x.Count(), te.y.Count(), tm.y.Count(), te.Count(), tm.Count()},
        .hCurv = mesh.hCurv,
        .width = x.length,
        .height = y.length,
        .anyPml = x.low.pml != 0 || x.high.pml != 0 || y.low.pml != 0 || y.high.pml != 0,
        .isotropic = mesh.isotropic,
        .dx = x.Step(),
        .dy = y.Step(),
        .bcLeft = code(x.low),
        .bcRight = code(x.high),
        .bcTop = code(y.high),
        .bcBottom = code(y.low),
        .impedanceLeft = x.low.impedance,
        .impedanceRight = x.high.impedance,
        .impedanceBottom = y.low.impedance,
        .impedanceTop = y.high.impedance,
        .shift = mesh.shift,
    };
}

bool IsSound(const fdmAxis& axis) {
    for (const fdmSide& side : {axis.low, axis.high})
        if (side.wall < fdmWall::kMetal || side.wall > fdmWall::kImpedance || !(side.pml >= 0)) return false;
    return axis.cells > 0 && axis.length > 0 && axis.IsPeriodic() == (axis.high.wall == fdmWall::kPeriodic);
}

/// As a real number, which a damaged record cannot make overflow.
double LeastCells(const fdmAxis& axis) {
    return axis.cells + (axis.IsPeriodic() ? 0 : (axis.low.pml + axis.high.pml) / axis.Step());
}

double BytesLeft(FILE* file) {
    struct stat status;
    return fstat(fileno(file), &status) == 0 ? status.st_size - std::ftell(file) : 0;
}

}  // namespace

void fdmMesh::WriteState(FILE* file) const {
    const Header header = HeaderOf(*this);
    std::fwrite(&header, sizeof header, 1, file);
    for (const fdmEpsilon& eps : eps_) {
        const StoredCell cell{eps[0], eps[1], eps[2]};
        std::fwrite(&cell, sizeof cell, 1, file);
    }
}

bool fdmMesh::ReadState(FILE* file) {
    Header header;
    if (std::fread(&header, sizeof header, 1, file) != 1) return false;
    const fdmAxis x{header.nx,
                    header.width,
                    {fdmWall{header.bcLeft}, header.impedanceLeft, header.pmlLeft},
                    {fdmWall{header.bcRight}, header.impedanceRight, header.pmlRight}};
    const fdmAxis y{header.ny,
                    header.height,
                    {fdmWall{header.bcBottom}, header.impedanceBottom, header.pmlBottom},
                    {fdmWall{header.bcTop}, header.impedanceTop, header.pmlTop}};
    if (!IsSound(x) || !IsSound(y) || !std::isfinite(header.shift) ||
        !(LeastCells(x) * LeastCells(y) * sizeof(StoredCell) <= BytesLeft(file)))
        return false;

    // Most of the header follows from the rest, and so checks it.
    fdmMesh mesh(x, y, header.hCurv);
    mesh.isotropic = header.isotropic != 0;
    mesh.shift = header.shift;
    const Header expected = HeaderOf(mesh);
    if (std::memcmp(&header, &expected, sizeof header) != 0) return false;

    for (fdmEpsilon& eps : mesh.eps_) {
        StoredCell cell;
        if (std::fread(&cell, sizeof cell, 1, file) != 1) return false;
        eps = {cell[0].real(), cell[1].real(), cell[2].real()};
        // A guide with lower values is sampled again, which costs less than trusting a damaged file.
        for (double value : eps)
            if (!(value >= 1) || !std::isfinite(value)) return false;
    }
    *this = std::move(mesh);
    return true;
}
