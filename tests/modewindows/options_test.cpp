// The dialogs of the search options and of the solvers' parameters.

#include <wx/app.h>

#include "modewindowtest.h"
#include "ui/projects/ktproject.h"
#include "wx/wglib/modewindows/solverparmsdialogs.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ModeOptions : public ModeWindowTest {
protected:
    // Gives back whether the edit changed anything: a cancelled dialog, a refused entry and a
    // confirmation without changes all yield false.
    bool Edit(ExpectedDialogs::Steps steps, int button = wxID_OK) {
        dialogs.Add("IDD_RIVEXPARMS", steps, button);
        return EditRivexParmsByPath(wxTheApp->GetTopWindow(), &ModeList(), "g.evlist.rvp", "g.evlist.svp",
                                    kRivexEverything, Guide().GetNameSpace());
    }

    // To be called from the steps of the options dialog, whose button opens the solver's one; the
    // entry must be queued before the press.
    void InSolverDialog(const Form& options, const char* layout, ExpectedDialogs::Steps steps, int button = wxID_OK) {
        dialogs.Add(layout, steps, button);
        options.Press("IDC_EDITSOLVERPARMS");
    }
};

TEST_F(ModeOptions, ConfirmedEntriesArriveWithTheirExpressionsAndCancelledOnesDoNot) {
    AddRib();
    Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,1.3)");
    const auto change = [&](const Form& options) {
        // The terms 0*w only make the text long. With w = 1.3 the bound is 4.423456789012; a
        // shortened or rounded expression would show in the last digits.
        options.Type("IDC_XSTART", "3.123456789012 + 0*w + 0*w + 0*w + w");
        options.Type("IDC_NX", "44");
        InSolverDialog(options, "IDD_SOLVERPARMS_FDM", [](const Form& solver) {
            solver.Type("IDC_LAMBDA", "w");
            solver.Choose("IDC_VECTYPE", 2);
            solver.Choose("IDC_VSYMMETRIES", 3);
        });
    };
    // Comparing the saved state covers the entries of both dialogs at once.
    const std::string before = Saved();
    EXPECT_FALSE(Edit(change, wxID_CANCEL));
    EXPECT_EQ(Saved(), before);
    EXPECT_FALSE(Edit(nullptr));

    EXPECT_TRUE(Edit(change));
    // Only the variable changes, so the new values below show that expressions were kept and not
    // their results: 3.123456789012 + 1.5 = 4.623456789012.
    Do("v.setvariable(w,1.5)");
    const wgEVlist& list = ModeList();
    EXPECT_EQ(list.svp.lambda.GetValue(), 1.5);
    EXPECT_DOUBLE_EQ(list.rvp.evstart.bound, 4.623456789012);
    // The end of the search was not touched. The values -1e50 and, for the start, 1e50 stand for a
    // bound that is not given, as the blank entry further down confirms.
    EXPECT_EQ(list.rvp.evend.bound.GetValue(), -1e50);
    EXPECT_EQ(list.svp.solvid, 39);
    EXPECT_EQ(list.svp.vsymmetry, 3);
    // 44 is the count typed above, and 30 the one that AddRib set for the other direction.
    EXPECT_THAT(list.svp.buff.Str(), testing::StartsWith("V1 44 30 0 "));

    // A bound that is shown in another unit than its own stays as it is.
    WgSolverSettings.evaltype = 0;
    EXPECT_TRUE(Edit([](const Form& options) { options.Type("IDC_NX", "45"); }));
    WgSolverSettings.evaltype = 1;
    Do("v.setvariable(w,1.4)");
    // The options were confirmed while eigenvalues were shown in the other unit, yet the bound
    // still follows w: 3.123456789012 + 1.4.
    EXPECT_DOUBLE_EQ(list.rvp.evstart.bound, 4.523456789012);

    EXPECT_TRUE(Edit([](const Form& options) { options.Type("IDC_XSTART", " "); }));
    EXPECT_EQ(list.rvp.evstart.bound.GetValue(), 1e50);
    // The bend is accepted although vsymmetry is still 3: the check below allows no box.
    EXPECT_TRUE(Edit([&](const Form& options) {
        InSolverDialog(options, "IDD_SOLVERPARMS_FDM", [](const Form& solver) { solver.Type("IDC_HCURV", "0.01"); });
    }));
    EXPECT_THAT(TakeBoxes(), IsEmpty());
}

TEST_F(ModeOptions, WrongEntriesAreRefused) {
    AddRib();
    // The cases are an unfinished expression, an unknown name, a count of zero and a word in place
    // of a number. Each must bring exactly one box and change nothing.
    for (const auto& [control, text] :
         {std::pair("IDC_XEND", "nothing+"), {"IDC_XSTART", "unknown"}, {"IDC_NX", "0"}, {"IDC_MAXNMODES", "many"}}) {
        SCOPED_TRACE(control);
        EXPECT_FALSE(Edit([&](const Form& options) { options.Type(control, text); }));
        EXPECT_THAT(TakeBoxes(), testing::SizeIs(1));
    }
}

