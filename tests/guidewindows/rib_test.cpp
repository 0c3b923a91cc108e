/*
 * Tests the window of a rib guide, with its canvas of slices, its canvas of layers, and the
 * dialogs for both. Each test starts from the guide that AddRib makes, acts through canvas clicks,
 * keys, menu commands or dialog fields, and compares the guide's data, the status text or the
 * drawn picture. Scripts change the same guide behind the window's back, so tests often call
 * RefreshNow before they look at the window again. Message boxes are answered by `boxes`, which
 * also keeps their texts.
 */
#include <gtk/gtk.h>
#include <wx/choice.h>
#include <wx/menu.h>
#include <wx/statusbr.h>

#include "guidewindows.h"
#include "support/canvasuser.h"
#include "ui/canvas/uilayer.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/ribwindows/rwgcanvas.h"
#include "wx/wglib/ribwindows/rwguideframe.h"
#include "wx/wglib/ribwindows/slabwgframe.h"
#include "wx/wglib/ribwindows/swgcanvas.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// A right click on an object, and an entry of its menu.
void ChooseInMenu(uiCanvas& canvas, int object, int id) {
    // Objects count from 1. The menu is really shown, to prove that this works, but the entry is
    // sent as a command of its own afterwards.
    UICObject* clicked = canvas.getLayer(1).getObject(object);
    ASSERT_TRUE(clicked->getMenu()->FindItem(id));
    // Showing a menu blocks until it closes, so a timer has to close it from within. It repeats,
    // because the menu may not have its grab yet at the first tick.
    wxTimer escape;
    escape.Bind(wxEVT_TIMER, [](wxTimerEvent&) {
        if (GtkWidget* menu = gtk_grab_get_current()) gtk_menu_shell_cancel(GTK_MENU_SHELL(menu));
    });
    escape.Start(10);
    canvas.ShowObjectMenu({clicked, object, 1}, *clicked->getMenu(), {40, 40});
    escape.Stop();
    wxCommandEvent chosen(wxEVT_MENU, id);
    canvas.ProcessWindowEvent(chosen);
}

// The rib must exist before its window is opened, hence the order in the constructor. The slices
// reach from x = 0 to 2, 2 to 5 and 5 to 9, and their layers from y = 0 to 3, 3 to 4 and 4 to 5.
class RibWindow : public GuideWindows {
protected:
    RibWindow() {
        AddRib();
        frame = &OpenWindow<RWGuideFrame>("g");
    }

    RwgCanvas& Slices() { return *FindInside<RwgCanvas>(*frame); }
    SwgCanvas& Layers() { return frame->GetSlabCanvas(); }
    // At y = 1 every slice has material, also the etched ones.
    void ClickSlice(double x) { CanvasUser(Slices()).Click({x, 1}); }
    std::string Status() { return FromWx(frame->GetStatusBar()->GetStatusText()); }

    // Read from the guide itself, not from the picture, so it holds without a refresh.
    std::vector<double> Widths() {
        std::vector<double> widths;
        for (const RWGsliceData& slice : frame->GetGuide()->slices) widths.push_back(slice.width);
        return widths;
    }
    // From the bottom layer up; slices count from 1.
    std::vector<double> Indices(int slice) {
        std::vector<double> indices;
        for (const wgLayer& layer : frame->GetGuide()->slices[slice].slab->layers) indices.push_back(layer.nr.xx);
        return indices;
    }

    RWGuideFrame* frame;
};

