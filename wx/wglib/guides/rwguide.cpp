// The statements of a rectangular guide are in rwgcommands.cpp, its permittivity map in layermaps.cpp.

#include "wx/wglib/guides/rwguide.h"

#include <cmath>
#include <map>

#include "common/geometry/weighttype.h"
#include "common/text/numbertext.h"
#include "ui/projects/nodeclipboard.h"
#include "wx/wglib/guides/layerlist.h"
#include "wx/wglib/nodes/wgslabwgnode.h"

KT_IMPLEMENT_CLASS(RWGsliceData, KTObject)
KT_IMPLEMENT_CLASS(RWGsliceDataList, KTObject)
KT_IMPLEMENT_CLASS(RWGuide, WGuide)

namespace {

constexpr TBlockSig kSignature{"rwguide", 1, 0};
constexpr char kTemplate[] = R"(begin <rwguide(1.0)>
  "" -1000 // "material database file" temperature[C] (-1000=default)
  1 0 0 // left: type(1=METAL,2=MAGWALL,3=PERIODIC,4=TRANSPARENT,5=IMPEDANCE) impedance pml[um]
  1 0 0 // right
  1 0 0 // top
  1 0 0 // bottom
end
)";

constexpr TBlockSig kSliceSignature{"rwgslice", 1, 0};
// The two lines match the two WriteLine calls in WriteSlice and the two ReadLine calls in
// ReadSlice; change them together.
constexpr char kSliceTemplate[] = R"(begin <rwgslice(1.0)>
  1 0 // width[um] etch[um]
  "" // slab: "" the block below, "local:n" that of slice n, else the path of a slab node
end
)";

/// Heights that differ by less than this share of the window's are the same: an etch that ends on a layer boundary
/// must not leave a sliver of rounding behind.
constexpr double kSameHeight = 1e-12;

// Builds the stack from the bottom: whole layers up to the etched surface, then the top layer's
// material up to the window's height. With layers of 2, 1 and 1 um in a window of 5 um, an etch of
// 2.5 um puts the surface at 2.5, and the result is 2, 0.5 and 2.5 um, the last in the top
// material. The pointers lead into the slab's own list. A slice without layers gives an empty
// stack.
RWGuide::Stack EtchedStack(const RWGsliceData& slice, double height) {
    RWGuide::Stack stack;
    if (!slice.slab || slice.slab->layers.empty()) return stack;
    const List<wgLayer>& layers = slice.slab->layers;
    const double tolerance = kSameHeight * height;
    // A negative etch counts as none, and one deeper than the window removes everything, which
    // leaves a single layer of the top material.
    const double surface = std::max(0.0, height - std::max(0.0, slice.etch.GetValue()));
    const bool isCut = surface < slice.slab->GetThickness() - tolerance;

    double top = 0;
    for (const wgLayer& layer : layers) {
        if (isCut && top >= surface - tolerance) break;
        const double size = layer.size;
        // The top layer is never shortened: what is etched out of it is filled with the same
        // material again. Cutting it would only change its size for the gap to restore.
        const bool holdsSurface = isCut && top + size > surface + tolerance && &layer != &layers.last_cpt();
        stack.push_back({&layer, holdsSurface ? surface - top : size});
        top += stack.back().size;
    }

    if (const double gap = height - top; gap > tolerance) {
        // If the stack is shorter than the list, the top layer is not in it yet and is added to
        // take the gap. Otherwise the last entry is already the top layer and simply grows.
        if (std::ssize(stack) < layers.size()) stack.push_back({&layers.last_cpt(), 0});
        stack.back().size += gap;
    }
    return stack;
}

/// The position (from 1) of the first item of some size that ends at or above `position`, else of the last; 0 for none.
template <class Item>
int FindStretch(const List<Item>& items, const ktParameter<double> Item::*size, double position) {
    // Items of no size, or NaN, are passed over. For sizes 1, 0 and 2, position 1 gives item 1,
    // 1.5 gives item 3, a negative position gives item 1, and 9 gives item 3.
    int found = 0;
    double end = 0;
    for (int n = 1; n <= items.size() && (found == 0 || end < position); ++n) {
        const double extent = items[n].*size;
        if (!(extent > 0)) continue;
        end += extent;
        found = n;
    }
    return found;
}

