#pragma once

// The base of everything that a document holds. A class that derives from it supplies, each calling its base's first:
//
//     OnPublish                    its members and commands (PublishCommand, PublishEdit)
//     WriteContent, ReadContent    its record lines
//     CopyFrom                     all that the record holds: undo works on copies, and loses what they leave out
//     IsExpressionFree             false when a variable can change it
//     GetDiffScript                the statements for what no assignment can change
//
// and changes itself only inside a ktChange.

#include <memory>
#include <vector>

#include "common/commands/ktcommand.h"
#include "common/files/textblock.h"
#include "common/objects/ktevents.h"

class ktCopyMap;
class ktDevice;
class ktHeldChange;
class ktNamedVariable;
class ktOpenBatches;
class ktProjectNode;

/// The geometry of an object at one moment. Each class with geometry derives its own from its base's.
struct ktPlacementSnapshot {
    virtual ~ktPlacementSnapshot() = default;
};

/// Numbers by which objects are known again in copies. A replay hands out the same ones again.
class ktIdentity {
public:
    static int Next() { return Counter().next_++; }
    static int Get() { return Counter().next_; }
    static void Set(int next) { Counter().next_ = next; }

private:
    static ktIdentity& Counter();

    int next_ = 1;
};

/// An object of a document: its place in the tree, its script path, its change events, its record and its copies.
/// Its events carry it as data1; KTEVT_CHILD_INSERTED carries the child, and it as data2.
class ktAppObject : public KTObject {
    KT_DECLARE_CLASS(ktAppObject)
public:
    ktAppObject();
    ~ktAppObject() override;
    ktAppObject(const ktAppObject&) = delete;
    ktAppObject& operator=(const ktAppObject&) = delete;

    // Tree and names

    /// A document object or a project node. Having a parent does not make the object a part of it.
    KTObject* GetParent() const { return parent_; }
    virtual void SetParent(KTObject* parent) { parent_ = parent; }
    /// In lower case, for messages.
    virtual const char* GetTypeName() const = 0;
    virtual KTString GetName() const { return ""; }

    int GetNumChildren() const { return static_cast<int>(children_.size()); }
    /// Counts from 1; null out of range.
    ktAppObject* GetChild(int i) const;
    ktAppObject* AddChild(std::unique_ptr<ktAppObject> child);
    void RemoveChildAt(int i);

    /// Where statements reach the object now; empty when they cannot.
    KTString GetPath() const;
    virtual KTString GetChildPath(const ktAppObject& child) const;
    virtual bool IsPublishedChild() const { return true; }
    /// The first document above the object, or null.
    ktDevice* GetDevice() const;
    ktProjectNode* GetProjectNode() const;
    ktNameSpace* GetNameSpace() override;
    /// Empty outside a project.
    KTString GetProjectFileName() const;

    // Changes

    ktEventNode& GetEventNode() { return eventNode_; }
    int GetChangeCount() const { return changeCount_; }
    /// Each raises its event, also on what the object is a part of, unless a hold of its pair is open. With true the
    /// first two open a hold afterwards, and the last two close one first.
    void NotifyWillChange(bool hold = false);
    void NotifyPropWillChange(bool hold = false);
    void NotifyPropChanged(bool release = false);
    void NotifyChanged(bool release = false);
    void NotifyChildInserted(ktAppObject& child);
    virtual void NotifyBeforeRemoval();
    virtual void NotifyAfterRemoval();

    /// The bracket of a statement: a batch that turns valid geometry into invalid is taken back.
    virtual void StartChange();
    virtual void FinishChange();
    bool WasChangeRejected() const { return rejected_; }

    /// While held, a class need not renew what it caches. The holds reach the children too.
    void HoldGeometry();
    void ReleaseGeometry();
    void HoldLayout();
    void ReleaseLayout();

    void SetParam(KTCommandElt& element, const char* value, const char* path) override;
    void OnEvent(ktEvent& event, int datum) override;

    // Geometry

