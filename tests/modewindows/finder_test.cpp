// The list half of the mode finder.

#include <wx/clipbrd.h>

#include "common/geometry/calcdiagnostics.h"
#include "modewindowtest.h"
#include "ui/application/ktapp.h"
#include "ui/projects/ktproject.h"
#include "wx/wglib/modewindows/wgsolverdlg.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

using ModeFinder = ModeWindowTest;

const wgEVlist& WorkList(const Form& finder) {
    return dynamic_cast<wgSolverDlg&>(finder.dialog).GetWorkList();
}

std::vector<double> Indices(const wgEVlist& list) {
    std::vector<double> indices;
    for (const wgActiveEVtype& entry : list.entries) indices.push_back(entry.mode.eval().real());
    return indices;
}

TEST_F(ModeFinder, BuildsAndPolishesTheModesOfARibWhichAreThenThoseOfScriptsAndOfTheSavedProject) {
    AddRib();
    std::vector<double> built;
    InFinder([&](const Form& finder) {
        Build(finder, kSearch, [](const Form& options) {
            options.Type("IDC_NX", "120");
            options.Type("IDC_NY", "120");
        });
        built = Indices(WorkList(finder));
        ASSERT_THAT(built, ElementsAre(testing::DoubleNear(3.413132, 1e-4), testing::DoubleNear(3.411608, 1e-4)));
        EXPECT_THAT(finder.Rows(), ElementsAre(StartsWith("+ 100 (3.413"), StartsWith("+   0 (3.411")));

        Build(finder, kPolish);
        EXPECT_THAT(Indices(WorkList(finder)), testing::Pointwise(testing::DoubleNear(1e-9), built));
        EXPECT_THAT(TakeBoxes(), IsEmpty());
        EXPECT_EQ(ModeList().entries.size(), 0);
    });
    EXPECT_THAT(TakeBoxes(), ElementsAre(StartsWith("Save Mode List changes?")));

    SaveAndReopen();
    NameGuide();
    Do("e.update()");
    EXPECT_THAT(Indices(ModeList()), testing::Pointwise(testing::DoubleNear(1e-9), built));
    Do("e.rvp.nx=120; e.rvp.ny=120; e.unalloc(); e.update()");
    EXPECT_THAT(Indices(ModeList()), testing::Pointwise(testing::DoubleNear(1e-9), built));
}

TEST_F(ModeFinder, PolishingThatCannotWorkDeletesNothing) {
    AddRib();
    InFinder([&](const Form& finder) { Build(finder, kPolish); });
    EXPECT_THAT(TakeBoxes(), ElementsAre("there are no modes to polish!"));

    Do("e.update(); e.svp.hsymmetry=1");
    InFinder([&](const Form& finder) {
        const std::vector<std::string> rows = finder.Rows();
        Build(finder, kPolish);
        EXPECT_EQ(finder.Rows(), rows);
        EXPECT_THAT(lines.warnings, HasSubstr("Symmetry planes parameters must not be changed"));
    });
    EXPECT_THAT(TakeBoxes(), ElementsAre(StartsWith("none of the 2 modes could be polished")));

    Do("e.svp.solvid=6; e.update()");
    InFinder([&](const Form& finder) {
        const std::vector<std::string> rows = finder.Rows();
        ASSERT_THAT(rows, SizeIs(2));
        Build(finder, kPolish);
        EXPECT_EQ(finder.Rows(), rows);
    });
    EXPECT_THAT(TakeBoxes(), ElementsAre(StartsWith("this operation not available for Eff. Idx.")));
}

TEST_F(ModeFinder, AStoppedSearchLeavesAValidListAndTheWindowDoesNotCloseMeanwhile) {
    AddRib();
    Do("e.rvp.maxnmodes=6; e.update()");
    const std::vector<double> all = Indices(ModeList());
    Do("e.unalloc()");

    InFinder([&](const Form& finder) {
        const OnMessage interruption("found mode 2", [&] {
            Click(finder["IDC_DELETE"]);
            finder.dialog.CloseWindow(kDialogYes);
            finder.Press("IDC_KILL");
        });
        Build(finder);
        EXPECT_NE(finder.dialog.getCloseCode(), kDialogYes);
        EXPECT_THAT(TakeBoxes(), ElementsAre("Kill pressed"));
        EXPECT_THAT(finder.Rows(), ElementsAre(StartsWith("+"), StartsWith("+")));
        EXPECT_FALSE(finder["IDC_KILL"].IsThisEnabled());

        boxes.answer = wxID_NO;  // to deleting them
        Build(finder);
        boxes.answer = wxID_YES;
    });
    EXPECT_THAT(Indices(ModeList()), testing::Pointwise(testing::DoubleNear(1e-9), all));
    EXPECT_EQ(ModeList().CountActiveEV(), 6);
}