TEST_F(ModeOptions, ASolverThatDoesNotSuitLeavesTheOneBeforeWithItsSettings) {
    AddRib();
    // The bend is set together with the solver, since it is what the first choice below fails on.
    Do("e.svp.solvid=23; e.svp.hcurv=0.1");
    EXPECT_FALSE(Edit([&](const Form& options) {
        // Each of the three actions is refused by its own message, in this order, and the check
        // boxes fall back at once. Nothing is left to change, so Edit returns false.
        options.Choose("IDC_SOLVERTYPE", 0);
        options.Check("IDC_RECCYLCOOR", true);
        options.Check("IDC_ISCOMPLEXSOLVER", true);
        EXPECT_FALSE(options.dialog.IsDlgButtonChecked("IDC_RECCYLCOOR"));
        EXPECT_FALSE(options.dialog.IsDlgButtonChecked("IDC_ISCOMPLEXSOLVER"));
    }));
    EXPECT_THAT(TakeBoxes(), ElementsAre(HasSubstr("cannot solve bent waveguides"),
                                         "SMF Fiber Solver solver incompatible with waveguide",
                                         "FDM Solver (real) complex solver is not available"));
    EXPECT_EQ(Number("e.svp.solvid"), 23);
}

TEST_F(ModeOptions, AOneDimensionalSolverGetsOnePolarisationAndOneSegmentAcross) {
    AddRib();
    EXPECT_TRUE(Edit([&](const Form& options) {
        options.Choose("IDC_SOLVERTYPE", 0);
        InSolverDialog(options, "IDD_SOLVERPARMS_EFFIDX", [&](const Form& solver) {
            solver.Choose("IDC_DIMENSION", 2);
            // The third dialog in a row is queued from the steps of the second, just before its
            // button is pressed.
            dialogs.Add("IDD_RWGGENPARMS", [](const Form& slicing) {
                // Emptied first, so that the 15 expected below can only come from choosing the
                // mode.
                slicing.Type("IDC_PROFILENXSEG", "");
                slicing.Choose("IDC_GENMODE", 2);
                EXPECT_EQ(slicing.Text("IDC_PROFILENX_LABEL"), "maxSlices");
                EXPECT_EQ(slicing.Text("IDC_PROFILENXSEG"), "15");
                slicing.Type("IDC_PROFILENYSEG", "40");
            });
            solver.Press("IDC_EDIT_RWGGENOPTIONS");
        });
        EXPECT_FALSE(options["IDC_NX"].IsShown() || options["IDC_MINTEFRAC"].IsShown());
        options.Check("IDC_ISTE", false);
    }));
    const wgEVlist& list = ModeList();
    // The 15 and 40 are the segment counts left in the slicing dialog.
    EXPECT_EQ(list.svp.buff.Str(), "V3 2 300 300 15 40 2 0 5");
    // One segment across, the 30 of AddRib upwards, and a TE fraction held at 0 because TE was
    // unchecked.
    EXPECT_THAT((std::array<int, 4>{list.rvp.nx, list.rvp.ny, list.rvp.mintefrac, list.rvp.maxtefrac}),
                ElementsAre(1, 30, 0, 0));
}

TEST_F(ModeOptions, ASymmetryPlaneThatCannotBeUsedIsGivenUpOrNothingChanges) {
    AddRib();
    Do("e.svp.hsymmetry=1");
    for (const int answer : {wxID_NO, wxID_YES}) {
        // A fresh copy for each answer, so both start with the symmetry plane set and without a
        // bend.
        wgSolverParms parms = ModeList().svp;
        boxes.answer = answer;
        dialogs.Add("IDD_SOLVERPARMS_FDM", [](const Form& solver) { solver.Type("IDC_HCURV", "0.01"); });
        wgEditSolverParms(wxTheApp->GetTopWindow(), parms, true, false, nullptr);
        EXPECT_THAT(TakeBoxes(), ElementsAre(HasSubstr("bent waveguides")));
        // Yes trades the plane for the bend of 0.01; No keeps the plane and drops the bend, so the
        // two never end up together.
        EXPECT_EQ(parms.hsymmetry, answer == wxID_YES ? 0 : 1);
        EXPECT_EQ(parms.hCurv.GetValue(), answer == wxID_YES ? 0.01 : 0);
    }
}

TEST_F(ModeOptions, TheFibreSolverFindsThePolarisationsThatAreChecked) {
    AddFibre();
    Edit([&](const Form& options) {
        InSolverDialog(options, "IDD_SOLVERPARMS_SMF", [](const Form& solver) { solver.Check("IDC_TE0", false); });
    });
    Do("e.update()");
    // The fibre guides more modes than this; with TE0 unchecked one is found, and its TE fraction
    // of 0 shows which kind is left.
    EXPECT_EQ(Number("e.nevals()"), 1);
    EXPECT_EQ(Number("e.list[1].modedata.tefrac"), 0);
}

TEST_F(ModeOptions, SectionsAndCrossingsOpenThoseOfTheirWaveguide) {
    AddRib();
    Do("p.addsubnode(VqDevice,C); Ref& d = p.findnode(C).vqdevice");
    // The counter lives through both passes, so the second writes 4 where the first wrote 3. A
    // dialog that changed nothing could not pass on the old value.
    for (int modes = 3; const std::string element : {"addwgsection", "addwgcross"}) {
        SCOPED_TRACE(element);
        Do("Ref& s = d." + element + "(1,0,0)");
        EXPECT_THAT(FailureOf("s.rivexoptions()"), HasSubstr("no rectangular waveguide"));
        // A reference is pasted, not a copy, so the options edited through the element are those
        // of g itself and can be read from e.
        Do("g.copy(); s.pastewgref()");
        // Saved before the dialog opens, so that the dirty state checked below comes from the
        // edit.
        Saved();
        dialogs.Add("IDD_RIVEXPARMS",
                    [&](const Form& options) { options.Type("IDC_MAXNMODES", std::to_string(modes)); });
        Do("s.rivexoptions()");
        EXPECT_EQ(Number("e.rvp.maxnmodes"), modes++);
        EXPECT_TRUE(At<ktProject>("p").getDirty());
    }
}

}  // namespace
