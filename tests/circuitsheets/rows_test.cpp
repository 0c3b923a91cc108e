// The rows of the sheets: what they are bound to, which lock each other, and what they refuse.

#include <valarray>

#include "circuit/blocks/vqbbref.h"
#include "circuit/blocks/vqdevicelabels.h"
#include "circuit/document/vqdevice.h"
#include "circuit/frame/vqeditorframe.h"
#include "circuit/joins/vqfacet.h"
#include "circuit/sections/vqwgsection.h"
#include "circuit/sheets/circuitsheets.h"
#include "editor/history/ktcommandmanager.h"
#include "editor/objects/ktcopymap.h"
#include "editor/sheets/ktobjectsheets.h"
#include "sheetuser.h"
#include "support/griduser.h"
#include "ui/sheets/complexeditor.h"
#include "ui/sheets/properties.h"
#include "wx/tdtw/launcher/joinmatrices.h"

namespace {

// Splits at white space, so several blanks in a row or one at the end add no empty words. The
// empty braces stand for the iterator that marks the end of the stream.
std::vector<std::string> WordsOf(const std::string& text) {
    std::istringstream in(text);
    return {std::istream_iterator<std::string>(in), {}};
}

// Gives "tsub" for "Tsub" and "nummodeste" for "numTEModes=nummodeste". What follows the "=" is
// taken as it is, including capitals.
std::string ScriptName(const std::string& word) {
    return word.find('=') == word.npos ? Downcase(word).Str() : word.substr(word.find('=') + 1);
}

/// Rows. Where scripts know a value by another name than the row's in lower case, that follows behind "=".
struct Bindings {
    // Script that makes the object and calls it "o", the name under which the sheet is opened and
    // the values are read back.
    const char* setUp;
    const char* rows;
};

// INDICES and COUNTS end in a blank because the compiler joins neighbouring literals: without it
// the last name would run into the next one, as in COUNTS "sponBetaNA".
#define INDICES "effIndexTE effGroupIndexTE effLossTE effIndexTM effGroupIndexTM effLossTM "
#define COUNTS "numTEModes=nummodeste numTMModes=nummodestm "
#define GAIN "d.addgainwgsection(1,0,0);"

TEST_F(CircuitSheets, EveryNumberGoesToItsOwnParameter) {
    // The cases share one circuit and depend on their order. The one for L and C uses the "s" of
    // the case before it, and the wire connects sections that were added further up.
    constexpr Bindings kCases[] = {
        {"Ref& o = d.addwgsection(1,0,0); o.modepol=2", "length Tsub gratPhaseShift " INDICES},
        {"Ref& o = d.adddispwgsection(1,0,0)", "length firLength=dispmodel.firlength tailWidth=dispmodel.tailwidth"},
        {"Ref& o = d.addeamodulator(1,0,0)", "length Tsub " COUNTS "sponBetaNA numContacts ncellW"},
        {"Ref& o = d.addsimplemodulator(1,0,0); o.modepol=2", "resistance length " INDICES},
        {"Ref& o = d.addgaintapersection(1,0,0)", "numSubSections=numsubsecs length ncellW " COUNTS},
        {"Ref& o = d.addfirSection(1,0,0)", "firLength tailWidth"},
        {"Ref& o = d.addyjunction(1,0,0); o.modepol=2", "length " INDICES},
        {"Ref& o = d.adddirecoupler(1,0,0); o.modepol=2", "length coeffKappaTE coeffKappaTM " INDICES},
        {"Ref& o = d.addwgcross(1,0,0); o.modepol=2", "armLength " INDICES},
        {"Ref& o = d.addmzi(1,0,0); o.modepol=2", "arm1Length deltaLength " INDICES},
        {"Ref& s = " GAIN "Ref& o = s.contacts[1]; o.twmenable=1",
         "depth width1 width2 offset1 offset2 drivePosn driveR termPosn termR neff Z R"},
        {"Ref& o = s.contacts[1]; o.twmodel=1", "L C"},
        {"Ref& o = d.addwire(1,3,1,5,1)", "wireR=wireR wireConn1Posn wireConn2Posn"},
        {"Ref& o = d.addoptosource(1,1,1)", "modeIndex"},
    };
    for (const auto& [setUp, rows] : kCases) {
        Do(setUp);
        const std::vector<std::string> words = WordsOf(rows);
        Edit("o", [&](SheetUser& sheet) {
            // Each row gets a number of its own, counted from 2, so two rows that are bound to
            // each other's parameter are noticed. The check after the sheet has closed counts
            // through the same words in the same order.
            for (int value = 2; const std::string& word : words)
                sheet.Enter(word.substr(0, word.find('=')), std::to_string(value++));
        });
        for (int value = 2; const std::string& word : words)
            EXPECT_EQ(Number("o." + ScriptName(word)), value++) << word << " after " << setUp;
    }
}

TEST_F(CircuitSheets, EveryCoefficientGoesToItsOwnParameter) {
    // A wgcross keeps capitals in some of its script names, so these are spelled out behind "="
    // instead of being put in lower case.
    constexpr Bindings kCases[] = {
        {"Ref& o = d.addfacet(1,0,0); o.type=1", "reflCoeffTE insLossTE reflCoeffTM insLossTM"},
        {"Ref& o = d.addpowersplitter(1,0,0); o.issymmetric=0; o.islossy=1; o.isreflecting=1",
         "reflCoupCoeffTE reflCoupCoeffTM coupCoeffL1R1TE=couplingcoeffl1r1te coupCoeffL1R1TM=couplingcoeffl1r1tm "
         "insLossTE reflCoeffTM"},
        {"Ref& o = d.addpowercoupler(1,0,0); o.islossy=1; o.isreflecting=1",
         "coupCoeffL1R2TE coupCoeffL1R2TM insLossTM reflCoeffTE"},
        {"Ref& o = d.addwgcross(1,0,0); o.modepol=2",
         "reflCoeffTE=reflCoeffTE reflCoeffTM=reflCoeffTM coupCoeffL1R2TE=coupcoeffl1r2TE "
         "coupCoeffL1R2TM=coupcoeffl1r2TM"},
    };
    for (const auto& [setUp, rows] : kCases) {
        Do(setUp);
        const std::vector<std::string> words = WordsOf(rows);
        Edit("o", [&](SheetUser& sheet) {
            // The entries are 0.01, 0.02 and so on. Gluing the digit to "0.0" works for up to nine
            // rows; a tenth would be entered as 0.010 and clash with the first.
            for (int value = 1; const std::string& word : words)
                sheet.EnterFraction(word.substr(0, word.find('=')), "0.0" + std::to_string(value++));
        });
        // The product is compared with a small tolerance, since 0.01 * 3, for example, is not the
        // same double as 0.03.
        for (int value = 1; const std::string& word : words)
            EXPECT_DOUBLE_EQ(Number("o." + ScriptName(word)), 0.01 * value++) << word;
    }
}

// No blank at the end here, unlike INDICES: these go into strings that are compared as a whole
// with what Locked gives.
#define TE_INDICES "effIndexTE effGroupIndexTE effLossTE"
#define TM_INDICES "effIndexTM effGroupIndexTM effLossTM"

TEST_F(CircuitSheets, RowsThatDoNotCountAreLockedAtOnce) {
    // A choice made in the sheet, and the complete list of locked rows after it, not just those
    // that were added. The names must stand in the order of the sheet, with single blanks between
    // them.
    struct Step {
        const char *row, *label, *locked;
    };
    const struct {
        const char* setUp;
        const char* lockedAtFirst;
        // Steps build on each other. For the splitter, isGeneral goes to True and back to False,
        // and the list must be the one from before, because isSymmetric is still False. With no
        // steps, just the state on opening is checked.
        std::vector<Step> steps;
    } cases[] = {
        {"Ref& o = d.addfacet(1,0,0)",
         "insLossTE tLRTE rLLTE rRRTE genSMatTE insLossTM tLRTM rLLTM rRRTM genSMatTM",
         {{"type", "Defined", "reflCoeffTE insLossTE genSMatTE reflCoeffTM insLossTM genSMatTM"},
          {"isGeneral", "True",
           "type reflCoeffTE insLossTE tLRTE rLLTE rRRTE reflCoeffTM insLossTM tLRTM rLLTM rRRTM"}}},
        {"Ref& o = d.addpowersplitter(1,0,0); o.isreflecting=1",
         "coupCoeffL1R1TE insLossTE genSMatTE coupCoeffL1R1TM insLossTM genSMatTM",
         {{"isSymmetric", "False", "insLossTE genSMatTE insLossTM genSMatTM"},
          {"isGeneral", "True",
           "isSymmetric isLossy isReflecting coupCoeffL1R1TE insLossTE reflCoeffTE reflCoupCoeffTE coupCoeffL1R1TM "
           "insLossTM reflCoeffTM reflCoupCoeffTM"},
          {"isGeneral", "False", "insLossTE genSMatTE insLossTM genSMatTM"}}},
        {"Ref& o = d.addpowercoupler(1,0,0)",
         "insLossTE reflCoeffTE genSMatTE insLossTM reflCoeffTM genSMatTM",
         {{"isLossy", "True", "reflCoeffTE genSMatTE reflCoeffTM genSMatTM"}}},
        {"Ref& o = d.addwgsection(1,0,0)",
         "numTEModes numTMModes " TM_INDICES,
         {{"modePol", "Both", "numTEModes numTMModes"},
          {"crossSectionDef", "waveguide", "modePol " TE_INDICES " " TM_INDICES}}},
        {"Ref& o = d.addsimplemodulator(1,0,0); o.modepol=2", "Tsub numTEModes numTMModes", {}},
        {"Ref& o = d.addwgcross(1,0,0); o.modepol=1",
         "numTEModes " TE_INDICES " reflCoeffTE coupCoeffL1R2TE numTMModes",
         {{"crossSectionDef", "waveguide", "modePol " TE_INDICES " " TM_INDICES}}},
        {"Ref& o = d.adddirecoupler(1,0,0)",
         TM_INDICES " coeffKappaTM",
         {{"modePol", "TM-like", TE_INDICES " coeffKappaTE"}}},
        {"Ref& s = " GAIN "Ref& o = s.contacts[1]",
         "termPosn termR twemModel neff Z L C R",
         {{"twemEnable", "True", "L C"}, {"twemModel", "from L & C", "neff Z"}}},
        {"Ref& s = d.addtapereamodulator(1,0,0); Ref& o = s.contacts[1]; o.twmodel=1", "twemEnable neff Z", {}},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.setUp);
        Do(each.setUp);
        Edit("o", [&](SheetUser& sheet) {
            EXPECT_EQ(sheet.Locked(), each.lockedAtFirst);
            for (const auto& [row, label, locked] : each.steps) {
                // The locks are read while the sheet is still open, so they have to follow the
                // choice itself and not the closing of the sheet.
                sheet.Choose(row, label);
                EXPECT_EQ(sheet.Locked(), locked) << row << " " << label;
            }
        });
    }
}

