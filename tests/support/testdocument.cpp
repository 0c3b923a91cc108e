/*
 * Implements a small layout document whose boxes and references can be created by statements and
 * stored in files. Boxes and references save an index after their base content, and on reading
 * look it up in the document that holds them. AddTo makes the node type known to the project
 * manager, then creates a node by statement and returns it.
 */
#include "support/testdocument.h"

#include "common/text/numbertext.h"
#include "editor/objects/ktcopymap.h"
#include "support/statementrunner.h"
#include "ui/projects/ktprojman.h"

KT_IMPLEMENT_CLASS(TestBox, ktAppPlacedShapeObject)
KT_IMPLEMENT_CLASS(TestPolygon, ktEditablePolygon)
KT_IMPLEMENT_CLASS(TestReference, ktDeviceRef)
KT_IMPLEMENT_CLASS(TestDocument, ktDevice)
KT_IMPLEMENT_CLASS(TestDocumentNode, ktEditorNode)

namespace {

bool WriteIndex(FBuff& out, int index) {
    out.Append(numtoA(index) + "\n");
    return true;
}

int ReadIndex(TextBlock& in) {
    return atoI(in.gets());
}

}  // namespace

double TestBox::GetSignedDistance(const ktPlanPoint& point) const {
    // Positive inside, zero on the edge and negative outside, with point.x measured against Z and
    // point.y against X. With sizes Z = 4 and X = 2, the point (1, 0.5) gives min(1, 0.5) = 0.5
    // and (3, 0) gives min(-1, 1) = -1. Beyond a corner it is the larger overshoot of the two
    // axes, not the straight distance.
    return std::min(GetSizeZ() / 2 - std::abs(point.x), GetSizeX() / 2 - std::abs(point.y));
}

bool TestBox::WriteContent(FBuff& out) {
    return ktAppPlacedShapeObject::WriteContent(out) && WriteIndex(out, GetObjectLayerIndex());
}

bool TestBox::ReadContent(TextBlock& in) {
    // Reads in the order of WriteContent: base content first, then the index line. The comma
    // expression makes the result true once the layer is set. The box must already belong to a
    // document, which supplies the layer.
    return ktAppPlacedShapeObject::ReadContent(in) &&
           (SetObjectLayer(GetDevice()->GetObjectLayer(ReadIndex(in))), true);
}

bool TestReference::WriteContent(FBuff& out) {
    // The link is stored as a position among the subdevices, so it depends on their order being
    // the same when it is read.
    return ktDeviceRef::WriteContent(out) && WriteIndex(out, GetDevice()->GetSubDeviceIndex(GetSubDevice()));
}

bool TestReference::ReadContent(TextBlock& in) {
    return ktDeviceRef::ReadContent(in) &&
           (SetSubDevice(GetDevice()->GetSubDevice(TestDocument::getStaticClassInfo(), ReadIndex(in))), true);
}

bool TestDocument::CanPasteObject(const ktAppObject& object, KTString& reason) const {
    // A box is accepted at once and leaves `reason` untouched; other objects are judged by the
    // base class.
    return dynamic_cast<const TestBox*>(&object) || ktDevice::CanPasteObject(object, reason);
}

const ktSubDeviceKind* TestDocument::GetSubDeviceKind() const {
    // Static, because callers receive a pointer that must outlive the call.
    static const ktSubDeviceKind kind{getStaticClassInfo(), "SubDevices",      "subdevices",
                                      "addsubdevice",       "removesubdevice", "duplicatesubdevice"};
    return &kind;
}

void TestDocument::OnPublish() {
    ktDevice::OnPublish();
    const auto addBox = [this](int layer, double z, double x, double sizeZ, double sizeX) {
        auto box = std::make_unique<TestBox>();
        box->SetObjectLayer(GetObjectLayer(layer));
        // The sizes come first here, whereas addbox takes the position first.
        box->SetRotBounds(sizeZ, sizeX, z, x);
        return AddObject(std::move(box));
    };
    const auto addReference = [this](int index) {
        auto reference = std::make_unique<TestReference>();
        reference->SetSubDevice(GetSubDevice(TestDocument::getStaticClassInfo(), index));
        return AddObject(std::move(reference));
    };
    PublishCommand("addbox", addBox, "");
    PublishCommand("addreference", addReference, "");
}

TestDocumentNode& TestDocumentNode::AddTo(StatementRunner& program) {
    ktMetaDataTable& types = ktProjectManager::getProjectManager()->getMetaDataTable();
    const ktClassInfo* const parents[] = {ktProject::getStaticClassInfo(), nullptr};
    // Registers the type once per table, so a second call for the same program just adds another
    // node. The parent list ends with a null pointer.
    if (!types.FindMetaDataByClassInfo(getStaticClassInfo()))
        types.AddNode(std::make_unique<ktMetaData>(getStaticClassInfo(), parents, nullptr, FindClass("ktTNView"),
                                                   TBlockSig{"TestDocument", 1, ktDevice::kFormatMinor}, "Test", 0,
                                                   ""));
    program.Do("p.addsubnode(TestDocument,D); Ref& n = p.findnode(D)");
    return program.At<TestDocumentNode>("n");
}
