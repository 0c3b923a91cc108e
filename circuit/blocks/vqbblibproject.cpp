/*
 * A project whose children are building blocks, with a version and a foundry name of its own.
 * Loading reads those two lines before the blocks, and turns away known node types that do not
 * belong in a library. Saving first checks the variables of all blocks, so a file is not written
 * with faulty ones. Free functions give the file name and folder of the project that any node
 * belongs to, which blocks use to find their pictures and the database to look up libraries.
 */
#include "circuit/blocks/vqbblibproject.h"

#include "circuit/blocks/libraryrecord.h"
#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbbdatabase.h"
#include "common/commands/callchecks.h"
#include "common/commands/ktcommand.h"
#include "common/files/ktpaths.h"
#include "ui/projects/ktprojman.h"

KT_IMPLEMENT_CLASS(VqBBLibProject, ktEditorProject)

namespace {

KTString ProjectFileOf(const ktProjectNode* node) {
    const ktProject* project = node ? node->getRootProject() : nullptr;
    return project ? project->getFilename() : "";
}

}  // namespace

KTString GetProjectFileNameOnly(const ktProjectNode* node) {
    return sFileNameOnly(ProjectFileOf(node));
}

KTString GetProjectFolder(const ktProjectNode* node) {
    return sPathOnly(ProjectFileOf(node));
}

// An exact match wins even if it comes later: asked for "a.bbl" among "A.bbl" and "a.bbl", this
// returns the second. Without one, the first that differs only in case is returned, or null.
VqBBLibProject* VqBBLibProject::FindAmong(std::span<VqBBLibProject* const> libraries, const KTString& fileName) {
    VqBBLibProject* inOtherCase = nullptr;
    for (VqBBLibProject* library : libraries) {
        const KTString name = GetProjectFileNameOnly(library);
        if (name == fileName) return library;
        if (!inOtherCase && EqualsIgnoringCase(name, fileName)) inOtherCase = library;
    }
    return inOtherCase;
}

bool VqBBLibProject::IsInDatabase() const {
    return dynamic_cast<const VqBBDatabase*>(getParent()) != nullptr;
}

bool VqBBLibProject::SetVersion(double version) {
    if (!VqCheckVersionNumber(version)) return false;
    version_ = version;
    return true;
}

// Blocks

VqBB* VqBBLibProject::GetBB(int i) const {
    // The nodes are indexed from 1 here, and the range is checked before the access. A child that
    // is not a building block also ends in the CodeError and null.
    auto* block = i >= 1 && i <= GetNumBBs() ? dynamic_cast<VqBB*>(getNodes()[i]) : nullptr;
    if (!block) CodeError("VqBBLibProject::GetBB : no such building block", __FILE__, __LINE__);
    return block;
}

VqBB* VqBBLibProject::FindBB(const KTString& name) const {
    return dynamic_cast<VqBB*>(FindChild(name));
}

bool VqBBLibProject::CheckVariables(KTString& message) const {
    for (int i = 1; i <= GetNumBBs(); ++i) {
        const VqBB* block = GetBB(i);
        if (!block) return false;
        // Faults are gathered over all blocks and the heading is put in front at the end, so one
        // message covers them all.
        if (KTString faults; !block->GetVariables().CheckVariables(faults))
            message += "Building block \"" + block->getName() + "\":\n" + faults;
    }
    if (message.Empty()) return true;
    message.Prepend("One or more building block variables is invalid...\n");
    return false;
}

// Loading and saving

bool VqBBLibProject::Create() {
    // Only a folder, with no file name yet; it gives a project that was never saved a folder to
    // start from.
    if (sIsAbsolutePath(VqBBDatabase::GetLibDir())) setFilename(VqBBDatabase::GetLibDir());
    return true;
}

bool VqBBLibProject::ReadTB(TextBlock& block) {
    if (!block.CheckStartRead(kSignature, false)) return false;
    // Blocks before version 1.1 lack both lines, and the members keep their values. A refused line
    // returns before ClearNodes, so the present children survive it.
    if (block.VersionAtLeast(1, 1) &&
        !(VqReadVersionLine(block, *this, version_) && VqReadFlowNameLine(block, *this, "foundry", foundryName_)))
        return false;
    ClearNodes();
    CreateChildNodes(block);
    block.EndRead();
    return !ktHasFailedBeyondSyntax();
}

bool VqBBLibProject::ReadChild(TextBlock& block) {
    const ktProjectManager* manager = ktProjectManager::getProjectManager();
    const ktMetaData* type = manager ? manager->getMetaDataTable().FindMetaDataByBlockType(block.getType()) : nullptr;
    // A type that the manager does not know, or any type when there is no manager, is left to the
    // base class; only a known type that cannot be contained is refused here.
    if (!type || CanContainItem(type->sig)) return ktEditorProject::ReadChild(block);

    const KTString refusal = ktFormat("%s nodes cannot contain %s nodes\n", getClassName(), block.getType());
    SyntaxErr("%s", refusal.Chars());
    error.set("%s", refusal.Chars());  // ends the reading
    return false;
}

bool VqBBLibProject::WriteTB(TextBlock& block) {
    block.StartWrite(kSignature, getName());
    VqWriteVersionLine(block, version_);
    VqWriteFlowNameLine(block, "foundry", foundryName_);
    const bool written = WriteChildNodes(block);
    block.EndWrite();
    return written;
}

bool VqBBLibProject::SaveToFile(const KTString& path) {
    KTString faults;
    // The check comes before anything is written, so a refusal leaves an existing file at that
    // path as it was.
    if (CheckVariables(faults)) return ktEditorProject::SaveToFile(path);
    error.set("Unable to save file.\n%s", faults.Chars());
    return false;
}

void VqBBLibProject::OnPublish() {
    PublishFunction(
        "setversion",
        [this](KTCommandArgList& arguments) {
            if (!ktCheckCount(arguments, 1)) return;
            // The change is announced only if the argument could be converted and the version was
            // accepted.
            if (const double version = arguments[1]; !error && SetVersion(version)) RaisePropChanged(getEventNode());
        },
        "( version ): set bb library version");
    ktEditorProject::OnPublish();
}
