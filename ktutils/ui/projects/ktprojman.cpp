#include "ui/projects/ktprojman.h"

#include <algorithm>

#include "common/commands/ktcommand.h"
#include "common/files/ktpaths.h"
#include "common/parameters/ktnamespace.h"
#include "common/process/ktrun.h"
#include "ui/application/warningskept.h"
#include "ui/projects/nodeclipboard.h"
#include "ui/toolkit/busycursor.h"

KT_IMPLEMENT_CLASS(ktProjectManager, ktProject)

namespace {

/// Puts the news of the syntax errors behind what is pending, and their own messages last.
void RecordPartialLoad(const KTString& syntaxMessages) {
    KTString message = error ? KTString(error.chars(true)) + "\n\n" : "";
    message += "Parts of the project could not be loaded due to syntax errors.\nSee the Warnings window for details.";
    if (!syntaxMessages.Empty()) message += "\n\n" + syntaxMessages;
    error.set("%s", message.Chars());
}

}  // namespace

ktProjectManager::ktProjectManager() {
    sm_projectManager = this;
}

ktProjectManager::~ktProjectManager() {
    ClearNodes();  // while the nodes can still look their types up
    if (sm_projectManager == this) sm_projectManager = nullptr;
}

// Node types

bool ktProjectManager::CanContainItem(const TBlockSig& sig) const {
    const ktMetaData* type = nodeTypes_.FindMetaDataByBlockType(sig.type);
    return (type && type->nodeClass->IsKindOf(ktProject::getStaticClassInfo())) || ktProject::CanContainItem(sig);
}

std::unique_ptr<ktProjectNode> ktProjectManager::CreateNodeForTextBlock(const TBlockSig& sig) {
    const ktMetaData* type = nodeTypes_.FindMetaDataByBlockType(sig.type);
    return type ? type->CreateNode() : nullptr;
}

KTString ktProjectManager::GenerateNewName(const KTString& base) {
    static int counter = 0;
    return base + ktFormat(" %d", ++counter);
}

KTString ktProjectManager::getProjectWildcard(bool all) const {
    KTString filters = "", patterns;
    for (const auto& type : nodeTypes_.getMetaData()) {
        if (type->suffix.Empty()) continue;
        filters += "|" + type->FileFilter();
        patterns += (patterns.Empty() ? "*." : ";*.") + type->suffix;
    }
    if (!all) return filters.Del(0, 1);
    return "All application files (" + patterns + ")|" + patterns + filters + "|" + ktAnyFileFilter;
}

KTString ktFindExtensionForFilterIndex(int index, TextView wildcard) {
    constexpr std::string_view kNotOfAnExtension = " *.?";
    KTString extension = "";
    int field = 0;  // descriptions and patterns alternate
    for (const char c : wildcard) {
        if (c == '|')
            ++field;
        else if (field % 2 == 1 && field / 2 == index && kNotOfAnExtension.find(c) == kNotOfAnExtension.npos)
            extension += c;
    }
    return extension;
}

ktProject* ktProjectManager::FindNodeByFilename(ktProjectNode* start, const KTString& filename) {
    if (!start) return nullptr;
    if (auto* project = dynamic_cast<ktProject*>(start); project && EqualsIgnoringCase(project->filename_, filename))
        return project;
    for (ktProjectNode* child : start->getNodes())
        if (ktProject* project = FindNodeByFilename(child, filename)) return project;
    return nullptr;
}

ktProject* ktProjectManager::FindProjectOfFile(const KTString& filename) const {
    for (ktProjectNode* child : getNodes())
        if (auto* project = dynamic_cast<ktProject*>(child); project && project->OwnsFile(filename)) return project;
    return nullptr;
}

bool ktProjectManager::IsFileFree(const KTString& filename, const ktProject* project) const {
    const ktProject* owner = FindProjectOfFile(filename);
    if (!owner || owner == project) return true;
    error.set("%s is the file of the open project \"%s\"\n", filename.Chars(), owner->getName().Chars());
    return false;
}

// Opening

std::unique_ptr<ktProjectNode> ktProjectManager::OnOpenFile(const KTString& filename, const KTString& nodeName) {
    std::optional<FileText> file = FileText::Load(filename);
    if (!file) return nullptr;

    const TextBlock& block = file->projectBlock;
    std::unique_ptr<ktProjectNode> node = CreateNodeForTextBlock(ktGetBlockSignature(block));
    if (!node) {
        error.set("Unrecognised project node type: %s", Excerpt(block.getHeader()).Chars());
        return nullptr;
    }

    const KTString name = nodeName.Empty() ? KTString(block.getName()) : nodeName;
    if (const bool isValid = ktIsNodeNameValid(name); !isValid || FindNode(name)) {
        error.set(isValid ? "An object with name %s already exists.\n" : "invalid name %s.\n", Excerpt(name).Chars());
        error.code = kErrorNotAProject;
        return nullptr;
    }
    node->setName(name);
    if (auto* project = dynamic_cast<ktProject*>(node.get())) project->readAhead_ = std::move(file);
    return node;
}