// Blending

const List<wgLayer>& LayersOf(const RWGsliceData& slice) {
    // Static, because the caller gets a reference that must outlive the call.
    static const List<wgLayer> none;
    return slice.slab ? slice.slab->layers : none;
}

/// Null when the guides agree.
const char* ObstacleToBlending(const RWGuide& a, const RWGuide& b) {
    const auto layerCount = [](const RWGsliceData& slice) { return LayersOf(slice).size(); };
    const auto haveSameMaterials = [](const RWGsliceData& p, const RWGsliceData& q) {
        return std::ranges::equal(LayersOf(p), LayersOf(q), {}, &wgLayer::material, &wgLayer::material);
    };
    if (a.slices.size() != b.slices.size()) return "different numbers of slices";
    if (!std::ranges::equal(a.slices, b.slices, {}, layerCount, layerCount)) return "different numbers of layers";
    if (!std::ranges::equal(a.GetWalls(), b.GetWalls(), {}, &wgBCpars::type, &wgBCpars::type))
        return "different boundary conditions";
    if (!std::ranges::equal(a.slices, b.slices, haveSameMaterials)) return "incompatible material profiles";
    return nullptr;
}

// Weight 0 gives a and 1 gives b; from 2 to 4, a weight of 0.25 gives 2.5.
double Blend(double a, double b, double weight) {
    return a + (b - a) * weight;
}

double BlendTemperature(double a, double b, double weight) {
    // The mark for an unset temperature is not a value to interpolate from. If either side has it,
    // the result is that of a, even when only b is set.
    return a == kTemperatureNotSet || b == kTemperatureNotSet ? a : Blend(a, b, weight);
}

void Blend(wgBCpars& out, const wgBCpars& a, const wgBCpars& b, double weight) {
    out.par = Blend(a.par, b.par, weight);
    out.pml = Blend(a.pml, b.pml, weight);
}

// Only the thickness follows the vertical weight; the other properties follow weight.d. The
// material is not written, as the guides were found to agree on it.
void Blend(wgLayer& out, const wgLayer& a, const wgLayer& b, const WeightType& weight) {
    out.size = Blend(a.size, b.size, weight.y);
    out.mx = Blend(a.mx, b.mx, weight.d);
    out.my = Blend(a.my, b.my, weight.d);
    out.T = BlendTemperature(a.T, b.T, weight.d);
    for (int i = 1; i <= 3; ++i) {
        out.nr[i] = Blend(a.nr[i], b.nr[i], weight.d);
        out.alphaCM[i] = Blend(a.alphaCM[i], b.alphaCM[i], weight.d);
    }
}

void Blend(RWGsliceData& out, const RWGsliceData& a, const RWGsliceData& b, const WeightType& weight) {
    out.width = Blend(a.width, b.width, weight.x);
    out.etch = Blend(a.etch, b.etch, weight.y);
    // Width and etch are blended by now; without all three slabs there is nothing more to mix.
    if (!out.slab || !a.slab || !b.slab) return;
    out.slab->temp = BlendTemperature(a.slab->temp, b.slab->temp, weight.d);
    Blend(out.slab->botbc, a.slab->botbc, b.slab->botbc, weight.d);
    Blend(out.slab->topbc, a.slab->topbc, b.slab->topbc, weight.d);
    for (int i = 1; i <= out.slab->layers.size(); ++i)
        Blend(out.slab->layers[i], a.slab->layers[i], b.slab->layers[i], weight);
}

}  // namespace

RWGuide::RWGuide() {
    SetMaterbase(nullptr);
}

// Compares pointers, not contents, and keeps the order of first use: slices with slabs A, B, A
// give A, B. Callers use it to treat a shared slab once. Slices that still wait for ResolveSlabs
// have no slab and are passed over.
std::vector<wgSlabWG*> RWGuide::GetDistinctSlabs() const {
    std::vector<wgSlabWG*> slabs;
    for (const RWGsliceData& slice : slices)
        if (slice.slab && std::ranges::find(slabs, slice.slab.get()) == slabs.end()) slabs.push_back(slice.slab.get());
    return slabs;
}

