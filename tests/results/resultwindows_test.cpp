/*
 * Works the result windows of a calculator the way a user does and holds what they show against
 * what a script reads from the same run. A test builds a circuit by script, runs it, opens a modal
 * dialog through InDialog or OnPage and does its checks in the callback, while that dialog is
 * still open. Message boxes are collected by the fixture, whose destructor expects none to be
 * left, so each message that a step provokes has to be taken with TakeMessages. The order of steps
 * matters within a dialog, because a choice on a page stays in force for the steps after it.
 */
#include <fstream>

#include "circuit/elements/vqmonitor.h"
#include "circuit/results/runresults.h"
#include "resultsuser.h"
#include "ui/application/ktapp.h"
#include "ui/charts/maps/vzarray.h"
#include "wx/tdtw/calculatorwindow/instrumentsmenu.h"
#include "wx/tdtw/resultwindows/instrumentreadingsdlg.h"
#include "wx/tdtw/resultwindows/lifitpanel.h"
#include "wx/tdtw/resultwindows/oscopepanel.h"
#include "wx/tdtw/resultwindows/peaktrackerdlg.h"
#include "wx/tdtw/resultwindows/scopeplotpanel.h"
#include "wx/tdtw/resultwindows/smallsigdlg.h"
#include "wx/tdtw/resultwindows/spectralplotpnl.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Compares the two halves of a pair, as testing::Pointwise hands them over, with a tolerance
// relative to the second. An expected 40 may be missed by 4e-4, while an expected 0 is met by 0
// alone.
MATCHER(EqualsAsPrinted, "") {
    return std::abs(std::get<0>(arg) - std::get<1>(arg)) <= 1e-5 * std::abs(std::get<1>(arg));
}

// Holds the two circuits that the tests share, and the way to a page of the results dialog.
class ResultWindows : public CircuitWindows {
protected:
    // Opens the results from the main panel, turns the notebook to the page of this class and
    // gives the steps a form rooted at that page, so that a control name is looked up there first.
    // The dialog is closed when the steps return, so references to its controls must not outlive
    // them.
    template <class Page>
    void OnPage(const std::function<void(const Form&, Page&)>& steps) {
        InDialog([&] { Main().Press("IDC_INSPECT"); },
                 [&](DDialog& results) {
                     Page& page = TurnTo<Page>(results);
                     steps(Form(page), page);
                 });
    }

    /// Light of 2 mW, 3 nm above the centre, through a guide of 200 um with the monitors "In" and "Out" at its ends.
    void AddLitGuide() {
        AddGuide(200);
        AddSteadySource(1, 1, 2, 3);
        // The script names n and m stay in use after this: later scripts change the monitors
        // through them, and At finds the monitor "Out" as "m".
        Do("Ref& n = d.addmonitor(1,1,1); n.name=In; n.enablespecmeas=2;"
           "Ref& m = d.addmonitor(1,1,2); m.name=Out; m.enablespecmeas=1; t.totaltime=0.2");
    }

    // The text in `signal` is script that runs after the common settings, in the same call. It can
    // therefore use the current drive i, and it has the last word on a setting that both make.
    void AddLaser(const char* signal, double totalTime) {
        AddFabryPerotLaser(1);
        Do(ktFormat("m.enablespecmeas=1; w.preplot=1; i.currinst.preplot=1; t.zstep=30; t.totaltime=%g; %s", totalTime,
                    signal)
               .Str());
    }
};