TEST_F(RibWindow, TheSliceThatWasClickedOrReachedByKeysIsShown) {
    // The first slice holds the slab itself and so names none; the others refer to it as
    // "local:1".
    EXPECT_EQ(Status(), "width: 2µm ; etch: 1.5µm ; slab: ");
    ClickSlice(4.9);  // nearer to the third slice than to the first
    EXPECT_EQ(Status(), "width: 3µm ; etch: 0µm ; slab: local:1");
    EXPECT_EQ(Layers().getLayer(1).getNumObjects(), 3);
    // A refresh after changes by a script must not move the user back to the first slice.
    Do("g.slices[2].layers[2].cfseg=1; g.slices[2].layers[1].flags=\"set:1\"");
    frame->RefreshNow();
    EXPECT_EQ(frame->GetCurrentSlice(), 2);
    KeepScreenshot(*frame, "rib");

    CanvasUser(Slices()).Type(WXK_RIGHT);
    EXPECT_THAT(Status(), HasSubstr("width: 4µm"));
    // From edge to edge all three slices are selected. There is then no single current slice, so
    // the status is empty and the layer canvas has no slab.
    CanvasUser(Slices()).Drag({0.1, 1}, {8.9, 1});
    EXPECT_EQ(Status(), "");
    EXPECT_FALSE(Layers().GetSlab());
}

TEST_F(RibWindow, TheCoreStandsOutFromAnOxideThatAlsoFillsTheEtch) {
    // The three slices share one slab, so a change through the first one shows in the others too.
    Do("Ref& oxide = g.slices[1].layers[1]; oxide.nr11=1.45; g.slices[1].layers[2].nr11=3.48");
    // The frame is refreshed first, to take up what the script changed, then the canvas, so that
    // the picture is not an old one. The place is given in µm and converted to pixels.
    const auto colourAt = [&](double x, double y) {
        frame->RefreshNow();
        wxTheApp->Yield();
        Slices().RefreshNow();
        const wxImage picture = PictureOf(Slices());
        const auto [i, j] = Slices().ToDev(x, y);
        return wxColour(picture.GetRed(i, j), picture.GetGreen(i, j), picture.GetBlue(i, j)).GetRGB();
    };
    // The etch of 1.5 takes the outer slices down from 5 to 3.5, so y = 4.2 lies in the etched
    // space, which is drawn like the top layer.
    const auto oxide = colourAt(1, 1), air = colourAt(1, 4.2);
    EXPECT_NE(colourAt(3, 3.5), oxide) << "silicon";
    EXPECT_EQ(colourAt(3, 4.5), air);
    EXPECT_NE(oxide, air);

    Do("g.slices[1].layers[3].nr11=1.45");
    EXPECT_EQ(colourAt(1, 4.2), oxide);
    EXPECT_EQ(colourAt(3, 4.5), oxide);
    KeepScreenshot(*frame, "rib-in-oxide");
}

TEST_F(RibWindow, NewSlicesFollowEachOther) {
    ClickSlice(2.1);
    CanvasUser(Slices()).Type(WXK_CONTROL_N);
    // Marks the first new slice, which now stands second. The next one then has to appear behind
    // it, with its initial width of 1, and not in front.
    Do("g.slices[2].width=7");
    frame->ProcessCommand(kWgIdInsertSlice);
    EXPECT_THAT(Widths(), ElementsAre(2, 7, 1, 3, 4));

    frame->ProcessCommand(kWgIdInsertLayer);
    EXPECT_THAT(Indices(3), ElementsAre(1)) << "the new slice is the current one";
}

TEST_F(RibWindow, PastedSlicesReplaceTheSelectedOnesAndDeletingAsksFirst) {
    // A drag takes the slices between the borders nearest to its ends: 0.1 to 4.9 means 0 to 5,
    // the slices of 2 and 3. The drag below runs backwards, from 9 to 2, and selects those of 3
    // and 4.
    CanvasUser(Slices()).Drag({0.1, 1}, {4.9, 1});
    CanvasUser(Slices()).Type(WXK_CONTROL_C);
    CanvasUser(Slices()).Drag({8.9, 1}, {2.1, 1});
    CanvasUser(Slices()).Type(WXK_CONTROL_V);
    EXPECT_THAT(Widths(), ElementsAre(2, 2, 3));
    EXPECT_EQ(Slices().getLayer(1).getCursorPosn(), 3);

    // 2.1 is nearest to the border at 2, so this selects the first slice only, though the drag
    // ends inside the second.
    CanvasUser(Slices()).Drag({0.1, 1}, {2.1, 1});
    boxes.answer = wxID_CANCEL;
    CanvasUser(Slices()).Type(WXK_DELETE);
    EXPECT_THAT(Widths(), ElementsAre(2, 2, 3));
    boxes.answer = wxID_OK;
    CanvasUser(Slices()).Type(WXK_DELETE);
    EXPECT_THAT(Widths(), ElementsAre(2, 3));
    EXPECT_THAT(boxes.texts, ElementsAre("delete selected slices?", "delete selected slices?"));
}