void RWGuide::SetWavelength(double wavelength, Materbase* database) {
    WGuide::SetWavelength(wavelength, database);
    // Comes after the base class has taken the wavelength; the slabs also get the guide's
    // temperature and dispersion centre.
    for (wgSlabWG* slab : GetDistinctSlabs()) slab->SetWavelength(wavelength, database, temp, dispersionCentre);
}

// Questions

void RWGuide::GetSize(double& width, double& height) const {
    width = height = 0;
    for (const RWGsliceData& slice : slices) {
        width += slice.width.GetValue();
        if (slice.slab) height = std::max(height, slice.slab->GetThickness());
    }
}

void RWGuide::GetPMLWidths(double& left, double& right, double& bottom, double& top) const {
    if (slices.empty()) return WGuide::GetPMLWidths(left, right, bottom, top);
    wgBoxedGuide::GetPMLWidths(left, right, bottom, top);
}

void RWGuide::AppendStructure(CheckSum& sum, int kind) const {
    for (const RWGsliceData& slice : slices) {
        sum.Append(slice.width.GetValue());
        sum.Append(slice.etch.GetValue());
        // An empty checksum stands in for a slab that is not there, so each slice adds the same
        // number of entries.
        sum.Append(slice.slab ? slice.slab->getCheckSum(kind) : CheckSum());
    }
}

bool RWGuide::AllRegions(const std::function<bool(const wgRegion&)>& test) const {
    // Looks at the slabs before etching, so a layer that is etched away is tested too. A guide
    // without slices passes.
    return std::ranges::all_of(slices, [&](auto& slice) { return std::ranges::all_of(LayersOf(slice), test); });
}

bool RWGuide::HasValidSizes() const {
    const auto isValid = [](const RWGsliceData& slice) {
        // The etch only has to be finite, since EtchedStack limits it to the window.
        return wgLayers::IsSize(slice.width) && std::isfinite(slice.etch.GetValue()) && !LayersOf(slice).empty() &&
               wgLayers::HaveValidSizes(LayersOf(slice));
    };
    int i = 1;
    while (i <= slices.size() && isValid(slices[i])) ++i;
    // The loop stops at the first bad slice so that the message can name it. A guide without
    // slices counts as valid here.
    if (i > slices.size()) return true;
    error.set("waveguide has an empty slice or an invalid size: slice %d\n", i);
    return false;
}

bool RWGuide::CheckFormulas() const {
    const KTString label = GetLabel();
    const auto sliceEvaluates = [&](const RWGsliceData& slice) {
        return slice.width.CheckEvaluates("width", label) &&
               wgRecord::CheckItems(std::tie(slice.etch), "etch", label, wgRecord::kZero);
    };
    return WGuide::CheckFormulas() && std::ranges::all_of(slices, sliceEvaluates) &&
           std::ranges::all_of(GetDistinctSlabs(), [&](const wgSlabWG* slab) { return slab->CheckFormulas(label); });
}

std::vector<RWGuide::Stack> RWGuide::GetStacks() const {
    double width, height;
    GetSize(width, height);
    std::vector<Stack> stacks;
    // All slices get the same window height, so a slab of 3 um in a window of 4 um ends in a top
    // layer that is 1 um thicker.
    for (const RWGsliceData& slice : slices) stacks.push_back(EtchedStack(slice, height));
    return stacks;
}

// Copies the slab, drops layers from the top until the count fits the stack, then corrects the top
// layer and all sizes. Take layers A, B, C of 2, 1, 1 um, a window of 5 um and an etch of 4 um:
// the stack is A with 1 um and C with 4 um. The copy loses C, its B is overwritten with C, and the
// sizes become 1 and 4.
void RWGuide::GetSliceSlab(wgSlabWG& out, int slice) const {
    if (slice < 1 || slice > slices.size()) return error.set("slice index out of range\n");
    const RWGsliceData& data = slices[slice];
    if (!data.slab) return out.layers.unalloc();
    out = *data.slab;

    double width, height;
    GetSize(width, height);
    const Stack stack = EtchedStack(data, height);
    while (out.layers.size() > std::ssize(stack)) out.layers.erase(out.layers.size());
    // All but the top one are the slab's own, in their places.
    if (!stack.empty()) out.layers.last_cpt() = *stack.back().layer;
    // Lists count from 1, the stack from 0.
    for (int i = 1; i <= out.layers.size(); ++i) out.layers[i].size = stack[i - 1].size;
}

