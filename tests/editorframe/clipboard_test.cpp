#include "editorframe/circuitwindow.h"

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class EditorClipboard : public CircuitWindow {
protected:
    ktEditorFrame& OpenOtherCircuit(const std::string& extent) {
        Do("p.addsubnode(VqDevice,D); Ref& other = p.findnode(D); other.vqdevice.setdimensions(" + extent + ")");
        return OpenWindow<ktEditorFrame>("other");
    }

    static std::vector<std::string> KindsIn(const ktEditorFrame& frame) {
        std::vector<std::string> kinds;
        for (const auto& object : frame.GetDevice()->GetObjects()) kinds.emplace_back(object->getClassName());
        return kinds;
    }
};

TEST_F(EditorClipboard, PastesStepAwayInTheSameWindowAndLandInPlaceInAnother) {
    AddChain();
    EXPECT_FALSE(IsEnabled(Frame(), kCmdPaste));
    CanvasUser(Canvas()).ShowFrom({0, 0}, 24);  // 12 pixels are half a unit
    Select(Frame(), {1});
    Choose(Frame(), kCmdCopy);
    EXPECT_FALSE(IsEnabled(Frame(), kCmdUndo));
    for (int n = 1; n <= 3; ++n) {
        Choose(Frame(), kCmdPaste);
        EXPECT_EQ(PositionOf(5 + n), ktPlanPoint(8 + 0.5 * n, 12 - 0.5 * n));
        EXPECT_THAT(ShownObjects(Frame(), true), ElementsAre(5 + n));
    }

    ktEditorFrame& other = OpenOtherCircuit("0,40,0,24");
    Choose(other, kCmdPaste);
    EXPECT_EQ(other.GetDevice()->GetObjectAt(1)->GetPosition(), ktPlanPoint(8, 12));
}

TEST_F(EditorClipboard, WhatWouldLandOutsideComesInToTheEdge) {
    AddChain();
    Select(Frame(), {1});
    Choose(Frame(), kCmdCopy);
    ktEditorFrame& other = OpenOtherCircuit("100,140,-50,-30");
    Choose(other, kCmdPaste);
    const ktPlanRect bounds = other.GetDevice()->GetObjectAt(1)->GetPlacedBoundingRect();
    EXPECT_THAT(bounds.right, DoubleNear(100, 1e-9));
    EXPECT_THAT(bounds.bottom, DoubleNear(-30, 1e-9));
}

TEST_F(EditorClipboard, CutTakesAlongWhatHangsOnTheElementsAndOutlivesItsCircuit) {
    AddChain();
    Do("d.addwgsection(1,32,4); d.addfacet(1,38,4); d.addlink(1,6,2,7,1)");
    const std::string before = RecordOf(Frame());
    Select(Frame(), {1, 2, 6});
    Choose(Frame(), kCmdCut);
    EXPECT_THAT(KindsIn(Frame()), ElementsAre("VqFacet"));
    Choose(Frame(), kCmdUndo);
    EXPECT_EQ(RecordOf(Frame()), before);

    ktEditorFrame& other = OpenOtherCircuit("0,40,0,24");
    Do("c.delete()");
    Choose(other, kCmdPaste);
    const std::string pasted = RecordOf(other);
    EXPECT_THAT(KindsIn(other),
                ElementsAre("VqWGSection", "VqWGSection", "VqLink", "VqOptoSource", "VqMonitor", "VqWGSection"));
    Choose(other, kCmdUndo);
    Choose(other, kCmdRedo);
    EXPECT_EQ(RecordOf(other), pasted);
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(EditorClipboard, CutLeavesALinkThatCannotBeCopied) {
    AddChain();
    Do("d.addfacet(1,38,4)");
    Select(Frame(), {3, 6});
    Choose(Frame(), kCmdCut);
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("connected to an unselected element")));
    EXPECT_THAT(KindsIn(Frame()), ElementsAre("VqWGSection", "VqWGSection", "VqLink", "VqOptoSource", "VqMonitor"));

    // Alone it leaves what was copied before, and is explained once.
    Select(Frame(), {3});
    Choose(Frame(), kCmdCopy);
    EXPECT_EQ(boxes.texts.size(), 2);
    EXPECT_EQ(ktGetClipboard().GetCount(), 1);
}

}  // namespace
