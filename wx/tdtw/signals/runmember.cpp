/*
 * Ties a signal or an instrument to its owner and its run list, and saves and restores the values
 * it carries between steps. CarriedHead builds the start of a saved line from the owner's name and
 * the member's own; GetCarriedLines writes it and GoOnFrom searches for it, so both must agree on
 * it.
 */
#include "wx/tdtw/signals/runmember.h"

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
    // Leaves the list first, so that the callback finds it without this member.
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
    return ktRecordField::Text(KTString(OwnerText())) + " " + GetCarriedName() + ":";
}

KTString RunMember::GetCarriedLines() {
    const std::vector<double*> values = GetCarriedValues();
    if (values.empty()) return "";
    KTString line = CarriedHead();
    for (const double* value : values) line += " " + LosslessText(*value, "%.9g");
    return line + "\n";
}

// Takes the first line with this head and deletes it, so members with equal heads must read in the
// order they wrote. Without such a line the values stay as prepared.
void RunMember::GoOnFrom(KTString& carriedLines) {
    const KTString head = CarriedHead();
    const int start = carriedLines.Index(head);
    if (start < 0) return;
    const int numbers = start + head.Length(), end = carriedLines.Index('\n', numbers);
    KTString line = carriedLines.View().substr(numbers, end - numbers);
    carriedLines.Del(start, end + 1 - start);
    for (double* value : GetCarriedValues()) ktRecordField::Take(*value, line);
}

void RunListBase::Enrol(RunMember& member) {
    // Appending a member again to the same list thus moves it to the end instead of doubling it.
    if (member.list_) member.list_->Erase(member);
    member.list_ = this;
}