void RWGuide::LocatePoint(double x, double y, wgRWGCursor& cursor) const {
    // Etching all slices is costly for a call per point, so the stacks are kept in the cursor
    // until it is used with another guide or the state changes. Code that changes slices directly
    // must therefore renew the state, or old stacks are searched.
    if (cursor.guide != this || cursor.state != state) {
        cursor.guide = this;
        cursor.state = state;
        cursor.stacks.alloc(1, slices.size());
        for (int n = 1; n <= slices.size(); ++n) GetSliceSlab(cursor.stacks[n], n);
    }
    // A point outside the window gets the nearest slice and layer, not none.
    cursor.slice = FindStretch(slices, &RWGsliceData::width, x);
    cursor.slab = cursor.slice > 0 ? &cursor.stacks[cursor.slice] : nullptr;
    cursor.layer = cursor.slab ? FindStretch(cursor.slab->layers, &wgLayer::size, y) : 0;
}

// Changes

bool RWGuide::CheckSliceIndex(int n, int last) const {
    if (!error && (n < 1 || n > last)) error.set("slice index out of range: %d is not from 1 to %d\n", n, last);
    return !error;
}

// Starts over instead of dropping single sources, because a slab that one slice gave up may still
// be used by another. The new state makes cursors rebuild their stacks.
void RWGuide::WatchSlabs() {
    getEventNode().RemoveAllSources();
    for (wgSlabWG* slab : GetDistinctSlabs()) ListenAndDelegate(slab);
    RenewState();
}

void RWGuide::InsertSlice(int n, wgSlabWG* slab) {
    // One past the end is allowed, which appends.
    if (!CheckSliceIndex(n, slices.size() + 1)) return;
    slices.insert(n, RWGsliceData());
    slices[n].slab = slab ? wgSlabRef(slab) : wgSlabRef::New();
    ListenAndDelegate(slices[n].slab.get());
    RenewState();
}

void RWGuide::DeleteSlice(int n) {
    if (error) return;
    if (n < 1 || n > slices.size()) return error.set("out of range\n");
    slices.erase(n);
    WatchSlabs();
}

void RWGuide::SetSliceWidth(int n, const ktParameter<double>& width) {
    if (!CheckSliceIndex(n, slices.size())) return;
    slices[n].width = width;
    RenewState();
}

void RWGuide::SetSliceEtch(int n, const ktParameter<double>& etch) {
    if (!CheckSliceIndex(n, slices.size())) return;
    slices[n].etch = etch;
    RenewState();
}

void RWGuide::SetSliceSlab(int n, wgSlabWG* slab) {
    if (!CheckSliceIndex(n, slices.size())) return;
    slices[n].slab = slab ? wgSlabRef(slab) : wgSlabRef::New();
    // GetSlabName would otherwise go on reporting the lost path for as long as the new slab has no
    // layers.
    slices[n].missing = "";
    WatchSlabs();
}

void RWGuide::UnshareSlabs() {
    for (RWGsliceData& slice : slices)
        if (slice.slab) slice.slab = slice.slab->NewCopy(GetNameSpace());
    WatchSlabs();
}

void RWGuide::Clear() {
    WGuide::Clear();
    slices.unalloc();
    WatchSlabs();
}

