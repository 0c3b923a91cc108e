#include <random>

#include "editor/objects/ktclipboard.h"
#include "structure/document/fsdeviceref.h"
#include "structure/document/ktsubgridregion.h"
#include "structure/paths/fspolygon.h"
#include "structure/shapes/fsellipses.h"
#include "structurefixture.h"

namespace {

using testing::HasSubstr;

struct AddCase {
    const char *command, *className, *lastLines;
};

const AddCase kEveryShape[] = {
    {"addrectangle(1,1,2,30,-4,5)", "FsRectangle", "4 5 // sizez sizex\n"},
    {"addcuboid(2,1,2,30,3,4,5,6)", "FsCuboid", "4 5 // sizez sizex\n6 // sizey\n"},
    {"addcylinder(2,1,2,30,3,4,5,6)", "FsCylinder", "4 5 // sizez sizex\n6 // sizey\n"},
    {"addrightprism(2,1,2,30,3,4,5,6,0)", "FsRightPrism", "\n6 0 //"},
    {"addpyramid(2,1,2,30,3,4,5,6,7)", "FsPyramid", "\n6 1 //"},
    {"addrighttriangle(1,1,2,30,4,5)", "FsRightTriangle", "4 5 // sizez sizex\n"},
    {"addpolygon(1,1,2,30,0,0,0,5,4,5,4,0)", "FsPolygon", "\n0 0  4 0  4 5  0 5\n"},
    {"addellipse(1,1,2,30,4,5)", "FsEllipse", "4 5 // sizez sizex\n"},
    {"addellipsoid(2,1,2,30,3,4,5,6)", "FsEllipsoid", "4 5 // sizez sizex\n6 // sizey\n"},
    {"addtruncatedellipsoidzx(2,1,2,30,3,4,5,6,1.5)", "FsTruncatedEllipsoidZX", "\n1.5 //"},
    {"addtruncatedellipsoidy(2,1,2,30,3,4,5,6,0,2.5)", "FsTruncatedEllipsoidY", "\n0 2.5 //"},
    {"addlinearpath(1,1,2,30,9,3,4,5,6,7)", "FsLinearPath", "\n9 3 4 5 6 7 //"},
    {"addsinusoidalpath(1,1,2,30,9,3,4,5,6,7)", "FsSinusoidalPath", "\n9 3 4 5 6 7 //"},
    {"addparabolicpath(1,1,2,30,9,3,4,5,6,7)", "FsParabolicPath", "\n9 3 4 5 6 7 //"},
    {"addarc(1,1,2,30,-4,50,6)", "FsArc", "\n-4 50 6 //"},
};

class Structures : public Structure {
protected:
    /// Every shape, and two levels of sub-devices with a reference each.
    void Fill() {
        for (const AddCase& each : kEveryShape) Edit(std::string("@.") + each.command);
        Edit(
            "@.addsubfsdevice(0,4,0,2); @.subfsdevices[1].addsubfsdevice(0,1,0,1);"
            "@.subfsdevices[1].subfsdevices[1].addcuboid(2,0,0,0,0,1,1,1); @.subfsdevices[1].addfsdeviceref(1,1,1);"
            "@.subfsdevices[1].addarc(1,0,0,0,2,90,1); @.addfsdeviceref(5,5,1); @.objects[16].axis1numobjects=w;"
            "@.objects[1].setsubgridregion(4,w/2,1e-20,0); @.objects[7].setvertex(1,-w,0); @.objects[15].radius=2*w;"
            "@.objects[12].offset=w; @.addlockconstraint(15,1)");
    }