// One run serves three windows: the readings, the fit of power over current and the small-signal
// dialog.
TEST_F(ResultWindows, ASweptLaserShowsWhatAScriptReads) {
    AddLaser("Ref& e = i.elecsig.insert(RAMP,1); e.tw=21; e.usef1=1; e.f2=42", 20);
    Main().Press("IDC_START");
    Look(Window(), "calculator-sweep");

    OnPage<InstrumentReadingsDlg>([&](const Form& page, wxWindow& window) {
        page.Choose("IDC_INSTRUMENTLIST", 1);
        // Plot throws if the press leaves the same chart in front as before, so the second call
        // below also proves that a new window has opened.
        vzChart& overTime = page.Plot();
        EXPECT_THAT(Values(overTime.XValues(1)), testing::Pointwise(EqualsAsPrinted(), Times("w")));
        EXPECT_THAT(Values(overTime.YValues(1)), testing::Pointwise(EqualsAsPrinted(), Readings("w")));
        EXPECT_THAT(overTime.YAxis(1).label, testing::EndsWith("[mW]"));

        // The x axis takes the instrument that is selected at the moment of the press. Entry 0,
        // the current, is chosen for that, and then entry 1, the power, is chosen again as the
        // curve to draw.
        page.Choose("IDC_INSTRUMENTLIST", 0);
        page.Press("IDC_XTOCHOICE");
        page.Choose("IDC_INSTRUMENTLIST", 1);
        vzChart& overCurrent = page.Plot();
        EXPECT_THAT(Values(overCurrent.XValues(1)), testing::Pointwise(EqualsAsPrinted(), Readings("i.currinst")));
        Look(overCurrent, "readings-chart");
        Look(window, "readings");
    });

    // Declared outside the page because the script value is compared only after the dialog has
    // closed.
    double threshold = 0;
    OnPage<LIFitPanel>([&](const Form& page, wxWindow& window) {
        // Without a fit there is a message and no chart, so this must be Press: Plot would throw.
        page.Press("IDC_PLOT");
        EXPECT_THAT(TakeMessages(), HasSubstr("No fit available!"));
        page.Press("IDC_RUNFIT");
        threshold = page.Number("IDC_ITH");
        vzChart& chart = page.Plot();
        // Curve 2 has to lie on scale 1 and end within 0.3 of where curve 1 ends.
        EXPECT_EQ(chart.ScaleOf(2), 1);
        EXPECT_NEAR(chart.YValues(2).back(), chart.YValues(1).back(), 0.3);
        Look(chart, "lifit-chart");
        Look(window, "lifit");
    });
    // The script counts the instruments from 1 and the list on the page from 0, so 1 and 2 here
    // are the entries 0 and 1 there. The tolerance leaves room for the rounding of the number
    // printed on the page.
    EXPECT_NEAR(threshold, Number("Ref& q = t.rundata.lifit; q.currinstidx=1; q.powrinstidx=2; q.runfit(); q.ith"),
                1e-4);

    InDialog<SmallSigDlg>([&] { Main().Press("IDC_SMALLSIG"); },
                          [&](SmallSigDlg& dialog) {
                              EXPECT_THAT(Form(dialog).Items("IDC_SIGNALCHOICE"), ElementsAre("signal1"));
                              Look(dialog, "smallsignal");
                              // The chart has to open, or Plot would throw, but after a ramp its
                              // first curve holds no points.
                              EXPECT_THAT(Values(Form(dialog).Plot("IDC_CALCAM").YValues(1)), ElementsAre());
                          });
}

