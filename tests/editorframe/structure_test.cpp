// What the window does for documents with several layers, an order and polygons, which circuits do not have.

#include "common/geometry/polygonshapes.h"
#include "editor/views/uiappplacedobject.h"
#include "editor/views/uiobjectfactory.h"
#include "editorframe/circuitwindow.h"
#include "support/testdocument.h"
#include "ui/application/ktapp.h"

class TestBoxView : public uiAppPlacedObject {
    KT_DECLARE_CLASS(TestBoxView)
public:
    bool ContainsAt(const PointT<double>& point) const override { return GetPlacedObject().ContainsPoint(point, 4); }
    // Without a menu, a right click only notes its place, on which the test of the vertices
    // relies.
    wxMenu* GetRightClickMenu(const PointT<double>&) override { return nullptr; }
};

KT_IMPLEMENT_CLASS(TestBoxView, uiAppPlacedObject)

namespace {

using testing::ElementsAre;

class StructureFrame : public ktEditorFrame {
public:
    // The view must be registered before the frame builds views for its boxes. Dependent windows
    // run this too, so the same pair is registered more than once.
    explicit StructureFrame(wxWindow* parent)
        : ktEditorFrame(nullptr, parent, wxID_ANY, "structure", wxDefaultPosition, {700, 450}) {
        uiObjectFactory::Get().Register<TestBox, TestBoxView>();
    }

    int GetNumLowerCanvasLayers() const override { return 1; }
    int GetNumUpperCanvasLayers() const override { return 1; }
    bool HasObjectLayerCanvasLayers() const override { return true; }
    int GetInstrumentCanvasLayer() const override { return GetCanvasLayerAfterObjectLayers() + 1; }
    // Objects without a place in the document have no canvas layer and give -1.
    int GetCanvasLayerForObject(const ktAppObject& object) const override {
        const auto* placed = dynamic_cast<const ktAppPlacedObject*>(&object);
        return placed ? GetCanvasLayer(placed->GetObjectLayerIndex()) : -1;
    }

private:
    // The layers of the base class come first, so the added one lies on top. It is the one that
    // hideinstrumentlayer() hides below.
    void AddCanvasLayers(uiCanvas& canvas) override {
        ktEditorFrame::AddCanvasLayers(canvas);
        canvas.AddLayer(uiLayer::kDefaultFlags);
    }
    void AddPreviewToolButtons() override {
        AddPreviewButton();
        AddPreviewMaterialsButton();
    }
};

class StructureWindow : public testing::Test, public RunningProgram {
protected:
    // The boxes are given by centre and size: the second, at (12, 10) with 4 by 6, reaches from 10
    // to 14 and from 7 to 13. They exist before the frame gets its node, so its views are built
    // from a filled document.
    StructureWindow() : frame(*new StructureFrame(ktApp::getInstance()->getMainFrame())) {
        TestDocumentNode& node = TestDocumentNode::AddTo(*this);
        Do("n.device.setdimensions(0,40,0,24);"
           "n.device.addbox(1,5,5,2,2); n.device.addbox(1,12,10,4,6); n.device.addbox(1,30,20,6,2)");
        frame.SetNode(&node);
        frame.BuildFrame();
        ShowAndActivate(frame);
    }

    // Runs the call through the command manager, so it becomes a step that can be undone, unlike
    // one given to Do().
    void Edit(const std::string& call) {
        frame.GetCommandManager()->Execute(frame.GetDevice()->GetPath() + call.c_str());
        ASSERT_FALSE(error) << error.chars(true);
    }

    // Listed in the order of the document, so an object's place in the result changes with its
    // order.
    std::vector<ktPlanPoint> Positions() const {
        std::vector<ktPlanPoint> positions;
        for (const auto& object : frame.GetDevice()->GetObjects()) positions.push_back(object->GetPosition());
        return positions;
    }

    /// From the bottom: 'V' for a visible canvas layer, '-' for a hidden one.
    std::string Visibility() const {
        std::string text;
        for (const uiLayer* layer : frame.GetCanvas()->getLayers()) text += layer->IsVisible() ? 'V' : '-';
        return text;
    }

