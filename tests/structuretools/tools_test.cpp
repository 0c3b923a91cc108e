// The tools that turn and align objects, and texts.

#include <wx/aui/auibar.h>
#include <wx/checkbox.h>
#include <wx/menu.h>
#include <wx/statusbr.h>

#include "editor/frame/aligndialog.h"
#include "editor/placed/kttext.h"
#include "structureeditor/structurewindow.h"
#include "support/sheetuser.h"
#include "ui/canvas/uilayer.h"
#include "ui/dialogs/messagedialogs.h"

namespace {

using FurtherTools = StructureWindow;

TEST_F(FurtherTools, RotationSnapsToTheAxesUnlessCtrlIsHeld) {
    Edit("addrectangle(1,0,0,0,10,2)");
    Choose(kCmdRotateTool);
    const Point nearlyUp(0.25, 5);
    user.Drag({4, -0.1}, nearlyUp);
    EXPECT_EQ(ValueOfFirst("angle"), 90) << "not -270";

    Choose(kCmdUndo);
    EXPECT_EQ(ValueOfFirst("angle"), 0);
    Choose(kCmdRotateTool);
    user.Hold(wxMOD_CONTROL);
    user.Drag({4, 0}, nearlyUp);
    EXPECT_NEAR(ValueOfFirst("angle"), 87.1376, 1e-4);
}

TEST_F(FurtherTools, AClickAndACancelledDragLeaveNoTrace) {
    Edit("addrectangle(1,0,0,0,10,2)");
    Edit("objects[1].angle=80+7");
    const std::string before = Record();
    const Point body(0.2, 4), endOfShape = Last().GetPlacement().ToAbs({5, 0});
    for (const auto& [tool, grip] : {std::pair(kCmdRotateTool, body), std::pair(kCmdResizeAlignTool, endOfShape),
                                     std::pair(kCmdRotateAlignTool, endOfShape)}) {
        SCOPED_TRACE(tool);
        Choose(tool);
        user.Click(body);
        user.Click(grip);
        EXPECT_EQ(Record(), before);

        user.Press(grip);
        user.MoveTo({3, 7});
        EXPECT_NE(Record(), before);
        user.Type(WXK_ESCAPE);
        user.Release();
        EXPECT_EQ(Record(), before);
        EXPECT_FALSE(Canvas().HasCapture());
    }
}

TEST_F(FurtherTools, ATextThatIsResizedComesBackOnEscape) {
    uiAppPlacedObject& text = AddAlone("addtext(1,0,0,0,Label,3,1,0.1,1)");
    const std::string before = Record();
    const RectT<double> rect = text.getBoundingRect();
    user.Click({rect.left + 0.1, (rect.top + rect.bottom) / 2});
    user.Press({rect.right + 0.3, rect.top + 0.3});
    user.MoveTo({rect.right + 4, rect.top + 3});
    EXPECT_GT(Last().GetSizeX(), 1.5 * rect.Height());
    user.Type(WXK_ESCAPE);
    user.Release();
    EXPECT_EQ(Record(), before);
}

TEST_F(FurtherTools, ResizeAlignKeepsTheDirectionOfTheNeighbouringSides) {
    Edit("addpolygon(1,0,0,0,0,0,4,0,3,2,1,2)");
    Choose(kCmdResizeAlignTool);
    user.Click({2, 1});
    user.Drag({2, 2}, {2, 3});
    const auto vertex = [&](int i) { return Last().GetPlacement().ToAbs(Last().GetVertex(i)); };
    EXPECT_THAT(vertex(3), IsNear(Point(2.5, 3), 1e-9));
    EXPECT_THAT(vertex(4), IsNear(Point(1.5, 3), 1e-9));
    EXPECT_THAT(vertex(1), IsNear(Point(0, 0), 1e-9));
    EXPECT_THAT(vertex(2), IsNear(Point(4, 0), 1e-9));
}

TEST_F(FurtherTools, ResizeAlignTakesTheNearerSideOfAThinShape) {
    for (const double side : {-0.1, 0.1}) {
        AddAlone("addrectangle(1,0,0,0,10,0.2)");
        Choose(kCmdResizeAlignTool);
        user.Click({2, 0});
        user.Drag({0, side}, {0, 11 * side});
        EXPECT_NEAR(Last().GetSizeX(), 1.2, 1e-9) << side;
    }
}

TEST_F(FurtherTools, RotateAlignLaysTheSideOnAnEdgeInOneStep) {
    Edit("addrectangle(1,10,0,30,4,4)");
    Edit("addrectangle(1,0,0,0,4,1)");
    const std::string before = Record();
    const Point onEdge = Device().GetObjectAt(1)->GetPlacement().ToAbs({-2, 0});
    Choose(kCmdRotateAlignTool);
    user.Click({0, 0});
    user.Drag({2, 0}, {onEdge.x - 3 * kPixel, onEdge.y});
    EXPECT_NEAR(std::remainder(Last().GetPlacement().angle - 30, 360), 0, 1e-9);
    EXPECT_NEAR(Device().GetObjectAt(1)->GetPlacement().ToObj(Last().GetPlacement().ToAbs({2, 0})).x, -2, 1e-9);
    Choose(kCmdUndo);
    EXPECT_EQ(Record(), before);
}

TEST_F(FurtherTools, TheStatusBarHasRoomForTheHintAndFollowsADrag) {
    Edit("addrectangle(1,0,0,0,4,4)");
    const wxStatusBar& bar = *frame.GetStatusBar();
    user.MoveTo({8, 3});
    const wxString hint = bar.GetStatusText();
    EXPECT_THAT(FromWx(hint), testing::HasSubstr("Ctrl+Shift"));
    wxRect room;
    bar.GetFieldRect(0, room);
    EXPECT_LT(bar.GetTextExtent(hint).x, room.width) << hint;

    user.Press({0, 0});
    user.MoveTo({1, 2});
    EXPECT_EQ(FromWx(bar.GetStatusText(2)), "(1.000, 2.000)");
    user.MoveTo({1, -500});
    user.Release();
    EXPECT_EQ(bar.GetStatusText(2), "") << "the pointer is elsewhere";
}

TEST_F(FurtherTools, AGroupsButtonStandsForTheToolThatWasChosenLast) {
    const wxAuiToolBar& bar = *frame.GetEditorToolBar();
    EXPECT_EQ(bar.GetToolShortHelp(kCmdSectionTools), "End section");
    Choose(kCmdSideSection);
    EXPECT_TRUE(bar.GetToolToggled(kCmdSectionTools));
    Choose(kCmdSelectTool);
    EXPECT_FALSE(bar.GetToolToggled(kCmdSectionTools));
    Choose(kCmdSectionTools);
    user.Click({0, 2});
    EXPECT_STREQ(Last().getClassName(), "ktSideSection");
    EXPECT_EQ(bar.GetToolShortHelp(kCmdSectionTools), "Side section");
}

TEST_F(FurtherTools, TheAlignDialogTakesOneChoiceForEachDirection) {
    Edit("addrectangle(1,0,0,0,2,2)");
    Edit("addrectangle(1,6,4,0,4,4)");
    Edit("addlockconstraint(2,5)");
    Choose(kCmdSelectAll);
    const WhenShown<ktAlignDialog> choosing([](ktAlignDialog& dialog) {
        const FormUser form(dialog);
        for (const char* name : {"161", "163", "164"}) {
            form.Get<wxCheckBox>(name).SetValue(true);
            SendCommand(form.Get(name), wxEVT_CHECKBOX, 1);
        }
        EXPECT_FALSE(form.Get<wxCheckBox>("161").GetValue());
        KeepScreenshot(dialog, "align_dialog");
        form.Press("IDOK");
    });
    Choose(kCmdAlignMore);
    EXPECT_THAT(Device().GetObjectAt(1)->GetPosition(), IsNear(Point(7, 5), 1e-12));
    EXPECT_THAT(boxes.texts, testing::IsEmpty());
}

TEST_F(FurtherTools, ATextIsAddedAsTypedAndOnlyToAMaskLayer) {
    const std::string typed = "a\"b\\c, d'); // e";
    int button = wxID_CANCEL;
    const ModalAnswers<ktTextEntryDialog> typing([&](ktTextEntryDialog& dialog) {
        FindInside<wxTextCtrl>(dialog)->SetValue(ToWx(typed));
        return button;
    });
    Choose(kCmdTextTool);
    frame.SetCurrentObjectLayer(2);
    user.Click({1, 2});
    EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("mask layer")));
    frame.SetCurrentObjectLayer(1);
    user.Click({1, 2});
    EXPECT_EQ(Device().GetNumObjects(), 0);

    button = wxID_OK;
    user.Click({1, 2});
    ASSERT_EQ(Device().GetNumObjects(), 1);
    const auto& text = dynamic_cast<ktText&>(Last());
    EXPECT_EQ(text.text.Str(), typed);
    EXPECT_THAT(text.GetPosition(), IsNear(Point(1, 2), 1e-12));
    EXPECT_EQ(text.height.GetValue(), 2);
}

TEST_F(FurtherTools, ATextFollowsTheLayerThatItsSheetNames) {
    Edit("objectlayers.addmasklayer()");
    Edit("objectlayers.layers[3].name=\"a;b\"");
    Edit("addrectangle(3,0,0,0,2,2)");
    Edit("addtext(1,0,0,0,\"in\",2,1,0.1,1)");
    uiAppPlacedObject& text = ViewOf(Last());
    EXPECT_EQ(text.getMenu()->FindItemByPosition(0)->GetItemLabelText(), "Text");
    Edit("addrectangle(3,5,0,0,2,2)");

    const InNextSheet choosing([](SheetUser& sheet) {
        KeepScreenshot(sheet.Window(), "text_sheet");
        sheet.Choose("ObjectLayer", "a;b");
    });
    text.OnEditProperties();
    EXPECT_EQ(text.GetPlacedObject().GetObjectLayerIndex(), 3);
    const uiLayer& layer = Canvas().getLayer(frame.GetCanvasLayer(3));
    ASSERT_EQ(layer.getNumObjects(), 3);
    EXPECT_EQ(layer.getObject(2), &text);
}

}  // namespace