TEST_F(ResultWindows, AModulatedLaserHasAnEyeAndAResponse) {
    AddLaser("Ref& e = i.elecsig.insert(NRZ,1); e.tw=20; e.tp=0.2; e.tr=0.03; e.f1=30; e.f2=60; e.seed=5", 19);
    Do("t.graphstep=0.002");
    Main().Press("IDC_START");
    Look(Window(), "calculator-bits");

    OnPage<OScopePanel>([&](const Form& page, wxWindow& window) {
        const ScopePlotPanel& screen = *FindInside<ScopePlotPanel>(window);
        // Leaves out the start of the run up to 2. The statistics below are worked out from the
        // same time on, and the two agree only if both limits do.
        page.Type("IDC_MINT", "2");
        page.Press("IDC_PLOT");
        // The period is the e.tp of the signal, and the screen is two periods wide: 2 * 0.2 = 0.4.
        EXPECT_EQ(page.Number("IDC_PERIOD"), 0.2);
        EXPECT_EQ(screen.getUsrRect().right, 0.4);
        Look(window, "scope-eye");

        InDialog<OScopeAnalResultsDlg>([&] { page.Press("IDC_STATISTICS"); },
                                       [&](DDialog& dialog) {
                                           const std::vector<double> times = Times("w"), powers = Readings("w");
                                           // The on level is worked out again from the raw
                                           // readings: the mean after time 2 parts high from low,
                                           // and the samples at or above it are averaged. Powers
                                           // of 1, 1, 5 and 7 have the mean 3.5, which leaves 5
                                           // and 7 and an on level of 6. Without a sample after
                                           // time 2 the quotient would be no number and the check
                                           // would fail.
                                           const double level = MeanReading("w", 2);
                                           double sum = 0, count = 0;
                                           for (std::size_t i = 0; i < times.size(); ++i) {
                                               if (times[i] > 2 && powers[i] >= level) sum += powers[i], ++count;
                                           }
                                           EXPECT_NEAR(Form(dialog).Number("IDC_PONVALUE"), sum / count, 0.01);
                                           Look(dialog, "scope-statistics");
                                       });
        // One entry stands before the levels in this list, hence the 1 that is added.
        page.Choose("IDC_PLOTCHOICE", 1 + kOnLevel);
        Look(window, "scope-histogram");
        // A single scan is not folded into periods, so the screen reaches to the end of the run,
        // the 19 given to AddLaser.
        page.Choose("IDC_SYNCTRIGGER", kSingleScan);
        EXPECT_NEAR(screen.getUsrRect().right, 19, 0.01);
        Look(window, "scope-trace");
    });

    OnPage<SpectralPlotPnl>([&](const Form& page, wxWindow& window) {
        page.Type("IDC_DFTSIZE", "16384");
        page.Choose("IDC_TRANGE_ALIGN", 1);
        Look(page.Plot(), "spectrum");
        Look(window, "spectra");
        // In this dimension the page opens a vzArray, not a vzChart. That is why the button is
        // pressed directly and the map is looked up afterwards.
        page.Choose("IDC_DIMENSION", 1);
        page.Type("IDC_TSTART", "2");
        page.Type("IDC_TEND", "5");
        page.Press("IDC_PLOT");
        Look(*FindShown<vzArray>(), "spectrum-map");
        InDialog<ktPeakTrackerDlg>([&] { page.Press("IDC_PEAKTRACK"); },
                                   [&](DDialog& dialog) {
                                       Form(dialog).Type("IDC_MINLENGTH", "0.5");
                                       Form(dialog).Press("IDC_PLOT");
                                       auto& peaks = *FindInside<vzCanvas>(*FindShown<vzFrame>());
                                       const auto& plot = dynamic_cast<vzPlotraneW&>(*peaks.GetWidget(5, 5));
                                       // The map starts at 2, as typed into IDC_TSTART, so the
                                       // time axis of the peaks must not begin earlier. The cast
                                       // above throws if the widget found there is no plot.
                                       EXPECT_GE(plot.AxisParams(kvzX).min, 2) << "no room for what was not tracked";
                                       Look(*FindShown<vzFrame>(), "peaks");
                                       Look(dialog, "peaktracker");
                                   });
        // Back to single spectra, since Plot below waits for a chart and not for a map.
        page.Choose("IDC_DIMENSION", 0);

        page.Type("IDC_XMAX", "2");
        page.Choose("IDC_SPECTRUMTYPE", 4);
        page.Choose("IDC_REFERENCECHOICE", 1);
        page.Choose("IDC_MAGTYPE", 0);
        vzChart& response = page.Plot();
        EXPECT_STREQ(response.XAxis(1).label, "frequency (GHz)");
        // The frequencies end at half of the range shown on the page: a range of 500 GHz would
        // give 250. Dividing the two makes the tolerance 1 % whatever the range is.
        EXPECT_NEAR(Values(response.XValues(1)).back() / (page.Number("IDC_FRANGE") / 2), 1, 0.01);
        EXPECT_STREQ(response.YAxis(1).label, "intensity response (W/mA)");
        // 0.31e-3 W/mA is 0.31 mW for each mA, and values from about 0.25 to 0.37 pass.
        EXPECT_NEAR(response.YValues(1)[1], 0.31e-3, 0.06e-3);

        page.Choose("IDC_DIMENSION", 1);
        page.Press("IDC_PLOT");
        // The map has its frequencies on the y axis, and they must end where those of the single
        // response did.
        const vzGridAxis& frequencies = FindShown<vzArray>()->YData();
        EXPECT_EQ(frequencies.title, "frequency (GHz)");
        EXPECT_NEAR(frequencies.values.back() / (page.Number("IDC_FRANGE") / 2), 1, 0.01);

        // One spectrum over all samples leaves nothing for a second one, so no map can be made and
        // a message says so.
        page.Type("IDC_DFTSIZE", "(all)");
        page.Press("IDC_PLOT");
        EXPECT_THAT(TakeMessages(), HasSubstr("only one spectrum"));
        page.Choose("IDC_DIMENSION", 0);
    });
}

