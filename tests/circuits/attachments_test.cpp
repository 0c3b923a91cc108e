/*
 * Checks how links, wires, drives, sources and monitors hang on the ports and contacts of
 * elements: where they are placed, when adding or copying them is refused, and how they go when
 * their terminals go. The fixture builds one circuit with each kind; the cases change it by script
 * and then read the objects, the text record or the calculator's lists. Objects are numbered in
 * the order of adding, so 1 and 2 are the sections and 3 to 7 the attachments until something is
 * removed.
 */
#include "circuit.h"
#include "circuit/elements/vqelecdrive.h"
#include "circuit/elements/vqelement.h"
#include "circuit/elements/vqlink.h"
#include "circuit/elements/vqmonitor.h"
#include "circuit/elements/vqoptosource.h"
#include "circuit/elements/vqwire.h"
#include "wx/tdtw/calculator/tdcalculator.h"

namespace {

/// Two gain sections, `g` with two contacts and `h`, with a link (object 3), a wire, a drive, a source and a monitor.
class Attachments : public Circuit {
protected:
    Attachments() {
        // The contacts are rebuilt by refreshcontacts, so it has to run before the wire asks for
        // contact 2.
        Do("Ref& g = d.addgainwgsection(1,5,0); Ref& h = d.addgainwgsection(1,8,0); g.numcontacts=2; "
           "g.refreshcontacts()");
        // The first argument is the layer, then come pairs of object and terminal: the link joins
        // port 2 of g to port 1 of h, the wire contact 2 of g to contact 1 of h.
        Do("Ref& link = d.addlink(1,1,2,2,1); Ref& wire = d.addwire(1,1,2,2,1); Ref& drive = d.addcurrdrive(1,1,1)");
        Do("Ref& source = d.addoptosource(1,1,1); Ref& monitor = d.addmonitor(1,2,2)");
    }