TEST_F(RibWindow, LayersAreMovedWithinTheCurrentSliceAndAnotherKindIsNotPasted) {
    // Gives the second slice a copy of its own instead of a reference, so that the first must stay
    // as it was when layers are moved.
    Do("g.copyslab(1); g.pasteslab(2)");
    frame->RefreshNow();
    ClickSlice(3);
    // From 0 to 3, which is the bottom layer alone. After the cut, one step up puts the cursor
    // above the 3.44 layer, and the paste goes there.
    CanvasUser(Layers()).Drag({0.5, 0.1}, {0.5, 2.9});
    CanvasUser(Layers()).Type(WXK_CONTROL_X);
    EXPECT_THAT(Indices(2), ElementsAre(3.44, 1));
    CanvasUser(Layers()).Type(WXK_UP);
    frame->ProcessCommand(kWgIdPasteLayers);
    EXPECT_THAT(Indices(2), ElementsAre(3.44, 3.4, 1));
    EXPECT_THAT(Indices(1), ElementsAre(3.4, 3.44, 1));

    // The clipboard still holds layers. Pasting them over a selected slice must neither delete the
    // slice nor show a message.
    CanvasUser(Slices()).Drag({0.1, 1}, {2.1, 1});
    CanvasUser(Slices()).Type(WXK_CONTROL_V);
    EXPECT_THAT(Widths(), ElementsAre(2, 3, 4));
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(RibWindow, TheRightClickMenusActOnWhatWasClicked) {
    // The third slice gets a copy, the second a reference, which is why only the second row below
    // names "local:1".
    ChooseInMenu(Slices(), 1, RwgCanvas::kCopySlabId);
    ChooseInMenu(Slices(), 3, RwgCanvas::kPasteSlabId);
    ChooseInMenu(Slices(), 2, RwgCanvas::kPasteSlabRefId);
    EXPECT_THAT(Status(), HasSubstr("local:1"));
    InDialog([&] { ChooseInMenu(Slices(), 3, uiCanvas::kPropertiesId); },
             [](Form rib) {
                 EXPECT_THAT(rib.Rows(), ElementsAre("2 1.5", "3 0 local:1", "4 1.5"));
                 EXPECT_EQ(rib.Text("IDC_WIDTH"), "4");
             });
    InDialog([&] { ChooseInMenu(Layers(), 1, uiCanvas::kPropertiesId); },
             [](Form slab) {
                 EXPECT_EQ(slab.Text("IDC_RIX"), "3.4");
                 // The part before the colon names the grating set; the menu entry finds it only
                 // once a node "Set" exists.
                 slab.Type("IDC_FLAGS", "Set:1");
                 slab.Press("IDOK");
             });

    frame->RefreshNow();
    ChooseInMenu(Layers(), 1, SwgCanvas::kGratingPropertiesId);
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("no grating set")));
    Do("p.addsubnode(clgratingnode,Set)");
    ChooseInMenu(Layers(), 1, SwgCanvas::kGratingPropertiesId);
    EXPECT_EQ(FindShown<wxFrame>()->GetTitle(), "Grating Set: Set");
}

