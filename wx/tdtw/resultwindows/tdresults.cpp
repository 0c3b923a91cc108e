#include "wx/tdtw/resultwindows/tdresults.h"

#include <wx/notebook.h>
#include <wx/sizer.h>

#include <algorithm>

#include "ui/dialogs/controls.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/resultwindows/instrumentreadingsdlg.h"
#include "wx/tdtw/resultwindows/lifitpanel.h"
#include "wx/tdtw/resultwindows/oscopepanel.h"
#include "wx/tdtw/resultwindows/spectralplotpnl.h"

namespace {

constexpr int kFewestSteps = 3;

class TDResultsDlg : public DDialog {
public:
    explicit TDResultsDlg(wxWindow& parent) : DDialog(&parent, "IDD_TDRESULTS") {}

    template <class Page>
    void AddPage(const char* title, auto&&... arguments) {
        auto& notebook = DDTrapClass<wxNotebook>(*FindChild("IDC_DUMMY"));
        auto* page = new Page(&notebook, arguments...);
        notebook.AddPage(page, title);
        AddSlavePanel(page);
    }

    int DoExecute() override {
        GetSizer()->SetSizeHints(this);
        CentreOnParent();
        return DDialog::DoExecute();
    }
};

bool HasResultsOrSaysSo(const TDCalculator& calculator) {
    CheckHasResults(calculator);
    return !error.display();
}

}  // namespace

bool CheckHasResults(const TDCalculator& calculator) {
    if (!calculator.GetEngineDevice() || calculator.runData.doneStep == 0)
        error.set("There are no results. Please start a run in the TDTW Calculator.\n");
    else if (calculator.runData.doneStep < kFewestSteps)
        error.set("The run has too few time steps to show. Please make it longer.\n");
    return !error;
}

void ShowRunResults(wxWindow& parent, TDCalculator& calculator, OScopeSettings& scope) {
    if (!HasResultsOrSaysSo(calculator)) return;
    const TDist& settings = calculator.settings;
    TDRunData& run = calculator.runData;
    TDResultsDlg dialog(parent);
    dialog.AddPage<InstrumentReadingsDlg>("Instruments", settings.instruments, run, 0);
    dialog.AddPage<SpectralPlotPnl>("Spectra", settings, run, "");
    dialog.AddPage<OScopePanel>("Oscilloscope", settings, run, scope);
    dialog.AddPage<LIFitPanel>("LI Fit", settings.instruments, run);
    dialog.DoExecute();
}

void ShowInstrumentReadings(wxWindow& parent, TDCalculator& calculator, int position) {
    if (!HasResultsOrSaysSo(calculator)) return;
    TDResultsDlg dialog(parent);
    dialog.AddPage<InstrumentReadingsDlg>("Instruments", calculator.settings.instruments, calculator.runData, position);
    dialog.DoExecute();
}

void ShowSpectra(wxWindow& parent, TDCalculator& calculator, const KTString& monitorName) {
    if (!HasResultsOrSaysSo(calculator)) return;
    if (std::ranges::count(calculator.runData.monitors, monitorName, &CLMonitorRef::name) == 0) {
        error.set("%s", SpectralPlotPnl::kNothingToPlot);
        error.display();
        return;
    }
    TDResultsDlg dialog(parent);
    dialog.AddPage<SpectralPlotPnl>("Spectra", calculator.settings, calculator.runData, monitorName);
    dialog.DoExecute();
}
