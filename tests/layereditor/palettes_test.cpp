#include <wx/dcmemory.h>
#include <wx/radiobut.h>
#include <wx/stattext.h>
#include <wx/uiaction.h>

#include "circuit/blocks/vqdeviceref.h"
#include "circuit/document/vqdevice.h"
#include "circuit/frame/vqeditorframe.h"
#include "common/process/ktrun.h"
#include "editor/palettes/ktsubdevicepalette.h"
#include "editor/palettes/layerpalettes.h"
#include "editor/palettes/layerpalettewindow.h"
#include "editor/palettes/subdevicecells.h"
#include "layereditor.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

bool IsEnabled(wxFrame& window, int id) {
    wxUpdateUIEvent query(id);
    query.SetEventObject(&window);
    window.ProcessWindowEvent(query);
    return query.GetEnabled();
}

void Send(wxFrame& window, int id) {
    wxCommandEvent command(wxEVT_MENU, id);
    command.SetEventObject(&window);
    window.ProcessWindowEvent(command);
}

void Mouse(wxWindow& window, wxEventType type, const wxPoint& point) {
    wxMouseEvent event(type);
    event.SetPosition(point);
    window.ProcessWindowEvent(event);
}

ktLayerPaletteWindow& RowsIn(const ktLayerPalette& palette) {
    return *FindInside<ktLayerPaletteWindow>(palette);
}

void ClickRow(ktLayerPalette& palette, int row, wxEventType type = wxEVT_LEFT_DOWN) {
    Mouse(RowsIn(palette), type, RowsIn(palette).GetRowRect(row).GetTopLeft() + wxPoint(50, 10));
}

/// As the palette shows them once the program has been idle; a star marks the current one.
std::vector<std::string> RowsOf(ktLayerPalette& palette, bool withData = false) {
    wxTheApp->ProcessIdle();
    std::vector<std::string> texts;
    for (const ktLayerRow& row : RowsIn(palette).GetRows()) {
        const bool isCurrent = std::ssize(texts) + 1 == palette.GetCurrentItem();
        texts.push_back((isCurrent ? "*" : "") + row.name.Str() +
                        (withData ? ": " + std::string(Trimmed(row.data)) : ""));
    }
    return texts;
}

class Palettes : public LayerEditor {
protected:
    ktLayerPalette& Show(int id) {
        Send(Editor(), id);
        auto& palette = dynamic_cast<ktLayerPalette&>(*Editor().GetPalette(id));
        EXPECT_TRUE(WaitFor([&] { return palette.IsActive(); }));
        return palette;
    }
};

}  // namespace

TEST_F(Palettes, SayWhatEachLayerDoesAndFollowTheDocument) {
    Editor().SetSize(0, 0, 900, 640);
    ktLayerPalette& stack = Show(kCmdPhysicalLayerPalette);
    ktLayerPalette& in3D = Show(kCmdObjectLayerPalette3D);
    ktLayerPalette& in2D = Show(kCmdObjectLayerPalette2D);
    EXPECT_THAT(RowsOf(in3D, true), ElementsAre("Bodies: RIX 1", "*Ribs: grow", "Background: grow all"));

    Do("Ref& core = d.physicallayers.layers[2]; core.thickness=w; core.setspec(3); core.material.setname(InP);"
       "d.physicallayers.layers[3].graded=1; Ref& m = d.objectlayers.layers[1]; m.operation=2; m.inverse=1;"
       "m.mask2drix=3.2; d.setgrowall(0); d.background3drix=1.5; d.background2drix=3.1");
    EXPECT_THAT(RowsOf(in3D, true), ElementsAre("Bodies: RIX 1", "*Ribs: inverse etch", "Background: RIX 1.5"));
    EXPECT_THAT(RowsOf(in2D, true), ElementsAre("Bodies: omitted", "*Ribs: RIX 3.2", "Background: RIX 3.1"));

    Do("vars.setvariable(w,0.125)");
    const std::string um = ktMicronsString.Str();
    EXPECT_THAT(RowsOf(stack, true), ElementsAre("Cap: 1.000" + um + "  graded", "Core: 0.125" + um + "  InP",
                                                 "*Base: 1.000" + um + "  RIX 1"));
    EXPECT_EQ(FromWx(FindInside<wxStaticText>(stack)->GetLabel()), "Total 2.125" + um);
    EXPECT_FALSE(stack.GetRect().Intersects(in3D.GetRect()) || in3D.GetRect().Intersects(in2D.GetRect()));
    KeepScreenshot(Editor(), "layer palettes");

    stack.Close();
    Do("d.physicallayers.removelayer(3)");
    EXPECT_EQ(&Show(kCmdPhysicalLayerPalette), &stack);
    EXPECT_THAT(RowsOf(stack), ElementsAre("Core", "*Base"));
    const ktLayerPaletteWindow& rows = RowsIn(stack);
    const auto fits = [&] { return rows.GetClientSize().y == rows.GetContentSize().y; };
    EXPECT_TRUE(WaitFor(fits));
    for (const char* change : {"d.physicallayers.removelayer(2)", "d.physicallayers.addlayer()"}) {
        Do(change);
        RowsOf(stack);
        EXPECT_TRUE(WaitFor(fits)) << change;
    }

    Editor().Close();
    EXPECT_EQ(FindShown<ktPalette>(), nullptr);
}

