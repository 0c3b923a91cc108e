#pragma once

#include <complex>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "common/objects/ktclassinfo.h"
#include "common/objects/ktmessage.h"

class KTCommandBase;
class KTCommandElt;
class KTCommandFNClass;
class KTObjectEvent;
class KTString;
class PublishContainer;
class PublishQuery;
class SFHandler;
class ktEvent;
class ktNameSpace;
template <class T>
class List;
template <class T>
class ktParameter;

/// The base of every object that is created by name, scripted or saved.
/// Class records: see ktclassinfo.h. Publishing to the command language: see common/commands/ktcommand.h.
class KTObject {
public:
    KTObject() = default;
    /// Copies stateModified and the name space only.
    KTObject(const KTObject& other) : stateModified(other.stateModified), nameSpace(other.nameSpace) {}
    /// Copies the name space only.
    KTObject& operator=(const KTObject& other);

    static ktClassInfo cinfo_KTObject;
    static const ktClassInfo* getStaticClassInfo() { return &cinfo_KTObject; }
    virtual const ktClassInfo* getClassInfo() const { return &cinfo_KTObject; }

    virtual ~KTObject();
    virtual std::unique_ptr<KTObject> Clone() const;
    /// Receives the events of the listeners whose handler this object is.
    virtual void OnEvent(ktEvent& /*event*/, int /*datum*/) {}
    /// False, with nothing reported, when the state file is missing, cut short, of another class or a newer version.
    virtual bool LoadState();
    virtual bool SaveState();
    /// Discards this object's calculated state and invalidates its state file.
    virtual void ResetTop();
    /// ResetTop for the whole tree, children first. The text may be null; for its settings see KTMessage.
    virtual void ResetAll(const char* text = nullptr);
    virtual ktNameSpace* GetNameSpace() { return nameSpace; }
    virtual bool EqualsTo(const KTObject& /*other*/) const { return false; }

    const char* getClassName() const { return getClassInfo()->name; }
    bool IsKindOf(const ktClassInfo* c) const { return getClassInfo()->IsKindOf(c); }
    bool IsKindOf(const char* className) const { return getClassInfo()->IsKindOf(className); }
    bool IsMainType(const ktClassInfo* c) const { return getClassInfo() == c; }

    /// The name space is not owned. The marker 1 stands for none, the marker 2 for "leave it as it is".
    void SetNameSpace(ktNameSpace* ns);

    /// Gives the object a state file: the sub-file of that name, kept by a handler that must outlive its use.
    void setSFHandle(SFHandler& handler, const char* name);
    void DeleteSFHandle();

    /// Delivers the message to this object and its declared descendants. Does nothing while an error is pending.
    void sendMessage(KTMessage& message);
    void sendMessage(const char* text, int code, void* data1 = nullptr, void* data2 = nullptr);

    // Reaching what the object publishes.

    /// The element at a path such as "sections[2].length"; an empty element when there is none.
    KTCommandElt getPublishedElt(const char* path, bool withDescription = false);
    /// Appends the object's members in the order of their publication.
    void getChildList(List<KTCommandElt>& list, bool withDescription = false);
    /// Stores an assignment; the VALUE comes first, the PATH (for messages) last. Override it to check or react.
    virtual void SetParam(KTCommandElt& element, const char* value, const char* path);
    /// Called before a statement reads the published variable of that name.
    virtual void OnGetParam(const char* /*name*/) {}

    // Publishing: these calls have an effect only while OnPublish runs.

