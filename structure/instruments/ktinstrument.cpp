/*
 * Gives an instrument its sizes, its height and its lie in the plan, and reads, writes, copies and
 * restores them. GetSpecs tells whether a single height or a top and a bottom count, and the code
 * for records, snapshots and pasting walks that list in its order. ReadInstrument turns older
 * layouts into today's specs. Geometry is worked out in object coordinates, where a flat
 * instrument lies along x, and placement_ links these to the plan.
 */
#include "structure/instruments/ktinstrument.h"

#include <algorithm>
#include <cmath>

#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "editor/document/ktdevice.h"
#include "editor/layers/ktmateriallayers.h"
#include "editor/placed/ktdeviceref.h"
#include "structure/fdtd/valuerange.h"
#include "structure/instruments/instrumentrecords.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktInstrument, ktAppPlacedObject)

namespace {

constexpr double kTolerance = 1e-5;  ///< of lengths in um, and of angles
constexpr int kMostPastedLayers = 1000;
constexpr double kUsualWavelength = 1.55;  ///< um

constexpr ktRecordLine kLength("sizex", &ktInstrument::sizeX);
constexpr ktRecordLine kSizes("sizez sizex", &ktInstrument::sizeZ, &ktInstrument::sizeX);

bool IsNotNegative(double size) {
    // Round-off just below zero still counts as zero.
    return size >= 0 || DoubleIsZero(size);
}

bool AreTogether(const ktPlanPoint& p, const ktPlanPoint& q) {
    return ktGetDistance(p, q) <= kTolerance;
}

void SetToLayer(ktYSpec& spec, ktYSpec::Type type, ktPhysicalLayer* layer) {
    spec.SetSpecType(type);
    spec.SetLayer(layer);
    spec.SetY(1);
}

/// Without a layer, an old spec meant the end of the whole stack.
void Convert(ktYSpec& spec, const auto& old, ktYSpec::Type ofLayer, ktYSpec::Type ofDevice) {
    if (old.GetSpecType() != old.kCoordinate)
        return SetToLayer(spec, old.GetLayer() ? ofLayer : ofDevice, old.GetLayer());
    spec.SetSpecType(ktYSpec::kCoordinate);
    // Passes on the parameter itself, not just the number it stands for, and leaves the depth of
    // the spec as it was.
    spec.SetParameters(old.GetYParameter(), spec.GetDepthParameter());
}

}  // namespace

struct ktInstrument::Snapshot : ktPlacedSnapshot {
    struct Spec {
        int type;
        int layer;  ///< by its index, since a batch may remove it
        ktParameter<double> y;
    };

    ktParameter<double> sizeZ, sizeX;
    std::vector<Spec> specs;
};

// HasSingleY() is asked while the members are still being initialised, so whatever it reads must
// be declared ahead of upper_.
ktInstrument::ktInstrument(Footprint footprint, Height height)
    : footprint_(footprint),
      height_(height),
      upper_(HasSingleY() ? "yposition" : "ymax", HasSingleY() ? "of the instrument" : "of the top boundary") {
    // With a single height only upper_ is adopted, as GetSpecs leaves lower_ out.
    for (ktYSpec* spec : GetSpecs()) AdoptMember(*spec);
}

// Footprint

bool ktInstrument::IsFlat() const {
    return DoubleIsZero(GetSizeZ());
}

bool ktInstrument::IsRotatable() const {
    // A box must stay along the axes, and a point has no direction to turn.
    return IsFlat() && !DoubleIsZero(GetSizeX());
}

void ktInstrument::SetSizeZ(double size) {
    if (IsLine()) return;
    const ktChange change(*this);
    // The sign is dropped, so -2 sets a size of 2.
    Overwrite(sizeZ, std::abs(size), "SizeZ");
}

void ktInstrument::SetSizeX(double size) {
    const ktChange change(*this);
    Overwrite(sizeX, std::abs(size), "SizeX");
}

void ktInstrument::SetSize2D(double newSizeZ, double newSizeX) {
    const ktChange change(*this);
    SetSizeZ(newSizeZ);
    SetSizeX(newSizeX);
}

