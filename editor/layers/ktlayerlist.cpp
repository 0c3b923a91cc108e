#include "editor/layers/ktlayerlist.h"

#include <algorithm>

#include "common/commands/callchecks.h"
#include "common/text/ascii.h"
#include "common/text/numbertext.h"
#include "editor/document/ktdevice.h"
#include "editor/layers/ktmasklayer.h"
#include "editor/layers/ktmateriallayers.h"
#include "editor/objects/ktcopymap.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktLayerList, ktAppObject)
KT_IMPLEMENT_CLASS(ktPhysicalLayerList, ktLayerList)
KT_IMPLEMENT_CLASS(ktObjectLayerList, ktLayerList)

ktLayerColour ktLayerList::GetDefaultColour(int i) {
    constexpr ktLayerColour kColours[] = {{176, 196, 222}, {143, 188, 143}, {240, 200, 120}, {205, 133, 133},
                                          {170, 150, 210}, {120, 190, 200}, {220, 220, 140}, {190, 190, 190}};
    return kColours[std::max(i - 1, 0) % std::size(kColours)];
}

namespace {

/// The default colour of the place, or else the next one that no layer of the document has.
ktLayerColour ChooseColour(const ktDevice* document, int i) {
    const auto isTaken = [&](const ktLayerList* list, const ktLayerColour& colour) {
        return list &&
               std::ranges::any_of(list->GetLayers(), [&](const auto& each) { return each->GetColour() == colour; });
    };
    constexpr int kNumColours = 8;
    for (int k = i; document && k < i + kNumColours; ++k)
        if (const ktLayerColour colour = ktLayerList::GetDefaultColour(k);
            !isTaken(document->GetPhysicalLayerList(), colour) && !isTaken(document->GetObjectLayerList(), colour))
            return colour;
    return ktLayerList::GetDefaultColour(i);
}

}  // namespace

KTString ktLayerList::FirstFreeName(const ktLayer& layer) const {
    KTString stem = layer.GetTypeName();
    stem[0] = ToAsciiUpper(stem[0]);
    for (int number = 1;; ++number) {
        const KTString name = stem + " " + numtoA(number);
        if (std::ranges::find(layers_, name, &ktLayer::GetName) == layers_.end()) return name;
    }
}

ktLayer* ktLayerList::InsertLayer(int i, std::unique_ptr<ktLayer> layer) {
    if (i < 1 || i > GetNumLayers() + 1) return nullptr;
    if (layer->GetName().Empty()) layer->SetName(FirstFreeName(*layer));
    if (!layer->HasColour()) layer->SetColour(ChooseColour(GetDevice(), i));
    const ktChange change(*this);
    ktLayer& inserted = **layers_.insert(layers_.begin() + i - 1, std::move(layer));
    Adopt(inserted);
    NotifyChildInserted(inserted);
    return &inserted;
}

void ktLayerList::RemoveLayer(int i) {
    ktLayer* layer = GetLayer(i);
    if (!layer || GetNumLayers() == 1 || IsInUse(*layer)) return;
    const ktChange change(*this);
    ktRemoveFrom(layers_, *layer);
}

void ktLayerList::RemoveAllLayers() {
    const ktChange change(*this);
    while (!layers_.empty()) ktRemoveFrom(layers_, *layers_.back());
}

ktLayer* ktLayerList::DuplicateLayer(int i) {
    const ktLayer* original = GetLayer(i);
    if (!original) return nullptr;
    ktCopyMap map;
    std::unique_ptr<ktLayer> copy = ktCopyOf(*original, map);
    copy->SetName("Copy of " + original->GetName());
    return InsertLayer(i + 1, std::move(copy));
}

void ktLayerList::MoveLayer(int from, int to) {
    ktLayer* layer = GetLayer(from);
    if (!layer || !GetLayer(to)) return;
    const ktChange ofList(*this), ofLayer(*layer);
    for (const int step = to > from ? 1 : -1; from != to; from += step) {
        layers_[from - 1].swap(layers_[from - 1 + step]);
        layer->GetEventNode().RaiseEvent(step > 0 ? KTEVT_MOVED_UP : KTEVT_MOVED_DOWN, layer);
    }
}

