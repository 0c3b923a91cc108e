// What the plan shows, in which order, and what a click on it finds.

#include <wx/dcmemory.h>
#include <wx/menu.h>
#include <wx/weakref.h>

#include <random>

#include "structurewindow.h"
#include "support/sheetuser.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uilayer.h"

namespace {

class StructurePlan : public StructureWindow {
protected:
    /// What the view draws, in its own layer and in all the others, on white.
    wxImage PictureOf(UICObject& view) const {
        wxBitmap bitmap(Canvas().GetClientSize(), 24);
        wxMemoryDC dc(bitmap);
        dc.SetBackground(*wxWHITE_BRUSH);
        dc.Clear();
        ktMatrixStack stack;
        const RectT<double> all = Canvas().getVisibleRect();
        uiDrawOptions options(Canvas().getRectTransform(), nullptr, &dc, Canvas(), all, stack);
        view.Draw(options);
        // The view's own layer is drawn by the call above. The loop adds what it puts into the
        // object layers and the one after them.
        for (int layer = 1; layer <= frame.GetCanvasLayerAfterObjectLayers(); ++layer) view.DrawLayer(options, layer);
        // A bitmap must be taken out of its device context before it is converted.
        dc.SelectObject(wxNullBitmap);
        return bitmap.ConvertToImage();
    }

    // Gives the view that a click would find in the visible layers, or null where there is none.
    UICObject* FindAt(const Point& point) const {
        uiObjRef found;
        Canvas().FindObject(found, point, uiCanvas::kAllLayers, uiLayer::kColour | uiLayer::kVisible);
        return found.object;
    }

    /// Pixels next to the outline are not judged.
    void ExpectPaintedWhereHit(UICObject& view, int leastPixelsHit = 30) const {
        const wxImage picture = PictureOf(view);
        int hits = 0, wrong = 0;
        for (int x = 60; x < 400; x += 7) {
            for (int y = 60; y < 340; y += 7) {
                const auto isHit = [&](int dx, int dy) { return FindAt(Canvas().ToUsr(wxPoint(x + dx, y + dy))); };
                const bool hit = isHit(0, 0);
                // The background is pure white, so a pixel counts as painted as soon as its
                // colours sum to less than 765.
                const bool painted = picture.GetRed(x, y) + picture.GetGreen(x, y) + picture.GetBlue(x, y) < 3 * 255;
                hits += hit;
                if (hit == painted) continue;
                bool nearOutline = false;
                // A disagreement is forgiven if a pixel up to three away in either direction gives
                // the other hit result, since the outline then runs between the two.
                for (int dx = -3; dx <= 3; ++dx)
                    for (int dy = -3; dy <= 3; ++dy) nearOutline |= static_cast<bool>(isHit(dx, dy)) != hit;
                wrong += !nearOutline;
            }
        }
        EXPECT_EQ(wrong, 0);
        // An empty picture without hits would agree everywhere, so a least number of hits is asked
        // for.
        EXPECT_GT(hits, leastPixelsHit);
    }