void ktInstrument::SetPositionAndSize(double z, double x, double newSizeX) {
    // This form serves lines and the next one the rest. A call of the wrong one does nothing and
    // gives no message.
    if (IsLine()) SetRotBounds(ktUnchanged, newSizeX, z, x);
}

void ktInstrument::SetPositionAndSize(double z, double x, double newSizeZ, double newSizeX) {
    if (!IsLine()) SetRotBounds(newSizeZ, newSizeX, z, x);
}

void ktInstrument::GetLineEnds(ktPlanPoint& first, ktPlanPoint& second) const {
    if (!IsFlat()) return;
    first = placement_.ToAbs({0, -GetSizeX() / 2});
    second = placement_.ToAbs({0, GetSizeX() / 2});
}

// Returns the number of crossings and gives them as distances from a. A flat instrument counts as
// a line, or as a point if its ends coincide; a box clips the stretch from a to b in its own
// coordinates. With a box from z = -1 to 1 and a stretch along z from -3 to 5, entry is at -1 and
// exit at 1, so the result is 2, with distances 2 and 4.
int ktInstrument::GetLineCrossings(const ktPlanPoint& a, const ktPlanPoint& b, double& first, double& second) const {
    if (IsFlat()) {
        ktPlanPoint end1, end2, from, to;
        GetLineEnds(end1, end2);
        if (!AreTogether(end1, end2)) return ktIntersectLines(a, b, end1, end2, from, to, first, second, kTolerance);
        if (!ktIsPointOnLine(GetPosition(), a, b, kTolerance)) return 0;
        first = ktGetDistanceAlongLine(GetPosition(), a, b);
        return 1;
    }
    const ktPlanPoint start = placement_.ToObj(a);
    ktPlanPoint entry = start, exit = placement_.ToObj(b);
    if (!ktLimitLineToRect(GetBoundingRect(), entry, exit)) return 0;
    first = ktGetDistance(start, entry);
    // The stretch merely touches the box, so second stays unset.
    if (AreTogether(entry, exit)) return 1;
    second = ktGetDistance(start, exit);
    return 2;
}

std::vector<double> ktInstrument::CollectAlignAngles() const {
    std::vector<double> angles;
    if (!GetDevice()) return angles;
    const ktPlanPoint position = GetPosition();
    for (const auto& object : GetDevice()->GetObjects()) {
        const bool isStructure = object->GetObjectLayer() || dynamic_cast<const ktDeviceRef*>(object.get());
        if (isStructure && object->ContainsPoint(position))
            angles.push_back(object->GetAngleAt(position.x, position.y));
    }
    return angles;
}

bool ktInstrument::FindAlignAngle(double& angle) const {
    const auto turnTo = [this](double direction) { return ktGetAngleDifferenceDegrees(placement_.angle, direction); };
    std::vector<double> directions = CollectAlignAngles();
    if (directions.empty()) return false;
    // A direction and its opposite serve alike, so one more than 90 degrees away is turned round.
    // At a placement of 10, a direction of 200 is 170 away and becomes 20, which then wins over 50
    // because it is 10 away and not 40.
    for (double& direction : directions)
        if (turnTo(direction) > 90) direction += direction >= 180 ? -180 : 180;
    angle = std::ranges::min(directions, {}, turnTo);
    return true;
}

// Height

std::vector<ktYSpec*> ktInstrument::GetSpecs() {
    // The order is part of the record and of the snapshots, which match specs by position.
    if (HasSingleY()) return {&upper_};
    return {&upper_, &lower_};
}

void ktInstrument::SetYRangeToLayer(ktPhysicalLayer* layer) {
    if (HasSingleY()) return;
    const ktChange change(*this);
    SetToLayer(upper_, ktYSpec::kTopOfLayer, layer);
    SetToLayer(lower_, ktYSpec::kBottomOfLayer, layer);
}

bool ktInstrument::UsesPhysicalLayer(const ktPhysicalLayer& layer) const {
    // With a single height lower_ isn't in use, so a layer it may hold doesn't count.
    return upper_.GetLayer() == &layer || (!HasSingleY() && lower_.GetLayer() == &layer);
}

