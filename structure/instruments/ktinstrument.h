#pragma once

#include <vector>

#include "editor/layers/ktyspec.h"
#include "editor/placed/ktappplacedobject.h"

/// What sensors, excitors and electrical sources share: a footprint in the plan, and a height or a range of heights.
/// A line lies along its own x and looks along its own z. Change the public fields of any instrument inside a ktChange.
class ktInstrument : public ktAppPlacedObject {
    KT_DECLARE_CLASS(ktInstrument)
public:
    /// Whether the electric or the magnetic field lies parallel to the layers.
    enum LayerPolarisation : int { kTELike = 1, kTMLike };

    // Footprint

    /// By its class. Such an instrument has no size in z.
    bool IsLine() const { return footprint_ == Footprint::kLine; }
    /// A line, or a rectangle whose size in z is 0 at present.
    bool IsFlat() const;
    /// Whether it would stay valid at any angle.
    virtual bool IsRotatable() const;
    double GetSizeZ() const override { return IsLine() ? 0 : sizeZ.GetValue(); }
    double GetSizeX() const override { return sizeX; }
    /// The setters drop the sign of a size.
    void SetSizeZ(double size) override;
    void SetSizeX(double size) override;
    void SetSize2D(double newSizeZ, double newSizeX) override;
    /// The first does nothing unless the instrument is a line, the second nothing if it is one.
    void SetPositionAndSize(double z, double x, double newSizeX);
    void SetPositionAndSize(double z, double x, double newSizeZ, double newSizeX);

    /// Absolute. Leaves both points alone unless the instrument is flat.
    void GetLineEnds(ktPlanPoint& first, ktPlanPoint& second) const;
    /// Where the segment from a to b meets the footprint, as 0, 1 or 2 distances from a.
    int GetLineCrossings(const ktPlanPoint& a, const ktPlanPoint& b, double& first, double& second) const;
    /// Of the directions of the shapes under its position, both ways, the nearest to its angle. False without a shape.
    bool FindAlignAngle(double& angle) const;

    // Height

    bool HasSingleY() const { return height_ == Height::kSingle; }
    /// With a single y, the upper spec gives it and the lower one counts for nothing.
    ktYSpec& GetUpperSpec() { return upper_; }
    ktYSpec& GetLowerSpec() { return lower_; }
    const ktYSpec& GetUpperSpec() const { return upper_; }
    double GetYMax() const { return upper_.GetY(); }
    double GetYMin() const { return (HasSingleY() ? upper_ : lower_).GetY(); }
    /// From the bottom of the layer, which may be null, to its top. Does nothing with a single y.
    void SetYRangeToLayer(ktPhysicalLayer* layer);
    bool UsesPhysicalLayer(const ktPhysicalLayer& layer) const override;

    bool ChecksGeometry() const override { return true; }
    bool IsGeometryValid() const override;
    bool IsExpressionFree() const override;
    std::unique_ptr<ktPlacementSnapshot> SavePlacementSnapshot() override;
    void RestorePlacementSnapshot(const ktPlacementSnapshot& snapshot) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    /// Adds the physical layers that the document lacks.
    void OnPaste(ktDevice& document) override;

    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override { return ReadInstrument(in, RecordForm::kCurrent); }

    ktParameter<double> sizeZ;  ///< um; means nothing in a line
    ktParameter<double> sizeX;  ///< um

protected:
    enum class Footprint { kLine, kRectangle };
    enum class Height { kSingle, kRange };
    /// How a record gives the height. The two older forms hold no sizes: these follow in a line of the derived class.
    enum class RecordForm { kLayerIndex, kTopAndBottom, kCurrent };

    static constexpr const char* kLayerPolarisationHelp =
        "polarisation (1 for electric field parallel to layers, 2 for magnetic field parallel to layers)";

    ktInstrument(Footprint footprint, Height height);

    /// Null in an instrument without one.
    virtual ktParameter<double>* GetWavelength() { return nullptr; }
    /// For readers: replaces one that is not greater than 0, with a message.
    void CheckWavelengthRead();

    /// Invalid geometry is reported, but the instrument is kept, for the user to mend.
    bool ReadInstrument(TextBlock& in, RecordForm form);
    void OnPublish() override;

private:
    friend class ktInstrumentPropEditor;
    struct Snapshot;

    /// Those that count, the upper one first.
    std::vector<ktYSpec*> GetSpecs();
    std::vector<double> CollectAlignAngles() const;
    bool ReadLayerIndex(TextBlock& in);
    bool ReadTopAndBottom(TextBlock& in);
    bool ReadSizesAndSpecs(TextBlock& in);

    const Footprint footprint_;
    const Height height_;
    ktYSpec upper_;
    ktYSpec lower_{"ymin", "of the bottom boundary"};
};
