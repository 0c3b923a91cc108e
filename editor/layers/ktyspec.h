#pragma once

// Heights, given by the stack of physical layers or as numbers. Each is a member of a layer or an object, on which it
// publishes its own members.

#include "common/parameters/ktparameter.h"
#include "editor/objects/ktappobject.h"

class ktPhysicalLayer;
class ktPhysicalLayerList;

/// What the four kinds share: a type, and the layer, the number or the depth that it may use.
class ktVerticalSpec : public ktAppObject {
    KT_DECLARE_CLASS(ktVerticalSpec)
public:
    const char* GetTypeName() const override { return "y-position"; }

    int GetSpecType() const { return type_; }
    /// Drops the layer unless the new type uses one. A type that the kind lacks is ignored.
    void SetSpecType(int type);
    /// Not owned; may be null.
    ktPhysicalLayer* GetLayer() const { return layer_; }
    void SetLayer(ktPhysicalLayer* layer);
    /// From 1; 0 for none.
    void SetLayer(int index);
    int GetLayerIndex() const;
    void SetY(double y);
    void SetDepth(double depth);
    /// With their expressions.
    const ktParameter<double>& GetYParameter() const { return y_; }
    const ktParameter<double>& GetDepthParameter() const { return depth_; }
    void SetParameters(const ktParameter<double>& y, const ktParameter<double>& depth);

    bool IsExpressionFree() const override { return y_.IsValue() && depth_.IsValue(); }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    struct Form {
        KTString stem;  ///< of the commands and of the first two fields of the record
        KTString yName;
        KTString depthName;  ///< empty for a kind without depth
        int numTypes;
        int firstLayerType;
        int lastLayerType;
    };

    ktVerticalSpec(Form form, int type, double y) : form_(std::move(form)), type_(type), y_(y) {}

    void OnPublish() override;
    ktPhysicalLayerList* GetLayerList() const;
    double GetTopOfDevice() const;

    const Form form_;
    int type_;
    ktPhysicalLayer* layer_ = nullptr;
    ktParameter<double> y_;
    ktParameter<double> depth_ = 1.0;

private:
    struct Lines;

    KTString FieldNames() const;
};

/// A height of an instrument.
class ktYSpec : public ktVerticalSpec {
    KT_DECLARE_CLASS(ktYSpec)
public:
    enum Type : int { kTopOfDevice = 1, kBottomOfDevice, kTopOfLayer, kCentreOfLayer, kBottomOfLayer, kCoordinate };

    /// The name, such as "ymax", is part of all that it publishes.
    explicit ktYSpec(const KTString& name = "y", KTString description = "y-position");

    KTString GetName() const override { return form_.stem; }
    const KTString& GetDescription() const { return description_; }
    double GetY() const;

    /// A copy for the clipboard, or one of a detached spec, has no layer but the saved index of it.
    void UpdateLayerIndex() { savedLayerIndex_ = GetLayerIndex(); }
    int GetSavedLayerIndex() const { return savedLayerIndex_; }
    void SetDetached(bool detached) { detached_ = detached; }
    /// Takes the layer at the saved index, or none.
    void RebindLayer(const ktPhysicalLayerList& layers);

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

protected:
    void OnPublish() override;

private:
    KTString description_;
    int savedLayerIndex_ = -1;
    bool detached_ = false;
};

/// The upper boundary of a mask layer.
class ktTopSpec : public ktVerticalSpec {
    KT_DECLARE_CLASS(ktTopSpec)
public:
    enum Type : int { kTopOfLayer = 1, kCoordinate };

    ktTopSpec() : ktVerticalSpec({"top", "topy", "", 2, kTopOfLayer, kTopOfLayer}, kTopOfLayer, 1) {}
    /// Without a layer, the top of the device.
    double GetY() const;
};

/// Where a growth begins.
class ktBottomSpec : public ktVerticalSpec {
    KT_DECLARE_CLASS(ktBottomSpec)
public:
    enum Type : int { kBottomOfLayer = 1, kCoordinate, kDepth };

    ktBottomSpec()
        : ktVerticalSpec({"bottom", "bottomy", "depth", 3, kBottomOfLayer, kBottomOfLayer}, kBottomOfLayer, 0) {}
    /// A depth counts from `top`.
    double GetY(double top) const;
};

/// Where an etch ends.
class ktEtchStopSpec : public ktVerticalSpec {
    KT_DECLARE_CLASS(ktEtchStopSpec)
public:
    enum Type : int { kTopOfLayer = 1, kCoordinate, kDepth };

    ktEtchStopSpec()
        : ktVerticalSpec({"etchstop", "etchstopy", "etchdepth", 3, kTopOfLayer, kTopOfLayer}, kTopOfLayer, 0) {}
    /// A depth counts from `top`.
    double GetY(double top) const;
};