TEST_F(CircuitSheets, ARefusedNameKeepsTheSheetOpen) {
    // Two sections are needed, so that the wire has two contacts to join. The default name of the
    // second contact, Contact-2, then serves as a name that is already taken.
    Do(GAIN GAIN "Ref& o = d.addwire(1,1,1,2,1); o.name=Bond");
    // The corrected name may contain quotes, commas and semicolons. Left empty, it gives the wire
    // its default name, Wire-1.
    const struct {
        const char *typed, *message, *corrected, *becomes;
    } cases[] = {
        {"two words", "Names must not contain spaces.", "Bond", "Bond"},
        {"Contact-2", "New name of the wire is found to be the same as another object.", "a\"b,c;", "a\"b,c;"},
        {"a b", "Names must not contain spaces.", "", "Wire-1"},
    };
    for (int ohms = 2; const auto& each : cases) {
        Edit("o", [&](SheetUser& sheet) {
            sheet.Enter("wireName", each.typed);
            // Entered next to the bad name: the resistance must survive the refusal and arrive
            // together with the corrected name. It differs in each round, so a value from the
            // round before would not pass.
            sheet.Enter("wireR", std::to_string(ohms));
            EXPECT_FALSE(sheet.Window().Close());
            EXPECT_THAT(TakeMessages(), ElementsAre(each.message));
            sheet.Enter("wireName", each.corrected);
        });
        EXPECT_EQ(At<VqObject>("o").GetName(), each.becomes);
        EXPECT_EQ(Number("o.wireR"), ohms++);
    }
}

