#include "wx/tdtw/signals/runmember.h"

#include "editor/objects/ktappobject.h"

void AnnounceChangeTo(KTObject* owner) {
    auto* object = dynamic_cast<ktAppObject*>(owner);
    if (!object || error) return;
    object->StartChange();
    object->FinishChange();
}

RunMember::~RunMember() {
    if (!list_) return;
    list_->Erase(*this);
    if (list_->onLoss) list_->onLoss();
}

void RunMember::SetOwner(KTObject& owner, const KTString& name) {
    owner_ = &owner;
    ownerName_ = &name;
}

void RunMember::SetParam(KTCommandElt& element, const char* value, const char* path) {
    KTObject::SetParam(element, value, path);
    AnnounceChangeTo(owner_);
}

const char* RunMember::OwnerText() const {
    return ownerName_ ? ownerName_->Chars() : "";
}

void RunListBase::Enrol(RunMember& member) {
    if (member.list_) member.list_->Erase(member);
    member.list_ = this;
}