TEST_F(RibWindow, ASelectionThatAScriptHasOutdatedDeletesNothingElse) {
    // Selects the second slice, from 2 to 5. When the script has deleted the first, that range no
    // longer fits the same slices, and the cut must leave both others alone.
    CanvasUser(Slices()).Drag({2.1, 1}, {4.9, 1});
    Do("g.deleteslices(1)");
    // Refresh only marks the canvas; Update paints it at once, so that the key meets the canvas
    // after it has drawn the changed guide.
    Slices().Refresh();
    Slices().Update();
    CanvasUser(Slices()).Type(WXK_CONTROL_X);
    EXPECT_THAT(Widths(), ElementsAre(3, 4));
}

TEST_F(RibWindow, CancelAndAnUnchangedOkKeepEveryDigitAndExpression) {
    Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,3)");
    // Values that a dialog could easily spoil: a width bound to a variable, and numbers with more
    // digits than a field need show. `l` is still the top layer from AddRib.
    Do("g.slices[2].width=w; g.slices[1].etch=1.2345678901234567; l.nr11=1.0000000001; l.T=30; g.topbc.type=5");
    Do("g.evlist.svp.solvid=6; g.evlist.update()");
    const double index = Number("g.evlist.list[1].neff()");
    const std::string before = Saved();

    // Nothing here presses the rib's OK, so InDialog cancels it. The slab's dialog is confirmed,
    // but its change must go with the rib's.
    InDialog(*frame, kWgIdEditWaveguide, [](Form rib) {
        rib.Type("IDC_WIDTH", "5");
        rib.Press("IDC_NEW");
        rib.Choose("IDC_DATALIST", 1);
        InDialog([&] { rib.Press("IDC_EDITSWG"); },
                 [](Form slab) {
                     slab.Press("IDC_DELETE");
                     slab.Press("IDOK");
                 });
        // The typed 5, the new slice of 1, and the old 3 and 4.
        EXPECT_EQ(rib.Text("IDC_TOTAL"), "13");
        EXPECT_EQ(rib.Text("IDC_HEIGHT"), "2");
    });
    EXPECT_FALSE(IsProjectModified());
    EXPECT_EQ(Saved(), before);

    // Loads the fields of each row in turn and confirms. Writing the shown text back over an
    // untouched value would change the saved project.
    const auto visitEveryRow = [](Form form) {
        for (int row : {1, 2, 0}) form.Choose("IDC_DATALIST", row);
        form.Press("IDOK");
    };
    InDialog(*frame, kWgIdEditWaveguide, visitEveryRow);
    InDialog(*frame, kWgIdEditSlab, visitEveryRow);
    EXPECT_EQ(Saved(), before);
    EXPECT_EQ(Number("g.evlist.list[1].neff()"), index);

    // Proves that the width is still the expression and not the number 3: 2 + 6 + 4 = 12.
    Do("v.setvariable(w,6)");
    EXPECT_TRUE(WaitFor([&] { return Slices().getUsrRect().right == 12; }));
}

