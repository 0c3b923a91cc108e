#pragma once

// A structure document with boxes, polygons and references, for tests and benchmarks of what all layout documents
// share.

#include "editor/document/ktdevice.h"
#include "editor/nodes/kteditornode.h"
#include "editor/placed/ktdeviceref.h"
#include "editor/placed/ktplacedshape.h"

class StatementRunner;

/// A rectangle on an object layer.
class TestBox : public ktAppPlacedShapeObject {
    KT_DECLARE_CLASS(TestBox)
public:
    int GetNumArrayAxes() const override { return 2; }
    double GetSignedDistance(const ktPlanPoint& point) const override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;
    void OnPaste(ktDevice& document) override { SetObjectLayer(document.GetObjectLayer(GetObjectLayerIndex())); }
};

class TestPolygon : public ktEditablePolygon {
    KT_DECLARE_CLASS(TestPolygon)
};

class TestReference : public ktDeviceRef {
    KT_DECLARE_CLASS(TestReference)
public:
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;
};

/// Publishes addbox(layer, z, x, sizez, sizex) and addreference(index).
class TestDocument : public ktDevice {
    KT_DECLARE_CLASS(TestDocument)
public:
    TestDocument() { CreateDefaultContents(); }
    ~TestDocument() override { NotifyDeleting(); }

    bool HasPhysicalLayers() const override { return true; }
    bool HasConstraints() const override { return true; }
    bool CanPasteObject(const ktAppObject& object, KTString& reason) const override;
    const ktSubDeviceKind* GetSubDeviceKind() const override;

    int GetVersionMinor() const override { return kFormatMinor; }
    bool WriteContent(FBuff& out) override { return WriteDeviceContent(out); }
    bool ReadContent(TextBlock& in) override { return ReadDeviceContent(in, in.getMinorVer()); }

protected:
    void OnPublish() override;
};

class TestDocumentNode : public ktEditorNode {
    KT_DECLARE_CLASS(TestDocumentNode)
public:
    TestDocumentNode() { SetDevice(std::make_unique<TestDocument>()); }

    /// Registers the type, adds such a node to the project `p` and names it `n`; its document is `n.device`.
    static TestDocumentNode& AddTo(StatementRunner& program);
};
