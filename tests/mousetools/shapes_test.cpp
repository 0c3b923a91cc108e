// What circuits have none of: handles, arrays, constraints, edges to snap to, and rectangles that are dragged out.

#include <gmock/gmock.h>

#include "common/commands/statement.h"
#include "editor/frame/kteditorframe.h"
#include "editor/tools/uiplacementeditor.h"
#include "editor/views/snapedges.h"
#include "editor/views/uiappplacedobject.h"
#include "editor/views/uiobjectfactory.h"
#include "support/canvasuser.h"
#include "support/runningprogram.h"
#include "support/testdocument.h"
#include "support/userinput.h"
#include "ui/canvas/drawoptions.h"
#include "ui/sheets/propertysheet.h"

// A view of a box for these tests: it can be resized, offers its edges for snapping, counts the
// copies it draws, and in its property sheet runs a function that the test supplies.
class TestBoxView : public uiAppPlacedObject {
    KT_DECLARE_CLASS(TestBoxView)
public:
    bool CanResize() const override { return true; }
    void DrawAt(uiDrawOptions& options, const KTPlacement& placement) override {
        ++copiesDrawn;
        options.getDC()->SetBrush(GetLightGreyBrush());
        options.getMatrixStack().PushMatrix(placement.angle, placement.z, placement.x);
        options.UCS_DrawRect(getObjBoundingRect());
        options.getMatrixStack().PopMatrix();
    }
    bool ContainsAt(const PointT<double>& point) const override { return GetPlacedObject().ContainsPoint(point); }
    uiSnapMode GetSnapMode() const override { return uiSnapMode::kEdges; }
    int GetSnapEdgeCount() const override { return GetPlacedObject().GetNumCorners(); }
    void GetSnapEdge(int side, PointT<double>& start, PointT<double>& end) const override {
        start = GetPlacedObject().GetCorner(side);
        // Sides count from 1 and the last one closes the outline: with four corners, side 4 ends
        // at corner 4 % 4 + 1 = 1.
        end = GetPlacedObject().GetCorner(side % GetSnapEdgeCount() + 1);
    }
    PointT<double> GetSnapPoint(int side) const override { return GetPlacedObject().GetCorner(side); }
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow* parent, const wxPoint&,
                                                           ktAppObject& copy) override {
        struct Sheet : ktPropertyEditor {
            Sheet(wxWindow* parent, ktAppObject& edited) : ktPropertyEditor(parent, "Box"), box(edited) {}
            bool Execute(bool) override {
                // Changes the copy it was given, not the object in the document. A test must set
                // inSheet before it opens the sheet, as calling an empty std::function throws.
                inSheet(static_cast<TestBox&>(box));
                return Close();
            }
            ktAppObject& box;
        };
        return std::make_unique<Sheet>(parent, copy);
    }

    static inline int copiesDrawn = 0;
    /// What the user does while the sheet is open.
    static inline std::function<void(TestBox& copy)> inSheet;
};

KT_IMPLEMENT_CLASS(TestBoxView, uiAppPlacedObject)

namespace {

using Point = PointT<double>;
using Rect = RectT<double>;

class BoxFrame : public ktEditorFrame {
public:
    BoxFrame() : ktEditorFrame(nullptr, nullptr, wxID_ANY, "Boxes", wxDefaultPosition, {900, 700}) {
        uiObjectFactory::Get().Register<TestBox, TestBoxView>();
    }

    int GetNumLowerCanvasLayers() const override { return 1; }
    int GetNumUpperCanvasLayers() const override { return 0; }
    bool HasObjectLayerCanvasLayers() const override { return true; }
    int GetCanvasLayerForObject(const ktAppObject&) const override { return GetFirstObjectCanvasLayer(); }
    void RegisterEditors() override {
        GetCanvas()->AssociateEditor(GetShapeEditor(), TestBoxView::getStaticClassInfo());
    }
};

class BoxTool : public uiShapePlacementEditor {
public:
    using uiShapePlacementEditor::uiShapePlacementEditor;

private:
    std::unique_ptr<ktAppPlacedObject> CreatePreview() override { return std::make_unique<TestBox>(); }
    KTString GetAddCommand() const override {
        // The statement is written from the preview's own placement and device, so the box it adds
        // is the one last shown.
        const ktAppPlacedObject& box = GetPreview();
        return Call(box.GetDevice()->GetPath(), "addbox", 1, box.GetPosition().x, box.GetPosition().y, box.GetSizeZ(),
                    box.GetSizeX());
    }
};

// Bounds are given as left, top, right, bottom with the second axis pointing up: {3, 5.5, 6, 2}
// spans 3 to 6 and 2 to 5.5.
void ExpectNear(const Rect& actual, const Rect& expected) {
    EXPECT_THAT((std::array{actual.left, actual.top, actual.right, actual.bottom}),
                testing::Pointwise(testing::DoubleNear(1e-9),
                                   std::array{expected.left, expected.top, expected.right, expected.bottom}));
}

/// Boxes in a window that shows the plane from the origin on, at 50 pixels a unit: a pixel is 0.02.
class Shapes : public testing::Test, public RunningProgram {
protected:
    void Show(const std::string& statements) {
        Do("Ref& d = n.device; d.setdimensions(-50,50,-50,50);" + statements);
        frame = new BoxFrame;
        frame->SetNode(&node);
        frame->BuildFrame();
        ASSERT_TRUE(ShowAndActivate(*frame));
        user.emplace(*frame->GetCanvas());
        user->ShowFrom({0, 0}, 50);
        node.GetCommandManager().TakeBaseCopy();
    }

