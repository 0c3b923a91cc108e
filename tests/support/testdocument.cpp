#include "support/testdocument.h"

#include "common/text/numbertext.h"
#include "editor/objects/ktcopymap.h"
#include "support/statementrunner.h"
#include "ui/projects/ktprojman.h"

KT_IMPLEMENT_CLASS(TestBox, ktAppPlacedShapeObject)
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
    return std::min(GetSizeZ() / 2 - std::abs(point.x), GetSizeX() / 2 - std::abs(point.y));
}

bool TestBox::WriteContent(FBuff& out) {
    return ktAppPlacedShapeObject::WriteContent(out) && WriteIndex(out, GetObjectLayerIndex());
}

bool TestBox::ReadContent(TextBlock& in) {
    return ktAppPlacedShapeObject::ReadContent(in) &&
           (SetObjectLayer(GetDevice()->GetObjectLayer(ReadIndex(in))), true);
}

bool TestReference::WriteContent(FBuff& out) {
    return ktDeviceRef::WriteContent(out) && WriteIndex(out, GetDevice()->GetSubDeviceIndex(GetSubDevice()));
}

bool TestReference::ReadContent(TextBlock& in) {
    return ktDeviceRef::ReadContent(in) && (SetSubDevice(GetDevice()->GetSubDevice(nullptr, ReadIndex(in))), true);
}

bool TestDocument::CanPasteObject(const ktAppObject& object, KTString& reason) const {
    return dynamic_cast<const TestBox*>(&object) || ktDevice::CanPasteObject(object, reason);
}

KTString TestDocument::GetChildPath(const ktAppObject& child) const {
    const int index = GetSubDeviceIndex(&child);
    return index > 0 ? GetPath() + ".subdevices[" + numtoA(index) + "]" : ktDevice::GetChildPath(child);
}

void TestDocument::ClearContents() {
    subDevices_.clear();
    ktDevice::ClearContents();
}

ktAppObject* TestDocument::AddSubDevice(std::unique_ptr<ktAppObject> document) {
    const ktChange change(*this);
    Adopt(*subDevices_.emplace_back(ktDowncast<ktDevice>(std::move(document))));
    return subDevices_.back().get();
}

void TestDocument::CopySubDevices(const ktDevice& source, ktCopyMap& map) {
    for (const auto& each : static_cast<const TestDocument&>(source).subDevices_) AddSubDevice(each->Copy(map, this));
}

bool TestDocument::ReadSubDevices(TextBlock& in) {
    ObjectList read;
    if (!ReadObjectList(in, read, "SubDevices")) return false;
    for (auto& each : read)
        if (dynamic_cast<ktDevice*>(each.get())) AddSubDevice(std::move(each));
    return true;
}

void TestDocument::OnPublish() {
    ktDevice::OnPublish();
    const auto addBox = [this](int layer, double z, double x, double sizeZ, double sizeX) {
        auto box = std::make_unique<TestBox>();
        box->SetObjectLayer(GetObjectLayer(layer));
        box->SetRotBounds(sizeZ, sizeX, z, x);
        return AddObject(std::move(box));
    };
    const auto addReference = [this](int index) {
        auto reference = std::make_unique<TestReference>();
        reference->SetSubDevice(GetSubDevice(nullptr, index));
        return AddObject(std::move(reference));
    };
    PublishCommand("addbox", addBox, "");
    PublishCommand("addreference", addReference, "");
    PublishCommand(
        "addsubdevice", [this] { return AddSubDevice(std::make_unique<TestDocument>()); }, "");
    PublishList("subdevices", subDevices_, "");
}

TestDocumentNode& TestDocumentNode::AddTo(StatementRunner& program) {
    ktMetaDataTable& types = ktProjectManager::getProjectManager()->getMetaDataTable();
    const ktClassInfo* const parents[] = {ktProject::getStaticClassInfo(), nullptr};
    if (!types.FindMetaDataByClassInfo(getStaticClassInfo()))
        types.AddNode(std::make_unique<ktMetaData>(getStaticClassInfo(), parents, nullptr, FindClass("ktTNView"),
                                                   TBlockSig{"TestDocument", 1, ktDevice::kFormatMinor}, "Test", 0,
                                                   ""));
    program.Do("p.addsubnode(TestDocument,D); Ref& n = p.findnode(D)");
    return program.At<TestDocumentNode>("n");
}
