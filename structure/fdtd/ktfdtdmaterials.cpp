/*
 * Keeps, for each material the user has set up, how an FDTD calculation models its permittivity
 * and permeability, and carries those settings between scripts, records and edited copies. A
 * material entry binds its members to script names in its constructor, and writing, reading and
 * comparing then go through those names and the table models_. The database owns the entries in
 * order and numbers them from 1 in paths and commands. An entry that joins the list is also passed
 * to Adopt, whichever way it comes in. To turn one database into another, it writes statements
 * that remove, append and adjust entries.
 */
#include "structure/fdtd/ktfdtdmaterials.h"

#include <algorithm>

#include "common/commands/callchecks.h"
#include "common/commands/statement.h"
#include "common/records/recordline.h"
#include "common/text/numbertext.h"
#include "editor/objects/diffscript.h"
#include "editor/objects/ktcopymap.h"

KT_IMPLEMENT_CLASS(ktFDTDMaterialParameters, ktAppObject)
KT_IMPLEMENT_CLASS(ktFDTDMaterialParamsDatabase, ktAppObject)

namespace {

// The one string serves writing, reading and comparing, so a change of its words or their order
// changes the record format as well as the statements.
constexpr char kChoicesLine[] = "epsnonlinear epsilontolerance epsmodel munonlinear mutolerance mumodel ";
constexpr ktRecordLine kNumEntries("numentries", std::identity());

constexpr char kNonlinearHelp[] = "true to treat the material as non-linear or false to treat it as linear";
constexpr char kToleranceHelp[] =
    "percentage tolerance with which epsilon is modelled in this material, or zero to use default";
constexpr char kEpsModelHelp[] =
    "1 for automatic, 2 for Debye medium, 3 for unmagnetised cold plasma (Drude model), 4 for Lorentz medium, 5 for "
    "static material";
constexpr char kMuModelHelp[] =
    "1 for automatic, 2 is unused, 3 for unmagnetised cold plasma (Drude model), 4 for Lorentz medium, 5 for static "
    "material";

// Entry 2 of a database at "fdtd" is "fdtd.materials[2]".
KTString EntryPath(const KTString& databasePath, int i) {
    return databasePath + ".materials[" + numtoA(i) + "]";
}

// The arguments go by position, so a y-parameter cannot be written without an x-parameter before
// it. AddMaterialCommand tells the cases apart by their number.
KTString AddStatement(const KTString& path, const ktMaterialRef& material) {
    const double x = material.GetXParam(), y = material.GetYParam();
    if (material.HasYParam()) return Call(path, "addmaterial", material.GetName(), x, y);
    if (material.HasXParam()) return Call(path, "addmaterial", material.GetName(), x);
    return Call(path, "addmaterial", material.GetName());
}

}  // namespace

// One material

ktFDTDMaterialParameters::ktFDTDMaterialParameters()
    : models_{{"epsdebyeparameters", &eps.debye},
              {"epsdrudeparameters", &eps.drude},
              {"epslorentzparameters", &eps.lorentz},
              {"epsstaticparameters", &eps.constant},
              {"epslorentzstaticgainparameters", &staticGain},
              {"mudebyeparameters", &mu.debye},
              {"mudrudeparameters", &mu.drude},
              {"mulorentzparameters", &mu.lorentz},
              {"mustaticparameters", &mu.constant}} {
    AdoptMember(material, MemberPath::kOwn);
    // The dynamic gain is adopted by itself because it is no ktFDTDModel and so cannot stand in
    // models_. It has no values to write or compare.
    AdoptMember(dynamicGain, MemberPath::kOwn);
    for (const auto& [name, model] : models_) AdoptMember(*model, MemberPath::kOwn);

    // The short name and the one with "eps" are bound to the same member, so a script may use
    // either. The record line uses the longer one.
    Declare("nonlinear", &eps.nonlinear, kNonlinearHelp);
    Declare("epsnonlinear", &eps.nonlinear, kNonlinearHelp);
    Declare("munonlinear", &mu.nonlinear, kNonlinearHelp);
    Declare("epsilontolerance", &eps.tolerance, kToleranceHelp);
    Declare("mutolerance", &mu.tolerance, kToleranceHelp);
    // The range starts at 0 because that is the value of a new entry. Its end differs between the
    // two sides: 6 and 7 choose the gain models, which only the permittivity has.
    DeclareChoice("model", &eps.model, {0, 7}, kEpsModelHelp);
    DeclareChoice("epsmodel", &eps.model, {0, 7}, kEpsModelHelp);
    DeclareChoice("mumodel", &mu.model, {0, 5}, kMuModelHelp);
    // The empty prefix gives names such as "debyeparameters" and the other "epsdebyeparameters",
    // both for the same object.
    for (const KTString prefix : {"", "eps"}) {
        DeclareModels(prefix, eps);
        Declare(prefix + "lorentzstaticgainparameters", &staticGain,
                "static gain parameters for Lorentz medium (used if model is 6)");
        Declare(prefix + "lorentzdynamicgainparameters", &dynamicGain,
                "dynamic gain parameters for Lorentz medium (used if model is 7)");
    }
    DeclareModels("mu", mu);
}

