// The dialogs of the functions and tables of modulators.

#include <wx/filedlg.h>
#include <wx/uiaction.h>

#include "circuit/document/vqdevice.h"
#include "circuit/document/vqdevicenode.h"
#include "circuit/frame/vqeditorframe.h"
#include "circuit/sections/vqmodulators.h"
#include "sheetuser.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/charts/maps/vzarray.h"
#include "ui/dialogs/textedframe.h"
#include "wx/tdtw/sheets/userdeffuncdialog.h"
#include "wx/wglib/plots/wgwindows.h"

namespace {

// Position of the spline in the IDC_FUNCTYPE choice, counted from 0. The polynomial tests pick
// nothing, because a new function starts as a polynomial.
constexpr int kSpline = 1;

// Runs the dialog of a user-defined function on the member below. A test hands its steps to
// EditFunction and afterwards evaluates the member, so a pass shows what the dialog wrote back and
// not merely what its fields displayed.
class FunctionDialogs : public CircuitSheets {
protected:
    // The steps are registered before the dialog is opened, because the call that opens it comes
    // back with the result only when the dialog is done. That result is true after OK and false
    // after IDCANCEL.
    bool EditFunction(const std::function<void(DDialog&)>& steps, const char* lastButton = "IDOK") {
        const WhenShown<DDialog> user([&](DDialog& dialog) {
            steps(dialog);
            FormUser(dialog).Press(lastButton);
            // A message that the steps did not take is still in boxes.texts here, and the last
            // button may have been refused with it. Closing the dialog then lets the test go on
            // and fail instead of waiting in an open dialog.
            if (!boxes.texts.empty()) dialog.Close();
        });
        return EditUserDefFunction(wxTheApp->GetTopWindow(), function);
    }

    /// Presses a button that asks for a file, which has this text.
    void Load(DDialog& dialog, const char* button, const std::string& text) {
        folder.Write("data.txt", text);
        // The answer has to be in place before the button is pressed, since the chooser appears
        // during that press. A second Load in the same test overwrites data.txt.
        const ModalAnswers<wxFileDialog> chooser([&](wxFileDialog& files) {
            // The chooser reads folders in the background, and may drop a path that it is given meanwhile.
            const wxString path = ToWx(folder.File("data.txt"));
            // Sets the path again until the chooser reports it back, at most 20 times. wxID_OK is
            // returned even if the path never held, so such a failure shows up in the checks that
            // follow the load.
            for (int tries = 0; tries < 20 && files.GetPath() != path; ++tries) {
                files.SetPath(path);
                WaitFor([&] { return files.GetPath() == path; }, 1000);
            }
            return wxID_OK;
        });
        FormUser(dialog).Press(button);
    }

    static void Paste(DDialog& dialog, const char* text) {
        // The text travels over the real clipboard, so whatever was there before is replaced.
        CopyTextToClipboard(text);
        FormUser(dialog).Press("IDC_PASTEPOLY");
    }