    const TDist& Listed() { return Node().GetTDCalculator().settings; }
};

TEST_F(Attachments, TheyFollowTheirElementsAndCannotBeMovedAlone) {
    // The ports lie 0.5 from the centres 5 and 8, and the link leaves each of them straight for
    // 0.3 before it turns: 5.5 to 5.8 and 7.5 back to 7.2.
    EXPECT_THAT(Object<VqLink>(3).GetRoute(), ElementsAre(IsAt(5.5, 0), IsAt(5.8, 0), IsAt(7.2, 0), IsAt(7.5, 0)));
    EXPECT_THAT(Object<VqWire>(4).GetRoute(),
                ElementsAre(IsAt(5.25, 0.45), IsAt(5.35, 0.65), IsAt(7.9, 0.65), IsAt(8, 0.45)));
    EXPECT_THAT(Object<VqElecDrive>(5).GetPosition(), IsAt(4.75, 0.45));
    EXPECT_EQ(Object<VqOptoSource>(6).GetPlacement().angle, 180);
    EXPECT_TRUE(Object<VqOptoSource>(6).ContainsPoint({3.7, 0.25}));
    EXPECT_EQ(Object<VqMonitor>(7).GetPlacement().angle, 45);

    Do("wire.wireconn2posn=0.99; wire.refreshwire(); g.contacts[1].driveposn=0.2; drive.refreshdrive(); "
       "h.setangle(90)");
    // Turned by 90 degrees about (8, 0), port 1 of h moves from (7.5, 0) to (8, -0.5), and the
    // link's straight piece now points down to -0.8.
    EXPECT_THAT(Object<VqLink>(3).GetRoute(), ElementsAre(IsAt(5.5, 0), IsAt(5.8, 0), IsAt(8, -0.8), IsAt(8, -0.5)));
    // The turn brings the contact's middle from (8, 0.45) to (7.55, 0); the position 0.99 puts the
    // wire's end 0.2 further along the contact.
    EXPECT_THAT(Object<VqWire>(4).GetRoute().back(), IsAt(7.55, 0.2));
    EXPECT_THAT(Object<VqElecDrive>(5).GetPosition(), IsAt(4.65, 0.45));
    EXPECT_THAT(Object<VqMonitor>(7).GetPosition(), IsAt(8, 0.5));
    EXPECT_EQ(Object<VqMonitor>(7).GetPlacement().angle, 135);

    // An attachment accepts the place it already has. For the link that is midway between its ends
    // (5.5, 0) and (8, -0.5), which is (6.75, -0.25); the next line is off by 0.00001 and refused.
    Do("link.setposition(6.75,-0.25); source.setposition(4.5,0)");
    EXPECT_EQ(FailureOf("link.setposition(6.75001,-0.25)"), "Can not set the new position of the link!\n");
}

TEST_F(Attachments, ATerminalThatIsMissingOrTakenIsNamedAndNothingIsInserted) {
    const std::string record = Record();
    // Object 3 is the link, which exists but has no ports. Joining a free port to itself is
    // reported as taken, and a voltage drive finds its contact taken by the current drive.
    const std::pair<const char*, const char*> cases[] = {
        {"d.addlink(1,1,1,9,1)", "object 9 is not an element"},
        {"d.addlink(1,3,1,1,1)", "object 3 is not an element"},
        {"d.addlink(1,1,1,2,3)", "\"GainWGSection-2\" has no port 3"},
        {"d.addlink(1,1,1,2,1)", "port 1 of \"GainWGSection-2\" has such a link already"},
        {"d.addlink(1,1,1,1,1)", "port 1 of \"GainWGSection-1\" has such a link already"},
        {"d.addwire(1,2,1,1,2)", "contact 2 of \"GainWGSection-1\" has such a wire already"},
        {"d.addvoltdrive(1,1,1)", "has such a"},
        {"d.addcurrdrive(1,2,0)", "has no contact 0"},
        {"d.addoptosource(1,1,1)", "has such a"},
        {"d.addmonitor(1,2,2)", "has such a"}};
    for (const auto& [statement, complaint] : cases) {
        EXPECT_THAT(FailureOf(statement), HasSubstr(complaint));
        EXPECT_EQ(Record(), record) << statement;
    }
    // Different kinds share a terminal: port 1 of g has a source and still takes a link. Contact 1
    // of h takes a second wire from another contact, while the same pair in reverse was refused
    // above.
    Do("d.addlink(1,1,1,2,2); d.addwire(1,1,1,2,1)");

    // A record has to pass the checks that statements pass; here the link would join port 2 of
    // object 1 to itself.
    EXPECT_THAT(Read(WithLine(record, "idxobj1 idxport1", "1 2 1 2")), HasSubstr("Invalid second port index: 2"));
    EXPECT_THAT(Read(WithLine(record, "idxobj1 idxcontact1", "1 3 2 1")), HasSubstr("Invalid first contact index: 3"));
    EXPECT_THAT(Read(WithLine(record, "idxobj idxport", "3 1")), HasSubstr("Invalid element index: 3"));
}

TEST_F(Attachments, TheyGoWithTheirTerminalsInOneChange) {
    struct Counter : ktEventListener {
        void OnEvent(ktEvent&, int) override { ++changes; }
        int changes = 0;
    } counter;
    // Done before the counter listens, so that it counts the refresh alone.
    Do("g.contacts[1].width1=7; g.numcontacts=1");
    counter.ListenTo(Device().GetEventNode(), KTEVT_CHANGED);
    Object<VqElement>(1).RefreshContacts();
    // The contact and the wire on it go together, and listeners hear of it once.
    EXPECT_EQ(counter.changes, 1);
    EXPECT_THAT(Names(), ElementsAre("GainWGSection-1", "GainWGSection-2", "link", "CurrentDrive-1", "OptoSource-1",
                                     "Monitor-1"));
    // The contact that stays is kept with its settings, not made anew.
    EXPECT_EQ(Number("g.contacts[1].width1"), 7);

    // The number of ports is unchanged, yet the refresh drops the link and the source on g; the
    // monitor sits on h and stays.
    Do("g.refreshports()");
    EXPECT_THAT(Names(), ElementsAre("GainWGSection-1", "GainWGSection-2", "CurrentDrive-1", "Monitor-1"));
    // The port at the far end of the link must be released too.
    EXPECT_EQ(Object<VqElement>(2).GetPort(1)->GetLinkedPort(), nullptr);
    EXPECT_TRUE(Listed().optoSignals.empty());
    EXPECT_NE(FailureOf("source.name"), "");
}

// A circuit with any other value could not be opened again.
TEST_F(Attachments, WhatTheirInstrumentsMeasureCannotBeAssigned) {
    for (const char* statement :
         {"g.contacts[1].voltinst.what=2", "drive.currinst.vori=0", "source.powerinst.porlam=2"})
        EXPECT_THAT(FailureOf(statement), HasSubstr("read only"));
}

TEST_F(Attachments, OneIsCopiedOnlyTogetherWithItsElements) {
    Do("d.copyobjects(1,3,4,5); d.paste(0,3)");
    EXPECT_THAT(lines.warnings, HasSubstr("A selected link is connected to an unselected element."));
    // Link and wire also need h, which is not selected, so just the section and its drive are
    // pasted: 7 + 2 = 9.
    ASSERT_EQ(Device().GetNumObjects(), 9);
    EXPECT_EQ(Object<VqElecDrive>(9).GetContact(), Object<VqElement>(8).GetContact(1));
    EXPECT_EQ(Object<VqElecDrive>(9).GetName(), "CurrentDrive-2");
    EXPECT_EQ(Listed().signals.size(), 2);

    const int numCopied = ktGetClipboard().GetCount();
    EXPECT_THAT(FailureOf("d.copyobjects(4)"), HasSubstr("can only be copied together with what it is connected to"));
    // A refused copy leaves the clipboard as it was.
    EXPECT_EQ(ktGetClipboard().GetCount(), numCopied);
}

TEST_F(Attachments, TheCopyBehindASheetTakesNothingOverAndSurvivesTheElement) {
    ktCopyMap map;
    const auto wire = ktCopyOf(Object<VqWire>(4), map);
    const auto drive = ktCopyOf(Object<VqElecDrive>(5), map);
    // The copied drive knows its contact, but the contact goes on pointing to the original.
    EXPECT_EQ(Object<VqElement>(1).GetContact(1)->GetDrive(), &Object<VqElecDrive>(5));
    wire->wireR = 5;
    // A resistance moves nothing, so the script needs no refreshwire; the end position set next
    // does change the route.
    EXPECT_THAT(Object<VqWire>(4).GetChangeScript(*wire, map).Str(), testing::Not(HasSubstr("refreshwire")));
    wire->wireconn1posn = 0;
    Edit(Object<VqWire>(4).GetChangeScript(*wire, map).Str());
    EXPECT_THAT(Object<VqWire>(4).GetRoute().front(), IsAt(5.15, 0.45));

    const auto contact = ktCopyOf(dynamic_cast<VqContact&>(*Object<VqElement>(1).GetContact(1)), map);
    contact->driveposn = 1;
    Edit(Object<VqElement>(1).GetContact(1)->GetChangeScript(*contact, map).Str());
    // The contact's middle is at 4.75, and driveposn 1 puts the drive 0.1 to its right.
    EXPECT_THAT(Object<VqElecDrive>(5).GetPosition(), IsAt(4.85, 0.45));

    Do("d.removeobject(1)");
    // The copies outlive the element they were attached to, so its removal has to detach them as
    // well.
    EXPECT_FALSE(wire->IsAttached() || drive->IsAttached());
}

TEST_F(Attachments, TheCalculatorListsInstrumentsByKindAndThenByObject) {
    // Inserted for h before g, and for the monitor with facetL before facetP, so that the order
    // checked below cannot come from the order in the monitor's list.
    Do("h.instrumentlist.insert(junctionG,1); g.instrumentlist.insert(junctionG,1); "
       "h.instrumentlist.insert(junctionN,2)");
    Do("g.contacts[2].enablecurrinst=1; h.contacts[1].enablevoltinst=1");
    Do("monitor.instrumentlist.insert(facetL,1); monitor.instrumentlist.insert(facetP,2)");
    Do("source.enableoptolinst=1; drive.enablevoltinst=1; drive.enablecurrinst=1; monitor.name=out");
    EXPECT_EQ(FailureOf("monitor.instrumentlist.insert(junctionN,1)"),
              "Incorrect type of instrument for the monitor!\n");

    const auto listed = [&] {
        std::vector<KTObject*> instruments(Listed().instruments.begin(), Listed().instruments.end());
        return instruments;
    };
    const auto at = [&](const char* path) { return &At<KTObject>(path); };
    const InstrumentList& watching = Object<VqMonitor>(7).instrumentlist;
    // Three at the sections, two at contacts, two at the monitor, one at the source and two at the
    // drive.
    ASSERT_EQ(listed().size(), 10u);
    EXPECT_THAT(std::span<KTObject* const>(listed()).first(7),
                ElementsAre(at("drive.currinst"), at("drive.voltinst"), at("source.lambdainst"), watching[2],
                            watching[1], at("h.contacts[1].voltinst"), at("g.contacts[2].currinst")));
    EXPECT_STREQ(Listed().instruments[8]->getClassName(), "JuncNInstrument");
    EXPECT_STREQ(Listed().instruments[9]->OwnerText(), "GainWGSection-1");
    EXPECT_STREQ(Listed().instruments[4]->OwnerText(), "out");

    Do("drive.enablecurrinst=0; monitor.instrumentlist.delete(1); g.numcontacts=1; g.refreshcontacts()");
    // Three are gone: the drive's current, one of the monitor's, and the one on contact 2 of g,
    // which went with its contact.
    EXPECT_EQ(listed().size(), 7u);
    Do("monitor.instrumentlist.insert(facetL,1)");
    EXPECT_EQ(listed().size(), 8u);
}

TEST_F(Attachments, OlderRecordsOfASourceAreRead) {
    // The record is taken once, at capture, so each call starts from the current format and not
    // from what the call before has read.
    const auto read = [&, record = Record()](const char* version, const char* line) {
        return Read(WithLine(Replaced(record, "VqOptoSource(1.3)", version), "enableoptopinst", line));
    };
    ASSERT_EQ(read("VqOptoSource(1.2)", "1 0 1"), "");
    EXPECT_EQ(Object<VqOptoSource>(6).modepol, 1);
    EXPECT_EQ(Listed().instruments.size(), 1);
    ASSERT_EQ(read("VqOptoSource(1.1)", "0 1"), "");
    EXPECT_EQ(Object<VqOptoSource>(6).modeindex, 1);
    EXPECT_THAT(read("VqOptoSource(1.0)", "0 1"), HasSubstr("enableOptoPInst"));
    EXPECT_EQ(Listed().optoSignals.size(), 1) << "the circuit that stays keeps its signals";
}

}  // namespace