// The names made here must agree with those in models_, from which GetStatements builds its paths:
// "mu" gives "mudebyeparameters" in both places.
void ktFDTDMaterialParameters::DeclareModels(const KTString& prefix, Side& side) {
    Declare(prefix + "debyeparameters", &side.debye, "parameters for Debye medium (used if model is 2)");
    Declare(prefix + "drudeparameters", &side.drude,
            "parameters for unmagnetised cold plasma (Drude model) (used if model is 3)");
    Declare(prefix + "lorentzparameters", &side.lorentz, "parameters for Lorentz medium (used if model is 4)");
    Declare(prefix + "staticparameters", &side.constant, "parameters for static material (used if model is 5)");
}

void ktFDTDMaterialParameters::OnPublish() {
    ktAppObject::OnPublish();
    // The commands read the material when they are called, so they follow later changes to it.
    // None of them sets it, just as GetStatements leaves it out.
    const auto name = [this] { return material.GetName(); };
    const auto hasX = [this] { return int{material.HasXParam()}; };
    const auto hasY = [this] { return int{material.HasYParam()}; };
    const auto x = [this] { return material.GetXParam().GetValue(); };
    const auto y = [this] { return material.GetYParam().GetValue(); };
    PublishCommand("getmaterial", name, "(): get the name of the material");
    PublishCommand("hasxparam", hasX, "(): 1 if the material has an x-parameter or 0 if not");
    PublishCommand("getxparam", x,
                   "(): get the x-parameter for the material (ignored if the material has no x-parameter)");
    PublishCommand("hasyparam", hasY, "(): 1 if the material has an y-parameter or 0 if not");
    PublishCommand("getyparam", y,
                   "(): get the y-parameter for the material (ignored if the material has no y-parameter)");
    PublishValues();
}

// GetDiffScript asks this to decide whether an entry can stay and be adjusted, or has to go. The
// parameters take part as well as the name.
bool ktFDTDMaterialParameters::HasSameMaterial(const ktFDTDMaterialParameters& other) const {
    const ktMaterialRef& theirs = other.material;
    return material.Matches(theirs.GetName(), theirs.HasXParam(), theirs.HasYParam(), theirs.GetXParam(),
                            theirs.GetYParam());
}

KTString ktFDTDMaterialParameters::GetStatements(const KTString& path, const ktFDTDMaterialParameters& edited) const {
    KTString script = GetAssignments(path, edited, kChoicesLine, Comparison::kTolerant);
    // The constructor fills models_ alike in every entry, so the same index finds the same model
    // in both. All models are compared, not just the chosen one, since all are kept.
    for (std::size_t i = 0; i < models_.size(); ++i)
        script += models_[i].second->GetStatements(path + "." + models_[i].first, *edited.models_[i].second);
    return script;
}

// The material comes first, then the line of choices, then the nine models in the order of
// models_. Reordering that table would change the record format.
bool ktFDTDMaterialParameters::WriteContent(FBuff& out) {
    return material.WriteContent(out) && WriteLine(out, kChoicesLine) &&
           std::ranges::all_of(models_, [&](const auto& model) { return model.second->WriteContent(out); });
}

// Takes the parts in the order in which WriteContent puts them and stops at the first that fails.
// What was read before that stays in the entry.
bool ktFDTDMaterialParameters::ReadContent(TextBlock& in) {
    return material.ReadContent(in) && ReadLine(in, kChoicesLine, "FDTD material") &&
           std::ranges::all_of(models_, [&](const auto& model) { return model.second->ReadContent(in); });
}

// The database

void ktFDTDMaterialParamsDatabase::OnPublish() {
    using Database = ktFDTDMaterialParamsDatabase;
    PublishCommand("getnummaterials", &Database::GetNumEntries, "(): get the number of materials");
    PublishFunction("addmaterial", &Database::AddMaterialCommand,
                    "( materialname[, xparam[, yparam]] ): add the specified material");
    // RemoveEntry passes over an index out of range in silence, so the script's index is checked
    // first.
    const auto remove = [this](int i) {
        if (ktCheckIndex("material", i, GetNumEntries())) RemoveEntry(i);
    };
    PublishCommand("removematerial", remove, "( index ): remove the specified material");
    PublishList("materials", entries_, "list of materials");
}

// Builds the entry from a name and up to two numbers. A material that is already in the list gets
// a further entry.
void ktFDTDMaterialParamsDatabase::AddMaterialCommand(KTCommandArgList& call) {
    if (!ktCheckCount(call, 1, 3)) return;
    auto entry = std::make_unique<ktFDTDMaterialParameters>();
    ktMaterialRef& material = entry->material;
    material.SetName(call[1].Text());
    // The number of arguments decides which parameters exist: two arguments give a name and x,
    // three give a name, x and y.
    material.SetHasXParam(call.nargs() >= 2);
    material.SetHasYParam(call.nargs() == 3);
    if (material.HasXParam()) material.SetXParam(call[2].to_double());
    if (material.HasYParam()) material.SetYParam(call[3].to_double());
    // The entry joins the list only now, so an argument that sets `error` leaves the database as
    // it was, and the entry is freed on return.
    if (!error) AddEntry(std::move(entry));
}

