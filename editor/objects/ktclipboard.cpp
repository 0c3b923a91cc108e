/*
 * Holds deep copies of objects under a single root document and rehomes them when that document is
 * deleted. BeginCopy opens a group whose map serves each Put until EndCopy. Append then fixes the
 * document and starts listening for its deletion.
 */
#include "editor/objects/ktclipboard.h"

#include "editor/document/ktdevice.h"
#include "editor/objects/ktdeviceowner.h"
#include "ui/application/ktappbase.h"
#include "ui/projects/ktprojnode.h"

void ktClipboardContent::Append(std::unique_ptr<ktAppObject> copy) {
    // Below the root, since a sub-document or a holding object may be removed at any time.
    ktDevice* document = copy->GetDevice();
    // The first copy that has a document decides it for the whole content.
    if (!document_ && document) {
        document_ = &document->GetRootDevice();
        ListenTo(document_->GetEventNode(), KTEVT_OBJDELETING);
    }
    copy->SetParent(document_);
    objects_.push_back(std::move(copy));
}

std::shared_ptr<ktClipboardContent> ktClipboardContent::CopyFor(ktDevice* document) const {
    auto content = std::make_shared<ktClipboardContent>();
    ktCopyMap map(ktCopyMap::kForClipboard);
    for (const auto& object : objects_) content->Append(object->Copy(map, document));
    return content;
}

void ktClipboardContent::OnEvent(ktEvent&, int) {
    const auto* owner = dynamic_cast<ktDeviceOwner*>(document_->GetProjectNode());
    ktDevice* successor = owner ? owner->GetDevice() : nullptr;
    RemoveAllSources();
    // An owner may still return the dying document, which counts as no successor.
    document_ = successor != document_ ? successor : nullptr;
    for (const auto& object : objects_) object->SetParent(document_);
    if (document_)
        ListenTo(document_->GetEventNode(), KTEVT_OBJDELETING);
    else
        objects_ = std::move(CopyFor(nullptr)->objects_);
}

void ktClipboard::BeginCopy() {
    // A new content, not a cleared one, since the command history may share the old.
    content_ = std::make_shared<ktClipboardContent>();
    group_.emplace(ktCopyMap::kForClipboard);
}

void ktClipboard::Put(const ktAppObject& object) {
    const bool alone = !group_;
    if (alone) BeginCopy();
    content_->Append(object.Copy(*group_));
    ++generation_;
    if (alone) EndCopy();
}

ktClipboard& ktGetClipboard() {
    return ktAppBase::Shared<ktClipboard>();
}
