// What the application takes in at start-up: chapters of layouts, and node types.

#include <optional>
#include <sstream>

#include "common/errors/kterror.h"
#include "ui/application/ktapp.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/projects/ktprojman.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/wxtext.h"

namespace {

/// Always false, for the caller to return.
bool ShowResourceFault(const KTString& message) {
    // The message goes through "%s" because a percent sign in a chapter or file name would
    // otherwise be read as a format.
    warnfn("%s", message.Chars());
    return false;
}

// Walks the linked list of view descriptors and fills a fresh record for each, so nothing carries
// over from one to the next. The first match wins; a node class without a descriptor gives
// nullopt, which makes its registration fail.
std::optional<ktProjectNodeViewInfo> FindViewInfo(const ktClassInfo* nodeClass) {
    for (auto* descriptor = ktProjectNodeViewInfoClass::TheInfoList; descriptor; descriptor = descriptor->getNext()) {
        ktProjectNodeViewInfo view;
        descriptor->GetInfo(view);
        if (view.nodeClass == nodeClass) return view;
    }
    return std::nullopt;
}

// Splits the names at white space and loads them in order. The callback is for the first chapter
// alone: with "a b", a is loaded with it and b with nullptr. An empty list counts as success; the
// first failure ends the loop, and chapters loaded before it stay loaded.
bool LoadChapters(ktApp& app, const ktProjectNodeViewInfo& view, ktModuleHandle module) {
    std::istringstream names{std::string(TextView(view.resourceChapters))};
    ktResourceTransform transform = view.resourceCallback;
    for (std::string name; names >> name; transform = nullptr)
        if (!app.LoadWXRData(name.c_str(), ktLayoutResourceType, transform, module)) return false;
    return true;
}

// An empty name gives an icon that is not IsOk, which AddMetaDataEntry then leaves out of the tree
// view.
wxIcon LoadIcon(TextView name, ktModuleHandle module) {
    return name.empty() ? wxIcon() : ktGetIcon(name, module);
}

// Joins a node description with the view description of the same class. The layouts are loaded
// before the entry is made, so a type whose chapters fail never reaches the table.
bool RegisterDeclaredType(ktApp& app, ktProjectNodeInfo& node) {
    const std::optional<ktProjectNodeViewInfo> view = FindViewInfo(node.nodeClass);
    if (!view) return false;
    // The view description holds a pointer to the handle, so the handle is read only now, at
    // registration.
    const ktModuleHandle module = view->module ? *view->module : nullptr;
    if (!LoadChapters(app, *view, module)) return false;

    // A node that names no parent is placed under the project itself. This changes the caller's
    // local copy, not the descriptor.
    if (!node.parentClasses[0]) node.parentClasses[0] = ktProject::getStaticClassInfo();
    return app.AddMetaDataEntry(node.nodeClass, node.parentClasses.data(), view->viewClass, view->treeItemClass,
                                node.sig, node.typeName, node.flags, node.suffix, LoadIcon(view->iconName, module),
                                LoadIcon(view->typeHeaderIconName, module));
}

}  // namespace

// Layouts

bool ktApp::LoadWXRData(const char* chapter, const char* type, ktResourceTransform transform, ktModuleHandle module) {
    // The transform works in place on this function's own copy of the text: it may change or
    // shorten it, but has no room to lengthen it.
    std::optional<std::string> text = ktLoadUserResource(chapter, type, module);
    if (!text) return ShowResourceFault(ktFormat("Failed to find resource chapter %s", chapter));
    if (transform) transform(text->data());
    return ktResourceParseData(text->c_str()) ||
           ShowResourceFault(ktFormat("Resource parse error in chapter %s", chapter));
}

