// The inspector of one mode: its numbers, files and chart windows.

#include <filesystem>
#include <sstream>

#include "modewindowtest.h"
#include "support/dialoguser.h"
#include "ui/charts/windows/vzframe.h"
#include "wx/wglib/modewindows/inspectdlg.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The inspector opens only on top of the mode finder, so expectations about its controls belong in
// the steps given to Inspect, which run while both dialogs are alive. Once Inspect returns, both
// have been cancelled.
class ModeInspector : public ModeWindowTest {
protected:
    // The list is updated first, so changes that a test made to the solver or the guide take
    // effect before the finder opens.
    void Inspect(ExpectedDialogs::Steps steps) {
        Do("e.update()");
        InFinder([&](const Form& finder) {
            // Queued from within the finder's steps, when the finder's own entry has already left
            // the queue, so this entry is at the front when the button opens the inspector.
            dialogs.Add("IDD_RINSPECT", steps, wxID_CANCEL);
            finder.Press("IDC_INSPECT");
        });
    }

    /// The lines of the file, each with position, real and imaginary index.
    std::vector<std::array<double, 3>> Collapse(const Form& inspector, int direction, int weight) {
        // The entry has to wait in the queue before the button is pressed. Capturing by reference
        // is enough, because the steps run during Press, while direction and weight still exist.
        dialogs.Add("IDD_COLLAPSEWG", [&](const Form& collapse) {
            collapse.Type("IDC_FILENAME", folder.File("collapse.out"));
            collapse.Choose("IDC_DIRECTION", direction);
            collapse.Choose("IDC_COLLAPSEMODE", weight);
        });
        // Without this, a collapse that writes nothing could pass with the rows of the call
        // before.
        std::filesystem::remove(folder.File("collapse.out"));
        inspector.Press("IDC_COLLAPSEWG");
        std::istringstream text(folder.Read("collapse.out"));
        std::vector<std::array<double, 3>> rows;
        // Reading ends at the first triple that is incomplete or no number, so a broken file gives
        // fewer rows.
        for (std::array<double, 3> row; text >> row[0] >> row[1] >> row[2];) rows.push_back(row);
        return rows;
    }

    // Looks at direct children only. A closed frame stays among the children until wxWidgets
    // deletes it later, so those scheduled for destruction are left out.
    static int CountCharts(const wxWindow& parent) {
        return std::ranges::count_if(parent.GetChildren(), [](wxWindow* child) {
            return dynamic_cast<wxFrame*>(child) && child->IsShown() && !wxTheApp->IsScheduledForDestruction(child);
        });
    }
};

TEST_F(ModeInspector, ShowsTheDataThatAScriptGets) {
    AddRib();
    // The slices share one slab, so this gives the guiding layer its loss in all three of them.
    // The check of alpha below needs a value that is clearly not zero.
    Do("Ref& y = g.slices[2].layers[2]; y.cfseg=1; y.alphaCM11=3; y.alphaCM22=3; y.alphaCM33=3");
    std::map<std::string, double> shown;
    Inspect([&](const Form& inspector) {
        // The entry is empty until the button is pressed, so the numbers read below come from the
        // calculations started here.
        EXPECT_EQ(inspector.Text("IDC_CONFAC"), "");
        inspector.Press("IDC_CALCOVERLAPS");
        inspector.Press("IDC_CALCDISPERSION");
        for (const auto& [member, control] : {std::pair("gammaE", "IDC_CONFAC"),
                                              {"gammaEy", "IDC_CONFACV"},
                                              {"fillFac", "IDC_FILLFAC"},
                                              {"a_eff", "IDC_EFFCAREA"},
                                              {"neffg", "IDC_GPINDEX"},
                                              {"dispersion", "IDC_DISPERSION"},
                                              {"tefrac", "IDC_TEFRAC"}})
            shown[member] = inspector.Number(control);
        // The inspector shows the attenuation 1e4 times as large as the script does: 3 in the
        // dialog is 3e-4 in modedata.
        shown["alpha"] = inspector.Number("IDC_OVALPHA") / 1e4;
        // The first character of the label is not part of the number. The fixture chose effective
        // indices for eigenvalues, hence the comparison with the mode's own value.
        EXPECT_NEAR(std::stod(inspector.Text("IDC_NEFF").substr(1)), ModeList().entries[1].mode.eval().real(), 1e-9);
    });

    // The script computes its data after the inspector's numbers were recorded and the dialog has
    // closed.
    Do("e.list[1].modedata.update(1)");
    EXPECT_GT(shown["alpha"], 1e-4);
    // The tolerance is relative, since the members differ widely in size: 3e-4 may be off by
    // 3e-10.
    for (const auto& [member, value] : shown)
        EXPECT_NEAR(value, Number("e.list[1].modedata." + member), 1e-6 * std::abs(value)) << member;

    // Inspect updates the list again, so the inspector now opens on a mode of this solver and has
    // to answer with a message.
    Do("e.svp.solvid=6");
    Inspect([](const Form& inspector) { inspector.Press("IDC_CALCDISPERSION"); });
    EXPECT_THAT(TakeBoxes(), ElementsAre("Cannot calculate dispersion for this solver"));
}

