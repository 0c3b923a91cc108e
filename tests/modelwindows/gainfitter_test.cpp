#include "circuit/document/vqdevicenode.h"
#include "common/process/ktrun.h"
#include "support/dialoguser.h"
#include "support/formuser.h"
#include "support/gainspectra.h"
#include "support/griduser.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/dialogs/ddialog.h"
#include "ui/mainwindow/useractions.h"
#include "ui/sheets/propertysheet.h"
#include "wx/tdtw/gain/lorentzmodeldbase.h"
#include "wx/tdtw/modelwindows/gainfitterdialog.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// A laser whose wells have measured spectra, with the fitter open on it.
class GainFitter : public testing::Test, public CircuitIn<RunningProgram> {
protected:
    GainFitter() {
        KTString materials = folder.Read("materials.mat");
        materials.GSub("\nLEF 3\n", "\nLEF 3\nIMPORT_GAIN_SPECTRA spectra.txt\n");
        folder.Write("materials.mat", materials.Str());
        folder.Write("spectra.txt", SpectraText());
        AddFabryPerotLaser(2);
        ShowGainFitterDialog(TopWindow(), Models());
        dialog = FindShown<DDialog>();
        ShowAndActivate(*dialog);
    }

    TdtwLorentzModelDBase& Models() { return At<VqDeviceNode>("c").GetLorentzModelDBase(); }
    FormUser User() const { return FormUser(*dialog); }

    MessageBoxes boxes;
    wxWeakRef<DDialog> dialog;
};

TEST_F(GainFitter, AFitIsComparedWithItsSpectraAndCountsOnceItIsAccepted) {
    EXPECT_EQ(User().Chosen("IDC_MATCHOICE"), "Well");
    EXPECT_EQ(User().Chosen("IDC_POLNCHOICE"), "TE - not fitted");
    User().Press("IDC_ACCEPTFIT");
    User().Press("IDC_PLOTFUNCTION");
    User().Press("IDC_RUNFIT");
    User().Press("IDC_PLOTFUNCTION");
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("has not been run"), HasSubstr("No (up-to-date) results"),
                                         HasSubstr("choose a temperature")));
    EXPECT_THAT(User().Text("IDC_FITMESSAGE"), HasSubstr("Fitting Statistics:"));
    KeepScreenshot(*dialog, "gain-fitter");

    User().Choose("IDC_TEMPRCHOICE", 2);
    User().Press("IDC_PLOTFUNCTION");
    KeepScreenshot(*FindShown<vzChart>(), "gain-stacked");
    User().Choose("IDC_FUNCTIONCHOICE", 1);
    User().Press("IDC_PLOTFUNCTION");
    vzChart& chart = *FindShown<vzChart>();
    KeepScreenshot(chart, "gain-maximum");
    ASSERT_EQ(chart.XValues(1).size(), 7u) << "the densities from 2e18 on have gain at 40 degrees";
    for (std::size_t k = 0; k < 7; ++k) {
        const double N = chart.XValues(1)[k] * 1e18, peak = MeasuredGain(1.566 - 0.004 * N / 1e18, 40, N) / 1e4;
        EXPECT_NEAR(chart.YValues(1)[k], peak, 1e-3);
        EXPECT_NEAR(chart.YValues(2)[k], peak, 1e-6);
    }

    EXPECT_FALSE(Models().FindModel("Well", kGainTE));
    boxes.answer = wxID_CANCEL;
    User().Press("IDC_CLOSE");
    ASSERT_TRUE(dialog->IsShown());
    User().Press("IDC_ACCEPTFIT");
    EXPECT_EQ(User().Chosen("IDC_POLNCHOICE"), "TE - fitted");
    User().Press("IDC_ACCEPTFIT");
    EXPECT_THAT(boxes.texts.back(), HasSubstr("already been saved"));
    User().Press("IDC_CLOSE");
    EXPECT_FALSE(Models().fitterDialogOpen);

    Do("t.zstep=12");
    ShowGainFitterDialog(TopWindow(), Models());
    EXPECT_EQ(FormUser(*FindShown<DDialog>()).Chosen("IDC_POLNCHOICE"), "TE - needs re-fitting");
}

TEST_F(GainFitter, TheAnalysisShowsTheRangesAndItsSettingsGoIntoTheFit) {
    WhenShown<DDialog> user([&](DDialog& analysis) {
        const FormUser form(analysis);
        EXPECT_EQ(form.Text("IDC_N0"), "1.5e+18");
        form.Choose("IDC_TEMPRCHOICE", 2);
        EXPECT_EQ(form.Text("IDC_N0"), "2e+18");
        KeepScreenshot(analysis, "gain-analysis");

        WhenShown<ktPropertyEditor> inSheet([](ktPropertyEditor& sheet) {
            KeepScreenshot(sheet, "gain-settings");
            GridUser(sheet.GetPanel().GetGrid()).Enter(sheet.GetPanel().GetRow(sheet.GetPanel().GetNumRows()), "-1.5");
            sheet.Close();
        });
        form.Press("IDC_FITPARMS");
        form.Choose("IDC_PLOTCHOICE", 1);
        EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Wavelength shift too large")));
        form.Press("IDC_CLOSE");
    });
    User().Press("IDC_PREFITANALYSIS");
    User().Press("IDC_RUNFIT");
    EXPECT_THAT(User().Text("IDC_FITMESSAGE"), HasSubstr("Wavelength shift too large"));
}

TEST_F(GainFitter, ClosingStopsAFitAndTheDialogGoesWithItsProject) {
    bool closed = false;
    User().Get("IDC_FITMESSAGE").Bind(wxEVT_TEXT, [&](wxCommandEvent&) {
        if (!running || std::exchange(closed, true)) return;
        User().Press("IDC_RUNFIT");
        dialog->Close();
    });
    User().Press("IDC_RUNFIT");
    ASSERT_TRUE(closed && dialog->IsShown());
    EXPECT_THAT(User().Text("IDC_FITMESSAGE"), HasSubstr("Could not create new LorentzModel"));

    User().Press("IDC_RUNFIT");
    Do("app.closeall()");
    EXPECT_TRUE(WaitFor([&] { return !dialog; }));
    EXPECT_THAT(boxes.texts, ElementsAre());
}

}  // namespace
