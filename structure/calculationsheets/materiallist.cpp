/*
 * Lets the user edit the materials that have model parameters of their own, in a list dialog that
 * works on copies. Each database entry becomes an EditedMaterial, and MaterialsDialog shows one at
 * a time through rows bound to its working item. Follow then brings the item's material reference
 * into line with the chosen name and the entered composition. Poles have a list dialog of their
 * own, built on the same principle. Only when the main dialog is accepted are new entries made
 * from the items and handed to the database.
 */
#include "structure/calculationsheets/materiallist.h"

#include <algorithm>

#include "common/materials/materbase.h"
#include "common/text/numbertext.h"
#include "editor/document/ktdevice.h"
#include "structure/calculationsheets/parameterrows.h"
#include "structure/fdtd/ktfdtdmaterials.h"
#include "ui/grid/propertygrid.h"
#include "ui/sheets/listeditordialog.h"
#include "ui/sheets/properties.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr int kAutomatic = 1;
constexpr const char* kEpsModels =
    "Automatic;Debye medium;Drude model;Lorentz medium;Static material;Static gain;Dynamic gain";
constexpr const char* kMuModels = "Automatic;Drude model;Lorentz medium;Static material";
// Permeability has no Debye medium, so code 2 is left out and a model keeps one code on both
// sides. "Lorentz medium" is the third label here and the fourth in kEpsModels, but stands for 4
// in both.
constexpr int kMuModelCodes[] = {1, 3, 4, 5};

/// A document object as an item of a list editor, which copies its items.
template <class Object>
struct Copied {
    Copied() = default;
    // Starts from a default object and lets the assignment fill it, so both ways of copying go
    // through DeepCopyFrom.
    Copied(const Copied& other) { *this = other; }
    Copied& operator=(const Copied& other) {
        if (this != &other) object.DeepCopyFrom(other.object);
        return *this;
    }

    Object object;
};

// Poles

template <class Pole>
bool EditPoles(wxWindow* parent, const wxPoint& position, const char* title, ktFDTDPoleModel& model,
               const std::vector<ktParameterRow>& rows) {
    // The dialog edits these copies, and the model keeps its poles until the dialog is accepted.
    // The list counts from 1, as the poles of the model do.
    List<Copied<Pole>> poles;
    for (int i = 1; i <= model.GetNumPoles(); ++i) {
        Copied<Pole> pole;
        pole.object.DeepCopyFrom(*model.GetPole(i));
        poles.append(pole);
    }

    ktHomoListEditorDlg<Copied<Pole>> dialog(parent, &poles, title, position, {530, 250});
    dialog.setListLineFunction([](const auto&, int i) { return wxString::Format("Pole %d", i); });
    Pole& shown = dialog.GetWorkingItem().object;
    // The parent is set before the rows are made, because making a ranged row asks the item for
    // the name space in which expressions are read.
    shown.SetParent(&model);
    for (const ktParameterRow& row : rows) ktAddRow(dialog, shown, row);
    if (!dialog.Execute()) return false;

    // The number comes first so that there is a pole for each copy to go into. If the model had 2
    // poles and the list has 3, the third can be filled only after this call.
    model.SetNumPoles(poles.size());
    for (int i = 1; i <= model.GetNumPoles(); ++i) model.GetPole(i)->DeepCopyFrom(poles[i].object);
    return true;
}

bool EditDebyePoles(wxWindow* parent, const wxPoint& position, ktFDTDPoleModel& model) {
    return EditPoles<ktFDTDDebyePoleParameters>(parent, position, "Debye Poles", model,
                                                {{"Amplitude"}, {"RelaxationTime", "ps"}});
}

bool EditLorentzPoles(wxWindow* parent, const wxPoint& position, ktFDTDPoleModel& model) {
    return EditPoles<ktFDTDLorentzPoleParameters>(
        parent, position, "Lorentz Poles", model,
        {{"Amplitude", "THz^2"}, {"DampingConstant", "THz"}, {"ResonantFrequency", "TRad/s"}});
}

// Materials

/// What the row of the material offers: those of the document's database, and behind them the names that it lacks.
class MaterialNames {
public:
    // The index in these lists is the index of the choice in the dialog. With GaAs and AlGaAs in
    // the database and entries for AlGaAs and InP, the rows are 0 GaAs, 1 AlGaAs and 2 "InP (not
    // in materials database)", the last with a null material.
    MaterialNames(ktDevice* document, const ktFDTDMaterialParamsDatabase& parameters) {
        if (const Materbase* database = document ? document->GetMaterialsDatabase() : nullptr)
            for (const MaterB* material : database->maters) Add(material->name, material->name, material);
        // This must be settled before the loop below, whose Add calls fill materials_ even when
        // there is no database.
        const char* why = materials_.empty() ? " (no materials database)" : " (not in materials database)";
        for (int i = 1; i <= parameters.GetNumEntries(); ++i) {
            const KTString name = parameters.GetEntry(i)->material.GetName();
            // The test also gives entries that share an absent name a single row.
            if (IndexOf(name) < 0) Add(name, name + why, nullptr);
        }
        // Keeps row 0 in existence. A new EditedMaterial starts there, and Follow looks it up with
        // at(), which throws on an empty vector.
        if (names_.empty()) Add("", "(no materials database)", nullptr);
    }

