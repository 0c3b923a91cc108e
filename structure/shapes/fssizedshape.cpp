/*
 * Keeps the sizes of shapes that have a footprint in z and x and, for bodies, a height in y, and
 * reads, writes and publishes them. It also measures along lines through the footprint: a derived
 * class supplies GetChord, Clip can narrow such a chord by one straight edge, and GetDistanceAlong
 * and IntersectLine evaluate the result. Positions on a chord count from the point asked about,
 * negative ones lying behind it.
 */
#include "structure/shapes/fssizedshape.h"

#include <cmath>

#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "common/parameters/changevalue.h"
#include "common/polygons/lineintersections.h"
#include "common/records/recordline.h"
#include "editor/placed/ktplacedshape.h"

namespace {

constexpr ktRecordLine kFootprint("sizez sizex", &FsSizedShape::sizeZ, &FsSizedShape::sizeX);
constexpr ktRecordLine kHeight("sizey", &FsSizedShape::sizeY);

/// A line that leaves an edge more slowly than this runs along it, but for rounding.
constexpr double kParallelRate = 1e-14;

// NaN and infinities fail the first test; a value of exactly kDoubleFloor still counts as a size.
bool IsSize(double value) {
    return std::isfinite(value) && value >= kDoubleFloor;
}

// The sign is dropped, so -3 sets 3. ktUnchanged leaves the size alone, which lets a caller change
// one of several.
void SetMagnitude(ktParameter<double>& size, double value) {
    if (std::abs(value) != ktUnchanged) ktChangeValue(size, std::abs(value));
}

}  // namespace

FsSizedShape::FsSizedShape() {
    AdoptDimensions({{&sizeY, "SizeY"}, {&sizeZ, "SizeZ"}, {&sizeX, "SizeX"}});
}

// Sizes

void FsSizedShape::SetSizeZ(double z) {
    const ktChange change(*this);
    SetMagnitude(sizeZ, z);
}

void FsSizedShape::SetSizeX(double x) {
    const ktChange change(*this);
    SetMagnitude(sizeX, x);
}

void FsSizedShape::SetSizeY(double y) {
    if (!Is3D()) return;
    const ktChange change(*this);
    SetMagnitude(sizeY, y);
}

void FsSizedShape::SetSize2D(double z, double x) {
    const ktChange change(*this);
    SetSizeZ(z);
    SetSizeX(x);
}

void FsSizedShape::SetSize3D(double z, double x, double y) {
    const ktChange change(*this);
    // Called by name to bypass overrides: the truncated ellipsoids scale to their extents in
    // SetSize2D, whereas here z and x are the full sizes.
    FsSizedShape::SetSize2D(z, x);
    SetSizeY(y);
}

void FsSizedShape::SetPositionAndSize(double z, double x, double newSizeZ, double newSizeX) {
    const ktChange change(*this);
    ktChangeValue(placement_.z, z);
    ktChangeValue(placement_.x, x);
    ktChangeValue(sizeZ, newSizeZ);
    ktChangeValue(sizeX, newSizeX);
}

void FsSizedShape::TakeSizesOf(ktAppPlacedShapeObject& obsolete, int outlineType) {
    // An outline of another type gives no sizes, and the new shape then measures 1 by 1.
    double width = 1, height = 1;
    if (const KTShape* outline = obsolete.GetShapeObject().GetShape(); outline->type == outlineType)
        outline->getSize(width, height);
    sizeZ = width;
    sizeX = height;
}

bool FsSizedShape::HasArea() const {
    return IsSize(sizeZ) && IsSize(sizeX);
}

bool FsSizedShape::IsGeometryValid() const {
    return HasArea() && IsSize(sizeY);
}

bool FsSizedShape::GetYRange(double& bottom, double& top) const {
    if (!Is3D()) return false;
    top = GetSizeY() / 2;
    bottom = -top;
    return true;
}

// Lines through the footprint

std::optional<FsSizedShape::Chord> FsSizedShape::Clip(std::optional<Chord> chord, double excess, double rate) {
    // Keeps the positions t where excess + rate * t <= 0. With excess -2 and rate 0.5 the chord
    // -10..10 becomes -10..4; with rate -0.5 it becomes -4..10.
    if (!chord) return chord;
    // Dividing by so small a rate would be meaningless, so the edge keeps the whole chord or none
    // of it.
    if (std::abs(rate) < kParallelRate) return excess <= 0 ? chord : std::nullopt;
    if (rate > 0)
        chord->to = std::min(chord->to, -excess / rate);
    else
        chord->from = std::max(chord->from, -excess / rate);
    return chord->from <= chord->to ? chord : std::nullopt;
}

double FsSizedShape::GetDistanceAlong(const ktPlanPoint& point, double angle) const {
    // The distance to the nearer end: a chord -3..5 gives 3. A point outside gets a negative
    // result, as 2..5 gives -2.
    const std::optional<Chord> chord = GetChord(point, ktRotateDegrees({1, 0}, angle));
    return chord ? std::min(-chord->from, chord->to) : kFarOutside;
}

void FsSizedShape::IntersectLine(ktLineShapeIntersections& stretches, const ktPlanPoint& point, double angle) const {
    const std::optional<Chord> chord = GetChord(point, ktRotateDegrees({1, 0}, angle));
    // Clip lets a chord of zero length through; a line that only touches the footprint adds no
    // stretch.
    if (chord && chord->from < chord->to) stretches.Add(chord->from, chord->to);
}

// Record and commands

bool FsSizedShape::WriteContent(FBuff& out) {
    return FsShape::WriteContent(out) && kFootprint.Write(out, *this) && (!Is3D() || WriteHeight(out));
}

bool FsSizedShape::ReadContent(TextBlock& in) {
    if (!FsShape::ReadContent(in) || !kFootprint.Read(in, *this, GetFootprintName())) return false;
    // IsGeometryValid is virtual and may depend on lines that a derived class has yet to read, so
    // the warning is asked for only when the sizes just read are at fault.
    if (!HasArea()) WarnOfInvalidGeometry(GetFootprintName(), in);
    if (Is3D() && !ReadHeight(in)) return false;
    return IsSize(sizeY) || WarnOfInvalidGeometry(GetBodyName(), in);
}

bool FsSizedShape::WriteHeight(FBuff& out) const {
    return kHeight.Write(out, *this);
}

bool FsSizedShape::ReadHeight(TextBlock& in) {
    return kHeight.Read(in, *this, GetBodyName());
}

void FsSizedShape::OnPublish() {
    FsShape::OnPublish();
    const auto publishSize = [this](const char* name, ktParameter<double>& size, const char* of, const char* axis) {
        if (IsAskedFor(name))
            PublishVar(name, size, ktFormat("size of the %s in the %s-direction in ", of, axis) + ktMicronsString);
    };
    publishSize("sizez", sizeZ, GetTypeName(), "object-coordinates z");
    publishSize("sizex", sizeX, GetTypeName(), "object-coordinates x");
    if (IsAskedFor("setpossize"))
        PublishPlacing("setpossize", &FsSizedShape::SetPositionAndSize,
                       ktFormat("( z, x, sizez, sizex ): set the position and dimensions of the %s", GetTypeName()));
    if (Is3D()) publishSize("sizey", sizeY, GetBodyName(), "y");
}
