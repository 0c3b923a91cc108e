/*
 * Checks shapes from their text form through copying, hit tests, bounds, rotation, blending,
 * editing by script and storage in a container. Most tests parse a definition, act on the shape
 * and compare it with another parsed definition. Sizes may be expressions in a name space, so
 * several tests change w afterwards to see which copies still follow it. Rectangles, ellipses and
 * regular polygons are centred on the origin, whereas a polygon lies where its points put it.
 */
#include "common/geometry/placement.h"
#include "common/geometry/polygonshapes.h"
#include "common/geometry/simpleshapes.h"
#include "common/geometry/vectors.h"
#include "geometrysupport.h"
#include "support/errors.h"

namespace {

constexpr const char* kUnitSquare = "POLYGON(0,0,1,0,1,1,0,1)";

/// One of each kind, 2 wide while w is 2.
constexpr const char* kShapesWithVariable[] = {
    R"x(RECTANGLE("w",1.000000))x",
    R"x(ELLIPSE("(w+w)/2",1.000000))x",
    R"x(POLYGON(0.000000,0.000000,"max(w,1)",0.000000,1.000000,1.000000))x",
    R"x(REGPOLY(5,10.000000,"w",1.000000))x",
};

// The result is null when the text can't be read. Expressions need a name space, so the default
// suits plain numbers.
std::unique_ptr<KTShape> Shape(const char* text, ktNameSpace* names = nullptr) {
    return KTShape::ParseShape(names, text);
}

double WidthOf(const KTShape& shape) {
    double width, height;
    shape.getSize(width, height);
    return width;
}

}  // namespace

TEST(ShapeText, IsReadLenientlyAndWrittenWithoutLoss) {
    const std::pair<const char*, const char*> cases[] = {
        {"  RECTANGLE(2um, 3,4) // width, height (um)", "RECTANGLE(2.000000,3.000000)"},
        {"ELLIPSE(2,3", "ELLIPSE(2.000000,3.000000)"},
        {"POLYGON(0,0, 1,0, 1,1, )", "POLYGON(0.000000,0.000000,1.000000,0.000000,1.000000,1.000000)"},
    };
    for (const auto& [read, written] : cases) EXPECT_EQ(Shape(read)->getDefString(), written);

    // Six decimals would turn 1e-7 into zero and cut 1/3 short, so the written form must carry
    // more digits for such values.
    const KTRectangle awkward(1e-7, 1.0 / 3);
    EXPECT_TRUE(*Shape(awkward.getDefString()) == awkward);
}

TEST(ShapeText, MistakesGiveNoShape) {
    const std::pair<const char*, const char*> cases[] = {
        {"rectangle(1,2)", ""},
        {"RECTANGLE (1,2)", ""},
        {"RECTANGLE()", ""},
        {"RECTANGLE(1)", "Invalid rectangle parameters: 1\n   required format: width, height\n"},
        {"ELLIPSE(%s,1)", "Invalid ellipse parameters: %s,1\n"},
        {"POLYGON(0,0,1,0)", "at least three points"},
        {"POLYGON(0,0,1)", "required format: point1x"},
        {"REGPOLY(4,0,1)", "required format: numvertices, angle, width, height"},
    };
    for (const auto& [text, message] : cases) {
        CapturedLines captured;
        EXPECT_EQ(Shape(text), nullptr) << text;
        // An empty message is found in anything, so for those cases the next check does the work:
        // no warning at all may be given.
        EXPECT_NE(captured.warnings.find(message), std::string::npos) << captured.warnings;
        EXPECT_EQ(captured.warnings.empty(), *message == 0) << text;
    }
}

TEST(ShapeText, CutAnywhereGivesNothingOrAShapeOfItsKind) {
    CapturedLines captured;
    Variables names(2);
    for (const std::string text : kShapesWithVariable) {
        for (std::size_t length = 0; length < text.size(); ++length) {
            const std::string cut = text.substr(0, length);
            const auto shape = Shape(cut.c_str(), &names);
            if (!shape) continue;
            // A shape may appear once at least one character of the last value has been read. The
            // right side is the length of the text up to and including the last comma.
            EXPECT_GT(length, text.rfind(',') + 1) << cut;
            // A cut in the last value may change that value but not the width, which comes from
            // the expression.
            EXPECT_EQ(WidthOf(*shape), 2) << cut;
        }
    }
}