    const std::vector<KTString>& GetLabels() const { return labels_; }
    const KTString& GetName(int i) const { return names_.at(i); }
    const MaterB* GetMaterial(int i) const { return materials_.at(i); }
    /// -1 when it is absent.
    int IndexOf(const KTString& name) const {
        const auto found = std::ranges::find(names_, name);
        return found == names_.end() ? -1 : static_cast<int>(found - names_.begin());
    }

private:
    // The three vectors are read with one index, so they must grow together, and do so only here.
    void Add(const KTString& name, const KTString& label, const MaterB* material) {
        names_.push_back(name);
        labels_.push_back(label);
        materials_.push_back(material);
    }

    std::vector<KTString> names_, labels_;
    std::vector<const MaterB*> materials_;
};

/// The reference to the material is not published, so its rows have variables of their own.
struct EditedMaterial : Copied<ktFDTDMaterialParameters> {
    /// For New. Its models are automatic until the user chooses them.
    EditedMaterial() { object.eps.model = object.mu.model = kAutomatic; }
    // `names` must come from the database that holds the entry. Its constructor has a row for each
    // entry's name, so IndexOf does not answer -1 here, an index that at() would reject.
    EditedMaterial(const ktFDTDMaterialParameters& entry, const MaterialNames& names) {
        object.DeepCopyFrom(entry);
        material = names.IndexOf(entry.material.GetName());
        x = entry.material.GetXParam();
        y = entry.material.GetYParam();
    }

    /// After an edit: takes the material that was chosen, with its default composition, or else what was entered.
    void Follow(const MaterialNames& names) {
        ktMaterialRef& reference = object.material;
        const MaterB* chosen = names.GetMaterial(material);
        // A newly chosen material takes precedence over the composition: what was entered for x
        // and y is dropped and replaced below by the values of the new reference. A name without a
        // database material is set as a name alone.
        if (reference.GetName() != names.GetName(material)) {
            chosen ? reference.SetMaterial(*chosen) : reference.SetName(names.GetName(material));
        } else {
            // If the reference has 0.3 and the user enters 0.4, a material that uses x takes 0.4.
            // For others the entry is undone below. Where the database lacks the material, the
            // reference itself tells whether there is an x.
            if (x != reference.GetXParam() && (chosen ? chosen->UsesMx() : reference.HasXParam())) {
                reference.SetHasXParam(true);
                reference.SetXParam(x);
            }
            if (y != reference.GetYParam() && (chosen ? chosen->UsesMy() : reference.HasYParam())) {
                reference.SetHasYParam(true);
                reference.SetYParam(y);
            }
        }
        // Reading both back discards entries that were not taken, and a second call without an
        // edit finds no difference in them.
        x = reference.GetXParam();
        y = reference.GetYParam();
    }

    // Row in MaterialNames, from 0. The choice in the dialog is bound to it.
    int material = 0;
    ktParameter<double> x, y;
};

KTString UsedFor(const char* model) {
    return KTString(" (used if the model is ") + model + ")";
}

// The prefix goes into the shown name only, while the value is looked up by its bare name.
// "EpsDebye" with "ValueStatic" shows "EpsDebyeValueStatic" but reads `valuestatic` of the given
// model.
void AddPoleModel(ktPropertyRows& rows, wxWindow* dialog, ktFDTDPoleModel& model, const KTString& prefix,
                  const char* label, bool (*edit)(wxWindow*, const wxPoint&, ktFDTDPoleModel&)) {
    ktAddRows(rows, model, {{"ValueStatic"}, {"ValueInfinity"}}, prefix, UsedFor(label));
    const auto summary = [&model] {
        return model.GetNumPoles() == 1 ? KTString("1 pole") : numtoA(model.GetNumPoles()) + " poles";
    };
    ktAddPopUpRow(rows, dialog, prefix + "Poles", "list of pole parameters" + UsedFor(label), summary,
                  [&model, edit](wxWindow* parent, const wxPoint& position) { return edit(parent, position, model); });
}

/// The models that permittivity and permeability both have.
void AddCommonModels(ktPropertyRows& rows, wxWindow* dialog, ktFDTDMaterialParameters::Side& side,
                     const KTString& prefix) {
    ktAddRows(rows, side.drude, {{"CollisionFrequency", "THz"}, {"PlasmaFrequency", "TRad/s"}}, prefix + "Drude",
              UsedFor("Drude model"));
    AddPoleModel(rows, dialog, side.lorentz, prefix + "Lorentz", "Lorentz medium", EditLorentzPoles);
    ktAddRows(rows, side.constant, {{"ValueStatic"}}, prefix, UsedFor("Static material"));
}

