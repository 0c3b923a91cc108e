#include "editor/nodes/kteditornode.h"

#include "editor/document/ktdevice.h"
#include "editor/history/previewchange.h"
#include "editor/objects/openbatches.h"

KT_IMPLEMENT_CLASS(ktEditorNode, ktProjectNode)

namespace {

constexpr const char* kUndoCopyPrefix = "tmp_";

}  // namespace

ktEditorNode::ktEditorNode() : commandManager_(std::make_unique<ktCommandManager>(*this)) {}

ktEditorNode::~ktEditorNode() {
    SetupAppObj(getObjEvtNodePtr(), nullptr);
    commandManager_.reset();
    device_.reset();
    for (ktDeviceWindow* window : std::exchange(windows_, {})) window->OnNodeDeleted();
}

std::unique_ptr<ktDevice> ktEditorNode::SetDevice(std::unique_ptr<ktDevice> device) {
    device_.swap(device);
    SetupAppObj(getObjEvtNodePtr(), &device_->GetEventNode());
    device_->SetParent(this);
    for (ktDeviceWindow* window : std::vector(windows_)) window->OnDeviceReplaced(*device_);
    return device;
}

KTString ktEditorNode::GetDevicePath(const ktAppObject* object) const {
    return getCommandName() + "." + (object == device_.get() ? "" : kUndoCopyPrefix) + GetDeviceVarName();
}

bool ktEditorNode::ReadTB(TextBlock& block) {
    if (!device_) return false;
    // Into a new document, so that a record which cannot be read leaves the present one as it is.
    auto device = ktDowncast<ktDevice>(device_->getClassInfo()->CreateObject());
    device->SetParent(this);
    if (!device->ReadBlock(block)) return false;
    ClearNodes();  // while the old document is there to forget them
    SetDevice(std::move(device));
    CreateChildNodes(block);
    if (commandManager_->HasBaseCopy()) commandManager_->TakeBaseCopy();  // the first one is left to Prepare
    return true;
}

bool ktEditorNode::WriteTB(TextBlock& block) {
    if (!device_) return false;
    block = TextBlock();  // the comments of an earlier text would not fit
    block.StartWrite(device_->GetBlockSignature(), getName());
    const bool written = device_->WriteContent(block) && WriteChildNodes(block);
    block.EndWrite();
    return written;
}

void ktEditorNode::Prepare() {
    ktProjectNode::Prepare();
    if (!device_) return;
    commandManager_->TakeBaseCopy();
    device_->WarnOfContradictions();
}

void ktEditorNode::OnAncestryChanged() {
    ktProjectNode::OnAncestryChanged();
    if (device_) device_->ListenToNameSpace(true);
}

bool ktEditorNode::HasOpenChange() const {
    return (device_ && device_->GetOpenBatches()->GetCount() > 0) || ktProjectNode::HasOpenChange();
}

void ktEditorNode::OnPublish() {
    ktProjectNode::OnPublish();
    if (device_) PublishVar(GetDeviceVarName(), *device_, GetDeviceDescription());
    if (undoCopy_)
        PublishVar(KTString(kUndoCopyPrefix) + GetDeviceVarName(), *undoCopy_,
                   KTString("temporary ") + GetDeviceDescription() + " for undo/redo uperations");
    if (!device_) return;
    PublishFunction(
        "keepstate", [this](int number) { commandManager_->KeepState(number); },
        "( number ): keep the present state of the document under a number of your own");
    PublishFunction(
        "returntostate", [this](int number) { commandManager_->ReturnToState(number); },
        "( number ): return to the state of the document that was kept under the number");
}

void ktEditorNode::OnEvent(ktEvent& event, int datum) {
    if (event.id != KTEVT_PROPCHANGED || !ktPreviewChange::IsGoingOn()) ktProjectNode::OnEvent(event, datum);
}
