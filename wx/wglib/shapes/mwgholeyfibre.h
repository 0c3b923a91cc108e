#pragma once

#include "common/containers/list.h"
#include "wx/wglib/shapes/mwgshape.h"

/// Removes, moves or resizes one hole of a holey fibre.
class MWGHoleOverride : public wgPart {
    KT_DECLARE_CLASS(MWGHoleOverride)
public:
    CheckSum getCheckSum() const;

    ktParameter<int> holeindex = -1;
    bool holeremoved = false;
    ktParameter<double> holeradius;  ///< um; 0: not overridden
    ktParameter<double> holeoffsetx;
    ktParameter<double> holeoffsety;

protected:
    void OnPublish() override;
};

/// The holes and the core of a holey fibre in its own coordinates, as plain numbers.
class wgHoleLayout {
public:
    struct Hole {
        PointT<double> latticeCentre;
        PointT<double> centre;
        double radius = 0;
        bool removed = false;
        MWGShape::Outline polygon;  ///< empty for a circle
    };
    enum class Material { kNone, kGlass, kHole };

    Material MaterialAt(const PointT<double>& point) const;

    double claddingRadius = 0;
    std::vector<Hole> holes;  ///< ring by ring from the inside, each anticlockwise from the +x axis
    /// Empty for a solid core. Without a wall the two are equal.
    MWGShape::Outline wall;
    MWGShape::Outline core;
    double coreRadius = 0;  ///< of the circle around the wall
};

/// A round cladding of the shape's material with a hexagonal lattice of holes, around a solid or a hollow core.
/// Its sub-shapes are the cladding, the holes, the core and, with a wall, the core inside that.
class MWGHoleyFibre : public MWGShape {
    KT_DECLARE_CLASS(MWGHoleyFibre)
public:
    static constexpr const char* kKeyword = "HOLEYFIBRE";

    MWGHoleyFibre();

    using MWGShape::Clone;
    std::unique_ptr<MWGShape> Clone(ktNameSpace* ns) const override;
    void CopyFrom(const MWGShape& source, ktNameSpace* ns) override;

    int GetShapeType() const override { return kHoleyFibre; }
    void GetSize(double& width, double& height) const override { width = height = 2 * claddingradius.GetValue(); }
    /// Is refused.
    void SetSize(double width, double height) override;
    double GetArea() const override;
    RectT<double> GetOwnBox() const override;
    RectT<double> GetTurnedBox() const override { return GetOwnBox(); }
    bool Contains(const PointT<double>& point) const override;
    int GetNumSubShapes() const override;
    /// A removed hole and a core that does not exist give three equal points.
    std::vector<Outline> GetOutlines(int segments = kDefaultSegments) const override;
    CheckSum getCheckSum(int kind = kSumDesign) const override;
    bool CheckFormulas(TextView owner) const override;
    bool HasValidSizes() const override;

    wgHoleLayout GetLayout() const;
    /// The holes' material; not evaluated.
    wgRegion GetHoleRegion() const;
    /// The number of the hole, removed or not, at a point of the window; 0 for none.
    int FindHoleAt(const PointT<double>& point, double toleranceX, double toleranceY) const;
    /// In the window, without offsets. False when there is no such hole.
    bool GetHoleCentrePosition(int n, PointT<double>& point) const;

    DStensor holerix = 1.0;
    DStensor holealpha = 0.0;              ///< 1/cm
    ktParameter<double> holeradius = 0.5;  ///< um, as all lengths
    ktParameter<double> latticeperiod = 2.0;
    ktParameter<int> numrings = 3;
    ktParameter<double> claddingradius = 10.0;
    ktParameter<double> boundarydistance;  ///< from the centre to the flat sides of the hollow core; 0: solid
    int holepolygonresolution = 0;         ///< corners of a hole; below 3: a circle
    bool cornerrounding = false;
    int roundingresolution = 6;
    ktParameter<double> roundingdiameter;
    ktParameter<double> hollowcorewallthickness;
    ktParameter<double> hollowcoreroundingdiameter;
    List<MWGHoleOverride> holeoverrides;
    int selectedSub = 0;

protected:
    void OnPublish() override;
    KTString GetOutlineText() const override { return kKeyword; }
    void WriteOwnLines(TextBlock& block) const override;
    void ReadOwnLines(TextBlock& block) override;
};