TEST_F(Palettes, EachToolIsOneStepAndTheMarkStaysOnItsLayer) {
    ktLayerPalette& stack = Show(kCmdPhysicalLayerPalette);
    const std::string before = Saved();
    EXPECT_FALSE(IsEnabled(stack, ktPalette::kLower) || IsEnabled(stack, ktPalette::kUndo));

    SendKey(RowsIn(stack), WXK_UP);
    Send(stack, ktPalette::kRaise);
    EXPECT_THAT(RowsOf(stack), ElementsAre("*Core", "Cap", "Base"));
    EXPECT_FALSE(IsEnabled(stack, ktPalette::kRaise));
    ClickRow(stack, 3);
    Send(stack, ktPalette::kAdd);
    EXPECT_THAT(RowsOf(stack), ElementsAre("Core", "Cap", "*Physical layer 1", "Base"));
    Send(stack, ktPalette::kRemove);
    Send(stack, ktPalette::kDuplicate);
    Send(stack, ktPalette::kLower);
    EXPECT_THAT(RowsOf(stack), ElementsAre("Core", "Cap", "Base", "*Copy of Base"));

    running = 1;
    Send(stack, ktPalette::kRemove);
    ClickRow(stack, 1);
    running = 0;
    EXPECT_THAT(RowsOf(stack), ElementsAre("Core", "Cap", "Base", "*Copy of Base"));

    for (int i = 0; i < 5; ++i) Send(stack, ktPalette::kUndo);
    EXPECT_EQ(RowsOf(stack).size(), 3u);
    EXPECT_EQ(Saved(), before);
}

TEST_F(Palettes, ALayerStaysWhileAnythingUsesIt) {
    Do("d.addsubfsdevice(0,1,0,1); d.subfsdevices[1].addcuboid(2,0,0,0,0,1,1,1); d.addrectangle(1,0,0,0,1,1);"
       "d.objectlayers.layers[1].settoplayer(1)");
    ktLayerPalette& stack = Show(kCmdPhysicalLayerPalette);
    ktLayerPalette& objects = Show(kCmdObjectLayerPalette3D);
    const std::string before = Saved();

    Send(stack, ktPalette::kRemove);
    for (const int row : {1, 2}) {
        ClickRow(objects, row);
        Send(objects, ktPalette::kRemove);
    }
    const auto refusal = HasSubstr("there are references to it in the device.");
    EXPECT_THAT(TakeMessages(), ElementsAre(refusal, refusal, refusal));
    for (const char* removal :
         {"d.objectlayers.removelayer(1)", "d.objectlayers.removelayer(2)", "d.physicallayers.removelayer(1)"})
        EXPECT_NE(FailureOf(removal), "") << removal;
    EXPECT_EQ(Saved(), before);

    // With the layer below it gone, a shape is still on its own, also on the canvas and in the file.
    Do("d.removeobject(1); d.addcuboid(2,0,0,0,0,1,1,1)");
    Send(objects, ktPalette::kRemove);
    EXPECT_THAT(RowsOf(objects), ElementsAre("*Bodies", "Background"));
    EXPECT_FALSE(IsEnabled(objects, ktPalette::kRemove));
    Editor().RemoveObjectLayer(1);
    EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("it is the only object layer")));
    uiObjRef hit;
    EXPECT_TRUE(Editor().GetCanvas()->FindObject(hit, {0, 0}, Editor().GetCanvasLayer(1), 0));
    SaveAndReopen();
    EXPECT_EQ(At<ktDevice>("p.findnode(S).device").GetObjectAt(1)->GetObjectLayer()->GetName(), "Bodies");
}