int ktFDTDMaterialParamsDatabase::IndexOfEntry(const ktAppObject* entry) const {
    const int i = ktIndexIn(entries_, entry);
    return i > 0 ? i : -1;
}

// The old entries are destroyed here, so pointers got from GetEntry before the call must not be
// used after it.
void ktFDTDMaterialParamsDatabase::SetEntries(std::vector<std::unique_ptr<ktFDTDMaterialParameters>> entries) {
    const ktChange change(*this);
    entries_ = std::move(entries);
    for (const auto& entry : entries_) Adopt(*entry);
}

// As entries count from 1, the number returned is also the index of the new entry.
int ktFDTDMaterialParamsDatabase::AddEntry(std::unique_ptr<ktFDTDMaterialParameters> entry) {
    const ktChange change(*this);
    Adopt(*entries_.emplace_back(std::move(entry)));
    return GetNumEntries();
}

// Later entries move down by one: when 2 of 3 goes, the former 3 becomes 2. An index out of range
// returns before a change is opened.
void ktFDTDMaterialParamsDatabase::RemoveEntry(int i) {
    if (!GetEntry(i)) return;
    const ktChange change(*this);
    entries_.erase(entries_.begin() + (i - 1));
}

// The path is empty for an object that is not an entry, and for all entries while the database
// itself has no path.
KTString ktFDTDMaterialParamsDatabase::GetChildPath(const ktAppObject& child) const {
    const int i = IndexOfEntry(&child);
    const KTString path = GetPath();
    return i > 0 && !path.Empty() ? EntryPath(path, i) : "";
}

bool ktFDTDMaterialParamsDatabase::IsExpressionFree() const {
    return std::ranges::all_of(entries_, &ktFDTDMaterialParameters::IsExpressionFree);
}

// The cast is not checked, so the source must be a database too. The entries are copied anew, not
// matched with those already here.
void ktFDTDMaterialParamsDatabase::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktParameterSet::CopyFrom(source, map);
    entries_.clear();
    for (const auto& entry : static_cast<const ktFDTDMaterialParamsDatabase&>(source).entries_)
        Adopt(*entries_.emplace_back(ktCopyOf(*entry, map, this)));
}

// Entries can only be removed and appended. So for each wanted one, those before the next of its material go.
KTString ktFDTDMaterialParamsDatabase::GetDiffScript(ktAppObject& edited, const ktCopyMap&) {
    const KTString path = GetPath();
    // Stands for an entry that addmaterial has just made, so that only what differs from the
    // defaults is written for it.
    const ktFDTDMaterialParameters added;
    KTString script = "";
    auto next = entries_.begin();
    int place = 1;
    // With A, B, C here and A, C, D wanted, A is adjusted as 1, B is removed as 2, C is adjusted
    // as 2, and D is added and adjusted as 3. An entry that moved forward in the order costs the
    // removal of those before it, which are then added again.
    for (const auto& wanted : static_cast<const ktFDTDMaterialParamsDatabase&>(edited).entries_) {
        // The place stays the same while entries go, because the list closes up after each
        // removal.
        for (; next != entries_.end() && !(*next)->HasSameMaterial(*wanted); ++next)
            script += ktScriptLine(Call(path, "removematerial", place));
        if (next == entries_.end()) script += ktScriptLine(AddStatement(path, wanted->material));
        const ktFDTDMaterialParameters& entry = next == entries_.end() ? added : **next++;
        script += entry.GetStatements(EntryPath(path, place++), *wanted);
    }
    // What is left has no counterpart. With A, B, C here and only A wanted, place 2 is removed
    // twice.
    for (; next != entries_.end(); ++next) script += ktScriptLine(Call(path, "removematerial", place));
    return script;
}

bool ktFDTDMaterialParamsDatabase::WriteContent(FBuff& out) {
    return kNumEntries.Write(out, GetNumEntries()) &&
           std::ranges::all_of(entries_, [&](const auto& entry) { return entry->WriteBlock(out); });
}

bool ktFDTDMaterialParamsDatabase::ReadContent(TextBlock& in) {
    int count = 0;
    // Zero is a good count and gives an empty list.
    if (!kNumEntries.Read(in, count) || count < 0)
        return RefuseLine(in, kNumEntries.Comment(), "FDTD material database");
    entries_.clear();
    while (GetNumEntries() < count) {
        // The entry is in the list before its block is read, so after a failure the list holds the
        // entries up to and including the failed one.
        Adopt(*entries_.emplace_back(std::make_unique<ktFDTDMaterialParameters>()));
        if (!ReadMemberBlock(in, *entries_.back(), "FDTD material parameters")) return false;
    }
    return true;
}
