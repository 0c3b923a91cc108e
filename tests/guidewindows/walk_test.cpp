// From an empty project to modes that were inspected, saved and opened again, with mouse and keys through the display.

#include <wx/checkbox.h>
#include <wx/textdlg.h>
#include <wx/treectrl.h>

#include "common/text/numbertext.h"
#include "guidewindows.h"
#include "realuser.h"
#include "support/canvasuser.h"
#include "ui/application/ktapp.h"
#include "ui/charts/windows/vzframe.h"
#include "wx/wglib/ribwindows/rwgcanvas.h"
#include "wx/wglib/ribwindows/rwguideframe.h"

namespace {

using namespace RealUser;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pointwise;

using Entries = std::vector<std::pair<const char*, std::string>>;

// Each walk builds a guide by hand as `g`, finds its modes, makes the same guide by statements as
// `s`, and compares the two, also after the project was opened again.
class Walk : public GuideWindows {
protected:
    Walk() {
        // Answers the question whether to save the mode list, which has to be stored for the
        // comparison after reopening.
        boxes.answer = wxID_YES;
        Do("app.evaltype=1");  // effective indices
    }

    static void Fill(Form form, const Entries& entries) {
        for (const auto& [field, text] : entries) Type(form[field], text);
    }
    // The click on the tool opens a modal dialog and so does not return before it closes; the
    // steps run inside it meanwhile.
    static void AfterTool(wxFrame& frame, const char* tip, const std::function<void(Form)>& steps) {
        InDialog([&] { ClickTool(frame, tip); }, steps);
    }
    static void AfterButton(wxWindow& button, const std::function<void(Form)>& steps) {
        InDialog([&] { Press(button); }, steps);
    }

    /// By the main window's tool and the Enter key in the tree. Statements know the node as `g`.
    wxFrame& AddAndOpen(const wxString& type) {
        wxFrame& main = *ktApp::getInstance()->getMainFrame();
        // Clicks go to the screen, so the window must be in front before its tool is used.
        ShowAndActivate(main);
        // Must exist before the click, which opens the question for a name. The name is what
        // findnode looks for below.
        const ModalAnswers<wxTextEntryDialog> name([](wxTextEntryDialog& question) {
            question.SetValue("G");
            return wxID_OK;
        });
        ClickTool(main, "Add " + type);
        Do("Ref& g = p.findnode(G)");

        wxTreeCtrl& tree = *FindInside<wxTreeCtrl>(main);
        tree.SetFocus();
        // Enter opens the node only if the tree has the focus; sent too early, it would reach
        // another control.
        Await([&] { return tree.HasFocus(); }, "the tree");
        wxUIActionSimulator().Char(WXK_RETURN);
        Await([] { return FindShown<WGuideFrame>() != nullptr; }, "the guide's window");
        AwaitActive(*FindShown<WGuideFrame>());
        return *FindShown<WGuideFrame>();
    }

    static void SetOptions(wxFrame& frame, const std::string& wavelength, const Entries& entries) {
        // The solver's parameters have a dialog of their own inside this one, which must be
        // confirmed first. Without the OK of the outer one InDialog would cancel the options.
        AfterTool(frame, "preconfigure solver options", [&](Form options) {
            AfterButton(options["IDC_EDITSOLVERPARMS"], [&](Form solver) {
                Type(solver["IDC_LAMBDA"], wavelength);
                Press(solver["IDOK"]);
            });
            Fill(options, entries);
            Press(options["IDOK"]);
        });
    }

    static std::vector<double> ListedIndices(Form finder) {
        std::vector<double> indices;
        // The index is the number behind the first bracket of each row.
        for (const wxString& row : dynamic_cast<wxListBox&>(finder["IDC_ROOTLIST"]).GetStrings())
            indices.push_back(atoD(FromWx(row.AfterFirst('('))));
        return indices;
    }

    struct Inspected {
        double index = 0;
        double area = 0;
    };

    /// Builds the list and inspects its second mode.
    static std::vector<double> FindModes(wxFrame& frame, Inspected& second, const std::string& screenshot) {
        std::vector<double> indices;
        // The finder is not confirmed by a button: InDialog closes it after the steps, and that
        // brings up the question about saving.
        AfterTool(frame, "open the default SOLVARIX solver", [&](Form finder) {
            AfterButton(finder["IDC_BUILDEVLIST"], [](Form builder) { Press(builder["IDOK"]); });
            indices = ListedIndices(finder);
            // Rows count from 0, so this is the mode that statements call list[2].
            Select(finder["IDC_ROOTLIST"], 1);
            KeepScreenshot(finder.Window(), screenshot + "-finder");

            AfterButton(finder["IDC_INSPECT"], [&](Form inspector) {
                Press(inspector["IDC_CALCOVERLAPS"]);
                // Skips the character in front of the number in the index label. The area has
                // none, and is read after the overlaps were calculated.
                second = {atoD(inspector.Text("IDC_NEFF").substr(1)), atoD(inspector.Text("IDC_EFFCAREA"))};
                KeepScreenshot(inspector.Window(), screenshot + "-inspector");
                // The chart is a window beside the inspector, so it is awaited by its type and
                // photographed before the inspector is closed.
                Press(inspector["IDC_PLOT2D"]);
                Await([] { return FindShown<vzFrame>() != nullptr; }, "the chart");
                AwaitActive(*FindShown<vzFrame>());
                KeepScreenshot(*FindShown<vzFrame>(), screenshot + "-chart");
            });
        });
        return indices;
    }