TEST_F(CircuitSheets, OnlyTheEditedComplexCoefficientOfAFacetLosesItsExpression) {
    Do("Ref& o = d.addfacet(1,0,0); o.type=2; o.tlrte=w; o.rrrtm=2*w");
    Edit("o", [](SheetUser& sheet) {
        // Changes the second field alone, the imaginary part. The real part stays at 0.5, the
        // value of 2*w, while the coefficient that was not opened keeps its expression.
        sheet.Open<ktComplexEditor>("rRRTM", [](wxDialog& dialog) {
            dynamic_cast<wxTextCtrl&>(*dialog.FindWindow(ktComplexEditor::kSecondFieldId)).SetValue("0.125");
            Click(*dialog.FindWindow(ktComplexEditor::kOkId));
        });
    });
    const VqFacet& facet = At<VqFacet>("o");
    EXPECT_EQ(facet.te.tlr.GetExpression(), "w");
    EXPECT_EQ(facet.tm.rrr.GetValue(), std::complex<double>(0.5, 0.125));
}

TEST_F(CircuitSheets, ANumberOfPortsMayBeAnExpressionButNotImpossible) {
    Do("Ref& o = d.addgeneraljoin(1,0,0)");
    Edit("o", [](SheetUser& sheet) {
        // None of these may become a number of ports: they are negative, too large, far beyond an
        // int, unknown to the scripts or blank. The grid has to report each one while the sheet is
        // open.
        for (const char* entry : {"-1", "1001", "1e12", "unknown", ""}) {
            sheet.Enter("numLHSPorts", entry);
            EXPECT_NE(sheet.Panel().GetGrid().GetWrongEntry(), "") << entry;
        }
        // A good entry must come last, to replace the refused ones before the sheet closes. With w
        // at 0.25 it gives 3 ports, and the expression itself is stored along with the number.
        sheet.Enter("numLHSPorts", "12*w");
        sheet.Enter("numRHSPorts", "2");
    });
    const VqElement& join = At<VqElement>("o");
    EXPECT_EQ(join.GetPortCounts(), (VqPortCounts{3, 2}));
    EXPECT_EQ(join.numlhsports.GetExpression(), "12*w");
}

