#include "ui/projects/ktnodetypes.h"

#include <wx/bitmap.h>
#include <wx/icon.h>

#include <algorithm>

#include "common/errors/kterror.h"
#include "ui/projects/ktprojman.h"

namespace {

ktParentClasses CopyParents(const ktClassInfo* const* parents) {
    ktParentClasses copy{};
    for (std::size_t i = 0; parents && i < copy.size() && parents[i]; ++i) copy[i] = parents[i];
    return copy;
}

template <class Predicate>
ktMetaData* FirstOf(const List<std::unique_ptr<ktMetaData>>& entries, Predicate matches) {
    for (const auto& entry : entries)
        if (matches(*entry)) return entry.get();
    return nullptr;
}

/// Below the project manager stand only the types that name it, although it is a project itself.
bool MayStandBelow(const ktMetaData& type, const ktClassInfo& parentClass) {
    const bool inherits = &parentClass != ktProjectManager::getStaticClassInfo();
    return std::ranges::any_of(type.parentClasses, [&](const ktClassInfo* allowed) {
        return allowed == &parentClass || (allowed && inherits && parentClass.IsKindOf(allowed));
    });
}

}  // namespace

ktProjectNodeInfo::ktProjectNodeInfo(const ktClassInfo* nodeClass, const ktClassInfo* const* parents,
                                     const TBlockSig& sig, KTString typeName, long flags, KTString suffix)
    : nodeClass(nodeClass),
      parentClasses(CopyParents(parents)),
      sig(sig),
      typeName(std::move(typeName)),
      flags(flags),
      suffix(std::move(suffix)) {}

// Entries

ktMetaData::ktMetaData(const ktClassInfo* nodeClass, const ktClassInfo* const* parents, const ktClassInfo* viewClass,
                       const ktClassInfo* treeItemClass, const TBlockSig& sig, KTString typeName, long flags,
                       KTString suffix)
    : nodeClass(nodeClass),
      parentClasses(CopyParents(parents)),
      viewClass(viewClass),
      treeItemClass(treeItemClass),
      sig(sig),
      typeName(std::move(typeName)),
      flags(flags),
      suffix(std::move(suffix)) {}

std::unique_ptr<ktProjectNode> ktMetaData::CreateNode() const {
    std::unique_ptr<KTObject> object = nodeClass->CreateObject();
    if (!dynamic_cast<ktProjectNode*>(object.get())) return nullptr;
    return std::unique_ptr<ktProjectNode>(static_cast<ktProjectNode*>(object.release()));
}

KTString ktMetaData::FileFilter() const {
    return typeName + " files (*." + suffix + ")|*." + suffix;
}

struct ktMetaDataGUI::Pictures {
    wxIcon icon;
    wxIcon typeHeaderIcon;
    wxBitmap bitmap;
};

ktMetaDataGUI::ktMetaDataGUI(const ktClassInfo* nodeClass, const ktClassInfo* const* parents,
                             const ktClassInfo* viewClass, const ktClassInfo* treeItemClass, const TBlockSig& sig,
                             KTString typeName, long flags, KTString suffix, const wxIcon& icon,
                             const wxIcon& typeHeaderIcon)
    : ktMetaData(nodeClass, parents, viewClass, treeItemClass, sig, std::move(typeName), flags, std::move(suffix)),
      pictures_(new Pictures{icon, typeHeaderIcon, {}}) {
    if (icon.IsOk()) pictures_->bitmap.CopyFromIcon(icon);
}

ktMetaDataGUI::~ktMetaDataGUI() = default;

const wxIcon& ktMetaDataGUI::getIcon() const {
    return pictures_->icon;
}

const wxIcon& ktMetaDataGUI::getTypeHeaderIcon() const {
    return pictures_->typeHeaderIcon;
}

const wxBitmap& ktMetaDataGUI::getBitmap() const {
    return pictures_->bitmap;
}

// The table

bool ktMetaDataTable::AddNode(std::unique_ptr<ktMetaData> entry) {
    if (!entry->nodeClass) {
        CodeError("a node type needs a node class", __FILE__, __LINE__);
        return false;
    }
    if (const ktMetaData* earlier = FindMetaDataByClass(entry->nodeClass->name)) {
        wlprintf("registration of duplicate node:\n\"%s\"\nignored\n", earlier->typeName.Chars());
        return false;
    }
    entries_.append(std::move(entry));
    return true;
}

ktMetaData* ktMetaDataTable::FindMetaDataByClassInfo(const ktClassInfo* nodeClass) const {
    return FirstOf(entries_, [&](const ktMetaData& type) { return type.nodeClass == nodeClass; });
}

ktMetaData* ktMetaDataTable::FindMetaDataByClass(TextView className) const {
    return FirstOf(entries_, [&](const ktMetaData& type) { return className == type.nodeClass->name; });
}

ktMetaData* ktMetaDataTable::FindMetaDataByName(TextView typeName) const {
    return FirstOf(entries_, [&](const ktMetaData& type) { return type.typeName == typeName; });
}

ktMetaData* ktMetaDataTable::FindMetaDataByBlockType(TextView blockType) const {
    if (blockType.empty()) return nullptr;
    const auto matches = [&](const TBlockSig& sig) { return TextView(sig.type) == blockType; };
    return FirstOf(entries_, [&](const ktMetaData& type) {
        return matches(type.sig) || std::ranges::any_of(type.aliases, matches);
    });
}

ktMetaData* ktMetaDataTable::FindMetaDataBySuffix(TextView suffix) const {
    return FirstOf(entries_, [&](const ktMetaData& type) { return EqualsIgnoringCase(type.suffix, suffix); });
}

long ktMetaDataTable::FindMetaDataFlags(const ktClassInfo* nodeClass) const {
    const ktMetaData* type = FindMetaDataByClassInfo(nodeClass);
    return type ? type->flags : 0;
}

std::vector<ktMetaData*> ktMetaDataTable::FindChildTypes(const ktClassInfo* parentClass) const {
    std::vector<ktMetaData*> types;
    for (const auto& type : entries_)
        if (parentClass && MayStandBelow(*type, *parentClass)) types.push_back(type.get());
    return types;
}

bool ktMetaDataTable::FindChildren(const ktClassInfo* parentClass, List<const ktClassInfo*>& classes) const {
    const int sizeBefore = classes.size();
    for (const ktMetaData* type : FindChildTypes(parentClass))
        if (IndexInList(classes, type->nodeClass) < 0) classes.append(type->nodeClass);
    return classes.size() > sizeBefore;
}

bool ktMetaDataTable::FindChildNames(const ktClassInfo* parentClass, List<const char*>& names) const {
    const std::vector<ktMetaData*> types = FindChildTypes(parentClass);
    for (const ktMetaData* type : types) names.append(type->typeName.Chars());
    return !types.empty();
}
