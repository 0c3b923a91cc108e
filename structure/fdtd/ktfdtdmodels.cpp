/*
 * Holds the values of the Debye, Lorentz, Drude and static models, and turns them into script
 * names, record lines and statements. A pole or a plain model gives ktFDTDModel the names of its
 * values once, and the shared code writes, reads and compares that line. A model with poles adds a
 * list of pole objects, which it creates from a class info and so without knowing their type. In
 * records as in statements, the number of poles comes first, then the poles, then the model's own
 * values.
 */
#include "structure/fdtd/ktfdtdmodels.h"

#include <algorithm>

#include "common/commands/callchecks.h"
#include "common/commands/statement.h"
#include "common/records/recordline.h"
#include "common/text/numbertext.h"
#include "editor/objects/diffscript.h"
#include "editor/objects/ktcopymap.h"

KT_IMPLEMENT_CLASS(ktFDTDDebyePoleParameters, ktAppObject)
KT_IMPLEMENT_CLASS(ktFDTDLorentzPoleParameters, ktAppObject)
KT_IMPLEMENT_CLASS(ktFDTDLorentzStaticGainPoleParameters, ktAppObject)
KT_IMPLEMENT_CLASS(ktFDTDDrudeParameters, ktAppObject)
KT_IMPLEMENT_CLASS(ktFDTDStaticParameters, ktAppObject)
KT_IMPLEMENT_CLASS(ktFDTDDebyeParameters, ktAppObject)
KT_IMPLEMENT_CLASS(ktFDTDLorentzParameters, ktAppObject)
KT_IMPLEMENT_CLASS(ktFDTDLorentzStaticGainParameters, ktAppObject)
KT_IMPLEMENT_CLASS(ktFDTDLorentzDynamicGainParameters, ktAppObject)

namespace {

constexpr char kStaticHelp[] = "static relative permittivity";
constexpr char kInfinityHelp[] = "relative permittivity at infinite frequency";
constexpr char kResonanceHelp[] = "resonant angular frequency in TRad/s";
constexpr char kGetNumPolesHelp[] = "(): get the number of poles";
constexpr ktRecordLine kNumPoles("numpoles", std::identity());

// Pole 3 of a model at "m" is "m.poleparameters[3]".
KTString PolePath(const KTString& modelPath, int i) {
    return modelPath + ".poleparameters[" + numtoA(i) + "]";
}

}  // namespace

// The poles ask for a tolerant comparison in their constructors, while the other models here keep
// the exact one.
KTString ktFDTDModel::GetStatements(const KTString& path, const ktFDTDModel& edited) const {
    return GetAssignments(path, edited, line_, comparison_);
}

// Poles

ktFDTDDebyePoleParameters::ktFDTDDebyePoleParameters()
    : ktFDTDModel("Debye pole", "amplitude relaxationtime", Comparison::kTolerant) {
    // The line given to the base class consists of the names declared here, so a value that is
    // renamed or added has to change in both.
    Declare("amplitude", &amplitude, "amplitude");
    Declare("relaxationtime", &relaxationTime, "Debye relaxation time constant in picoseconds");
}

ktFDTDLorentzPoleParameters::ktFDTDLorentzPoleParameters()
    : ktFDTDModel("Lorentz pole", "amplitude dampingconstant resonantfrequency", Comparison::kTolerant) {
    Declare("amplitude", &amplitude, "amplitude in THz^2");
    Declare("dampingconstant", &dampingConstant, "damping constant in THz");
    Declare("resonantfrequency", &resonantFrequency, kResonanceHelp);
}

ktFDTDLorentzStaticGainPoleParameters::ktFDTDLorentzStaticGainPoleParameters()
    : ktFDTDModel("Lorentz pole", "peakgain decayrate resonantfrequency", Comparison::kTolerant) {
    Declare("peakgain", &peakGain, "peak gain in 1/cm");
    Declare("decayrate", &decayRate, "decay rate in ps");
    Declare("resonantfrequency", &resonantFrequency, kResonanceHelp);
}

