#include "editor/placed/ktsection.h"

#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "common/records/recordline.h"
#include "editor/document/ktdevice.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktSection, ktAppPlacedObject)
KT_IMPLEMENT_CLASS(ktSideSection, ktSection)
KT_IMPLEMENT_CLASS(ktEndSection, ktSection)
KT_IMPLEMENT_CLASS(ktGenericSection, ktSection)

void ktSection::GetCutLine(ktPlanPoint& start, ktPlanPoint& end) const {
    const Cut cut = CutAt(placement_);
    start = cut.At(cut.start);
    end = cut.At(cut.start + cut.length);
}

ktSectionStructure ktSection::BuildStructure(double xResolution, double yResolution) const {
    ktPlanPoint start, end;
    GetCutLine(start, end);
    return GetDevice() ? ktSectionStructure::Build(*GetDevice(), start, end, xResolution, yResolution)
                       : ktSectionStructure();
}

ktPlanRect ktSection::GetBoundingRectAt(const KTPlacement& placement) const {
    const Cut cut = CutAt(placement);
    ktPlanRect rect = ktGetPointRect(cut.At(cut.start));
    ktAccumulatePoint(rect, cut.At(cut.start + cut.length));
    return rect;
}

ktPlanRect ktSection::GetDocumentRect() const {
    return GetDevice() ? GetDevice()->GetDeviceRect() : ktPlanRect();
}

void ktSection::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppPlacedObject::CopyFrom(source, map);
    identity_ = static_cast<const ktSection&>(source).identity_;
}

ktSection::Cut ktSideSection::CutAt(const KTPlacement& placement) const {
    const ktPlanRect document = GetDocumentRect();
    return {{0, placement.x}, {1, 0}, document.left, document.Width()};
}

ktSection::Cut ktEndSection::CutAt(const KTPlacement& placement) const {
    const ktPlanRect document = GetDocumentRect();
    return {{placement.z, 0}, {0, 1}, document.bottom, document.Height()};
}

// ktGenericSection

struct ktGenericSection::Lines {
    static constexpr ktRecordLine kWidth{"sectionwidth", &ktGenericSection::sectionWidth_};
};

ktSection::Cut ktGenericSection::CutAt(const KTPlacement& placement) const {
    return {placement.GetPlanePosition(), ktRotateDegrees({0, 1}, placement.angle), -GetSizeX() / 2, GetSizeX()};
}

void ktGenericSection::SetSectionWidth(double width) {
    const ktChange change(*this);
    Overwrite(sectionWidth_, std::abs(width), "SectionWidth");
}

struct ktGenericSection::Snapshot : ktPlacedSnapshot {
    ktParameter<double> width;
};

std::unique_ptr<ktPlacementSnapshot> ktGenericSection::SavePlacementSnapshot() {
    auto snapshot = std::make_unique<Snapshot>();
    FillSnapshot(*snapshot);
    SaveParameter(snapshot->width, sectionWidth_);
    return snapshot;
}

void ktGenericSection::RestorePlacementSnapshot(const ktPlacementSnapshot& snapshot) {
    const ktChange change(*this);
    ktSection::RestorePlacementSnapshot(snapshot);
    RestoreParameter(sectionWidth_, static_cast<const Snapshot&>(snapshot).width, "SectionWidth");
}

void ktGenericSection::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktSection::CopyFrom(source, map);
    CopyLines(*this, source, Lines::kWidth);
}

bool ktGenericSection::WriteContent(FBuff& out) {
    return ktSection::WriteContent(out) && Lines::kWidth.Write(out, *this);
}

bool ktGenericSection::ReadContent(TextBlock& in) {
    return ktSection::ReadContent(in) && Lines::kWidth.Read(in, *this, "section");
}

void ktGenericSection::OnPublish() {
    ktSection::OnPublish();
    PublishVar("sectionwidth", sectionWidth_, "width of the section in " + ktMicronsString);
    PublishPlacing(
        "setpossectionwidth", [this](double z, double x, double width) { SetPositionZX(z, x), SetSectionWidth(width); },
        "( z, x, sectionwidth ): set the position and the width of the section");
}
