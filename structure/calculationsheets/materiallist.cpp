#include "structure/calculationsheets/materiallist.h"

#include <algorithm>

#include "common/materials/materbase.h"
#include "common/text/numbertext.h"
#include "editor/document/ktdevice.h"
#include "structure/calculationsheets/parameterrows.h"
#include "structure/fdtd/ktfdtdmaterials.h"
#include "ui/sheets/listeditordialog.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr int kAutomatic = 1;
constexpr const char* kEpsModels =
    "Automatic;Debye medium;Drude model;Lorentz medium;Static material;Static gain;Dynamic gain";
constexpr const char* kMuModels = "Automatic;Drude model;Lorentz medium;Static material";
constexpr int kMuModelCodes[] = {1, 3, 4, 5};

/// A document object as an item of a list editor, which copies its items.
template <class Object>
struct Copied {
    Copied() = default;
    Copied(const Copied& other) { *this = other; }
    Copied& operator=(const Copied& other) {
        if (this != &other) object.DeepCopyFrom(other.object);
        return *this;
    }

    Object object;
};

// Poles

/// The rows of the pole are also what its line in the list shows.
template <class Pole>
bool EditPoles(wxWindow* parent, const wxPoint& position, const char* title, ktFDTDPoleModel& model,
               const std::vector<ktParameterRow>& rows) {
    List<Copied<Pole>> poles;
    for (int i = 1; i <= model.GetNumPoles(); ++i) {
        Copied<Pole> pole;
        pole.object.DeepCopyFrom(*model.GetPole(i));
        poles.append(pole);
    }

    ktHomoListEditorDlg<Copied<Pole>> dialog(parent, &poles, title, position, {530, 250});
    dialog.setListLineFunction([](const auto&, int i) { return wxString::Format("Pole %d", i); });
    Pole& shown = dialog.GetWorkingItem().object;
    shown.SetParent(&model);
    for (const ktParameterRow& row : rows) ktAddRow(dialog, shown, row);
    if (!dialog.Execute()) return false;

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
    MaterialNames(ktDevice* document, const ktFDTDMaterialParamsDatabase& parameters) {
        if (const Materbase* database = document ? document->GetMaterialsDatabase() : nullptr)
            for (const MaterB* material : database->maters) Add(material->name, material->name, material);
        const char* why = materials_.empty() ? " (no materials database)" : " (not in materials database)";
        for (int i = 1; i <= parameters.GetNumEntries(); ++i) {
            const KTString name = parameters.GetEntry(i)->material.GetName();
            if (IndexOf(name) < 0) Add(name, name + why, nullptr);
        }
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
    EditedMaterial(const ktFDTDMaterialParameters& entry, const MaterialNames& names) {
        object.DeepCopyFrom(entry);
        material = names.IndexOf(entry.material.GetName());
        x = entry.material.GetXParam();
        y = entry.material.GetYParam();
    }

    /// A composition that was not entered becomes the material's default.
    void ApplyMaterial(const MaterialNames& names) {
        ktMaterialRef& reference = object.material;
        const bool xEntered = x != reference.GetXParam(), yEntered = y != reference.GetYParam();
        if (const MaterB* chosen = names.GetMaterial(material))
            reference.SetMaterial(*chosen);
        else
            reference.SetName(names.GetName(material));
        if (xEntered && reference.HasXParam()) reference.SetXParam(x);
        if (yEntered && reference.HasYParam()) reference.SetYParam(y);
    }

    int material = 0;
    ktParameter<double> x, y;
};

void AddMaterialRows(ktPropertyRows& rows, EditedMaterial& edited, const MaterialNames& names) {
    rows.AddSubheader("Material");
    rows.AddProp("Material", "material of the materials database to which these parameters apply", edited.material,
                 names.GetLabels(), nullptr);
    rows.AddProp("XParam", "x-parameter for the material (ignored if the material has no x-parameter)", edited.x, "",
                 nullptr);
    rows.AddProp("YParam", "y-parameter for the material (ignored if the material has no y-parameter)", edited.y, "",
                 nullptr);
}

KTString UsedFor(const char* model) {
    return KTString(" (used if the model is ") + model + ")";
}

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

}  // namespace

bool ktEditDispersiveMaterials(wxWindow* parent, const wxPoint& position, ktFDTDMaterialParamsDatabase& database) {
    const MaterialNames names(database.GetDevice(), database);
    List<EditedMaterial> materials;
    for (int i = 1; i <= database.GetNumEntries(); ++i) materials.append({*database.GetEntry(i), names});

    ktHomoListEditorDlg<EditedMaterial> dialog(parent, &materials, "Dispersive Materials", position, {720, 640});
    dialog.setListLineFunction([&names](const EditedMaterial& item, int) {
        const KTString& name = names.GetName(item.material);
        return name.Empty() ? wxString("(undefined)") : ToWx(name);
    });
    EditedMaterial& shown = dialog.GetWorkingItem();
    shown.object.SetParent(&database);
    AddMaterialRows(dialog, shown, names);
    AddModelRows(dialog, &dialog, shown.object);
    if (!dialog.Execute()) return false;

    std::vector<std::unique_ptr<ktFDTDMaterialParameters>> entries;
    for (EditedMaterial& item : materials) {
        item.ApplyMaterial(names);
        entries.push_back(std::make_unique<ktFDTDMaterialParameters>());
        entries.back()->SetParent(&database);
        entries.back()->DeepCopyFrom(item.object);
    }
    database.SetEntries(std::move(entries));
    return true;
}
