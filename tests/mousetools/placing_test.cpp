/*
 * Draws circuits with simulated clicks and checks which elements they add. Added chooses a tool,
 * clicks and returns the class names of the new objects, so an empty string can mean that the
 * clicks were refused or that they just set the first end of a connection. Tool 0 goes on with the
 * tool in use and the end it holds. PlacingBlocks adds libraries on disk, from which the menu and
 * the palette offer their blocks.
 */
#include <gmock/gmock.h>
#include <wx/aui/auibar.h>

#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbbdatabase.h"
#include "circuit/blocks/vqbbref.h"
#include "circuit/elements/vqattachment.h"
#include "circuit/elements/vqport.h"
#include "circuitwindow.h"
#include "editor/options/circuitsettings.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Placing : public CircuitWindow {
protected:
    /// On the edge of the element at the given position.
    static Point LeftPort(double z) { return {z - 0.5, 0}; }
    // The sections and modulators here are one unit long, so the ports of one at 5 are at 4.5 and
    // 5.5.
    static Point RightPort(double z) { return {z + 0.5, 0}; }
    /// Beside the middle, where a drive would stand.
    Point Contact(int object) const {
        const VqElement& element = *Circuit().GetElementAt(object);
        // The offset is in the element's own axes, 0.3 along it and 0.06 beyond its edge; ToAbs
        // turns it into a place in the circuit.
        return element.GetPlacement().ToAbs({0.3, element.GetSymbolWidth() / 2 + 0.06});
    }

    /// Chooses the tool, clicks, and names the classes of what that added.
    std::string Added(int tool, std::initializer_list<Point> clicks, CanvasUser::Way way = CanvasUser::kSent) {
        const int before = Circuit().GetNumObjects();
        if (tool) Choose(tool);
        CanvasUser user(Canvas(), way);
        for (const Point& point : clicks) user.Click(point);
        std::string classes;
        for (int i = before + 1; i <= Circuit().GetNumObjects(); ++i)
            classes += Circuit().GetObjectAt(i)->getClassName();
        return classes;
    }

    wxAuiToolBar& Bar() const { return *frame->GetEditorToolBar(); }

    /// Presses the arrow beside a button, and gives the buttons of the palette that opens.
    wxWindow& OpenPalette(int button) const {
        // The arrow is the item that follows the button in the bar, and the palette it opens
        // becomes the bar's last child.
        wxCommandEvent press(wxEVT_TOOL, Bar().FindToolByIndex(Bar().GetToolIndex(button) + 1)->GetId());
        Bar().ProcessWindowEvent(press);
        return *Bar().GetChildren().GetLast()->GetData();
    }
};

