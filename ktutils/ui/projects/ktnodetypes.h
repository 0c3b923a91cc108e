#pragma once

// The registry of node types, and the descriptors by which plug-ins declare theirs.

#include <array>
#include <memory>
#include <utility>
#include <vector>

#include "common/containers/list.h"
#include "common/files/textblock.h"
#include "common/objects/ktobject.h"
#include "ui/toolkit/resources.h"

class ktProjectNode;
class wxBitmap;
class wxIcon;

/// The classes below which a type may stand; null after the last.
using ktParentClasses = std::array<const ktClassInfo*, 20>;

/// The flag of a type whose children the project tree may group under a header for each type.
inline constexpr long kGroupsChildrenByType = 1;

inline constexpr const char* ktAnyFileFilter = "All files (*.*)|*.*";

/// A registered node type. The characters of its signatures' type names must outlive it.
class ktMetaData {
public:
    /// `parents` ends with a null, or after 20.
    ktMetaData(const ktClassInfo* nodeClass, const ktClassInfo* const* parents, const ktClassInfo* viewClass,
               const ktClassInfo* treeItemClass, const TBlockSig& sig, KTString typeName, long flags, KTString suffix);
    virtual ~ktMetaData() = default;

    /// Null when the node class cannot be created.
    std::unique_ptr<ktProjectNode> CreateNode() const;
    /// For a file dialog, such as "Circuit files (*.prj)|*.prj".
    KTString FileFilter() const;

    const ktClassInfo* nodeClass;
    ktParentClasses parentClasses;
    const ktClassInfo* viewClass;      ///< may be null
    const ktClassInfo* treeItemClass;  ///< may be null
    TBlockSig sig;
    KTString typeName;  ///< as the user sees it
    long flags;
    KTString suffix;          ///< without the dot; empty for a type that has no files of its own
    List<TBlockSig> aliases;  ///< older signatures
};

/// A node type with its pictures, any of which may be invalid.
class ktMetaDataGUI : public ktMetaData {
public:
    ktMetaDataGUI(const ktClassInfo* nodeClass, const ktClassInfo* const* parents, const ktClassInfo* viewClass,
                  const ktClassInfo* treeItemClass, const TBlockSig& sig, KTString typeName, long flags,
                  KTString suffix, const wxIcon& icon, const wxIcon& typeHeaderIcon);
    ~ktMetaDataGUI() override;

    const wxIcon& getIcon() const;
    const wxIcon& getTypeHeaderIcon() const;
    /// The icon, for tool bars.
    const wxBitmap& getBitmap() const;

private:
    struct Pictures;
    std::unique_ptr<Pictures> pictures_;
};

/// The node types in the order of their registration. A look-up gives the first match, or null.
class ktMetaDataTable : public KTObject {
public:
    /// False, with a warning, when the node class is registered already.
    bool AddNode(std::unique_ptr<ktMetaData> entry);
    void Clear() { entries_.unalloc(); }
    const List<std::unique_ptr<ktMetaData>>& getMetaData() const { return entries_; }

    /// The label of the project tree's root.
    const KTString& getRootName() const { return rootName_; }
    void setRootName(const KTString& name) { rootName_ = name; }

    ktMetaData* FindMetaDataByClassInfo(const ktClassInfo* nodeClass) const;
    ktMetaData* FindMetaDataByClass(TextView className) const;
    ktMetaData* FindMetaDataByName(TextView typeName) const;
    /// Aliases count too.
    ktMetaData* FindMetaDataByBlockType(TextView blockType) const;
    /// Ignores case.
    ktMetaData* FindMetaDataBySuffix(TextView suffix) const;
    /// 0 for a class that is not registered.
    long FindMetaDataFlags(const ktClassInfo* nodeClass) const;

    /// The types that may stand below a node of that class.
    std::vector<ktMetaData*> FindChildTypes(const ktClassInfo* parentClass) const;
    /// Appends the node classes of those types that the list lacks; true when there was one.
    bool FindChildren(const ktClassInfo* parentClass, List<const ktClassInfo*>& classes) const;
    /// Appends their type names; true when there was one.
    bool FindChildNames(const ktClassInfo* parentClass, List<const char*>& names) const;

private:
    List<std::unique_ptr<ktMetaData>> entries_;
    KTString rootName_;
};

/// What a plug-in declares of a node type's model.
struct ktProjectNodeInfo {
    ktProjectNodeInfo() = default;
    /// `parents` is null, or ends with a null or after 20.
    ktProjectNodeInfo(const ktClassInfo* nodeClass, const ktClassInfo* const* parents, const TBlockSig& sig,
                      KTString typeName, long flags, KTString suffix);

    const ktClassInfo* nodeClass = nullptr;
    ktParentClasses parentClasses{};
    TBlockSig sig{"", 0, 0};
    KTString typeName;
    long flags = 0;
    KTString suffix;
};

/// What a plug-in declares of a node type's windows.
struct ktProjectNodeViewInfo {
    const ktClassInfo* nodeClass = nullptr;
    const ktClassInfo* viewClass = nullptr;
    const ktClassInfo* treeItemClass = nullptr;
    const char* iconName = nullptr;
    const char* typeHeaderIconName = nullptr;
    const char* resourceChapters = nullptr;     ///< names, separated by blanks
    void (*resourceCallback)(char*) = nullptr;  ///< for the text of the first chapter
    const ktModuleHandle* module = nullptr;     ///< holds the icons and the chapters
};

/// A declaration that stands in a list from Register until its end. The application walks the list at start-up.
template <class Info>
class ktNodeDescriptor {
public:
    /// The descriptor registered last.
    static constinit inline ktNodeDescriptor* TheInfoList = nullptr;

    ktNodeDescriptor() = default;
    virtual ~ktNodeDescriptor() { Unlink(); }
    ktNodeDescriptor(const ktNodeDescriptor&) = delete;
    ktNodeDescriptor& operator=(const ktNodeDescriptor&) = delete;

    virtual void GetInfo(Info& info) = 0;

    void Register() {
        Unlink();
        next_ = std::exchange(TheInfoList, this);
    }
    ktNodeDescriptor* getNext() const { return next_; }

private:
    void Unlink() {
        ktNodeDescriptor** link = &TheInfoList;
        while (*link && *link != this) link = &(*link)->next_;
        if (*link) *link = next_;
    }

    ktNodeDescriptor* next_ = nullptr;
};

using ktProjectNodeInfoClass = ktNodeDescriptor<ktProjectNodeInfo>;
using ktProjectNodeViewInfoClass = ktNodeDescriptor<ktProjectNodeViewInfo>;