    std::string WhyNotPasted(const std::string& path) {
        KTString reason = "";
        return At<FsDevice>(path).CanPasteObject(*ktGetClipboard().GetObject(1), reason) ? "" : reason.Str();
    }
};

TEST_F(Structures, EachCommandAddsItsShapeWithItsArgumentsInOrder) {
    for (const AddCase& each : kEveryShape) {
        EXPECT_EQ(Number(std::string("Ref& s = d.") + each.command + "; s.angle"), 30);
        EXPECT_STREQ(Last().getClassName(), each.className);
        EXPECT_EQ(Last().GetPosition(), ktPlanPoint(1, 2));
        EXPECT_EQ(Last().GetPositionY(), Last().Is3D() ? 3 : 0);
        EXPECT_THAT(RecordOf(Last()), HasSubstr(each.lastLines));
    }
}

TEST_F(Structures, ACommandWithBadArgumentsAddsNothing) {
    for (const char* wrong : {"addrectangle(2,0,0,0,2,1)", "addcuboid(1,0,0,0,0,1,1,1)", "addrectangle(3,0,0,0,2,1)",
                              "addrectangle(1,0,0,0,2)", "addrectangle(1,0,0,0,2,1,1)", "addrectangle()",
                              "addpolygon(1,0,0,0,0,0,1,0,1,1,0)", "addfsdeviceref(0,0,1)"})
        EXPECT_NE(FailureOf(std::string("d.") + wrong), "") << wrong;
    for (const char* invalid : {"addrectangle(1,0,0,0,0,1)", "addpolygon(1,0,0,0,0,0,2,2,2,0,0,1)",
                                "addpolygon(1,0,0,0,0,0,1,1,2,2)", "addlinearpath(1,0,0,0,1,0,4,4,45,-45)",
                                "addarc(1,0,0,0,0,90,1)", "addtruncatedellipsoidzx(2,0,0,0,0,1,1,1,5)"})
        EXPECT_THAT(FailureOf(std::string("d.") + invalid), HasSubstr("the geometry is invalid")) << invalid;
    EXPECT_THAT(FailureOf("d.addrectangle(1,w,0,0,2,1)"), HasSubstr("parse error"));
    EXPECT_EQ(Document().GetNumObjects(), 0);
}

TEST_F(Structures, AStructureOpensAsItWasSavedAndComesBackWholeFromAnUndo) {
    Fill();
    const std::string saved = Saved();
    Edit("@.removeobject(16); @.removesubfsdevice(1); @.objects[1].removesubgridregion()");
    EXPECT_THAT(Saved(), testing::Not(HasSubstr("SubGridRegion")));
    Undo();
    EXPECT_EQ(Saved(), saved);
    Reopen();
    EXPECT_EQ(Saved(), saved);
    EXPECT_EQ(lines.warnings, "");
    EXPECT_THAT(At<FsDevice>("d.objects[16].fsdevice.subfsdevices[1]").GetPath().Str(),
                testing::EndsWith(".device.subfsdevices[1].subfsdevices[1]"));
}

TEST_F(Structures, WhatIsInUseCannotBeRemoved) {
    Do("d.setgrid(0,1,1,3,4); Ref& s = d.addsubfsdevice(5,-5,0,10); s.addcuboid(2,0,0,0,0,1,1,1)");
    const FsDevice& part = At<FsDevice>("s");
    EXPECT_THAT(RangesOf(part.GetDeviceRect()), AreNear({-1, 1, 0, 10}));
    EXPECT_EQ(part.GetGridSettings().spacingx, 4);

    Do("d.addfsdeviceref(0,0,1)");
    EXPECT_NE(FailureOf("d.removesubfsdevice(1)"), "");
    EXPECT_NE(FailureOf("d.objectlayers.removelayer(2)"), "");
    EXPECT_TRUE(Document().HasSubDevices() && Document().GetObjectLayer(2));
    Do("d.removeobject(1); d.removesubfsdevice(1); d.objectlayers.removelayer(2)");
    EXPECT_FALSE(Document().HasSubDevices() || Document().GetObjectLayer(2));
}

TEST_F(Structures, ASubDeviceAndItsDuplicateStayApartThroughUndoAndPaste) {
    Edit("@.addsubfsdevice(0,1,0,1); @.subfsdevices[1].name=A; @.subfsdevices[1].addrectangle(1,0,0,0,1,1)");
    Edit("@.duplicatesubfsdevice(1); @.addfsdeviceref(0,0,1); @.addfsdeviceref(5,0,2)");
    const int serial = Document().GetSubDevices()[1]->GetSerialNumber();
    EXPECT_NE(serial, Document().GetSubDevices()[0]->GetSerialNumber());
    Edit("@.subfsdevices[2].objects[1].sizez=3");
    Undo();
    Undo();
    Redo();
    Redo();
    EXPECT_EQ(Document().GetSubDevices()[1]->GetSerialNumber(), serial);
    Do("d.copyobjects(2); d.paste(0,5)");
    for (const auto& [object, name, size] : {std::tuple(1, "A", 1), {2, "Copy of A", 3}, {3, "Copy of A", 3}}) {
        const auto& reference = dynamic_cast<FsDeviceRef&>(*Document().GetObjectAt(object));
        EXPECT_EQ(reference.GetSubDevice()->GetName().Str(), name);
        EXPECT_EQ(reference.GetSizeZ(), size);
    }
}

TEST_F(Structures, ACopiedReferenceIsPastedWhileItsSubDeviceIsAsItWas) {
    Edit(
        "@.addsubfsdevice(0,1,0,1); @.subfsdevices[1].addrectangle(1,0,0,0,1,1);"
        "@.subfsdevices[1].objects[1].sizex=w; @.addfsdeviceref(0,0,1)");
    Do("d.copyobjects(1)");
    Do("d.objects[1].fsdevice.name; d.subfsdevices[1].objects[1].sizez; v.setvariable(w,4)");
    EXPECT_NE(FailureOf("d.subfsdevices[1].removeobject(9)"), "");
    EXPECT_EQ(WhyNotPasted("d"), "");

    Edit("@.subfsdevices[1].objects[1].sizez=3");
    EXPECT_EQ(WhyNotPasted("d"), "the device to which it refers has been changed or deleted");
    Undo();
    EXPECT_EQ(WhyNotPasted("d"), "");

    // An undo pastes it again.
    Edit("@.paste(0,5)");
    Do("d.subfsdevices[1].name");
    Edit("@.subfsdevices[1].objects[1].sizez=3");
    Undo();
    EXPECT_EQ(Document().GetNumObjects(), 2);
}

TEST_F(Structures, NoSubDeviceCanBeMadeToContainItself) {
    Do("d.addsubfsdevice(0,1,0,1); d.addfsdeviceref(0,0,1); d.copyobjects(1)");
    EXPECT_EQ(WhyNotPasted("d"), "");
    EXPECT_EQ(WhyNotPasted("d.subfsdevices[1]"), "it was copied from a different device");
    EXPECT_NE(FailureOf("d.subfsdevices[1].paste()"), "");
    EXPECT_NE(FailureOf("d.subfsdevices[1].addfsdeviceref(0,0,1)"), "");
    EXPECT_EQ(Document().GetSubDevices()[0]->GetNumObjects(), 0);

    EXPECT_FALSE(Read(Last(), Replaced(RecordOf(Last()), "1 // subfs", "2 // subfs")));
    EXPECT_THAT(lines.warnings, HasSubstr("Invalid sub-device index: 2"));
}

TEST_F(Structures, AShapeIsPastedOnlyOntoALayerOfItsKind) {
    Do("Ref& s = d.addcuboid(2,0,0,0,0,1,1,1); s.setsubgridregion(8,1,1,1); d.copyobjects(1)");
    Do("p.addsubnode(FsDevice,T); Ref& u = p.findnode(T); Ref& t = u.device");
    EXPECT_EQ(WhyNotPasted("t"), "the relevant 3D object layer does not exist in this device");
    Do("t.objectlayers.addmasklayer()");
    EXPECT_EQ(WhyNotPasted("t"), "the relevant object layer is not a 3D object layer");
    Do("t.objectlayers.removelayer(2); t.objectlayers.add3dobjectlayer(); t.paste()");
    EXPECT_EQ(RecordOf(At<FsShape>("t.objects[1]")), RecordOf(Last()));
}

TEST_F(Structures, TheShapesOfOldFilesAreReplacedInTheirPlaces) {
    Do("d.addsidesection(0)");
    const std::string record = RecordOf(Document()), section = "begin <ktSideSection";
    const auto readWith = [&](const std::string& outline, int layer) {
        const std::string old = "begin <FsShape(1.0)> \"\"\n\"w\" 4 30\n" + outline + "\n" + std::to_string(layer);
        return Read(Document(), Replaced(record, section, old + "\n5\nend\n" + section));
    };
    for (const auto& [outline, className] : {std::pair("RECTANGLE(3,2)", "FsRectangle"),
                                             {"ELLIPSE(3,2)", "FsEllipse"},
                                             {"POLYGON(0,0,0,2,3,0)", "FsPolygon"}}) {
        ASSERT_TRUE(readWith(outline, 1)) << lines.warnings;
        FsShape& shape = At<FsShape>("n.device.objects[1]");
        EXPECT_STREQ(shape.getClassName(), className);
        EXPECT_TRUE(shape.IsNegative() && shape.IsGeometryValid());
        EXPECT_EQ(ktPlanPoint(shape.GetSizeZ(), shape.GetSizeX()), ktPlanPoint(3, 2));
        EXPECT_THAT(RecordOf(shape), HasSubstr("\"w\" 4 30 // positionz positionx angle\n1 // objectlayerindex"));
    }
    EXPECT_FALSE(readWith("RECTANGLE(3,2)", 2));
    EXPECT_THAT(lines.warnings, HasSubstr("specified object layer is not a mask layer"));
    EXPECT_FALSE(readWith("REGPOLY(5,0,3,2)", 1));
    EXPECT_THAT(lines.warnings, HasSubstr("Failed to convert obsolete FsShape"));
}

TEST_F(Structures, ASubGridRegionSurroundsItsShapeAndIsChangedThroughIt) {
    const auto box = [&] {
        ktPlanRect rect;
        double ymin = 0, ymax = 0;
        FindShapeSubGridRegion(Last())->GetRegionBox(rect, ymin, ymax);
        return std::vector{rect.left, rect.right, rect.bottom, rect.top, ymin, ymax};
    };
    Do("Ref& s = d.addcuboid(2,10,20,90,30,2,4,6); s.setsubgridregion(4,w,-0.5,1)");
    EXPECT_THAT(box(), AreNear({6, 14, 19.5, 20.5, 26, 34}));
    Do("Ref& m = d.objectlayers.layers[1]; m.settopspec(2); m.topy=7; m.setbottomspec(2); m.bottomy=5");
    Do("Ref& s = d.addrectangle(1,0,0,0,2,2); s.setsubgridregion(2,0,0,0.25)");
    EXPECT_THAT(box(), AreNear({-1, 1, -1, 1, 4.75, 7.25}));

    ktCopyMap map;
    const auto edited = ktCopyOf(Last(), map);
    FindShapeSubGridRegion(*edited)->y.SetExpression(edited->GetNameSpace(), "max(w,1)");
    Do(Last().GetChangeScript(*edited, map).Str());
    EXPECT_NE(FailureOf("s.setsubgridregion(0,1,1,1)"), "");
    EXPECT_EQ(Last().GetNumChildren(), 1);
    EXPECT_THAT(RecordOf(Last()), HasSubstr("\n2 0 0 \"max(w,1)\" // factor borderz borderx bordery\n"));
}

TEST_F(Structures, WhatAnEditHasLeftInvalidOpensWithAWarning) {
    Do("Ref& s = d.insertobjectbyclass(ktSensorZX); s.setyminspec(6); s.ymincoordinate=0.5");
    Do("d.physicallayers.layers[1].thickness=0.25; d.insertobjectbyclass(FsPolygon)");
    Saved();
    Reopen();
    EXPECT_EQ(Document().GetNumObjects(), 2);
    EXPECT_THAT(lines.warnings, testing::AllOf(HasSubstr("Invalid instrument geometry"), HasSubstr("at least 3")));
}

TEST_F(Structures, WhatHasBecomeInvalidCanStillBeChanged) {
    Do("Ref& s = d.insertobjectbyclass(ktSensorZX); s.setyminspec(6); s.ymincoordinate=0.5");
    Do("d.physicallayers.layers[1].thickness=0.25; s.sizex=7; s.setposition(1,2)");
    EXPECT_EQ(Do("s.sizex"), "7");
    EXPECT_EQ(Do("s.positionx"), "2");
    EXPECT_THAT(FailureOf("d.physicallayers.layers[1].thickness=-5"), HasSubstr("must be at least 0"));
    Do("Ref& s = d.insertobjectbyclass(ktSensorZX); s.sizex=7");
    FailureOf("s.sizex=-1");
    EXPECT_EQ(Do("s.sizex"), "7") << "what is valid stays so";
}

TEST_F(Structures, WhateverIsInsertedByClassOpensAgain) {
    for (const ktClassInfo* each : ktAllClasses()) FailureOf(std::string("d.insertobjectbyclass(") + each->name + ")");
    EXPECT_GT(Document().GetNumObjects(), std::size(kEveryShape));
    const std::string saved = Saved();
    Reopen();
    EXPECT_EQ(Saved(), saved) << lines.warnings;
}

// Every member that the structure and its objects publish, now and in future, gets awkward values at random.
TEST_F(Structures, NoStatementLeavesADocumentThatCannotBeOpenedAgain) {
    const char* values[] = {"0",     "1",       "1",    "2",          "2",
                            "3",     "-1",      "-2.5", "0.3",        "90",
                            "1e-9",  "16",      "270",  "1e300",      "-1e300",
                            "w",     "w-2",     "1/0",  "\"\"",       "nan",
                            "inf",   "x",       "//",   "\"a\\\"b\"", "\"a\\nend\\n\"",
                            "1e999", "sqrt(-1)"};
    const char* numbers[] = {"0", "1", "1", "2", "2", "3", "-1", "-2.5", "0.3", "90", "1e-9", "1e300"};
    std::mt19937 random(26);
    const auto pick = [&](const auto& list) -> auto& {
        return list[random() % std::size(list)];
    };
    const auto anyStatementFor = [&](const std::string& path) {
        List<KTCommandElt> published;
        At<KTObject>(path).getChildList(published, true);
        const KTCommandElt& member = published[1 + static_cast<int>(random() % published.size())];
        const std::string name = member.getName().Str(), help = member.getDescription().Str();
        if (name == "startchange") return path;
        if (!member.IsKindOf(kTypeFunction)) return path + "." + name + "=" + pick(values);
        const std::string signature = help.substr(0, help.find(')'));
        const auto count = signature == "(" ? 0 : 1 + std::ranges::count(signature, ',');
        std::string arguments;
        for (int i = 0; i < count; ++i) (arguments += i ? "," : "") += random() % 6 ? pick(numbers) : pick(values);
        return path + "." + name + "(" + arguments + ")";
    };

    Fill();
    for (int round = 0; round < 8; ++round) {
        std::string history;
        for (int i = 0; i < 400; ++i) {
            const std::string paths[] = {"d", "d.objectlayers", "d.physicallayers", "d.objectlayers.layers[1]"};
            const int object = static_cast<int>(random() % (Document().GetNumObjects() + 8)) - 7;
            const std::string statement =
                anyStatementFor(object > 0 ? "d.objects[" + std::to_string(object) + "]" : pick(paths));
            history += statement + "\n";
            FailureOf(statement);
        }
        const int numObjects = Document().GetNumObjects();
        Saved();
        lines.warnings.clear();
        // A code out of range is reported as a syntax error, and replaced.
        for (const char* statement : {"app.closeall()", "app.openproject(p.prj)"}) FailureOf(statement);
        ASSERT_NO_THROW(Do("Ref& p = app.subnodes[1]"); Bind()) << lines.warnings << history;
        ASSERT_EQ(Document().GetNumObjects(), numObjects);
    }
}

TEST_F(Structure, ConstraintsThatAVariableMadeContradictoryRefuseNoOtherEdit) {
    Edit("@.addrectangle(1,0,0,0,2,2); @.objects[1].sizez=w; @.addrectangle(1,9,9,0,1,1)");
    Edit("@.addlockconstraint(1,1); @.addlockconstraint(1,9); @.addlockconstraint(1,5)");
    Do("v.setvariable(w,3)");
    Edit("@.objects[2].setposition(7,7); @.addrectangle(1,9,9,0,1,1)");
    EXPECT_EQ(Document().GetObjectAt(2)->GetPosition(), ktPlanPoint(7, 7));
    Edit("@.removeconstraint(3)");
    Edit("@.removeconstraint(2)");
    EXPECT_EQ(Document().GetNumObjects(), 3);
}

// Opening would replace it by the default.
TEST_F(Structure, ACodeThatNoRecordCanHoldIsRefused) {
    Do("Ref& x = d.addmodeexcitorzx(1,2,30,3); Ref& b = d.addbeamexcitory(1,2,3,4); Ref& s = "
       "d.addrectangle(1,0,0,0,1,1)");
    for (const char* variable :
         {"x.timeenvshape", "x.polarisation", "x.profilemethod", "b.beamparameters.phasefront", "s.grading",
          "d.fdtdparameters.gridtype", "d.fdtdparameters.boundaryconditionxneg", "d.fdparameters.discretisation"}) {
        const std::string before = Do(variable);
        for (const char* code : {"0", "10", "-2147483648"})
            EXPECT_THAT(FailureOf(std::string(variable) + "=" + code), testing::HasSubstr("must be from 1 to "));
        EXPECT_EQ(Do(variable), before);
        Do(std::string(variable) + "=2");
    }
}

}  // namespace