    ktEditorFrame& frame;  ///< closes with its document
    MessageBoxes boxes;
};

TEST_F(StructureWindow, AlignsWithTheBoundsOrTheFocusInOneStep) {
    KeepScreenshot(frame, "structure-window");
    const std::string before = RecordOf(frame);
    // The left edges are 4, 10 and 27. Aligned to 4, boxes 2, 4 and 6 wide get their centres at 5,
    // 6 and 7. The bounds reach from 4 to 33 and from 4 to 21, which puts the common centre at
    // (18.5, 12.5).
    const struct {
        int command;
        std::vector<ktPlanPoint> positions;
    } cases[] = {
        {kCmdAlignLeft, {{5, 5}, {6, 10}, {7, 20}}},
        {kCmdAlignTop, {{5, 20}, {12, 18}, {30, 20}}},
        {kCmdAlignCentre, {{18.5, 12.5}, {18.5, 12.5}, {18.5, 12.5}}},
        {kCmdLastAlignItem, {{32, 5}, {31, 7}, {30, 5}}},
        {kCmdAlignButton, {{32, 5}, {31, 7}, {30, 5}}},  // repeats the item
    };
    for (const auto& [command, positions] : cases) {
        Choose(frame, kCmdSelectAll);
        Choose(frame, command);
        EXPECT_EQ(Positions(), positions) << command;
        // One undo must restore all three boxes, and the next case starts from the same positions.
        Choose(frame, kCmdUndo);
        EXPECT_EQ(RecordOf(frame), before);
    }

    Choose(frame, kCmdSelectAll);
    // With a focus, its edge counts and not that of the bounds: the second box ends at 14, so the
    // centres go to 13, 12 and 11.
    frame.GetCanvas()->setSelectionFocus(frame.GetCanvas()->getLayer(2).getObject(2));
    Choose(frame, kCmdAlignRight);
    EXPECT_THAT(Positions(), ElementsAre(ktPlanPoint(13, 5), ktPlanPoint(12, 10), ktPlanPoint(11, 20)));
}

TEST_F(StructureWindow, AnAlignmentThatAConstraintRefusesChangesNothing) {
    // 36/3 is 12, where the box already stands, but the position is now an expression. The
    // comparison of the records would show if the refused alignment had left a plain number.
    Edit(".objects[2].positionz=36/3");
    Edit(".addlockconstraint(3,5)");
    Edit(".addcartesianconstraint(1,1,2,3,1,7)");
    const std::string before = RecordOf(frame);
    Choose(frame, kCmdSelectAll);
    Choose(frame, kCmdAlignLeft);
    EXPECT_THAT(boxes.texts, ElementsAre("The selected objects could not be aligned."));
    EXPECT_EQ(RecordOf(frame), before);
}

TEST_F(StructureWindow, ViewsFollowTheOrderOfTheObjectsAndStaySelected) {
    Select(frame, {1});
    for (const auto& [command, index] :
         {std::pair(kCmdBringForward, 2), {kCmdBringToFront, 3}, {kCmdSendBackward, 2}, {kCmdSendToBack, 1}}) {
        Choose(frame, command);
        // The box that began at (5, 5) is followed through the order, and the selection must move
        // to its new index with it.
        EXPECT_EQ(Positions()[index - 1], ktPlanPoint(5, 5));
        EXPECT_THAT(ShownObjects(frame, true), ElementsAre(index));
    }
    // The box is already at the back, so this must not add a step. The undo then takes back the
    // earlier move from place 2 to 1.
    Choose(frame, kCmdSendToBack);
    Choose(frame, kCmdUndo);
    EXPECT_EQ(Positions()[1], ktPlanPoint(5, 5)) << "where there is no further back, there is no step to undo";
    // A change of order that did not come from this window must reach its views as well.
    Do("n.device.changeorder(3,1)");
    EXPECT_THAT(ShownObjects(frame), ElementsAre(1, 2, 3));
}

TEST_F(StructureWindow, VerticesComeAndGoWhereTheUserHasClicked) {
    auto& polygon = static_cast<TestBox&>(*frame.GetDevice()->GetObjectAt(2));  // at (12, 10)
    // The vertices are relative to the position, so the corners lie at (8, 6), (16, 6) and (12,
    // 14) in the document.
    polygon.GetShapeObject().SetShape(std::make_unique<KTPolygon>(std::vector<ktPlanPoint>{{-4, -4}, {4, -4}, {0, 4}}));
    CanvasUser(*frame.GetCanvas()).ShowFrom({0, 0}, 8);
    const auto chooseAt = [&](int command, double z, double x) {
        wxMouseEvent click(wxEVT_RIGHT_DOWN);
        click.SetPosition(frame.GetCanvas()->ToDev(z, x));
        frame.GetCanvas()->ProcessWindowEvent(click);  // notes the place; such a view has no menu
        // The command works on the object that was clicked last, which is set by hand here.
        uiCanvas::mspLastRightClickObject = frame.GetCanvas()->getLayer(2).getObject(2);
        Choose(frame, command);
        return polygon.GetShapeObject().GetVertices();
    };

    using P = ktPlanPoint;
    // The click is exactly on a corner, but a triangle must keep its three.
    EXPECT_EQ(chooseAt(kCmdRemoveVertex, 16, 6).size(), 3);
    // (9, 11) is (-3, 1) from the centre and nearest to the edge between the last vertex and the
    // first, so it goes to the front of the list.
    EXPECT_THAT(chooseAt(kCmdInsertVertex, 9, 11), ElementsAre(P(-3, 1), P(-4, -4), P(4, -4), P(0, 4)));
    EXPECT_THAT(chooseAt(kCmdInsertVertex, 12, 5), ElementsAre(P(-3, 1), P(-4, -4), P(0, -5), P(4, -4), P(0, 4)));
    // (15, 7) is (3, -3) from the centre, and the nearest vertex, (4, -4), goes.
    EXPECT_THAT(chooseAt(kCmdRemoveVertex, 15, 7), ElementsAre(P(-3, 1), P(-4, -4), P(0, -5), P(0, 4)));
}

TEST_F(StructureWindow, CanvasLayersFollowTheLayersOfTheDocument) {
    Edit(".objectlayers.duplicatelayer(1)");
    EXPECT_EQ(frame.GetCurrentObjectLayer(), 2);
    Edit(".addbox(2,20,5,2,2)");
    Edit(".objectlayers.layers[1].hide()");
    // Each layer of the document has two neighbouring canvas layers, between one at the bottom and
    // the instrument layer on top. Here the first pair is hidden and the second visible.
    EXPECT_EQ(Visibility(), "V--VVV");
    Choose(frame, kCmdSelectAll);
    // Select All leaves out the boxes on the hidden layer.
    EXPECT_THAT(ShownObjects(frame, true), ElementsAre(4));

    // The hidden pair moves up, and the fourth box, whose layer is now the lowest, comes first in
    // the list.
    Edit(".objectlayers.movelayer(1,2)");
    EXPECT_EQ(Visibility(), "VVV--V");
    EXPECT_THAT(ShownObjects(frame), ElementsAre(4, 1, 2, 3));
    Edit(".hideinstrumentlayer()");
    EXPECT_EQ(Visibility(), "VVV---");
    Edit(".showstructurelayer()");
    EXPECT_EQ(Visibility(), "------");
    Edit(".hidestructurelayer()");

    // Box 4 is taken out first, so the layer is empty when it goes. Only the hidden layer is left,
    // and the undo brings back the empty one without the box.
    Edit(".removeobject(4)");
    Edit(".objectlayers.removelayer(1)");
    EXPECT_EQ(Visibility(), "V---");
    EXPECT_EQ(frame.GetCurrentObjectLayer(), 1);
    Choose(frame, kCmdUndo);
    EXPECT_EQ(Visibility(), "VVV---");
    EXPECT_THAT(ShownObjects(frame), ElementsAre(1, 2, 3));
}

TEST_F(StructureWindow, APasteThatIsRefusedGivesAtMostFiveReasons) {
    // Makes seven boxes, more than the five reasons that may be listed.
    for (int i = 0; i < 4; ++i) Edit(".addbox(1,20,5,2,2)");
    Choose(frame, kCmdSelectAll);
    Choose(frame, kCmdCopy);
    Do("p.addsubnode(VqDevice,C)");
    ktEditorFrame& circuit = OpenWindow<ktEditorFrame>("p.findnode(C)");
    Choose(circuit, kCmdPaste);

    EXPECT_EQ(circuit.GetDevice()->GetNumObjects(), 0);
    ASSERT_THAT(boxes.texts, ElementsAre(testing::EndsWith("cannot be pasted into this device for other reasons.")));
    // Replace() returns how often the text was found, which is the number of reasons given in
    // full.
    EXPECT_EQ(
        ToWx(boxes.texts[0]).Replace("The shape on the clipboard cannot be pasted into this device because\n", ""), 5);
}

TEST_F(StructureWindow, ADependentWindowClosesWithItsParentAndWithItsDocument) {
    Do("n.device.addsubdevice(-1,1,-1,1); n.device.subdevices[1].addbox(1,0,0,1,1)");
    const auto open = [&] {
        frame.OpenDependentFrame(*frame.GetDevice()->GetSubDevices().front(),
                                 [&] { return new StructureFrame(&frame); });
        return wxWeakRef<ktEditorFrame>(frame.GetDependentFrames().back());
    };
    const wxWeakRef<ktEditorFrame> first = open();
    // Opening the same subdevice again must give the window that is already there.
    EXPECT_EQ(open(), first);
    EXPECT_THAT(ShownObjects(*first), ElementsAre(1));
    Edit(".objectlayers.layers[1].hide()");
    // A layer hidden in the parent's document disappears from the dependent window too.
    EXPECT_FALSE(first->GetCanvas()->IsLayerVisible(2));

    Edit(".removesubdevice(1)");
    EXPECT_TRUE(WaitFor([&] { return !first; }));
    Choose(frame, kCmdUndo);
    // The undo restores the subdevice but not its window, which has to be opened anew.
    const wxWeakRef<ktEditorFrame> second = open();
    frame.Close();
    // The closed window's object still exists at this moment, but it must already have let go of
    // the device.
    EXPECT_EQ(second->GetDevice(), nullptr);
}

}  // namespace