// Builds a spectrum by script first and then asks the page for the same one, point by point. The
// rest checks how the limits and units of the x axis follow the other choices.
TEST_F(ResultWindows, ASpectrumEqualsThatOfAScript) {
    AddLitGuide();
    Do("t.run(); a.monitorchoice=1; a.referencechoice=1; a.fftsize1D=1000; a.tstart=0.05; a.buildspectrum()");
    const std::vector<double> x = Numbers("a.xdata"), y = Numbers("a.data[1]");
    // The page and the scripts share these settings, as the check of a.xaxismax below shows. They
    // are set to 0 so that the page has to make the choices itself.
    Do("a.monitorchoice=0; a.referencechoice=0; a.fftsize1D=0");

    // The dialog is opened from the monitor "Out", so the steps choose only the reference and
    // never the monitor.
    InDialog([&] { ShowMonitorSpectra(Editor(), At<VqMonitor>("m")); },
             [&](DDialog& results) {
                 const Form page(TurnTo<SpectralPlotPnl>(results));
                 EXPECT_THAT(page.Items("IDC_REFERENCECHOICE"), ElementsAre("(none)", "In: TE-1", "Out: TE-1"));
                 page.Choose("IDC_REFERENCECHOICE", 1);
                 page.Type("IDC_DFTSIZE", "1000");
                 page.Choose("IDC_TRANGE_ALIGN", 2);
                 page.Type("IDC_TSTART", "0.05");
                 vzChart& chart = page.Plot();
                 EXPECT_THAT(Values(chart.XValues(1)), testing::Pointwise(EqualsAsPrinted(), x));
                 EXPECT_THAT(Values(chart.YValues(1)), testing::Pointwise(EqualsAsPrinted(), y));
                 // The wavelengths fall with the index, so the earlier point minus the later one
                 // gives a positive step.
                 EXPECT_NEAR(page.Number("IDC_LAMRES"), x[500] - x[501], 1e-4);

                 // Frequency runs against wavelength, so the lower limit in nm becomes the upper
                 // one in GHz. Around 1.55 um, 1 nm is c * 1 nm / (1.55 um)^2 = 124.784 GHz.
                 page.Type("IDC_XMIN", "-1");
                 page.Choose("IDC_XCHOICE", 1);
                 EXPECT_NEAR(page.Number("IDC_XMAX"), 124.784, 1e-3) << "the longest wavelength, in GHz";
                 page.Choose("IDC_MAGTYPE", 2);
                 page.Choose("IDC_SPECTRUMTYPE", 3);
                 // Choosing the RIN spectra has put the reference back to "(none)".
                 EXPECT_EQ(GetSelectedItem(page["IDC_REFERENCECHOICE"]), 0);
                 page.Press("IDC_PLOT");
                 EXPECT_EQ(TakeMessages(), "Cannot plot a phase spectrum for RIN spectra");

                 // The size is kept and typed in again afterwards, so that the next message can
                 // only be about the axis limit. "1e3" is refused although it could be read as
                 // 1000.
                 const std::string size = page.Text("IDC_DFTSIZE");
                 page.Type("IDC_DFTSIZE", "1e3");
                 page.Press("IDC_PLOT");
                 EXPECT_THAT(TakeMessages(), HasSubstr("\"1e3\" is no number of samples"));
                 page.Type("IDC_DFTSIZE", size.c_str());

                 page.Type("IDC_XMAX", "to 20");
                 page.Press("IDC_PLOT");
                 EXPECT_THAT(TakeMessages(), HasSubstr("\"to 20\" is not a number"));
                 page.Type("IDC_XMAX", "20");
                 // The RIN spectra have axis limits of their own: the 20 typed for them must not
                 // replace the 124.784 of the others.
                 page.Choose("IDC_SPECTRUMTYPE", 0);
                 EXPECT_NEAR(page.Number("IDC_XMAX"), 124.784, 1e-3);
                 page.Choose("IDC_XCHOICE", 0);
                 // Joining the two texts checks both at once: the lower limit is -1 again and the
                 // upper one is empty.
                 EXPECT_EQ(page.Text("IDC_XMIN") + page.Text("IDC_XMAX"), "-1");
                 page.Choose("IDC_SPECTRUMTYPE", 3);
                 EXPECT_EQ(page.Text("IDC_XMAX"), "20");
                 // The 20 GHz on the page are 20000 MHz in the script.
                 EXPECT_EQ(Number("a.xaxismax"), 20000) << "MHz, for scripts";
                 page.Choose("IDC_SPECTRUMTYPE", 0);
                 EXPECT_EQ(GetSelectedItem(page["IDC_XCHOICE"]), 0);
                 EXPECT_EQ(page.Text("IDC_UNIT1"), "nm");
             });
}

