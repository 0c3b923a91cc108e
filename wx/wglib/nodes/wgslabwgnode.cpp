#include "wx/wglib/nodes/wgslabwgnode.h"

#include "common/commands/ktcommand.h"
#include "wx/wglib/guides/wgclipboard.h"
#include "wx/wglib/guides/wgrecord.h"
#include "wx/wglib/nodes/materialfile.h"

KT_IMPLEMENT_CLASS(wgSlabWGNode, wgProjectNode)

namespace {

constexpr TBlockSig kSignature{"slabwgNode", 1, 1};

}  // namespace

wgSlabWGNode::wgSlabWGNode() : slab_(wgSlabRef::New()) {
    SetupAppObj(nullptr, &slab_->getEventNode());
    slab_->setOwnerNode(this);
    wgListenForNewFolders(getEventNode());
}

wgSlabWGNode::~wgSlabWGNode() {
    // Slices that use the slab keep it as a local one.
    slab_->getEventNode().RaiseEvent(KTEVT_OBJDELETING, slab_.getPtr());
    slab_->setOwnerNode(nullptr);
}

void wgSlabWGNode::SetMaterbaseFile(const KTString& fileName) {
    const wgMaterbaseRef database = wgOpenNodeMaterbase(*this, fileName);
    if (error) return;
    slab_->SetMaterbase(database);
    matFile = fileName;
}

bool wgSlabWGNode::ReadTB(TextBlock& block) {
    if (!block.CheckStartRead(kSignature, false)) return false;
    if (!block.IsVersion(kSignature.major, 0, kSignature.minor)) {
        return ktRefuseLine("wgSlabWGNode version (%d,%d) not supported\n", block.getMajorVer(), block.getMinorVer());
    }
    const ktOlderRecord age(!block.IsVersion(kSignature));
    ClearNodes();

    const wgRecord::FaultWatch faults;
    // The slab's own record has the temperature too; where they differ, the node's counts.
    std::optional<ktParameter<double>> temperature;
    if (block.VersionAtLeast(1, 1)) {
        wgRecord::ReadLineWith(block, [&](KTString& line) {
            ktParameter<double> given;
            if (!ktRecordField::Take(matFile, line) || !ktRecordField::Take(given, line, GetNameSpace())) return false;
            temperature = given;
            return true;
        });
    }
    TextBlock slabBlock;
    if (!wgRecord::NextBlock(block, slabBlock) || !slab_->ReadTB(slabBlock) || faults.SeesAny()) return false;
    if (temperature) slab_->temp = *temperature;
    CreateChildNodes(block);
    return true;
}

bool wgSlabWGNode::WriteTB(TextBlock& block) {
    block.StartWrite(kSignature, getName());
    wgRecord::WriteLine(block, std::tie(matFile, slab_->temp));
    TextBlock slabBlock;
    slab_->WriteTB(slabBlock);
    block.Append(slabBlock);
    const bool written = WriteChildNodes(block);
    block.EndWrite();
    return written;
}

void wgSlabWGNode::Prepare() {
    slab_->SetMaterbase(wgOpenNodeMaterbase(*this, matFile));
    wgDowngradeError();
    wgProjectNode::Prepare();
}

bool wgSlabWGNode::Copy() {
    if (!wgProjectNode::Copy()) return false;
    wgCopySlabToClipBoard(*slab_, *slab_);
    return true;
}

/// Slices that used the slab of the node that was cut have kept it. It becomes the node's again, unless it has changed
/// since it was copied.
void wgSlabWGNode::OnPaste() {
    auto* kept = wgClipBoard.size() == 1 ? dynamic_cast<wgSlabWG*>(wgClipBoard[1].original.get()) : nullptr;
    if (!kept || kept->getOwnerNode() || kept->GetNameSpace() != GetNameSpace()) return;
    TextBlock present, copied;
    if (!kept->WriteTB(present) || !slab_->WriteTB(copied) || present.Text() != copied.Text()) return;
    const wgSlabRef pasted = slab_;
    pasted->setOwnerNode(nullptr);
    slab_ = wgSlabRef(kept);
    slab_->SetMaterbase(pasted->materbase);
    SetupAppObj(&pasted->getEventNode(), &slab_->getEventNode());
    slab_->setOwnerNode(this);
}

void wgSlabWGNode::OnEvent(ktEvent& event, int datum) {
    wgProjectNode::OnEvent(event, datum);
    if (!wgIsNewFolder(event, *this)) return;
    if (const wgMaterbaseRef found = wgFollowMaterialFile(event, *this, matFile, slab_->materbase))
        slab_->SetMaterbase(found);
}

void wgSlabWGNode::OnPublish() {
    const auto setDatabase = [this](const std::optional<KTString>& fileName) {
        SetMaterbaseFile(fileName.value_or(""));
        wgAnnounceChange(*slab_);
    };
    PublishVar("", *slab_, "");
    wgPublishTemperature(*this, "temp", slab_->temp);
    PublishFunction("setmaterbase", setDatabase,
                    "(matfname): set material database (no filename unsets current matbase)");
    wgProjectNode::OnPublish();
}

void wgSlabWGNode::SetParam(KTCommandElt& element, const char* value, const char* path) {
    wgProjectNode::SetParam(element, value, path);
    wgAnnounceChange(*slab_);
}

wgSlabWG* wgFindProjectSlab(TextView path, const ktProjectNode* node) {
    const ktProjectNode* found = node ? node->FindNode(path, nullptr, wgSlabWGNode::getStaticClassInfo()) : nullptr;
    return found ? static_cast<const wgSlabWGNode*>(found)->GetSlab() : nullptr;
}
