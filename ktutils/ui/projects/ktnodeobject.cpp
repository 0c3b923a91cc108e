/*
 * Ties the life of documents to counted references, notes the node that owns one, and copies them
 * so that shared parts stay shared. An object starts with a count of zero and belongs to no
 * reference until setPtr takes it. CopyFrom and CloneFrom go through TakeCopy to the class's
 * OnCopy, which calls FindOrCreateCopy for its references, and that calls OnCopy on the next
 * objects. One copy list goes along through these calls and remembers what has been copied.
 */
#include "ui/projects/ktnodeobject.h"

#include <algorithm>
#include <utility>

#include "common/errors/kterror.h"
#include "common/parameters/ktnamespace.h"
#include "ui/projects/ktproject.h"

KT_IMPLEMENT_CLASS(ktNodeObject, KTObject)

namespace {

constinit ktNodeObject::DeleteNotifier deleteNotifier = nullptr;

/// A new object of the same class, for its first reference to own; null when the class has no factory.
ktNodeObject* NewOfClass(const ktNodeObject& model) {
    return static_cast<ktNodeObject*>(model.getClassInfo()->CreateObject().release());
}

}  // namespace

ktNodeObject::ktNodeObject() {
    eventNode_.setEventHandler(*this);
}

ktNodeObject::ktNodeObject(const ktNodeObject& other) : KTObject(other) {
    eventNode_.setEventHandler(*this);
}

ktNodeObject& ktNodeObject::operator=(const ktNodeObject& other) {
    KTObject::operator=(other);
    return *this;
}

ktNodeObject::~ktNodeObject() {
    if (refcount_ != 0) CodeError("ktNodeObject::~ktNodeObject", __FILE__, __LINE__);
    // The derived parts are gone by now, so the notifier may use the pointer as an identity but
    // not as the former class.
    if (deleteNotifier) deleteNotifier(this);
}

void ktNodeObject::RegisterDeleteNotifier(DeleteNotifier notifier) {
    deleteNotifier = notifier;
}

void ktNodeObject::setOwnerNode(ktProjectNode* node) {
    // Without this, the end of the former node would clear the new owner.
    owner_.RemoveAllSources();
    owner_.node = node;
    // Owner::OnEvent takes whatever it hears for the node's end, so it must hear nothing else.
    if (node) owner_.ListenTo(node->getEventNode(), KTEVT_DELETING);
}

KTString ktNodeObject::getProjectFilename() const {
    const ktProject* project = owner_.node ? owner_.node->getRootProject() : nullptr;
    return project ? project->getFilename() : "";
}

ktNameSpace* ktNodeObject::GetNameSpace() {
    // Stored as well, so that it still answers after the owner is gone.
    if (owner_.node) nameSpace = owner_.node->GetNameSpace();
    return nameSpace;
}

void ktNodeObject::OnEvent(ktEvent& event, int) {
    if (event.id == KTEVT_CHANGED)
        eventNode_.RaiseEvent(KTEVT_CHANGED);
    else if (owner_.node)
        eventNode_.RaiseEvent(event.id, event.data1, event.data2);
    else
        event.Delegate();
}

void ktNodeObject::ListenAndDelegate(ktNodeObject* part) {
    if (!part) return;
    eventNode_.ListenTo(part->eventNode_);
    if (!part->owner_.node) part->eventNode_.setDelegate(&eventNode_);

    nameSpace = GetNameSpace();
    if (!nameSpace) return;
    part->SetNameSpace(nameSpace);
    part->eventNode_.ListenTo(nameSpace->GetEventSource());
}

void ktNodeObject::CopyFrom(const ktNodeObject& source, ktNodeObjCopyList* list, ktNameSpace* ns) {
    TakeCopy(source, list, false, ns);
}

void ktNodeObject::CloneFrom(const ktNodeObject& source, ktNodeObjCopyList* list, ktNameSpace* ns) {
    TakeCopy(source, list, true, ns);
}

void ktNodeObject::TakeCopy(const ktNodeObject& source, ktNodeObjCopyList* list, bool cloneAll, ktNameSpace* ns) {
    if (&source == this) return;
    SetNameSpace(ns);
    if (!IsKindOf(source.getClassInfo())) return CodeError("ktNodeObject::CloneFrom", __FILE__, __LINE__);

    ktNodeObjCopyList ownList;
    if (!list) list = &ownList;
    // Overwrites the flag even in a list that the caller passed.
    list->cloneAll = cloneAll;
    OnCopy(source, *list);
}

KTString getProjNodeNameFromObject(const ktNodeObject* object, const ktProjectNode* base) {
    const ktProjectNode* owner = object ? object->getOwnerNode() : nullptr;
    return base ? getRelativePathName(owner, base) : getAbsolutePathName(owner);
}

// References

void ktBaseRefPtr::Ref(ktNodeObject* object) {
    if (object) ++object->refcount_;
}

void ktBaseRefPtr::Unref(ktNodeObject* object) {
    if (!object) return;
    if (object->refcount_ <= 0) return CodeError("ktBaseRefPtr::Unref", __FILE__, __LINE__);
    if (--object->refcount_ == 0) delete object;
}

void ktBaseRefPtr::setPtr(ktNodeObject* object) {
    setNodeName(nullptr);
    Ref(object);
    // The new object is counted before the old one is let go: with the same object at a count of
    // 1, the other order would delete it.
    Unref(std::exchange(object_, object));
}

void ktBaseRefPtr::setPtr1(const ktBaseRefPtr& other) {
    KTString name = other.nodeName_;  // the other may be this one, or a part of the object that is let go
    setPtr(name.IsNull() ? other.object_ : nullptr);
    nodeName_ = std::move(name);
}

void ktBaseRefPtr::CopyFrom(const ktNodeObject& source, ktNodeObjCopyList* list, bool cloneAll, ktNameSpace* ns) {
    // A count of 1 means that no other reference would see the held object change.
    const bool canReuse = object_ && object_->refcount_ == 1 && object_->IsMainType(source.getClassInfo());
    ktBaseRefPtr target;
    target.setPtr(canReuse ? object_ : NewOfClass(source));
    if (!target.object_) return CodeError("ktBaseRefPtr::CloneFrom", __FILE__, __LINE__);

    target.object_->SetNameSpace(ns);
    target.object_->TakeCopy(source, list, cloneAll, ns);
    setNodeName(nullptr);
    // A reused object goes from a count of 2 back to 1 as `target` ends; otherwise `target` lets
    // go of the old object.
    std::swap(object_, target.object_);
}

ktNodeObject* ktBaseRefPtr::FindOrCreateCopy(ktNodeObjCopyList& list, ktNameSpace* ns) const {
    // A document that has a node is shared, not copied, unless cloneAll is set.
    if (!object_ || (!list.cloneAll && object_->getOwnerNode())) return object_;
    if (const auto known = std::ranges::find(list, object_, &ktNodeObjectListElt::source); known != list.end())
        return known->copy;

    ktNodeObject* copy = NewOfClass(*object_);
    if (!copy) {
        CodeError("ktBaseRefPtr::FindOrCreateCopy", __FILE__, __LINE__);
        return nullptr;
    }
    copy->SetNameSpace(ns);
    list.append({object_, copy});  // first, so that a reference back to the object finds the copy
    copy->OnCopy(*object_, list);
    return copy;
}
