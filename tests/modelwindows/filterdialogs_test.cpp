#include "wx/tdtw/modelwindows/filterdialogs.h"

#include "circuit/document/vqdevice.h"
#include "circuit/sections/timestep.h"
#include "circuit/sections/vqdispwgsection.h"
#include "support/dialoguser.h"
#include "support/formuser.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "ui/dialogs/ddialog.h"
#include "ui/mainwindow/useractions.h"
#include "wx/tdtw/filters/dispmodel.h"
#include "wx/tdtw/filters/filtertest.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class FilterDialogs : public testing::Test, public CircuitIn<RunningProgram> {
protected:
    /// A resonance behind a delay.
    static SmatSpectrum Resonance() {
        SmatSpectrum spectrum;
        spectrum.Alloc(401, 2, 1);
        for (const int port : {1, 2}) spectrum.SetPortData(port, port, 1, 1, "ID", "");
        spectrum.SetSpectrumIndex(1, 1, 2, 1, 1);
        for (int l = 1; l <= 401; ++l) {
            const double offset = (l - 201) * 2e-4;
            const std::complex<double> value = std::polar(1.0, 300 * offset) / std::complex(1.0, -offset / 0.006);
            spectrum.DefineWavelength(l, 1.55 + offset);
            spectrum.DefineAmplitude(1, l, value.real(), value.imag());
        }
        return spectrum;
    }

    MessageBoxes boxes;
};

TEST_F(FilterDialogs, SettingsAreAcceptedOnlyWhenEditedAndConfirmed) {
    const SmatSpectrum spectrum = Resonance();
    FmFilterTest test(64, 0, kTailPeriodic, 1.2e-13, 1.55, spectrum);
    {
        WhenShown<DDialog> user([&](DDialog& dialog) {
            FormUser(dialog).Press("IDC_PLOT");
            KeepScreenshot(dialog, "fir-filter");
            FormUser(dialog).Press("IDC_CLOSE");
        });
        EXPECT_FALSE(InspectFIRFilter(TopWindow(), test));
        EXPECT_THAT(boxes.texts, ElementsAre());
    }

    WhenShown<DDialog> user([&](DDialog& dialog) {
        const FormUser form(dialog);
        form.Type("IDC_FIRLENGTH", "0");
        form.Press("IDC_PLOT");
        EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("firLength must be")));
        form.Type("IDC_FIRLENGTH", "32");
        form.Press("IDC_PLOT");
        EXPECT_EQ(form.Text("IDC_DLAMBDA"), "2.09");
        form.Type("IDC_TAILWIDTH", "0.125");
        boxes.answer = wxID_CANCEL;
        form.Press("IDC_CLOSE");
        EXPECT_TRUE(dialog.IsShown());
        boxes.answer = wxID_YES;
        form.Press("IDC_CLOSE");
    });
    EXPECT_TRUE(InspectFIRFilter(TopWindow(), test));
    EXPECT_EQ(std::pair(test.firLength, test.tailWidth), std::pair(32, 0.125));
}

TEST_F(FilterDialogs, TheDispersionIsComputedForTheLengthThatWasTyped) {
    AddRidgeGuide();
    Do("v.rvp.nx=20; v.rvp.ny=60; Ref& s = d.adddispwgsection(1,0,0); s.length=100; g.copy(); s.pastewgref()");
    const std::unique_ptr<DispModel> model = At<VqDispWGSection>("s").CopyDispModel();
    FmFilterTest test(64, 0, kTailPeriodic, 1e-9 * CalcCircuitTimeStep(At<VqDevice>("d")), 1.55, model->GetSpectrum());

    boxes.answer = wxID_YES;
    WhenShown<DDialog> user([&](DDialog& dialog) {
        const FormUser form(dialog);
        EXPECT_FALSE(form.Get("IDC_EXTRAPOLATE").IsEnabled());
        form.Type("IDC_FIRLENGTH", "16");
        form.Press("IDC_PLOT");
        KeepScreenshot(dialog, "dispersion-filter");
        form.Press("IDC_CLOSE");
    });
    EXPECT_TRUE(InspectDispersionFilter(TopWindow(), test, *model));
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("new wavelengths"), HasSubstr("save the parameters")));
    EXPECT_EQ(model->GetSpectrum().GetNumLambdas(), 16);
    EXPECT_EQ(test.sampled.x.size(), 16u);
    EXPECT_EQ(Number("s.dispmodel.firlength"), 64);
}

}  // namespace