    // A fresh copy of the model's default for each test, as the framework builds a new fixture
    // every time. The undo test also uses it as the value that an untouched section must have.
    UserDefFunction function = EAModelA().gainPeakPosnFn;
};

// Needs a plot that was already made with IDC_PLOT. The ASSERT leaves this helper alone, so the
// calling test continues after a failure. A picture is kept if KT_SCREENSHOTS is set and the chart
// becomes active.
void KeepChart(wxWindow& dialog, const char* name) {
    vzFrame* chart = vzGetChildPlot(&dialog);
    ASSERT_TRUE(chart);
    if (std::getenv("KT_SCREENSHOTS") && WaitFor([&] { return chart->IsActive(); })) KeepScreenshot(*chart, name);
}

TEST_F(FunctionDialogs, APolynomialIsTypedTermByTermAndUntouchedLimitsKeepTheirDigits) {
    // A third of 100 has no finite decimal form, so a limit that was read back from the text of
    // its field would come out slightly different.
    function.yMax = 100.0 / 3;
    EXPECT_TRUE(EditFunction([](DDialog& dialog) {
        FormUser(dialog).Press("IDC_DOWN");
        FormUser(dialog).Type("IDC_POLYCOEF", "1");
        // Twelve presses are more than the dialog accepts: the degree stops at 9. The seven
        // presses of IDC_DOWN further on bring it to 2, which leaves three coefficients.
        for (int i = 0; i < 12; ++i) FormUser(dialog).Press("IDC_UP");
        EXPECT_EQ(FormUser(dialog).Text("IDC_POLYDEGREE"), "9");
        // The list starts with the constant term, so position 2 is the coefficient of the square.
        Pick(dialog, "IDC_POLYLISTBOX", 2);
        FormUser(dialog).Type("IDC_POLYCOEF", "0.25");
        for (int i = 0; i < 7; ++i) FormUser(dialog).Press("IDC_DOWN");
        EXPECT_THAT(LinesOf(dialog, "IDC_POLYLISTBOX"), ElementsAre("1", "0", "0.25"));
        EXPECT_EQ(FormUser(dialog).Text("IDC_YMIN"), "");
    }));
    // 1 + 0.25 * 16 = 5 lies below the upper limit. At 1000 the polynomial gives 250001 and is cut
    // to yMax, which is compared exactly to prove that no digit was lost.
    EXPECT_EQ(function.Value(4), 5);
    EXPECT_EQ(function.Value(1000), 100.0 / 3);
}

TEST_F(FunctionDialogs, APastedPolynomialIsTakenWholeOrNotAtAll) {
    EditFunction([&](DDialog& dialog) {
        // The numbers are the degree, then its three coefficients from the constant upwards, then
        // the limits of x. At 2 this gives 1 + 0.5 * 2 + 0.25 * 4 = 3.
        Paste(dialog, "2 1 0.5 0.25 0 10");
        EXPECT_EQ(FormUser(dialog).Text("IDC_PLOTXMAX"), "10");
        // Refused are a degree above 9, a degree of 3 with two coefficients where four are needed,
        // a degree that is not whole, and plain words. The value 3 at the end shows that none of
        // them replaced a part of the good polynomial.
        for (const char* text : {"10 1 2 3 4 5 6 7 8 9 10 11", "3 1 2", "1.5 1 2", "words"}) {
            Paste(dialog, text);
            EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("no polynomial"))) << text;
        }
        FormUser(dialog).Press("IDC_PLOT");
        KeepChart(dialog, "polynomial");
    });
    EXPECT_EQ(function.Value(2), 3);
    EXPECT_TRUE(function.xLimitsOn && function.xMin == 0 && function.xMax == 10);
}

TEST_F(FunctionDialogs, PointsAreSortedAndTypedLimitsSurviveThem) {
    EditFunction([&](DDialog& dialog) {
        Pick(dialog, "IDC_FUNCTYPE", kSpline);
        FormUser(dialog).Type("IDC_YMAX", "2.5");
        // The points come unsorted, and 2 comes twice: the later (2, 1) replaces (2, 9). The
        // delete button then removes (4, 4), the point added last.
        for (const auto& [x, y] : {std::pair("2", "9"), {"1", "3"}, {"3", "0"}, {"2", "1"}, {"4", "4"}}) {
            FormUser(dialog).Type("IDC_DATAX", x);
            FormUser(dialog).Type("IDC_DATAY", y);
            FormUser(dialog).Press("IDC_DATAADD");
        }
        FormUser(dialog).Press("IDC_DATADELETE");
        // Three numbers in a line are no point, and the refused file must leave the points in the
        // list as they were.
        Load(dialog, "IDC_DATALOAD", "1 2 3\n");
        EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("Unrecognised file format")));
        EXPECT_THAT(LinesOf(dialog, "IDC_DATALISTBOX"), ElementsAre("(1, 3)", "(2, 1)", "(3, 0)"));
        KeepScreenshot(dialog, "spline_dialog");
        FormUser(dialog).Press("IDC_PLOT");
        KeepChart(dialog, "spline");
    });
    // The point at 1 has the value 3, which the typed limit cuts to 2.5. The point at 2 lies below
    // the limit and keeps its value.
    EXPECT_EQ(function.Value(1), 2.5);
    EXPECT_DOUBLE_EQ(function.Value(2), 1);
}

