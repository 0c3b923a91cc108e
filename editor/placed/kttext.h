#pragma once

#include <tuple>

#include "editor/placed/ktappplacedobject.h"

/// A label on a mask layer, drawn with a stroke font.
class ktText : public ktAppPlacedObject {
    KT_DECLARE_CLASS(ktText)
public:
    static constexpr int kLastFont = 3;
    using Strokes = std::vector<std::vector<ktPlanPoint>>;

    const char* GetTypeName() const override { return "text"; }

    /// In local coordinates.
    const Strokes& GetStrokes() const { return Lettering().strokes; }
    ktPlanRect GetBoundingRect() const override { return Lettering().rect; }
    double GetSizeZ() const override { return GetBoundingRect().Width(); }
    double GetSizeX() const override { return GetBoundingRect().Height(); }
    /// By way of the height and the aspect ratio.
    void SetSize2D(double sizeZ, double sizeX) override;

    /// False, and no change, unless that is a mask layer.
    bool SetObjectLayerIndex(int index);

    void OnPaste(ktDevice&) override { SetObjectLayerIndex(GetObjectLayerIndex()); }
    bool IsExpressionFree() const override;
    std::unique_ptr<ktPlacementSnapshot> SavePlacementSnapshot() override;
    void RestorePlacementSnapshot(const ktPlacementSnapshot& snapshot) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    KTString text = "";
    ktParameter<double> height = 1.0;
    ktParameter<double> aspectRatio = 1.0;
    ktParameter<double> lineWidth = 0.05;
    int font = 1;

protected:
    void OnPublish() override;

private:
    struct Snapshot;
    struct Drawn {
        std::tuple<std::string, double, double, int> madeFrom;
        Strokes strokes;
        ktPlanRect rect;
    };
    const Drawn& Lettering() const;

    mutable std::optional<Drawn> drawn_;
};
