/*
 * Fits multiple-Lorentzian gain models to the measured spectra of a circuit's materials and stores
 * the accepted ones in a model database. Choosing a material and then a polarisation loads the
 * settings of a stored model and, if that is up to date, offers its temperatures for plotting. A
 * run fits a pending model in the database, reporting through callbacks of the database's fitter,
 * and the result stays provisional until it is accepted. The dialog is modeless and there is one
 * at a time, so the circuit, the materials or the database itself can change or vanish while it is
 * open.
 */
#include "wx/tdtw/modelwindows/gainfitterdialog.h"

#include <wx/choice.h>
#include <wx/gauge.h>
#include <wx/msgdlg.h>
#include <wx/textctrl.h>
#include <wx/weakref.h>

#include <optional>

#include "common/materials/materbase.h"
#include "common/process/ktrun.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/ddialog.h"
#include "ui/mainwindow/useractions.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/gain/lorentzmodeldbase.h"
#include "wx/tdtw/materials/mater.h"
#include "wx/tdtw/modelwindows/gainplots.h"
#include "wx/tdtw/modelwindows/prefitanalysis.h"

namespace {

constexpr char kNoMaterial[] = "Error: No material selected\n";
constexpr char kNoPolarisation[] = "Error: No polarisation selected\n";
constexpr char kNoModel[] = "Error: Could not create new LorentzModel.\n";
constexpr char kRule[] = "-------------------------------------------\n";

/// A material with measured spectra. It is looked up by its name for each use: its file may change meanwhile.
struct ImportingMaterial {
    KTString name;
    KTString fileName;
    std::vector<int> polarisations;
};

// Lists materials with imported gain for TE, TM or both, in that order. When several databases
// list the same name, the first one found is kept, so the name stays unique as a key.
std::vector<ImportingMaterial> ListImportingMaterials(GainModelCircuit& circuit) {
    std::vector<ImportingMaterial> materials;
    for (const Materbase* database : circuit.GetActiveDatabases()) {
        for (const MaterB* base : database->maters) {
            const auto* material = dynamic_cast<const Mater*>(base);
            if (!material || std::ranges::count(materials, KTString(material->name), &ImportingMaterial::name))
                continue;
            ImportingMaterial entry{material->name, database->fileName, {}};
            if (material->gainTE.import) entry.polarisations.push_back(kGainTE);
            if (material->gainTM.import) entry.polarisations.push_back(kGainTM);
            if (!entry.polarisations.empty()) materials.push_back(std::move(entry));
        }
    }
    return materials;
}

/// Fills a choice whose first line only asks for one of the others. A single one is chosen at once.
void Offer(wxChoice& choice, const char* prompt, const wxArrayString& entries) {
    choice.Set(entries);
    choice.Insert(prompt, 0);
    choice.SetSelection(entries.size() == 1 ? 1 : 0);
}

// A null `database_` means that the dialog is closed, even if the window still exists for a while.
// Whatever uses the database has to rule that out first.
class TdtwGainFitterDlg : public DDialog, private ktEventListener {
public:
    explicit TdtwGainFitterDlg(TdtwLorentzModelDBase& database);
    // Also covers a window destroyed without CloseWindow, for instance along with its parent.
    // After a normal close this finds nothing left to do.
    ~TdtwGainFitterDlg() override { LeaveDatabase(); }

    bool IsOn(const TdtwLorentzModelDBase& database) const { return database_ == &database; }
    bool IsClosed() const { return !database_; }

    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;
    void CloseWindow(int code) override;

private:
    void OnEvent(ktEvent& deleting, int) override;
    void LeaveDatabase();
    bool CanDo(const wxString& name) const;
    void Do(const wxString& name);

    const ImportingMaterial* GetMaterial() const;
    /// 0 while none is chosen.
    int GetPolarisation() const;
    TdtwLorentzModel* FindStoredModel() const;
    bool IsUpToDate(TdtwLorentzModel* model) const;
    bool TakeCircuitSettings();
    std::optional<GainSpectra> LoadSpectra() const;

    void ListMaterials();
    void SelectMaterial();
    void NamePolarisations();
    void SelectPolarisation();
    void ClearResults();
    void OfferPlotsOf(const TdtwLorentzModel& model);
    void Tell(const KTString& text) { messages_.AppendText(ToWx(text)); }

