/*
 * Checks how layers keep their objects: who deletes them, which references are cleared when they
 * go, how they are selected and found, and how an ordered layer lines them up. The tests put boxes
 * into the fixture's canvas, change them through the box, the layer or the canvas, and then ask
 * one of the others whether it has noticed. Layers, objects and lists count from 1.
 */
#include "canvasfixture.h"

namespace {

using LayerTest = CanvasFixture;

TEST(RectangleTest, MovesResizesAndMeetsBands) {
    UICRectangle rectangle(nullptr, {0, 10, 4, 2});
    // Move takes the new place of the lower left corner, not a distance: (0, 2) goes to (1, 1),
    // and the size of 4 by 8 gives top 9 and right 5.
    rectangle.Move({1, 1});
    EXPECT_TRUE(IsNear(rectangle.getInvalidateRect(), {1, 9, 5, 1}));
    rectangle.Resize(3, 4, {1, 1});
    EXPECT_TRUE(IsNear(rectangle.getBoundingRect(), {1, 5, 4, 1}));
    // The diagonal of 3 by 4, so the value is the diameter of the circle and not its radius.
    EXPECT_DOUBLE_EQ(rectangle.getBoundingCircle(), 5);

    // Bounds that coincide still count as contained.
    EXPECT_TRUE(rectangle.ContainedBy({1, 5, 4, 1}));
    EXPECT_FALSE(rectangle.ContainedBy({2, 5, 4, 1}));
    // A band wholly within the rectangle meets none of its edges and counts as outside, whereas
    // the next one shares just the corner (4, 5) and does not.
    EXPECT_TRUE(rectangle.IsOutsideOf({2, 3, 3, 2}));
    EXPECT_FALSE(rectangle.IsOutsideOf({4, 9, 9, 5}));
    EXPECT_TRUE(ktCreateDynamicObject("uiBackgroundObject")->IsKindOf("UICObject"));
}

TEST_F(LayerTest, DeletesOnlyWhatItOwns) {
    Box lent({0, 1, 1, 0});
    canvas->AddObject(&lent, 1, false);
    // The weak reference turns null when the box is deleted, which is how the test sees a
    // deletion.
    const wxWeakRef<Box> removed = Add({0, 1, 1, 0});
    // Until DetachObject returns it, the box has two owners on paper; from then on the unique
    // pointer alone deletes it.
    const std::unique_ptr<Box> detached(Add({0, 1, 1, 0}));
    const wxWeakRef<Box> cleared = Add({0, 1, 1, 0});

    EXPECT_TRUE(Layer().RemoveObject(removed));
    EXPECT_FALSE(removed);
    EXPECT_TRUE(Layer().DetachObject(detached.get()));
    EXPECT_FALSE(detached->IsOwned());
    EXPECT_FALSE(Layer().RemoveObject(detached.get()));

    // Puts the box back at place 1 without ownership. OnAdd is not called again, so the count
    // stays at 1 from the first Add.
    Layer().ReinsertObject(detached.get(), 1, false);
    EXPECT_EQ(Layer().getObject(1), detached.get());
    EXPECT_EQ(detached->timesAdded, 1);

    // Deletes the one box still owned and merely lets go of the lent and the reinserted one.
    Layer().ClearObjects();
    EXPECT_FALSE(cleared);
    EXPECT_FALSE(Layer().Holds(&lent));
}

TEST_F(LayerTest, NothingRefersToAnObjectThatIsGone) {
    const std::function<void(Box*)> ways[] = {
        [&](Box* box) { canvas->RemoveObject(box); },
        [&](Box*) { canvas->DeleteSelection(); },
        [&](Box*) { Layer(2).ClearObjects(); },
        [&](Box*) { canvas->RemoveLayer(2); },
        [&](Box* box) { delete box; },
    };
    UICObjectEditor tool, shapeEditor;
    Layer().setLayerEditor(&tool);
    canvas->AssociateEditor(&shapeEditor, UICRectangle::getStaticClassInfo());
    for (const auto& remove : ways) {
        SCOPED_TRACE(&remove - ways);
        // One of the ways removes the whole layer, so the next round has to make it anew.
        if (canvas->getNumLayers() < 2) canvas->AddLayer(uiLayer::kDefaultFlags);
        Box* box = Add({10, 20, 20, 10}, 2);
        canvas->setSelectionList({box});
        // The box lives in layer 2, but layer 1 and its editor refer to it, so clearing up within
        // the box's own layer would not be enough.
        Layer().setActiveObject(box);
        tool.setEditee(box);
        ASSERT_EQ(shapeEditor.getEditee(), box);

        remove(box);
        EXPECT_FALSE(canvas->getSelectionFocus() || Layer().getActiveObject());
        EXPECT_FALSE(tool.getEditee() || shapeEditor.getEditee());
        EXPECT_EQ(canvas->GetNumPartSelectedObjects(), 0);
        EXPECT_FALSE(ObjectAt({15, 15}));
        // Painting right away would come upon a reference that was left behind.
        canvas->RefreshNow();
    }
}

TEST_F(LayerTest, ADeletedEditorIsNoLongerInstalled) {
    auto tool = std::make_unique<UICObjectEditor>();
    Layer().setLayerEditor(tool.get());
    tool.reset();
    ClickAt(At(50, 50));
    EXPECT_FALSE(Layer().getLayerEditor());
}

TEST_F(LayerTest, SelectsWholeObjectsAndParts) {
    Box* first = Add({0, 10, 10, 0});
    Box* locked = Add({20, 10, 30, 0});
    Box* last = Add({40, 10, 50, 0});
    locked->canSelect = false;
    Layer().SelectAll();
    List<uiObjRef> references;
    canvas->getSelectionList(references);
    ASSERT_EQ(references.size(), 2);
    // The second entry of the list is the third object of the layer, because the locked one was
    // passed over.
    EXPECT_EQ(references[2].object, last);
    EXPECT_EQ(references[2].index, 3);

    locked->partSelected = true;
    // The flag was set directly, so the change has to be reported before the layer's counts can
    // include it.
    locked->ReportChange();
    canvas->RemoveObject(first);
    EXPECT_EQ(Layer().GetNumSelectedObjects(), 1);
    List<UICObject*> objects;
    List<uiLayer*> layers;
    Layer().GetPartSelectionList(objects, &layers);
    // The locked box with its selected part and the wholly selected last one; the list follows the
    // order in the layer.
    ASSERT_EQ(layers.size(), 2);
    EXPECT_EQ(objects[1], locked);

    Layer().UnselectAll();
    EXPECT_EQ(Layer().GetNumPartSelectedObjects(), 0);
}

TEST_F(LayerTest, FindsAnObjectWhereItHasMovedTo) {
    const std::function<void(Box&)> announcements[] = {
        [&](Box& box) { box.ReportChange(); },
        [&](Box&) {
            canvas->InvalidateRect({10, 20, 20, 10});
        },
        [&](Box&) { canvas->Refresh(); },
        [&](Box&) { canvas->RefreshNow(true); },
        [&](Box&) {
            canvas->setZoomRect({0, 90, 90, 0});
        },
    };
    for (const auto& announce : announcements) {
        SCOPED_TRACE(&announce - announcements);
        Box* box = Add({10, 20, 20, 10});
        // This lookup lets the canvas learn the old place first, so that stale knowledge would
        // show after the move.
        ASSERT_EQ(ObjectAt({15, 15}), box);
        // Written past all methods, so the canvas can learn of it only from the announcement. The
        // second one names merely the old place, and that must do.
        box->rect = {70, 80, 80, 70};
        announce(*box);
        EXPECT_EQ(ObjectAt({75, 75}), box);
        canvas->RemoveObject(box);
        canvas->RefreshNow();
    }
}

TEST_F(LayerTest, DistantObjectsAreNotAskedWhileAnotherIsDragged) {
    Box* dragged = Add({10, 20, 20, 10});
    Box* distant = Add({80, 90, 90, 80});
    canvas->RefreshNow(true);
    canvas->Update();
    // Pending painting was finished by Update, so from here on the count holds questions caused by
    // the drag alone.
    distant->questions = 0;

    dragged->Select();
    // The old place is reported before the move and the new one after it, as both need painting.
    canvas->InvalidateRect(dragged->rect);
    dragged->Move({30, 30});
    canvas->InvalidateRect(dragged->rect);
    canvas->RefreshNow();
    EXPECT_EQ(ObjectAt({35, 35}), dragged);
    EXPECT_EQ(canvas->GetNumPartSelectedObjects(), 1);
    EXPECT_EQ(distant->questions, 0);
}

TEST_F(LayerTest, AnOrderedLayerPlacesEachObjectBeyondTheLast) {
    Layer().setXOrdered(true);
    EXPECT_TRUE(IsNear(Add({5, 10, 15, 0})->rect, {5, 10, 15, 0}));
    // Keeps its size of 3 by 10 and its height, but its left edge moves from 1 to 15, where the
    // first box ends. The move command starts from the old lower left corner (1, 2).
    const Box* right = Add({1, 12, 4, 2});
    EXPECT_TRUE(IsNear(right->rect, {15, 12, 18, 2}));
    EXPECT_EQ(right->movedFrom, Point(1, 2));

    Layer().setYOrdered(true);
    // Ordering by y takes the place of ordering by x: the bottom goes to 12, the top of the last
    // box, and x stays as given.
    EXPECT_TRUE(IsNear(Add({1, 5, 4, 0})->rect, {1, 17, 4, 12}));
    Layer().setYOrdered(false);
    // With the ordering switched off a box stays where it is put, although IsYOrdered goes on
    // answering true.
    EXPECT_TRUE(IsNear(Add({1, 5, 4, 0})->rect, {1, 5, 4, 0}));
    EXPECT_TRUE(Layer().IsYOrdered());
}

TEST_F(LayerTest, TellsWhereAClickFallsAmongOrderedObjects) {
    Add({20, 10, 40, 0});
    EXPECT_EQ(Layer().getSelectedObjClickPosn(At(30, 5)), uiLayer::kNoClickPosn);
    Layer().setXOrdered(true);
    // Lined up behind the first box, this one spans 40 to 80.
    Add({0, 10, 40, 0});
    // The whole part counts the boxes passed and the fraction is the way through the next: x = 50
    // lies a quarter into the second box, giving 1.25. The clicks at y = 50 are above the boxes,
    // so x alone matters.
    for (const auto& [x, position] : {std::pair(5, 0.0), {30, 0.5}, {50, 1.25}, {90, 2.0}})
        EXPECT_NEAR(Layer().getSelectedObjClickPosn(At(x, 50)), position, 0.01) << x;
}

TEST_F(LayerTest, OrderedCursorsSurviveRemovalAndUnselecting) {
    Layer().setXOrdered(true);
    for (int i = 0; i < 4; ++i) Add({0, 10, 10, 0});
    // Cursors stand between objects: from 2 to 5 they enclose the third and fourth, and the 5
    // beyond the end does no harm.
    Layer().SetObjListCursors(2, 5);
    EXPECT_EQ(Layer().GetNumSelectedObjects(), 2);

    canvas->DeleteSelection();
    // Two boxes are left, so the next object would become the third.
    EXPECT_EQ(Layer().getInsertPosn(), 3);
    Layer().SetObjListCursors(0, 2);
    canvas->UnselectAll();
    // Equal cursors enclose nothing, and the range selected before must not come back.
    Layer().SetObjListCursors(1, 1);
    EXPECT_EQ(Layer().GetNumSelectedObjects(), 0);
}

}  // namespace