// Models without poles

ktFDTDDrudeParameters::ktFDTDDrudeParameters() : ktFDTDModel("Drude", "collisionfrequency plasmafrequency") {
    Declare("collisionfrequency", &collisionFrequency, "collision frequency in THz");
    Declare("plasmafrequency", &plasmaFrequency, "plasma angular frequency in TRad/s");
}

ktFDTDStaticParameters::ktFDTDStaticParameters() : ktFDTDModel("static", "valuestatic") {
    Declare("valuestatic", &valueStatic, kStaticHelp);
}

ktFDTDLorentzStaticGainParameters::ktFDTDLorentzStaticGainParameters() : ktFDTDModel("Lorentz", "gainmultiplier") {
    Declare("gainmultiplier", &gainMultiplier, "gain multiplier");
}

void ktFDTDLorentzStaticGainParameters::OnPublish() {
    ktAppObject::OnPublish();
    // The model keeps no poles, but the command exists so that a script can ask it as it asks the
    // models that have them.
    const auto numPoles = [] { return 0; };
    PublishCommand("getnumpoles", numPoles, kGetNumPolesHelp);
    PublishValues();
}

// Models with poles

ktFDTDPoleModel::ktFDTDPoleModel(const char* subject, const ktClassInfo& poleClass)
    : ktFDTDModel(subject, "valuestatic valueinfinity"), poleClass_(poleClass) {
    // Each value has two names for one member. The record line uses those with "value", which suit
    // a permeability as well.
    Declare("epsilonstatic", &valueStatic, kStaticHelp);
    Declare("epsiloninfinity", &valueInfinity, kInfinityHelp);
    Declare("valuestatic", &valueStatic, kStaticHelp);
    Declare("valueinfinity", &valueInfinity, kInfinityHelp);
    // poleClass_ and poles_ are ready by now, as both are initialised before the constructor's
    // body runs.
    AppendPole();
}

void ktFDTDPoleModel::OnPublish() {
    ktAppObject::OnPublish();
    // The wrapper drops the number that AddPole returns, so the command gives no result.
    const auto addPole = [this] { AddPole(); };
    const auto removePole = [this](int i) {
        // RemovePole keeps the last pole without a word, so the command refuses it first. The
        // removal then depends on `error` being clear after both checks.
        if (ktCheckIndex("pole", i, GetNumPoles()) && GetNumPoles() == 1) ktRefuseCall("the last pole stays");
        if (!error) RemovePole(i);
    };
    PublishCommand("getnumpoles", &ktFDTDPoleModel::GetNumPoles, kGetNumPolesHelp);
    PublishCommand("setnumpoles", &ktFDTDPoleModel::SetNumPoles, "( numpoles ): set the number of poles");
    PublishCommand("addpole", addPole, "(): add a pole");
    PublishCommand("removepole", removePole, "( index ): remove the specified pole");
    PublishList("poleparameters", poles_, "list of pole parameters");
    PublishValues();
}

// The pole is not adopted yet. AppendPole does that, while GetPoleStatements needs a loose one
// just for its default values.
std::unique_ptr<ktFDTDModel> ktFDTDPoleModel::NewPole() const {
    return ktDowncast<ktFDTDModel>(poleClass_.CreateObject());
}

// Opens no ktChange, which is left to the caller. The reference stays good while the list grows,
// because the list holds pointers.
ktFDTDModel& ktFDTDPoleModel::AppendPole() {
    Adopt(*poles_.emplace_back(NewPole()));
    return *poles_.back();
}

void ktFDTDPoleModel::SetNumPoles(int count) {
    // The check comes before the change is opened, so a refused number alters nothing. Zero is
    // accepted, though RemovePole does not go below one.
    if (count < 0 || count > kMaxPoles) return error.set("The number of poles must be from 0 to %d.\n", kMaxPoles);
    const ktChange change(*this);
    while (GetNumPoles() < count) AppendPole();
    // There are at least `count` poles by now, so this only drops poles from the end and cannot
    // add null pointers. Going from 3 to 1 drops poles 2 and 3.
    poles_.resize(count);
}

