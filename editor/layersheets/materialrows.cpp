/*
 * Shows one material spec as a group of rows and keeps them consistent while the user edits. The
 * rows work on shown_, a copy of the spec, and on choice_, which holds the type, the position in
 * the material list and the x- and y-parameters. Follow compares choice_ with followed_, the state
 * handled last, and on a difference takes over the database material, shows its values and renews
 * help and row states. The spec itself is written only in Apply.
 */
#include "editor/layersheets/materialrows.h"

#include <algorithm>

#include "common/materials/materbase.h"
#include "editor/document/ktdevice.h"
#include "editor/layersheets/boundcells.h"
#include "editor/layersheets/materialpopups.h"
#include "ui/toolkit/wxtext.h"

namespace {

// Where the values of a database material are shown.
constexpr double kWavelength = 1.55;  // um
constexpr double kTemperature = 25;   // Celsius
constexpr int kAnyPolarisation = 3;

/// `fallback` where the material cannot tell.
double ValueOr(double fallback, const auto& evaluate) {
    // The test below must see only an error that evaluate() raises, not one that was pending
    // before.
    const ErrorSetAside pendingError;
    const double value = evaluate();
    // The error is cleared before the fallback is returned, so that a material without a value
    // does not leave an error behind for other code.
    return error ? (error.reset(), fallback) : value;
}

}  // namespace

ktMaterialRows::ktMaterialRows(ktPropertyEditor& sheet, ktMaterialSpec& spec, KTString prefix, KTString description)
    : sheet_(sheet), spec_(spec), prefix_(std::move(prefix)), description_(std::move(description)) {
    // Has to come before AddRows, which binds rows to the fields of this copy.
    shown_ = spec;
    choice_.type = spec.GetSpecType();
    choice_.x.CopyFrom(spec.GetNameSpace(), spec.material.GetXParam());
    choice_.y.CopyFrom(spec.GetNameSpace(), spec.material.GetYParam());
    AddRows();
    // Taken after AddRows, because ListMaterials sets choice_.material on the way. Taken earlier,
    // the first Follow could see a change that nobody made.
    followed_ = choice_;
    ShowValuesOfMaterial();
    UpdateCompositionHelp();
    UpdateRowStates();
}

/// Also finds the spec's own among them.
std::vector<KTString> ktMaterialRows::ListMaterials() {
    const Materbase* database = spec_.GetDevice() ? spec_.GetDevice()->GetMaterialsDatabase() : nullptr;
    const KTString name = spec_.material.GetName();
    const MaterB* present = database ? database->MaterHandle(name, false) : nullptr;

    std::vector<KTString> labels;
    // A material that cannot be found still gets an entry, so that the row can show it. Labels and
    // materials_ grow together: with three materials in the database there are then four entries,
    // and position 0 holds null.
    if (!present) {
        const char* why = !database      ? "(no materials database)"
                          : name.Empty() ? "(undefined)"
                                         : "(not in materials database)";
        labels.push_back(name.Empty() ? KTString(why) : name + " " + why);
        materials_.push_back(nullptr);
    }
    if (!database) return labels;
    for (const MaterB* material : database->maters) {
        // The size before the push is the position that this material is about to get.
        if (material == present) choice_.material = static_cast<int>(materials_.size());
        labels.push_back(material->name);
        materials_.push_back(material);
    }
    return labels;
}

// With the prefix "Graded", the text "loss" and the type "RIX", the help ends in "(applies only if
// GradedSpec is GradedRIX)".
KTString ktMaterialRows::OnlyFor(const KTString& text, const char* type) const {
    return text + " " + description_ + " (applies only if " + prefix_ + "Spec is " + prefix_ + type + ")";
}