void AddModelRows(ktPropertyRows& rows, wxWindow* dialog, ktFDTDMaterialParameters& entry) {
    rows.AddSubheader("Permittivity");
    ktAddRows(rows, entry, {{"EpsModel", "", kEpsModels}, {"EpsNonlinear"}, {"EpsilonTolerance", "%"}});
    AddPoleModel(rows, dialog, entry.eps.debye, "EpsDebye", "Debye medium", EditDebyePoles);
    AddCommonModels(rows, dialog, entry.eps, "Eps");
    ktAddRows(rows, entry.staticGain, {{"GainMultiplier"}}, "Eps", UsedFor("Static gain"));
    rows.AddSubheader("Permeability");
    ktAddRows(rows, entry, {{"MuModel", "", kMuModels, kMuModelCodes}, {"MuNonlinear"}, {"MuTolerance", "%"}});
    AddCommonModels(rows, dialog, entry.mu, "Mu");
}

/// Such as "AlGaAs(0.3)".
wxString Describe(const ktMaterialRef& material) {
    if (material.GetName().Empty()) return "(undefined)";
    if (!material.HasXParam()) return ToWx(material.GetName());
    KTString composition = material.GetXParam().GetValueString();
    // Reached only with an x-parameter, so a y-parameter is shown as the second number, as in
    // "(0.3, 0.5)", and not alone.
    if (material.HasYParam()) composition += ", " + material.GetYParam().GetValueString();
    return ToWx(material.GetName() + "(" + composition + ")");
}

class MaterialsDialog : public ktHomoListEditorDlg<EditedMaterial> {
public:
    MaterialsDialog(wxWindow* parent, const wxPoint& position, List<EditedMaterial>& materials,
                    ktFDTDMaterialParamsDatabase& database, const MaterialNames& names)
        : ktHomoListEditorDlg(parent, &materials, "Dispersive Materials", position, {720, 640}), names_(names) {
        setListLineFunction([](const EditedMaterial& item, int) { return Describe(item.object.material); });
        EditedMaterial& shown = GetWorkingItem();
        shown.object.SetParent(&database);
        AddMaterialRows(shown);
        AddModelRows(*this, this, shown.object);
    }

    void NewElement(int index) override {
        ktHomoListEditorDlg::NewElement(index);
        SettleMaterial(index);
    }
    /// What is pasted before anything was copied is new too.
    void PasteElement(int index) override {
        ktHomoListEditorDlg::PasteElement(index);
        SettleMaterial(index);
    }

    void SelectElement(int index) override {
        GetWorkingItem().Follow(names_);
        // Follow may have changed x and y behind their cells, for instance after another material
        // was chosen, so the cells are filled again from the variables. The material row needs no
        // refill, since Follow leaves that index alone.
        for (wxPropEditorRow* row : compositionRows_)
            PropEd()->GetGrid().SetRowValue(row, PropEd()->GetProperty(PropEd()->GetRowIndex(row))->PropertyToCell());
        ktHomoListEditorDlg::SelectElement(index);
    }

private:
    // Follow changes the working item only. Copying it back gives the list's item the same
    // reference, so a new item is stored with the material that its row shows.
    void SettleMaterial(int index) {
        GetWorkingItem().Follow(names_);
        *GetItem(index) = GetWorkingItem();
    }

    void AddMaterialRows(EditedMaterial& shown) {
        const auto addParameter = [this](const char* name, const char* help, ktParameter<double>& parameter) {
            compositionRows_.push_back(AddProp(name, help, parameter, "", nullptr));
        };
        AddSubheader("Material");
        AddProp("Material", "material of the materials database to which these parameters apply", shown.material,
                names_.GetLabels(), nullptr);
        addParameter("XParam", "x-parameter for the material (ignored if the material has no x-parameter)", shown.x);
        addParameter("YParam", "y-parameter for the material (ignored if the material has no y-parameter)", shown.y);
    }

    // Belongs to the caller and must outlive the dialog.
    const MaterialNames& names_;
    std::vector<wxPropEditorRow*> compositionRows_;
};

}  // namespace

bool ktEditDispersiveMaterials(wxWindow* parent, const wxPoint& position, ktFDTDMaterialParamsDatabase& database) {
    const MaterialNames names(database.GetDevice(), database);
    List<EditedMaterial> materials;
    for (int i = 1; i <= database.GetNumEntries(); ++i) materials.append({*database.GetEntry(i), names});
    if (!MaterialsDialog(parent, position, materials, database, names).Execute()) return false;

    // The entries are rebuilt as a whole, in the order of the list, so additions and removals need
    // no tracking. The items' x and y are not copied separately, because Follow puts accepted
    // values into the reference inside `object`.
    std::vector<std::unique_ptr<ktFDTDMaterialParameters>> entries;
    for (const EditedMaterial& item : materials) {
        entries.push_back(std::make_unique<ktFDTDMaterialParameters>());
        entries.back()->SetParent(&database);
        entries.back()->DeepCopyFrom(item.object);
    }
    database.SetEntries(std::move(entries));
    return true;
}
