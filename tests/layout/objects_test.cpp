#include "common/numbers/ktnumeric.h"
#include "common/polygons/lineintersections.h"
#include "editor/layers/ktmasklayer.h"
#include "editor/objects/diffscript.h"
#include "editor/placed/ktsection.h"
#include "layoutfixture.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Objects = Layout;

struct EventLog : ktEventListener {
    explicit EventLog(ktAppObject& object) { ListenTo(object.GetEventNode()); }
    void OnEvent(ktEvent& event, int) override { ids.push_back(event.id); }

    std::vector<int> ids;
};

TEST_F(Objects, ABatchRaisesEachEventOnceAlsoOnTheDocument) {
    Edit("@.addbox(1,0,0,1,1)");
    EventLog ofObject(Object(1)), ofDocument(Document());
    Do("Ref& b = n.device.objects[1]; b.startchange(); b.angle=5; b.setposition(1,2); b.finishchange()");
    EXPECT_NE(FailureOf("b.finishchange()"), "");
    EXPECT_THAT(ofObject.ids, ElementsAre(KTEVT_WILL_CHANGE, KTEVT_PROP_WILL_CHANGE, KTEVT_PROPCHANGED, KTEVT_CHANGED));
    EXPECT_EQ(ofDocument.ids, ofObject.ids);
}

TEST_F(Objects, WhatIsInvalidOrOutOfRangeChangesNothing) {
    Edit("@.addbox(1,0,0,1,1); @.insertobjectbyclass(TestPolygon); @.objects[1].positionz=w");
    const std::string before = Record();
    for (const char* statement :
         {"@.objects[1].setrotbounds(-1,2,5,5)", "@.objects[2].setvertex(1,3,0)", "@.objects[1].setposition(1)",
          "@.removeobject(3)", "@.setdimensions(3,1,5,0)", "@.objectlayers.removelayer(1)",
          "@.addtext(2,0,0,0,a,1,1,1,1)", "@.addcartesianconstraint(1,1,1,5,1,5)", "@.insertobjectbyclass(ktMaskLayer)",
          "@.insertobjectbyclass(ktEditablePolygon)", "@.insertobjectbyclass(ktAppPlacedShapeObject)"}) {
        EXPECT_NE(TryEdit(statement), "") << statement;
        EXPECT_EQ(Record(), before) << statement;
    }
    EXPECT_THAT(TryEdit("@.objects[2].setvertex(1,3,0)"), HasSubstr("would have left it invalid"));
    EXPECT_EQ(TryEdit("@.objects[1].setposition(2*w,0)"), "parse error: \"2*w\" is no number\n");
    EXPECT_EQ(Record(), before);
}

TEST_F(Objects, ACommandIsNotRunForAResultThatItDoesNotGive) {
    Edit("@.addbox(1,0,0,1,1)");
    const std::string before = Record();
    for (const char* statement : {"Ref& b = n.device.objects[1].setposition(5,0)", "Ref& b = n.device.removeobject(1)",
                                  "Set b = n.device.addbox(1,3,3,1,1)", "n.device.objects[1].setangle(30).x = 1"}) {
        EXPECT_NE(FailureOf(statement), "") << statement;
        EXPECT_EQ(Record(), before) << statement;
    }
}

TEST_F(Objects, AVariableThatSpoilsTheGeometryIsNamedOnceAndTheFormulaStays) {
    Edit("@.addbox(1,0,0,1,1)");
    static_cast<TestBox&>(Object(1)).GetShapeObject().SetShape(
        KTShape::ParseShape(Document().GetNameSpace(), "RECTANGLE(\"w\",1)"));
    Do("v.addvariable(other); v.setvariable(w,-1); v.setvariable(other,5)");
    EXPECT_THAT(lines.warnings, testing::StartsWith("Invalid shape geometry following variable change: w = -1\n   " +
                                                    Object(1).GetPath().Str()));
    EXPECT_EQ(std::ranges::count(lines.warnings, '\n'), 2);
    Do("v.setvariable(w,3)");
    EXPECT_EQ(Object(1).GetSizeZ(), 3);
}

TEST_F(Objects, FillTheBoundsThatAreAskedFor) {
    Edit("@.addbox(1,0,0,1,1); @.objects[1].setangle(270); @.objects[1].setbounds(1,5,2,3)");
    EXPECT_EQ(Object(1).GetBounds(), ktPlanRect(1, 3, 5, 2));
    Edit(
        "@.objects[1].setangle(0); @.objects[1].setaxisnumobjects(3,2); @.objects[1].setaxis2spacing(10);"
        "@.addsidesection(1); @.addendsection(-50); @.crop()");
    EXPECT_EQ(Document().GetDeviceRect(), ktPlanRect(-50, 14.5, 5.5, 0.5));
}