TEST(Shapes, CopiesKeepExpressionsOnlyInANameSpace) {
    for (const char* text : kShapesWithVariable) {
        SCOPED_TRACE(text);
        Variables names(2), others(5);
        const auto shape = Shape(text, &names);
        ASSERT_NE(shape, nullptr);
        EXPECT_EQ(shape->getDefString(), text);
        // The copy evaluates the same expression in the other name space, where w is 5.
        const auto moved = shape->newCopy(&others);
        // This copy takes the present value, 2, and drops the expression.
        const auto frozen = shape->newCopy(kQueryNameSpace);
        // The checksum depends on values, so replacing an expression by its value leaves it alone.
        EXPECT_EQ(frozen->GetCheckSum(), shape->GetCheckSum());

        names.w->SetValue(3.0);
        EXPECT_EQ(WidthOf(*shape), 3);
        EXPECT_EQ(WidthOf(*moved), 5);
        EXPECT_EQ(WidthOf(*frozen), 2);
        EXPECT_NE(frozen->GetCheckSum(), shape->GetCheckSum());
        // Equality compares the expressions: these two are equal although their widths are 5 and
        // 3.
        EXPECT_TRUE(*moved == *shape);
        EXPECT_FALSE(*frozen == *shape);
        EXPECT_FALSE(moved->AreAllParametersValues());
        EXPECT_TRUE(frozen->AreAllParametersValues());
        // The class name must lead back to the same class when an object is created by name.
        EXPECT_EQ(ktCreateDynamicObject(shape->getClassName())->getClassInfo(), shape->getClassInfo());
    }
}

TEST(Shapes, ContainPoints) {
    const struct {
        const char* shape;
        Point p;
        // Expected results without tolerance, with a tolerance of 1e-3, and for the report that
        // the point is within that tolerance of the outline.
        bool plain, within, onEdge;
    } cases[] = {
        {"RECTANGLE(2,2)", {1, 1}, true, true, true},
        {"RECTANGLE(2,2)", {-1.0005, 0}, false, true, true},
        {"RECTANGLE(2,2)", {1, 1.1}, false, false, false},
        {"RECTANGLE(2,2)", {0, 0}, true, true, false},
        {"ELLIPSE(2,2)", {0.5, 0.5}, true, true, false},
        {"ELLIPSE(2,2)", {0.8, 0.7}, false, false, false},
        {"ELLIPSE(4,2)", {0, -1.0005}, false, true, true},
        {"ELLIPSE(0,2)", {0, 0}, false, false, false},
        {kUnitSquare, {0.5, 0.5}, true, true, false},
        {kUnitSquare, {0, 0}, true, true, true},
        {kUnitSquare, {1, 0.5}, false, true, true},
        {kUnitSquare, {1.0005, 0.01}, false, true, true},
        {kUnitSquare, {1.01, 0.5}, false, false, false},
        {"POLYGON(0,0,2,0,2,1,1,1,1,2,0,2)", {1.5, 1.5}, false, false, false},
        {"POLYGON(0,0,0,0,2,2,2,0,0,2)", {0.2, 1}, true, true, false},
        {"POLYGON(0,0,0,0,2,2,2,0,0,2)", {1, 0.2}, false, false, false},
        {"REGPOLY(4,45,2,2)", {0.8, 0}, false, false, false},
        {"REGPOLY(4,0,2,2)", {0.8, 0}, true, true, false},
        {"REGPOLY(2,0,2,2)", {0, 0}, false, false, false},
        {"REGPOLY(-3,0,2,2)", {0, 0}, false, false, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.shape + testing::PrintToString(c.p));
        const auto shape = Shape(c.shape);
        // Starts with the wrong value, so a call that leaves it unset is noticed.
        bool onEdge = !c.onEdge;
        EXPECT_EQ(shape->Contains(c.p), c.plain);
        EXPECT_EQ(shape->Contains(c.p, 1e-3), c.within);
        EXPECT_EQ(shape->Contains(c.p, 1e-3, onEdge), c.within);
        EXPECT_EQ(onEdge, c.onEdge);
    }
}

TEST(Shapes, HaveBounds) {
    // A quarter turn swaps the sizes: 1 wide and 2 high around (10, 5).
    EXPECT_EQ(KTRectangle(2, 1).getBoundingRectWithPlacement({10, 5, 90, 0}), Rect(9.5, 6, 10.5, 4));
    // The points alone would span 11 to 12 and 6 to 8. The result also takes in the placement's
    // own origin at (10, 5).
    EXPECT_EQ(Shape("POLYGON(1,1,2,1,2,3)")->getBoundingRectWithPlacement({10, 5, 0, 0}), Rect(10, 8, 12, 5));
    // At 90 degrees a vertex points straight up, so the top is 1 and the opposite side lies at
    // -0.5.
    EXPECT_TRUE(Near(Shape("REGPOLY(3,90,2,2)")->getBoundingRect(), {-std::sqrt(0.75), 1, std::sqrt(0.75), -0.5}));
    EXPECT_EQ(KTRegularPolygon(0).getBoundingRect(), Rect());
    // The circle is given by its radius, half the diagonal: hypot(6, 8) / 2 = 5.
    EXPECT_EQ(KTRectangle(6, 8).getBoundingCircle(), 5);

    const KTPlacement askew(10, 5, 30, 0);
    // The polygon's vertices lie on the ellipse, and its sides fall short by at most 2 * (1 -
    // cos(pi / 5000)), about 4e-7, far below the tolerance.
    EXPECT_TRUE(Near(KTEllipse(4, 1).getBoundingRectWithPlacement(askew),
                     Shape("REGPOLY(5000,0,4,1)")->getBoundingRectWithPlacement(askew), 1e-5));
}

