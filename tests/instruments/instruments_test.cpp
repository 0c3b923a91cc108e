#include "instrumentfixture.h"
#include "structure/instruments/ktprofileexcitors.h"
#include "structure/instruments/ktsensors.h"

namespace {

using Instruments = InstrumentDocument;

TEST_F(Instruments, EachAddCommandPutsItsClassWhereItsArgumentsSay) {
    const struct {
        const char* className;
        double angle, sizeZ, sizeX, yMin, yMax;
    } expected[] = {
        {"ktSensorZX", 30, 0, 3, 1, 1.5},          {"ktModeSensorZX", 180, 0, 3, 0, 3.5},
        {"ktSensorY", 0, 3, 4, 3.5, 3.5},          {"ktBoxSensor", 0, 3, 4, 1, 1.5},
        {"ktModeExcitorZX", 30, 0, 3, 0, 3.5},     {"ktPlaneExcitorZX", 30, 0, 3, 1, 1.5},
        {"ktGaussianExcitorZX", 30, 0, 3, 1, 1.5}, {"ktBeamExcitorY", 0, 3, 4, 0, 0},
        {"ktDipoleExcitor", 0, 3, 4, 1, 1.5},      {"ktElectricalSource", 0, 3, 4, 1, 1.5},
    };
    for (int i = 0; const auto& [className, angle, sizeZ, sizeX, yMin, yMax] : expected) {
        Add(kAddEachKind[i++]);
        const ktInstrument& added = Last();
        EXPECT_STREQ(added.getClassName(), className);
        EXPECT_THAT((std::array{added.GetPosition().x, added.GetPosition().y, added.GetPlacement().angle.GetValue(),
                                added.GetSizeZ(), added.GetSizeX(), added.GetYMin(), added.GetYMax()}),
                    testing::ElementsAre(1, 2, angle, sizeZ, sizeX, yMin, yMax))
            << className;
    }
    EXPECT_EQ(Document().GetReferenceSensor(), Document().GetObjectAt(1));

    Add("adddipoleexcitor(0,0,0,0,-1.000000,2.000000)");
    EXPECT_EQ(Ask({"polarisation", "getymaxspec()"}), "2 2");
}

TEST_F(Instruments, AnAddCommandThatCannotBeMetAddsNothing) {
    for (const char* command : {"addmodesensorzx(0,0,90,1)", "addsensorzx(0,0,30,1,0)", "addboxsensor(0,0,1,1,4)",
                                "addsensory(0,0,1)", "addsensory(0,0,1,1,1)"})
        ExpectRefusal(std::string("@.") + command);
    EXPECT_NE(FailureOf("p.findnode(S).device.addsensory(0,0,wide,1)"), "");
    Add("addsubfsdevice(0,1,0,1)");
    EXPECT_NE(FailureOf("p.findnode(S).device.subfsdevices[1].addsensory(0,0,1,1)"), "");
    EXPECT_EQ(Document().GetNumObjects(), 0);
}

TEST_F(Instruments, SizeCommandsGoByTheKindOfFootprint) {
    Add("addsensorzx(0,0,0,2,1)");
    Edit("#.setpossize(1,2,-3)");
    ExpectRefusal("#.setpossize(9,9,9,9)");
    ExpectRefusal("#.setsizex(9,9)");
    EXPECT_EQ(Ask({"positionz", "positionx", "sizex"}), "1 2 3");
    EXPECT_NE(FailureOf("p.findnode(S).device.objects[1].sizez"), "");

    Add("addboxsensor(0,0,1,1,2)");
    Edit("#.setpossize(1,2,-3,4)");
    ExpectRefusal("#.setpossize(9,9,9)");
    EXPECT_EQ(Ask({"positionz", "positionx", "sizez", "sizex"}), "1 2 3 4");
}

TEST_F(Instruments, AChangeThatLeavesInvalidGeometryIsTakenBackWhole) {
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"addboxsensor(0,0,1,1,2)", "#.setangle(30)", "Angle = 30"},
        {"addboxsensor(0,0,1,1,2)", "#.sizez=-w", "SizeZ = -w = -2"},
        {"addsensorzx(0,0,30,2,1)", "#.setsizex(0)", "SizeX = 0"},
        {"addmodesensorzx(0,0,0,1)", "#.angle=90", "Angle = 90"},
        {"adddipoleexcitor(0,0,0,1,2,1)", "#.setangle(30)", "Angle = 30"},
        {"addboxsensor(0,0,1,1,2)",
         "#.startchange(); #.sizex=5; #.setyminlayer(3); #.setymaxlayer(1); #.finishchange()", "YMax = 1"},
        {"addboxsensor(0,0,1,1,2)", "#.startchange(); #.setyminspec(6); #.ymincoordinate=w; #.finishchange()",
         "YMin = 2"},
    };
    for (const auto& [add, change, culprit] : cases) {
        Add(add);
        const std::string before = RecordOf(Last());
        ExpectRefusal(change, std::string("because ") + culprit + " would have left it invalid");
        EXPECT_EQ(RecordOf(Last()), before) << change;
    }
    Add("addboxsensor(0,0,0,1,2)");
    Edit("#.setangle(30)");
    EXPECT_EQ(Ask({"angle"}), "30") << "a rectangle without depth is a line, and may be turned";
}

