#include <sstream>

#include "instrumentfixture.h"
#include "structure/instruments/ktexcitor.h"

namespace {

class InstrumentRecords : public InstrumentDocument {
protected:
    /// Reads a document that holds one block. Its lines are given with "|" between them, and behind the placement.
    bool Load(const std::string& signature, KTString body, int angle = 0) {
        body.GSub('|', "\n");
        std::string record = empty_;
        const std::size_t objects = record.find('\n', record.find("\"Objects\"")) + 1;
        record.insert(objects, ktFormat("begin <%s>\n1 2 %d\n%s\nend\n", signature.c_str(), angle, body.Chars()).Str());
        lines.warnings.clear();
        TextBlock block;
        return block.LoadBlock(record.c_str()) && Document().ReadBlock(block);
    }

    /// The values of the last object's record behind its placement, in the same form.
    std::string Values() {
        std::string values;
        std::istringstream record(RecordOf(Last()));
        for (std::string line; std::getline(record, line);) {
            if (line.find("//") == line.npos || line.find("positionz") != line.npos) continue;
            std::istringstream words(line.substr(0, line.find("//")));
            const char* separator = values.empty() ? "" : "|";
            for (std::string word; words >> word; separator = " ")
                values += separator + (std::isdigit(word.back()) ? ktFormat("%g", std::stod(word)).Str() : word);
        }
        return values;
    }

private:
    std::string empty_ = RecordOf(Document());
};

TEST_F(InstrumentRecords, NewOnesAreWrittenInTheFormatOfTheirFiles) {
    Add("addboxsensor(1,2,3,4,2)");
    Add("addbeamexcitory(1,2,3,4)");
    Add("addmodesensorzx(1,2,0,3)");
    Add("addelectricalsource(1,2,3,4,2)");
    KTString record = RecordOf(Document());
    while (record.Contains("\n ")) record.GSub("\n ", "\n");
    for (const char* part :
         {"begin <ktBoxSensor(1.2)>",
          "3.000000 4.000000 // sizez sizex\n3 2 1.000000 // ymaxspec ymaxlayer ymaxcoordinate\n"
          "5 2 1.000000 // yminspec yminlayer ymincoordinate\n\"\" // name\n1 // transformtype\n"
          "0 5 0.1// volenable voltimerange volrunavgwgt\nend\n",
          "2 0 1.000000 // ypositionspec ypositionlayer ypositioncoordinate\n"
          "3 2 20.000000 0.000000 // timeenvshape timeenvwidthspec timeenvwidth timeenvdelay\n\"\" // timeenvfunction\n"
          "1 1.550000 0.000000 0.000000 1.000000e+00 // chirpswitch wavelength endwavelength phase power\n"
          "\"\" // phasefunction\n1 // upward\nbegin <ktBeamYParameters(1.0)>",
          "1.550000 1 // wavelength modesolver\n1 0 1 1 // polarisation modeorder nummodes profilemethod\n"
          "\"\" // importfile\n",
          "2 // timeevolvingsignaltype\n1.000000 1.000000 0.000000 1000.000000 100000.000000 // startbias endbias "
          "modulationamplitude modulationperiod durationperiod \n\"sin(t)\" // genericfunction\n"})
        EXPECT_THAT(record.Str(), HasSubstr(part));
}

TEST_F(InstrumentRecords, EveryValueSurvivesSavingOpeningAndUndo) {
    const std::string sensor = "#.name=\"a // 50%s\"; #.transformtype=2;";
    const std::string mode = "#.modesolver=3; #.modeorder=w; #.profilemethod=2; #.setimportfile(\"a,b) %d.bmf\");";
    const std::string excitor =
        "#.timeenvshape=6; #.timeenvwidthspec=3; #.timeenvdelay=w; #.timeenvexpr=\"exp(-t/2)\"; #.chirpswitch=3;"
        "#.phaseexpr=\"max(t,2)\"; #.power=w/3; #.endwavelength=1e-20;";
    const std::string changes[] = {
        sensor + "#.sizex=w",
        sensor + mode + "#.nummodes=w+1; #.polarisation=2",
        "#.upward=0; #.setypositionspec(6); #.ypositioncoordinate=w/7",
        "#.volenable=1; #.voltimerange=1.2345678; #.volrunavgwgt=1e-20",
        excitor + mode + "#.polarisation=2",
        "#.power=0.12345678901234",
        "#.polarisation=2",
        excitor + "#.upward=0; #.beamparameters.phasefront=3; #.beamparameters.pivotxalign=2; #.beamparameters.tiltx=w",
        "#.coherent=0; #.coherencespec=4; #.coherence=w",
        "#.signalspec=3; #.genericfunction=\"2*t\"; #.endbias=w",
    };
    for (int i = 0; const std::string& change : changes) {
        Add(kAddEachKind[i++]);
        Edit(change);
    }
    for (const char* obsolete : {"ktDipoleZXExcitor", "ktDipoleYExcitor", "FsAppPlacedShapeObject"})
        Add(std::string("insertobjectbyclass(") + obsolete + ")");
    const std::string record = RecordOf(Document());
    for (const char* part :
         {"\"a // 50%s\"", "\"a,b) %d.bmf\"", "\"w/3\" // chirp", "0.12345678901234", "1.2345678 1e-20"})
        EXPECT_THAT(record, HasSubstr(part));

    SaveAndReopen();
    EXPECT_EQ(RecordOf(Document()), record);
    Edit("@.removeobject(1)");
    History().Undo();
    EXPECT_EQ(RecordOf(Document()), record);
    EXPECT_EQ(lines.warnings, "");
}

TEST_F(InstrumentRecords, EveryOlderVersionReadsAsItsPresentForm) {
    // The ways of giving the second layer, and what all of them become
    const std::string index = "2|", old = "1 2 0|1 2 0 0|", specs = "3 2 1|5 2 1|";
    // The excitor's lines: the oldest, the second and the present
    const std::string first = "1.3 2 40 7|", second = "1.3 2 3 40 7 10|", wave = "2 3 40 0|\"\"|1 1.3 0 10 7|\"\"|";
    const std::string inSteps = "2 1 40 0|\"\"|1 1.3 0 0 ", afterFirst = inSteps + "7|\"\"|",
                      onlySteps = inSteps + "1|\"\"|", noWave = "3 2 20 0|\"\"|1 1.55 0 0 1|\"\"|";
    const std::string beamLines = "2 3 4|2|2 5 3 6 7|8 9|10 11|12 13",
                      beam = "begin <ktBeamYParameters(1.0)>|" + beamLines + "|end";
    const std::string line = "5|" + specs, dipole = "0 5|" + specs, point = "0 0|" + specs;
    const struct {
        const char* signature;
        std::string body, values;
    } cases[] = {
        {"ktSensorZX(1.1)", old + "\"a\"|5", line + "\"a\"|1"},
        {"ktSensorZX(1.0)", "1 0 0|1 0 0 0|no name|5", "5|1 0 1|2 0 1|\"\"|1"},
        {"ktSensorZX(1.0)", "2 0 \"w\"|2 0 0.5 0|\"a\"|5", "5|6 0 \"w\"|6 0 0.5|\"a\"|1"},
        {"ktSensorZX(1.2)", line + "\"a\"", line + "\"a\"|1"},
        {"ktModeSensorZX(1.0)", old + "\"a\"|5|3 4 2 1 1.3", line + "\"a\"|1|1.3 1|1 3 4 2|\"\""},
        {"ktModeSensorZX(1.1)", old + "\"a\"|5|1.3 2|2 3 4 1|\"f\"", line + "\"a\"|1|1.3 2|2 3 4 1|\"f\""},
        {"ktSensorY(1.1)", "4 2 1|\"a\"|5 6 0", "5 6|4 2 1|\"a\"|1|0"},
        {"ktSensorY(1.2)", "5 6|4 2 1|\"a\"|0", "5 6|4 2 1|\"a\"|1|0"},
        {"ktBoxSensor(1.0)", dipole + "\"a\"", dipole + "\"a\"|1|0 5 0.1"},
        {"ktBoxSensor(1.1)", dipole + "\"a\"|2", dipole + "\"a\"|2|0 5 0.1"},
        {"ktPlaneExcitorZX(1.0)", index + "5 2 9", line + noWave + "2"},
        {"ktPlaneExcitorZX(1.1)", index + "5 2 9", line + noWave + "2"},
        {"ktPlaneExcitorZX(1.2)", old + "5 2 9", line + noWave + "2"},
        {"ktPlaneExcitorZX(1.3)", old + "1.3 2 40|5 2", line + onlySteps + "2"},
        {"ktPlaneExcitorZX(1.4)", old + second + "5 2", line + wave + "2"},
        {"ktPlaneExcitorZX(1.5)", line + "1.3 2 1 40 7|2", line + afterFirst + "2"},
        {"ktGaussianExcitorZX(1.0)", index + "5 2 9", line + noWave + "2"},
        {"ktGaussianExcitorZX(1.2)", old + first + "5 2", line + afterFirst + "2"},
        {"ktGaussianExcitorZX(1.4)", line + second + "2", line + wave + "2"},
        {"ktModeExcitorZX(2.0)", old + "5|2 1.3 2 40", line + onlySteps + "2|1|0 1|\"\""},
        {"ktModeExcitorZX(2.1)", old + "5|3 2 1 1.3 2 40", line + onlySteps + "1|1|3 2|\"\""},
        {"ktModeExcitorZX(2.2)", old + first + "5 2|3 2", line + afterFirst + "2|1|3 2|\"\""},
        {"ktModeExcitorZX(2.3)", old + second + "5 2|3 2", line + wave + "2|1|3 2|\"\""},
        {"ktModeExcitorZX(2.4)", old + second + "5 2|3|4 2|\"f\"", line + wave + "2|3|4 2|\"f\""},
        {"ktModeExcitorZX(2.5)", line + second + "2|3|4 2|\"f\"", line + wave + "2|3|4 2|\"f\""},
        {"ktBeamExcitorY(1.0)", "4 2 1|" + second + "5 6 0|" + beam, "5 6|4 2 1|" + wave + "0|" + beamLines},
        {"ktBeamExcitorY(1.1)", "5 6|4 2 1|" + second + "0|" + beam, "5 6|4 2 1|" + wave + "0|" + beamLines},
        {"ktDipoleExcitor(1.0)", dipole + second + "2 1 0.5", dipole + wave + "2 1 1 100"},
        {"ktDipoleExcitor(1.1)", dipole + second + "2 0 3 8", dipole + wave + "2 0 3 8"},
        {"ktDipoleZXExcitor(1.1)", "2", point + noWave + "3 1 1 100"},
        {"ktDipoleZXExcitor(1.2)", old + "5 1 1.3 2 40", dipole + onlySteps + "1 1 1 100"},
        {"ktDipoleZXExcitor(1.3)", old + first + "5 1", dipole + afterFirst + "1 1 1 100"},
        {"ktDipoleZXExcitor(1.4)", old + wave + "5 1", dipole + wave + "1 1 1 100"},
        {"ktDipoleYExcitor(1.0)", index + "1 2 1.3 2 40", "0 0|4 2 1|4 2 1|" + onlySteps + "1 1 1 100"},
        {"ktDipoleYExcitor(1.2)", old + "2 1.3 2 40", point + onlySteps + "2 1 1 100"},
        {"ktDipoleYExcitor(1.3)", old + first + "2", point + afterFirst + "2 1 1 100"},
        {"ktElectricalSource(1.1)", dipole + "3|1 2 3 4 5|\"t\"", dipole + "3|1 2 3 4 5|\"t\""},
    };
    for (const auto& [signature, body, values] : cases) {
        SCOPED_TRACE(signature);
        ASSERT_TRUE(Load(signature, body)) << lines.warnings;
        EXPECT_EQ(Values(), values);
        EXPECT_EQ(lines.warnings, "");
    }

    ASSERT_TRUE(Load("ktModeExcitorZX(1.0)", old + "2 1.3 2 40", 30));
    EXPECT_EQ(Values(), "2|1 0 1|2 0 1|" + onlySteps + "2|1|0 1|\"\"");
    EXPECT_EQ(Ask({"positionx", "angle"}), "0 0") << "it spans the document, which reaches from -1 to 1";

    for (const auto& [angle, sizes] : {std::pair(90, "5 0"), {180, "0 5"}, {30, "0 5"}, {120, "5 0"}}) {
        ASSERT_TRUE(Load("ktDipoleZXExcitor(1.4)", old + wave + "5 1", angle));
        EXPECT_EQ(Ask({"sizez", "sizex", "angle"}), std::string(sizes) + " 0");
        EXPECT_EQ(lines.warnings.find("Approximating") != std::string::npos, angle % 90 != 0);
    }
}

TEST_F(InstrumentRecords, ACodeOutOfRangeIsReportedAndReplacedAndBadGeometryIsKept) {
    const std::string line = "5|3 2 1|5 2 1|";
    ASSERT_TRUE(Load("ktModeExcitorZX(2.6)", line + "7 5 40 0|\"\"|4 1.3 0 0 1|\"\"|3|0|1 3|\"\""));
    EXPECT_EQ(Values(), line + "3 2 20 0|\"\"|1 1.3 0 0 1|\"\"|1|1|1 1|\"\"");
    for (const char* what : {"time envelope shape: 7", "time envelope width specification: 5", "chirp specification: 4",
                             "polarisation: 3", "mode solver: 0", "profile method: 3"})
        EXPECT_THAT(lines.warnings, HasSubstr(std::string("Invalid ") + what + "\n   in "));

    ASSERT_TRUE(Load("ktDipoleExcitor(1.1)", "0 " + line + "1.3 2 3 40 7 10|4 0 5 8", 30));
    EXPECT_EQ(Ask({"polarisation", "coherencespec", "coherence", "angle"}), "3 1 100 0");

    ASSERT_TRUE(Load("ktModeSensorZX(1.3)", line + "\"a\"|1|1.3 1|1 0 1 1|\"\"", 90));
    EXPECT_THAT(lines.warnings, HasSubstr("Invalid mode sensor geometry"));
    ASSERT_TRUE(Load("ktSensorZX(1.3)", "5|2 0 1|1 0 1|\"upside down\"|1"));
    EXPECT_THAT(lines.warnings, HasSubstr("Invalid instrument geometry"));
    EXPECT_EQ(Ask({"name"}), "upside down");
}

TEST_F(InstrumentRecords, ADocumentWithACodeOutOfRangeOrOnePeriodicSideOpensWholeAndSaysWhatItMended) {
    Add("addmodeexcitorzx(0,0,0,1)");
    Edit("@.fdtdparameters.overridexneg=1; @.fdtdparameters.boundaryconditionxneg=3");
    Last<ktExcitor>().timeEnvShape = 9;
    SaveAndReopen();
    EXPECT_THAT(lines.warnings, HasSubstr("Invalid time envelope shape: 9"));
    EXPECT_THAT(lines.warnings, HasSubstr("Periodic boundary condition in the negative x-direction but not"));
    EXPECT_FALSE(GetSyntaxErrFlag());
    EXPECT_EQ(Ask({"timeenvshape"}), "3");

    lines.warnings.clear();
    SaveAndReopen();
    EXPECT_EQ(lines.warnings, "");
}

TEST_F(InstrumentRecords, ALineThatCannotBeReadIsNamed) {
    const std::string beam = "5 6|4 2 1|1.3 2 3 40 7 10|0";
    const std::array<std::string, 3> cases[] = {
        {"ktSensorZX(1.4)", "", "Unsupported version"},
        {"ktModeExcitorZX(1.1)", "", "Unsupported version"},
        {"ktSensorY(1.3)", "5", "Invalid instrument parameters: 5\n   required format: sizez sizex\n"},
        {"ktGaussianExcitorZX(1.0)", "4|5 2 9", "Invalid physical layer index: 4\n   in gaussian excitor parameters"},
        {"ktGaussianExcitorZX(1.0)", "2|5 2", "required format: width polarisation excitationlength\n"},
        {"ktGaussianExcitorZX(1.5)", "5|3 2 1|5 2 1|2 3 40 0|\"\"|1 1.3 0 10", "Invalid wave parameters"},
        {"ktBeamExcitorY(1.1)", beam, "Missing beam parameters: end"},
        {"ktBeamExcitorY(1.1)", beam + "|begin <ktText(1.0)>|end", "Missing beam parameters: begin <ktText"},
        {"ktBeamExcitorY(1.1)", beam + "|begin <ktBeamYParameters(1.0)>|1 1 1|1|1 0 1 0 0|0 0|end",
         "required format: refplanepivotdistance refplanerotation"},
    };
    for (const auto& [signature, body, message] : cases) {
        EXPECT_FALSE(Load(signature, body)) << message;
        EXPECT_THAT(lines.warnings, HasSubstr(message));
    }
}

}  // namespace
