// Reshaping with the mouse. Each gesture is one step of the history, whose replay gives what the drag has shown.

#include "common/geometry/vectors.h"
#include "editor/history/runstatement.h"
#include "editor/views/uiappshapeobject.h"
#include "structure/paths/fsarc.h"
#include "structurewindow.h"

namespace {

using Values = std::vector<std::pair<std::string, double>>;
using Outline = std::vector<PointT<double>>;

class ShapeGestures : public StructureWindow {
protected:
    // Tries points half a micrometre apart, from one corner of the bounds, until a click selects
    // the shape. A point counts only if it lies more than two pixels inside the outline. A strip
    // too thin for that would not be found, so the test of thin strips clicks on a known point
    // instead.
    void SelectAlone(const std::string& call) {
        uiAppPlacedObject& view = AddAlone(call);
        const RectT<double> bounds = view.getBoundingRect();
        for (double z = bounds.left; z < bounds.right && !view.IsSelected(); z += 0.5)
            for (double x = bounds.bottom; x < bounds.top && !view.IsSelected(); x += 0.5)
                if (Last().GetSignedDistance(Last().GetPlacement().ToObj({z, x})) > 2 * kPixel) user.Click({z, x});
        // A fatal assertion in a helper ends the helper and not the test that called it.
        ASSERT_TRUE(view.IsSelected()) << call;
    }

    // The keys are down before the press and up again after the release, so the next gesture
    // starts without them.
    void Drag(const Point& from, const Point& to, int modifiers = wxMOD_NONE) {
        user.Hold(modifiers);
        user.Drag(from, to);
        user.Hold(wxMOD_NONE);
    }

    /// As the tool that aligns by resizing does.
    void DragSide(int side, const Point& to) {
        uiAppPlacedObject& view = ViewOf(*Device().GetObjectAt(1));
        Point start, end;
        // The edge is read before the side moves, because the command needs to know where it was.
        // The statement is generated from the moved shape, and then the start is restored. The
        // batch lasts to the end of the function, so the statement takes effect on the restored
        // shape, and what the test sees comes from the command and not from the drag.
        view.GetSnapEdge(side, start, end);
        view.SaveDragStart();
        view.MoveSide(side, to);
        const ktStatementBatch step(frame.GetCommandManager());
        view.GenerateMoveSideCommand(side, start, end);
        view.RestoreDragStart();
        view.ForgetDragStart();
    }

    // One undo has to bring back the whole of the earlier record, so a gesture that made two steps
    // fails here, as does one that changed nothing. The redo leaves the gesture done, and checks
    // made after this call see the replayed shape.
    void ExpectOneStepFrom(const std::string& before) {
        const std::string after = Record();
        EXPECT_NE(after, before);
        frame.Undo();
        EXPECT_EQ(Record(), before);
        frame.Redo();
        EXPECT_EQ(Record(), after);
    }

    void ExpectValues(const Values& values) {
        for (const auto& [member, value] : values) EXPECT_NEAR(ValueOfFirst(member), value, 1e-5) << member;
    }

