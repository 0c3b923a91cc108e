// What the views of bodies and references show along a section.

#include <random>

#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "editor/placed/ktsection.h"
#include "editor/views/uideviceref.h"
#include "structure/shapeviews/uifsshape.h"
#include "structurewindow.h"

namespace {

using Outline = std::vector<PointT<double>>;

// The shoelace sum: the cross products of successive corners add up to twice the area, and the
// modulo joins the last corner to the first. The result is signed, so the positive areas expected
// below also fix the direction of the outline. An empty outline gives 0.
double AreaOf(const Outline& outline) {
    double twice = 0;
    for (std::size_t i = 0; i < outline.size(); ++i) twice += ktCross(outline[i], outline[(i + 1) % outline.size()]);
    return twice / 2;
}

// A winding number that is not zero means inside, whichever way the outline runs.
bool Encloses(const Outline& outline, const PointT<double>& point) {
    int winding = 0;
    for (std::size_t i = 0; i < outline.size(); ++i)
        winding += ktGetWindingOfEdge(point, outline[i], outline[(i + 1) % outline.size()]);
    return winding != 0;
}

class BodyCuts : public StructureWindow {
protected:
    /// Through a point, in a direction [degrees from z].
    void LayCut(const Point& origin, double direction) { section.SetPosition(origin.x, origin.y, direction - 90); }

    /// A view of the last object as a section's window has it.
    template <class View = uiAppPlacedObject>
    std::unique_ptr<View> NewViewAlongCut() {
        auto view = ktDowncast<View>(frame.CreateUiObject(Last()));
        // The view refers to the fixture's own section, so a later LayCut moves the cut of a view
        // that exists already. The test with random cuts relies on this.
        view->SetSection(&section);
        view->SetCanvas(&Canvas());
        view->SetEditorFrame(&frame);
        view->CreateChildViews();
        return view;
    }