void ktMaterialRows::AddRows() {
    constexpr int kTypes[] = {ktMaterialSpec::kIndex, ktMaterialSpec::kAnisotropic, ktMaterialSpec::kDatabase};
    const auto addNumber = [&](const char* name, const KTString& help, ktParameter<double>& number, const char* units) {
        return sheet_.AddProp(prefix_ + name, help, number, units, spec_.GetNameSpace());
    };

    // The labels and kTypes run in parallel, so a new type needs an entry in both at the same
    // place.
    rows_[kSpec] = sheet_.AddProp(prefix_ + "Spec",
                                  "whether to specify the material " + description_ +
                                      " through a refractive index, loss and permeability, through an anisotropic "
                                      "refractive index or through a material from the database",
                                  choice_.type,
                                  std::vector{prefix_ + "RIX", prefix_ + "Anisotropic", prefix_ + "Material"}, kTypes);
    rows_[kRix] = addNumber("RIX", OnlyFor("refractive index", "RIX"), shown_.rix, "");
    rows_[kAlpha] = addNumber("Alpha", OnlyFor("loss", "RIX"), shown_.alpha, "1/cm");
    // The pop-up is given the copy, so its edits reach the spec only through Apply.
    rows_[kAnisotropic] =
        sheet_.AddProp(prefix_ + "Anisotropic", OnlyFor("anisotropic refractive index", "Anisotropic"), &shown_,
                       std::make_unique<ktMaterialSpecAnisotropicPopUp>(&sheet_, prefix_, description_));
    rows_[kPermeability] = addNumber("Permeability", OnlyFor("relative permeability", "RIX"), shown_.permeability, "");
    // The variable is a position in the list and serves as index into materials_. ListMaterials
    // runs while the arguments are evaluated, so the position is set before the row is made.
    rows_[kMaterial] = sheet_.AddProp(prefix_ + "Material", OnlyFor("material", "Material"), choice_.material,
                                      ListMaterials(), nullptr);
    rows_[kX] = addNumber("XParam", OnlyFor("x-parameter for the material", "Material"), choice_.x, "");
    rows_[kY] = addNumber("YParam", OnlyFor("y-parameter for the material", "Material"), choice_.y, "");
}

void ktMaterialRows::Follow() {
    // These four rows are what the others depend on; their cells are brought into choice_ before
    // the comparison.
    for (const RowId id : {kSpec, kMaterial, kX, kY}) ktStoreCell(sheet_, rows_[id]);
    // Edits anywhere in the sheet lead here. Without this return each of them would evaluate the
    // database material again and renew the cells.
    if (choice_ == followed_) return;
    TakeChosenMaterial();
    // Only after TakeChosenMaterial, which may itself change x and y; otherwise the next call
    // would take that for a new edit.
    followed_ = choice_;
    ShowValuesOfMaterial();
    UpdateCompositionHelp();
    UpdateRowStates();
}

/// A material brings the defaults of the parameters that are new with it, and what is typed afterwards stays.
void ktMaterialRows::TakeChosenMaterial() {
    if (choice_.type != ktMaterialSpec::kDatabase) return;
    ktMaterialRef& reference = shown_.material;
    const MaterB* chosen = GetChosenMaterial();
    // With no database material behind the choice, the spec's own reference comes back, in case
    // another material was chosen in between.
    if (!chosen) reference.DeepCopyFrom(spec_.material);
    // The parameters go in before SetMaterial, which may replace them with defaults. The other way
    // round, the old values would overwrite those defaults.
    reference.SetXParam(choice_.x);
    reference.SetYParam(choice_.y);
    if (!chosen) return;

    reference.SetMaterial(*chosen);
    const auto show = [&](RowId id, ktParameter<double>& inRow, const ktParameter<double>& taken) {
        // Only a parameter that SetMaterial really changed is copied back and its cell renewed.
        if (inRow == taken) return;
        inRow.CopyFrom(spec_.GetNameSpace(), taken);
        ktRenewCell(sheet_, rows_[id]);
    };
    show(kX, choice_.x, reference.GetXParam());
    show(kY, choice_.y, reference.GetYParam());
}