    void PublishVar(const char* name, bool& variable, const char* description, bool readOnly = false);
    void PublishVar(const char* name, char& variable, const char* description, bool readOnly = false);
    void PublishVar(const char* name, short& variable, const char* description, bool readOnly = false);
    void PublishVar(const char* name, int& variable, const char* description, bool readOnly = false);
    void PublishVar(const char* name, float& variable, const char* description, bool readOnly = false);
    void PublishVar(const char* name, double& variable, const char* description, bool readOnly = false);
    void PublishVar(const char* name, std::complex<double>& variable, const char* description, bool readOnly = false);
    void PublishVar(const char* name, KTString& variable, const char* description, bool readOnly = false);
    /// For int, float, double and complex parameters.
    template <class T>
    void PublishVar(const char* name, ktParameter<T>& variable, const char* description, bool readOnly = false);
    /// A C string in a buffer of `size` bytes.
    void PublishVar(const char* name, char* buffer, int size, const char* description, bool readOnly = false);
    /// A sub-object. With an empty name its members appear as members of this object.
    void PublishVar(const char* name, KTObject& object, const char* description, bool readOnly = false,
                    void* publisherData = nullptr);

    /// A List or std::vector of values, objects or pointers to objects, indexed from 1. Needs ktcommand.h.
    template <class Sequence>
    void PublishList(const char* name, Sequence& list, const char* description, bool readOnly = false,
                     const char* insertFnName = nullptr, const char* removeFnName = nullptr);
    /// A member function of this object's class, or a lambda. Needs ktcommand.h, which tells the rules.
    template <class Function>
    void PublishFunction(const char* name, Function function, const char* description);

    /// The general form. A function without fnOwner belongs to this object.
    void PublishObj(const char* name, const PublishContainer& container, const char* description, bool readOnly = false,
                    void* publisherData = nullptr, KTObject* fnOwner = nullptr, int memSize = 0,
                    const char* insertFnName = nullptr, const char* removeFnName = nullptr,
                    const char* extraText = nullptr);
    /// Whether publishing under this name would have an effect now: lets OnPublish skip costly preparations.
    bool IsAskedFor(const char* name) const;

protected:
    /// Calls DeclareChild for each child, in a fixed order.
    virtual void OnDeclareChildren() {}
    /// Writes the class's data behind the header of the state file.
    virtual void OnSaveState(FILE* /*file*/) {}
    /// Reads what OnSaveState wrote in that version. A read that meets the end of the file fails the load.
    virtual bool OnLoadState(FILE* /*file*/, int /*version*/) { return false; }
    virtual void OnMessage(KTMessage& message);
    /// Discards calculated state.
    virtual void OnReset() {}
    /// Publishes the members, the base class's first. Runs for every look-up and listing.
    virtual void OnPublish();
    /// What PublishFunction ends in. Only while IsAskedFor the name.
    void PublishSharedFunction(const char* name, std::shared_ptr<const KTCommandFNClass> function,
                               const char* description);

    void DeclareChild(KTObject& child);

    /// Puts a walk, which stays the caller's, on the event stack; false when the same walk is on it already.
    bool appendEvent(KTObjectEvent* event);
    void eraseTopEvent();
    KTObjectEvent* getTopEvent() const { return eventTop_; }

    /// The object differs from its state file.
    bool stateModified = false;
    /// The format that OnSaveState writes; an object with a state file must set it above 0.
    int stateVersion = 0;
    SFHandler* sfHandler = nullptr;
    std::string sfHandle;
    ktNameSpace* nameSpace = nullptr;

private:
    friend class KTCommandBase;
    friend class PublishQuery;
    friend class StateFile;

    void RouteMessage(KTMessage& message, int defaultSearchMode);
    void sendMessage1(int searchMode, const char* receivers, KTMessage& message);

    KTObjectEvent* eventTop_ = nullptr;
    PublishQuery* publishQuery_ = nullptr;
    std::vector<KTCommandBase*> commandRefs_;  // the interpreters with a variable that names this object
};

/// A clone with the type of its original; null when the original's class does not override Clone.
template <class T>
std::unique_ptr<T> CloneOf(const T& original) {
    std::unique_ptr<KTObject> clone = static_cast<const KTObject&>(original).Clone();
    if (!dynamic_cast<T*>(clone.get())) return nullptr;
    return std::unique_ptr<T>(static_cast<T*>(clone.release()));
}