TEST_F(FunctionDialogs, OkAndPlotTakeThePointThatIsStillInItsFields) {
    // IDC_DATAADD is never pressed here; OK has to add the point. The function is carried from one
    // dialog to the next, so the third round replaces (0, 1) by (0, 1.5), and halfway between the
    // two points the value is (0.5 + 1.5) / 2 = 1.
    for (const auto& [x, y] : {std::pair("-2", "0.5"), {"0", "1"}, {"0", "1.5"}}) {
        EXPECT_TRUE(EditFunction([&](DDialog& dialog) {
            Pick(dialog, "IDC_FUNCTYPE", kSpline);
            FormUser(dialog).Type("IDC_DATAX", x);
            FormUser(dialog).Type("IDC_DATAY", y);
        }));
    }
    EXPECT_THAT(std::vector(function.xData.begin(), function.xData.end()), ElementsAre(-2, 0));
    EXPECT_DOUBLE_EQ(function.Value(-1), 1);

    EditFunction([](DDialog& dialog) {
        // The x field is not typed into: it already holds -2, the first point, so the new y
        // changes that point and adds none.
        FormUser(dialog).Type("IDC_DATAY", "2.5");
        FormUser(dialog).Press("IDC_PLOT");
        EXPECT_THAT(LinesOf(dialog, "IDC_DATALISTBOX"), ElementsAre("(-2, 2.5)", "(0, 1.5)"));
        // As long as no start was typed, the plot begins at the lowest point, so adding -3 moves
        // it there. A typed -1 stays, even though a point at -4 is added in the same step.
        for (const auto& [x, from, plotted] : {std::tuple("-3", "", "-3"), {"-4", "-1", "-1"}}) {
            FormUser(dialog).Type("IDC_DATAX", x);
            if (*from) FormUser(dialog).Type("IDC_PLOTXMIN", from);
            FormUser(dialog).Press("IDC_PLOT");
            EXPECT_EQ(FormUser(dialog).Text("IDC_PLOTXMIN"), plotted);
        }
    });
}

TEST_F(FunctionDialogs, WhatCannotBePlottedOrUsedIsNamedAndCancelChangesNothing) {
    const UserDefFunction before = function;
    const auto steps = [&](DDialog& dialog) {
        // Taking the message straight away also keeps boxes.texts empty, so EditFunction does not
        // mistake an expected refusal for an unexpected one.
        const auto expectRefusal = [&](const char* button, const char* message) {
            FormUser(dialog).Press(button);
            EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr(message)));
        };
        FormUser(dialog).Type("IDC_POLYCOEF", "7");
        expectRefusal("IDC_PLOT", "plotXMin must be less");
        FormUser(dialog).Type("IDC_PLOTXMAX", "1");
        FormUser(dialog).Type("IDC_NUMSTEPS", "1");
        expectRefusal("IDC_PLOT", "numSteps");
        FormUser(dialog).Type("IDC_YMIN", "low");
        expectRefusal("IDOK", "valMin must be a number");
        // The bad limit is removed first, or the next refusal would name it again instead of the
        // missing points.
        FormUser(dialog).Type("IDC_YMIN", "");
        Pick(dialog, "IDC_FUNCTYPE", kSpline);
        expectRefusal("IDOK", "at least one data point");
        EXPECT_FALSE(vzGetChildPlot(&dialog));
    };
    EXPECT_FALSE(EditFunction(steps, "IDCANCEL"));
    EXPECT_TRUE(function.EqualsTo(before));
}

TEST_F(FunctionDialogs, AFunctionOfAnAbsorptionModelReachesTheSection) {
    Do("Ref& s = d.addeamodulator(1,0,0)");
    Edit("s", [&](SheetUser& sheet) {
        sheet.OpenSheet("ElectroAbsorptionModel", [&](SheetUser& model) {
            model.Open("gainPeakFunc", [&](DDialog& dialog) {
                Pick(dialog, "IDC_FUNCTYPE", kSpline);
                // The two points give (0.5 + 1) / 2 = 0.75 at -1.
                Load(dialog, "IDC_DATALOAD", "-2 0.5\n0 1\n");
                FormUser(dialog).Press("IDOK");
            });
        });
    });
    EXPECT_DOUBLE_EQ(At<VqEAModulator>("s").eamodel.gainPeakFn.Value(-1), 0.75);

    ktCommandManager& history = At<VqDevice>("d").GetCircuitNode()->GetCommandManager();
    history.Undo();
    // The section is looked up anew by its place in the circuit after undo and redo, rather than
    // kept as a reference from before them.
    EXPECT_DOUBLE_EQ(At<VqEAModulator>("d.objects[1]").eamodel.gainPeakFn.Value(-1), function.Value(-1));
    history.Redo();
    EXPECT_DOUBLE_EQ(At<VqEAModulator>("d.objects[1]").eamodel.gainPeakFn.Value(-1), 0.75);
}