void ktMaterialRows::ShowValuesOfMaterial() {
    const MaterB* material = GetChosenMaterial();
    // Outside the database type the numbers belong to the user and are left alone.
    if (!material || choice_.type != ktMaterialSpec::kDatabase) return;
    // A parameter that the material does not use is ignored, and its default goes into the
    // formulas.
    const double x = material->UsesMx() ? choice_.x.GetValue() : material->mxDefault;
    const double y = material->UsesMy() ? choice_.y.GetValue() : material->myDefault;

    const double index = ValueOr(0, [&] { return material->nr(x, y, kWavelength, kTemperature); });
    const double loss = ValueOr(0, [&] { return material->alpha(x, y, kWavelength, kTemperature, kAnyPolarisation); });
    // The database gives a single index, so the tensor gets it on the diagonal and zeros
    // elsewhere. These numbers stay in the copy, and a later switch to another type starts from
    // them.
    shown_.rix = shown_.xx = shown_.yy = shown_.zz = index;
    shown_.xy = shown_.xz = shown_.yz = 0.0;
    // From 1/um to the 1/cm of the row: 0.0002 becomes 2.
    shown_.alpha = loss * kMicronsPerCm;
    shown_.permeability = ValueOr(1, [&] { return material->mu(x, y, kWavelength, kTemperature).real(); });
    for (const RowId id : {kRix, kAlpha, kAnisotropic, kPermeability}) ktRenewCell(sheet_, rows_[id]);
}

void ktMaterialRows::UpdateCompositionHelp() {
    const MaterB* material = GetChosenMaterial();
    // Three cases: without a known material the general text, for a used parameter its meaning if
    // it has a name, and for an unused one a text such as "no y-parameter for InP".
    const auto describe = [&](RowId id, const KTString& parameter, bool used, TextView meaning) {
        KTString help = OnlyFor(parameter + " for the material", "Material");
        if (material) {
            const KTString subject = parameter + " for " + material->name;
            help = used ? OnlyFor(meaning.empty() ? subject : subject + " (" + KTString(meaning) + ")", "Material")
                        : "no " + subject;
        }
        sheet_.GetPanel().GetGrid().SetRowTooltip(rows_[id], ToWx(help));
    };
    describe(kX, "x-parameter", material && material->UsesMx(), material ? material->getmxName() : "");
    describe(kY, "y-parameter", material && material->UsesMy(), material ? material->getmyName() : "");
}

void ktMaterialRows::UpdateRowStates() {
    const MaterB* material = GetChosenMaterial();
    // numbersLocked_ closes the numbers but not the rows for type and database material, which
    // depend on locked_ alone.
    const auto takesNumbersOf = [&](int type) { return !locked_ && !numbersLocked_ && choice_.type == type; };

    ktEnableRow(sheet_, rows_[kSpec], !locked_);
    for (const RowId id : {kRix, kAlpha, kPermeability})
        ktEnableRow(sheet_, rows_[id], takesNumbersOf(ktMaterialSpec::kIndex));
    ktEnableRow(sheet_, rows_[kAnisotropic], takesNumbersOf(ktMaterialSpec::kAnisotropic));
    ktEnableRow(sheet_, rows_[kMaterial], !locked_ && choice_.type == ktMaterialSpec::kDatabase);
    // For a material that is not known nothing tells which parameters it uses, so both rows stay
    // open.
    ktEnableRow(sheet_, rows_[kX], takesNumbersOf(ktMaterialSpec::kDatabase) && (!material || material->UsesMx()));
    ktEnableRow(sheet_, rows_[kY], takesNumbersOf(ktMaterialSpec::kDatabase) && (!material || material->UsesMy()));
}

void ktMaterialRows::SetLocked(bool locked) {
    // The two locks are independent: lifting one leaves the other in force.
    locked_ = locked;
    UpdateRowStates();
}

void ktMaterialRows::SetNumbersLocked(bool locked) {
    numbersLocked_ = locked;
    UpdateRowStates();
}

void ktMaterialRows::Apply() {
    // Showing database values alters the copy even when the user does nothing. Without this test,
    // merely confirming the sheet would write those values into the spec.
    if (std::ranges::none_of(rows_, [&](const Row* row) { return ktPropertyOf(sheet_, row).getChanged(); })) return;
    // Catches a choice that has not been followed yet, so that the reference in the copy fits the
    // rows before it is stored.
    Follow();
    shown_.SetSpecType(choice_.type);
    // A spec given by numbers keeps no reference to a database material.
    if (choice_.type != ktMaterialSpec::kDatabase) shown_.material.Clear();
    spec_ = shown_;
}
