#include "wx/tdtw/gratings/gratingdefnode.h"

#include "common/files/ktpaths.h"
#include "common/records/recordline.h"
#include "ui/projects/ktproject.h"
#include "wx/tdtw/models/modelblocks.h"
#include "wx/tdtw/models/waveguidelookup.h"
#include "wx/wglib/guides/gratingreference.h"

KT_IMPLEMENT_CLASS(GratingDefNode, ktProjectNode)

namespace {

constexpr TBlockSig kSignature = {"clgratingnode", 1, 0};
constexpr ktRecordLine kRwgName("rwgName", &GratingDefNode::rwgName);
constexpr ktRecordLine kSwgName("swgName", &GratingDefNode::swgName);

}  // namespace

GratingDefNode::GratingDefNode() {
    gratingSet.onChange = [this] {
        RefreshView(false);
        RaiseModified();
    };
    gratingSet.getFolder = [this] {
        const ktProject* project = getRootProject();
        return project ? sPathOnly(project->getFilename()) : KTString();
    };
}

void GratingDefNode::SetParam(KTCommandElt& element, const char* value, const char* path) {
    ktProjectNode::SetParam(element, value, path);
    gratingSet.AnnounceChange();
}

void GratingDefNode::OnPublish() {
    PublishVar("rwgname", rwgName, "name of an rwg");
    PublishVar("", gratingSet, "");
    ktProjectNode::OnPublish();
}

void GratingDefNode::OnAncestryChanged() {
    gratingSet.GetNameSpace()->setParent(GetNameSpace());
    ktProjectNode::OnAncestryChanged();
}

bool GratingDefNode::ReadTB(TextBlock& block) {
    if (!block.CheckStartRead(kSignature)) return false;
    ClearNodes();
    if (!ktReadQuotedLine(block, rwgName, getClassName(), kRwgName.Comment()) ||
        !ktReadQuotedLine(block, swgName, getClassName(), kSwgName.Comment()))
        return false;
    TextBlock setBlock;
    if (!setBlock.LoadBlock(block)) return RefuseShortBlock(block);
    if (!gratingSet.ReadTB(setBlock)) return false;
    CreateChildNodes(block);
    return true;
}

bool GratingDefNode::WriteTB(TextBlock& block) {
    block.StartWrite(kSignature, getName());
    const bool written = WriteLines(block, *this, kRwgName, kSwgName) &&
                         AppendModelBlock(block, gratingSet, getName().Chars()) && WriteChildNodes(block);
    block.EndWrite();
    return written;
}

GratingDef* FindGratingProfile(TextView reference, const ktProjectNode* start) {
    const auto parsed = ParseGratingReference(reference);
    if (!parsed) return nullptr;
    auto* node = static_cast<GratingDefNode*>(
        FindNodeObjectOfKind(start, parsed->setName, GratingDefNode::getStaticClassInfo()));
    return node ? node->gratingSet.GetProfile(parsed->profile) : nullptr;
}
