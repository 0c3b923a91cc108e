// The menus of the views, and their road from a sheet to a statement.

#include <wx/menu.h>

#include "circuit/blocks/vqbbdevice.h"
#include "circuit/blocks/vqbbref.h"
#include "circuit/joins/vqpowersplitter.h"
#include "circuit/sections/vqmodulators.h"
#include "circuit/sheets/sheetbases.h"
#include "circuit/views/editchecks.h"
#include "circuit/views/sectionviews.h"
#include "editor/objects/ktcopymap.h"
#include "showncircuit.h"
#include "support/dialoguser.h"
#include "support/griduser.h"

namespace {

using Entries = std::vector<std::pair<const char*, const char*>>;

// Throws for an unknown name, so a misspelt row fails with that name instead of a null pointer.
wxPropEditorRow* RowOf(ktPropertyEditor& sheet, const char* name) {
    PropertyEditorPnl& panel = sheet.GetPanel();
    for (int i = 1; i <= panel.GetNumRows(); ++i)
        if (panel.GetRow(i)->GetName() == name) return panel.GetRow(i);
    throw std::runtime_error(std::string("no row ") + name);
}

/// Types into the rows of the sheet that `open` opens, and answers its title. The corrections follow a refusal.
std::string Fill(const std::function<void()>& open, const Entries& entries, const Entries& corrections = {}) {
    std::string title;
    // Must be in place before open() runs, as the sheet is filled in while it is shown. The title
    // and the entries are captured by reference, which holds because the handler ends with this
    // function.
    const WhenShown<ktPropertyEditor> user([&](ktPropertyEditor& sheet) {
        title = FromWx(sheet.GetTitle());
        // Answers whether the sheet agreed to close, which is how a refusal is noticed.
        const auto enter = [&](const Entries& texts) {
            for (const auto& [row, text] : texts) GridUser(sheet.GetPanel().GetGrid()).Enter(RowOf(sheet, row), text);
            return sheet.Close();
        };
        // The first attempt has to succeed exactly when no corrections are given. Otherwise it has
        // to be refused, and the same sheet, still open with the earlier entries, takes the
        // corrections.
        EXPECT_EQ(enter(entries), corrections.empty());
        if (!corrections.empty()) {
            EXPECT_TRUE(enter(corrections));
        }
    });
    open();
    return title;
}

/// The title and the entries up to those that every menu of the canvas has. A tick shows as "x".
std::string Describe(const wxMenu& menu) {
    std::string text;
    for (const wxMenuItem* item : menu.GetMenuItems()) {
        // Stops at the first id from kSelectId up to, but not including, kPropertiesId, so
        // "Properties..." itself stays in the text.
        if (item->GetId() >= uiCanvas::kSelectId && item->GetId() < uiCanvas::kPropertiesId) break;
        if (item->IsSeparator() || item->GetId() == kVqIdRotateMenu || item->GetId() == uiCanvas::kZoomMenuId) continue;
        text += (text.empty() ? "" : "|") + FromWx(item->GetItemLabelText());
        if (item->IsCheckable() && item->IsChecked()) text += " x";
        // A submenu is described by the same rules and put in brackets, as in "Z-profile(Contact
        // data)".
        if (item->IsSubMenu()) text += "(" + Describe(*item->GetSubMenu()) + ")";
    }
    return text;
}

class CircuitEditing : public ShownCircuit {
protected:
    // Objects are numbered from 1 in the order in which the script adds them.
    std::string Edit(int object, const Entries& entries, const Entries& corrections = {}) {
        return Fill([&] { ViewOf(object).OnEditSelectedPartsProperties(); }, entries, corrections);
    }
    std::string EditAt(int object, const Point& point, const Entries& entries) {
        return Fill([&] { ViewOf(object).OnEditPropertiesAtPosition(point); }, entries);
    }
    std::string MenuAt(int object, const Point& point) { return Describe(*ViewOf(object).GetRightClickMenu(point)); }
    // The script's names are set up again after the undo, so that later statements can use them.
    void Undo() {
        frame.Undo();
        NameCircuit();
    }
};

// Turning the first section by 90 degrees moves its parts: a contact that would lie 0.4 above the
// centre is now to the left of it, at {1.6, 0}, and the label of port 1 lies below, at {2, -0.66}.
TEST_F(CircuitEditing, EachPartOfAnObjectHasItsOwnMenu) {
    Do("d.addgainwgsection(1,2,0); d.addwgsection(1,4,0); d.adddispwgsection(1,6,0); d.addtapersection(1,8,0);"
       "d.addwgcross(1,2,2); d.addfirSection(1,4,2); d.addmzi(1,6,2); d.addfacet(1,8,2); d.addgeneraljoin(1,2,-2);"
       "d.addlink(1,1,2,2,1); Ref& m = d.addmonitor(1,2,2); m.instrumentlist.insert(facetP,1);"
       "d.objects[1].setangle(90)");
    Label(Element(1).GetPort(1));
    // Pieces shared by several menus. The first section adds " x" right after the first piece,
    // because it is the reference section at the start.
    const std::string section = "|Properties...|Set as zStepRefSection";
    const std::string waveguide = "|Paste WG Reference|Edit WG|RIVEX options";
    const struct {
        int object;
        Point click;
        std::string menu;
    } cases[] = {
        {1,
         {2, 0},
         "Gain Waveguide Section" + section + " x" + waveguide +
             "|View X-Section state|Z-profile(Active layer data|Mode power|Mode data)"},
        {1, {1.6, 0}, "Contact|Properties...|Z-profile(Contact data)"},
        {1, {2, -0.66}, "Label|Properties..."},
        {2, {4, 0}, "Passive Waveguide Section" + section + waveguide + "|Z-profile(Mode power|Mode data)"},
        {3, {6, 0}, "Dispersive Waveguide Section" + section + waveguide + "|Inspect dispersion filter"},
        {4,
         {8, 0},
         "Passive Taper Section" + section +
             "|Paste Lhs WG Reference|Paste Rhs WG Reference|Edit Lhs WG|Edit Rhs WG|Edit WG at ..."
             "|Z-profile(Mode power|Mode data)"},
        {5, {2, 2}, "Waveguide Cross" + section + waveguide + "|Z-profile(Mode data)"},
        {6, {4, 2}, "Fir Section|Properties...|Paste S Matrix|Inspect filters"},
        {8, {8, 2}, "Facet|Properties...|Paste TE S Matrix|Paste TM S Matrix"},
        {9, {2, -2}, "General Join|Properties...|Paste S Matrix"},
        {10, {3, 0}, "Link"},
    };
    for (const auto& [object, click, menu] : cases) EXPECT_EQ(MenuAt(object, click), menu);
    // The name of the instrument stands in the brackets, so the pattern accepts any text there
    // without a bar.
    EXPECT_THAT(MenuAt(11, {5, 0}), testing::MatchesRegex(".*Instruments results\\([^|]+\\)\\|Spectra results"));

    // The tick follows the settings, and the order of the sections.
    Do("t.zstepsectionname=2");
    EXPECT_THAT(MenuAt(2, {4, 0}), HasSubstr("zStepRefSection x"));
    Do("d.removeobject(1)");
    // The setting keeps the number 2, not the section. With object 1 gone, the dispersive section
    // at x = 6 is second and has the tick.
    EXPECT_THAT(MenuAt(2, {6, 0}), HasSubstr("zStepRefSection x"));
}

TEST_F(CircuitEditing, ARefusedNumberOfPortsOrContactsKeepsTheSheetOpen) {
    Do("d.addgainwgsection(1,2,0); d.addgainwgsection(1,4,0); d.addgeneraljoin(1,7,0);"
       "d.addcurrdrive(1,1,1); d.addwire(1,1,1,2,1); d.addoptosource(1,3,1)");
    // The length is typed once, before the refusal, and is not repeated in the correction. Finding
    // 77 afterwards shows that the refused sheet kept it.
    Edit(1, {{"numContacts", "0"}, {"length", "77"}}, {{"numContacts", "1"}});
    // All reasons come in one message: the drive, the wire and the lower limit. Taking the texts
    // out also leaves the list empty for the next check.
    EXPECT_THAT(std::exchange(boxes.texts, {}),
                ElementsAre(HasSubstr("numContacts of gain waveguide section can not be changed because:\n"
                                      "\nGain Waveguide Section is connected by electric drive(s).\n"
                                      "\nGain Waveguide Section is connected by wire(s).\n"
                                      "\nNumber of contacts must be >= 1.")));
    EXPECT_EQ(Number("d.objects[1].length"), 77);

    // The source added as object 6 is attached to the join, and it counts as a link. The count of
    // 6 afterwards shows that the refusal removed nothing.
    Edit(3, {{"numRHSPorts", "3"}}, {{"numRHSPorts", "1"}});
    EXPECT_THAT(std::exchange(boxes.texts, {}), ElementsAre(HasSubstr("General Join is connected by link(s)")));
    EXPECT_EQ(Circuit().GetNumObjects(), 6);

    Do("d.removeobject(6)");
    // Without the source both numbers may change in one sheet, and zero ports on the left are
    // accepted. The pair below is left, then right.
    Edit(3, {{"numRHSPorts", "3"}, {"numLHSPorts", "0"}});
    EXPECT_EQ(Circuit().GetElementAt(3)->GetPortCounts(), (VqPortCounts{0, 3}));
    EXPECT_THAT(boxes.texts, testing::IsEmpty());
}

TEST_F(CircuitEditing, ASplitterKeepsItsCouplingsWhenTheNewOnesWouldAmplify) {
    Do("Ref& s = d.addpowersplitter(1,2,0); s.couplingcoeffl1r1te=1/4");
    const auto& splitter = At<VqPowerSplitter>("s");
    // The rows fit one rule: the reflected part is at most the smaller of the coupling and one
    // minus the coupling, or at least the larger. For 0.7 these bounds are 0.3 and 0.7, so 0.3
    // passes while 0.3001 and 0.5 do not. For 0.2 the value 0.8 passes at the upper bound.
    const struct {
        double coupling, reflected;
        bool accepted;
    } cases[] = {{0.2, 0.1, true}, {0.2, 0.2, true}, {0.2, 0.8, true},  {0.7, 0.2, true},  {0.7, 0.3, true},
                 {0.9, 0.1, true}, {0.5, 0.5, true}, {0.2, 0.5, false}, {0.7, 0.5, false}, {0.7, 0.3001, false}};
    for (const auto& [coupling, reflected, accepted] : cases) {
        // A new copy for each pair leaves the splitter itself untouched, so no pair depends on the
        // one before. The values go into the TM part; the script set a TE coupling.
        ktCopyMap map;
        const auto copy = ktCopyOf(splitter, map);
        copy->tm.couplingcoeffl1r1 = coupling;
        copy->tm.reflcoupcoeff = reflected;
        EXPECT_EQ(VqCheckCouplings(splitter, *copy).Empty(), accepted) << coupling << " " << reflected;
    }
}

TEST_F(CircuitEditing, ContactsAndWiresAreEditedInOneStepEach) {
    // The second contact carries both the drive, object 3, and one end of the wire, object 2,
    // which joins the two contacts of the same section.
    Do("Ref& s = d.addgainwgsection(1,4,0); s.numcontacts=2; s.refreshcontacts(); d.addwire(1,1,1,1,2);"
       "d.addcurrdrive(1,1,2)");
    const std::string before = Saved();

    EXPECT_EQ(EditAt(1, {4.25, 0.4}, {{"drivePosn", "0.9"}}), "Contact Properties");
    EXPECT_EQ(Number("s.contacts[2].driveposn"), 0.9);
    // The drive moves along with its contact, although the sheet changed the contact alone.
    EXPECT_NEAR(ViewOf(3).getPosition().x, 4.35, 1e-9);
    Edit(2, {{"wireR", "7"}});
    EXPECT_EQ(Number("d.objects[2].wireR"), 7);

    // Two sheets were closed, so two undos must bring back the saved text, the place of the drive
    // included. More steps per sheet would leave a difference.
    Undo();
    Undo();
    EXPECT_EQ(Saved(), before);
    EXPECT_THAT(boxes.texts, testing::IsEmpty());
}

TEST_F(CircuitEditing, ALabelIsEditedWhereItsTextStands) {
    DrawBlock();
    // The inside of the block has an editor window of its own, and its undo is called on that
    // window, not on the fixture's frame.
    VqEditorFrame& block = OpenWindow<VqEditorFrame>("b.subnodes[1]");
    const auto edit = [&] { block.GetCircuit()->GetObjectAt(1)->GetView()->OnEditPropertiesAtPosition({4.66, 0}); };
    const auto text = [&] { return block.GetCircuit()->GetLabelsList().GetLabels()[1]->GetText(); };
    // The comma and the quotation marks would split or end an argument if they went into a
    // statement unescaped, so they check that the text arrives whole.
    EXPECT_EQ(Fill(edit, {{"name", "out, to the \"fibre\""}}), "Label Properties");
    EXPECT_EQ(text(), "out, to the \"fibre\"");
    block.Undo();
    EXPECT_EQ(text(), "R1");
}

/// As if the user had changed the absorption model in its own dialog.
class AbsorptionChanger : public uiVqEAModulator {
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                           ktAppObject& copy) override {
        // Alters the copy before the sheet is made from it, so the sheet already starts with the
        // other model. The cast relies on this view being given a modulator.
        static_cast<VqEAModulator&>(copy).eamodel.gainPeakFn.coef[0] = 0.75;
        return uiVqEAModulator::CreatePropertyEditor(parent, position, copy);
    }
};