// At kMaxPoles the increase is refused in `error`, and the number returned is the unchanged 1000.
int ktFDTDPoleModel::AddPole() {
    SetNumPoles(GetNumPoles() + 1);
    return GetNumPoles();
}

void ktFDTDPoleModel::RemovePole(int i) {
    if (!ktElementAt(poles_, i) || GetNumPoles() == 1) return;
    const ktChange change(*this);
    poles_.erase(poles_.begin() + (i - 1));
}

KTString ktFDTDPoleModel::GetChildPath(const ktAppObject& child) const {
    const int i = ktIndexIn(poles_, &child);
    const KTString path = GetPath();
    return i > 0 && !path.Empty() ? PolePath(path, i) : "";
}

// An expression in any pole counts as much as one in the model's own values.
bool ktFDTDPoleModel::IsExpressionFree() const {
    return ktFDTDModel::IsExpressionFree() && std::ranges::all_of(poles_, &ktFDTDModel::IsExpressionFree);
}

void ktFDTDPoleModel::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktFDTDModel::CopyFrom(source, map);
    // The pole made by the constructor has to go first, or the copy would have one too many.
    poles_.clear();
    for (const auto& pole : static_cast<const ktFDTDPoleModel&>(source).poles_)
        Adopt(*poles_.emplace_back(ktCopyOf(*pole, map, this)));
}

// The number is set first so that the paths of new poles exist when their values are assigned.
// From 1 pole to 3, the script sets the number to 3, compares pole 1 with its own counterpart, and
// compares poles 2 and 3 with a fresh pole.
KTString ktFDTDPoleModel::GetPoleStatements(const KTString& path, const ktFDTDPoleModel& edited) const {
    const int count = edited.GetNumPoles();
    KTString script = count == GetNumPoles() ? "" : ktScriptLine(Call(path, "setnumpoles", count));
    const std::unique_ptr<ktFDTDModel> added = NewPole();
    for (int i = 1; i <= count; ++i) {
        const ktFDTDModel& pole = i <= GetNumPoles() ? *poles_[i - 1] : *added;
        script += pole.GetStatements(PolePath(path, i), *edited.poles_[i - 1]);
    }
    return script;
}

// Covers the poles and the model's own values, whereas GetDiffScript gives the poles alone.
KTString ktFDTDPoleModel::GetStatements(const KTString& path, const ktFDTDModel& edited) const {
    return GetPoleStatements(path, static_cast<const ktFDTDPoleModel&>(edited)) +
           ktFDTDModel::GetStatements(path, edited);
}

KTString ktFDTDPoleModel::GetDiffScript(ktAppObject& edited, const ktCopyMap&) {
    return GetPoleStatements(GetPath(), static_cast<const ktFDTDPoleModel&>(edited));
}

// The poles write plain lines, not blocks, so only the number in front tells where they end.
bool ktFDTDPoleModel::WriteContent(FBuff& out) {
    return kNumPoles.Write(out, GetNumPoles()) &&
           std::ranges::all_of(poles_, [&](const auto& pole) { return pole->WriteContent(out); }) &&
           ktFDTDModel::WriteContent(out);
}

bool ktFDTDPoleModel::ReadContent(TextBlock& in) {
    int count = 0;
    if (!kNumPoles.Read(in, count) || count < 0) return RefuseLine(in, kNumPoles.Comment(), subject_);
    // Without this the constructor's pole would count as one already read, and a record with 2
    // poles would have just one of its lines read as a pole.
    poles_.clear();
    while (GetNumPoles() < count)
        if (!AppendPole().ReadContent(in)) return false;
    return ktFDTDModel::ReadContent(in);
}
