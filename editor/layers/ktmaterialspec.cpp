#include "editor/layers/ktmaterialspec.h"

#include "common/commands/callchecks.h"
#include "common/commands/statement.h"
#include "common/materials/materbase.h"
#include "common/records/recordline.h"
#include "editor/document/ktdevice.h"
#include "editor/objects/diffscript.h"

KT_IMPLEMENT_CLASS(ktMaterialRef, ktAppObject)
KT_IMPLEMENT_CLASS(ktMaterialSpec, ktAppObject)

namespace {

bool WritePrefixed(FBuff& out, const auto& object, const KTString& prefix, const auto& line) {
    KTString comment = prefix + line.Comment();
    comment.GSub(' ', " " + prefix);
    return line.WithComment(comment).Write(out, object);
}

}  // namespace

// ktMaterialRef

struct ktMaterialRef::Lines {
    static constexpr ktRecordLine kName{"materialname", &ktMaterialRef::name_};
    static constexpr ktRecordLine kComposition{"hasxparam hasyparam xparam yparam", &ktMaterialRef::hasX_,
                                               &ktMaterialRef::hasY_, &ktMaterialRef::x_, &ktMaterialRef::y_};
};

void ktMaterialRef::SetName(const KTString& name) {
    const ktChange change(*this);
    name_ = name;
}

void ktMaterialRef::SetHasXParam(bool has) {
    const ktChange change(*this);
    hasX_ = has;
}

void ktMaterialRef::SetHasYParam(bool has) {
    const ktChange change(*this);
    hasY_ = has;
}

void ktMaterialRef::SetXParam(const ktParameter<double>& x) {
    const ktChange change(*this);
    x_.CopyFrom(GetNameSpace(), x);
}

void ktMaterialRef::SetYParam(const ktParameter<double>& y) {
    const ktChange change(*this);
    y_.CopyFrom(GetNameSpace(), y);
}

void ktMaterialRef::Clear() {
    const ktChange change(*this);
    name_ = "";
    hasX_ = hasY_ = false;
    x_ = y_ = 0.0;
}

void ktMaterialRef::SetMaterial(const MaterB& material) {
    const ktChange change(*this);
    name_ = material.name;
    if (material.UsesMx() && !hasX_) x_ = material.mxDefault;
    if (material.UsesMy() && !hasY_) y_ = material.myDefault;
    hasX_ = material.UsesMx();
    hasY_ = material.UsesMy();
}

const MaterB* ktMaterialRef::FindMaterial(const KTString& name) const {
    const Materbase* database = GetDevice() ? GetDevice()->GetMaterialsDatabase() : nullptr;
    return database ? database->MaterHandle(name, false) : nullptr;
}

bool ktMaterialRef::Matches(const KTString& name, bool hasX, bool hasY, double x, double y) const {
    return name == name_ && hasX == hasX_ && hasY == hasY_ && (!hasX || DoublesAreEqual(x, x_)) &&
           (!hasY || DoublesAreEqual(y, y_));
}

bool ktMaterialRef::Differs(const ktMaterialRef& other) const {
    return name_ != other.name_ || !Lines::kComposition.AreEqual(*this, other);
}

void ktMaterialRef::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppObject::CopyFrom(source, map);
    CopyLines(*this, source, Lines::kName, Lines::kComposition);
}

KTString ktMaterialRef::GetDiffScript(ktAppObject& edited, const ktCopyMap&) {
    const auto& wanted = static_cast<const ktMaterialRef&>(edited);
    if (wanted.name_ == name_) return "";
    // A new name may bring the material's own composition.
    const KTString path = GetPath();
    return ktScriptLine(Call(path, "setname", wanted.name_)) + ktScriptLine(Assign(path, "xparam", wanted.x_)) +
           ktScriptLine(Assign(path, "yparam", wanted.y_));
}

bool ktMaterialRef::WriteLines(FBuff& out, const KTString& prefix) const {
    return WritePrefixed(out, *this, prefix, Lines::kName) && WritePrefixed(out, *this, prefix, Lines::kComposition);
}

bool ktMaterialRef::ReadContent(TextBlock& in) {
    return Lines::kName.Read(in, *this, "material reference") &&
           Lines::kComposition.Read(in, *this, "material reference");
}

void ktMaterialRef::OnPublish() {
    ktAppObject::OnPublish();
    PublishVar("name", name_, "name of the material", kReadOnly);
    PublishVar("xparam", x_, "x composition of the material");
    PublishVar("yparam", y_, "y composition of the material");
    const auto setName = [this](const KTString& name) {
        if (name.Empty()) return Clear();
        const MaterB* found = FindMaterial(name);
        found ? SetMaterial(*found) : SetName(name);
    };
    PublishCommand("setname", setName, "( name ): set the material by its name in the materials database");
}

// ktMaterialSpec