TEST_F(FunctionDialogs, AConstantIsTypedStraightIntoTheRowOfAFunction) {
    Do("Ref& s = d.addeamodulator(1,0,0)");
    Edit("s", [&](SheetUser& sheet) {
        sheet.OpenSheet("ElectroAbsorptionModel", [&](SheetUser& model) {
            const WhenShown<DDialog> user([](DDialog& dialog) {
                // The key 7 that opens the dialog must arrive as its first character. The others
                // are sent once the dialog is shown, since simulated keys go to whatever has the
                // focus.
                for (const char key : {'.', '5'}) wxUIActionSimulator().Char(key);
                EXPECT_TRUE(WaitFor([&] { return FormUser(dialog).Text("IDC_POLYCOEF") == "7.5"; }));
                FormUser(dialog).Press("IDOK");
            });
            GridUser(model.Panel().GetGrid()).Click(model.Row("escapeRateFunc"));
            wxUIActionSimulator().Char('7');
            EXPECT_TRUE(WaitFor([&] { return user.IsDone(); }));
        });
    });
    EXPECT_DOUBLE_EQ(At<VqEAModulator>("s").eamodel.escapeRateFn.Value(-1), 7.5);
}

TEST_F(FunctionDialogs, ATableOfASimpleModulatorIsLoadedPlottedAndTakenOnlyWithOk) {
    // One column at 1.55 makes a curve and is plotted as a vzChart; two columns at 1.5 and 1.6
    // make a map and are plotted as a vzArray.
    const std::string curve = "begin <SMFuncData(1.0)>\n0 1 2\n1.55\n-2 10\n0 4\nend\n";
    const std::string map = "begin <SMFuncData(1.0)>\n0 2 2\n1.5 1.6\n-2 10 20\n0 4 6\nend\n";
    Do("Ref& s = d.addsimplemodulator(1,0,0)");
    const auto editModel = [&](SheetUser& model) {
        EXPECT_EQ(model.Locked(), "escapeRateFunc");
        model.Open("deltaEffLossTEFunc", [&](DDialog& dialog) {
            FormUser(dialog).Press("IDC_PLOT");
            EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("Nothing to plot")));
            Load(dialog, "IDC_LOADFILE", "numbers");
            EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("Failed to load data from file.")));
            EXPECT_EQ(FormUser(dialog).Text("IDC_DATAFILENAME"), "");

            Load(dialog, "IDC_LOADFILE", curve);
            FormUser(dialog).Press("IDC_PLOT");
            auto* chart = dynamic_cast<vzChart*>(vzGetChildPlot(&dialog));
            EXPECT_TRUE(chart && chart->YValues(1).front() == 10 && chart->YValues(1).back() == 4);
            KeepChart(dialog, "table_curve");
            FormUser(dialog).Press("IDCANCEL");
        });
        model.Open("deltaEffLossTMFunc", [&](DDialog& dialog) {
            Load(dialog, "IDC_LOADFILE", map);
            FormUser(dialog).Press("IDC_PLOT");
            EXPECT_TRUE(dynamic_cast<vzArray*>(vzGetChildPlot(&dialog)));
            KeepChart(dialog, "table_map");

            // OK also takes a text that was not applied yet.
            FormUser(dialog).Press("IDC_EDITDATA");
            TextEdCtrl& text = FindShown<ktTextEdFrame>()->GetTextCtrl();
            // Waits for the frame to fill in the text of the map, so that the replacement below is
            // not made too early.
            WaitFor([&] { return !text.IsEmpty(); });
            text.SetValue(ToWx(curve));
            text.MarkDirty();
            FormUser(dialog).Press("IDOK");
        });
        EXPECT_FALSE(FindShown<ktTextEdFrame>());
    };
    Edit("s", [&](SheetUser& sheet) { sheet.OpenSheet("SimpleModulatorModel", editModel); });

    const SMModelA& model = At<VqSimpleModulator>("s").smmodel;
    EXPECT_FALSE(model.deltaEffLossTE.IsPrepared());
    // Halfway between -2 and 0 the curve gives (10 + 4) / 2 = 7. The map would give 10, the mean
    // of its four values, so this proves that OK took the text from the open frame.
    EXPECT_DOUBLE_EQ(model.deltaEffLossTM.Evaluate(1.55, -1), 7);
}

}  // namespace