    /// `s` is the same guide made by statements.
    void ExpectAsScriptedAlsoAfterReopening(const std::vector<double>& listed, const Inspected& second) {
        // Absolute for the indices; for the area it is used on the ratio to 1, which makes it
        // relative.
        constexpr double kSevenDigits = 1e-6;
        EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Save Mode List changes?")));
        Do("s.evlist.update(); Ref& m = s.evlist.list[2]; m.modedata.update(0)");
        const std::vector<double> scripted{Number("s.evlist.list[1].neff()"), Number("m.neff()")};
        EXPECT_THAT(listed, Pointwise(DoubleNear(kSevenDigits), scripted));
        EXPECT_NEAR(second.index, scripted[1], 1e-8);
        EXPECT_NEAR(second.area / Number("m.modedata.a_eff"), 1, kSevenDigits);

        SaveAndReopen();
        // The old frame is gone with the old project, so the guide gets a new window. The rows
        // must be equal exactly, as they are read and not calculated again.
        AfterTool(OpenWindow<wxFrame>("p.findnode(G)"), "open the default SOLVARIX solver", [&](Form finder) {
            EXPECT_EQ(ListedIndices(finder), listed);
            EXPECT_TRUE(dynamic_cast<wxCheckBox&>(finder["IDC_ACTIVE"]).GetValue());
        });
        // Looking at a saved list must not count as a change.
        EXPECT_FALSE(IsProjectModified());
    }
};

TEST_F(Walk, ARibHasItsPublishedModes) {
    auto& frame = dynamic_cast<RWGuideFrame&>(AddAndOpen("Rectangular Waveguide"));
    KeepScreenshot(frame, "walk-empty");
    AfterTool(frame, "edit waveguide", [](Form rib) {
        Press(rib["IDC_NEW"]);
        Fill(rib, {{"IDC_WIDTH", "3"}, {"IDC_ETCHDEPTH", "1.5"}});
        AfterButton(rib["IDC_EDITSWG"], [](Form slab) {
            // From the bottom up, as in AddRib: each new layer lands on top of the one before.
            for (const auto& [size, index] : {std::pair{"3", "3.4"}, {"1", "3.44"}, {"1", "1"}}) {
                Press(slab["IDC_NEW"]);
                Fill(slab, {{"IDC_WIDTH", size}, {"IDC_RIX", index}});
            }
            Press(slab["IDOK"]);
        });
        Press(rib["IDOK"]);
    });

    // Two copies of the slice, and the middle one without its etch.
    AwaitActive(frame);
    auto& slices = *FindInside<RwgCanvas>(frame);
    // 3 + 1 + 1 = 5: the canvas must have drawn the new layers before places on it can be dragged.
    Await([&] { return slices.getUsrRect().top == 5; }, "the picture");
    CanvasUser user(slices, CanvasUser::kReal);
    user.Drag({0.2, 1}, {2.8, 1});
    // The first paste replaces the selected slice by itself, and the other two each add one. With
    // slices of 3 the middle one reaches from 3 to 6, so x = 4.5 hits its centre.
    for (const int key : {'C', 'V', 'V', 'V'}) user.Type(key, wxMOD_CONTROL);
    user.Click({4.5, 1});
    AfterTool(frame, "edit waveguide", [](Form rib) {
        Type(rib["IDC_ETCHDEPTH"], "0");
        Press(rib["IDOK"]);
    });

    SetOptions(frame, "1.15", {{"IDC_NX", "120"}, {"IDC_NY", "120"}, {"IDC_MAXNMODES", "2"}});
    Inspected second;
    const std::vector<double> listed = FindModes(frame, second, "walk-rib");
    EXPECT_THAT(listed, Pointwise(DoubleNear(1e-4), {3.413132, 3.411608}));

    AddRib();
    // AddRib makes widths of 2, 3 and 4 at 1.55; these statements turn them into the three slices
    // of 3 at 1.15 that were built by hand.
    Do("Ref& s = p.findnode(Rib); s.slices[1].width=3; s.slices[3].width=3; s.evlist.svp.lambda=1.15");
    Do("s.evlist.rvp.nx=120; s.evlist.rvp.ny=120; s.evlist.rvp.maxnmodes=2");
    ExpectAsScriptedAlsoAfterReopening(listed, second);
}

TEST_F(Walk, AStandardFibreHasItsOneModeInTwoPolarisations) {
    wxFrame& frame = AddAndOpen("Fibre Waveguide");
    AfterTool(frame, "edit waveguide", [](Form fibre) {
        Fill(fibre, {{"IDC_WIDTH", "4.1"}, {"IDC_RIX", "1.4492"}});
        // A new fibre already has two layers, so the second is selected instead of added.
        Select(fibre["IDC_DATALIST"], 1);
        Fill(fibre, {{"IDC_WIDTH", "20"}, {"IDC_RIX", "1.444"}});
        Press(fibre["IDOK"]);
    });
    // No entries: the grid and the number of modes stay at their defaults, and so they do in the
    // scripted guide.
    SetOptions(frame, "1.55", {});
    Inspected second;
    const std::vector<double> listed = FindModes(frame, second, "walk-fibre");
    constexpr double kRootOfBesselEquation = 1.44623060;
    // Both polarisations of the round fibre have the same index, so the one root is expected
    // twice.
    EXPECT_THAT(listed, Pointwise(DoubleNear(1e-6), {kRootOfBesselEquation, kRootOfBesselEquation}));

    Do("p.addsubnode(fwguideNode,S); Ref& s = p.findnode(S); s.evlist.svp.lambda=1.55");
    // `l` is bound anew for each layer, first the core of 4.1, then the cladding of 20.
    Do("Ref& l = s.layers[1]; l.size=4.1; l.nr11=1.4492; l.nr22=1.4492; l.nr33=1.4492");
    Do("Ref& l = s.layers[2]; l.size=20; l.nr11=1.444; l.nr22=1.444; l.nr33=1.444");
    ExpectAsScriptedAlsoAfterReopening(listed, second);
}

}  // namespace
