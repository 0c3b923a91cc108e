#pragma once

// Lengths are in um; the origin is the lower left corner of the window. First the wavelength, then the question:
// indices, permittivities and all checksums but kSumDesign hold for the wavelength set last.

#include <functional>
#include <memory>
#include <vector>

#include "common/files/sfhandler.h"
#include "wx/wglib/guides/textblockholder.h"
#include "wx/wglib/guides/wgbcpars.h"
#include "wx/wglib/guides/wggrid.h"
#include "wx/wglib/guides/wgrefs.h"
#include "wx/wglib/guides/wgregion.h"
#include "wx/wglib/guides/wgrixmap.h"

template <class T>
class Array2d;
class wgEVlist;
struct WeightType;

/// What every cross-section of a waveguide node offers, whatever its kind.
class WGuide : public ktNodeObject {
    KT_DECLARE_CLASS(WGuide)
public:
    enum Kind : int { kNoKind = 0, kRectangular = 1, kFibre = 2, kGeneral = 4 };
    static constexpr int kNumCalcObjects = 3;

    ~WGuide() override;
    WGuide(const WGuide&) = delete;
    WGuide& operator=(const WGuide&) = delete;

    virtual int GetKind() const { return kNoKind; }

    /// Evaluates the materials as their file has them now, or had them when the run in progress first asked.
    virtual void SetWavelength(double wavelength, Materbase* database);
    /// Holds the database and hands it to the mode list.
    void SetMaterbase(Materbase* database);

    virtual void GetSize(double& width, double& height) const;
    virtual void GetPMLWidths(double& left, double& right, double& bottom, double& top) const;
    /// Left, right, bottom and top; a fibre has one.
    virtual std::vector<const wgBCpars*> GetWalls() const { return {}; }
    /// Whether every loss is 0.
    virtual bool IsReal() const;
    virtual bool AllIsotropic() const;

    /// Of a wgCheckSumKind. All but kSumDesign are empty while an error is pending or no wavelength is set.
    CheckSum getCheckSum(int kind) const;
    /// Geometry and regions, for the kinds 1 to 3.
    virtual void AppendStructure(CheckSum& /*sum*/, int /*kind*/) const {}

    /// False, with the reason in `error`, when an expression cannot be evaluated. Ask before making a copy of
    /// constants.
    virtual bool CheckFormulas() const;
    /// False, with the reason in `error`, for an empty slice, a window without area, or a size below 0 or not finite.
    bool CheckSizes() const;

    /// The relative permittivity at a point; vacuum where there is no material.
    void GetRix(CStensor& out, double x, double y, wgGetRixWorkSp& workSpace) const {
        if (workSpace.guide != this || workSpace.state != state) [[unlikely]]
            workSpace = {this, state, NewRixMap()};
        workSpace.map->Eps(x, y, out);
    }
    virtual std::unique_ptr<wgRixMap> NewRixMap() const;
    /// The real or imaginary index of a component (1 to 3) at the nodes; with `subsample` the mean of nine points.
    void SampleRixGrid(Array2d<float>& out, const wgGrid& grid, bool imaginary, int component, bool subsample) const;

    /// Turns this copy of `a` into a blend of `a` and `b`. Guides that do not agree are an error and change nothing.
    virtual void SetToWeighted(const WGuide& a, const WGuide& b, const WeightType& weight, bool = false);
    /// Looks up the slab nodes that a record named by their paths.
    virtual void ResolveSlabs() {}
    virtual void Clear();

    /// `matFile`, which may be null, is the name of the database file as the node keeps it.
    virtual bool ReadTB(TextBlock& block, KTString* matFile = nullptr) = 0;
    virtual bool WriteTB(TextBlock& block, const KTString* matFile = nullptr) const = 0;

    /// Takes the modes along.
    void OnCopy(const ktNodeObject& source, ktNodeObjCopyList& list) override;
    /// Becomes a clone of a guide of the same class, with the parameters of its mode list but without its modes.
    /// Without a name space the clone is made of constants.
    void CloneWithoutModes(const WGuide& source, ktNameSpace* ns = kNoNameSpace);
    wgRef<WGuide> NewCloneWithoutModes(ktNameSpace* ns = kNoNameSpace) const;

    /// The stages 1 to kNumCalcObjects of the mode list. Updating them in order solves the modes if the list is set to
    /// do so by itself.
    Updatable* GetCalcObject(int i);

    /// Makes work spaces and cursors prepare themselves again.
    void RenewState();
    void OnEvent(ktEvent& event, int datum) override;
    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

    /// Keeps the state files of the mode list and the engines.
    SFHandler sfHandler;
    wgMaterbaseRef materbase;
    /// Never null.
    std::unique_ptr<wgEVlist> evlist;
    ktParameter<double> temp = kTemperatureNotSet;  ///< degrees Celsius
    double lambda = 0;                              ///< as set last
    /// In copies that show how modes disperse: beside this wavelength (um), indices follow the group indices that
    /// materials give. 0 in all other guides.
    double dispersionCentre = 0;
    int state = 0;  ///< differs after every change, and between guides
    bool polishMode = false;
    int analDerivs = 0;
    TextBlockHolder kept;

protected:
    /// The constructor of each kind ends with SetMaterbase(nullptr), which gives the list the solver of that kind.
    WGuide();

    virtual bool AllRegions(const std::function<bool(const wgRegion&)>& test) const = 0;
    virtual bool HasValidSizes() const = 0;
    /// What messages call the guide.
    KTString GetLabel() const;

    void OnDeclareChildren() override;
    void OnPublish() override;

private:
    bool copiesModes_ = true;
};

/// A guide in a rectangular window, with a condition on each side.
class wgBoxedGuide : public WGuide {
public:
    void GetPMLWidths(double& left, double& right, double& bottom, double& top) const override;
    std::vector<const wgBCpars*> GetWalls() const override { return {&lhsbc, &rhsbc, &botbc, &topbc}; }
    void OnCopy(const ktNodeObject& source, ktNodeObjCopyList& list) override;

    wgBCpars lhsbc{wgBCpars::kMetal};
    wgBCpars rhsbc{wgBCpars::kMetal};
    wgBCpars topbc{wgBCpars::kMetal};
    wgBCpars botbc{wgBCpars::kMetal};

protected:
    void OnPublish() override;
    void WriteWalls(TextBlock& block) const;
    void ReadWalls(TextBlock& block);
};

/// A fibre's one condition goes to all four, as METAL unless it is a magnetic wall.
void wgGetGuideBCs(wgBCpars& left, wgBCpars& right, wgBCpars& bottom, wgBCpars& top, const WGuide& guide);
