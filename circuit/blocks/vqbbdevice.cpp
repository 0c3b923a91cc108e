/*
 * Serves both as the master circuit of a block and as the copy inside a reference, told apart by
 * whether reference_ is set. A master finds its block and variables through the node above it, a
 * copy through its reference. The two also differ in what they publish: a copy leaves out what
 * VqDevice adds and the list of labels, and gives that list no path.
 */
#include "circuit/blocks/vqbbdevice.h"

#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbbref.h"
#include "circuit/blocks/vqdevicelabels.h"
#include "circuit/elements/vqattachment.h"
#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(VqBBDevice, VqDevice)

VqBBDevice::~VqBBDevice() {
    // Called here and not left to a base class, because by the time a base destructor runs the
    // object is no longer a VqBBDevice.
    NotifyDeleting();
}

VqBB* VqBBDevice::GetBB() const {
    if (reference_) return reference_->GetBB();
    const ktProjectNode* node = GetProjectNode();
    return node ? dynamic_cast<VqBB*>(node->getParent()) : nullptr;
}

ktNameSpace* VqBBDevice::GetNameSpace() {
    return reference_ ? reference_->GetVariables().GetNameSpace() : VqDevice::GetNameSpace();
}

void VqBBDevice::SetLam0(double wavelength) {
    if (reference_)
        reference_->GetVariables().SetLam0(wavelength);
    else if (VqBB* block = GetBB())
        block->GetVariables().SetLam0(wavelength);
}

void VqBBDevice::RemoveSourcesDrivesMonitors() {
    // Connections are attachments too, but they stay.
    for (VqAttachment* attachment : GetAll<VqAttachment>())
        if (!dynamic_cast<VqConnection*>(attachment)) RemoveObject(*attachment);
}

KTString VqBBDevice::GetChildPath(const ktAppObject& child) const {
    if (&child != &GetLabelsList()) return VqDevice::GetChildPath(child);
    // An empty path stays empty, so that the list of labels of a copy does not appear as a bare
    // ".labelslist".
    const KTString path = reference_ ? "" : GetPath();
    return path.Empty() ? path : path + ".labelslist";
}

bool VqBBDevice::CanPasteObject(const ktAppObject& object, KTString& reason) const {
    if (!dynamic_cast<const VqBBRef*>(&object)) return VqDevice::CanPasteObject(object, reason);
    reason = kNoNestedBlocks;
    return false;
}

void VqBBDevice::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    // A copy that stays within the same circuit goes on using the variables of the same reference.
    if (!reference_ && IsSubDevice()) reference_ = static_cast<const VqBBDevice&>(source).reference_;
    VqDevice::CopyFrom(source, map);
}

bool VqBBDevice::WriteContent(FBuff& out) {
    // ReadContent takes the parts in this same order. Either chain stops at the first part that
    // fails.
    return WriteExtents(out) && WriteLayers(out) && WriteObjects(out) && WriteGridAndSnap(out) &&
           WriteGainModels(out) && GetLabelsList().WriteBlock(out);
}

bool VqBBDevice::ReadContent(TextBlock& in) {
    return ReadExtents(in) && ReadLayers(in) && ReadObjects(in) && ReadGridAndSnap(in) && ReadGainModels(in) &&
           ReadLabels(in);
}

bool VqBBDevice::ReadLabels(TextBlock& in) {
    TextBlock block;
    if (!block.LoadBlock(in)) return ktRefuseLine("Failed to load VqDeviceLabelsList text block!");
    // A block of type VqBBLabelList is given the type name of the present list before ReadBlock
    // sees it.
    if (block.IsType("VqBBLabelList")) block.setType(GetLabelsList().getClassName());
    return GetLabelsList().ReadBlock(block);
}

void VqBBDevice::OnPublish() {
    if (reference_) return ktDevice::OnPublish();
    VqDevice::OnPublish();
    PublishVar("labelslist", GetLabelsList(), "device labels");
}