TEST_F(ResultWindows, SpectraLeaveTheWarningsOfTheRunToBeRead) {
    AddLitGuide();
    Do("t.run()");
    wxListBox& warnings = *ktApp::getInstance()->getWarningsListBox();
    // Added after the run because a run empties the list, as the last check shows. Neither a
    // single spectrum nor a map may do so.
    warnings.Append("a contact is wide");
    OnPage<SpectralPlotPnl>([](const Form& page, wxWindow&) {
        for (const int dimension : {0, 1}) {
            page.Choose("IDC_DIMENSION", dimension);
            page.Press("IDC_PLOT");
        }
    });
    EXPECT_EQ(warnings.GetCount(), 1);
    Do("t.run()");
    EXPECT_EQ(warnings.GetCount(), 0);
}

TEST_F(ResultWindows, TrackedPeaksAreLabelledByTheAxisOfTheSpectra) {
    AddLitGuide();
    Do("t.run()");
    OnPage<SpectralPlotPnl>([&](const Form& page, wxWindow&) {
        // Has to come before the tracker opens, which takes the label of its axis from this
        // choice.
        page.Choose("IDC_XCHOICE", 1);
        InDialog<ktPeakTrackerDlg>(
            [&] { page.Press("IDC_PEAKTRACK"); },
            [&](DDialog& dialog) {
                const Form tracker(dialog);
                EXPECT_EQ(tracker.Text("IDC_YLABEL"), "frequency (GHz)");
                // Nothing has been tracked yet, so the export ends in a message and asks for no
                // file name.
                tracker.Press("IDC_EXPORT");
                EXPECT_EQ(TakeMessages(), "no data to return");

                tracker.Press("IDC_PLOT");
                // A second plot replaces the window of the first. Top-level windows may be
                // destroyed only some time after they are closed, so the weak reference is watched
                // until it turns null.
                const wxWeakRef<vzFrame> first = FindShown<vzFrame>();
                tracker.Press("IDC_PLOT");
                EXPECT_TRUE(WaitFor([&] { return !first; }));
                EXPECT_THAT(Values(tracker.Plot("IDC_SMSR").YValues(1)), testing::Each(testing::Lt(-20)));

                InDialog([&] { tracker.Press("IDC_EXPORT"); },
                         [](DDialog& names) {
                             Form(names).Type("IDC_FILENAME", "peaks.txt");
                             Form(names).Press("IDOK");
                         });
                std::ifstream file("peaks.txt");
                // At 124.784 GHz for each nm, 3 nm above the centre is about -374 GHz, which the
                // pattern finds as -37 and one more digit. Excluding capitals keeps the match from
                // running on into a later heading.
                EXPECT_THAT(std::string(std::istreambuf_iterator<char>(file), {}),
                            // The source lies 3 nm above the centre.
                            testing::ContainsRegex("YVALS: frequency \\(GHz\\)[^A-Z]*\n-37[0-9]\\."));
            });
    });
}

