/*
 * Checks the elements of a circuit through script statements and text records: names, layers,
 * turning, symbol size and hit areas, rebuilding of terminals, and the reading of older records.
 * Two rules recur: a refused statement or record leaves Record() as it was, and what was accepted
 * can be read back. Objects are numbered from 1 in the order of adding. Reading and undoing bind
 * the script names c and d again but no others, so after them objects are reached through
 * d.objects.
 */
#include "circuit.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqport.h"
#include "circuit/passives/vqdirecoupler.h"
#include "circuit/passives/vqfirsection.h"
#include "circuit/passives/vqmzi.h"
#include "circuit/passives/vqyjunction.h"
#include "common/commands/statement.h"

namespace {

using Elements = Circuit;

TEST_F(Elements, ANewCircuitHasOneSymbolLayerAndAddsNothingToAnother) {
    EXPECT_EQ(Number("d.zmax"), 16);
    EXPECT_EQ(Number("d.xmin"), -4);
    // The new circuit has layer 1 alone, so layers 2 and 0 are refused; the third statement lacks
    // a coordinate.
    for (const char* refused : {"d.addfacet(2,0,0)", "d.addfacet(0,0,0)", "d.addfacet(1,0)", "d.addbbref(1,0,0,1)"})
        EXPECT_NE(FailureOf(refused), "") << refused;
    EXPECT_THAT(Names(), IsEmpty());
    // Duplicating layer 1 makes layer 2, and the statement refused above now works.
    Do("d.objectlayers.duplicatelayer(1); Ref& f = d.addfacet(2,0,0)");
    EXPECT_NE(FailureOf("f.setobjectlayerindex(3)"), "");
    // The refused change to layer 3 must leave the facet where it was.
    EXPECT_EQ(Number("f.getobjectlayerindex()"), 2);
    Do("f.setobjectlayerindex(1)");
    EXPECT_EQ(Number("f.getobjectlayerindex()"), 1);
}

TEST_F(Elements, ADefaultNameIsTheFirstFreeOneOfItsSeries) {
    Do("d.addfacet(1,0,0); d.addfacet(1,0,0); d.addfacet(1,0,0); Ref& g = d.addgainwgsection(1,0,0)");
    // Copies Facet-1 and removes it, so Facet-2 is now object 1 and becomes mirror. That frees the
    // numbers 1 and 2, while a contact takes Facet-4.
    Do("d.copyobjects(1); d.removeobject(1); d.objects[1].name=mirror; g.contacts[1].name=Facet-4");
    // The new facet gets the free 1; the pasted one finds its own name taken and gets 2; the last
    // skips 3 and the contact's 4 and gets 5.
    Do("d.addfacet(1,0,0); d.paste(); d.addfacet(1,0,0)");
    EXPECT_THAT(Names(), ElementsAre("mirror", "Facet-3", "GainWGSection-1", "Facet-1", "Facet-2", "Facet-5"));
    EXPECT_EQ(Device().FindObjectByName("Facet-4"), Object<VqElement>(3).GetContact(1));
    // Names are compared with their case.
    EXPECT_EQ(Device().FindObjectByName("Mirror"), nullptr);
}

TEST_F(Elements, AnyNameComesBackFromTheRecord) {
    Do("Ref& f = d.addfacet(1,0,0)");
    EXPECT_THAT(FailureOf("f.name=\"\""), HasSubstr("can not be empty"));
    // Names that look like parts of the record itself: quotes, block marks, a comment sign, line
    // breaks and backslashes, which must come back unchanged.
    for (const char* name :
         {"left mirror", "a,\"b\"", "end", "begin <x(1.0)>", "// name", " x\ny ", "C:\\new", "µ-ring"}) {
        // Reading puts new objects into the circuit, so the facet is addressed by its place and
        // not by f.
        Do(Assign("d.objects[1]", "name", name).Str());
        ASSERT_EQ(Read(Record()), "") << name;
        EXPECT_THAT(Names(), ElementsAre(name));
    }
    // A name without quotes is read as well, up to the comment sign.
    EXPECT_EQ(Read(WithLine(Record(), "-ring", "written by hand // name")), "");
    EXPECT_THAT(Names(), ElementsAre("written by hand"));
}

TEST_F(Elements, TerminalsTurnWithTheirElementAndFaceAwayFromIt) {
    Do("Ref& s = d.addpowersplitter(1,4,2); Ref& g = d.addgainwgsection(1,0,0)");
    // Angles are brought to quarter turns: 30 becomes 0, 80 becomes 90, 135 becomes 180, and 270
    // is kept as -90. Port 2 of the splitter at (4, 2) is offset by (0.25, 0.25); a turn by 90
    // makes that (-0.25, 0.25), hence (3.75, 2.25).
    const struct {
        int asked, angle;
        ktPlanPoint upperRight, portFacing, contactFacing;
    } cases[] = {{30, 0, {4.25, 2.25}, {1, 0}, {0, 1}},
                 {80, 90, {3.75, 2.25}, {0, 1}, {-1, 0}},
                 {135, 180, {3.75, 1.75}, {-1, 0}, {0, -1}},
                 {270, -90, {4.25, 1.75}, {0, -1}, {1, 0}},
                 {-270, -270, {3.75, 2.25}, {0, 1}, {-1, 0}}};
    for (const auto& [asked, angle, upperRight, portFacing, contactFacing] : cases) {
        SCOPED_TRACE(asked);
        Do(ktFormat("s.setangle(%d); g.setangle(%d)", asked, asked).Str());
        EXPECT_EQ(Object<VqElement>(1).GetPlacement().angle, angle);
        EXPECT_THAT(Object<VqElement>(1).GetPort(2)->GetPosition(), IsAt(upperRight.x, upperRight.y));
        EXPECT_THAT(Object<VqElement>(1).GetPort(2)->GetDirection(), IsAt(portFacing.x, portFacing.y));
        EXPECT_THAT(Object<VqElement>(2).GetContact(1)->GetDirection(), IsAt(contactFacing.x, contactFacing.y));
    }
}

TEST_F(Elements, TheSymbolGrowsWithItsTerminalsAndIsHitOnThem) {
    Do("Ref& j = d.addgeneraljoin(1,9,9); j.numrhsports=6; j.refreshports()");
    // Six ports on one side at 0.25 each.
    EXPECT_EQ(Object<VqElement>(1).GetSymbolWidth(), 1.5);
    Do("Ref& g = d.addgainwgsection(1,0,0); g.numcontacts=8; g.refreshcontacts()");
    const VqElement& section = Object<VqElement>(2);
    EXPECT_EQ(section.GetSymbolLength(), 2);
    // Eight contacts share the length 2, 0.25 for each, so the first covers the stretch from -1 to
    // -0.75, where -0.9 lies.
    EXPECT_EQ(section.GetContactIndexAt(-0.9, 0.4), 1);
    EXPECT_EQ(section.GetContactIndexAt(0.9, 0.4), 8);
    // Contacts 4 and 5 meet at 0: 0.1 falls on contact 5, while 0.01 is still in the gap between
    // them.
    EXPECT_TRUE(section.ContainsPoint({0.1, 0.4}));
    EXPECT_FALSE(section.ContainsPoint({0.01, 0.4})) << "between two contacts";
    // The symbol ends at 1, half its length. A point 0.06 outside is hit at the height of the
    // port, but not 0.2 above it.
    EXPECT_TRUE(section.ContainsPoint({1.06, 0})) << "beside a port";
    EXPECT_FALSE(section.ContainsPoint({1.06, 0.2}));
}

TEST_F(Elements, NoStatementLeavesACircuitThatCouldNotBeOpenedAgain) {
    Do("Ref& f = d.addfacet(1,0,0); Ref& j = d.addgeneraljoin(1,2,0); Ref& g = d.addgainwgsection(1,4,0)");
    // The link gives the refused port changes something to lose, and w is 0.25, so the reflection
    // is a valid 0.5.
    Do("Ref& r = d.addfirSection(1,6,0); d.addlink(1,1,2,2,1); f.reflcoeffte=2*w");
    const std::string record = Record();
    for (const char* statement : {"f.numlhsports=2; f.refreshports()", "j.numlhsports=-1; j.refreshports()",
                                  "j.numrhsports=2000000000; j.refreshports()", "g.numcontacts=0; g.refreshcontacts()",
                                  "g.contacts[1].twmodel=3", "r.tailtype=3", "f.reflcoeffte=1.2", "f.inslosstm=-0.1"}) {
        EXPECT_NE(FailureOf(statement), "") << statement;
        // Where an assignment is followed by a refresh, the assignment has to be taken back too
        // when the refresh fails.
        EXPECT_EQ(Record(), record) << statement;
    }
    // This comes to 2, above the 1.2 refused as a plain number.
    Do("f.reflcoeffte=8*w");
    EXPECT_EQ(Read(Record()), "") << "the variable may change again before the next run";
}

TEST_F(Elements, AnEditedCopyBecomesOneStepThatRebuildsWhatItMust) {
    Do("d.addgeneraljoin(1,0,0); d.addfirSection(1,2,0); d.addgainwgsection(1,4,0)");
    const std::function<void(VqElement&)> edits[] = {
        [](VqElement& join) { join.numlhsports = 3; },
        [](VqElement& section) {
            // One port on the left and two on the right. The sum 0.1 + 0.2 is not exactly 0.3 and
            // the text holds a comma, so the script must carry numbers in full and quote strings
            // for the comparison below to hold.
            SmatSpectrum& spectrum = dynamic_cast<VqFIRSection&>(section).smatspectrum;
            spectrum.Alloc(1, 3, 1);
            for (int port = 1; port <= 3; ++port) spectrum.SetPortData(port, port == 1 ? 1 : 2, 1, 1, "id", "a,b");
            spectrum.SetSpectrumIndex(1, 1, 3, 1, 1);
            spectrum.DefineWavelength(1, 1.55);
            spectrum.DefineAmplitude(1, 1, 0.1 + 0.2, -1);
        },
        [](VqElement& section) { section.numcontacts = 2; }};
    std::unique_ptr<VqElement> edited[3];
    for (int i = 0; i < 3; ++i) {
        ktCopyMap map;
        edited[i] = ktCopyOf(Object<VqElement>(i + 1), map);
        // An untouched copy must give an empty script, or closing a sheet without changes would
        // make a step.
        EXPECT_EQ(Object<VqElement>(i + 1).GetChangeScript(*edited[i], map), "");
        edits[i](*edited[i]);
        // One script carries the new values and whatever rebuilds the terminals, and runs as a
        // single step.
        Edit(Object<VqElement>(i + 1).GetChangeScript(*edited[i], map).Str());
    }
    EXPECT_EQ(Object<VqElement>(1).GetPortCounts(), VqPortCounts(3, 1));
    EXPECT_EQ(Object<VqElement>(2).GetPortCounts(), VqPortCounts(1, 2));
    EXPECT_TRUE(Object<VqFIRSection>(2).smatspectrum.EqualsTo(dynamic_cast<VqFIRSection&>(*edited[1]).smatspectrum));
    EXPECT_EQ(Object<VqElement>(3).GetContact(2)->GetName(), "Contact-2");
}

TEST_F(Elements, AFirSectionTakesOtherPortsOnlyWhileNothingSitsOnThem) {
    // Puts a spectrum with one wavelength on the clipboard; the first `left` ports are on side 1,
    // the others on side 2.
    const auto copySpectrum = [](int left, int right) {
        SmatSpectrum spectrum;
        spectrum.Alloc(1, left + right, 0);
        spectrum.DefineWavelength(1, 1.55);
        for (int port = 1; port <= left + right; ++port)
            spectrum.SetPortData(port, port <= left ? 1 : 2, 1, 1, "id", "text");
        TextBlock block;
        spectrum.WriteTB(block, "SMatrix");
        PutOnClipboard(std::string(block.Text()));
    };
    Do("Ref& r = d.addfirSection(1,0,0)");
    EXPECT_EQ(FailureOf("r.pastesmat()"), "Unable to get text block from the clipboard!\n");
    copySpectrum(2, 0);
    EXPECT_THAT(FailureOf("r.pastesmat()"), HasSubstr("Number of RHS ports should be greater than 0"));
    copySpectrum(1, 2);
    // The monitor sits on port 3. Pasting the same numbers of ports again is allowed, as its port
    // stays.
    Do("r.pastesmat(); d.addmonitor(1,1,3); r.pastesmat()");
    copySpectrum(1, 1);
    // With one port on each side port 3 would vanish under the monitor, so the paste is refused
    // and the old spectrum stays.
    EXPECT_THAT(FailureOf("r.pastesmat()"), HasSubstr("is connected by link(s)/monitor(s)/optical source(s)"));
    EXPECT_EQ(Object<VqFIRSection>(1).smatspectrum.GetNumPorts(), 3);
    EXPECT_THAT(Names(), ElementsAre("FIRSection-1", "Monitor-1"));

    // Empties the spectrum while the monitor is still attached; the record must keep enough about
    // the ports to be read.
    Do("r.smatspectrum.alloc(0,0,0)");
    EXPECT_EQ(Read(Record()), "") << "the monitor still needs its port";
}

TEST_F(Elements, OlderRecordsOfPassiveSectionsAreRead) {
    Do("d.adddirecoupler(1,0,0); d.addyjunction(1,0,0); d.addmzi(1,0,0)");
    const std::string record = Record();
    // Puts an older version into the header and that version's line in place of the kappaTE line,
    // each time starting from the current record.
    const auto coupler = [&](const char* version, const char* line) {
        return Read(
            WithLine(Replaced(record, "VqDireCoupler(1.4)", std::string("VqDireCoupler") + version), "kappaTE", line));
    };
    ASSERT_EQ(coupler("(1.3)", "0 0.3 100 3.2 3.6 0 3.1 3.5 0"), "");
    EXPECT_EQ(Object<VqDireCoupler>(1).coeffkappatm, 0.3);
    EXPECT_EQ(Object<VqDireCoupler>(1).length, 100);
    ASSERT_EQ(coupler("(1.2)", "20 3.2 3.6 0 0.9"), "");
    // The value 0.5 stands nowhere in this shorter line, so the reader supplies it.
    EXPECT_EQ(Object<VqDireCoupler>(1).coeffkappate, 0.5);
    // The same line is refused under 1.1: the version decides how a line is read.
    EXPECT_THAT(coupler("(1.1)", "20 3.2 3.6 0 0.9"), HasSubstr("Invalid VqDireCoupler waveguide parameters"));
    EXPECT_THAT(coupler("(1.5)", "20"), HasSubstr("Unsupported version"));

    std::string old =
        WithLine(Replaced(record, "VqYJunction(1.3)", "VqYJunction(1.2)"), "couplingeff11", "0.4 30 3.2 3.6 1");
    old = WithLine(Replaced(old, "VqMZI(1.3)", "VqMZI(1.2)"), "arm1length", "10 2 3.2 3.6 0");
    // The older circuit has no library list, so the block is cut out from its begin up to and
    // including the next end.
    old = Replaced(Replaced(old, "VqDevice(1.10)", "VqDevice(1.9)"), "begin <VqBBLibraryList", "", "end\n");
    ASSERT_EQ(Read(old), "");
    EXPECT_EQ(Object<VqYJunction>(2).length, 30);
    EXPECT_EQ(Object<VqMZI>(3).deltalength, 2);
    EXPECT_EQ(Object<VqMZI>(3).effindextm, 1);
}

TEST_F(Elements, WhatMayNotStandInTheObjectListIsNamed) {
    Do("d.addmzi(1,0,0)");
    const std::string record = Record();
    // The first four exchange the class in the block's header, and the complaints tell a known
    // class that may not stand here from an unknown one. The last two keep the class and spoil a
    // value inside.
    const std::pair<std::string, const char*> cases[] = {
        {Replaced(record, "<VqMZI", "<VqPort"), "VqPort can not be in object list!"},
        {Replaced(record, "<VqMZI", "<VqSection"), "VqSection can not be in object list!"},
        {Replaced(record, "<VqMZI", "<VqJoin"), "Invalid item in VqDevice text block"},
        {Replaced(record, "<VqMZI", "<Unheard"), "Unknown item in VqDevice text block"},
        {Replaced(record, "1 // lhsPort", "0"), "Invalid port in VqMZI text block"},
        {Replaced(record, "1 // objectlayerindex", "2"), "Invalid object layer index: 2"}};
    for (const auto& [text, complaint] : cases) EXPECT_THAT(Read(text), HasSubstr(complaint));
    // After six refused reads the circuit is still the first one.
    EXPECT_EQ(Record(), record);
}

TEST_F(Elements, ASubCircuitHasANameAndTheLayersOfItsRoot) {
    // The inner circuit is added directly and not by a statement, so it is no step of the history.
    Device().AddSubDevice(std::make_unique<VqDevice>())->SetName("inner one");
    Do("d.subvqdevices[1].addfacet(1,1,1); d.subvqdevices[1].addoptosource(1,1,1)");
    EXPECT_EQ(Device().GetSubDevice(VqDevice::getStaticClassInfo(), 1)->GetObjectAt(1)->GetPath(),
              Device().GetPath() + ".subvqdevices[1].objects[1]");
    const std::string record = Record();
    EXPECT_THAT(record, HasSubstr("\"inner one\" // name"));
    // First and last find agree when the word occurs once: the root writes the layers and the
    // inner circuit does not repeat them.
    EXPECT_EQ(record.find("ObjectLayers"), record.rfind("ObjectLayers"));
    EXPECT_EQ(Read(record), "");
    Edit("d.addfacet(1,0,0)");
    Undo();
    // Undoing a step in the outer circuit must bring the inner one back whole, with its name and
    // objects.
    EXPECT_EQ(Record(), record);
}

}  // namespace