// Only blends numbers into a structure that is already there: this guide must have the same
// slices, layers, materials and wall types as both others. An error is set otherwise, and nothing
// is changed.
void RWGuide::SetToWeighted(const WGuide& a, const WGuide& b, const WeightType& weight, bool) {
    if (error) return;
    const auto* first = dynamic_cast<const RWGuide*>(&a);
    const auto* last = dynamic_cast<const RWGuide*>(&b);
    const char* obstacle = first && last ? ObstacleToBlending(*first, *last) : "different kinds";
    // Having no obstacle so far means that both casts succeeded, so first is not null. As a and b
    // agree, comparing with a is enough.
    if (!obstacle) obstacle = ObstacleToBlending(*this, *first);
    if (obstacle) return error.set("Cannot create weighted waveguide - %s\n", obstacle);

    // Must come before blending. Slices that share a slab here may get different values, and the
    // last would win; a slab shared with a or b would be overwritten while it is still being read.
    UnshareSlabs();
    for (int n = 1; n <= slices.size(); ++n) Blend(slices[n], first->slices[n], last->slices[n], weight);
    for (const auto wall : {&RWGuide::lhsbc, &RWGuide::rhsbc, &RWGuide::topbc, &RWGuide::botbc})
        Blend(this->*wall, first->*wall, last->*wall, weight.d);
    temp = BlendTemperature(a.temp, b.temp, weight.d);
}

void RWGuide::OnCopy(const ktNodeObject& source, ktNodeObjCopyList& list) {
    wgBoxedGuide::OnCopy(source, list);
    ktNameSpace* ns = GetNameSpace();
    slices.unalloc();
    for (const RWGsliceData& original : static_cast<const RWGuide&>(source).slices) {
        RWGsliceData slice;
        slice.width.CopyFrom(ns, original.width);
        slice.etch.CopyFrom(ns, original.etch);
        slice.missing = original.missing;
        slice.slab.setPtr(original.slab.FindOrCreateCopy(list, ns));
        // Before ResolveSlabs a slice may have a path and no slab; the copy needs that path to
        // look for the slab itself.
        slice.slab.setNodeName(original.slab.getNodeName());
        slices.append(std::move(slice));
    }
    WatchSlabs();
}

// The record

KTString RWGuide::GetSlabName(int n, const ktProjectNode* base) const {
    const RWGsliceData& slice = slices[n];
    // A slab that was not found keeps its path until the user builds another in its place.
    if (!slice.missing.Empty() && LayersOf(slice).empty()) return slice.missing;
    // Not resolved yet: the path is all that is known.
    if (!slice.slab) return slice.slab.getNodeName();
    if (slice.slab->getOwnerNode()) return getProjNodeNameFromObject(slice.slab.get(), base);
    // Finds the first slice with this slab. For slabs A, B, A without nodes the names are "", ""
    // and "local:1". The reference points backwards, as ReadSlice needs it.
    for (int first = 1; first < n; ++first)
        if (slices[first].slab.get() == slice.slab.get()) return ktFormat("local:%d", first);
    return "";
}

// Gives each slice without a slab the one its path names, else the copy it brought, else a new
// one, so that none is left null. Slices that have a slab are not touched, so a second call
// changes no slabs.
void RWGuide::ResolveSlabs() {
    // In another project, a slab of that name is another one.
    const ktProjectNode* project = getOwnerNode() ? getOwnerNode()->getRootProjectNode() : nullptr;
    const bool isWhereItWasCopied = project && ktGetCopiedNode().project.get() == project;
    // Slices that brought copies under the same path get the first of them, and so share a slab
    // again.
    std::map<KTString, wgSlabRef> broughtSlabs;
    for (RWGsliceData& slice : slices) {
        if (slice.slab) continue;
        const KTString path = slice.slab.getNodeName();
        wgSlabWG* found = nullptr;
        // Searches from the guide's own node up through its parents, and the first match wins. A
        // slice that brought a copy skips this unless it is still in the project it was copied
        // from.
        if (isWhereItWasCopied || !slice.brought)
            for (const ktProjectNode* node = getOwnerNode(); node && !found && !path.Empty(); node = node->getParent())
                found = wgFindProjectSlab(path, node);
        if (!found && slice.brought) found = broughtSlabs.try_emplace(path, slice.brought).first->second.get();
        slice.brought = {};
        if (!found && !path.Empty()) {
            wlprintf("slab \"%s\" not found\n", path.Chars());
            // The path is kept so that the next save writes it again, not an empty name.
            slice.missing = path;
        }
        slice.slab = found ? wgSlabRef(found) : wgSlabRef::New();
    }
    WatchSlabs();
}

