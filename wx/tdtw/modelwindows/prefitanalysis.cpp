/*
 * Lets the user look at measured gain spectra before a fit and edit the settings the fit will use.
 * The dialog plots the spectra of one temperature, raw or as sampled under the current settings,
 * and shows the main ranges beside them. Its settings button opens the property editor on the same
 * settings object and then plots again, so the effect of a change is seen at once. The editor can
 * also be opened by itself through EditGainFitSettings.
 */
#include "wx/tdtw/modelwindows/prefitanalysis.h"

#include "common/errors/kterror.h"
#include "ui/charts/lines/vzchartw.h"
#include "ui/dialogs/ddialog.h"
#include "ui/grid/propertygrid.h"
#include "ui/sheets/propertysheet.h"
#include "wx/tdtw/gain/gaincurves.h"
#include "wx/tdtw/gain/gainfitsettings.h"
#include "wx/tdtw/gain/gainspectra.h"
#include "wx/tdtw/modelwindows/chartpane.h"
#include "wx/tdtw/modelwindows/gainplots.h"

namespace {

class TdtwFitSettingsEditor : public ktPropertyEditor {
public:
    TdtwFitSettingsEditor(wxWindow* parent, TdtwGainFitSettings& settings, ktNameSpace* nameSpace);

private:
    // Goes by the value shown in the grid, not by the setting. The start density is found by the
    // name given to AddProp, so the two strings must be changed together.
    void FollowExtrapUp() {
        GetPanel().SetPropReadOnly("extrapUpStartN", !GetPanel().GetGrid().GetRowValue(extrapUp_).GetBool());
    }

    // Lets the change handler recognise its row; it is set before the handler is bound.
    Row* extrapUp_;
};

TdtwFitSettingsEditor::TdtwFitSettingsEditor(wxWindow* parent, TdtwGainFitSettings& settings, ktNameSpace* nameSpace)
    : ktPropertyEditor(parent, "Gain Fitting Parameters") {
    // For the editable rows that take the name space. With auto& the row is bound to the setting
    // itself, whatever its type, and not to a copy.
    const auto add = [&](const char* name, const char* help, auto& parameter, const char* units = "") {
        AddProp(name, help, parameter, units, nameSpace);
    };
    AddSubheader("TDCalculator Settings (read only)");
    // The final true makes this row and the next read only. Both values enter the free spectral
    // range that the dialog shows.
    AddProp("tStep", "tStep of TDTW simulation", settings.tStep, "ns", "%.8g", true);
    AddProp("lambdaCentre", "Central wavelength of TDTW simulation", settings.lambdaCentre, "µm", "%.8g", true);

    AddSubheader("Basic Settings");
    add("endN", "Carrier density at which to end fitting", settings.endN, "cm^-3");

    AddSubheader("Fit Improvement");
    add("numLoopSteps", "Number of loop fitting steps", settings.numLoopSteps);
    add("numLambdaSamples",
        "Number of wavelength samples (n.b. imported spectra are fitted with splines and then re-sampled)",
        settings.numLambdaSamples);
    add("fitFrac",
        "Defines the central proportion of the free spectral range in which sample data are used for gain fitting; "
        "sample data outside this window are not used",
        settings.fitFrac);
    add("peakFitFrac",
        "Defines the central proportion of the free spectral range in which sample data are used for the fitting of "
        "the peak region; sample data outside this window are not used",
        settings.peakFitFrac);
    add("peakCurvWeight", "Weighting factor for peak curvature fitting", settings.peakCurveWeight);
    AddProp("givePriorityToPeak", "Give priority to fitting the peak region", settings.givePriorityToPeak);

    AddSubheader("Extrapolation Settings");
    add("numExtrapPoints", "Number of previously fitted carrier density points to use in extrapolation",
        settings.numExtrapPoints);
    // In the stacked plot a density at or below this value is drawn as extrapolated.
    add("extrapDownStartN", "Carrier density at which to start downward extrapolation (to lower carrier densities)",
        settings.extrapDownStartN, "cm^-3");
    extrapUp_ = AddProp(
        "extrapUp", "Enables upwards extrapolation to higher carrier densities lying between ExtrapUpStartN to EndN",
        settings.extrapUp);
    // Starts read only unless extrapUp is already set; afterwards FollowExtrapUp keeps the two
    // rows in step.
    AddProp("extrapUpStartN", "Carrier density at which to start upwards extrapolation (to higher carrier densities)",
            settings.mExtrapUpStartN, "cm^-3", nameSpace, !settings.extrapUp);
    AddProp("extrapAndRefit", "Set to true to use extrapolated spectra as initial guesses for subsequent fitting",
            settings.extrapAndRefit);

    AddSubheader("Scaling Options");
    add("gainScale", "Factor by which to scale sample spectra gain values", settings.gainScale);
    // The stacked plot compares endN with sample densities already multiplied by this: with 0.5, a
    // sample at 4e18 counts as 2e18.
    add("NScale", "Factor by which to scale sample carrier density values", settings.NScale);
    add("lambdaShift", "Amount by which to shift sample spectra", settings.lambdaShift, "µm");

    GetPanel().GetGrid().Bind(wxEVT_PROPEDITOR_CHANGED, [this](wxPropEditorEvent& event) {
        // Lets other handlers of the same event run as well.
        event.Skip();
        if (event.GetRow() == extrapUp_) FollowExtrapUp();
    });
}

class TdtwPreFitAnalDlg : public DDialog {
public:
    TdtwPreFitAnalDlg(wxWindow* parent, const GainSpectra& spectra, TdtwGainFitSettings& settings,
                      ktNameSpace* nameSpace)
        : DDialog(parent, "IDD_PREFITANALYSIS"),
          spectra_(spectra),
          settings_(settings),
          chart_(*FindChild("IDC_CANVASDUMMY")) {
        // Kept in the dialog so that OnCommand can hand it on to the settings editor.
        SetNameSpace(nameSpace);
        // Listed in stored order, so temperature_ is an index from 0 into the spectra: with 300
        // and 320, choosing 320 gives 1.
        std::vector<std::string> temperatures;
        for (const double temperature : spectra.temperatures) temperatures.push_back(ktFormat("%g", temperature).Str());
        DConnect(temperature_, "IDC_TEMPRCHOICE", temperatures);
        // The position in the choice: 0 plots the raw spectra, anything else the sampled ones.
        DConnect(sampled_, "IDC_PLOTCHOICE");
    }

