// Looking for the modes of a fibre by hand.

#include "modewindowtest.h"
#include "support/windows.h"
#include "wx/wglib/modewindows/wgrootscannerdlg.h"

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::IsEmpty;

/// The roots of the fibre's dispersion equation, from scipy.
constexpr std::array kRoundModes{1.4593726615, 1.4567286262, 1.4522109417};

// Starts from a fibre and with the scanner switched on. Both must be in place before InFinder
// opens the finder, since ScanOf expects its dialog to be a wgRootScannerDlg.
class ModeScanner : public ModeWindowTest {
protected:
    ModeScanner() {
        AddFibre();
        settings.showScanner = true;
    }

    static const MMScanData& ScanOf(const Form& finder) {
        return dynamic_cast<wgRootScannerDlg&>(finder.dialog).GetScan();
    }

    // Turns a value on the scan's axis into a pixel half way up the plot and sends the mouse event
    // there directly. With the plot 1000 pixels wide, a range from 1.46 to 1.45 is about 1e-5 a
    // pixel, which is why clicks are checked to 2e-5.
    static void ClickPlot(const Form& finder, wxEventType type, double position) {
        ScanPlot& plot = *FindInside<ScanPlot>(finder.dialog);
        plot.SetSize(1000, 200);
        wxMouseEvent event(type);
        event.SetPosition(plot.ToPixel(position, 0.5));
        plot.ProcessWindowEvent(event);
    }
};

TEST_F(ModeScanner, ThePeaksOfAScanBecomeTheRoundModesWithEitherWayOfHoming) {
    for (const int homing : {0, 1}) {
        SCOPED_TRACE(homing);
        InFinder([&](const Form& finder) {
            EXPECT_EQ(finder.Number("IDC_START"), 1.46);
            finder.Type("IDC_END", "1.45");
            finder.Type("IDC_NSTEP", "200");
            // Queued before the button is pressed, because the options dialog is answered while
            // Press is still running.
            dialogs.Add("IDD_SCANNEROPTIONS", [&](const Form& options) {
                options.Choose("IDC_HOROPTIMISATION", homing);
                options.Choose("IDC_BUILDMETHOD", 1);
                options.Press("IDC_STARTBUILD");
            });
            finder.Press("IDC_SCANNEROPTIONS");
        });
        ASSERT_EQ(ModeList().CountActiveEV(), 3);
        for (int n = 1; n <= 3; ++n) EXPECT_NEAR(ModeList().entries[n].mode.eval().real(), kRoundModes[n - 1], 1e-9);
    }
}

TEST_F(ModeScanner, ClicksSetTheGuessAndTheRangeAndHomeOnPeaks) {
    InFinder([&](const Form& finder) {
        finder.Type("IDC_END", "1.45");
        finder.Press("IDC_SCAN");

        ClickPlot(finder, wxEVT_LEFT_UP, kRoundModes[1] + 1e-4);
        EXPECT_NEAR(finder.Number("IDC_RGUESS"), kRoundModes[1] + 1e-4, 2e-5);
        finder.Press("IDC_HOME");
        EXPECT_NEAR(finder.Number("IDC_RGUESS"), kRoundModes[1], 1e-9);
        finder.Press("IDC_TO_ROOTLIST");
        // The guess already sits on a root that is in the list, so homing again leaves nothing to
        // add.
        finder.Press("IDC_HOME");
        EXPECT_FALSE(finder["IDC_TO_ROOTLIST"].IsThisEnabled());

        dialogs.Add(
            "IDD_RINSPECT",
            [](const Form& inspector) {
                EXPECT_NEAR(std::stod(inspector.Text("IDC_NEFF").substr(1)), kRoundModes[2], 1e-8);
            },
            wxID_CANCEL);
        ClickPlot(finder, wxEVT_RIGHT_UP, kRoundModes[2] + 3e-4);
        finder.Press("IDC_TO_ROOTLIST");
        EXPECT_THAT(finder.Rows(), testing::SizeIs(2));
        EXPECT_THAT(TakeBoxes(), IsEmpty());

        finder.Press("IDC_ENDSET");
        ClickPlot(finder, wxEVT_LEFT_UP, 1.455);
        EXPECT_NEAR(finder.Number("IDC_END"), 1.455, 2e-5);

        // Neither attempt starts near a peak: 1.46 lies above the highest mode, 1.45937, and 1.3
        // below the lowest of the three. The click gives the first message and the button the
        // second.
        ClickPlot(finder, wxEVT_RIGHT_UP, 1.46);
        finder.Type("IDC_RGUESS", "1.3");
        finder.Press("IDC_HOME");
        EXPECT_THAT(TakeBoxes(), ElementsAre("Could not find peak", "Home on root failed"));
    });
}

TEST_F(ModeScanner, RefinesAScanKeepsTheLastTenAndRefusesEmptyOnes) {
    InFinder([&](const Form& finder) {
        for (int n = 1; n <= 11; ++n) {
            finder.Type("IDC_END", std::to_string(1.4 + 0.001 * n));
            finder.Press("IDC_SCAN");
        }
        // Refining puts a point between neighbours, 50 + 49 = 99, and replaces the scan shown
        // instead of adding one. Of the ends 1.401 to 1.411 the last ten are kept, so nine steps
        // back from 1.411 reach 1.402; one more scan in the list would have left 1.403 there.
        finder.Press("IDC_2NSTEP");
        EXPECT_EQ(ScanOf(finder).GetCount(), 99);

        EXPECT_FALSE(finder["IDC_NEXT"].IsThisEnabled());
        for (int n = 1; n <= 9; ++n) finder.Press("IDC_PREVIOUS");
        EXPECT_FALSE(finder["IDC_PREVIOUS"].IsThisEnabled());
        EXPECT_THAT(finder.Number("IDC_END"), DoubleNear(1.402, 1e-12));

        finder.Type("IDC_NSTEP", "1");
        finder.Press("IDC_SCAN");
        finder.Type("IDC_NSTEP", "50");
        // 1.402 is also the end of the scan shown, so the range is empty. Both refusals leave that
        // scan and its 50 points as they were.
        finder.Type("IDC_START", "1.402");
        finder.Press("IDC_SCAN");
        EXPECT_THAT(TakeBoxes(), ElementsAre(testing::StartsWith("a scan needs from 2"), "xstart equals xend !"));
        EXPECT_EQ(ScanOf(finder).GetCount(), 50);
    });
}

}  // namespace