// The wavelength

void ktInstrument::CheckWavelengthRead() {
    // The result of GetWavelength is dereferenced, so only kinds that return a field there may
    // call this.
    ktKeepInRange<double>("wavelength", *GetWavelength(), ktPositive, kUsualWavelength);
}

// Validity, snapshots and copies

bool ktInstrument::IsGeometryValid() const {
    // Not the override: a mode sensor may be turned right round.
    return (DoubleIsZero(placement_.angle) || ktInstrument::IsRotatable()) && IsNotNegative(GetSizeZ()) &&
           IsNotNegative(GetSizeX()) && DoubleIsMoreOrEqual(GetYMax(), GetYMin());
}

bool ktInstrument::IsExpressionFree() const {
    return ktAppPlacedObject::IsExpressionFree() && kSizes.IsExpressionFree(*this);
}

std::unique_ptr<ktPlacementSnapshot> ktInstrument::SavePlacementSnapshot() {
    auto snapshot = std::make_unique<Snapshot>();
    FillSnapshot(*snapshot);
    SaveParameter(snapshot->sizeZ, sizeZ);
    SaveParameter(snapshot->sizeX, sizeX);
    for (const ktYSpec* spec : GetSpecs()) {
        snapshot->specs.push_back({spec->GetSpecType(), spec->GetLayerIndex(), {}});
        SaveParameter(snapshot->specs.back().y, spec->GetYParameter());
    }
    return snapshot;
}

void ktInstrument::RestorePlacementSnapshot(const ktPlacementSnapshot& snapshot) {
    const auto& saved = static_cast<const Snapshot&>(snapshot);
    const ktChange change(*this);
    ktAppPlacedObject::RestorePlacementSnapshot(snapshot);
    RestoreParameter(sizeZ, saved.sizeZ, "SizeZ");
    RestoreParameter(sizeX, saved.sizeX, "SizeX");
    // Relies on the same number and order of specs as at saving, so the snapshot must come from
    // the same kind of instrument.
    auto savedSpec = saved.specs.begin();
    for (ktYSpec* spec : GetSpecs()) {
        const auto& [type, layer, y] = *savedSpec++;
        const char* name = HasSingleY() ? "PositionY" : spec == &upper_ ? "YMax" : "YMin";
        // Must be put together before the spec changes, or it would name the restored height
        // instead of the replaced one.
        const KTString replaced = ktFormat("%s = %.8g", name, spec->GetY());
        spec->SetSpecType(type);
        spec->SetLayer(layer);
        // The snapshot holds no depth, so the present one stays.
        spec->SetParameters(y, spec->GetDepthParameter());
        NameReplaced(replaced);
    }
}

void ktInstrument::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppPlacedObject::CopyFrom(source, map);
    CopyLines(*this, source, kSizes);
}

void ktInstrument::OnPaste(ktDevice& document) {
    ktPhysicalLayerList* layers = document.GetPhysicalLayerList();
    if (!layers) return;
    for (ktYSpec* spec : GetSpecs()) {
        // Adds layers until there are as many as the saved index: index 5 in a document with 3
        // layers adds two, while an index above 1000 adds none. They must exist before RebindLayer
        // looks for them.
        const int needed = spec->GetSavedLayerIndex();
        while (needed <= kMostPastedLayers && layers->GetNumLayers() < needed)
            layers->AddLayer(std::make_unique<ktPhysicalLayer>());
        spec->RebindLayer(*layers);
        spec->SetDetached(false);
    }
}

// Record and commands

bool ktInstrument::WriteContent(FBuff& out) {
    // A line has no sizez in its record, and ReadSizesAndSpecs must make the same choice.
    return ktAppPlacedObject::WriteContent(out) && (IsLine() ? kLength.Write(out, *this) : kSizes.Write(out, *this)) &&
           std::ranges::all_of(GetSpecs(), [&](ktYSpec* spec) { return spec->WriteContent(out); });
}

