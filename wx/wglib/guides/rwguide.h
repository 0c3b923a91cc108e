#pragma once

#include "common/containers/arrays.h"
#include "wx/wglib/guides/wgslabwg.h"
#include "wx/wglib/guides/wguide.h"

class RWGuide;

/// A vertical slice of a rectangular guide: a slab, etched from the top. Copies refer to the same slab.
class RWGsliceData : public wgPart {
    KT_DECLARE_CLASS(RWGsliceData)
public:
    ktParameter<double> width = 1.0;  ///< um
    ktParameter<double> etch;         ///< um, from the top of the window
    /// Until ResolveSlabs it may be the path of a slab node.
    wgSlabRef slab;
    KTString missing;   ///< the path of a slab node that was not found
    wgSlabRef brought;  ///< until ResolveSlabs: a copy of the slab at that path, for other projects

protected:
    void OnPublish() override;
};

/// Slices on the clipboard.
class RWGsliceDataList : public KTObject {
    KT_DECLARE_CLASS(RWGsliceDataList)
public:
    List<RWGsliceData> slices;
};

/// The place that RWGuide::LocatePoint found, and what it prepared for the next point.
struct wgRWGCursor {
    /// Null in an empty guide or slice.
    const wgLayer* GetLayer() const { return slab ? slab->layers.get_ptr(layer) : nullptr; }

    const RWGuide* guide = nullptr;
    int state = 0;
    Array1d<wgSlabWG> stacks;  ///< of the slices 1..n
    int slice = 0;             ///< from 1; 0 in an empty guide
    int layer = 0;
    wgSlabWG* slab = nullptr;  ///< the stack of that slice
};

/// A row of slices from the left. Slices may share a slab, and a slab may be the document of a slab node.
class RWGuide : public wgBoxedGuide {
    KT_DECLARE_CLASS(RWGuide)
public:
    RWGuide();

    int GetKind() const override { return kRectangular; }
    void SetWavelength(double wavelength, Materbase* database) override;
    void GetSize(double& width, double& height) const override;
    void GetPMLWidths(double& left, double& right, double& bottom, double& top) const override;
    void AppendStructure(CheckSum& sum, int kind) const override;
    bool CheckFormulas() const override;
    std::unique_ptr<wgRixMap> NewRixMap() const override;
    void SetToWeighted(const WGuide& a, const WGuide& b, const WeightType& weight, bool = false) override;
    void ResolveSlabs() override;
    void Clear() override;
    bool ReadTB(TextBlock& block, KTString* matFile = nullptr) override;
    bool WriteTB(TextBlock& block, const KTString* matFile = nullptr) const override;
    void OnCopy(const ktNodeObject& source, ktNodeObjCopyList& list) override;

    /// The layers of a slice (from 1) as etched, filled up to the window's height with the top layer's material.
    void GetSliceSlab(wgSlabWG& out, int slice) const;

    /// A layer of such a stack, for those who need not own a copy. Valid until the guide changes.
    struct StackLayer {
        const wgLayer* layer;
        double size;  ///< um, in place of the layer's own
    };
    using Stack = std::vector<StackLayer>;
    /// Of all slices, from the left.
    std::vector<Stack> GetStacks() const;

    /// On a boundary the left slice and the lower layer count.
    void LocatePoint(double x, double y, wgRWGCursor& cursor) const;

    // Positions count from 1. A null slab stands for a new one; any other must come from `new`.
    void InsertSlice(int n, wgSlabWG* slab = nullptr);
    void DeleteSlice(int n);
    void SetSliceWidth(int n, const ktParameter<double>& width);
    void SetSliceEtch(int n, const ktParameter<double>& etch);
    void SetSliceSlab(int n, wgSlabWG* slab);
    /// Gives every slice a slab of its own, so that its layers can be changed alone.
    void UnshareSlabs();

    /// The path of the slab's node from `base`; "local:m" for the slab of the earlier slice m; else empty.
    KTString GetSlabName(int n, const ktProjectNode* base) const;

    List<RWGsliceData> slices;
    /// The record takes copies of the slabs of nodes along.
    bool bringsSlabs = false;

protected:
    bool AllRegions(const std::function<bool(const wgRegion&)>& test) const override;
    bool HasValidSizes() const override;
    void OnPublish() override;

private:
    class Commands;

    bool CheckSliceIndex(int n, int last) const;
    std::vector<wgSlabWG*> GetDistinctSlabs() const;
    /// To be called after the slices or their slabs were exchanged.
    void WatchSlabs();
    bool ReadSlice(TextBlock& block);
    void WriteSlice(TextBlock& block, int n) const;
};