TEST_F(CircuitSheets, OnlyANumberThatIsFoundByItselfMayBeLeftBlank) {
    Do("Ref& o = " GAIN "o.sponbetana=0.5");
    Edit("o", [](SheetUser& sheet) {
        sheet.Enter("length", "");
        EXPECT_EQ(sheet.Panel().GetGrid().GetWrongEntry(), "A number is needed.");
        // Clears the complaint about the blank length, so that the next check is about sponBetaNA
        // alone. That one may be blank, and the blank reaches the parameter in place of 0.5.
        sheet.Enter("length", "7");
        sheet.Enter("sponBetaNA", "");
        EXPECT_EQ(sheet.Panel().GetGrid().GetWrongEntry(), "");
    });
    EXPECT_EQ(Number("o.length"), 7);
    EXPECT_EQ(Do("o.sponbetana"), "");
}

/// By the power method: the most by which the matrix scales any field.
double LargestSingularValue(const VqSMatrix& s) {
    // A start without zeros or symmetry, so that it is most unlikely to miss the direction that is
    // scaled most. Its length does not matter, since it is normalised after the first round.
    std::valarray<std::complex<double>> in{{1, 0.3}, {-0.4, 0.7}, {0.2, 0.1}};
    double gain = 0;
    for (int round = 0; round < 2000; ++round) {
        std::valarray<std::complex<double>> back(3);
        // Multiplies by the matrix and then by its conjugate transpose, for three ports. The
        // indices of the matrix start at 1, those of the arrays at 0.
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
                for (int k = 0; k < 3; ++k) back[i] += std::conj(s(j + 1, i + 1)) * s(j + 1, k + 1) * in[k];
        // For a vector of length 1, the length of the product tends to the largest eigenvalue of
        // that double product. A matrix of zeros must not be passed, as the next step divides by
        // this length.
        gain = std::sqrt(std::norm(back[0]) + std::norm(back[1]) + std::norm(back[2]));
        in = back / std::complex<double>(gain);
    }
    // The eigenvalue is the square of the wanted factor, because the matrix was applied twice in
    // each round.
    return std::sqrt(gain);
}