TEST_F(ModeInspector, CloseStopsACalculationAndTheNextOneWorks) {
    AddRib();
    // The fixture's destructor puts the old verbosity back.
    WgSolverSettings.solverVerbosity = 2;
    Inspect([&](const Form& inspector) {
        inspector.Type("IDC_NXGRID", "50");
        // The press on cancel happens inside the print hook, while the calculation is still
        // running. The action is used up by its first call, so the second calculation runs to its
        // end although it may write the same line.
        const OnMessage interruption("Building real mode profile", [&] { inspector.Press("IDCANCEL"); });
        inspector.Press("IDC_CALCDISPERSION");
        EXPECT_THAT(TakeBoxes(), ElementsAre("Kill pressed"));
        // A stopped calculation leaves no half-finished number behind.
        EXPECT_EQ(inspector.Text("IDC_GPINDEX"), "");
        inspector.Press("IDC_CALCDISPERSION");
        // A stop request that was still pending would leave this entry empty, and reading it as a
        // number would throw.
        EXPECT_NEAR(inspector.Number("IDC_GPINDEX"), 3.44, 0.01);
    });
}

TEST_F(ModeInspector, CollapsesAUniformGuideToItsIndexOverItsWholeSizeAfterAZoomedPlot) {
    AddBox();
    Inspect([&](const Form& inspector) {
        // A smaller window is plotted first, because the collapse must cover the whole guide
        // regardless of what was plotted last.
        inspector.Type("IDC_XMIN", "1");
        inspector.Type("IDC_YMAX", "0.5");
        inspector.Press("IDC_PLOT2D");
        // Each case is a direction, the number of cells that AddBox sets for it, and the size in
        // um. Row k lies at k * size / segments, so row 10 along x is at 10 * 4 / 40 = 1 um.
        for (const auto& [direction, segments, size] : {std::tuple(0, 40, 4.0), {1, 20, 2.0}}) {
            for (const int weight : {0, 1}) {
                const auto rows = Collapse(inspector, direction, weight);
                // Leaves the steps when the count is wrong, since the loop below reads rows up to
                // the index segments.
                ASSERT_EQ(rows.size(), segments + 1u);
                for (int k = 0; k <= segments; ++k)
                    EXPECT_THAT(rows[k], ElementsAre(testing::DoubleNear(k * size / segments, 1e-12), 2, 0)) << k;
            }
        }
        // The file is still that of the last pass, along y. This line pins the column widths,
        // which the parsing in Collapse would not notice.
        EXPECT_THAT(folder.Read("collapse.out"), testing::StartsWith("           0    2.0000000    0.0000000\n"));
    });
}

