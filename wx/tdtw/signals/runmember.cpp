#include "wx/tdtw/signals/runmember.h"

#include "common/text/ktstring.h"

RunMember::~RunMember() {
    if (!list_) return;
    list_->Erase(*this);
    if (list_->onLoss) list_->onLoss();
}

void RunMember::SetOwner(KTObject& owner, const KTString& name) {
    owner_ = &owner;
    ownerName_ = &name;
}

const char* RunMember::OwnerText() const {
    return ownerName_ ? ownerName_->Chars() : "";
}

void RunListBase::Enrol(RunMember& member) {
    if (member.list_) member.list_->Erase(member);
    member.list_ = this;
}