TEST_F(Placing, ACircuitDrawnWithTheMouseIsTheOneThatItsStatementsBuild) {
    OpenEditor();
    const auto real = CanvasUser::kReal;
    Added(kVqIdGainWGSection, {{5, 0}}, real);
    Added(kVqIdEAModulator, {{8, 0}}, real);
    Added(kVqIdLink, {RightPort(5), LeftPort(8)}, real);
    Added(kVqIdCurrDrive, {Contact(1), Contact(2)}, real);
    KeepScreenshot(*frame, "placing");

    ASSERT_EQ(Circuit().GetNumObjects(), 5);
    // The route has a straight piece of 0.3 at either port: 5.5 + 0.3 = 5.8 and 7.5 - 0.3 = 7.2.
    EXPECT_THAT(dynamic_cast<VqConnection&>(*Circuit().GetObjectAt(3)).GetRoute(),
                ElementsAre(Point(5.5, 0), Point(5.8, 0), Point(7.2, 0), Point(7.5, 0)));
    EXPECT_EQ(CountSteps(), 5);
    const std::string drawn = Record();

    while (History().CanUndo()) History().Undo();
    // Undoing has emptied the circuit, so the statements number their objects from 1 again, as the
    // mouse did, and the texts can be compared.
    NameCircuit();
    Do("d.addgainwgsection(1,5.000000,0.000000); d.addeamodulator(1,8.000000,0.000000); d.addlink(1,1,2,2,1);"
       "d.addcurrdrive(1,1,1); d.addcurrdrive(1,2,1)");
    EXPECT_EQ(Record(), drawn);
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(Placing, EachEntryOfTheInsertMenuAddsItsElement) {
    OpenEditor();
    const std::pair<const char*, const char*> entries[] = {
        {"Facet", "VqFacet"},
        {"Power Splitter", "VqPowerSplitter"},
        {"Power Coupler", "VqPowerCoupler"},
        {"General Join", "VqGeneralJoin"},
        {"Waveguide Section", "VqWGSection"},
        {"Dispersive Waveguide Section", "VqDispWGSection"},
        {"Taper Section", "VqTaperSection"},
        {"Y-Junction", "VqYJunction"},
        {"Directional Coupler", "VqDireCoupler"},
        {"Waveguide Cross", "VqWGCross"},
        {"Mach-Zehnder Interferometer", "VqMZI"},
        {"Finite Impulse Response Section", "VqFIRSection"},
        {"Gain Waveguide Section", "VqGainWGSection"},
        {"EA Modulator-Detector", "VqEAModulator"},
        {"Simple Modulator-Detector", "VqSimpleModulator"},
        {"Gain Taper Section", "VqGainTaperSection"},
        {"Taper EA Modulator-Detector", "VqTaperEAModulator"},
    };
    for (const auto& [label, added] : entries)
        EXPECT_EQ(Added(frame->GetMenuBar()->FindMenuItem("Insert", label), {{2, 2}}), added);
    // The view starts at -1, so this click lands 0.2 * 50 = 10 pixels to the left of it.
    EXPECT_EQ(Added(0, {{-1.2, 2}}), "") << "outside the drawing area";
}

TEST_F(Placing, AButtonStandsForTheToolLastChosenFromItsPalette) {
    OpenEditor();
    wxWindow& palette = OpenPalette(kVqIdJoinButton);
    KeepScreenshot(*frame, "palette");
    Click(*palette.FindWindow(kVqIdPowerCoupler));
    EXPECT_FALSE(palette.IsShown());
    EXPECT_TRUE(Bar().GetToolToggled(kVqIdJoinButton));
    EXPECT_EQ(Bar().GetToolShortHelp(kVqIdJoinButton), "Power Coupler");

    Choose(kCmdSelectTool);
    EXPECT_FALSE(Bar().GetToolToggled(kVqIdJoinButton));
    EXPECT_EQ(Added(kVqIdJoinButton, {{2, 2}}), "VqPowerCoupler");
}

TEST_F(Placing, ATakenTerminalIsRefusedWithoutAMessageBox) {
    Do("d.addgainwgsection(1,2,0); d.addgainwgsection(1,5,0); d.addgainwgsection(1,8,0); d.addlink(1,1,2,2,1)");
    OpenEditor();
    // The first click sets the first end. The same port cannot be the second end too, and the
    // script's link has taken the next two. The first end survives these refusals, so one click on
    // a free port then completes a link.
    EXPECT_EQ(Added(kVqIdLink, {LeftPort(8), LeftPort(8), RightPort(2), LeftPort(5)}), "");
    EXPECT_EQ(FindShown<VqEditorFrame>()->GetStatusBar()->GetStatusText(), "This port already has a link.");
    EXPECT_EQ(Added(0, {RightPort(5)}), "VqLink");
    EXPECT_EQ(Added(kVqIdOptoSource, {RightPort(2), LeftPort(2), LeftPort(2)}), "VqOptoSource");
    EXPECT_EQ(Added(kVqIdMonitor, {RightPort(2), RightPort(2)}), "VqMonitor") << "under the end of a link";
    EXPECT_EQ(Added(kVqIdMonitor, {LeftPort(2)}), "VqMonitor") << "under a source";
    EXPECT_EQ(Added(kVqIdVoltDrive, {Contact(1)}), "VqVoltDrive");
    EXPECT_EQ(Added(kVqIdCurrDrive, {Contact(1)}), "");
    EXPECT_EQ(Added(kVqIdWire, {Contact(1), Contact(1), Contact(2)}), "VqWire");
    EXPECT_EQ(Added(kVqIdWire, {Contact(2), Contact(1)}), "");
    // The first end at contact 2 outlasted the refusal of a second wire to 1, so this click
    // completes one to 3.
    EXPECT_EQ(Added(0, {Contact(3)}), "VqWire");
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(Placing, AFirstEndIsForgottenWhenTheCircuitOrTheToolChanges) {
    Do("d.addwgsection(1,2,0); d.addwgsection(1,5,0); d.addwgsection(1,8,0)");
    OpenEditor();
    Added(kVqIdLink, {RightPort(2)});
    // Choosing the tool anew drops the end at 2, so this click sets a first end instead of making
    // a link. Later the ends at 5 and at 2 are forgotten in the same way, and the link at last
    // joins 8 and 5.
    EXPECT_EQ(Added(kVqIdLink, {LeftPort(5)}), "");
    History().Execute(Circuit().GetPath() + ".removeobject(2)");
    EXPECT_EQ(Added(0, {RightPort(2)}), "");
    Choose(kCmdUndo);
    EXPECT_EQ(Added(kVqIdConnectorButton, {LeftPort(8)}), "");
    EXPECT_EQ(Added(0, {RightPort(5)}), "VqLink");
    EXPECT_EQ(Circuit().GetElementAt(3)->GetPort(1)->GetLinkedPort(), Circuit().GetElementAt(2)->GetPort(2));
}

/// The libraries "first.bbl" with the blocks A, Empty (without a circuit) and B, and "second.bbl" with C.
class PlacingBlocks : public Placing {
protected:
    PlacingBlocks() {
        // Has to be set before LoadLibraries, which looks in this folder for the files that
        // AddLibrary saves.
        CircuitSettings.bbLibDirPath = folder.Path().string();
        AddLibrary("first", {"A", "Empty", "B"});
        AddLibrary("second", {"C"});
        VqBBDatabase::LoadLibraries();
    }
    ~PlacingBlocks() override {
        // Circuits can refer to blocks of the libraries, so they are closed before these are
        // removed. The settings are global and go back to their defaults for the next test.
        Do("app.closeall()");
        VqBBDatabase::RemoveLibraries();
        CircuitSettings = {};
    }

    void AddLibrary(const std::string& name, std::initializer_list<std::string> blocks) {
        Do("app.addsubnode(VqBBLibProject," + name + "); Ref& lib = app.findnode(" + name + ")");
        for (const std::string& block : blocks) {
            Do("lib.addsubnode(VqBB," + block + "); Ref& b = lib.findnode(" + block + ")");
            if (block != "Empty")
                Do("b.addsubnode(VqBBDevice,Inside); Ref& m = b.subnodes[1].vqbbdevice; m.addgainwgsection(1,2,0)");
        }
        Do("lib.savetofile(" + name + ".bbl)");
    }

    /// The name of the block that a click places.
    std::string PlacedBy(int id) {
        if (Added(id, {{2.1, 1.9}}).empty()) return "";
        // The block added last. A snap of 0.5 takes the click at (2.1, 1.9) to (2, 2).
        return Circuit().GetAll<VqBBRef>().back()->GetBB()->getName().Str();
    }
    int EntryOf(const char* block) const { return frame->GetMenuBar()->FindMenuItem("Insert", block); }
};

TEST_F(PlacingBlocks, TheMenuAndTheChosenBlockFollowTheLibraries) {
    Do("d.setsnap(1,0.5,0.5)");
    OpenEditor();
    EXPECT_EQ(PlacedBy(kVqIdBlockButton), "");

    const std::string path = Circuit().GetPath().Str();
    History().Execute(path + ".addbblibrary(first.bbl);" + path + ".addbblibrary(second.bbl)");
    EXPECT_EQ(EntryOf("Empty"), wxNOT_FOUND);
    EXPECT_EQ(PlacedBy(EntryOf("B")), "B");
    EXPECT_EQ(PositionOf(1), Point(2, 2));
    Choose(kCmdUndo);

    wxWindow& palette = OpenPalette(kVqIdBlockButton);
    KeepScreenshot(*frame, "blockpalette");
    Click(*palette.FindWindow(EntryOf("C")));
    // The chosen block belongs to the other library, so the button keeps it while the entries of
    // the first one go.
    History().Execute(path + ".removebblibrary(first.bbl)");
    EXPECT_EQ(EntryOf("B"), wxNOT_FOUND);
    EXPECT_EQ(Bar().GetToolShortHelp(kVqIdBlockButton), "C (second.bbl)");
    EXPECT_EQ(PlacedBy(0), "C");

    // Takes back the placed block and then the removal of first.bbl, which brings A back to the
    // menu and leaves C on the button.
    Choose(kCmdUndo);
    Choose(kCmdUndo);
    EXPECT_EQ(PlacedBy(kVqIdBlockButton), "C");
    EXPECT_EQ(PlacedBy(EntryOf("A")), "A");
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(PlacingBlocks, FreePortsAndContactsAreLabelledAndThenTakeNoConnection) {
    // b and m still name the last block made, C, and its circuit, where a gain section stands at
    // 2. The link takes the right port of that section, so no label can go there, nor at (3, 3),
    // where nothing stands.
    Do("m.addgainwgsection(1,5,0); m.addlink(1,1,2,2,1); Ref& inside = b.subnodes[1]");
    OpenEditor("inside");
    Added(kVqIdLabelTool, {LeftPort(2), RightPort(2), Contact(2), {3, 3}});
    std::vector<std::string> labels;
    for (const VqDeviceLabel* label : Circuit().GetLabelsList().GetLabels()) labels.push_back(label->GetText().Str());
    EXPECT_THAT(labels, ElementsAre("L1", "C1"));

    // The first click of either pair is on a place without a label; the second is on L1 or C1 and
    // is refused.
    EXPECT_EQ(Added(kVqIdLink, {RightPort(5), LeftPort(2)}), "");
    EXPECT_EQ(Added(kVqIdWire, {Contact(1), Contact(2)}), "");
}

}  // namespace
