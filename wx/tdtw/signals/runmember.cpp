#include "wx/tdtw/signals/runmember.h"

#include <algorithm>

#include "common/records/recordline.h"
#include "common/text/numbertext.h"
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

KTString RunMember::CarriedHead() const {
    return "\n" + ktRecordField::Text(KTString(OwnerText())) + " " + GetCarriedName() + ":";
}

KTString RunMember::GetCarriedLine() {
    const std::vector<double*> values = GetCarriedValues();
    if (std::ranges::all_of(values, [](const double* value) { return *value == 0; })) return "";
    KTString line = CarriedHead();
    for (const double* value : values) line += " " + LosslessText(*value, "%.9g");
    return line;
}

void RunMember::GoOnFrom(const KTString& carriedLines) {
    const std::string_view lines = carriedLines.View();
    const KTString head = CarriedHead();
    const std::size_t place = lines.find(head.View());
    if (place == lines.npos) return;
    KTString numbers = lines.substr(place + head.Length());
    for (double* value : GetCarriedValues()) ktRecordField::Take(*value, numbers);
}

void RunListBase::Enrol(RunMember& member) {
    if (member.list_) member.list_->Erase(member);
    member.list_ = this;
}