TEST_F(Objects, SidesMoveAndOriginsDoNotMoveTheOutline) {
    Edit("@.addbox(1,0,0,2,2); @.insertobjectbyclass(TestPolygon)");
    EXPECT_TRUE(Object(1).MoveSide(2, {-7, 0}, 0.5, 0.5));
    EXPECT_EQ(Object(1).GetBounds(), ktPlanRect(-1, 1, -0.5, -1));

    ktAppPlacedObject& polygon = Object(2);
    const ktPlanRect outline = polygon.GetOutlineRect();
    polygon.SetOrigin(4, 4);
    EXPECT_TRUE(DRectsAreEqual(polygon.GetOutlineRectAt(polygon.GetPlacement()), outline, 1e-12));

    const std::vector<ktPlanPoint> trapezium{{0, 0}, {4, 0}, {3, 2}, {1, 2}};
    const auto ends = ktSlideSide(trapezium, 3, {9, 1}, 0).value();
    EXPECT_TRUE(DPointsAreEqual(ends[0], {3.5, 1}, 1e-12) && DPointsAreEqual(ends[1], {0.5, 1}, 1e-12));
    EXPECT_FALSE(ktSlideSide(trapezium, 3, {0, 5}, 0)) << "above the tip";
    EXPECT_FALSE(ktSlideSide(trapezium, 3, {0, -1}, 0)) << "below the base";
}

TEST_F(Objects, TheClipboardOutlivesUndoAndItsProject) {
    Edit("@.addbox(1,0,0,1,1); @.objects[1].positionz=w");
    Edit("@.addbox(1,0,0,1,1)");
    Do("n.device.copyobjects(1)");
    History().Undo();
    Edit("@.paste(-0.5,0)");
    EXPECT_EQ(Do("n.device.objects[2].positionz"), "w-0.5");

    Do("app.closeall(); app.addsubnode(vqEditorProject,Q); Ref& p = app.subnodes[1]");
    node = &TestDocumentNode::AddTo(*this);
    Edit("@.paste()");
    EXPECT_EQ(Do("n.device.objects[1].positionz"), "2");
    EXPECT_EQ(Object(1).GetObjectLayer(), Document().GetObjectLayer(1));
}

TEST_F(Objects, ASheetsEditBecomesOneStepThatMakesTheOriginalEqual) {
    Edit("@.setmaterialsdatabase(materials.mat); @.physicallayers.addlayer()");
    const std::string before = Record();
    auto& mask = static_cast<ktMaskLayer&>(*Document().GetObjectLayer(1));
    ktCopyMap map;
    const auto edited = ktCopyOf(mask, map);
    EXPECT_EQ(mask.GetChangeScript(*edited, map).Str(), "");

    edited->SetName("a; b, (c)");
    edited->SetColour({1, 2, 3});
    edited->SetVisible(false);
    edited->taperAngle = 0.1 + 0.2;
    edited->tiltAngle.SetExpression(mask.GetNameSpace(), "max(w,1)");
    edited->etchStop.SetLayer(2);
    edited->fill.SetSpecType(ktMaterialSpec::kDatabase);
    edited->fill.material.SetMaterial(*mask.fill.material.FindMaterial("InGaAsP"));
    edited->fill.material.SetXParam(1.25);
    History().Execute(mask.GetChangeScript(*edited, map));
    EXPECT_EQ(TakeError(), "");
    EXPECT_EQ(RecordOf(mask), RecordOf(*edited));
    EXPECT_NEAR(mask.fill.GetIndex(1.55, 25), 3.3639, 1e-4);
    EXPECT_EQ(mask.fill.GetDescription(false).Str(), "InGaAsP(1.25)");
    History().Undo();
    EXPECT_EQ(Record(), before);
}

TEST_F(Objects, LayersInUseStayAlsoForASubDocument) {
    Edit(
        "@.objectlayers.addmasklayer(); @.addsubdevice(-1,1,-1,1); @.subdevices[1].addbox(2,0,0,1,1); "
        "@.physicallayers.addlayer();"
        "@.objectlayers.layers[1].setbottomlayer(2)");
    EXPECT_NE(TryEdit("@.objectlayers.removelayer(2)"), "");
    EXPECT_NE(TryEdit("@.physicallayers.removelayer(2)"), "");
    EXPECT_EQ(Document().GetObjectLayerList()->GetNumLayers(), 2);
    EXPECT_EQ(Document().GetTotalThickness(), 2);

    EventLog ofLayer(*Document().GetObjectLayer(1));
    Edit("@.objectlayers.duplicatelayer(2); @.objectlayers.movelayer(1,3)");
    EXPECT_EQ(std::ranges::count(ofLayer.ids, KTEVT_MOVED_UP), 2);
    EXPECT_EQ(Do("n.device.objectlayers.layers[2].name"), "Copy of Mask layer 2");
}