    std::vector<int> ObjectsIn(int objectLayer, bool negative) const {
        std::vector<int> numbers;
        // The order is that of the views in the canvas layer, and the numbers are those of their
        // objects in the device. An ascending list therefore means that both orders agree.
        for (const UICObject* view : Canvas().getLayer(frame.GetCanvasLayer(objectLayer, negative)).getObjects())
            numbers.push_back(Device().GetObjectIndex(static_cast<ktAppObject*>(view->getPrjObject())));
        return numbers;
    }
};

TEST_F(StructurePlan, EveryShapeIsPaintedWhereItIsHit) {
    std::mt19937 random(26);
    std::uniform_real_distribution<double> place(0, 3), angle(0, 360);
    for (const char* shape : kOneOfEachShape) {
        SCOPED_TRACE(shape);
        uiAppPlacedObject& view = AddAlone(shape);
        for (int trial = 0; trial < 2; ++trial) {
            // The first trial is not turned, because the angle is multiplied by 0. The second has
            // a random angle.
            Last().SetPosition(place(random), place(random), trial * angle(random));
            ExpectPaintedWhereHit(view);
        }
    }
}

TEST_F(StructurePlan, AHugeArcIsTrueAtANanometreAPixel) {
    uiAppPlacedObject& view = AddAlone("addarc(1,0,0,0,1000,90,0.1)");
    // The window shows the arc at 0.7 rad from its start, with that point 250 pixels from the left
    // and 200 from the bottom. The strip is 100 pixels wide there. Chords of one degree would miss
    // the circle by about 38 pixels, so a coarse polygon would fail.
    user.ShowFrom({1000 * std::sin(0.7) - 0.25, 1000 * (1 - std::cos(0.7)) - 0.2}, 1000);
    ExpectPaintedWhereHit(view, 300);
}

TEST_F(StructurePlan, NestedArraysFollowTheirSubDeviceAndItsLayers) {
    const std::string outer = "c.device.subfsdevices[1].", inner = outer + "subfsdevices[1].";
    Edit("addsubfsdevice(-5,5,-5,5)");
    Do(outer + "addsubfsdevice(-5,5,-5,5);" + inner + "addrectangle(1,1,0,0,2,1);" + outer + "addfsdeviceref(0,1,1)");
    uiAppPlacedObject& view = AddAlone("addfsdeviceref(-2,0,1)");
    Edit("objects[1].setaxisspacing(3,3); c.device.objects[1].setaxisnumobjects(3,2)");
    // The rectangle is at (1, 1) in the outer sub-device and at (-1, 1) in the first copy. Three
    // copies by two, 3 apart, put the last one (6, 3) further, at (5, 4).
    EXPECT_EQ(FindAt({5, 4}), &view);

    // In the last copy the cuboid is at (5, 2.5), below the rectangle and not touching it, so each
    // point tests one layer.
    Do(inner + "addcuboid(2,1,-1.5,0,0,1,1,1)");
    EXPECT_EQ(FindAt({5, 2.5}), &view);
    Edit("objectlayers.layers[2].hide()");
    EXPECT_EQ(FindAt({5, 2.5}), nullptr);
    // Edit puts the device in front of the first statement only, so the second one names it in
    // full.
    Edit("objectlayers.layers[2].show(); c.device.objectlayers.movelayer(2,1)");
    Do(inner + "removeobject(1)");
    EXPECT_EQ(FindAt({5, 4}), nullptr);
    Edit("objects[1].setangle(20)");
    ExpectPaintedWhereHit(view);
}

TEST_F(StructurePlan, AShapeFollowsItsSignAndItsLayerAndKeepsItsPlaceInTheOrder) {
    using testing::ElementsAre;
    Edit("objectlayers.addmasklayer()");
    for (int i = 0; i < 3; ++i) Edit("addrectangle(1,0,0,0,2,2)");
    user.Click({0, 0});
    // The signs change in the order 3, 1, 2. A view that was merely appended to its new layer
    // would give that order in the list below.
    Edit("objects[3].negative=1; c.device.objects[1].negative=1; c.device.objects[2].negative=1");
    EXPECT_THAT(ObjectsIn(1, true), ElementsAre(1, 2, 3));
    // The click had selected a shape, and the selection must not survive the change of layer.
    EXPECT_EQ(Canvas().GetNumSelectedObjects(), 0);

    Edit("objectlayers.movelayer(1,3)");
    EXPECT_THAT(ObjectsIn(3, true), ElementsAre(1, 2, 3));
    Edit("objects[2].setobjectlayerindex(2); c.device.objects[3].negative=0");
    EXPECT_THAT(ObjectsIn(2, true), ElementsAre(2));
    EXPECT_THAT(ObjectsIn(3, false), ElementsAre(3));
    // The three lie over one another. Object 1, negative and in layer 3, is found before the
    // positive object 3 of the same layer and before object 2 of layer 2.
    EXPECT_EQ(FindAt({0, 0})->getPrjObject(), Device().GetObjectAt(1));
}

TEST_F(StructurePlan, TheOrderCommandsMoveTheSelectedShape) {
    for (const int z : {0, 3, 6, 9}) Edit(ktFormat("addrectangle(1,%d,0,0,2,2)", z).Str());
    user.Click({3, 0});
    const ktAppObject* shape = Device().GetObjectAt(2);
    // The commands build on one another: the shape goes from 2 to 3, to 1, to 4 and back to 3. The
    // pointer identifies it while its number changes.
    for (const auto& [command, index] : {std::pair(kCmdBringForward, 3), std::pair(kCmdSendToBack, 1),
                                         std::pair(kCmdBringToFront, 4), std::pair(kCmdSendBackward, 3)}) {
        Choose(command);
        EXPECT_EQ(Device().GetObjectIndex(shape), index) << command;
        EXPECT_THAT(ObjectsIn(1, false), testing::ElementsAre(1, 2, 3, 4));
    }
}

TEST_F(StructurePlan, ARightClickMenuOutlivesTheViewThatItsCommandMayDelete) {
    // The weak reference becomes null when the menu is destroyed, so it shows whether the menu
    // went with its view.
    const wxWeakRef<wxMenu> menu(AddAlone("addrectangle(1,0,0,0,2,2)").GetRightClickMenu({0, 0}));
    Edit("removeobject(1)");
    EXPECT_TRUE(menu);
}

TEST_F(StructurePlan, ASubDeviceOpensByDoubleClickAndOutlastsUndo) {
    Edit("addsubfsdevice(-5,5,-5,5); c.device.subfsdevices[1].addrectangle(1,0,0,0,2,2)");
    AddAlone("addfsdeviceref(4,0,1)");
    user.DoubleClick({4, 0});
    ASSERT_EQ(frame.GetDependentFrames().size(), 1u);
    ktEditorFrame& inner = *frame.GetDependentFrames().front();
    // The mouse of the inner window is used only once that window is active.
    ASSERT_TRUE(WaitFor([&] { return inner.IsActive(); }));

    CanvasUser innerUser(*inner.GetCanvas());
    innerUser.ShowFrom({-5, -5}, 20);
    // Moves the rectangle by 3 in the sub-device. The reference at (4, 0) in the outer plan must
    // then show it at (4, 3), until the inner undo.
    innerUser.Drag({0, 0}, {0, 3});
    EXPECT_NE(FindAt({4, 3}), nullptr);
    inner.Undo();
    EXPECT_EQ(FindAt({4, 3}), nullptr);
    // The undo must not replace the sub-device by another object, since the open window refers to
    // it.
    EXPECT_EQ(inner.GetDevice(), Device().GetSubDevice(Device().getClassInfo(), 1));
}

TEST_F(StructurePlan, EveryShapeAndAReferenceOpenTheirSheetsAndTakeWhatIsEntered) {
    Edit("addsubfsdevice(-5,5,-5,5)");
    std::vector<std::string> objects(std::begin(kOneOfEachShape), std::end(kOneOfEachShape));
    objects.push_back("addfsdeviceref(0,0,1)");
    for (const std::string& object : objects) {
        uiAppPlacedObject& view = AddAlone(object);
        // Set up before the sheet opens, as it acts on the next one to appear.
        InNextSheet typist([](SheetUser& sheet) { sheet.Enter("Angle", "30"); });
        view.Select();
        view.OnEditSelectedPartsProperties();
        EXPECT_EQ(view.getAngle(), 30) << object;
    }
}

}  // namespace
