#include "editor/layers/ktmateriallayers.h"

#include "common/commands/valuelimits.h"
#include "common/records/recordline.h"
#include "editor/layers/ktlayerlist.h"

KT_IMPLEMENT_CLASS(ktPhysicalLayer, ktLayer)
KT_IMPLEMENT_CLASS(ktObject3DLayer, ktObjectLayer)

namespace {

constexpr ktRecordLine kPhysical("thickness graded", &ktPhysicalLayer::thickness, &ktPhysicalLayer::graded);
constexpr ktRecordLine kBodies("graded", &ktObject3DLayer::graded);

}  // namespace

// ktPhysicalLayer

ktPhysicalLayer::ktPhysicalLayer() {
    AdoptMember(material);
    AdoptMember(gradedMaterial);
}

KTString ktPhysicalLayer::GetThicknessText() const {
    return ktFormat("%8.3lf%s", thickness.GetValue(), ktMicronsString.Chars());
}

double ktPhysicalLayer::GetBottomY() const {
    const auto* stack = dynamic_cast<const ktPhysicalLayerList*>(GetParent());
    double bottom = 0;
    for (int i = stack ? stack->GetLayerIndex(this) : 0, below = 1; below < i; ++below)
        bottom += stack->GetLayer(below)->thickness;
    return bottom;
}

void ktPhysicalLayer::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktLayer::CopyFrom(source, map);
    CopyLines(*this, source, kPhysical);
}

bool ktPhysicalLayer::WriteContent(FBuff& out) {
    return ktLayer::WriteContent(out) && kPhysical.Write(out, *this) && WriteMembers(out);
}

bool ktPhysicalLayer::ReadContent(TextBlock& in) {
    return ktLayer::ReadContent(in) && kPhysical.Read(in, *this, "layer") && ReadMembers(in);
}

void ktPhysicalLayer::OnPublish() {
    ktLayer::OnPublish();
    ktPublishInRange(*this, "thickness", thickness, ktNotNegative, "thickness of the layer in " + ktMicronsString);
    PublishVar("graded", graded, "the material changes into the graded material from the bottom to the top");
    PublishMembers();
}

// ktObject3DLayer

ktObject3DLayer::ktObject3DLayer() {
    AdoptMember(material);
    AdoptMember(gradedMaterial);
}

void ktObject3DLayer::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktObjectLayer::CopyFrom(source, map);
    CopyLines(*this, source, kBodies);
}

bool ktObject3DLayer::WriteContent(FBuff& out) {
    return ktObjectLayer::WriteContent(out) && kBodies.Write(out, *this) && WriteMembers(out);
}

bool ktObject3DLayer::ReadContent(TextBlock& in) {
    return ktObjectLayer::ReadContent(in) && kBodies.Read(in, *this, "layer") && ReadMembers(in);
}

void ktObject3DLayer::OnPublish() {
    ktObjectLayer::OnPublish();
    ktPublishInRange(*this, "graded", graded, {0, 2}, "grading: 0=off, 1=weighted, 2=absolute");
    PublishMembers();
}