    virtual void SetSize2D(double /*sizeZ*/, double /*sizeX*/) {}
    virtual bool ChecksGeometry() const { return false; }
    virtual bool IsGeometryValid() const { return true; }
    /// Here: whether its members and children are.
    virtual bool IsExpressionFree() const;
    /// Its formulas give no valid geometry at present. They stay, and it follows them again as soon as they do.
    bool IsMisshapen() const { return ChecksGeometry() && !IsExpressionFree() && !IsGeometryValid(); }
    /// With the expressions.
    virtual std::unique_ptr<ktPlacementSnapshot> SavePlacementSnapshot() { return nullptr; }
    virtual void RestorePlacementSnapshot(const ktPlacementSnapshot&) {}
    /// Loads what the object needs from files; a failure is in `error`.
    virtual void PrepareForUse() {}

    // Copies

    /// A deep copy below `parent`. Without one: below the copy of its own parent, or else below that parent itself.
    std::unique_ptr<ktAppObject> Copy(ktCopyMap& map, KTObject* parent = nullptr) const;
    /// The source is of the same class.
    virtual void CopyFrom(const ktAppObject& source, ktCopyMap& map);
    void DeepCopyFrom(const ktAppObject& source);
    virtual void CopyToClipboard();

    /// The statements that make this object equal to an edited copy of it, where no assignment can.
    virtual KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map);
    /// All statements that do so; empty when nothing differs.
    virtual KTString GetChangeScript(ktAppObject& edited, const ktCopyMap& map, bool brackets = true);

    // Records

    virtual int GetVersionMajor() const { return 1; }
    virtual int GetVersionMinor() const { return 0; }
    virtual bool AcceptsVersion(int major, int minor) const;
    TBlockSig GetBlockSignature() const { return {getClassName(), GetVersionMajor(), GetVersionMinor()}; }
    virtual bool WriteContent(FBuff& /*out*/) { return true; }
    /// Reports a bad line with SyntaxErr and answers false.
    virtual bool ReadContent(TextBlock& /*in*/) { return true; }
    /// Appends its block, with those of the children.
    bool WriteBlock(FBuff& out, const char* name = "");
    /// The object must have its parent, or expressions cannot be read.
    bool ReadBlock(TextBlock& block);

protected:
    enum class MemberPath { kOwn, kOwners };

    void OnPublish() override;
    /// PublishFunction for a command that refuses surplus arguments too. When it has no result and changes nothing (it
    /// opens no ktChange), its arguments count as wrong.
    template <class Function>
    void PublishCommand(const char* name, Function function, const char* description) {
        if (IsAskedFor(name))
            PublishCounted(name, command_binding::Bind(*this, function), Arity(function), Bracket::kNone, description);
    }
    /// The same for a command that changes the geometry, which runs between StartChange and FinishChange.
    template <class Function>
    void PublishEdit(const char* name, Function function, const char* description) {
        if (IsAskedFor(name))
            PublishCounted(name, command_binding::Bind(*this, function), Arity(function), Bracket::kEdit, description);
    }
    /// The same for one that gives the object a place together with a size or an angle. Constraints that would have it
    /// elsewhere refuse all of that.
    template <class Function>
    void PublishPlacing(const char* name, Function function, const char* description) {
        if (IsAskedFor(name))
            PublishCounted(name, command_binding::Bind(*this, function), Arity(function), Bracket::kPlacing,
                           description);
    }

    /// For RestorePlacementSnapshot, after each value that it puts back, with the one that this replaces: the refusal
    /// of a batch names the one that left the geometry invalid.
    void NameReplaced(const KTString& value);

    /// Makes an object that this one owns a part of it: its changes are this one's too.
    void Adopt(ktAppObject& part);
    /// For constructors: a part that is always there. The base copies it and asks it for expressions and differences.
    void AdoptMember(ktAppObject& member, MemberPath path = MemberPath::kOwners);
    /// The members in the order of their adoption: their record lines, and their names among this object's own.
    bool WriteMembers(FBuff& out);
    bool ReadMembers(TextBlock& in);
    void PublishMembers();

    /// After an assignment by a statement, still inside its bracket.
    virtual void OnVariableSet(KTCommandElt&, const char* /*name*/, const char* /*value*/) {}
    virtual void OnGeometryReleased() {}
    virtual void OnLayoutReleased() {}
    /// Right before KTEVT_WILL_CHANGE and KTEVT_CHANGED are raised. Changes made in the second raise nothing more.
    virtual void OnWillChange() {}
    virtual void OnChangeComplete() {}
    /// Reads the nested blocks behind the content.
    virtual bool ReadChildren(TextBlock& block);

    /// Keeps the object's four change events back for as long as it lives.
    class Silence {
    public:
        explicit Silence(ktAppObject& object) : object_(object) { ++object_.changeHolds_, ++object_.propertyHolds_; }
        ~Silence() { --object_.changeHolds_, --object_.propertyHolds_; }
        Silence(const Silence&) = delete;
        Silence& operator=(const Silence&) = delete;

    private:
        ktAppObject& object_;
    };