    void RunFit();
    bool FitPendingModel();
    void PlotResults();
    bool Accept();
    bool SettleUnacceptedFit();

    TdtwLorentzModelDBase* database_;
    std::vector<ImportingMaterial> materials_;
    TdtwGainFitSettings settings_;
    TdtwLorentzModel* unaccepted_ = nullptr;  ///< the database's pending model, once it is fitted
    // Tells a result that was already saved from a fit that was never run, as `unaccepted_` is
    // null in both cases.
    bool accepted_ = false;
    // Set for this dialog's own fit only, whereas `running` covers other calculations too. Closing
    // may kill the former but not the latter.
    bool fitting_ = false;

    wxChoice& materialChoice_ = DDTrapClass<wxChoice>(*FindChild("IDC_MATCHOICE"));
    wxChoice& polarisationChoice_ = DDTrapClass<wxChoice>(*FindChild("IDC_POLNCHOICE"));
    wxChoice& functionChoice_ = DDTrapClass<wxChoice>(*FindChild("IDC_FUNCTIONCHOICE"));
    wxChoice& temperatureChoice_ = DDTrapClass<wxChoice>(*FindChild("IDC_TEMPRCHOICE"));
    wxGauge& gauge_ = DDTrapClass<wxGauge>(*FindChild("IDC_PROGBAR"));
    wxTextCtrl& messages_ = DDTrapClass<wxTextCtrl>(*FindChild("IDC_FITMESSAGE"));
};

/// It is a child of the main window, so that an editor that is closed during a fit does not take it along.
TdtwGainFitterDlg::TdtwGainFitterDlg(TdtwLorentzModelDBase& database)
    : DDialog(TopWindow(), "IDD_TDTWGAINFITTER"), database_(&database) {
    // Without this, `database_` would dangle once the project is closed under the open dialog.
    ListenTo(database.lifetime, KTEVT_DELETING);
    database.fitterDialogOpen = true;
    messages_.SetFont(ktFixedPitchFont().Smaller());
    ktInsetText(messages_);
    functionChoice_.SetSelection(kStackedGainSpectra);
    CheckDlgButton("IDC_AUTORUN", database.autoRun);
    Bind(wxEVT_UPDATE_UI, [this](wxUpdateUIEvent& event) {
        const auto* control = dynamic_cast<wxControl*>(event.GetEventObject());
        // The message box is left out because CanDo would disable it during a run, just when the
        // fit writes to it.
        if (control && control != &messages_ && control->GetName().StartsWith("IDC_"))
            event.Enable(CanDo(control->GetName()));
    });
    ListMaterials();
}

// Commands

bool TdtwGainFitterDlg::CanDo(const wxString& name) const {
    if (name == "IDC_CLOSE" || name == "IDC_PROGBAR") return true;
    if (running || !database_) return false;
    if (name == "IDC_POLNCHOICE" || name == "IDC_FITPARMS") return GetMaterial();
    if (name == "IDC_FUNCTIONCHOICE" || name == "IDC_TEMPRCHOICE") return !temperatureChoice_.IsEmpty();
    return true;
}

void TdtwGainFitterDlg::OnCommand(wxWindow&, const wxString& name, wxCommandEvent& event) {
    if (name == "IDC_CLOSE") return CloseWindow(kDialogCancel);
    // Tell raises text events of its own, which are no commands. CanDo is asked again because a
    // command can arrive before the control has been greyed.
    if (event.GetEventType() == wxEVT_TEXT || !CanDo(name)) return;
    Do(name);
    // The handlers only set `error`; it is shown here, in one place, after they return.
    error.display();
}

void TdtwGainFitterDlg::Do(const wxString& name) {
    if (name == "IDC_MATCHOICE") {
        SelectMaterial();
    } else if (name == "IDC_POLNCHOICE") {
        SelectPolarisation();
    } else if (name == "IDC_PREFITANALYSIS") {
        if (const auto spectra = LoadSpectra(); spectra && TakeCircuitSettings())
            ShowPreFitAnalysis(this, *spectra, settings_, database_->GetNameSpace());
    } else if (name == "IDC_FITPARMS") {
        if (TakeCircuitSettings()) EditGainFitSettings(this, settings_, database_->GetNameSpace());
    } else if (name == "IDC_RUNFIT") {
        RunFit();
    } else if (name == "IDC_AUTORUN") {
        database_->autoRun = IsDlgButtonChecked("IDC_AUTORUN");
        database_->GetCircuit()->OnGainModelsChanged(true);
    } else if (name == "IDC_PLOTFUNCTION") {
        PlotResults();
    } else if (name == "IDC_ACCEPTFIT") {
        Accept();
    }
}

// What is chosen

const ImportingMaterial* TdtwGainFitterDlg::GetMaterial() const {
    const int line = materialChoice_.GetSelection();
    return line > 0 ? &materials_[line - 1] : nullptr;
}

int TdtwGainFitterDlg::GetPolarisation() const {
    const int line = polarisationChoice_.GetSelection();
    return GetMaterial() && line > 0 ? GetMaterial()->polarisations[line - 1] : 0;
}

TdtwLorentzModel* TdtwGainFitterDlg::FindStoredModel() const {
    return GetPolarisation() ? database_->FindModel(GetMaterial()->name, GetPolarisation()) : nullptr;
}

// Finding out whether a model is out of date can itself raise an error. That counts as not up to
// date and is then dropped, so that merely asking leaves no message behind.
bool TdtwGainFitterDlg::IsUpToDate(TdtwLorentzModel* model) const {
    const ErrorSetAside pendingError;
    const bool upToDate = model && model->IsPrepared() && !model->IsOutOfDate() && !error;
    error.reset();
    return upToDate;
}

/// The circuit may change while the dialog is open.
bool TdtwGainFitterDlg::TakeCircuitSettings() {
    settings_.tStep = database_->GetCircuit()->GetTimeStep();
    settings_.lambdaCentre = database_->GetCircuit()->GetLambdaCentre();
    // An error from reading the circuit comes first and is not overwritten. Negating "greater than
    // 0" also rejects a NaN, which "<= 0" would let through.
    if (!error && !(settings_.tStep > 0)) error.set("tStep is <=0");
    if (!error && !(settings_.lambdaCentre > 0)) error.set("lambdaCentre is <=0");
    return !error;
}

std::optional<GainSpectra> TdtwGainFitterDlg::LoadSpectra() const {
    if (!GetPolarisation()) return error.set("%s", GetMaterial() ? kNoPolarisation : kNoMaterial), std::nullopt;
    const Mater* material = database_->GetCircuit()->FindActiveMaterial(GetMaterial()->name);
    if (!material) return std::nullopt;
    TdtwGainFitter reader;
    if (KTString message; !reader.LoadSpectra(*material, GetPolarisation(), message))
        return error.set("%s\n", message.Chars()), std::nullopt;
    // Returned as a copy, because the reader that holds the spectra ends with this function.
    return *reader.GetSpectra();
}

void TdtwGainFitterDlg::ListMaterials() {
    if (TakeCircuitSettings()) materials_ = ListImportingMaterials(*database_->GetCircuit());
    wxArrayString names;
    for (const ImportingMaterial& material : materials_) names.Add(ToWx(material.name));
    Offer(materialChoice_, "<Choose material>", names);
    // Has to run even when nothing was chosen, to bring the dependent fields in line. It also
    // clears the message box, so the text below must come after it.
    SelectMaterial();
    if (materials_.empty() && !error) Tell("No active section has a material with imported gain spectra.\n");
}

void TdtwGainFitterDlg::SelectMaterial() {
    const ImportingMaterial* material = GetMaterial();
    SetDlgItemText("IDC_MATFILENAME", material ? material->fileName.Chars() : "");
    wxArrayString lines;
    // Blank lines hold the places until NamePolarisations writes the texts. Setting texts in place
    // lets them be renewed after an acceptance without losing the selection.
    lines.resize(material ? material->polarisations.size() : 0);
    Offer(polarisationChoice_, "<Choose polarisation>", lines);
    NamePolarisations();
    SelectPolarisation();
}

void TdtwGainFitterDlg::NamePolarisations() {
    const ImportingMaterial* material = GetMaterial();
    if (!material) return;
    // Starts at 1 to step over the prompt.
    for (unsigned line = 1; const int polarisation : material->polarisations) {
        TdtwLorentzModel* model = database_->FindModel(material->name, polarisation);
        const wxString state = !model ? " - not fitted" : IsUpToDate(model) ? " - fitted" : " - needs re-fitting";
        polarisationChoice_.SetString(line++, (polarisation == kGainTE ? "TE" : "TM") + state);
    }
}

void TdtwGainFitterDlg::SelectPolarisation() {
    ClearResults();
    TdtwLorentzModel* model = FindStoredModel();
    // The settings are taken from an outdated model too, so a new fit starts from the ones used
    // last. With no stored model the present settings stay.
    if (model) settings_.CopyFrom(database_->GetNameSpace(), model->GetFitSettings());
    if (IsUpToDate(model)) OfferPlotsOf(*model);
}

// Forgets an unaccepted fit without asking. Only the pointer is dropped here; the pending model is
// left to the database.
void TdtwGainFitterDlg::ClearResults() {
    unaccepted_ = nullptr;
    accepted_ = false;
    messages_.Clear();
    gauge_.SetValue(0);
    temperatureChoice_.Clear();
}

void TdtwGainFitterDlg::OfferPlotsOf(const TdtwLorentzModel& model) {
    wxArrayString temperatures;
    for (const double temperature : model.GetTable().temperatures)
        temperatures.Add(wxString::Format("%g", temperature));
    Offer(temperatureChoice_, "<Choose temp>", temperatures);
}

// The fit

void TdtwGainFitterDlg::RunFit() {
    // Comes first because it empties the message box that the refusals below write to, and because
    // `unaccepted_` must not outlive the pending model about to be replaced.
    ClearResults();
    if (!GetPolarisation()) return Tell(GetMaterial() ? kNoPolarisation : kNoMaterial);
    if (!TakeCircuitSettings()) return;
    if (KTString faults; !settings_.Validate(faults)) return Tell(faults);
    if (!FitPendingModel()) return Tell(kNoModel);

    KTString statistics;
    database_->fitter.ReportSummary(statistics);
    Tell(KTString("Fitting completed\n") + kRule + "Fitting Statistics:\n" + statistics + kRule);
    OfferPlotsOf(*unaccepted_);
}

// Runs the fit inside the model's Update, with the fitter's callbacks feeding the message box and
// the gauge. True only if there was no error and the model came out prepared; only then is
// `unaccepted_` set.
bool TdtwGainFitterDlg::FitPendingModel() {
    TdtwGainFitter& fitter = database_->fitter;
    fitter.Clear();
    TdtwLorentzModel* model = database_->NewPendingModel(GetMaterial()->name, GetPolarisation());
    if (model) {
        model->SetFitSettings(settings_);
        fitter.onMessage = [this](const KTString& text) { Tell(text); };
        fitter.onProgress = [this](int item, int numItems) {
            gauge_.SetRange(numItems);
            gauge_.SetValue(item);
        };
        const RunSignal calculation;
        fitting_ = true;
        model->Update();
        fitting_ = false;
        // The callbacks capture this dialog, while the fitter belongs to the database, which can
        // outlive it.
        fitter.onMessage = nullptr;
        fitter.onProgress = nullptr;
    }
    if (error) {
        const KTString reason(Trimmed(error.chars(true)));
        // The fitter may already have written the same reason through its callback, so it is added
        // only if the box lacks it.
        if (!messages_.GetValue().Contains(ToWx(reason))) Tell(reason);
        Tell("\n");
        return false;
    }
    unaccepted_ = model && model->IsPrepared() ? model : nullptr;
    return unaccepted_;
}

void TdtwGainFitterDlg::PlotResults() {
    // A fresh fit goes before the stored model, so the user can judge it before accepting.
    TdtwLorentzModel* model = unaccepted_ ? unaccepted_ : FindStoredModel();
    if (temperatureChoice_.IsEmpty() || !IsUpToDate(model)) return error.set("No (up-to-date) results to plot");
    const int temperature = temperatureChoice_.GetSelection() - 1;
    if (temperature < 0 || temperature >= std::ssize(model->GetTable().temperatures))
        return error.set("Please choose a temperature");
    if (const auto spectra = LoadSpectra())
        PlotGainFit(functionChoice_.GetSelection(), *model, *spectra, temperature,
                    IsDlgButtonChecked("IDC_PLOTINTERPS"), this, IsDlgButtonChecked("IDC_PLOTLONGLIFE"));
}

bool TdtwGainFitterDlg::Accept() {
    if (!unaccepted_) {
        error.set(accepted_ ? "Fitting results have already been saved" : "Fitting has not been run");
        return false;
    }
    // The question is asked only if there is a stored model to lose. After a "No" the fit stays
    // unaccepted and can still be plotted or accepted.
    if (FindStoredModel()) {
        const KTString question = ktFormat(
            "Accepting the fitting results will overwrite the current \"%s\" parameters for tStep = %g ns, "
            "lambdaCentre = %g µm. Do you wish to continue?",
            GetMaterial()->name.Chars(), settings_.tStep, settings_.lambdaCentre);
        if (wxMessageBox(ToWx(question), "Accept Fitting Results", wxYES_NO | wxICON_WARNING, this) != wxYES)
            return false;
    }
    // From here on the result is found through FindStoredModel, and closing no longer asks about
    // it. The lines are renamed after the database has taken the model, so that they show it as
    // fitted.
    unaccepted_ = nullptr;
    accepted_ = true;
    database_->AcceptPendingModel();
    NamePolarisations();
    return true;
}

// The end

void TdtwGainFitterDlg::CloseWindow(int code) {
    // RunFit is still on the call stack, so the window cannot go yet. This only requests the stop;
    // the user closes again afterwards.
    if (fitting_) {
        error.append("Killed");
        error.code = kErrorUserAbort;
    } else if (SettleUnacceptedFit()) {
        LeaveDatabase();
        DDialog::CloseWindow(code);
    }
}

/// False when the dialog is to stay.
bool TdtwGainFitterDlg::SettleUnacceptedFit() {
    if (!unaccepted_) return true;
    if (running) return warnfn("Wait for the end of the calculation: the fitting results are not accepted yet."), false;
    const int answer = wxMessageBox("Do you wish to accept your fitting results before exiting?",
                                    "Multiple Lorentzian Gain Fitter", wxYES_NO | wxCANCEL | wxICON_WARNING, this);
    // Declining the overwrite question inside Accept also keeps the dialog open, just as Cancel
    // does.
    return answer == wxNO || (answer == wxYES && Accept());
}

void TdtwGainFitterDlg::OnEvent(ktEvent&, int) {
    // The database is already being deleted, so it is forgotten before LeaveDatabase could write
    // to it. Nothing is asked here: a fit not yet accepted is lost with the database.
    database_ = nullptr;
    LeaveDatabase();
    Hide();
    Destroy();
}

// May run twice, at closing and again in the destructor; the null check makes the second time
// harmless.
void TdtwGainFitterDlg::LeaveDatabase() {
    RemoveAllSources();
    if (database_) database_->fitterDialogOpen = false;
    database_ = nullptr;
    unaccepted_ = nullptr;
    settings_.CopyFrom(nullptr, TdtwGainFitSettings());  // its expressions belong to the project
}

}  // namespace

void ShowGainFitterDialog(wxWindow* parent, TdtwLorentzModelDBase& database) {
    // The weak reference turns null by itself when the window is destroyed.
    static wxWeakRef<TdtwGainFitterDlg> dialog;
    // Closing can be refused, by Cancel or by a running fit. The dialog for the other database
    // then stays and is the one raised below.
    if (dialog && !dialog->IsOn(database) && !dialog->IsClosed()) dialog->Close();
    if (!dialog || dialog->IsClosed()) {
        // Reading the materials lets the user work on, and perhaps close the parent or the project.
        const wxRect place = parent ? parent->GetScreenRect() : wxRect();
        dialog = new TdtwGainFitterDlg(database);
        if (dialog) dialog->SetupWindow();
        // The database may have been deleted during the two steps above, which closes the dialog
        // or even destroys it; then there is nothing to show.
        if (!dialog || dialog->IsClosed()) return;
        if (!place.IsEmpty()) ktPlaceDialog(*dialog, dialog->GetRect().CentreIn(place).GetPosition());
    }
    dialog->Show();
    dialog->Raise();
}
