// The panel in which a dialog shows the material of a layer or shape.

#include "guidewindows.h"
#include "wx/wglib/ribwindows/swgcanvas.h"

namespace {

using testing::HasSubstr;

// Works with a material file written for the test, so that the expected indices follow from its
// numbers alone.
class MaterialPanels : public GuideWindows {
protected:
    MaterialPanels() {
        // The expected values fit 3 + 0.01 * (T - 20), with T the temperature in force: 45 gives
        // 3.25, 70 gives 3.5.
        folder.Write("own.mat", "<materbase(2.21)>\nBEGIN Warm\nTEMP_REF 20\nRIX_POLYX 1 3\nRIX_POLYT 2 0 0.01\nEND\n");
    }

    /// A guide of one region, which `r` names, at 45 degrees.
    wxFrame& OpenGuide(const std::string& type, const std::string& statements, const std::string& region) {
        // The type serves as the node's name too, so a test can open one guide of each type. `g`
        // and `r` then mean the guide opened last.
        Do("p.addsubnode(" + type + "," + type + "); Ref& g = p.findnode(" + type + "); g.setmaterbase(own.mat); " +
           statements + "; Ref& r = " + region + "; r.material=Warm; g.temp=45");
        return OpenWindow("g");
    }
    wxFrame& OpenRib() {
        return OpenGuide("rwguideNode", "g.insertslice(1); g.slices[1].insertlayer(1)", "g.slices[1].layers[1]");
    }

    static void ExpectIndex(const Form& dialog, const std::string& index) {
        EXPECT_TRUE(dialog["IDC_MATERINFO"].IsShownOnScreen());
        EXPECT_THAT(dialog.Text("IDC_MATERINFO"), HasSubstr("index " + index + " at"));
    }
};

TEST_F(MaterialPanels, ShowAndStoreTheIndexAtTheTemperatureOfTheGuide) {
    const auto check = [&](wxFrame& frame, int command) {
        SCOPED_TRACE(FromWx(frame.GetTitle()));
        InDialog(frame, command, [&](Form dialog) {
            ExpectIndex(dialog, "3.25");
            KeepScreenshot(dialog.Window(), "material-" + FromWx(frame.GetTitle()));
            // The steps build on each other: "nosuch" has no value, so the index for 70 stays, and
            // "30+50" is evaluated to 80, which gives 3.6.
            for (const auto& [typed, index] : {std::pair("70", "3.5"), {"nosuch", "3.5"}, {"30+50", "3.6"}}) {
                dialog.Type("IDC_TSUB", typed);
                ExpectIndex(dialog, index);
            }
            // Leaves the material for a plain index, which takes over the 3.6 shown last. OK then
            // stores it in `r`.
            dialog.Choose("IDC_RIXTYPE", 0);
            dialog.Press("IDOK");
        });
        EXPECT_DOUBLE_EQ(Number("r.nr33"), 3.6);
    };
    check(OpenGuide("fwguideNode", "g.layers[1].size=5", "g.layers[1]"), kWgIdEditWaveguide);
    check(OpenGuide("mwguideNode", "g.width=4; g.height=3; g.insertshape(1,rectangle,2,1.5)", "g.shapes[1]"),
          kWgIdEditWaveguide);
    check(OpenRib(), kWgIdEditSlab);
}

TEST_F(MaterialPanels, ASlabOrLayerMayHaveATemperatureOfItsOwn) {
    wxFrame& frame = OpenRib();
    // The 70 is typed but not confirmed when the slab's dialog opens, so the slab must take it
    // from the open dialog and not from the stored 45.
    const auto inSlab = [&](const std::function<void(Form)>& steps) {
        InDialog(frame, kWgIdEditWaveguide, [&](Form rib) {
            rib.Type("IDC_TSUB", "70");
            InDialog([&] { rib.Press("IDC_EDITSWG"); }, steps);
        });
    };
    inSlab([](Form slab) {
        ExpectIndex(slab, "3.5");
        slab.Type("IDC_TSUB", "60");
        ExpectIndex(slab, "3.4");
        // An empty field means no temperature of its own: the 70 of the guide counts again.
        slab.Type("IDC_TSUB", "");
        ExpectIndex(slab, "3.5");
    });
    // The layer's own 30 goes before the 70 of the guide: 3 + 0.01 * 10 = 3.1.
    Do("r.T=30");
    inSlab([](Form slab) { ExpectIndex(slab, "3.1"); });
}

}  // namespace
