#include "wx/wglib/guides/wgslabwg.h"

#include "common/numbers/constants.h"
#include "wx/wglib/guides/layerlist.h"
#include "wx/wglib/guides/wgclipboard.h"

KT_IMPLEMENT_CLASS(wgSlabWG, ktNodeObject)

namespace {

constexpr TBlockSig kSignature{"slabwg", 1, 0};
constexpr char kTemplate[] = R"(begin <slabwg(1.0)>
  -1000 // temperature[C] (-1000=default)
  1 0 0 // bottom: type(1=METAL,2=MAGWALL,3=PERIODIC,4=TRANSPARENT,5=IMPEDANCE) impedance pml[um]
  1 0 0 // top
  1 // size[um] "material" mx my nr11 nr22 nr33 alphaCM11 alphaCM22 alphaCM33 cfseg cornerp T ex ey "flags"
end
)";

constexpr char kOutOfRange[] = "out of range";

}  // namespace

void wgSlabWG::SetWavelength(double wavelength, Materbase* database, double temperature, double dispersionCentre) {
    if (error) return;
    if (!(wavelength > 0)) return error.set("wavelength was <=0");
    lambda = wavelength;
    k0 = physics::kTwoPi / wavelength;
    materbase = database;
    if (temp.GetValue() != kTemperatureNotSet) temperature = temp.GetValue();
    for (wgLayer& layer : layers) layer.SetWavelength(wavelength, database, temperature, dispersionCentre);
}

double wgSlabWG::GetThickness() const {
    return wgLayers::TotalSize(layers);
}

CheckSum wgSlabWG::getCheckSum(int kind) const {
    const bool withWalls = kind == kSumRealWithWalls || kind == kSumLossyWithWalls;
    const int regionKind = !withWalls ? kind : kind == kSumRealWithWalls ? kSumReal : kSumLossy;

    CheckSum sum;
    if (kind == kSumDesign) sum.Append(temp.GetValue());
    for (const wgLayer& layer : layers) {
        sum.Append(layer.size.GetValue());
        layer.AppendCheckSum(sum, regionKind);
    }
    if (withWalls) {
        sum.Append(botbc.getCheckSum());
        sum.Append(topbc.getCheckSum());
    }
    return sum;
}

bool wgSlabWG::CheckFormulas(TextView owner) const {
    return temp.CheckEvaluates("temp", owner) && wgLayers::CheckFormulas(layers, owner);
}

// Copies and records

void wgSlabWG::OnCopy(const ktNodeObject& source, ktNodeObjCopyList&) {
    const auto& slab = static_cast<const wgSlabWG&>(source);
    ktNameSpace* ns = GetNameSpace();
    wgLayers::Copy(layers, slab.layers, ns);
    botbc.CopyFrom(ns, slab.botbc);
    topbc.CopyFrom(ns, slab.topbc);
    temp.CopyFrom(ns, slab.temp);
    lambda = slab.lambda;
    k0 = slab.k0;
    materbase = slab.materbase;
    kept.CopyTextOf(slab.kept);
}

wgSlabRef wgSlabWG::NewCopy(ktNameSpace* ns) const {
    const wgSlabRef copy = wgSlabRef::New();
    copy->CloneFrom(*this, nullptr, ns);
    return copy;
}

bool wgSlabWG::ReadTB(TextBlock& block) {
    if (!block.CheckStartRead(kSignature)) return false;
    ktNameSpace* ns = GetNameSpace();
    wgRecord::ReadLine(block, std::tie(temp), ns);
    wgRecord::SettleTemperature(temp);
    wgRecord::ReadPart(block, botbc, ns);
    wgRecord::ReadPart(block, topbc, ns);
    wgLayers::Read(block, layers, ns);
    block.EndRead();
    *kept.Ensure() = block;
    return !error;
}

bool wgSlabWG::WriteTB(TextBlock& block) const {
    wgRecord::StartWrite(block, kSignature, kept, kTemplate);
    wgRecord::WriteLine(block, std::tie(temp));
    block.WriteLine(botbc.GetItems());
    block.WriteLine(topbc.GetItems());
    wgLayers::Write(block, layers);
    block.EndWrite();
    return !error;
}

// Commands

void wgSlabWG::InsertLayerCommand(int position) {
    const int last = layers.size() + 1;
    if (position < 1 || position > last) return error.set("%s: %d is not from 1 to %d\n", kOutOfRange, position, last);
    layers.insert(position, wgLayer());
    wgAnnounceChange(*this);
}

void wgSlabWG::CopyLayersCommand(const KTCommandArgList& call) {
    const auto positions = wgArgsToPositions(call, layers.size(), kOutOfRange);
    if (!positions) return;
    wgClipBoard.unalloc();
    for (const int position : *positions) {
        auto copy = std::make_unique<wgLayer>();
        copy->CopyFrom(wgClipBoardNameSpace(), layers[position]);
        wgClipBoard.append({.copy = std::move(copy), .source = this});
    }
}

void wgSlabWG::DeleteLayersCommand(const KTCommandArgList& call) {
    const auto positions = wgArgsToPositions(call, layers.size(), kOutOfRange);
    if (!positions) return;
    std::for_each(positions->rbegin(), positions->rend(), [this](int position) { layers.erase(position); });
    wgAnnounceChange(*this);
}

void wgSlabWG::PasteLayersCommand(int position) {
    const int last = layers.size() + 1;
    if (position < 1 || position > last) return error.set("%s: %d is not from 1 to %d\n", kOutOfRange, position, last);
    const auto layerOf = [](const wgClipBoardElt& element) { return dynamic_cast<wgLayer*>(element.copy.get()); };
    if (wgClipBoard.empty() || !std::ranges::all_of(wgClipBoard, layerOf)) return error.set("nothing to paste\n");

    for (const wgClipBoardElt& element : wgClipBoard) {
        layers.insert(position, wgLayer());
        layers[position++].CopyFrom(wgPasteNameSpace(*this), *layerOf(element));
    }
    wgAnnounceChange(*this);
}

void wgSlabWG::SetParam(KTCommandElt& element, const char* value, const char* path) {
    ktNodeObject::SetParam(element, value, path);
    wgAnnounceChange(*this);
}

void wgSlabWG::OnPublish() {
    if (IsAskedFor("layers"))
        for (wgLayer& layer : layers) layer.JoinDocument(*this);
    botbc.JoinDocument(*this);
    topbc.JoinDocument(*this);

    PublishList("layers", layers, "layers, from the bottom up", kWritable, "insertlayer", "deletelayers");
    PublishVar("botbc", botbc, "bottom boundary condition");
    PublishVar("topbc", topbc, "top boundary condition");

    const auto cut = [this](const KTCommandArgList& call) {
        CopyLayersCommand(call);
        DeleteLayersCommand(call);
    };
    PublishFunction("insertlayer", &wgSlabWG::InsertLayerCommand, "(posn): insert new layer");
    PublishFunction("copylayers", &wgSlabWG::CopyLayersCommand, "(pos1,pos2,...): copy selected layers to clipboard");
    PublishFunction("cutlayers", cut, "(pos1,pos2,...): cut selected layers to clipboard");
    PublishFunction("deletelayers", &wgSlabWG::DeleteLayersCommand, "(pos1,pos2,...): delete selected layers");
    PublishFunction("pastelayers", &wgSlabWG::PasteLayersCommand, "(posn): paste layers at posn");
}
