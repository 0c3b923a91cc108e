#include "editor/history/ktcommandmanager.h"
#include "structure/instruments/ktdipoleexcitor.h"
#include "structure/instruments/ktsensors.h"
#include "structureeditor/structurewindow.h"
#include "ui/projects/ktproject.h"

namespace {

using Instruments = StructureWindow;
using enum FsInstrumentTools::Command;

TEST_F(Instruments, EachToolAddsWhatItsDragShowed) {
    const struct {
        int tool;
        Point to;
        const char* className;
        Point position;
        double angle;
        Point size;
    } kCases[] = {
        {kModeExcitorZX, {10, 0.5}, "ktModeExcitorZX", {5.006246, 0}, 90, {0, 10.012492}},
        {kPlaneExcitorZX, {3, 4}, "ktPlaneExcitorZX", {1.5, 2}, 143.130102, {0, 5}},
        {kGaussianExcitorZX, {0, -4}, "ktGaussianExcitorZX", {0, -2}, 0, {0, 4}},
        {kBeamExcitorY, {-3, 4}, "ktBeamExcitorY", {-1.5, 2}, 0, {3, 4}},
        {kPointDipole, {0, 0}, "ktDipoleExcitor", {0, 0}, 0, {0, 0}},
        {kPlaneDipole, {4, -3}, "ktDipoleExcitor", {2, 0}, 0, {4, 0}},
        {kVolumeDipole, {4, -3}, "ktDipoleExcitor", {2, -1.5}, 0, {4, 3}},
        {kModeSensorZX, {3, 4}, "ktModeSensorZX", {0, 2.5}, 180, {0, 5}},
        {kSensorZX, {3, 4}, "ktSensorZX", {0, 2}, 180, {0, 4}},
        {kSensorZX, {-4, 3}, "ktSensorZX", {-2, 0}, -90, {0, 4}},
        {kSensorY, {4, 0}, "ktSensorY", {2, 0}, 0, {4, 0}},
        {kBoxSensor, {4, 2}, "ktBoxSensor", {2, 1}, 0, {4, 2}},
        {kElectricalSource, {4, 2}, "ktElectricalSource", {2, 1}, 0, {4, 2}},
    };
    for (int count = 0; const auto& [tool, to, className, position, angle, size] : kCases) {
        SCOPED_TRACE(tool);
        Choose(tool);
        user.Drag({0, 0}, to);
        ASSERT_EQ(Device().GetNumObjects(), ++count);
        EXPECT_STREQ(Last().getClassName(), className);
        EXPECT_THAT(Last().GetPosition(), IsNear(position, 1e-6));
        EXPECT_NEAR(Last().GetPlacement().angle, angle, 1e-6);
        EXPECT_THAT(Point(Last().GetSizeZ(), Last().GetSizeX()), IsNear(size, 1e-6));
        EXPECT_NE(Last().GetView(), nullptr);
    }
    for (const auto& [index, polarisation] : {std::pair(5, 2), std::pair(6, 3), std::pair(7, 2)})
        EXPECT_EQ(dynamic_cast<ktDipoleExcitor&>(*Device().GetObjectAt(index)).polarisation, polarisation);
    EXPECT_EQ(Device().GetReferenceSensor(), Device().GetObjectAt(8));

    const std::string all = Record();
    for (std::size_t i = 0; i < std::size(kCases); ++i) Choose(kCmdUndo);
    EXPECT_EQ(Device().GetNumObjects(), 0);
    for (std::size_t i = 0; i < std::size(kCases); ++i) Choose(kCmdRedo);
    EXPECT_EQ(Record(), all);
    EXPECT_THAT(boxes.texts, testing::IsEmpty());
}

TEST_F(Instruments, AClickOrACancelledDragAddsNothingAndLeavesTheProjectSaved) {
    Saved();
    const std::string before = Record();
    for (const int tool : {kSensorZX, kModeExcitorZX}) {
        Choose(tool);
        user.Click({1, 1});
        user.Press({1, 1});
        user.MoveTo({1, 4});
        EXPECT_EQ(Device().GetNumObjects(), 1);
        user.Type(WXK_ESCAPE);
        user.Release();
    }
    EXPECT_EQ(Record(), before);
    EXPECT_EQ(Device().GetReferenceSensor(), nullptr);
    EXPECT_FALSE(At<ktProject>("p").getDirty());
}

TEST_F(Instruments, TheEndOfALineStretchesItButNeverOverItsOtherEnd) {
    AddAlone("addsensory(0,0,4,0)");
    user.Click({1, 0});
    user.Drag({-2, 0}, {-5, 1});
    EXPECT_EQ(Last().GetPosition(), Point(-1.5, 0));
    EXPECT_EQ(Last().GetSizeZ(), 7);

    AddAlone("addsensorzx(0,0,0,1,10)");
    user.Click({0, 2});
    user.Drag({0, 5}, {0, -7});
    EXPECT_NEAR(Last().GetSizeX(), 5 * kPixel, 1e-9);
    EXPECT_NEAR(Last().GetBounds().bottom, -5, 1e-9);
}

TEST_F(Instruments, ResizeAlignLaysAHandleOnTheEdgeOfAShape) {
    const struct {
        const char* instrument;
        Point body, handle;
    } kCases[] = {
        {"addboxsensor(0,0,4,2,1)", {-2, 0.5}, {2, 0}},
        {"addsensorzx(0,0,90,1,4)", {-1, 0}, {2, 0}},
        {"adddipoleexcitor(2,0,0,0,1,2)", {2, 0}, {2, 0}},
    };
    for (const auto& [instrument, body, handle] : kCases) {
        SCOPED_TRACE(instrument);
        AddAlone("addrectangle(1,8.01,0,0,4,6)");
        Edit(instrument);
        Choose(kCmdResizeAlignTool);
        user.Click(body);
        user.Drag(handle, {5.8, 0});
        EXPECT_NEAR(Last().GetBounds().right, 6.01, 1e-9);
    }
}

TEST_F(Instruments, AnAreaIsHitOnItsOutlineOnlyAndFewLinesTurn) {
    const uiAppPlacedObject& box = AddAlone("addboxsensor(0,0,4,2,1)");
    EXPECT_TRUE(box.Contains({2 + 5 * kPixel, 0}));
    EXPECT_TRUE(box.Contains({0, 1 - 5 * kPixel}));
    EXPECT_FALSE(box.Contains({0, 1 - 7 * kPixel}));
    EXPECT_FALSE(box.Contains({2 + 7 * kPixel, 0}));

    // A tool must not turn what would then be invalid.
    for (const char* call : {"addsensorzx(0,0,0,1,4)", "addmodesensorzx(0,0,0,4)", "addmodeexcitorzx(0,0,0,4)",
                             "addsensory(0,0,0,4)", "addbeamexcitory(0,0,0,4)", "addboxsensor(0,0,0,4,1)",
                             "adddipoleexcitor(0,0,0,4,1,1)", "addelectricalsource(0,0,0,4,1)"}) {
        const bool turns = AddAlone(call).CanRotate();
        Choose(kCmdRotateTool);
        user.Drag({0, 1.5}, {-3, 3});
        EXPECT_EQ(Last().GetPlacement().angle.GetValue(), turns ? 45 : 0) << call;
    }
}

TEST_F(Instruments, TheRightClickMenusTurnAnExcitorAndChooseTheReference) {
    const auto rightClick = [&](ktAppPlacedObject& object, int command) {
        ASSERT_TRUE(ViewOf(object).getMenu()->FindItem(command));
        uiCanvas::mspLastRightClickObject = object.GetView();
        Choose(command);
    };
    Edit("addrectangle(1,0,0,20,10,1)");
    Edit("addmodeexcitorzx(0,0,0,4)");
    rightClick(Last(), 242);
    EXPECT_EQ(Last().GetPlacement().angle.GetValue(), 20);

    Edit("addsensorzx(2,0,0,1,4)");
    Edit("addsensorzx(4,0,0,1,4)");
    rightClick(Last(), 243);
    EXPECT_EQ(Device().GetReferenceSensor(), &Last());
}

}  // namespace
