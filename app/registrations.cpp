// What the program is made of, as far as the framework must be told.

#include <vector>

#include "app/editorproject.h"
#include "app/vqapp.h"
#include "common/materials/materb.h"
#include "ui/projects/ktnodetypes.h"
#include "ui/toolkit/pictures.h"

namespace {

/// Classes are given by name, so that a line can name one that this build does not have.
struct NodeType {
    const char* className;
    const char* typeName;
    TBlockSig signature;
    std::vector<TBlockSig> aliases{};
    const char* suffix = "";
    std::vector<const char*> parents{};
    const char* viewClass = "";
    const char* treeItemClass = "ktTNView";
    const char* icon;
    ktModuleHandle iconModule = ktCoreDLLInstanceHandle;
};

/// The order is that of the menus and tools which add nodes: a new type goes to the end.
std::vector<NodeType> NodeTypes() {
    return {
        // Without a block type no file can create a second manager; without a tree item class it is the tree's root.
        {.className = "ktProjectManager",
         .typeName = "Projects",
         .signature = {"", 1, 0},
         .treeItemClass = "",
         .icon = "tree"},
        {.className = "vqEditorProject",
         .typeName = "Project",
         .signature = vqEditorProject::kSignature,
         .aliases = {vqEditorProject::kOldSignature},
         .suffix = "prj",
         .parents = {"ktProjectManager"},
         .icon = "IDI_project"},
        {.className = "ktVariablesNode",
         .typeName = "Variables",
         .signature = {"ktVariablesNode", 1, 0},
         .parents = {"vqEditorProject"},
         .viewClass = "ktVariablesNodeView",
         .icon = "variables"},
        {.className = "ktNotesNode",
         .typeName = "Notes",
         .signature = {"notesTB", 1, 0},
         .parents = {"vqEditorProject", "VqBB"},
         .viewClass = "ktNotesNodeView",
         .icon = "notes"},
        {.className = "ktScriptNode",
         .typeName = "Script",
         .signature = {"scriptTB", 1, 0},
         .parents = {"vqEditorProject"},
         .viewClass = "VqScriptNodeView",
         .icon = "script"},
    };
}

/// Those of the classes that exist, and a null behind them.
std::vector<const ktClassInfo*> FindClasses(const std::vector<const char*>& names) {
    std::vector<const ktClassInfo*> classes;
    for (const char* name : names)
        if (const ktClassInfo* found = FindClass(name)) classes.push_back(found);
    classes.push_back(nullptr);
    return classes;
}

}  // namespace

void VqApp::RegisterNodeTypes() {
    for (const NodeType& type : NodeTypes()) {
        const ktClassInfo* nodeClass = FindClass(type.className);
        if (!nodeClass) {
            warnfn("failure in registering node type \"%s\"\n", type.className);
            continue;
        }
        AddMetaDataEntry(nodeClass, FindClasses(type.parents).data(), FindClass(type.viewClass),
                         FindClass(type.treeItemClass), type.signature, type.typeName, 0, type.suffix,
                         ktGetIcon(type.icon, type.iconModule), wxIcon());
        for (const TBlockSig& alias : type.aliases) AddMetaDataAlias(nodeClass, alias);
    }
}

MaterB* VqNewMater(const char* name) {
    return new MaterB(name);
}