TEST_F(ModeInspector, CollapsesARibWithTheWeightOfItsMode) {
    AddRib(60);
    Inspect([&](const Form& inspector) {
        // The light lies in the guiding layer and below it: the plain mean over y would be 2.93.
        const auto alongX = Collapse(inspector, 0, 1);
        // Rows along x are 9 / 60 = 0.15 um apart: row 30 is at 4.5 um, in the middle of the rib,
        // and row 5 at 0.75 um, in the etched part beside it.
        EXPECT_THAT(alongX[30][1], testing::AllOf(testing::Gt(3.40), testing::Lt(3.44)));
        EXPECT_LT(alongX[5][1], alongX[30][1] - 0.1);

        const auto alongY = Collapse(inspector, 1, 1);
        // Rows along y are 5 / 60 um apart. Row 12 is at 1 um in the lower layer, row 39 at 3.25
        // um, where the guiding layer still spans the full width, row 45 at 3.75 um, where air
        // lies beside the rib, and row 58 in the air above.
        EXPECT_NEAR(alongY[12][1], 3.40, 1e-7);
        EXPECT_NEAR(alongY[39][1], 3.44, 1e-7);
        EXPECT_THAT(alongY[45][1], testing::AllOf(testing::Gt(2.5), testing::Lt(3.44)));
        EXPECT_NEAR(alongY[58][1], 1, 1e-7);
    });

    // Each helper calls its node G, so the rib has to go before the name can stand for the fibre.
    Do("g.delete()");
    AddFibre();
    Inspect([](const Form& inspector) { inspector.Press("IDC_COLLAPSEWG"); });
    EXPECT_THAT(TakeBoxes(), ElementsAre("Can only collapse an RWG guide"));
}

TEST_F(ModeInspector, ExportsWhatAScriptWritesAndAPartOfTheWindowAtTheSameScale) {
    AddBox();
    // Lines with a comment mark count as empty, so numbers in a header cannot pass for the largest
    // value of the field.
    const auto largestNumberIn = [&](const char* file) {
        std::istringstream text(folder.Read(file));
        double largest = 0;
        for (std::string line; std::getline(text, line);) {
            std::istringstream numbers(line.find("//") == std::string::npos ? line : "");
            for (double value; numbers >> value;) largest = std::max(largest, std::abs(value));
        }
        return largest;
    };

    Do("e.update(); e.list[1].profile.update(); e.list[1].profile.data.writeamf(script);"
       "e.list[1].profile.data.writebmf(script)");
    Inspect([&](const Form& inspector) {
        // Calls the exports directly instead of through buttons, so GetData has to carry the typed
        // entries over first.
        const auto exportBoth = [&dialog = dynamic_cast<InspectDlg&>(inspector.dialog)] {
            dialog.GetData();
            dialog.ExportBMF("window");
            dialog.ExportAMF("window");
        };
        exportBoth();
        // A plain comparison inside EXPECT_TRUE keeps a failure from printing both files in full.
        EXPECT_TRUE(folder.Read("window.amf") == folder.Read("script.amf"));
        EXPECT_TRUE(folder.Read("window.bmf") == folder.Read("script.bmf"));

        inspector.Type("IDC_XMAX", "1");
        exportBoth();
        // The field is sin(pi x / 4), with its peak of 1 at x = 2. A window that ends at x = 1
        // reaches sin(pi / 4) = sqrt(0.5) at most; an export scaled to its own peak would give a
        // ratio of 1.
        EXPECT_NEAR(largestNumberIn("window.amf") / largestNumberIn("script.amf"), std::sqrt(0.5), 2e-3);

        // %n is a printf conversion that prints no number, so the export has to end in an error.
        inspector.Type("IDC_FMTSTRING", "%n");
        exportBoth();
        EXPECT_THAT(TakeError(), HasSubstr("format"));
    });
}