TEST_F(CircuitEditing, AnEditedAbsorptionModelOutlivesTheUndoOfItsSheet) {
    Do("d.addeamodulator(1,4,0)");
    Edit(1, {{"length", "20"}});
    {
        // This view is not the one that the canvas made, so it is given the object, the canvas and
        // the frame's command manager by hand. Sharing the manager puts its edit in the same
        // history that Undo works on.
        AbsorptionChanger view;
        view.setPrjObject(Circuit().GetObjectAt(1));
        view.SetCanvas(&Canvas());
        view.SetCommandManager(frame.GetCommandManager());
        Fill([&] { view.OnEditProperties(); }, {{"length", "30"}});
    }
    EXPECT_EQ(Number("d.objects[1].length"), 30);
    // Takes back one sheet: the length goes from 30 to the 20 of the first edit, while the
    // coefficient of the model keeps its 0.75.
    Undo();
    EXPECT_EQ(Number("d.objects[1].length"), 20);
    EXPECT_EQ(At<VqEAModulator>("d.objects[1]").eamodel.gainPeakFn.coef[0], 0.75);
}

TEST_F(CircuitEditing, ABlockTakesAValueOutOfRangeWithAWarningAndItsInsideIsLocked) {
    DrawBlock();
    UseLibrary();
    Do("d.addbbref(1,4,0,1)");
    Edit(1, {{"Len", "600"}});
    // The value reaches the section inside the reference, so the warning below does not mean that
    // it was refused.
    EXPECT_EQ(At<VqWGSection>("d.objects[1].bbrefdevice.objects[1]").length.GetValue(), 600);
    EXPECT_THAT(std::exchange(lines.warnings, ""),
                HasSubstr("Building block reference \"Amplifier-1\" has BB variables out of range:\n"));

    auto& reference = At<VqBBRef>("d.objects[1]");
    frame.ShowViewFrame(reference);
    // Taken from the reference's own device, after its window is shown, because the lock is
    // expected on the objects in there.
    UICObject& inner = *reference.GetDevice()->GetObjectAt(1)->GetView();
    EXPECT_FALSE(inner.CanMove());
    const WhenShown<ktPropertyEditor> user([](ktPropertyEditor& sheet) {
        // The sheet of a locked object still opens for reading, but its length can't be edited.
        EXPECT_TRUE(RowOf(sheet, "length")->IsReadOnly());
        sheet.Close();
    });
    inner.OnEditSelectedPartsProperties();
}

}  // namespace