TEST_F(ResultWindows, TheFieldOfTheChosenModeIsExported) {
    AddGuide(200);
    Do("s.modepol=2; s.effindextm=3; s.effgroupindextm=3.6");
    AddSteadySource(1, 1, 4);
    Do("o.modepol=1; Ref& m = d.addmonitor(1,1,2); m.name=Out; m.enablespecmeas=1; t.totaltime=0.02; t.run()");
    // Has to exist before the export is pressed, since that opens the file chooser it answers.
    const auto chooser = ChooseFile("field.txt");
    OnPage<InstrumentReadingsDlg>([&](const Form& page, wxWindow&) {
        EXPECT_THAT(page.Items("IDC_RAWMONITOR"), ElementsAre("Out: TE-1", "Out: TM-1"));
        // Entry 1 is the TM mode, the one that carries the light of the source.
        page.Choose("IDC_RAWMONITOR", 1);
        page.Choose("IDC_RAWFORM", 1);
        page.Press("IDC_EXPORTRAWDATA");
    });
    std::ifstream file("field.txt");
    std::string last;
    // Keeps the last line, the field at the end of the run. If the file is missing or empty, the
    // magnitude stays 0 and the check fails.
    for (std::string line; std::getline(file, line);) last = line;
    double time = 0, magnitude = 0;
    std::istringstream(last) >> time >> magnitude;
    // The field is the root of the power in W: 4 mW give sqrt(0.004) = 0.0632.
    EXPECT_NEAR(magnitude, std::sqrt(4e-3), 1e-6);
}

TEST_F(ResultWindows, AMonitorsMenuOpensTheInstrumentThatItNames) {
    AddLitGuide();
    // "In" has an instrument too, which must not turn up in the menu of "Out" with its two.
    Do("n.instrumentlist.insert(facetP,1); m.instrumentlist.insert(facetL,1); m.instrumentlist.insert(facetP,2)");
    const VqMonitor& monitor = At<VqMonitor>("m");
    ShowMonitorInstrument(Editor(), monitor, InstrumentsMenu::kFirstId);
    EXPECT_THAT(TakeMessages(), HasSubstr("Please start a run"));
    EXPECT_THAT(FromWx(InstrumentsMenu(GetMonitorInstruments(monitor)).GetLabel(1001)), testing::StartsWith("!! Out"));

    Do("t.run()");
    const InstrumentsMenu menu(GetMonitorInstruments(monitor));
    // Stops here if the count is wrong, since the loop below would check nothing in an empty menu.
    ASSERT_EQ(menu.GetMenuItemCount(), 2u);
    for (const wxMenuItem* item : menu.GetMenuItems()) {
        InDialog([&] { ShowMonitorInstrument(Editor(), monitor, item->GetId()); },
                 [&](DDialog& results) {
                     EXPECT_EQ(FindInside<wxListBox>(results)->GetStringSelection(), item->GetItemLabelText());
                 });
    }
}

TEST_F(ResultWindows, EveryPageSaysWhatARunWithoutInstrumentsLacks) {
    AddLitGuide();
    Do("m.enablespecmeas=0; n.enablespecmeas=0; t.run()");
    InDialog([&] { Main().Press("IDC_INSPECT"); },
             [&](DDialog& results) {
                 // The pages are held by reference, so the table can exist only while the dialog
                 // is open. Filling it turns the notebook row by row and leaves it at the last
                 // page. The presses below therefore reach buttons on pages that are not in front.
                 const struct {
                     wxWindow& page;
                     const char *button, *message;
                 } cases[] = {
                     {TurnTo<InstrumentReadingsDlg>(results), "IDC_PLOT", "no instruments"},
                     {TurnTo<InstrumentReadingsDlg>(results), "IDC_EXPORTRAWDATA", "enable spectral measurements"},
                     {TurnTo<SpectralPlotPnl>(results), "IDC_PLOT", "Nothing to plot"},
                     {TurnTo<SpectralPlotPnl>(results), "IDC_PEAKTRACK", "Nothing to plot"},
                     {TurnTo<OScopePanel>(results), "IDC_PLOT", "No Facet-Power Instruments"},
                     {TurnTo<OScopePanel>(results), "IDC_STATISTICS", "No Facet-Power Instruments"},
                     {TurnTo<LIFitPanel>(results), "IDC_RUNFIT", "Please choose an instrument"},
                 };
                 for (const auto& [page, button, message] : cases) {
                     Form(page).Press(button);
                     // Taking the messages after each press ties them to that one button.
                     EXPECT_THAT(TakeMessages(), HasSubstr(message));
                 }
             });
    // With nothing measured the call ends in a message, so no steps for a dialog are needed.
    ShowMonitorSpectra(Editor(), At<VqMonitor>("m"));
    EXPECT_THAT(TakeMessages(), HasSubstr("Nothing to plot"));
}

}  // namespace
