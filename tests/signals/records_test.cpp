/*
 * Takes the text records of signals, optical sources, calculator settings and instrument lists
 * from text to object and back, and checks that nothing is lost. BlockOf wraps a body in a header
 * and an end line to be read; BodyOf gives back the bare lines of what was written, so that a test
 * can compare them with the body it began with. Other tests feed short, unknown or older lines and
 * look at what is refused, what is reported and what is still kept.
 */
#include <gmock/gmock.h>

#include "common/files/textblock.h"
#include "editor/objects/ktappobject.h"
#include "support/errors.h"
#include "wx/tdtw/calculator/tdsettings.h"
#include "wx/tdtw/instruments/instrumentlist.h"
#include "wx/tdtw/instruments/junctioninstruments.h"
#include "wx/tdtw/instruments/portinstruments.h"
#include "wx/tdtw/signals/signalelements.h"

namespace {

using testing::HasSubstr;

// The body must be empty or end with a newline, or the closing end would join its last line.
TextBlock BlockOf(const std::string& header, const std::string& body) {
    TextBlock block;
    block.LoadBlock(("begin <" + header + ">\n" + body + "end\n").c_str());
    return block;
}

// Loads the text alone into a fresh block, so that a reader gets just what was written.
TextBlock Reloaded(const TextBlock& written) {
    TextBlock block;
    block.LoadBlock(std::string(written.Text()).c_str());
    return block;
}

/// Without the blanks at the start of its lines.
std::string BodyOf(const TextBlock& written) {
    TextBlock block = Reloaded(written);
    block.GotoBody();
    std::string body;
    while (!block.EOB()) body += std::string(Trimmed(block.gets())) + "\n";
    return body;
}

TEST(SignalRecords, EveryKindOfElementIsWrittenAsReadAndCopiedWithoutLoss) {
    const std::string body =
        "ISOURCE 0.25 // srcType Trise[ns]\n"
        "ramp 1 2 3.000000001 // Tw F1 F2\n"
        "ramp 4 5 // Tw F2\n"
        "sine 1 2 3 4 5 6 // Tw Tp Fbias Fampl Tp2 phase\n"
        "nrz 1 2 3 4 5 6 // Tw Tp Tr F1 F2 seed\n"
        "rz 6 5 4 3 2 1 // Tw Tp Tr F1 F2 seed\n"
        "impulse 1 2 3 4 // Tw Ti bias ampl\n";
    TDsignal signal;
    TextBlock block = BlockOf("tdsignal(1.0)", body), written;
    ASSERT_TRUE(signal.Read(block));
    // Writing the copy instead of the original puts reading, copying and writing into one
    // comparison of text.
    TDsignal copy(signal);
    copy.Write(written);
    EXPECT_EQ(BodyOf(written), body);
    EXPECT_TRUE(copy.EqualsTo(signal));
    // Elements count from 1, so the fifth is the rz line, whose seed goes from 1 to 9. Were the
    // elements shared between the two signals, both would change and still be equal.
    static_cast<TDnrz*>(copy.GetElement(5))->seed = 9;
    EXPECT_FALSE(copy.EqualsTo(signal));
}

TEST(SignalRecords, HoldEveryClassOfElements) {
    // Going through the class list covers a newly registered element without a change here.
    // Classes without a constructor cannot be created and are passed over; the others must read
    // back equal with the values they are created with.
    for (const ktClassInfo* each : ktAllClasses()) {
        if (!each->IsKindOf(TDsignalElt::getStaticClassInfo()) || !each->GetConstructor()) continue;
        TDsignal signal, read;
        signal.InsertElement(ktDowncast<TDsignalElt>(each->CreateObject()));
        TextBlock written;
        signal.Write(written);
        TextBlock block = Reloaded(written);
        EXPECT_TRUE(read.Read(block) && read.EqualsTo(signal)) << each->name << "\n" << written.Text();
    }
}

TEST(SignalRecords, AShortLineIsReportedAndTheRestIsRead) {
    CapturedLines lines;
    TDsignal signal;
    // Three of the four lines are refused: what follows // does not count, so ramp has just one
    // number, and 0,5 is not a number. The upper-case SINE with four numbers is good and becomes
    // the single element.
    TextBlock block =
        BlockOf("tdsignal(1.0)", "vsource 0\nramp 1 // 2\nunknown 3\nsine 1 0.1 0 1 0,5\nSINE 1 0.1 0 1\n");
    EXPECT_FALSE(signal.Read(block));
    EXPECT_EQ(error.code, kErrorSyntax);
    TakeError();
    EXPECT_THAT(lines.warnings, HasSubstr("bad syntax. Instruction was:\nramp 1 // 2"));
    EXPECT_THAT(lines.warnings, HasSubstr("unrecognised signal element. Instruction was:\nunknown 3"));
    EXPECT_THAT(lines.warnings, HasSubstr("bad syntax. Instruction was:\nsine 1 0.1 0 1 0,5"));
    EXPECT_EQ(signal.GetNumElements(), 1);
}

TEST(SignalRecords, ASourceWithoutSignalsSendsNothing) {
    OptoSignal source, defaults;
    TextBlock empty = BlockOf("optosignal(1.0)", ""), written;
    ASSERT_TRUE(source.Read(empty));
    EXPECT_EQ(source.lambdaSignal.srctype, kWavelengthSource);
    EXPECT_EQ(source.powerSignal.getValue(0.5), 0);

    defaults.SetDefaults();
    defaults.Write(written);
    TextBlock block = Reloaded(written);
    // The same source is read a second time, so the block must replace what the empty one left
    // behind.
    ASSERT_TRUE(source.Read(block));
    EXPECT_TRUE(source.EqualsTo(defaults));
}

TEST(SettingsRecords, ZerosBlanksAndAllDigitsSurvive) {
    TDist settings, read;
    // This sum is 0.30000000000000004 and comes back equal only if 17 digits are written.
    settings.totaltime = 0.1 + 0.2;
    // A zero has to be written out, because a missing graphstep reads as 0.01.
    settings.graphstep = settings.nxtransparency = 0;
    settings.lambdacentre = 1.550000001;
    settings.zstep = 1.0 / 3;
    settings.zstepsectionname = "second stage";
    // The // within the file name must not begin a comment.
    settings.inistatefile = "my states//on.sta";
    settings.inistatetype = settings.attemptMergeActLayers = settings.rellambda = 1;
    settings.randseed = -7;
    settings.ennenoise = 0;
    settings.carrieraccelfactor = 2;
    settings.smallSignal = {"a state", 1.0 / 7, 20, 3, 0, 2, 1, 0.123456, 5, 6};

    TextBlock written;
    settings.Write(written, "TDCalculator");
    TextBlock block = Reloaded(written);
    ASSERT_TRUE(read.Read(block));
    EXPECT_TRUE(read == settings) << written.Text();
    EXPECT_THAT(std::string(written.Text()), HasSubstr("noise 1 0 1 "));
    // The record keeps the 2 as it was set; the getter gives 4 for it.
    EXPECT_EQ(read.GetCarrierAccelFactor(), 4);
}

TEST(SettingsRecords, BadLinesAreReportedAndTheOthersKept) {
    CapturedLines lines;
    TDist settings;
    // The block below has no line for this, so reading has to go back to the default 0.01 instead
    // of leaving the 5.
    settings.graphstep = 5;
    // The nested block is skipped up to its own end, so the zstepcalc line behind it is still
    // read.
    TextBlock block =
        BlockOf("td_calc(1.0)", "tstepcalc 1\nTTOT 2\nnoise 0 0\nbegin <x(1.0)>\n1\nend\nzstepcalc 5 sec1\n");
    EXPECT_FALSE(settings.Read(block));
    TakeError();
    EXPECT_THAT(lines.warnings, HasSubstr("unrecognised instruction. Instruction was:\ntstepcalc"));
    EXPECT_THAT(lines.warnings, HasSubstr("bad syntax. Instruction was:\nnoise"));
    EXPECT_EQ(settings.totaltime, 2);
    EXPECT_EQ(settings.zstepsectionname, "sec1");
    EXPECT_EQ(settings.graphstep, 0.01);
}

TEST(InstrumentRecords, EveryKindIsWrittenAsReadAndCopiedWithoutLoss) {
    // The trailing comments are part of what is written, so a change to one in a writer needs the
    // same change here. The // c inside the quotes belongs to the name.
    const std::string body =
        "drivenode \"\" 1 V // type valueName prePlot VorI\n"
        "contact \"a b // c\" 0 2 0.123456789 // type valueName prePlot what zFrac\n"
        "elecsignal \"e\" 1 // type valueName prePlot\n"
        "optosignal \"\" 0 2 // type valueName prePlot PorLam\n"
        "facetP \"\" 0 2 0.01234 -1.5 1 3 // type valueName prePlot dirn(1=out 2=in) responseTime[ns] dlambda[nm] "
        "modepol mmId\n"
        "facetL \"\" 0 2 0.5 1 2// type valueName prePlot dirn(1=out 2=in) responseTime[ns] modePol modeId\n"
        "quantumEffic \"\" 0 0.25 // type valueName prePlot responseTime[ns]\n"
        "smsr \"\" 0 512 3 1 2 5 // type valueName prePlot fftSize skipStep modePol modeIdx filterWidth\n"
        "junctionN \"\" v1 1 0.5 [1 2] [-1 1.5] // type valueName version prePlot z [layers] [x-range]\n"
        "junctionV \"v\" v1 0 1 [2] [3] // type valueName version prePlot z [layers] [x-range]\n";
    InstrumentList list, copy;
    TextBlock block = BlockOf("instrument_list(1.2)", body), written;
    ASSERT_TRUE(list.ReadBlock(block));
    copy.CopyFrom(list).WriteBlock(written);
    EXPECT_EQ(BodyOf(written), body);
    EXPECT_TRUE(copy.EqualsTo(list));
}

TEST(InstrumentRecords, OldLinesAreReadAndUnknownOnesRefused) {
    CapturedLines lines;
    InstrumentList list;
    TextBlock old = BlockOf("instrument_list(1.1)", "FACETP \"\" 0 3 0.1 0\njunctionT \"\" 1 0.25 [2] [0 1]\n");
    ASSERT_TRUE(list.ReadBlock(old));
    // A cast to a reference throws if the line made another kind of instrument. The old line has
    // two numbers fewer than a present one, so modeIdx falls back to 1.
    const auto& power = dynamic_cast<FacetPInstrument&>(*list[1]);
    EXPECT_EQ(power.dirn, kEnteringField);
    EXPECT_EQ(power.modeIdx, 1);
    // The brackets name one layer, which has to fill layer2 as well.
    EXPECT_EQ(dynamic_cast<JuncTInstrument&>(*list[2]).layer2, 2);

    // The empty body leaves the version 1.4 as the sole ground for refusal.
    TextBlock newer = BlockOf("instrument_list(1.4)", ""), unknown = BlockOf("instrument_list(1.2)", "radar \"\" 0\n");
    EXPECT_FALSE(list.ReadBlock(newer));
    EXPECT_THAT(lines.warnings, HasSubstr("Unsupported version"));
    EXPECT_FALSE(list.ReadBlock(unknown));
    // The comma in the quoted name does no harm. The one in 0,5 does, and the 0.5 in the comment
    // cannot stand in for it.
    TextBlock cut = BlockOf("instrument_list(1.2)", "facetP \"a 1,5\" 0 2 0,5 0 1 3 // 0.5\n");
    EXPECT_FALSE(list.ReadBlock(cut)) << "the response time is not 0";
}

}  // namespace