TEST_F(CircuitSheets, ASplitterThatWouldAmplifyIsRefused) {
    Do("Ref& o = d.addpowersplitter(1,0,0); o.issymmetric=0; o.isreflecting=1; o.reflcoeffte=0.3");
    // Enters both shares in one sheet, so they are judged as a pair when it closes, and returns
    // what the splitter holds afterwards. Every call also checks that the resulting matrix scales
    // no field by more than 1 and some field by exactly that, within 1e-12.
    const auto enter = [&](const char* coupling, const char* reflectionCoupling) {
        Edit("o", [&](SheetUser& sheet) {
            sheet.EnterFraction("coupCoeffL1R1TE", coupling);
            sheet.EnterFraction("reflCoupCoeffTE", reflectionCoupling);
        });
        EXPECT_NEAR(LargestSingularValue(CalcPortCouplings(At<VqJoinMma>("o")).value().te), 1, 1e-12);
        return std::pair(Number("o.couplingcoeffl1r1te"), Number("o.reflcoupcoeffte"));
    };
    // What is allowed is no simple range: with a coupling of 0.2, the reflection couplings 0.1,
    // 0.2 and 0.8 are taken, but 0.5 in between is refused further down.
    EXPECT_EQ(enter("0.2", "0.1"), std::pair(0.2, 0.1));
    EXPECT_EQ(enter("0.2", "0.2"), std::pair(0.2, 0.2));
    EXPECT_EQ(enter("0.2", "0.8"), std::pair(0.2, 0.8));
    EXPECT_EQ(enter("0.7", "0.2"), std::pair(0.7, 0.2));
    EXPECT_THAT(TakeMessages(), IsEmpty());
    boxes.answer = wxID_NO;  // gives the changes up
    // The refused pair falls back to the last accepted one, 0.7 and 0.2, so this call has to
    // follow the others. The matrix is still checked inside, now for the old values.
    EXPECT_EQ(enter("0.2", "0.5"), std::pair(0.7, 0.2));
    EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("wrong parameters in the power splitter")));
}

TEST_F(CircuitSheets, ABuildingBlockShowsItsVariablesByType) {
    PlaceBlock();
    Edit("r", [](SheetUser& sheet) {
        EXPECT_EQ(sheet.Rows(), "BBRefName BB BBLibrary Taps Len Gain");
        EXPECT_EQ(sheet.Locked(), "BB BBLibrary");
        EXPECT_EQ(sheet.Text("BB") + ", " + sheet.Text("BBLibrary"), "Delay (1.00), parts.bbl (1.00)");
        // The tip is put together from the declaration of the variable. A missing description
        // shows as "-" and a missing limit as "none".
        EXPECT_EQ(sheet.Row("Len")->GetTip(), "Type: real\nDescription: -\nRangeMin = 10 um\nRangeMax = none");
        sheet.Enter("Len", "800*w");
    });
    // The value must get through to the section inside the block, not just to the reference: 800 *
    // 0.25 = 200.
    EXPECT_EQ(At<VqWGSection>("r.bbrefdevice.objects[1]").length.GetValue(), 200);
}

