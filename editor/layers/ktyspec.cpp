#include "editor/layers/ktyspec.h"

#include "common/commands/callchecks.h"
#include "common/commands/statement.h"
#include "common/records/recordline.h"
#include "editor/document/ktdevice.h"
#include "editor/layers/ktmateriallayers.h"
#include "editor/objects/diffscript.h"
#include "editor/objects/ktcopymap.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktVerticalSpec, ktAppObject)
KT_IMPLEMENT_CLASS(ktYSpec, ktVerticalSpec)
KT_IMPLEMENT_CLASS(ktTopSpec, ktVerticalSpec)
KT_IMPLEMENT_CLASS(ktBottomSpec, ktVerticalSpec)
KT_IMPLEMENT_CLASS(ktEtchStopSpec, ktVerticalSpec)

struct ktVerticalSpec::Lines {
    struct Fields {
        int type, layer;
        ktParameter<double> y, depth;
    };
    static constexpr ktRecordLine kPlain{"", &Fields::type, &Fields::layer, &Fields::y};
    static constexpr ktRecordLine kWithDepth{"", &Fields::type, &Fields::layer, &Fields::y, &Fields::depth};
};

void ktVerticalSpec::SetSpecType(int type) {
    if (type < 1 || type > form_.numTypes) return;
    const ktChange change(*this);
    type_ = type;
    if (type < form_.firstLayerType || type > form_.lastLayerType) layer_ = nullptr;
}

void ktVerticalSpec::SetLayer(ktPhysicalLayer* layer) {
    const ktChange change(*this);
    layer_ = layer;
}

void ktVerticalSpec::SetLayer(int index) {
    ktPhysicalLayer* layer = GetLayerList() ? GetLayerList()->GetLayer(index) : nullptr;
    if (layer || index == 0) SetLayer(layer);
}

int ktVerticalSpec::GetLayerIndex() const {
    return GetLayerList() ? GetLayerList()->GetLayerIndex(layer_) : 0;
}

void ktVerticalSpec::SetY(double y) {
    const ktChange change(*this);
    y_ = y;
}

void ktVerticalSpec::SetDepth(double depth) {
    const ktChange change(*this);
    depth_ = depth;
}

void ktVerticalSpec::SetParameters(const ktParameter<double>& y, const ktParameter<double>& depth) {
    const ktChange change(*this);
    y_.CopyFrom(GetNameSpace(), y);
    depth_.CopyFrom(GetNameSpace(), depth);
}

ktPhysicalLayerList* ktVerticalSpec::GetLayerList() const {
    return GetDevice() ? GetDevice()->GetPhysicalLayerList() : nullptr;
}

double ktVerticalSpec::GetTopOfDevice() const {
    return GetDevice() ? GetDevice()->GetTotalThickness() : 0;
}

void ktVerticalSpec::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppObject::CopyFrom(source, map);
    const auto& spec = static_cast<const ktVerticalSpec&>(source);
    type_ = spec.type_;
    layer_ = map.IsForClipboard() ? nullptr : map.Map(spec.layer_);
    y_.CopyFrom(GetNameSpace(), spec.y_);
    depth_.CopyFrom(GetNameSpace(), spec.depth_);
}

KTString ktVerticalSpec::GetDiffScript(ktAppObject& edited, const ktCopyMap&) {
    const auto& wanted = static_cast<const ktVerticalSpec&>(edited);
    KTString script = "";
    if (wanted.type_ != type_) script += ktScriptLine(Call(GetPath(), "set" + form_.stem + "spec", wanted.type_));
    if (wanted.type_ != type_ || wanted.GetLayerIndex() != GetLayerIndex())
        script += ktScriptLine(Call(GetPath(), "set" + form_.stem + "layer", wanted.GetLayerIndex()));
    return script;
}

KTString ktVerticalSpec::FieldNames() const {
    return Trimmed(form_.stem + "spec " + form_.stem + "layer " + form_.yName + " " + form_.depthName);
}

bool ktVerticalSpec::WriteContent(FBuff& out) {
    const Lines::Fields fields{type_, GetLayerIndex(), y_, depth_};
    return form_.depthName.Empty() ? Lines::kPlain.WithComment(FieldNames()).Write(out, fields)
                                   : Lines::kWithDepth.WithComment(FieldNames()).Write(out, fields);
}