TEST_F(RibWindow, TheDialogStoresSlicesWallsAndTemperature) {
    InDialog(*frame, kWgIdEditWaveguide, [](Form rib) {
        EXPECT_THAT(rib.Rows(), ElementsAre("2 1.5", "3 0 local:1", "4 1.5 local:1"));
        EXPECT_EQ(rib.Text("IDC_TSUB"), "");
        KeepScreenshot(rib.Window(), "rib-dialog");

        // Type 2 is only possible on both sides at once: choosing it on the left sets the right,
        // and leaving it on the right takes the left along.
        rib.Choose("IDC_LHSBC", 2);
        EXPECT_EQ(rib.Chosen("IDC_RHSBC"), 2);
        EXPECT_FALSE(rib["IDC_RHSPMLPAR"].IsEnabled());
        rib.Choose("IDC_RHSBC", 1);
        EXPECT_EQ(rib.Chosen("IDC_LHSBC"), 1);
        rib.Choose("IDC_TOPBC", 3);
        rib.Choose("IDC_BOTBC", 4);
        // Only type 3, the impedance wall, has a value to enter.
        EXPECT_TRUE(rib["IDC_TOPIMPEDANCE"].IsEnabled());
        EXPECT_FALSE(rib["IDC_BOTIMPEDANCE"].IsEnabled());
        rib.Type("IDC_TOPIMPEDANCE", "0.25");
        rib.Type("IDC_LHSPMLPAR", "0.5");
        rib.Type("IDC_TSUB", "45");

        // Cuts the first slice. Two rows are left, so row 2 is the blank line at the end and the
        // paste appends there: 3, 4, 2.
        rib.Press("IDC_CUT");
        rib.Choose("IDC_DATALIST", 2);
        rib.Press("IDC_PASTE");
        rib.Type("IDC_WIDTH", "nosuch");
        // A width without a value is refused with a message, and the dialog stays open for the
        // next try.
        rib.Press("IDOK");
        rib.Type("IDC_WIDTH", "2*3");
        rib.Press("IDOK");
    });
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("nosuch")));
    EXPECT_THAT(Widths(), ElementsAre(3, 4, 6));
    // The cut slice held the slab that the others referred to; moving it must leave them sharing
    // one object, not copies.
    const RWGuide& guide = *frame->GetGuide();
    EXPECT_EQ(guide.slices[3].slab.get(), guide.slices[1].slab.get());
    EXPECT_THAT((std::vector{guide.lhsbc.type, guide.rhsbc.type, guide.topbc.type, guide.botbc.type}),
                ElementsAre(wgBCpars::kMagWall, wgBCpars::kMagWall, wgBCpars::kImpedance, wgBCpars::kTransparent));
    EXPECT_THAT((std::vector<double>{guide.topbc.par, guide.lhsbc.pml, guide.temp}), ElementsAre(0.25, 0.5, 45));

    InDialog(*frame, kWgIdEditWaveguide, [](Form rib) {
        rib.Type("IDC_TSUB", "");
        rib.Press("IDOK");
    });
    EXPECT_EQ(Number("g.temp"), kTemperatureNotSet);
}

TEST_F(RibWindow, ASlabNodeEditedFromTheRibsDialogCountsAsChangedAlsoAfterCancel) {
    Do("p.addsubnode(slabwgNode,Stack); Ref& s = p.findnode(Stack)");
    AddLayers("s", {{"5", "2"}});
    Do("s.copy(); g.pasteslabref(1)");
    auto& slabWindow = OpenWindow<SlabWGFrame>("s");
    // Called for its effect: the project counts as unmodified from here on.
    Saved();

    InDialog(*frame, kWgIdEditWaveguide, [](Form rib) {
        EXPECT_THAT(rib.Text("IDC_SWGFILE"), HasSubstr("Stack"));
        // The slab belongs to a node of its own, so its OK changes that node at once, and the
        // cancelled rib dialog cannot take this back.
        InDialog([&] { SendCommand(rib["IDC_DATALIST"], wxEVT_LISTBOX_DCLICK, 0); },
                 [](Form slab) {
                     slab.Type("IDC_WIDTH", "6");
                     slab.Press("IDOK");
                 });
    });
    EXPECT_TRUE(IsProjectModified());
    // Both windows have to follow the node: its one layer is now 6 high, above the 5 of the other
    // slices.
    EXPECT_TRUE(WaitFor([&, &canvas = *FindInside<SwgCanvas>(slabWindow)] {
        return canvas.getUsrRect().top == 6 && Slices().getUsrRect().top == 6;
    }));
    KeepScreenshot(slabWindow, "slab");
}