KTString ktLayerList::GetChildPath(const ktAppObject& child) const {
    const int index = ktIndexIn(layers_, &child);
    const KTString path = GetPath();
    return index > 0 && !path.Empty() ? path + ".layers[" + numtoA(index) + "]" : KTString("");
}

void ktLayerList::OnEvent(ktEvent& event, int datum) {
    for (const auto& layer : layers_) layer->OnEvent(event, datum);
}

void ktLayerList::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppObject::CopyFrom(source, map);
    RemoveAllLayers();
    for (const auto& layer : static_cast<const ktLayerList&>(source).layers_)
        Adopt(*layers_.emplace_back(ktCopyOf(*layer, map, this)));
}

void ktLayerList::OnPublish() {
    ktAppObject::OnPublish();
    const auto has = [this](int i) { return ktCheckIndex("layer", i, GetNumLayers()); };
    const auto remove = [=, this](int i) {
        if (!has(i)) return;
        if (GetNumLayers() == 1) ktRefuseCall("the last layer stays");
        if (IsInUse(*GetLayer(i))) ktRefuseCall(ktFormat("layer %d (%s) is in use", i, GetLayer(i)->GetName().Chars()));
        if (!error) RemoveLayer(i);
    };
    const auto duplicate = [=, this](int i) { return has(i) ? DuplicateLayer(i) : nullptr; };
    const auto move = [=, this](int from, int to) {
        if (has(from) && has(to)) MoveLayer(from, to);
    };
    PublishList("layers", layers_, "the layers");
    PublishCommand("removelayer", remove, "( index ): remove a layer that is not in use");
    PublishCommand("duplicatelayer", duplicate, "( index ): insert a copy of a layer after it");
    PublishCommand("movelayer", move, "( index, newindex ): move a layer within the list");
}

// ktPhysicalLayerList

ktPhysicalLayer* ktPhysicalLayerList::GetLayer(int i) const {
    return static_cast<ktPhysicalLayer*>(ktLayerList::GetLayer(i));
}

double ktPhysicalLayerList::GetTotalThickness() const {
    return GetNumLayers() > 0 ? GetLayer(GetNumLayers())->GetTopY() : 0;
}

int ktPhysicalLayerList::GetHighestIndexLayerIndex() const {
    int best = GetNumLayers() > 0 ? 1 : -1;
    double highest = 0;
    for (int i = 1; i <= GetNumLayers(); ++i)
        if (const double index = GetLayer(i)->material.GetIndex(1.55, 25); index > highest) best = i, highest = index;
    return best;
}

bool ktPhysicalLayerList::IsInUse(const ktLayer& layer) const {
    return GetDevice() && GetDevice()->UsesPhysicalLayer(static_cast<const ktPhysicalLayer&>(layer));
}

void ktPhysicalLayerList::OnPublish() {
    ktLayerList::OnPublish();
    PublishCommand(
        "addlayer", [this] { return AddLayer(std::make_unique<ktPhysicalLayer>()); }, "(): add a layer on top");
    PublishCommand(
        "insertlayer",
        [this](int i) {
            const bool fits = ktCheckArgument("index", i, {1.0, GetNumLayers() + 1.0});
            return fits ? InsertLayer(i, std::make_unique<ktPhysicalLayer>()) : nullptr;
        },
        "( index ): insert a layer at the specified index");
}

// ktObjectLayerList

bool ktObjectLayerList::IsInUse(const ktLayer& layer) const {
    return GetDevice() && GetDevice()->UsesObjectLayer(static_cast<const ktObjectLayer&>(layer));
}

void ktObjectLayerList::OnPublish() {
    ktLayerList::OnPublish();
    if (!GetDevice() || !GetDevice()->HasPhysicalLayers()) return;
    PublishCommand(
        "addmasklayer", [this] { return AddLayer(std::make_unique<ktMaskLayer>()); }, "(): add a mask layer");
    PublishCommand(
        "add3dobjectlayer", [this] { return AddLayer(std::make_unique<ktObject3DLayer>()); },
        "(): add a 3D object layer");
}