    void SetupWindow() override {
        DDialog::SetupWindow();
        // The first plot waits until the base class has set up the window, since it writes to the
        // controls.
        Plot();
    }

    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override {
        if (name == "IDC_CLOSE") return CloseWindow(kDialogCancel);
        // There is no return after the editor: the fields are read and everything is plotted
        // again, just as for the plot controls. Commands with other names go to the base class
        // without a new plot.
        if (name == "IDC_FITPARMS")
            EditGainFitSettings(this, settings_, GetNameSpace());
        else if (name != "IDC_PLOT" && name != "IDC_PLOTCHOICE" && name != "IDC_TEMPRCHOICE")
            return DDialog::OnCommand(control, name, event);
        GetData();
        Plot();
    }

private:
    void Plot() {
        const auto show = [this](const char* field, double value) { SetDlgItemText(field, ktFormat("%.3g", value)); };
        show("IDC_LAMRANGE", FreeSpectralRange(settings_.lambdaCentre, settings_.tStep));
        show("IDC_MINN", spectra_.Nlow);
        show("IDC_MAXN", spectra_.Nhigh);
        show("IDC_N0", FirstTransparentDensity(spectra_, temperature_));
        // front() and back() need at least one wavelength, and they are the least and the greatest
        // only if the list ascends.
        show("IDC_MINLAMBDA", spectra_.wavelengths.front());
        show("IDC_MAXLAMBDA", spectra_.wavelengths.back());
        // A null chart leaves the previous picture in place, and the reason is displayed below.
        if (auto chart = sampled_ ? SampledSpectraChart(spectra_, temperature_, settings_)
                                  : RawSpectraChart(spectra_, temperature_))
            chart_.Show(std::move(chart));
        error.display();
    }

    // Both are references, so the caller's objects must outlive the dialog, and edits reach the
    // caller's settings directly.
    const GainSpectra& spectra_;
    TdtwGainFitSettings& settings_;
    ChartPane chart_;
    int temperature_ = 0;
    int sampled_ = 0;
};

}  // namespace

void EditGainFitSettings(wxWindow* parent, TdtwGainFitSettings& settings, ktNameSpace* nameSpace) {
    // The answer of Execute is not passed on, so a caller cannot tell from this call whether
    // anything was changed; the dialog above simply plots again.
    TdtwFitSettingsEditor(parent, settings, nameSpace).Execute();
}

void ShowPreFitAnalysis(wxWindow* parent, const GainSpectra& spectra, TdtwGainFitSettings& settings,
                        ktNameSpace* nameSpace) {
    TdtwPreFitAnalDlg(parent, spectra, settings, nameSpace).DoExecute();
}