TEST_F(Objects, TaperedWallsNarrowWithTheHeight) {
    Edit("@.addbox(1,0,0,4,4)");
    Do("Ref& m = n.device.objectlayers.layers[1]; m.settopspec(2); m.topy=3; m.setbottomspec(2); m.bottomy=1;"
       "m.profile=2; m.profiletaperangle=45");
    const auto heightsAt = [&](double z) {
        List<double> ends;
        ktLineShapeIntersections heights(&ends);
        Object(1).GetVerticalIntersections(*Document().GetObjectLayer(1), {z, 0}, 0.01, heights);
        return std::vector(ends.begin(), ends.end());
    };
    const auto near = [](double y) { return testing::DoubleNear(y, 0.001); };
    EXPECT_THAT(heightsAt(0), ElementsAre(1, near(3)));
    EXPECT_THAT(heightsAt(1.5), ElementsAre(1, near(1.5)));
    EXPECT_THAT(heightsAt(2.1), ElementsAre());
    Do("m.profile=4; m.profilegenericfunction=\"-w*y/2\"; m.operation=2; m.setetchstopspec(3); m.etchdepth=2");
    EXPECT_THAT(heightsAt(1.5), ElementsAre(near(2.5), 3));
}

TEST_F(Objects, WallsAndLayersThatAFormulaLeavesWithoutASizeAreReportedOnce) {
    Edit("@.addbox(1,0,0,4,4); @.physicallayers.layers[1].thickness=w");
    Do("v.setvariable(w,-1)");
    EXPECT_THAT(lines.warnings,
                testing::HasSubstr("Invalid physical layer geometry following variable change: w = -1"));
    Do("v.setvariable(w,2); Ref& m = n.device.objectlayers.layers[1]; m.profile=4");

    for (const char* function : {"nothing*y", "1/(y-y)"}) {
        lines.warnings = "";
        static_cast<ktMaskLayer&>(*Document().GetObjectLayer(1)).genericFunction = function;
        for (const double z : {0.0, 1.9, 2.1}) {
            List<double> ends;
            ktLineShapeIntersections heights(&ends);
            Object(1).GetVerticalIntersections(*Document().GetObjectLayer(1), {z, 0}, 0.1, heights);
            EXPECT_EQ(ends.size(), z < 2 ? 2 : 0) << function << " at " << z;
        }
        EXPECT_EQ(std::ranges::count(lines.warnings, '\n'), 1) << lines.warnings;
        EXPECT_THAT(lines.warnings, testing::HasSubstr("cannot be evaluated")) << function;
    }
}

TEST_F(Objects, ASectionShowsWhatAMaskEtchesThroughAnArrayOfReferences) {
    Edit(
        "@.setdimensions(0,10,-1,1); @.physicallayers.addlayer(); @.addsubdevice(-1,1,-1,1); "
        "@.subdevices[1].addbox(1,3,0,2,2);"
        "@.addreference(1); @.objects[1].setaxis1numobjects(2); @.objects[1].setaxis1spacing(4); @.addsidesection(0)");
    const auto& section = static_cast<ktSection&>(Object(2));
    EXPECT_EQ(section.BuildStructure(0.1, 0.01).columns.size(), 1);

    Do("Ref& m = n.device.objectlayers.layers[1]; m.operation=2; m.inverse=1; m.setetchstoplayer(1)");
    const ktSectionStructure structure = section.BuildStructure(0.1, 0.01);
    ASSERT_EQ(structure.columns.size(), 5);
    EXPECT_NEAR(structure.columns[3].width, 2, 1e-9);
    EXPECT_EQ(structure.columns[3].rows.at(1).material, nullptr);
    EXPECT_TRUE(structure.ContinuesPreviousColumn(2, 1));
    EXPECT_FALSE(structure.ContinuesPreviousColumn(2, 2));
    ktPlanRect place;
    EXPECT_TRUE(structure.FindLabelPlace(1, 1, 7, 0.5, place));
    EXPECT_FALSE(structure.FindLabelPlace(1, 2, 7, 0.5, place));
}

}  // namespace