bool ktProjectManager::ProjectOpen(const KTString& filename, const KTString& nodeName) {
    const ktWarningsKept warnings;
    const RunSignal run;
    const BusyCursor busy;
    if (error) return false;
    if (const ktProject* project = FindProjectOfFile(filename)) {
        error.set("%s is already open as project \"%s\"\n", Excerpt(filename).Chars(), project->getName().Chars());
        return false;
    }

    KTString path = filename;  // the listeners may change the list of recent files that it comes from
    if (ktProject* project = AddProjectOfFile(path, nodeName)) {
        if (LoadAndPrepare(*project, path)) {
            project->NotifyManager(KTEVT_PROJECT_OPENED, &path);
            return true;
        }
        project->getParent()->RemoveNode(project, true);
    }
    if (!error) error.set("Sorry, the file was not successfully loaded.\n");
    return false;
}

ktProject* ktProjectManager::AddProjectOfFile(const KTString& filename, const KTString& nodeName) {
    std::unique_ptr<ktProjectNode> node = OnOpenFile(filename, nodeName);
    RunSignal::Spin();
    if (!node || error) return nullptr;

    auto* project = dynamic_cast<ktProject*>(node.get());
    if (!project) {
        CodeError("You can only open a node of type ktProject", __FILE__, __LINE__);
        return nullptr;
    }
    return OnFindParentForNode(project)->AddNode(std::move(node)) ? project : nullptr;
}

bool ktProjectManager::LoadAndPrepare(ktProject& project, const KTString& filename) {
    if (ktNameSpace* scope = project.GetNameSpace()) scope->PrepareToLoad();
    const bool loaded = project.LoadFromFile(filename);
    project.readAhead_.reset();  // an override may not have used it

    std::optional<KTString> syntaxMessages;
    if (error.code == kErrorSyntax) syntaxMessages = error.chars(true);
    if (!loaded || error) return false;

    project.Prepare();
    if (syntaxMessages) RecordPartialLoad(*syntaxMessages);
    project.setPrepared();
    return true;
}

// Closing

bool ktProjectManager::ProjectClose(ktProject* project) {
    const ktWarningsKept warnings;
    const RunSignal run;
    const BusyCursor busy;
    if (!project || !project->CanEnClose()) return false;

    bool allowed = true;
    project->NotifyManager(KTEVT_PROJECT_CLOSING, &allowed);
    if (!allowed) return false;
    RunSignal::Spin();

    ktProjectNode* parent = project->getParent();
    if (!parent) {
        delete project;
        return true;
    }
    // A project inside another one is a part of that one's file.
    SetRootProjectDirty(parent, true);
    return parent->RemoveNode(project, true);
}

bool ktProjectManager::ProjectCloseAll() {
    const ktWarningsKept warnings;
    const RunSignal run;
    const BusyCursor busy;
    while (ProjectCount() > 0) {
        auto* project = dynamic_cast<ktProject*>(getNodes()[1]);
        if (!project) CodeError("The child of ktProjectManager should be a ktProject!", __FILE__, __LINE__);
        if (!project || !ProjectClose(project)) return false;
    }
    return true;
}

// Commands

void ktProjectManager::OpenCommand(const KTString& filename, const std::optional<KTString>& nodeName) {
    ProjectOpen(filename, nodeName.value_or(""));
}

void ktProjectManager::CloseAllCommand() {
    const auto locked = std::ranges::find_if(getNodes(), &ktProjectNode::IsLocked);
    if (locked != getNodes().end())
        return error.set("\"%s\" cannot be closed while it is in use\n", (*locked)->getName().Chars());
    ProjectCloseAll();
}

void ktProjectManager::OnPublish() {
    PublishTreeCommands("( blocktype,newname )", "(): get the parent");
    PublishFunction("openproject", &ktProjectManager::OpenCommand,
                    "( filename[, nodename] ): open the specified project with the specified node name");
    PublishFunction("closeall", &ktProjectManager::CloseAllCommand, "(): close all projects");
    KTObject::OnPublish();
}