private:
    template <class Result, class Class, class... Parameters>
    static constexpr int Arity(Result (Class::*)(Parameters...)) {
        return sizeof...(Parameters);
    }
    template <class Result, class Class, class... Parameters>
    static constexpr int Arity(Result (Class::*)(Parameters...) const) {
        return sizeof...(Parameters);
    }
    template <class Lambda>
    static constexpr int Arity(const Lambda&) {
        return Arity(&Lambda::operator());
    }

    enum class Bracket { kNone, kEdit, kPlacing };
    void PublishCounted(const char* name, std::shared_ptr<const KTCommandFNClass> function, int numArguments,
                        Bracket bracket, const char* description);
    /// Of its newest batch; null where no constraint governs it, and in a batch within another.
    std::shared_ptr<ktHeldChange> GetHeldChange() const;
    void ReportRejection() const;
    void OnVariablesWillChange();
    void OnVariablesChanged(const ktNamedVariable* changed);

    KTObject* parent_ = nullptr;
    ktAppObject* whole_ = nullptr;  ///< what it is a part of
    MemberPath path_ = MemberPath::kOwn;
    std::vector<ktAppObject*> members_;
    ktEventNode eventNode_;
    std::vector<std::unique_ptr<ktAppObject>> children_;
    std::shared_ptr<ktOpenBatches> openBatches_;  ///< those of its document, while one is this object's
    std::unique_ptr<ktPlacementSnapshot> batchSnapshot_;
    int changeHolds_ = 0;
    int propertyHolds_ = 0;
    int geometryHolds_ = 0;
    int layoutHolds_ = 0;
    int batchDepth_ = 0;
    int changeCount_ = 0;
    bool rejected_ = false;
    KTString rejectedValue_;     ///< that was to blame
    bool wasMisshapen_ = false;  ///< before the variables began to change
};

/// The bracket of every setter: nested ones raise each of the four change events once.
class ktChange {
public:
    explicit ktChange(ktAppObject& object) : object_(object) {
        object_.NotifyWillChange(true);
        object_.NotifyPropWillChange(true);
    }
    ~ktChange() {
        object_.NotifyPropChanged(true);
        object_.NotifyChanged(true);
    }
    ktChange(const ktChange&) = delete;
    ktChange& operator=(const ktChange&) = delete;

private:
    ktAppObject& object_;
};

/// The object as a T. Null when it is none, and then it is deleted.
template <class T>
std::unique_ptr<T> ktDowncast(std::unique_ptr<KTObject> object) {
    return std::unique_ptr<T>(dynamic_cast<T*>(object.get()) ? static_cast<T*>(object.release()) : nullptr);
}

/// Element i, from 1, of a list of owned objects; null out of range.
template <class T>
T* ktElementAt(const std::vector<std::unique_ptr<T>>& list, int i) {
    return i >= 1 && i <= std::ssize(list) ? list[i - 1].get() : nullptr;
}

/// Its index, from 1; 0 when it is absent.
template <class T>
int ktIndexIn(const std::vector<std::unique_ptr<T>>& list, const ktAppObject* object) {
    for (int i = 0; i < std::ssize(list); ++i)
        if (list[i].get() == object) return i + 1;
    return 0;
}

/// Takes an object out of its list, between its two removal notifications, and deletes it.
template <class T>
void ktRemoveFrom(std::vector<std::unique_ptr<T>>& list, T& object) {
    object.NotifyBeforeRemoval();  // may remove others
    const auto place =
        std::find_if(list.rbegin(), list.rend(), [&](const auto& each) { return each.get() == &object; });
    const std::unique_ptr<T> removed = std::move(*place);
    list.erase(std::next(place).base());
    removed->NotifyAfterRemoval();
}