TEST_F(Palettes, AnObjectPaletteAsksWhatToAddAndOpensTheSheetsOfItsCalculations) {
    ktLayerPalette& palette = Show(kCmdObjectLayerPalette2D);
    {
        const WhenShown<DDialog> user([](DDialog& dialog) {
            KeepScreenshot(dialog, "Add Object Layer");
            FormUser(dialog).Get<wxRadioButton>("IDC_3DOBJECTLAYER").SetValue(true);
            FormUser(dialog).Press("IDOK");
        });
        Send(palette, ktPalette::kAdd);
    }
    for (const auto& [row, title] :
         {std::pair(3, "Mask Layer Properties for 2D Calculations"), {4, "2D Background Properties"}}) {
        const InNextSheet user([&](SheetUser& sheet) { EXPECT_EQ(sheet.Window().GetLabel(), title); });
        ClickRow(palette, row, wxEVT_LEFT_DCLICK);
    }
    EXPECT_THAT(RowsOf(palette), ElementsAre("3D object layer 1", "Bodies", "*Ribs", "Background"));
}

TEST_F(Palettes, AStackTallerThanTheScreenScrollsAndIsClickedWhereItIsShown) {
    for (int i = 0; i < 60; ++i) Do("d.physicallayers.addlayer()");
    ktLayerPalette& stack = Show(kCmdPhysicalLayerPalette);
    ktLayerPaletteWindow& rows = RowsIn(stack);
    EXPECT_TRUE(WaitFor([&] { return rows.GetClientRect().Contains(rows.GetRowRect(63).GetTopLeft()); }));
    KeepScreenshot(stack, "tall palette");
    EXPECT_LT(stack.GetSize().y, wxGetDisplaySize().y);
    ClickRow(stack, 62);
    EXPECT_EQ(Editor().GetCurrentPhysicalLayer(), 2);
}

TEST_F(Palettes, AToolUncoversItsOverlayInOneStep) {
    Do("d.showfieldlayer(); d.showstructurelayer(); d.hidesectionlayer()");
    Editor();
    const std::string before = Saved();
    Editor().ShowLayerForTool(ktOverlay::kSection);
    EXPECT_TRUE(Device().IsLayerVisible(ktOverlay::kSection));
    EXPECT_FALSE(Device().IsLayerVisible(ktOverlay::kField) || Device().IsLayerVisible(ktOverlay::kStructure));
    Editor().ShowLayerForTool(ktOverlay::kSection);
    Editor().Undo();
    EXPECT_EQ(Saved(), before);

    Send(Editor(), kCmdHideField);
    Editor().ToggleObjectLayer(2);
    EXPECT_FALSE(Device().IsLayerVisible(ktOverlay::kField) || Device().GetObjectLayer(2)->IsVisible());
}

// Real keys, since the toolkit turns them into commands.
TEST_F(Palettes, KeysWorkInAPaletteAndDoNotReachTheSelection) {
    Do("d.addrectangle(1,0,0,0,1,1)");
    Editor().SelectAll(*Editor().GetCanvas());
    ktLayerPalette& stack = Show(kCmdPhysicalLayerPalette);
    const auto press = [&](int key, int modifiers, const std::vector<std::string>& rows) {
        wxUIActionSimulator().Char(key, modifiers);
        EXPECT_TRUE(WaitFor([&] { return RowsOf(stack) == rows; })) << testing::PrintToString(RowsOf(stack));
    };
    press(WXK_HOME, wxMOD_NONE, {"*Cap", "Core", "Base"});
    press(WXK_DOWN, wxMOD_CONTROL, {"Core", "*Cap", "Base"});
    press(WXK_DELETE, wxMOD_NONE, {"Core", "*Base"});
    press('Z', wxMOD_CONTROL, {"Core", "Cap", "*Base"});
    EXPECT_EQ(Device().GetNumObjects(), 1);
}