    ktAppPlacedObject& Box(int i) { return *node.GetDevice()->GetObjectAt(i); }
    uiAppPlacedObject& ViewAt(const Point& point) {
        uiObjRef found;
        frame->GetCanvas()->FindObject(found, point);
        return dynamic_cast<uiAppPlacedObject&>(*found.object);
    }

    /// The last gesture was the only step, and its replay gives what it gave.
    void ExpectOneStepFrom(const std::string& before) {
        const std::string after = Saved();
        frame->Undo();
        EXPECT_EQ(Saved(), before);
        EXPECT_FALSE(node.GetCommandManager().CanUndo());
        frame->Redo();
        EXPECT_EQ(Saved(), after);
    }

    TestDocumentNode& node = TestDocumentNode::AddTo(*this);
    BoxFrame* frame = nullptr;
    std::optional<CanvasUser> user;
    MessageBoxes boxes;
};

TEST_F(Shapes, AHandleMovesItsEdgesAndNeverPastTheOthers) {
    Show("d.addbox(1,4,3,2,2); d.setsnap(1,0.5,0.5)");
    const std::string before = Saved();
    user->Click({4, 3});
    KeepScreenshot(*frame, "handles");
    // The handle lies 0.1 outside the corner (5, 4). The motion of (1.1, 1.4) takes the corner to
    // (6.1, 5.4), which snaps to (6, 5.5); the opposite corner (3, 2) stays.
    user->Drag({5.1, 4.1}, {6.2, 5.5});
    ExpectNear(Box(1).GetBounds(), {3, 5.5, 6, 2});
    ExpectOneStepFrom(before);

    user->Click({4, 3});
    user->Hold(wxMOD_CONTROL);
    // The handle of the left side, without snapping because of Ctrl. Dragged past the right side
    // at 6, it stops 0.1 short of it, and the motion across is ignored.
    user->Drag({2.88, 3.76}, {9, 9});
    ExpectNear(Box(1).GetBounds(), {5.9, 5.5, 6, 2});
}

TEST_F(Shapes, AClickOnTheHandlesOfATinyObjectChangesNothing) {
    // One pixel in size and off the grid at 4.003. Had a click without motion counted as a drag,
    // snapping would have shifted an edge.
    Show("d.addbox(1,4.003,3,0.02,0.02); d.setsnap(1,0.5,0.5)");
    const std::string before = Saved();
    user->Click({4, 3});
    for (const Point& point : {Point(4, 3), Point(4.14, 3), Point(4.12, 3.12)}) user->DoubleClick(point);
    EXPECT_EQ(frame->GetCanvas()->GetNumSelectedObjects(), 1);
    EXPECT_EQ(Saved(), before);
}

TEST_F(Shapes, ATurnedObjectIsStretchedAlongItsOwnAxes) {
    Show("d.addbox(1,5,5,5,2); d.objects[1].setangle(36.86989764584402)");  // along (4, 3)
    const std::string before = Saved();
    user->Click({5, 5});
    KeepScreenshot(*frame, "turned");
    // The motion is (0.2, 1.4): 0.2 * 0.8 + 1.4 * 0.6 = 1 along the box. The handle of a side uses
    // that part alone, so the length grows from 5 to 6 and the centre moves by half the growth,
    // (0.4, 0.3).
    user->Drag({7.1, 6.58}, {7.3, 7.98});  // by 1 along it, and 1 across
    EXPECT_NEAR(Box(1).GetSizeZ(), 6, 1e-9);
    EXPECT_NEAR(Box(1).GetSizeX(), 2, 1e-9);
    EXPECT_NEAR(Box(1).GetPosition().x, 5.4, 1e-9);
    EXPECT_NEAR(Box(1).GetPosition().y, 5.3, 1e-9);
    ExpectOneStepFrom(before);
}

TEST_F(Shapes, AGroupIsScaledAsAWhole) {
    Show("d.addbox(1,2,2,2,2); d.addbox(1,4.5,4.5,1,1)");
    const std::string before = Saved();
    user->Drag({0.5, 0.5}, {6, 6});
    // Together the boxes span 1 to 5, and the right side goes 4 further, to 9, which doubles
    // distances from 1: 3 becomes 5, 4 becomes 7 and 5 becomes 9. The heights stay, since a side
    // handle scales one way.
    user->Drag({5.12, 3}, {9.12, 7});
    ExpectNear(Box(1).GetBounds(), {1, 3, 5, 1});
    ExpectNear(Box(2).GetBounds(), {7, 5, 9, 4});
    ExpectOneStepFrom(before);
}

TEST_F(Shapes, ConstraintsHoldAGroupBackAndTakeOthersAlong) {
    Show(
        "d.addbox(1,2,2,1,1); d.addbox(1,5,2,1,1); d.addbox(1,8,2,1,1); d.addbox(1,8,5,1,1);"
        "d.addlockconstraint(2,5); d.addcartesianconstraint(1,1,4,5,3,5)");
    const std::string before = Saved();
    // Selects boxes 1 and 2. The lock on 2 holds 1 back as well, so the drag that follows leaves
    // no change.
    user->Drag({1, 1}, {6, 3});
    user->Drag({2, 2}, {3, 4});
    EXPECT_EQ(Saved(), before);

    user->Press({8, 2});
    user->MoveTo({9, 3});
    // Box 4 is not selected; its tie to box 3 takes it along by the same (1, 1) while the button
    // is still down.
    EXPECT_EQ(Box(4).GetPosition(), Point(9, 6));
    user->Type(WXK_ESCAPE);
    user->Release();
    EXPECT_EQ(Saved(), before);

    user->Drag({8, 2}, {9, 3});
    EXPECT_EQ(Box(4).GetPosition(), Point(9, 6));
    ExpectOneStepFrom(before);
}

TEST_F(Shapes, AGroupThatIsTiedTogetherMovesAsOneStep) {
    Show("d.addbox(1,2,2,1,1); d.addbox(1,5,2,1,1); d.addcartesianconstraint(1,1,2,5,1,5)");
    const std::string before = Saved();
    user->Drag({1, 1}, {6, 3});
    user->Drag({2, 2}, {3, 4});
    EXPECT_EQ(Box(1).GetPosition(), Point(3, 4));
    EXPECT_EQ(Box(2).GetPosition(), Point(6, 4));
    ExpectOneStepFrom(before);
}

TEST_F(Shapes, TheArrayHandleSetsCountsAndWithAltSpacings) {
    Show("d.addbox(1,2,2,1,1)");
    const std::string before = Saved();
    user->Click({2, 2});
    user->Press({2.12, 2.12});
    user->MoveTo({1e5, -3});
    EXPECT_EQ(std::pair(Box(1).GetAxis1NumObjects(), Box(1).GetAxis2NumObjects()), std::pair(1000, 1));
    user->Type(WXK_ESCAPE);
    user->Release();
    EXPECT_EQ(Saved(), before);

    user->Drag({2.12, 2.12}, {5.2, 3.9});
    // The copies stand one box size apart, which is 1: 3.08 along adds three to the first, and
    // 1.78 across adds two.
    EXPECT_EQ(std::pair(Box(1).GetAxis1NumObjects(), Box(1).GetAxis2NumObjects()), std::pair(4, 3));
    ExpectOneStepFrom(before);

    user->Click({4.6, 3.6});  // the last copy
    user->Hold(wxMOD_ALT);
    // Seizes the last copy at its centre (5, 4). Three gaps share the 6 from 2 to 8, so the
    // spacing is 2. Across, two gaps share 2.2, which makes 1.1, close enough to the size of 1
    // that the stored spacing stays 0.
    user->Drag({5, 4}, {8, 4.2});
    KeepScreenshot(*frame, "array");
    EXPECT_NEAR(Box(1).GetStoredAxisSpacing(1), 2, 1e-9);
    EXPECT_EQ(Box(1).GetStoredAxisSpacing(2), 0) << "near its own size it stays that";
}

TEST_F(Shapes, OnlyTheCopiesInViewAreDrawn) {
    Show("d.addbox(1,-2000,-2000,1,1); d.objects[1].setaxisspacing(4,4); d.objects[1].setaxisnumobjects(1000,1000)");
    TestBoxView::copiesDrawn = 0;
    frame->GetCanvas()->RefreshNow(true);
    const Rect view = frame->GetCanvas()->getVisibleRect();
    // The copies stand at multiples of 4. At 50 pixels a unit a window of 900 by 700 shows at most
    // 18 by 14 units, so about 5 * 4 = 20 of the million copies.
    EXPECT_GE(TestBoxView::copiesDrawn, (int(view.right / 4) + 1) * (int(view.top / 4) + 1));
    EXPECT_LT(TestBoxView::copiesDrawn, 50);
    EXPECT_TRUE(ViewAt({8.4, 4.4}).Contains({11.6, 7.6}));
    EXPECT_FALSE(ViewAt({8.4, 4.4}).Contains({8.6, 4}));
}

TEST_F(Shapes, EdgesAttractFromLessThanEightPixels) {
    Show("d.addbox(1,2,2,2,2); d.addbox(1,8,2,2,2)");
    uiAppPlacedObject& second = ViewAt({8, 2});
    const uiSnapEdges edges(*frame->GetCanvas(), &second);
    // Eight pixels are 0.16: 3.14 is 0.14 from the edge at 3 and is attracted, 3.17 is 0.17 away
    // and is not.
    EXPECT_NEAR(edges.FindNearest({3.14, 2})->point.x, 3, 1e-9);
    EXPECT_FALSE(edges.FindNearest({3.17, 2}));
    EXPECT_FALSE(edges.FindNearest({7, 2})) << "its own";
    // The right edge is nearer, 0.02 against 0.1, but the angle of 180 asks for edges that run
    // along the first axis, so the top one at 3 is found.
    EXPECT_NEAR(edges.FindNearest({2.98, 2.9}, 180)->point.y, 3, 1e-9) << "the nearer one runs across";

    int left = 1;
    // Edges are relative to the centre of the box, so the left side is the one with neither end
    // above 0, although the box stands at 8.
    for (Point start, end; second.GetSnapEdge(left, start, end), start.x > 0 || end.x > 0;) ++left;
    // 3.1 is within reach of the edge at 3, so the side goes there while the right side stays at
    // 9, which makes the box 6 long.
    second.MoveSide(left, {3.1, 2.5});
    ExpectNear(Box(2).GetBounds(), {3, 3, 9, 1});

    // The side turns to lie along the top of the first box, facing it.
    second.MoveSnapPoint(left, {2, 3.1});
    EXPECT_NEAR(Box(2).GetBounds().bottom, 3, 1e-9);
    EXPECT_NEAR(Box(2).GetBounds().top, 9, 1e-9);
}

TEST_F(Shapes, ASheetEditsACopyAndOutlivesItsObject) {
    Show("d.addbox(1,2,2,2,2)");
    const std::string before = Saved();
    TestBoxView::inSheet = [](TestBox&) {};
    ViewAt({2, 2}).OnEditProperties();
    EXPECT_FALSE(node.GetCommandManager().CanUndo());

    TestBoxView::inSheet = [](TestBox& copy) { copy.SetPositionZX(5, 6); };
    ViewAt({2, 2}).OnEditProperties();
    EXPECT_EQ(Box(1).GetPosition(), Point(5, 6));
    ExpectOneStepFrom(before);

    user->Click({5, 6});
    TestBoxView::inSheet = [this](TestBox& copy) {
        copy.SetPositionZX(1, 1);
        // Removes the object while its sheet is still open, so the changed copy has nothing left
        // to be applied to, and the later drag nothing to take hold of.
        Do("n.device.removeobject(1)");
    };
    ViewAt({5, 6}).OnEditProperties();
    user->Drag({5, 6}, {7, 7});
    EXPECT_EQ(node.GetDevice()->GetNumObjects(), 0);
    EXPECT_THAT(boxes.texts, testing::IsEmpty());
}

TEST_F(Shapes, ADraggedRectangleLeavesOneStatementAndNoPreview) {
    Show("d.setsnap(1,0.5,0.5)");
    BoxTool tool(*frame);
    frame->ActivateTool(kCmdInstrumentTools, tool);
    const std::string before = Saved();

    user->Click({3, 3});
    user->Press({3, 3});
    user->MoveTo({5, 5});
    // The preview is an object of the document while the button is down, hence 1; Escape takes it
    // out again.
    EXPECT_EQ(node.GetDevice()->GetNumObjects(), 1);
    user->Type(WXK_ESCAPE);
    user->Release();
    EXPECT_EQ(Saved(), before);

    // Dragged from the lower right to the upper left. The corners snap to (6, 2) and (3, 4.5), and
    // the bounds come out in order all the same.
    user->Drag({6.1, 1.9}, {3.1, 4.4});
    ExpectNear(Box(1).GetBounds(), {3, 4.5, 6, 2});
    ExpectOneStepFrom(before);
}

}  // namespace