TEST(Shapes, TurnedOnesContainTheTurnedPoints) {
    for (const char* text :
         {"RECTANGLE(2,1)", "ELLIPSE(2,1)", "ELLIPSE(2,2)", kUnitSquare, "REGPOLY(5,10,2,2)", "REGPOLY(5,10,2,1)"}) {
        for (const double angle : {30, 90, -270, 180, 720}) {
            SCOPED_TRACE(text + std::to_string(angle));
            const auto shape = Shape(text);
            const auto turned = shape->CreateRotatedShape(angle);
            // An ellipse with unequal axes turned by 30 degrees has no shape to represent it, so
            // null is expected there and nowhere else.
            ASSERT_EQ(turned == nullptr, angle == 30 && *shape == KTEllipse(2, 1));
            if (!turned) continue;
            // At 30 degrees the result may be of another kind; the other angles must keep it.
            EXPECT_TRUE(angle == 30 || turned->type == shape->type);
            for (int i = 1; i < 300; ++i) {
                // The points spiral out to a radius of 299 / 211.3 = 1.415, just past the farthest
                // corner of the unit square at 1.414.
                const Point p = ktPolarToCartesian(i / 211.3, i);
                ASSERT_EQ(turned->Contains(ktRotateDegrees(p, angle)), shape->Contains(p));
            }
        }
    }
}

TEST(Shapes, BlendOnlyWithTheirOwnKind) {
    const struct {
        const char *first, *last, *blend;
    } cases[] = {
        {"ELLIPSE(2,4)", "ELLIPSE(4,8)", "ELLIPSE(3,5)"},
        {"POLYGON(0,0,2,0,0,4)", "POLYGON(2,4,4,0,0,8)", "POLYGON(1,1,3,0,0,5)"},
        {"REGPOLY(5,0,2,4)", "REGPOLY(7,40,4,8)", "REGPOLY(5,30,3,5)"},
    };
    for (const auto& c : cases) {
        const auto shape = Shape(c.first);
        // The three weights act on x, y and angle: width 2 to 4 at 0.5 gives 3, height 4 to 8 at
        // 0.25 gives 5, and angle 0 to 40 at 0.75 gives 30. The vertex count stays that of the
        // first shape. The target is also an operand, so writing it must not spoil the input.
        shape->SetToWeighted(*shape, *Shape(c.last), {0.5, 0.25, 0.75});
        // The square also has four points against the three of the polygon case, so differing
        // numbers of points are refused too.
        for (const char* stranger : {"RECTANGLE(1,1)", kUnitSquare}) {
            shape->SetToWeighted(*shape, *Shape(stranger), {1, 1, 1});
            EXPECT_NE(TakeError().find("incompatible geometry"), std::string::npos);
        }
        // Compared after the refusals, which must therefore have left the blend as it was.
        EXPECT_TRUE(*shape == *Shape(c.blend)) << shape->getDefString();
    }
}