struct ktMaterialSpec::Lines {
    using Spec = ktMaterialSpec;
    static constexpr ktRecordLine kType{"spec", &Spec::type_};
    static constexpr ktRecordLine kScalars{"rix alpha permeability", &Spec::rix, &Spec::alpha, &Spec::permeability};
    static constexpr ktRecordLine kTensor{
        "rixxx rixyy rixzz rixxy rixxz rixyz", &Spec::xx, &Spec::yy, &Spec::zz, &Spec::xy, &Spec::xz, &Spec::yz};
};

ktMaterialSpec::ktMaterialSpec(const char* prefix) : prefix_(prefix) {
    AdoptMember(material, MemberPath::kOwn);
}

ktMaterialSpec& ktMaterialSpec::operator=(const ktMaterialSpec& other) {
    const ktChange change(*this);
    DeepCopyFrom(other);
    return *this;
}

void ktMaterialSpec::SetSpecType(int type) {
    if (type < kIndex || type > kDatabase) return;
    const ktChange change(*this);
    type_ = static_cast<Type>(type);
}

std::array<double, 6> ktMaterialSpec::GetRixTensor() const {
    return {xx, yy, zz, xy, xz, yz};
}

double ktMaterialSpec::GetIndex(double lambda, double temperature) const {
    if (type_ == kIndex) return rix;
    if (type_ == kAnisotropic) return ktMax(xx.GetValue(), yy.GetValue(), zz.GetValue());
    const ErrorSetAside pendingError;
    const MaterB* found = material.FindMaterial(material.GetName());
    const double index = found ? found->nr(material.GetXParam(), material.GetYParam(), lambda, temperature) : 0;
    return error ? (error.reset(), 0) : index;
}

KTString ktMaterialSpec::GetDescription(bool compact) const {
    const auto joined = [](const auto& values) {
        KTString text = "";
        for (const double value : values) text += ktFormat(text.Empty() ? "%.8g" : ", %.8g", value);
        return text;
    };
    if (type_ == kAnisotropic) return compact ? "anisotropic" : joined(GetRixTensor());
    if (type_ == kIndex)
        return ktFormat("RIX %.8g", rix.GetValue()) +
               (compact ? "" : ktFormat(", Alpha %.8g, Permeability %.8g", alpha.GetValue(), permeability.GetValue()));

    std::vector<double> composition;
    if (material.HasXParam()) composition.push_back(material.GetXParam());
    if (material.HasYParam()) composition.push_back(material.GetYParam());
    const KTString name = material.GetName().Empty() ? "undefined" : material.GetName();
    return compact || composition.empty() ? name : name + "(" + joined(composition) + ")";
}

bool ktMaterialSpec::Differs(const ktMaterialSpec& other) const {
    return type_ != other.type_ || !Lines::kScalars.AreEqual(*this, other) || !Lines::kTensor.AreEqual(*this, other) ||
           material.Differs(other.material);
}

bool ktMaterialSpec::IsExpressionFree() const {
    return ktAppObject::IsExpressionFree() && AreExpressionFree(*this, Lines::kScalars, Lines::kTensor);
}

void ktMaterialSpec::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppObject::CopyFrom(source, map);
    CopyLines(*this, source, Lines::kType, Lines::kScalars, Lines::kTensor);
}

KTString ktMaterialSpec::GetDiffScript(ktAppObject& edited, const ktCopyMap& map) {
    KTString script = ktAppObject::GetDiffScript(edited, map);
    if (const Type wanted = static_cast<ktMaterialSpec&>(edited).type_; wanted != type_)
        script += ktScriptLine(Call(GetPath(), "set" + prefix_ + "spec", wanted));
    return script;
}

bool ktMaterialSpec::WriteContent(FBuff& out) {
    return WritePrefixed(out, *this, prefix_, Lines::kType) && WritePrefixed(out, *this, prefix_, Lines::kScalars) &&
           WritePrefixed(out, *this, prefix_, Lines::kTensor) && material.WriteLines(out, prefix_);
}

bool ktMaterialSpec::ReadContent(TextBlock& in) {
    if (!Lines::kType.Read(in, *this, "material")) return false;
    if (type_ < kIndex || type_ > kDatabase) type_ = kIndex;
    return Lines::kScalars.Read(in, *this, "material") && Lines::kTensor.Read(in, *this, "material") &&
           material.ReadContent(in);
}

// Without the base's members, which are those of its owner.
void ktMaterialSpec::OnPublish() {
    PublishVar(prefix_ + "rix", rix, "refractive index");
    PublishVar(prefix_ + "alpha", alpha, "loss in 1/cm");
    PublishVar(prefix_ + "permeability", permeability, "relative permeability");
    for (const auto& [name, element] :
         {std::pair("xx", &xx), {"yy", &yy}, {"zz", &zz}, {"xy", &xy}, {"xz", &xz}, {"yz", &yz}})
        PublishVar(prefix_ + "rix" + name, *element, name + KTString(" element of the refractive index tensor"));
    PublishVar(prefix_ + "material", material, "material of the materials database");
    const auto setType = [this](int type) {
        if (ktCheckArgument("type", type, {kIndex, kDatabase})) SetSpecType(type);
    };
    PublishCommand("set" + prefix_ + "spec", setType,
                   "( type ): 1=refractive index, 2=anisotropic, 3=material of the database");
}