bool ktVerticalSpec::ReadContent(TextBlock& in) {
    Lines::Fields fields{.type = 0, .layer = 0, .y = 0.0, .depth = depth_};
    if (!(form_.depthName.Empty() ? Lines::kPlain.Read(in, fields, GetNameSpace())
                                  : Lines::kWithDepth.Read(in, fields, GetNameSpace())))
        return ktRefuseLine("Invalid y-position parameters: %s   required format: %s\n", in.getLastLine(),
                            FieldNames().Chars());
    SetSpecType(fields.type);
    layer_ = GetLayerList() ? GetLayerList()->GetLayer(fields.layer) : nullptr;
    y_ = std::move(fields.y);
    depth_ = std::move(fields.depth);
    return true;
}

// Without the base's members, which are those of its owner.
void ktVerticalSpec::OnPublish() {
    PublishVar(form_.yName, y_, "y-coordinate in " + ktMicronsString + ", where it is given as a number");
    if (!form_.depthName.Empty())
        PublishVar(form_.depthName, depth_, "depth below the top boundary in " + ktMicronsString);
    const auto setType = [this](int type) {
        if (ktCheckArgument("spec", type, {1.0, static_cast<double>(form_.numTypes)})) SetSpecType(type);
    };
    const auto setLayer = [this](int index) {
        if (index == 0 || ktCheckIndex("layer", index, GetLayerList() ? GetLayerList()->GetNumLayers() : 0))
            SetLayer(index);
    };
    PublishCommand("set" + form_.stem + "spec", setType, "( spec ): set how the y-position is given");
    PublishCommand("set" + form_.stem + "layer", setLayer,
                   "( index ): set the physical layer that gives the y-position, 0 for none");
}

// The four kinds

ktYSpec::ktYSpec(const KTString& name, KTString description)
    : ktVerticalSpec({name, name + "coordinate", "", kCoordinate, kTopOfLayer, kBottomOfLayer}, kBottomOfDevice, 1),
      description_(std::move(description)) {}

double ktYSpec::GetY() const {
    switch (type_) {
        case kTopOfDevice: return GetTopOfDevice();
        case kTopOfLayer: return layer_ ? layer_->GetTopY() : 0;
        case kCentreOfLayer: return layer_ ? (layer_->GetBottomY() + layer_->GetTopY()) / 2 : 0;
        case kBottomOfLayer: return layer_ ? layer_->GetBottomY() : 0;
        case kCoordinate: return y_;
        default: return 0;
    }
}

void ktYSpec::RebindLayer(const ktPhysicalLayerList& layers) {
    SetLayer(layers.GetLayer(savedLayerIndex_));
}

void ktYSpec::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktVerticalSpec::CopyFrom(source, map);
    const auto& spec = static_cast<const ktYSpec&>(source);
    detached_ = spec.detached_ || map.IsForClipboard();
    savedLayerIndex_ = spec.detached_ ? spec.savedLayerIndex_ : spec.GetLayerIndex();
    if (detached_) layer_ = nullptr;
}

void ktYSpec::OnPublish() {
    ktVerticalSpec::OnPublish();
    PublishCommand("get" + form_.stem + "spec", &ktYSpec::GetSpecType,
                   "(): get how the y-position " + description_ + " is given");
    PublishCommand("get" + form_.stem + "layer", &ktYSpec::GetLayerIndex,
                   "(): get the physical layer that gives the y-position " + description_);
}

double ktTopSpec::GetY() const {
    return type_ == kCoordinate ? y_.GetValue() : layer_ ? layer_->GetTopY() : GetTopOfDevice();
}

double ktBottomSpec::GetY(double top) const {
    return type_ == kDepth ? top - depth_ : type_ == kCoordinate ? y_.GetValue() : layer_ ? layer_->GetBottomY() : 0;
}

double ktEtchStopSpec::GetY(double top) const {
    return type_ == kDepth ? top - depth_ : type_ == kCoordinate ? y_.GetValue() : layer_ ? layer_->GetTopY() : 0;
}