    ktGenericSection section;
    ktMatrixStack stack;
};

TEST_F(BodyCuts, HaveTheAreasThatGeometryGives) {
    // The areas follow from the sizes. The first cylinder lies along z, 4 long and 2 across, so a
    // cut at 45 degrees is an ellipse with half-axes sqrt(2) and 1, of area 4.44288. With a length
    // of 1 its ends cut that ellipse off. At z = 3 the cut misses the body, whose end is at 2. A
    // sphere of radius 1 cut 0.8 from its centre gives a circle of radius 0.6, hence 0.36 pi.
    const struct {
        const char* body;
        Point origin;
        double direction, area;
    } cases[] = {
        {"addcylinder(2,0,0,0,0,4,2,2)", {0, 0}, 45, 4.44288},
        {"addcylinder(2,0,0,0,0,1,2,2)", {0, 0}, 45, 2.70571},
        {"addcylinder(2,0,0,0,0,4,2,2)", {0, 0.5}, 180, 8 * std::sqrt(0.75)},
        {"addcylinder(2,0,0,0,0,4,2,2)", {3, 0}, 90, 0},
        {"addellipsoid(2,0,0,0,0,4,3,2)", {0, 0}, 30, 5.74906},
        {"addtruncatedellipsoidy(2,0,0,0,0,4,4,2,1,0.5)", {0, 0}, 0, 1.22837},
        // The flat face of a lens lies below the whole cut, or above it, or beside it.
        {"addtruncatedellipsoidy(2,0,0,0,0,2,2,2,1,-0.9)", {0, 0.8}, 0, M_PI * 0.36},
        {"addtruncatedellipsoidy(2,0,0,0,0,2,2,2,1,0.9)", {0, 0.8}, 0, 0},
        {"addtruncatedellipsoidzx(2,0,0,0,0,2,2,2,0)", {0.8, 0}, 90, M_PI * 0.36},
        {"addtruncatedellipsoidzx(2,0,0,0,0,2,2,2,0)", {-0.8, 0}, 90, 0},
        {"addpyramid(2,0,0,0,0,2,2,3,1)", {0, 0}, 0, 3},
        {"addpyramid(2,0,0,0,0,2,2,3,0)", {0, 0}, 45, 3 * M_SQRT2},
        {"addrightprism(2,0,0,0,0,2,2,3,1)", {0, 0}, 90, 3},
    };
    for (const auto& [body, origin, direction, area] : cases) {
        AddAlone(body);
        LayCut(origin, direction);
        EXPECT_NEAR(AreaOf(NewViewAlongCut()->GetSectionPolygon(stack, 0.01)), area, 1e-3) << body << " " << direction;
    }
}

TEST_F(BodyCuts, OutlinesAndHitsAgreeWithTheHeightsOfTheBodies) {
    std::mt19937 random(26);
    const auto between = [&](double low, double high) { return std::uniform_real_distribution(low, high)(random); };
    for (const char* body :
         {"addcuboid(2,0,0,0,1,4,3,2)", "addcylinder(2,0,0,0,1,3,4,2)", "addrightprism(2,0,0,0,1,4,3,2,1)",
          "addrightprism(2,0,0,0,1,4,3,2,0)", "addpyramid(2,0,0,0,1,4,3,2,1)", "addpyramid(2,0,0,0,1,4,3,2,0)",
          "addellipsoid(2,0,0,0,1,4,3,2)", "addtruncatedellipsoidzx(2,0,0,0,1,4,3,2,-0.7)",
          "addtruncatedellipsoidy(2,0,0,0,1,4,3,2,1,0.3)", "addtruncatedellipsoidy(2,0,0,0,1,4,3,2,0,0.3)"}) {
        AddAlone(body);
        // One view serves the thirty trials, so its outlines must follow an object and a section
        // that move after it was made.
        const auto view = NewViewAlongCut();
        int inside = 0, wrong = 0;
        for (int trial = 0; trial < 30; ++trial) {
            // Exact multiples of 90 degrees are mixed in, because sides parallel to the cut are
            // rare among random angles. Trial 6, for example, has the object at 90 and the cut at
            // 270.
            Last().SetPosition(between(-1, 1), between(-1, 1), trial % 3 ? between(0, 360) : 90);
            LayCut({between(-1, 1), between(-1, 1)}, trial % 2 ? between(0, 360) : 90 * (trial / 2));
            const Outline outline = view->GetSectionPolygon(stack, 0.01);
            for (int i = 0; i < 100; ++i) {
                const Point point(between(-4, 4), between(-0.5, 2.5));
                // A point of the section has the distance along the cut as x and the height as y.
                // The distance leads to a place in the plan, and from there to the object's own
                // coordinates.
                const Point local = Last().GetPlacement().ToObj(section.GetPointAt(point.x));
                double bottom = 0, top = 0;
                // The heights count from the position of the body, which the calls above put at 1.
                const bool expected = Last().GetBottomY(local, bottom) && Last().GetTopY(local, top) &&
                                      1 + bottom < point.y && point.y < 1 + top;
                inside += expected;
                // The rectangle may be larger than the body, so it is judged only by points
                // inside.
                wrong += view->Contains(point) != expected || Encloses(outline, point) != expected ||
                         (expected && !ktIsPointInRect(view->getBoundingRect(), point));
            }
        }
        EXPECT_EQ(wrong, 0) << body;
        // Without this the test would pass if the cuts missed the body.
        EXPECT_GT(inside, 30) << body;
    }
}

TEST_F(BodyCuts, AReferenceShowsEveryCopyOnItsSideOfTheOrigin) {
    Edit("addsubfsdevice(-5,5,-5,5); c.device.subfsdevices[1].addcuboid(2,1,0,0,0.5,1,2,1)");
    Edit("addfsdeviceref(2,0,1); c.device.objects[1].setaxis1spacing(3); c.device.objects[1].setaxis1numobjects(2)");
    LayCut({4, 0}, 180);  // the copies lie at z = 3 and 6
    // The cut starts at z = 4 and runs towards smaller z, so a place z appears at 4 - z: the copy
    // at 3 appears at 1 and the one at 6 at -2. Each is 1 long, which gives the bounds -2.5 and
    // 1.5.
    const auto view = NewViewAlongCut<uiDeviceRef>();

    std::vector<Outline> cuts;
    view->CollectSectionPolygons(cuts, stack, 0.1, *Device().GetObjectLayer(2), false);
    ASSERT_EQ(cuts.size(), 2u);
    EXPECT_TRUE(Encloses(cuts[0], {1, 0.5}));
    EXPECT_TRUE(Encloses(cuts[1], {-2, 0.5}));
    EXPECT_NEAR(view->getBoundingRect().left, -2.5, 1e-9);
    EXPECT_NEAR(view->getBoundingRect().right, 1.5, 1e-9);
    EXPECT_TRUE(view->Contains({-2, 0.5}));
    // This point is z = 5, in the gap between the copies.
    EXPECT_FALSE(view->Contains({-1, 0.5}));
    EXPECT_TRUE(view->ContainsInLayer({1, 0.5}, frame.GetCanvasLayer(2)));
    EXPECT_FALSE(view->ContainsInLayer({1, 0.5}, frame.GetCanvasLayer(2, true)));
    EXPECT_FALSE(view->CanMove());
}

}  // namespace