TEST_F(RibWindow, TheSlabDialogListsFromTheTopAndTakesEachKindOfMaterial) {
    InDialog(*frame, kWgIdEditSlab, [](Form slab) {
        // Without a database the choice of a material is refused, and the type falls back to 0.
        slab.Choose("IDC_RIXTYPE", 2);
        EXPECT_EQ(slab.Chosen("IDC_RIXTYPE"), 0);
    });
    EXPECT_THAT(boxes.texts, ElementsAre("no materal database defined!"));

    Do("g.setmaterbase(materials.mat)");
    InDialog(*frame, kWgIdEditSlab, [](Form slab) {
        slab.Press("IDC_NEW");
        slab.Type("IDC_RIX", "1.5");
        slab.Choose("IDC_RIXTYPE", 2);  // only a look
        slab.Choose("IDC_RIXTYPE", 1);
        InDialog([&] { slab.Press("IDC_ANISOTROPIC"); },
                 [](Form tensors) {
                     EXPECT_EQ(tensors.Text("IDC_RIX33"), "1.5");
                     tensors.Type("IDC_RIX22", "1.6");
                     KeepScreenshot(tensors.Window(), "tensors");
                     tensors.Press("IDOK");
                 });
        KeepScreenshot(slab.Window(), "slab-dialog-tensor");

        // The blank line below four rows, so the new layer becomes the lowest.
        slab.Choose("IDC_DATALIST", 4);
        slab.Press("IDC_NEW");
        slab.Choose("IDC_RIXTYPE", 2);
        EXPECT_FALSE(slab["IDC_XPARM"].IsEnabled());
        // The parameter fields follow the material: this one takes x but not y.
        slab.Choose("IDC_MATERCOMBO", dynamic_cast<wxChoice&>(slab["IDC_MATERCOMBO"]).FindString("AlGaAs"));
        EXPECT_TRUE(slab["IDC_XPARM"].IsEnabled());
        EXPECT_FALSE(slab["IDC_YPARM"].IsEnabled());
        slab.Type("IDC_XPARM", "0.3");
        EXPECT_THAT(slab.Text("IDC_MATERINFO"), HasSubstr("index 3.2"));
        KeepScreenshot(slab.Window(), "slab-dialog-material");

        EXPECT_THAT(slab.Rows(),
                    ElementsAre("1 [xx:1.5 ...] 0", "1 1 0 0", "1 3.44 0 0", "3 3.4 0 0", "1 AlGaAs(0.3) 0"));
        slab.Press("IDOK");
    });
    // The dialog lists from the top, the slab counts from the bottom: the last row is layers[1],
    // the first is layers[5].
    const List<wgLayer>& layers = frame->GetGuide()->slices[1].slab->layers;
    EXPECT_EQ(layers[1].GetMaterialText(), "AlGaAs(0.3)");
    EXPECT_EQ(layers[5].nr.yy, 1.6);
}

TEST_F(RibWindow, AMaterialThatCannotBeLookedUpKeepsItsName) {
    Do("l.material=Unobtainium");
    // First no database at all, then one in which the name is missing. Neither may cost the layer
    // its name when the rows are visited and confirmed.
    for (const char* database : {"g.setmaterbase()", "g.setmaterbase(materials.mat)"}) {
        Do(database);
        InDialog(*frame, kWgIdEditSlab, [](Form slab) {
            EXPECT_THAT(slab.Text("IDC_MATERINFO"), HasSubstr("Unobtainium"));
            slab.Choose("IDC_DATALIST", 1);
            slab.Press("IDOK");
        });
        EXPECT_EQ(frame->GetGuide()->slices[1].slab->layers[3].material, "Unobtainium") << database;
    }
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(RibWindow, IsDrawnAnewWhenTheUserComesBackFromEditingTheMaterialFile) {
    Do("g.setmaterbase(materials.mat)");
    frame->RefreshNow();
    // Sends the activation by hand and tells whether the frame wants to be drawn again.
    const auto asksForRefresh = [&] {
        wxActivateEvent comingBack(wxEVT_ACTIVATE, true);
        frame->ProcessWindowEvent(comingBack);
        return frame->getNeedRefresh();
    };
    // Coming back alone is no reason to redraw; the file must have changed since the last refresh.
    EXPECT_FALSE(asksForRefresh());
    folder.Write("materials.mat", folder.Read("materials.mat") + "// edited\n");
    EXPECT_TRUE(asksForRefresh());
}

}  // namespace