TEST_F(ModeFinder, EscapeAtItsQuestionsLeadsBackToTheList) {
    AddRib();
    InFinder([&](const Form& finder) {
        Build(finder);
        const std::vector<std::string> rows = finder.Rows();
        boxes.answer = wxID_CANCEL;
        finder.dialog.Close();
        Build(finder);
        EXPECT_THAT(TakeBoxes(), ElementsAre(StartsWith("Save Mode List changes?"), "delete all existing Modes?"));
        EXPECT_EQ(finder.Rows(), rows);
        boxes.answer = wxID_YES;
    });
    EXPECT_EQ(ModeList().entries.size(), 2);
}

TEST_F(ModeFinder, OnlyACalculationEmptiesTheListOfWarnings) {
    AddRib();
    Do("e.update()");
    wxListBox& warnings = *ktApp::getInstance()->getWarningsListBox();
    warnings.Append("a layer is thin");
    boxes.answer = wxID_NO;  // to a look at the overlaps
    InFinder([&](const Form& finder) {
        finder.Choose("IDC_ROOTLIST", 1);
        EXPECT_EQ(warnings.GetCount(), 1);
        finder.Press("IDC_ORTHOGTEST");
        EXPECT_EQ(warnings.GetCount(), 0);
    });
}

TEST_F(ModeFinder, ASearchWarnsOfItselfAloneAndWhenItFindsNothingThereIsNothingToSave) {
    AddBox();
    Do("e.svp.solvid=6; g.topbc.pml=0.1; e.rvp.evend=2.1");  // above the index of the box
    InFinder([&](const Form& finder) {
        calcDiagnostics.set("left by a script\n");
        dialogs.Add("IDD_EVLISTBUILDEROPTIONS", nullptr);
        dialogs.Add("IDD_CALCDIAGNOSTICS", [](const Form& warnings) {
            EXPECT_THAT(warnings.Rows("IDC_MSGBOX"), testing::Contains("pml's ignored by real solver"));
            EXPECT_THAT(warnings.Rows("IDC_MSGBOX"), testing::Not(testing::Contains("left by a script")));
        });
        finder.Press("IDC_BUILDEVLIST");
        EXPECT_THAT(finder.Rows(), IsEmpty());
    });
    EXPECT_THAT(TakeBoxes(), IsEmpty());

    Do("e.rvp.evend=-1e50; e.update()");
    InFinder([](const Form& finder) {
        finder.Press("IDC_DELETE");
        finder.Press("IDC_DELETE");
    });
    EXPECT_THAT(TakeBoxes(), ElementsAre(StartsWith("Save Mode List changes?")));
}

TEST_F(ModeFinder, EditsReachTheGuideOnlyWhenTheyAreSavedAndThenOutliveAnUpdate) {
    AddRib();
    Do("e.rvp.maxnmodes=4; e.update(); e.setstate(4,0)");
    InFinder([](const Form& finder) {
        EXPECT_THAT(finder.Rows().back(), StartsWith(" "));
        finder.Choose("IDC_ROOTLIST", 2);
    });
    EXPECT_THAT(TakeBoxes(), IsEmpty());

    const auto edit = [&](const Form& finder) {
        Build(finder);
        finder.Choose("IDC_ROOTLIST", 0);
        finder.Check("IDC_ACTIVE", false);
        finder.Type("IDC_EVIDX", "99");
        SendCommand(finder["IDC_EVIDX"], wxEVT_TEXT_ENTER);
        finder.Press("IDC_DELETE");
        EXPECT_EQ(finder.Text("IDC_EVIDX"), "3");
        EXPECT_THAT(finder.Rows(), ElementsAre(StartsWith(" "), StartsWith("+"), StartsWith("+")));
    };
    const auto states = [&] {
        SaveAndReopen();
        NameGuide();
        Do("e.update()");
        std::vector<int> found;
        for (const wgActiveEVtype& entry : ModeList().entries) found.push_back(entry.state);
        return found;
    };

    boxes.answer = wxID_NO;
    InFinder(edit);
    EXPECT_THAT(states(), ElementsAre(1, 1, 1, 0));
    boxes.answer = wxID_YES;
    InFinder(edit);
    EXPECT_THAT(states(), ElementsAre(0, 1, 1));
    Do("g.slices[2].width=3.1");
    EXPECT_THAT(states(), ElementsAre(1, 1, 1, 1));
}