void RWGuide::WriteSlice(TextBlock& block, int n) const {
    const RWGsliceData& slice = slices[n];
    const KTString slabName = GetSlabName(n, getOwnerNode());

    TextBlock sliceBlock;
    sliceBlock.StartWrite(kSliceSignature, nullptr, kSliceTemplate);
    wgRecord::WriteLine(sliceBlock, std::tie(slice.width, slice.etch));
    wgRecord::WriteLine(sliceBlock, std::tie(slabName));
    // A slab without a name has no other place to be stored. One with a "local:" name is already
    // in the block of the earlier slice, and that of a node goes along only if bringsSlabs is set.
    const bool takesSlab = slabName.Empty() || (bringsSlabs && slice.slab && slice.slab->getOwnerNode());
    if (TextBlock slabBlock; takesSlab && slice.slab && slice.slab->WriteTB(slabBlock)) sliceBlock.Append(slabBlock);
    sliceBlock.EndWrite();
    block.Append(sliceBlock);
}

bool RWGuide::WriteTB(TextBlock& block, const KTString* matFile) const {
    const KTString database = matFile ? *matFile : KTString();
    wgRecord::StartWrite(block, kSignature, kept, kTemplate);
    wgRecord::WriteLine(block, std::tie(database, temp));
    WriteWalls(block);
    for (int n = 1; n <= slices.size(); ++n) WriteSlice(block, n);
    block.EndWrite();
    return !error;
}

// Reads what WriteSlice wrote and appends it. False means the block is of another type or version,
// or its slab could not be read; ReadTB then stops.
bool RWGuide::ReadSlice(TextBlock& block) {
    if (!block.CheckStartRead(kSliceSignature)) return false;
    ktNameSpace* ns = GetNameSpace();
    RWGsliceData slice;
    KTString slabName;
    wgRecord::ReadLine(block, std::tie(slice.width, slice.etch), ns);
    wgRecord::ReadLine(block, std::tie(slabName), ns);

    if (int first = 0; ktScan(slabName, "local:%d", &first) == 1) {
        // Only slices read so far can be meant: while the third is read, "local:1" and "local:2"
        // are valid and "local:3" is not.
        if (first < 1 || first > slices.size()) {
            SyntaxErr("local slab index %d out of range!\n", first);
            return true;
        }
        slice.slab = slices[first].slab;
    } else {
        wgSlabRef slab = wgSlabRef::New();
        slab->SetNameSpace(ns);
        TextBlock nested;
        const bool hasSlab = wgRecord::NextBlock(block, nested);
        if (hasSlab && !slab->ReadTB(nested)) return false;
        // Without a name the nested slab is the slice's own. With a path it is only kept as
        // brought, and the slab stays null until ResolveSlabs decides, so that must follow every
        // reading.
        if (slabName.Empty())
            slice.slab = slab;
        else if (hasSlab)
            slice.brought = slab;
        if (!slabName.Empty()) slice.slab.setNodeName(slabName);
    }
    wgRecord::SkipBlocks(block);
    slices.append(std::move(slice));
    return true;
}

bool RWGuide::ReadTB(TextBlock& block, KTString* matFile) {
    if (!block.CheckStartRead(kSignature)) return false;
    // Comes after the signature check, so a block of the wrong type leaves the guide as it was.
    Clear();
    KTString database;
    // Without matFile the name goes into a local string, as it has to be read to get to the
    // temperature behind it.
    wgRecord::ReadLine(block, std::tie(matFile ? *matFile : database, temp), GetNameSpace());
    wgRecord::SettleTemperature(temp);
    ReadWalls(block);

    // A slice of a later version is not left out: the next save would lose it.
    bool isComplete = true;
    for (TextBlock nested; isComplete && wgRecord::NextBlock(block, nested);) {
        if (nested.IsType(kSliceSignature))
            isComplete = ReadSlice(nested);
        else
            wgRecord::ReportUnexpectedBlock(block, nested);
    }
    block.EndRead();
    *kept.Ensure() = block;
    // Needed after a failure too, since ReadSlice appends without listening. Slabs given by a path
    // join when ResolveSlabs calls this again.
    WatchSlabs();
    return isComplete && !error;
}