bool ktInstrument::ReadInstrument(TextBlock& in, RecordForm form) {
    if (!ktAppPlacedObject::ReadContent(in)) return false;
    switch (form) {
        case RecordForm::kLayerIndex: return ReadLayerIndex(in);
        case RecordForm::kTopAndBottom: return HasSingleY() ? upper_.ReadContent(in) : ReadTopAndBottom(in);
        default: return ReadSizesAndSpecs(in);
    }
}

bool ktInstrument::ReadLayerIndex(TextBlock& in) {
    int index = 0;
    if (!ktFieldReader(in, *this, GetTypeName()).Read("layerindex", index)) return false;
    // Without a device or its list of layers the index can't be resolved, and the record is
    // refused.
    const ktPhysicalLayerList* layers = GetDevice() ? GetDevice()->GetPhysicalLayerList() : nullptr;
    ktPhysicalLayer* layer = layers ? layers->GetLayer(index) : nullptr;
    if (!layer)
        return ktRefuseLine("Invalid physical layer index: %d\n   in %s parameters: %s", index, GetTypeName(),
                            in.getLastLine());
    SetYRangeToLayer(layer);
    return true;
}

bool ktInstrument::ReadTopAndBottom(TextBlock& in) {
    ktTopSpec top;
    ktBottomSpec bottom;
    top.SetParent(this);
    bottom.SetParent(this);
    if (!top.ReadContent(in) || !bottom.ReadContent(in)) return false;
    Convert(upper_, top, ktYSpec::kTopOfLayer, ktYSpec::kTopOfDevice);
    if (bottom.GetSpecType() == ktBottomSpec::kDepth) {
        lower_.SetSpecType(ktYSpec::kCoordinate);
        // The depth becomes a fixed coordinate, worked out once from the top as read, so the
        // bottom no longer follows later changes of the top.
        lower_.SetY(bottom.GetY(top.GetY()));
    } else {
        Convert(lower_, bottom, ktYSpec::kBottomOfLayer, ktYSpec::kBottomOfDevice);
    }
    return true;
}

// The validity check asks this class's own rule and not the override. A dipole along a turned line
// would fail the dipole's stricter rule, although ktDipoleExcitor::ReadContent goes on to drop a
// plain angle.
bool ktInstrument::ReadSizesAndSpecs(TextBlock& in) {
    if (!(IsLine() ? kLength.Read(in, *this, "instrument") : kSizes.Read(in, *this, "instrument")) ||
        !std::ranges::all_of(GetSpecs(), [&](ktYSpec* spec) { return spec->ReadContent(in); }))
        return false;
    // No syntax error: a thinner layer is enough to bring this about, and nothing is lost.
    if (!ktInstrument::IsGeometryValid()) wlprintf("Invalid instrument geometry: %s", in.getLastLine());
    return true;
}

void ktInstrument::OnPublish() {
    ktAppPlacedObject::OnPublish();
    const auto sizeAlong = [this](const char* axis) {
        return ktFormat("size of the %s in the object-coordinates %s-direction in ", GetTypeName(), axis) +
               ktMicronsString;
    };
    // Starts in the middle of a sentence because the lists of arguments below are put in front of
    // it.
    const KTString setBoth = ktFormat(" ): set the position and size of the %s in ", GetTypeName()) + ktMicronsString;

    if (!IsLine()) PublishVar("sizez", sizeZ, sizeAlong("z"));
    PublishVar("sizex", sizeX, sizeAlong("x"));
    for (ktYSpec* spec : GetSpecs()) PublishVar("", *spec, "");
    if (!IsLine()) PublishEdit("setsizez", &ktInstrument::SetSizeZ, "( sizez ): set the " + sizeAlong("z"));
    PublishEdit("setsizex", &ktInstrument::SetSizeX, "( sizex ): set the " + sizeAlong("x"));
    // Each footprint gets the overload that has an effect on it: three numbers for a line, four
    // otherwise.
    if (IsLine())
        PublishPlacing(
            "setpossize", [this](double z, double x, double length) { SetPositionAndSize(z, x, length); },
            "( z, x, sizex" + setBoth);
    else
        PublishPlacing(
            "setpossize", [this](double z, double x, double inZ, double inX) { SetPositionAndSize(z, x, inZ, inX); },
            "( z, x, sizez, sizex" + setBoth);
}