TEST_F(CircuitSheets, TheExtentsOfTheCircuitAreOneStepAndAnEmptyOneIsRefused) {
    const double top = Number("d.xmax");
    {
        // Lives in a block of its own, so it is set up before the sheet opens and gone before the
        // results are checked.
        const InNextSheet user([](SheetUser& sheet) {
            EXPECT_EQ(sheet.Rows(), "XMin XMax YMin YMax");
            const std::string before = sheet.Text("YMax");
            // The comma belongs to the function and must not split the entry. The result is the
            // larger of 0.25 and 30.
            sheet.Enter("XMax", "max(w,120*w)");
            // An upper limit of -100 leaves no height, so closing is refused. The old text is put
            // back so that the sheet can close at all.
            sheet.Enter("YMax", "-100");
            EXPECT_FALSE(sheet.Window().Close());
            sheet.Enter("YMax", before);
        });
        Editor().EditDeviceProperties(*Editor().GetDevice(), wxDefaultPosition);
    }
    EXPECT_EQ(At<VqDevice>("d").GetDeviceRect().right, 30);
    // The sheet says X for what scripts call z, and Y for what they call x. So a new XMax must
    // leave d.xmax alone, and the check after the undo reads zmax.
    EXPECT_EQ(Number("d.xmax"), top);
    EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("in the x-direction could not be made")));
    Editor().GetCommandManager()->Undo();
    // After a single undo nothing may be left to undo: the refused attempt must not have left a
    // step of its own.
    EXPECT_FALSE(Editor().GetCommandManager()->CanUndo());
    EXPECT_EQ(Number("c.vqdevice.zmax"), 16);
}

TEST_F(CircuitSheets, OnlyTheLabelOfAPortHasASide) {
    PlaceBlock();
    Editor();
    Do("in.addgainwgsection(1,0,0); in.labelslist.setcontactlabel(2,1)");
    // The first label belongs to a port and the second to the contact that the script has just
    // labelled. Access with at() throws if one of them is missing, before anything is read through
    // it.
    const auto labels = At<VqDevice>("in").GetLabelsList().GetLabels();
    const InNextSheet user([](SheetUser& sheet) {
        sheet.Enter("name", "in");
        sheet.Choose("side", "right");
    });
    VqDeviceLabelPropEditor(&Editor(), wxDefaultPosition, *labels.at(0)).Execute();
    EXPECT_EQ(labels[0]->GetText(), "in");
    EXPECT_EQ(labels[0]->GetSide(), VqDeviceLabel::kRight);

    VqDeviceLabelPropEditor ofContact(&Editor(), wxDefaultPosition, *labels.at(1));
    // The sheet is built but never executed, as its rows are all that is needed. A contact has no
    // side to choose.
    EXPECT_EQ(SheetUser(ofContact).Rows(), "name");
}

TEST_F(CircuitSheets, APlacedObjectShowsTheAxesThatItHas) {
    // A local object that is not added to the circuit; it just gets the device as its parent. With
    // one array axis the sheet must show the rows of Axis1 and none for a second axis.
    ktAppPlacedObjectConcrete object;
    object.SetParent(&At<VqDevice>("d"));
    object.SetNumArrayAxes(1);
    const InNextSheet user([](SheetUser& sheet) {
        EXPECT_EQ(sheet.Rows(), "PositionZ PositionX Angle Axis1NumObjects Axis1Spacing");
        sheet.Enter("PositionX", "8*w");
        sheet.Enter("Axis1NumObjects", "3");
    });
    EXPECT_TRUE(ktAppPlacedObjectPropEditor(&Editor(), wxDefaultPosition, object).Execute());
    // The point takes Z first and X second, so 8 * 0.25 = 2 ends up in the second place.
    EXPECT_EQ(object.GetPosition(), ktPlanPoint(0, 2));
    EXPECT_EQ(object.GetAxis1NumObjects(), 3);
}

TEST_F(CircuitSheets, TheSheetOfADocumentAnswersWithStatementsAndLeavesItAlone) {
    auto& device = At<VqDevice>("d");
    ktDevicePropEditor sheet(&Editor(), wxDefaultPosition, device);
    const InNextSheet user([](SheetUser& rows) {
        EXPECT_EQ(rows.Rows(), "ZMin ZMax XMin XMax Temperature MaterialsDatabase");
        rows.Enter("Temperature", "60");
    });
    EXPECT_TRUE(sheet.Execute());
    // Execute reports success, yet the document still has its 25. The new temperature is found in
    // the script alone, which the caller has to run.
    EXPECT_EQ(device.GetTemperature(), 25);
    // No setdim may appear, because the extents were shown but not edited, and rows that stay the
    // same must not produce statements.
    EXPECT_THAT(sheet.GetChangeScript().Str(), testing::AllOf(HasSubstr(".temperature=60"), Not(HasSubstr("setdim"))));
}

}  // namespace
