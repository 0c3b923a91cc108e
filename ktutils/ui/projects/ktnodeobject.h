#pragma once

// The documents behind project nodes, and the counted references by which they share one another.
// Every name space argument here may also be a marker of KTObject::SetNameSpace.

#include "common/containers/list.h"
#include "common/objects/ktevents.h"
#include "common/objects/ktobject.h"
#include "common/parameters/ktparameter.h"
#include "common/text/ktstring.h"

class ktNodeObject;
class ktProjectNode;

struct ktNodeObjectListElt {
    const ktNodeObject* source;
    ktNodeObject* copy;
};

/// The objects copied so far, so that shared references stay shared and cycles end.
class ktNodeObjCopyList : public List<ktNodeObjectListElt> {
public:
    /// Documents of other nodes are copied too, in place of being referred to.
    bool cloneAll = false;
};

/// A document, or a part of one that references can share. The last reference that lets go deletes it.
class ktNodeObject : public KTObject {
    KT_DECLARE_CLASS(ktNodeObject)
public:
    ktNodeObject();
    /// Copies have no owner, listeners or references.
    ktNodeObject(const ktNodeObject& other);
    ktNodeObject& operator=(const ktNodeObject& other);
    ~ktNodeObject() override;

    /// The node whose document this is, or null. It becomes null when the node is deleted.
    ktProjectNode* getOwnerNode() const { return owner_.node; }
    void setOwnerNode(ktProjectNode* node);
    /// Empty unless the owner is in a project.
    KTString getProjectFilename() const;
    /// The owner's, or else the one it was given.
    ktNameSpace* GetNameSpace() override;
    int getRefcount() const { return refcount_; }

    ktEventNode& getEventNode() { return eventNode_; }
    /// Announces a change of a part as its own. Other events are raised again or, without an owner, delegated.
    void OnEvent(ktEvent& event, int datum) override;
    /// Watches a part, which may be null, gives it the name space and takes the events that it delegates.
    void ListenAndDelegate(ktNodeObject* part);

    /// Becomes a copy of the source that shares with it the documents of other nodes. The list may be null.
    void CopyFrom(const ktNodeObject& source, ktNodeObjCopyList* list = nullptr, ktNameSpace* ns = kQueryNameSpace);
    /// Becomes a copy of the source that shares nothing with it.
    void CloneFrom(const ktNodeObject& source, ktNodeObjCopyList* list = nullptr, ktNameSpace* ns = kQueryNameSpace);
    /// Copies the class's data, taking each object referred to through ktBaseRefPtr::FindOrCreateCopy.
    virtual void OnCopy(const ktNodeObject& /*source*/, ktNodeObjCopyList& /*list*/) {}

    /// The one function that is told of each node object's end; null for none.
    using DeleteNotifier = void (*)(ktNodeObject* object);
    static void RegisterDeleteNotifier(DeleteNotifier notifier);

private:
    friend class ktBaseRefPtr;

    struct Owner : ktEventListener {
        void OnEvent(ktEvent& /*deleting*/, int /*datum*/) override { node = nullptr; }

        ktProjectNode* node = nullptr;
    };

    void TakeCopy(const ktNodeObject& source, ktNodeObjCopyList* list, bool cloneAll, ktNameSpace* ns);

    Owner owner_;
    ktEventNode eventNode_;
    int refcount_ = 0;
};

/// A counted reference to a node object or, until a file's paths are resolved, the path of that object's node.
class ktBaseRefPtr {
public:
    ktBaseRefPtr() = default;
    ktBaseRefPtr(const ktBaseRefPtr& other) { setPtr1(other); }
    ktBaseRefPtr& operator=(const ktBaseRefPtr& other) {
        setPtr1(other);
        return *this;
    }
    ~ktBaseRefPtr() { Unref(object_); }

    ktNodeObject* getPtr() const { return object_; }
    /// Drops the node name. The object, which may be null, must come from `new`.
    void setPtr(ktNodeObject* object);
    /// Takes the other's node name if it has one, else its object.
    void setPtr1(const ktBaseRefPtr& other);

    /// Null when there is none.
    const char* getNodeName() const { return nodeName_.IsNull() ? nullptr : nodeName_.Chars(); }
    /// Null clears it; the object stays.
    void setNodeName(const char* name) { nodeName_ = name ? KTString(name) : KTString(); }

    /// Comes to hold a copy of the source, made in the held object where no one else refers to that.
    void CopyFrom(const ktNodeObject& source, ktNodeObjCopyList* list, bool cloneAll,
                  ktNameSpace* ns = kQueryNameSpace);
    /// What a copy of this reference should hold. The result is not counted yet: hand it to setPtr.
    ktNodeObject* FindOrCreateCopy(ktNodeObjCopyList& list, ktNameSpace* ns = kQueryNameSpace) const;

    static void Ref(ktNodeObject* object);
    static void Unref(ktNodeObject* object);

private:
    ktNodeObject* object_ = nullptr;
    KTString nodeName_;
};

/// The path of the object's owner: from the base node, or absolute without one. Empty when there is no owner.
KTString getProjNodeNameFromObject(const ktNodeObject* object, const ktProjectNode* base = nullptr);

/// Whether the document of a node may be removed; references keep it alive, so it always may.
inline bool ktNodeObjCanRemove(const ktNodeObject* /*object*/, const ktProjectNode* /*node*/) {
    return true;
}