TEST_F(ModeFinder, ModesOfOtherSettingsOrAnotherStructureCannotBeActivated) {
    AddRib();
    InFinder([&](const Form& finder) {
        Build(finder, kSearch, [&](const Form& options) {
            dialogs.Add("IDD_SOLVERPARMS_FDM", [](const Form& solver) { solver.Type("IDC_LAMBDA", "1.2"); });
            options.Press("IDC_EDITSOLVERPARMS");
        });
        EXPECT_THAT(TakeBoxes(), testing::Contains(HasSubstr("Modes will be inserted as inactive")));
        EXPECT_THAT(finder.Rows(), ElementsAre(StartsWith("!"), StartsWith("!")));
        finder.Press("IDC_ACTIVATEALL");
        finder.Check("IDC_ACTIVE", true);
        finder.Press("IDC_ORTHOGTEST");
        EXPECT_THAT(TakeBoxes(), ElementsAre("inconsistent mode!", "found no consistent modes"));
        EXPECT_FALSE(finder.dialog.IsDlgButtonChecked("IDC_ACTIVE"));

        dialogs.Add(
            "IDD_EVLISTBUILDEROPTIONS", [](const Form& builder) { builder.Press("IDC_SETEVLISTPARMS"); }, wxID_CANCEL);
        finder.Press("IDC_BUILDEVLIST");
        finder.Press("IDC_ACTIVATEALL");
        EXPECT_THAT(finder.Rows(), testing::Each(StartsWith("+")));
    });
    EXPECT_EQ(Number("e.svp.lambda"), 1.2);

    Do("g.slices[2].width=2");
    TakeBoxes();
    InFinder([&](const Form& finder) {
        EXPECT_THAT(finder.Rows(), testing::Each(StartsWith("x")));
        finder.Press("IDC_INSPECT");
    });
    EXPECT_THAT(TakeBoxes(), ElementsAre("Mode is not consistent with this waveguide"));
}

TEST_F(ModeFinder, DoesNotOpenOnWhatCannotBeSolved) {
    Do("p.addsubnode(rwguideNode,G)");
    NameGuide();
    OpenFinder();
    EXPECT_THAT(TakeBoxes(), ElementsAre("waveguide has an empty slice or an invalid size"));

    Do("g.delete()");
    AddFibre();
    Do("e.svp.lambda=0");
    dialogs.Add("IDD_SOLVERPARMS_SMF", nullptr, wxID_CANCEL);
    OpenFinder();
    EXPECT_THAT(TakeBoxes(), ElementsAre("parameters not sensible", "parameters not sensible"));

    Do("e.svp.lambda=1; g.subtype=1");
    OpenFinder();
    EXPECT_THAT(TakeBoxes(), ElementsAre("there is no solver for a fibre with a gaussian profile"));
}

TEST_F(ModeFinder, ShowsTheOverlapsAndWritesThemAsText) {
    AddBox();
    Do("e.update()");
    const std::string file = folder.File("overlaps.txt");
    InFinder([&](const Form& finder) {
        dialogs.Add(
            "IDD_SMATINSPECT",
            [&](const Form& matrix) {
                for (int press = 0; press < 3; ++press) matrix.Press("IDC_UP");
                EXPECT_EQ(matrix.Text("IDC_IPMODE"), "2");
                const std::vector<std::string> rows = matrix.Rows("IDC_COEFLIST");
                ASSERT_THAT(rows, SizeIs(2));
                EXPECT_NEAR(std::stod(rows[0].substr(2)), 0, 1e-4);
                EXPECT_NEAR(std::stod(rows[1].substr(2)), 1, 1e-4);

                const std::string format = matrix.Text("IDC_FORMAT");
                matrix.Type("IDC_FILENAME", file);
                matrix.Type("IDC_FORMAT", "%s %n");
                TakeBoxes();
                matrix.Press("IDC_WRITEFILE");
                EXPECT_THAT(TakeBoxes(), ElementsAre(HasSubstr("exactly two real numbers")));
                EXPECT_FALSE(std::filesystem::exists(file));

                matrix.Type("IDC_FORMAT", format);
                matrix.Choose("IDC_DISPLAYCTRL2", 1);
                matrix.Press("IDC_WRITEFILE");
                matrix.Press("IDC_WRITECB");
            },
            wxID_CANCEL);
        finder.Press("IDC_ORTHOGTEST");
    });

    wxTextDataObject copied;
    const wxClipboardLocker locker;
    ASSERT_TRUE(wxTheClipboard->GetData(copied));
    EXPECT_EQ(FromWx(copied.GetText()), folder.Read("overlaps.txt"));
    EXPECT_THAT(folder.Read("overlaps.txt"), HasSubstr("\n2 2 1 //"));
}

}  // namespace