TEST_F(Palettes, TheSubCircuitsOfACircuitArePicturedAndOpened) {
    Do("p.addsubnode(VqDevice,C); Ref& c = p.findnode(C); Ref& circuit = c.vqdevice");
    for (int i = 1; i <= 4; ++i) At<VqDevice>("circuit").AddSubDevice(std::make_unique<VqDevice>());
    Do("circuit.subvqdevices[1].addwgsection(1,0,0); circuit.subvqdevices[1].addfacet(1,2,0);"
       "circuit.subvqdevices[4].addyjunction(1,0,0); circuit.subvqdevices[4].name=Splitter");
    auto& frame = OpenWindow<VqEditorFrame>("c");
    Send(frame, kVqIdSubDevicePalette);
    auto& palette = *FindShown<ktSubDevicePalette>();
    ASSERT_TRUE(WaitFor([&] { return palette.IsActive(); }));
    auto& first = *FindInside<ktSubDevicePaletteThumbnail>(palette);
    EXPECT_FALSE(IsEnabled(palette, ktPalette::kEdit));

    for (const auto& [key, item] :
         {std::pair(WXK_DOWN, 4), {WXK_DOWN, 4}, {WXK_LEFT, 3}, {WXK_UP, 3}, {WXK_HOME, 1}, {WXK_DOWN, 4}}) {
        SendKey(first, key);
        EXPECT_EQ(palette.GetCurrentItem(), item);
    }
    KeepScreenshot(palette, "sub-device palette");
    {
        const InNextSheet user([](SheetUser& sheet) { sheet.Enter("Name", "Fork"); });
        Send(palette, ktPalette::kProperties);
    }
    Send(palette, ktPalette::kEdit);
    EXPECT_EQ(frame.GetDependentFrames().at(0)->GetDevice()->GetName(), "Fork");

    Send(palette, ktPalette::kDuplicate);
    EXPECT_TRUE(WaitFor([&] { return palette.GetCurrentItem() == 5; }));
    Send(palette, ktPalette::kRemove);
    Send(palette, ktPalette::kAdd);
    EXPECT_EQ(palette.GetItemCount(), 5);
    for (int i = 0; i < 3; ++i) Send(palette, ktPalette::kUndo);
    EXPECT_EQ(palette.GetItemCount(), 4);

    Send(palette, ktPalette::kUndo);
    first.RefreshNow(true);  // its sub-circuit is gone, and the palette has not caught up yet
    Mouse(first, wxEVT_LEFT_DCLICK, {80, 40});
    EXPECT_EQ(frame.GetDependentFrames().at(1)->GetDevice()->GetNumObjects(), 2);
}

TEST_F(Palettes, ASectionWindowSharesThePalettesAndFollowsTheirChanges) {
    Do("d.addrectangle(1,0,0,0,1,1); d.addcuboid(2,0.5,0,0,1,0.4,0.4,1); d.addsidesection(0);"
       "Ref& m = d.objectlayers.layers[1]; m.operation=2; m.setetchstoplayer(1); m.profile=2; m.profiletaperangle=5");
    Editor().ShowViewFrame(*Device().GetObjectAt(3));
    ktEditorFrame& section = *Editor().GetDependentFrames().at(0);
    Send(section, kCmdPreview);
    Send(section, kCmdPreviewMaterials);
    Send(section, kCmdObjectLayerPalette3D);
    auto& objects = dynamic_cast<ktLayerPalette&>(*Editor().GetPalette(kCmdObjectLayerPalette3D));
    const auto picture = [&] {
        wxBitmap bitmap(section.GetCanvas()->GetClientSize());
        wxMemoryDC dc(bitmap);
        dc.Clear();
        section.GetCanvas()->RefreshNow(true, &dc);
        dc.SelectObject(wxNullBitmap);
        const wxImage image = bitmap.ConvertToImage();
        return std::hash<std::string_view>()(
            {reinterpret_cast<const char*>(image.GetData()), 3u * image.GetWidth() * image.GetHeight()});
    };
    ASSERT_TRUE(WaitFor([&] { return objects.IsActive(); }));
    KeepScreenshot(section, "section");
    const std::size_t before = picture();

    Send(objects, ktPalette::kRaise);
    const std::size_t etchedLast = picture();
    EXPECT_NE(etchedLast, before);
    Send(objects, ktPalette::kDuplicate);  // without shapes it etches everything
    EXPECT_NE(picture(), etchedLast);
    Send(objects, ktPalette::kRemove);
    EXPECT_EQ(picture(), etchedLast);
    for (int i = 0; i < 3; ++i) Send(objects, ktPalette::kUndo);
    ASSERT_EQ(Editor().GetDependentFrames().size(), 1u);
    EXPECT_EQ(picture(), before);
}