    Outline Vertices() const { return Device().GetObjectAt(1)->GetOutline(1); }
};

TEST_F(ShapeGestures, HandlesReshapePathsAndArcs) {
    // The path runs from (0, 0) to (10, 0), and is 2 wide at its start and 4 at its end.
    const char* taper = "addlinearpath(1,0,0,0,10,0,2,4,0,0)";
    // The arc turns about (0, 5) and ends at (5, 5). The negative radius of the next one puts the
    // centre at (0, -5) and the end at (5, -5).
    const char* bend = "addarc(1,0,0,0,5,90,2)";
    const char* rightBend = "addarc(1,0,0,0,-5,90,2)";
    const double r = M_SQRT1_2;
    // A dragged start leaves the end in place: from (2, 1) to (10, 0) is a length of 8 and an
    // offset of -1. Small offsets snap to 0 unless Control is held, and a width of 3.7 snaps to
    // the 4 of the other end. The end of an arc follows the direction of the pointer from the
    // centre, so (0, 9) gives 180 degrees at the old radius. With Alt it goes to the pointer
    // itself, and the radius changes. Lengths stop at five pixels, angles at 360 degrees.
    const struct {
        const char* shape;
        Point from, to;
        int keys;
        Values expected;
    } cases[] = {
        {taper, {0, 0}, {2, 1}, 0, {{"positionz", 2}, {"positionx", 1}, {"length", 8}, {"offset", -1}}},
        {taper, {10, 0}, {12, 0.25}, 0, {{"length", 12}, {"offset", 0}}},
        {taper, {10, 0}, {12, 0.25}, wxMOD_CONTROL, {{"length", 12}, {"offset", 0.25}}},
        {taper, {10, 0}, {-3, 0}, 0, {{"length", 5 * kPixel}}},
        {taper, {5, -1.5}, {5, -3}, 0, {{"width1", 4}, {"width2", 8}}},
        {taper, {0, 1}, {0, 1.85}, 0, {{"width1", 4}, {"width2", 4}}},
        {taper, {10, -2}, {10, -3}, 0, {{"width1", 2}, {"width2", 6}}},
        {taper, {10, 1}, {9, 1}, 0, {{"facet1angle", 0}, {"facet2angle", 45}}},
        {"addlinearpath(1,0,0,90,10,0,2,2,0,0)", {0, 0}, {1, 2}, 0, {{"positionz", 1}, {"length", 8}, {"offset", 1}}},
        {bend, {5, 5}, {0, 9}, 0, {{"arcangle", 180}, {"radius", 5}}},
        {bend, {5, 5}, {4, -4}, wxMOD_ALT, {{"arcangle", 90}, {"radius", -4}}},
        {rightBend, {5, -5}, {-1, 0}, 0, {{"arcangle", 5 * kPixel / 5 * 180 / M_PI}}},
        {"addarc(1,0,0,0,5,270,2)", {-5, 5}, {1, 0}, 0, {{"arcangle", 360}}},
        {bend, {0, 0}, {-5, 5}, 0, {{"positionz", -5}, {"positionx", 5}, {"arcangle", 180}}},
        {rightBend, {0, 0}, {3, -2}, 0, {{"positionz", 5 * r}, {"positionx", 5 * r - 5}, {"arcangle", 45}}},
        {"addarc(1,0,0,0,5,180,2)", {6, 5}, {7, 6}, 0, {{"pathwidth", 4}}},
        {"addarc(1,0,0,0,-3,180,2)", {2, -3}, {-4, -3}, 0, {{"pathwidth", 6}}},
        {"addarc(1,0,0,0,-3,180,2)", {3, -3}, {4, -3}, 0, {{"radius", -4}, {"positionx", 1}, {"positionz", 0}}},
        // Its edges are four pixels from the middle.
        {"addarc(1,0,0,0,5,180,0.4)", {5, 5}, {6, 5}, 0, {{"radius", 6}, {"pathwidth", 0.4}}},
    };
    for (const auto& [shape, from, to, keys, expected] : cases) {
        SCOPED_TRACE(testing::Message() << shape << " to " << to.x << ", " << to.y);
        SelectAlone(shape);
        const std::string before = Record();
        Drag(from, to, keys);
        // The values are read while the dragged result stands, and the history is tried
        // afterwards.
        ExpectValues(expected);
        ExpectOneStepFrom(before);
    }
}

TEST_F(ShapeGestures, AnArcPulledStraightKeepsItsEndThroughUndoAndRedo) {
    SelectAlone("addarc(1,0,0,0,5,90,2)");
    const std::string before = Record();
    // The point (10, 0) lies on the tangent at the start, where a circle through both would need
    // an infinite radius. The arc has to keep its end all the same.
    Drag({5, 5}, {10, 0}, wxMOD_ALT);
    ExpectOneStepFrom(before);
    // Undo and redo have run by now, so the end is that of the replayed arc. With a width of 2 the
    // strip reaches 1 to either side, and (9.9, 0.9) is just inside its last corner.
    const auto& arc = dynamic_cast<FsArc&>(Last());
    EXPECT_THAT(arc.GetPointAt(arc.arcAngle, 0), IsNear(Point(10, 0), 1e-5));
    EXPECT_TRUE(ViewOf(arc).Contains({9.9, 0.9}));
    EXPECT_FALSE(ViewOf(arc).Contains({10.1, 0}));
}

// The flat face cuts part of the ellipsoid away, so the rectangle around what remains is not that
// of the full sizes. The handles and the new sizes must go by that smaller rectangle.
TEST_F(ShapeGestures, ATurnedLensIsResizedByWhatIsSeenOfIt) {
    for (const char* lens :
         {"addtruncatedellipsoidzx(2,0,0,90,0,8,4,4,1)", "addtruncatedellipsoidy(2,0,0,30,0,8,4,4,1,1)"}) {
        SelectAlone(lens);
        const std::string before = Record();
        const RectT<double> rect = Last().GetBoundingRect();
        // The distance is measured in the object's own coordinates and then turned with it, so the
        // drag runs along the lens and not along z.
        const auto besideRightSide = [&](double distance) {
            return Last().GetPlacement().ToAbs({rect.right + distance, rect.getCentre().y});
        };
        Drag(besideRightSide(6 * kPixel), besideRightSide(6 * kPixel + 1));
        // The pointer moves by whole pixels, hence the wide tolerance. The other extent is not
        // touched and has to stay exact.
        EXPECT_NEAR(Last().GetExtentZ(), rect.Width() + 1, kPixel) << lens;
        EXPECT_NEAR(Last().GetExtentX(), rect.Height(), 1e-9) << lens;
        ExpectOneStepFrom(before);
    }
}

/// Its handles crowd together, and what the user means is its course.
TEST_F(ShapeGestures, AStripOfTwoPixelsIsNeitherWidenedNorTilted) {
    // A pixel is 0.05 here, so the edges are one pixel from the middle. The drag starts two pixels
    // from the middle, outside the strip, and still has to move the end.
    AddAlone("addlinearpath(1,0,0,0,10,0,0.1,0.1,0,0)");
    user.Click({3, 0});
    Drag({10, 2 * kPixel}, {12, 2 * kPixel});
    ExpectValues({{"length", 12}, {"width2", 0.1}, {"facet2angle", 0}});

    AddAlone("addarc(1,0,0,0,5,180,0.1)");
    // The half circle about (0, 5) ends at (0, 10), away from the handle in its middle at (5, 5)
    // that is dragged next.
    user.Click({0, 10});
    Drag({5 + 2 * kPixel, 5}, {6 + 2 * kPixel, 5});
    ExpectValues({{"radius", 6}, {"pathwidth", 0.1}});
}

TEST_F(ShapeGestures, VerticesAreMovedDuplicatedAndRemoved) {
    const char* square = "addpolygon(1,0,0,0, 2,2, 6,2, 6,6, 2,6)";
    // With Alt the old vertex stays and a new one goes to the side where the pointer is: (1, 4)
    // comes before (2, 2), and (4, 1) after it. Shift removes a vertex, except from a triangle,
    // where the drag moves it instead. In the last case the grip is 0.1 off the corner, and that
    // distance is kept out of the result, which is (8, 7) and not (8.1, 7.1).
    const struct {
        const char* shape;
        Point from, to;
        int keys;
        Outline expected;
    } cases[] = {
        {square, {6, 6}, {8, 7}, 0, {{2, 2}, {6, 2}, {8, 7}, {2, 6}}},
        // The end of the drag would cross two sides, so its middle holds.
        {square, {6, 6}, {0, 4}, 0, {{2, 2}, {6, 2}, {3, 5}, {2, 6}}},
        {square, {2, 2}, {1, 4}, wxMOD_ALT, {{1, 4}, {2, 2}, {6, 2}, {6, 6}, {2, 6}}},
        {square, {2, 2}, {4, 1}, wxMOD_ALT, {{2, 2}, {4, 1}, {6, 2}, {6, 6}, {2, 6}}},
        {square, {6, 2}, {6, 2}, wxMOD_SHIFT, {{2, 2}, {6, 6}, {2, 6}}},
        {"addpolygon(1,0,0,0, 2,2, 6,2, 2,6)", {6, 2}, {8, 2}, wxMOD_SHIFT, {{2, 2}, {8, 2}, {2, 6}}},
        {square, {0, 0}, {1, -1}, 0, {{1, 3}, {5, 3}, {5, 7}, {1, 7}}},                         // the origin
        {"addpolygon(1,0,0,0, 0,0, 4,0, 4,4)", {0, 0}, {-2, 0}, 0, {{-2, 0}, {4, 0}, {4, 4}}},  // a vertex over it
        // Two pixels beside the corner, where the handle that scales the shape is within reach as well.
        {square, {6.1, 6.1}, {8.1, 7.1}, 0, {{2, 2}, {6, 2}, {8, 7}, {2, 6}}},
    };
    for (const auto& [shape, from, to, keys, expected] : cases) {
        SCOPED_TRACE(testing::Message() << "to " << to.x << ", " << to.y);
        SelectAlone(shape);
        const std::string before = Record();
        Drag(from, to, keys);
        ExpectOneStepFrom(before);
        // Stops the test if the numbers differ, because the loop reads both outlines by the same
        // index.
        ASSERT_EQ(Vertices().size(), expected.size());
        for (std::size_t i = 0; i < expected.size(); ++i) EXPECT_THAT(Vertices()[i], IsNear(expected[i], 1e-9));
    }
}

TEST_F(ShapeGestures, ACancelledVertexDragKeepsVerticesAndExpressions) {
    SelectAlone("addpolygon(1,0,0,0, 2,2, 6,2, 6,6, 2,6)");
    // The formula gives 6, the value the vertex had, so the handle is still at (6, 2). A drag that
    // was given up must not leave the plain number in its place.
    Edit("objects[1].setvertex(2,\"2*3\",2)");
    const std::string before = Record();
    for (const int keys : {wxMOD_NONE, wxMOD_ALT, wxMOD_SHIFT}) {
        user.Hold(keys);
        user.Press({6, 2});
        user.MoveTo({7, 3});
        // The object itself changes while the button is down, so the comparison after Escape is
        // about a real restoration.
        EXPECT_NE(Record(), before);
        // Escape comes before the release, and the release must not bring the change back.
        user.Type(WXK_ESCAPE);
        user.Release();
        EXPECT_EQ(Record(), before) << keys;
    }
}

TEST_F(ShapeGestures, ClicksOnATinySelectedShapeChangeNothing) {
    uiAppPlacedObject& view = AddAlone("addrectangle(1,0,0,0,1,1)");
    // A snap of 7 would show a click that was taken for a drag, since the position 50, for
    // example, is not a multiple of 7.
    Edit("setsnap(1,7,7)");
    // At a tenth of a pixel per micrometre the rectangle is smaller than a pixel, and the points
    // below, up to 60 away, are within a few pixels of it, where its handles crowd.
    user.ShowFrom({-2000, -2000}, 0.1);
    const std::string before = Record();
    user.Click({0, 0});
    ASSERT_TRUE(view.IsSelected());
    for (const Point& point : {Point(0, 0), Point(50, 50), Point(60, 0)}) {
        user.Click(point);
        EXPECT_EQ(Record(), before);
        user.DoubleClick(point);
        EXPECT_EQ(Record(), before);
    }
}

TEST_F(ShapeGestures, SidesFollowThePointerOrLieOnAnEdge) {
    // A long side of the neighbour runs from (12, -2) to (8, 2), on the line z + x = 10.
    const char* neighbour = "addpolygon(1,0,0,0, 12,-2, 14,6, 8,2)";
    const char* triangle = "addrighttriangle(1,0,0,0,4,2)";
    // The third case shows a side that turns to lie on an edge. The right angle stays at (5, -4),
    // the pointer is near the line z + x = 10, and legs of 9 put the long side from (14, -4) to
    // (5, 5), both on that line. Without an edge nearby the triangle keeps its proportions: legs
    // of 6 and 3 let the long side pass through (2, 2).
    const struct {
        const char* shape;
        int side;
        Point to;
        Values expected;
    } cases[] = {
        {"addrectangle(1,0,0,0,4,2)", 3, {1, 3}, {{"sizex", 4}, {"positionx", 1}, {"sizez", 4}}},
        {triangle, 2, {2, 2}, {{"sizez", 6}, {"sizex", 3}}},
        {"addrighttriangle(1,5,-4,0,4,2)", 2, {9.4, 0.4}, {{"sizez", 9}, {"sizex", 9}}},
        {triangle, 3, {2, 0.472136}, {{"sizez", 2}, {"sizex", 1}, {"positionz", 2}}},
        {"addlinearpath(1,0,0,0,5,0,1,1,0,0)", 2, {9.9, -0.1}, {{"length", 10}, {"offset", 0}, {"facet2angle", 45}}},
        {"addlinearpath(1,0,0,0,5,0,1,1,0,0)", 1, {1, 1}, {{"length", 4}, {"offset", -1}, {"facet1angle", 0}}},
        {"addarc(1,0,0,0,3,90,1)", 1, {-3, 3}, {{"positionz", -3}, {"positionx", 3}, {"arcangle", 180}}},
    };
    for (const auto& [shape, side, to, expected] : cases) {
        SCOPED_TRACE(testing::Message() << shape << " side " << side);
        AddAlone(shape);
        // The neighbour comes second, so the shape remains object 1, which DragSide and
        // ExpectValues work on.
        Edit(neighbour);
        const std::string before = Record();
        DragSide(side, to);
        ExpectValues(expected);
        ExpectOneStepFrom(before);
    }
}

TEST_F(ShapeGestures, AReferenceTurnsAboutTheCentreOfItsContent) {
    // The rectangle is centred at (3, 0) in the sub-device, and the reference at (1, 1) shows it
    // at (4, 1). A quarter turn about that centre takes the distance (3, 0) to (0, 3), so the
    // position of the reference must become (4, -2).
    Edit("addsubfsdevice(-5,5,-5,5); c.device.subfsdevices[1].addrectangle(1,3,0,0,2,1)");
    uiAppPlacedObject& view = AddAlone("addfsdeviceref(1,1,1)");
    view.Rotate(90);
    view.GenerateRotateCommand(0);
    frame.Undo();
    frame.Redo();
    EXPECT_THAT(ViewOf(Last()).getRotationCentre(), IsNear(Point(4, 1), 1e-9));
    EXPECT_THAT(Last().GetPosition(), IsNear(Point(4, -2), 1e-9));
}

// No window of the program has this view, but a new class can be given it.

class NewKindOfShape : public ktAppPlacedShapeObject {
    KT_DECLARE_CLASS(NewKindOfShape)
};
class NewKindOfPolygon : public ktEditablePolygon {
    KT_DECLARE_CLASS(NewKindOfPolygon)
};
// The classes are registered under their names, by which the test inserts them.
KT_IMPLEMENT_CLASS(NewKindOfShape, ktAppPlacedShapeObject)
KT_IMPLEMENT_CLASS(NewKindOfPolygon, ktEditablePolygon)

TEST_F(ShapeGestures, ACoreShapeIsReshapedThroughItsOwnView) {
    // Does by hand what the canvas does in a drag: save the start, run the gesture, restore,
    // forget.
    const auto reshape = [this](const char* className, const std::function<void(uiAppShapeObject&)>& gesture) {
        Edit(std::string("insertobjectbyclass(") + className + ")");
        const std::string before = Record();
        {
            uiAppShapeObject view;
            view.setPrjObject(&Last());
            view.SetCommandManager(frame.GetCommandManager());
            view.SetCanvas(&Canvas());
            // Declared after the view, the batch ends before it, so the statements take effect
            // while the view still exists.
            const ktStatementBatch step(frame.GetCommandManager());
            view.SaveDragStart();
            gesture(view);
            view.RestoreDragStart();
            view.ForgetDragStart();
        }
        // Stands after the block, because the step is complete only when the batch has ended.
        ExpectOneStepFrom(before);
    };
    // The right side goes from 0.5 to 2.5 and the left one stays at -0.5. The width is then 3, the
    // centre (1, 0), and the corner (1.5, 0.5) as counted from that centre.
    reshape("NewKindOfShape", [](uiAppShapeObject& square) {  // of 1 um
        Point start, end;
        square.GetSnapEdge(2, start, end);
        square.MoveSide(2, {2.5, 0});
        square.GenerateMoveSideCommand(2, start, end);
    });
    EXPECT_THAT(Last().GetPosition(), IsNear(Point(1, 0), 1e-9));
    EXPECT_THAT(Last().GetCorner(3), IsNear(Point(1.5, 0.5), 1e-9));

    Point target;
    // The target lies on the line from the origin through the first handle. It is known only once
    // the view has its handles, so it is handed out by reference for the check below.
    reshape("NewKindOfPolygon", [&](uiAppShapeObject& polygon) {
        target = ktGetPointAlong({}, polygon.GetEditHandles().at(0), 2);
        polygon.OnStartEditHandleDrag(1, false, false);
        polygon.MoveEditHandle(1, target, false, false);
        polygon.GenerateEditHandleCommand(1);
    });
    EXPECT_THAT(Last().GetVertex(1), IsNear(target, 1e-9));
}

// There is no command manager here, so the view has to write to the polygon itself.
TEST_F(ShapeGestures, AnEditablePolygonIsChangedDirectly) {
    ktEditablePolygon polygon;
    uiEditablePolygon view;
    view.setPrjObject(&polygon);
    const Outline before = view.GetEditHandles();
    view.OnStartMove();
    view.Move({5, 5});
    // A move is counted from its start, so this shift replaces the one of (5, 5) and does not add
    // to it.
    view.Move({1, 2});
    view.OnStartEditHandleDrag(2, false, false);
    view.MoveEditHandle(2, ktGetPointAlong(before[1], {1.1, 2}, 1), false, false);
    view.GenerateEditHandleCommand(2);
    // The move goes into the vertices and leaves the position at the origin.
    EXPECT_EQ(polygon.GetPosition(), Point());
    EXPECT_THAT(polygon.GetVertex(1), IsNear(ktGetPointAlong(before[0], {1, 2}, 1), 1e-9));
    EXPECT_THAT(polygon.GetVertex(2), IsNear(ktGetPointAlong(before[1], {1.1, 2}, 1), 1e-9));
}

}  // namespace
