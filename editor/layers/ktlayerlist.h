#pragma once

#include "editor/layers/ktlayer.h"

class ktPhysicalLayer;

/// The layers of one kind that a root document shares with its sub-documents. Indices count from 1; an operation with
/// one out of range does nothing.
class ktLayerList : public ktAppObject {
    KT_DECLARE_CLASS(ktLayerList)
public:
    static ktLayerColour GetDefaultColour(int i);

    const char* GetTypeName() const override { return "layer list"; }

    const std::vector<std::unique_ptr<ktLayer>>& GetLayers() const { return layers_; }
    int GetNumLayers() const { return static_cast<int>(layers_.size()); }
    ktLayer* GetLayer(int i) const { return ktElementAt(layers_, i); }
    /// 0 when it is absent.
    int GetLayerIndex(const ktLayer* layer) const { return ktIndexIn(layers_, layer); }

    /// The layer gets a name and a colour, where it has none.
    ktLayer* InsertLayer(int i, std::unique_ptr<ktLayer> layer);
    ktLayer* AddLayer(std::unique_ptr<ktLayer> layer) { return InsertLayer(GetNumLayers() + 1, std::move(layer)); }
    /// The last layer stays, and so does one that the document uses.
    void RemoveLayer(int i);
    /// For a document that is being emptied.
    void RemoveAllLayers();
    ktLayer* DuplicateLayer(int i);
    void MoveLayer(int from, int to);

    KTString GetChildPath(const ktAppObject& child) const override;
    void OnEvent(ktEvent& event, int datum) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

protected:
    void OnPublish() override;
    virtual bool IsInUse(const ktLayer& layer) const = 0;

private:
    KTString FirstFreeName(const ktLayer& layer) const;

    std::vector<std::unique_ptr<ktLayer>> layers_;
};

/// The stack of materials, layer 1 at the bottom.
class ktPhysicalLayerList : public ktLayerList {
    KT_DECLARE_CLASS(ktPhysicalLayerList)
public:
    ktPhysicalLayer* GetLayer(int i) const;
    double GetTotalThickness() const;
    /// By the refractive index at 1.55 um and 25 Celsius. Null and -1 for an empty list.
    ktPhysicalLayer* GetHighestIndexLayer() const { return GetLayer(GetHighestIndexLayerIndex()); }
    int GetHighestIndexLayerIndex() const;

protected:
    void OnPublish() override;
    bool IsInUse(const ktLayer& layer) const override;
};

/// The layers that objects lie on.
class ktObjectLayerList : public ktLayerList {
    KT_DECLARE_CLASS(ktObjectLayerList)
public:
    ktObjectLayer* GetLayer(int i) const { return static_cast<ktObjectLayer*>(ktLayerList::GetLayer(i)); }

protected:
    void OnPublish() override;
    bool IsInUse(const ktLayer& layer) const override;
};
