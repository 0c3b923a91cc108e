/*
 * Edits two lists of a section's models in list dialogs whose rows are bound to the dialog's
 * working item. The active layer connections are edited directly in their list. The gratings are
 * first copied into EditedGrating items, and the list is rebuilt from these when the dialog
 * reports success.
 */
#include "circuit/popups/modellisteditors.h"

#include "ui/sheets/listeditordialog.h"
#include "ui/sheets/properties.h"
#include "wx/tdtw/models/couplingparms.h"
#include "wx/tdtw/models/csmodel.h"

namespace {

constexpr char kFormat[] = "%.7g";

/// Rows need variables that stay where they are. The kappas inside CouplingParms move when it is assigned one with
/// more modes.
struct EditedGrating {
    CouplingParms parms;
    // A copy taken from parms, and the one that the rows edit. Until GratParmEditor writes it
    // back, the kappas inside parms are out of date.
    ModeKappas kappas;
};

// Binds the rows to the variables of `grating`, which must therefore stay in place as long as the
// rows exist.
void AddGratingRows(ktPropertyRows& rows, EditedGrating& grating, ktNameSpace* nameSpace, bool locked) {
    auto& [parms, kappas] = grating;
    const auto addKappa = [&](const char* name, std::complex<double>& kappa, const char* units, const char* help = "") {
        rows.AddProp(name, help, kappa, units, kFormat, KTPropComplex::kRealImaginary, locked);
    };
    // Gets true where the other rows get `locked`: the flag that decides about locking is not to
    // be changed here.
    rows.AddProp("userDefined", "", parms.userDefined, true);
    rows.AddProp("gOrder", "", parms.gOrder, "", locked);
    rows.AddProp("gPeriod", "", parms.gPeriod, "µm", kFormat, locked);
    rows.AddProp("gPhase", "", parms.gPhase, "deg", kFormat, locked);
    rows.AddSpacer();
    addKappa("realKappa (Kr)", kappas.realKappa, "1/µm");
    addKappa("gainKappa (Kg)", kappas.gainKappa, "-");
    addKappa("lossKappa (Kl)", kappas.lossKappa, "1/µm", "above half of the section's loss the grating amplifies");
    rows.AddSpacer();
    rows.AddProp("gainVolFrac", "", parms.gainVolFrac, "", kFormat, locked);
    rows.AddProp("alGainKappa", "", parms.alGainKappa, "", locked);
    rows.AddSubheader("chirp parameters");
    rows.AddProp(
        "chirpFunc",
        "chirp function(Z), where Z=z/L - defines chirping of period: grating period(Z) = gPeriod*chirpFunc(Z)",
        parms.chirpFunc, "-", nameSpace, locked);
    rows.AddSubheader("apodisation parameters");
    rows.AddProp(
        "apodFunc",
        "apodisation function(Z), where Z=z/L - defines Z-dependence of grating strength: Kr, Kg, Kl multiplied "
        "by apodFunc(Z)",
        parms.apodFunc, "-", nameSpace, locked);
}

}  // namespace

bool CSModelConEditor::Execute(bool readOnly) {
    ktHomoListEditorDlg<CSModelConnection> dialog(getParent(), &GetEdited(), getTitle(), GetEditorPosn(), {530, 250});
    // The row edits r of the working item, not of a list element, so one row serves all
    // connections.
    dialog.AddProp("resistivity",
                   "electrical resistivity between contact and active layer (defined such that: resistance between "
                   "contact and active layer = resistivity/active layer area)",
                   dialog.GetWorkingItem().r, "ohm.µm²", kFormat, readOnly);
    return dialog.Execute();
}

bool GratParmEditor::Execute(bool readOnly) {
    List<CouplingParms>& list = GetEdited();
    List<EditedGrating> gratings;
    // The order of the list is kept, and each grating's kappas are taken out beside it.
    for (const CouplingParms& parms : list) gratings.append({parms, parms.Kappas()});

    ktHomoListEditorDlg<EditedGrating> dialog(getParent(), &gratings, getTitle(), GetEditorPosn(), {500, 310});
    dialog.setListLineFunction([](const auto&, int index) { return wxString::Format("CouplingParms %d", index); });
    EditedGrating& shown = dialog.GetWorkingItem();
    // Decided once, before the dialog runs, from the working item as it is then. Selecting another
    // grating later does not change it.
    AddGratingRows(dialog, shown, nameSpace_, readOnly || !shown.parms.userDefined);
    // Up to here the section's list is untouched, so leaving now discards every edit.
    if (!dialog.Execute()) return false;

    // Emptied and filled anew, because gratings may have been added or deleted and the old
    // elements no longer match by position.
    list.unalloc();
    for (auto& [parms, kappas] : gratings) {
        // Must come before the append, which would otherwise store the kappas from before the
        // edit.
        parms.Kappas() = kappas;
        list.append(parms);
    }
    return true;
}