TEST_F(ModeInspector, RefusesGridsAndWindowsWithoutPoints) {
    AddBox();
    Inspect([&](const Form& inspector) {
        // The cases cover a count of zero, a negative and a huge one, a window that starts at the
        // right edge of the 4 um box, text that is no number, and a top below the bottom.
        for (const auto& [control, text] : {std::pair("IDC_NXGRID", "0"),
                                            {"IDC_NYGRID", "-3"},
                                            {"IDC_NXGRID", "2000000000"},
                                            {"IDC_XMIN", "4"},
                                            {"IDC_XMIN", "no number"},
                                            {"IDC_YMAX", "-1"}}) {
            const std::string before = inspector.Text(control);
            inspector.Type(control, text);
            inspector.Press("IDC_PLOT2D");
            EXPECT_THAT(TakeBoxes(), testing::SizeIs(1)) << control << " " << text;
            // Restored so that the next case is refused for its own entry alone.
            inspector.Type(control, before);
        }
        EXPECT_EQ(CountCharts(inspector.dialog), 0);

        inspector.Type("IDC_XMIN", "");
        // An empty lower bound and an upper one ten times the width of the box still leave points
        // to plot, so this is accepted.
        inspector.Type("IDC_XMAX", "40");
        inspector.Press("IDC_PLOTSEC");
        EXPECT_EQ(CountCharts(inspector.dialog), 1);
    });
    EXPECT_THAT(TakeBoxes(), IsEmpty());
}

TEST_F(ModeInspector, AChartReplacesTheLastOneUnlessItIsToOutliveDialogAndGuide) {
    AddRib();
    wxWindow& top = *wxTheApp->GetTopWindow();
    // Charts that outlive the dialog are children of the top window, which may have others
    // already, so only the increase counts.
    const int before = CountCharts(top);
    Inspect([&](const Form& inspector) {
        const auto plotAll = [&] {
            // Three plan types, the sections and the 3D plot make five charts. As long as each
            // replaces the one before, one is left; with the box checked all five stay.
            for (const int type : {0, 1, 2}) {
                dialogs.Add("IDD_MODEPLOT2DCFG", [&](const Form& options) { options.Choose("IDC_PLOT2DTYPE", type); });
                inspector.Press("IDC_CONFIG2D");
                inspector.Press("IDC_PLOT2D");
            }
            inspector.Press("IDC_PLOTSEC");
            inspector.Press("IDC_PLOT3D");
        };
        plotAll();
        EXPECT_EQ(CountCharts(inspector.dialog), 1);
        inspector.Check("IDC_PLOTLIFE", true);
        plotAll();
    });
    Do("g.delete()");
    EXPECT_EQ(CountCharts(top), before + 5);
    // Drawing the charts after the guide is gone shows that none of them still needs it.
    for (wxWindow* child : top.GetChildren())
        if (auto* chart = dynamic_cast<vzFrame*>(child)) chart->GetCanvas()->GetPicture();
    EXPECT_THAT(TakeBoxes(), IsEmpty());
}

TEST_F(ModeInspector, AComplexModeWithoutItsSolverShowsItsAttenuationAndComputesNothing) {
    wgSolverParms parms;
    parms.solvid = solverid::kFiniteDifference | solverid::kComplex;
    // The eigenvalue is the square of 10 + 0.001i. Twice the imaginary part, times the 1e4 between
    // the script's and the dialog's attenuation, gives the 20 expected below.
    const std::complex<double> square = std::pow(std::complex(10.0, 0.001), 2);
    wgEval mode;
    mode.Set(square.real(), square.imag(), parms);

    dialogs.Add(
        "IDD_RINSPECT",
        [](const Form& inspector) {
            EXPECT_NEAR(inspector.Number("IDC_EVALPHA"), 20, 1e-6);
            inspector.Choose("IDC_SELFIELD", 6);
            EXPECT_FALSE(inspector["IDC_COMPLEXPART"].IsThisEnabled());
            inspector.Press("IDC_CALCOVERLAPS");
        },
        wxID_CANCEL);
    // The mode belongs to no list and no guide, so the dialog is built here directly; the queued
    // entry still answers it.
    CInspectDlg(wxTheApp->GetTopWindow(), &settings, mode).DoExecute();
    EXPECT_THAT(TakeBoxes(), ElementsAre("Mode data not available - profile not an eigenmde"));
}

}  // namespace
