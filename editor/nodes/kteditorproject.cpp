#include "editor/nodes/kteditorproject.h"

#include "common/errors/kterror.h"
#include "ui/projects/ktprojman.h"
#include "ui/projects/nodeclipboard.h"

KT_IMPLEMENT_CLASS(ktEditorProject, ktProject)

bool ktEditorProject::ReadTB(TextBlock& block) {
    if (block.IsType(GetOldBlockType())) block.setType(GetSignature().type);
    if (!block.CheckStartRead(GetSignature())) return false;
    ClearNodes();
    CreateChildNodes(block);
    block.EndRead();
    return !ktHasFailedBeyondSyntax();
}

bool ktEditorProject::WriteTB(TextBlock& block) {
    block.StartWrite(GetSignature(), getName());
    const bool written = WriteChildNodes(block);
    block.EndWrite();
    return written;
}

bool ktEditorProject::ReadChild(TextBlock& block) {
    ktProjectManager* manager = ktProjectManager::getProjectManager();
    auto node = manager ? manager->CreateNodeForTextBlock(ktGetBlockSignature(block)) : nullptr;
    if (!node) {
        ktReportUnknownNodeType(block);
        return false;
    }
    if (FindChild(block.getName())) {
        SyntaxErr("Project node with name \"%s\" already exists\n", block.getName());
        return false;
    }
    if (ReadAndAdd(std::move(node), block)) return true;

    SyntaxErr("Failed to load project node \"%s\"\n", block.getName());
    if (ktHasFailedBeyondSyntax() && error.code != kErrorUserAbort) error.display();
    return false;
}

bool ktEditorProject::ReadAndAdd(std::unique_ptr<ktProjectNode> node, TextBlock& block) {
    const KTString name = block.getName();
    node->setParent(this);
    if (!node->ReadTB(block) || error) return false;
    node->setName(name);
    return AddNode(std::move(node)) != nullptr;
}
