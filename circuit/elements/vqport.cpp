/*
 * Works out where a port faces and what hangs on it, and keeps the pairing of a port with the
 * reference that stands for it. Links, sources and monitors are looked up among the attachments at
 * each call, so there is no second record of them to maintain. The pairing is held at both ends,
 * and SetTargetPort is where both are changed.
 */
#include "circuit/elements/vqport.h"

#include "circuit/elements/vqlink.h"
#include "circuit/elements/vqmonitor.h"
#include "circuit/elements/vqoptosource.h"
#include "circuit/passives/vqsection.h"
#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(VqPort, ktAppPlacedObject)
KT_IMPLEMENT_CLASS(VqPortRef, VqPort)

namespace {

constexpr ktRecordLine kSide("lhsPort", std::identity());

}  // namespace

VqPort::~VqPort() {
    // Otherwise the reference would keep pointing at a port that is gone.
    if (reference_) reference_->SetTargetPort(nullptr);
}

int VqPort::GetIndex() const {
    return GetElement() ? ktIndexIn(GetElement()->GetPorts(), this) : 0;
}

ktPlanPoint VqPort::GetDirection() const {
    const auto [dz, dx] = GetOffset();
    return IsElementUpright() ? ktPlanPoint(0, dx > 0 ? 1 : -1) : ktPlanPoint(dz < 0 ? -1 : 1, 0);
}

double VqPort::GetFacingAngle() const {
    const auto [dz, dx] = GetDirection();
    // (-1, 0) gives 180, (1, 0) gives 0, and (0, -1) gives -90.
    return dz < 0 ? 180 : 90 * dx;
}

VqLink* VqPort::GetLink() const {
    return Find<VqLink>();
}

VqOptoSource* VqPort::GetOptoSource() const {
    return Find<VqOptoSource>();
}

VqMonitor* VqPort::GetMonitor() const {
    return Find<VqMonitor>();
}

VqPort* VqPort::GetLinkedPort() const {
    const VqLink* link = GetLink();
    return link ? link->GetPort(link->GetPort(1) == this ? 2 : 1) : nullptr;
}

VqSection* VqPort::GetLinkedSection() const {
    const VqPort* other = GetLinkedPort();
    return other ? dynamic_cast<VqSection*>(other->GetElement()) : nullptr;
}

void VqPort::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqTerminal::CopyFrom(source, map);
    lhs_ = static_cast<const VqPort&>(source).lhs_;
}

bool VqPort::WriteContent(FBuff& out) {
    return kSide.Write(out, lhs_);
}

bool VqPort::ReadContent(TextBlock& in) {
    return kSide.Read(in, lhs_) || RefuseLastLine(in, "parameter : isLHSPort");
}

void VqPortRef::SetTargetPort(VqPort* target) {
    if (target_) target_->reference_ = nullptr;
    // A port has one reference at most, so an earlier one loses its target and IsLost becomes true
    // for it.
    if (target && target->reference_) target->reference_->target_ = nullptr;
    target_ = target;
    if (target_) target_->reference_ = this;
}