TEST(Polygon, ARegularOneOfCountlessVerticesIsItsEllipse) {
    const KTRegularPolygon polygon(2'000'000'000);
    EXPECT_EQ(polygon.GetVertices().size(), KTRegularPolygon::kMostVertices);
    // The default size is 1, so (0.3, 0.4) lies exactly on the circle of radius 0.5, and the
    // points tested are 1e-8 to either side.
    EXPECT_TRUE(polygon.Contains({0.3, 0.4 - 1e-8}));
    EXPECT_FALSE(polygon.Contains({0.3, 0.4 + 1e-8}));
}

TEST(Polygon, ExpandsPastStraightAndDoubledVertices) {
    // Edges move to the right of the direction in which the points run. The first square runs
    // clockwise and shrinks, the second runs counterclockwise and grows. In the triangle, 3x + 4y
    // = 12 moves out to 17, which meets y = -1 at x = 7.
    const std::pair<std::vector<Point>, std::vector<Point>> cases[] = {
        {{{0, 0}, {0, 4}, {4, 4}, {4, 0}}, {{1, 1}, {1, 3}, {3, 3}, {3, 1}}},
        {{{0, 0}, {2, 0}, {4, 0}, {4, 4}, {4, 4}, {0, 4}, {0, 1e-17}},
         {{-1, -1}, {2, -1}, {5, -1}, {5, 5}, {5, 5}, {-1, 5}, {-1, -1}}},
        {{{0, 0}, {4, 0}, {0, 3}}, {{-1, -1}, {7, -1}, {-1, 5}}},
        {{{0, 0}, {4, 0}}, {{0, 1}, {4, -1}}},
        {{{1, 1}, {1, 1}, {1, 1}}, {{1, 1}, {1, 1}, {1, 1}}},
        {{}, {}},
    };
    for (const auto& [before, after] : cases) {
        KTPolygon polygon(before);
        polygon.Expand(1);
        for (std::size_t i = 0; i < after.size(); ++i) EXPECT_TRUE(Near(polygon.GetVertices()[i], after[i]));
    }
}

TEST(Polygon, ScalesAboutTheOriginAndLeavesAFlatAxisAlone) {
    const auto polygon = Shape("POLYGON(1,1,1,2,1,3)");
    polygon->setSize(4, 4);
    // The height goes from 2 to 4, doubling y about the origin. The width is 0 and has no scale
    // factor, so x stays.
    EXPECT_TRUE(*polygon == *Shape("POLYGON(1,2,1,4,1,6)"));
}

TEST(Polygon, IsEditedByScriptsInItsOwnersNameSpace) {
    Variables names(2);
    KTObject owner;
    owner.SetNameSpace(&names);
    const auto polygon = Shape(kUnitSquare);
    polygon->SetParent(&owner);
    Script script(*polygon);
    // Positions count from 1, so 5 appends to four points. Removing the first then moves (1, 0) to
    // the front, where its y becomes 7.
    script.Do("Ref& p = it.insertpoint(5); p.x=w*2; it.removepoint(1); it.plist[1].y = 7");
    for (const char* refused :
         {"it.insertpoint(0)", "it.insertpoint(6)", "it.removepoint(5)", "it.removepoint(1,2)", "it.setSize(1)"}) {
        script.Do(refused);
        EXPECT_NE(TakeError(), "") << refused;
    }
    // The expression resolves although the polygon was parsed without a name space, because its
    // owner supplies one.
    EXPECT_TRUE(*polygon == *Shape(R"(POLYGON(1,7,1,1,0,1,"w*2",0))", &names)) << polygon->getDefString();
    EXPECT_EQ(script.Do("it.npoints()"), "4");

    CMDPointList& points = static_cast<KTPolygon&>(*polygon).plist;
    CMDPoint loose;
    loose.y.SetExpression(&names, "w");
    points.append(loose);
    // Appending must carry over the expression, not just its value.
    EXPECT_EQ(points[5].y.GetExpression(), "w");
}

TEST(Shapes, ScriptsResizeThemButNotWithWords) {
    KTRegularPolygon polygon;
    Script script(polygon);
    script.Do("it.setSize(4,6); it.setnumvertices(3); it.angle = 15");
    // The refused call must leave the size at 4 by 6.
    script.Do("it.setSize(wide,1)");
    EXPECT_NE(TakeError(), "");
    // Takes 0.5 off each side, so 4 by 6 becomes 3 by 5.
    polygon.Contract(0.5);
    EXPECT_TRUE(polygon == *Shape("REGPOLY(3,15,3,5)"));
}

TEST(ShapeContainer, ReadsCopiesAndSurvivesBeingGivenItsOwnShape) {
    Variables names(2);
    KTShapeContainer holder;
    // Returns the number of characters read; the 16 end at the closing bracket, and the rest is
    // left.
    EXPECT_EQ(holder.SetShape(&names, R"(RECTANGLE("w",3) rest)"), 16);
    // The argument belongs to the holder, so it must be copied before the old shape goes. The
    // self-copy on the next line has the same danger.
    holder.SetShape(*holder.GetShape());
    holder.CopyFrom(kQueryNameSpace, holder);
    KTShapeContainer linked = holder, frozen;
    frozen.CopyFrom(kNoNameSpace, holder);
    names.w->SetValue(5.0);
    EXPECT_EQ(WidthOf(*linked.GetShape()), 5);
    // Copied without a name space, the shape kept the value that w had then.
    EXPECT_EQ(WidthOf(*frozen.GetShape()), 2);

    CapturedLines captured;
    EXPECT_EQ(holder.SetShape(&names, "STAR(1)"), 0);
    EXPECT_EQ(captured.messages, "syntax error in line STAR(1)\n");
    linked = holder;
    // A failed reading leaves the holder empty, and assignment passes that emptiness on.
    EXPECT_EQ(linked.GetShape(), nullptr);
}
