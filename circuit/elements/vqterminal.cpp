/*
 * Clears a dying terminal out of its attachments, passes run changes on to its element, and
 * measures its place against that element.
 */
#include "circuit/elements/vqterminal.h"

#include <algorithm>

#include "circuit/elements/vqattachment.h"
#include "circuit/elements/vqelement.h"
#include "common/geometry/vectors.h"

// Those of a circuit were removed before; what is left are copies.
VqTerminal::~VqTerminal() {
    for (VqAttachment* attachment : attachments_) std::ranges::replace(attachment->ends_, this, nullptr);
}

void VqTerminal::UpdateRunMembers() {
    if (element_) element_->UpdateRunMembers();
}

bool VqTerminal::IsElementUpright() const {
    // The remainder folds half turns away: 180 gives 0, while 90 and 270 both give a size of 90.
    return element_ && std::abs(std::remainder(element_->GetPlacement().angle.GetValue(), 180)) >= 45;
}

ktPlanPoint VqTerminal::GetOffset() const {
    return element_ ? ktGetVector(element_->GetPosition(), GetPosition()) : ktPlanPoint();
}