TEST_F(Instruments, AWavelengthStaysGreaterThanNothing) {
    for (const char* add : {"addmodeexcitorzx(0,0,0,1)", "addmodesensorzx(0,0,0,1)"}) {
        Add(add);
        const KTString path = Last().GetPath() + ".wavelength=";
        for (const char* value : {"0", "-w", "-1e-9"})
            EXPECT_THAT(FailureOf((path + value).Str()), HasSubstr("must be greater than 0"));
        EXPECT_EQ(Ask({"wavelength"}), "1.55");
        Do((path + "later").Str());
        EXPECT_EQ(Ask({"wavelength"}), "later") << "it may get its variable yet";
    }
}

TEST_F(Instruments, ALayerThatGivesAHeightCannotBeRemoved) {
    Add("addboxsensor(0,0,1,1,3)");
    Edit("#.setyminlayer(2)");
    for (const char* removal : {"@.physicallayers.removelayer(3)", "@.physicallayers.removelayer(2)"})
        ExpectRefusal(removal);
    EXPECT_EQ(Document().GetPhysicalLayerList()->GetNumLayers(), 3);
}

TEST_F(Instruments, APastedOneBringsItsLayersAndIsToldFromItsOriginal) {
    Add("addplaneexcitorzx(0,0,0,3,1)");
    const int id = Last<ktExcitor>().GetId();
    Edit("@.copyobjects(1); @.paste()");
    EXPECT_NE(Last<ktExcitor>().GetId(), id);
    EXPECT_EQ(Last().GetYMin(), 1.5);

    Add("addsensorzx(0,0,0,3,1)");
    Edit("#.name=out; @.copyobjects(3)");
    Do("p.addsubnode(FsDevice,T); Ref& t = p.findnode(T).device; t.paste(); t.copyobjects(1); t.paste()");
    EXPECT_EQ(At<ktDevice>("t").GetPhysicalLayerList()->GetNumLayers(), 3);
    EXPECT_EQ(Do("t.objects[2].name"), "Copy of out");
    EXPECT_EQ(Do("t.objects[2].getyminlayer()"), "3");
}

TEST_F(Instruments, UndoKeepsIdsReferenceSensorAndTheChangesOfABeam) {
    Add("addsensory(0,0,1,1)");
    Add("addbeamexcitory(0,0,1,1)");
    const int id = Last<ktExcitor>().GetId();
    Edit("#.beamparameters.tiltz=5*w");
    Edit("#.beamparameters.tiltz=1");
    History().Undo();
    Do("v.setvariable(w,3)");
    EXPECT_EQ(Last<ktBeamExcitorY>().beamParameters.tiltZ.GetValue(), 15);
    EXPECT_EQ(Last<ktExcitor>().GetId(), id);
    EXPECT_EQ(Document().GetReferenceSensor(), Document().GetObjectAt(1));
}

TEST_F(Instruments, CrossingsAreDistancesAlongTheCut) {
    const double root2 = std::sqrt(2);
    const struct {
        const char* add;
        ktPlanPoint a, b;
        std::vector<double> distances;
    } cases[] = {
        {"addboxsensor(1,1,4,2,2)", {-5, -5}, {5, 5}, {7.071068, 9.899495}},
        {"addboxsensor(1,1,4,2,2)", {2, 3}, {4, 1}, {root2}},  // a corner
        {"addboxsensor(1,1,4,2,2)", {-5, 3}, {5, 3}, {}},
        {"addsensorzx(1,0,45,2,4)", {-5, 1}, {5, 1}, {5}},
        {"addsensorzx(1,0,90,2,4)", {-5, 0}, {5, 0}, {4, 8}},  // along it
        {"addsensorzx(1,0,0,2,4)", {-5, 3}, {5, 3}, {}},
        {"adddipoleexcitor(1,1,0,0,2,1)", {0, 0}, {5, 5}, {root2}},
        {"adddipoleexcitor(1,1.1,0,0,2,1)", {0, 0}, {5, 5}, {}},
    };
    for (const auto& [add, a, b, distances] : cases) {
        Add(add);
        std::vector<double> found(2);
        found.resize(Last().GetLineCrossings(a, b, found[0], found[1]));
        EXPECT_THAT(found, testing::Pointwise(testing::DoubleNear(1e-6), distances)) << add;
    }
}

TEST_F(Instruments, TheAlignAngleIsTheNearestDirectionOfWhatLiesBelow) {
    Edit("@.addrectangle(1,0,0,20,4,1); @.addrectangle(1,0,0,100,4,1); @.addrectangle(1,9,9,175,1,1)");
    double found = 0;
    for (const auto& [angle, aligned] : {std::pair(0, 20), {70, 100}, {170, 200}, {-70, 280}}) {
        Add(ktFormat("addmodeexcitorzx(0,0,%d,1)", angle).Str());
        ASSERT_TRUE(Last().FindAlignAngle(found));
        EXPECT_EQ(found, aligned);
    }
    Edit("#.setposition(5,-5)");
    EXPECT_FALSE(Last().FindAlignAngle(found));
}

}  // namespace