// The icons' order settles their places in smallIcons_, so a new one belongs at the end. A load
// that answers true still counts as failed when the global error is set.
bool ktApp::LoadCoreResources() {
    for (const char* icon : {"tree", "info", "error"}) smallIcons_.Add(ktGetIcon(icon, ktCoreDLLInstanceHandle));
    return (ktLoadLayouts(ktCoreDLLInstanceHandle) && !error) ||
           ShowResourceFault("Resource parse error in ktuireswxr or wxKtuCommonWxr");
}

// With `dynamic`, each chapter is the name of a file, and the first that fails ends the call with
// chapters_ still filled. Otherwise LoadWXRData has already reported a failure, and the loop goes
// on unless error is set.
bool ktApp::LoadResources(bool dynamic) {
    if (!LoadCoreResources()) return false;
    for (const appResourceInfo& info : chapters_) {
        if (!dynamic)
            LoadWXRData(info.chapter, info.type, info.transform, nullptr);
        else if (!ktResourceParseFile(info.chapter))
            return ShowResourceFault(ktFormat("Resource parse error in file %s", info.chapter));
        if (error) break;
    }
    chapters_.unalloc();
    return true;
}

// Node types

bool ktApp::AddMetaDataEntry(const ktClassInfo* nodeClass, const ktClassInfo* const* parents,
                             const ktClassInfo* viewClass, const ktClassInfo* treeItemClass, const TBlockSig& sig,
                             const KTString& typeName, long flags, const KTString& suffix, const wxIcon& icon,
                             const wxIcon& typeHeaderIcon) {
    auto entry = std::make_unique<ktMetaDataGUI>(nodeClass, parents, viewClass, treeItemClass, sig, typeName, flags,
                                                 suffix, icon, typeHeaderIcon);
    // The entry must be accepted before the tree view hears of the type, so a refused one leaves
    // no icons behind.
    if (!getProjectManager()->getMetaDataTable().AddNode(std::move(entry))) return false;
    if (!treeViewManager_) return true;
    if (icon.IsOk()) treeViewManager_->AddIcon(typeName, icon);
    // The suffix keeps the two icons of one type apart: type "A" uses the keys "A" and
    // "A_TypeHeader".
    if (typeHeaderIcon.IsOk()) treeViewManager_->AddIcon(typeName + "_TypeHeader", typeHeaderIcon);
    return true;
}

bool ktApp::AddMetaDataEntry(const ktClassInfo* nodeClass, const ktClassInfo* parent1, const ktClassInfo* parent2,
                             const ktClassInfo* viewClass, const ktClassInfo* treeItemClass, const TBlockSig& sig,
                             const KTString& typeName, long flags, const KTString& suffix, const wxIcon& icon,
                             const wxIcon& typeHeaderIcon) {
    // The null ends the list of parents. The array lives only for this call, so the entry must not
    // keep a pointer to it.
    const ktClassInfo* const parents[] = {parent1, parent2, nullptr};
    return AddMetaDataEntry(nodeClass, parents, viewClass, treeItemClass, sig, typeName, flags, suffix, icon,
                            typeHeaderIcon);
}

// Gives a registered class one more signature. The class must have been added before; otherwise
// nothing changes and the answer is false.
bool ktApp::AddMetaDataAlias(const ktClassInfo* nodeClass, const TBlockSig& sig) {
    ktMetaData* entry = getProjectManager()->getMetaDataTable().FindMetaDataByClassInfo(nodeClass);
    if (entry) entry->aliases.append(sig);
    return entry != nullptr;
}

bool ktApp::RegisterProjectNodes() {
    for (auto* descriptor = ktProjectNodeInfoClass::TheInfoList; descriptor; descriptor = descriptor->getNext()) {
        ktProjectNodeInfo node;
        descriptor->GetInfo(node);
        // One bad type does not stop the others: it is reported and the loop goes on, so the
        // answer is true in either case.
        if (!node.nodeClass || !RegisterDeclaredType(*this, node))
            warnfn("failure in registering node type \"%s\"\n", node.nodeClass ? node.nodeClass->name : "");
    }
    return true;
}
