// The windows that the rows of the sheets open.

#include <wx/uiaction.h>

#include "circuit/elements/vqmonitor.h"
#include "circuit/frame/vqeditorframe.h"
#include "circuit/joins/vqfacet.h"
#include "circuit/passives/vqfirsection.h"
#include "circuit/sections/vqgainwgsection.h"
#include "editor/history/ktcommandmanager.h"
#include "sheetuser.h"
#include "ui/dialogs/textedframe.h"
#include "ui/sheets/listeditor.h"

namespace {

// Positions in the IDC_VALTYPE choice. They must stay 0 and 1, because the test of refused entries
// finds the other form as 1 - form.
constexpr int kLinear = 0, kDecibel = 1;

TEST_F(CircuitSheets, ACoefficientTypedInDecibelsKeepsAllItsDigits) {
    Do("Ref& o = d.addfacet(1,0,0); o.reflcoeffte=0.5; o.reflcoefftm=w");
    Edit("o", [](SheetUser& sheet) {
        sheet.Open("reflCoeffTE", [](DDialog& dialog) {
            Pick(dialog, "IDC_VALTYPE", kDecibel);
            // The stored 0.5 is shown as 10 * log10(0.5) = -3.0103.
            EXPECT_EQ(FormUser(dialog).Text("IDC_VAL"), "-3.0103");
            FormUser(dialog).Type("IDC_VAL", "-5");
            // Goes to the linear form and back without typing. If the rounded linear text were
            // converted again, the entry would no longer read -5, and the stored value would miss
            // 10^(-0.5), the square root of 0.1.
            Pick(dialog, "IDC_VALTYPE", kLinear);
            EXPECT_EQ(FormUser(dialog).Text("IDC_VAL").substr(0, 7), "0.31622");
            Pick(dialog, "IDC_VALTYPE", kDecibel);
            FormUser(dialog).Press("IDOK");
        });
        EXPECT_EQ(sheet.Text("reflCoeffTE"), "-5 dB");

        // Changing the form is no edit of the value: the expression has to survive OK and must not
        // be replaced by its present value of 0.25.
        sheet.Open("reflCoeffTM", [](DDialog& dialog) {
            Pick(dialog, "IDC_VALTYPE", kDecibel);
            FormUser(dialog).Press("IDOK");
        });
        EXPECT_EQ(sheet.Text("reflCoeffTM"), "w = 0.25");
    });
    EXPECT_DOUBLE_EQ(At<VqFacet>("o").te.reflcoeff, std::sqrt(0.1));
    EXPECT_EQ(At<VqFacet>("o").tm.reflcoeff.GetExpression(), "w");
}

TEST_F(CircuitSheets, ACoefficientIsTypedStraightIntoItsRow) {
    Do("Ref& o = d.addfacet(1,0,0); o.reflcoeffte=0.5");
    Edit("o", [](SheetUser& sheet) {
        // Registered before the first key, because that key is what opens the dialog. The 0
        // becomes the start of the entry, and the three keys sent from inside complete it to 0.08.
        const WhenShown<DDialog> user([](DDialog& dialog) {
            for (const char key : {'.', '0', '8'}) wxUIActionSimulator().Char(key);
            EXPECT_TRUE(WaitFor([&] { return FormUser(dialog).Text("IDC_VAL") == "0.08"; }));
            FormUser(dialog).Press("IDOK");
        });
        GridUser(sheet.Panel().GetGrid()).Click(sheet.Row("reflCoeffTE"));
        wxUIActionSimulator().Char('0');
        // Simulated keys are handled by the event loop some time after they were sent, so the test
        // waits here until the dialog has been answered, while its handler still exists.
        EXPECT_TRUE(WaitFor([&] { return user.IsDone(); }));
    });
    EXPECT_EQ(Number("o.reflcoeffte"), 0.08);
}

TEST_F(CircuitSheets, WhatIsNoShareOfThePowerIsRefusedAndStaysToBeCorrected) {
    // The form, the entry and a part of the expected message. In the linear form -w fails for
    // being negative, while in decibels an expression is refused altogether. A positive number of
    // decibels would mean more than the whole power.
    const struct {
        int form;
        const char *entry, *message;
    } cases[] = {
        {kLinear, "2", "between 0 and 1"}, {kLinear, "-w", "between 0 and 1"}, {kLinear, "", "blank has no value"},
        {kLinear, "nan", "nan"},           {kLinear, "unknown", "unknown"},    {kDecibel, "3", "Value should <0!"},
        {kDecibel, "-w", "values only"},
    };
    Do("Ref& o = d.addfacet(1,0,0); o.reflcoeffte=0.5");
    Edit("o", [&](SheetUser& sheet) {
        sheet.Open("reflCoeffTE", [&](DDialog& dialog) {
            for (const auto& [form, entry, message] : cases) {
                Pick(dialog, "IDC_VALTYPE", form);
                FormUser(dialog).Type("IDC_VAL", entry);
                // A wrong entry has to be caught in two places, on changing the form and on OK.
                // Both refusals leave the dialog open, with the text as it was typed.
                Pick(dialog, "IDC_VALTYPE", 1 - form);
                EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr(message))) << entry;
                FormUser(dialog).Press("IDOK");
                EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr(message))) << entry;
                EXPECT_EQ(FormUser(dialog).Text("IDC_VAL"), entry);
                // A good entry in the same form is needed before the next round, whose first step
                // may change the form and would otherwise be refused with the old message.
                FormUser(dialog).Type("IDC_VAL", form == kLinear ? "0.5" : "-3");
            }
            Pick(dialog, "IDC_VALTYPE", kDecibel);
            // Minus infinity is accepted as the one way to write zero in decibels, as the stored
            // value at the end shows.
            FormUser(dialog).Type("IDC_VAL", "-oo");
            FormUser(dialog).Press("IDOK");
        });
        EXPECT_EQ(sheet.Text("reflCoeffTE"), "-oo dB");
    });
    EXPECT_EQ(Number("o.reflcoeffte"), 0);
}

// The frame has to exist as soon as the press returns; what is waited for is that it becomes
// active and has its text, which simulated keys depend on. It throws because the ASSERT macros
// cannot be used in a function that returns a value. The caller does not own the frame.
ktTextEdFrame& OpenText(SheetUser& sheet, const char* row) {
    sheet.Press(row);
    auto* frame = FindShown<ktTextEdFrame>();
    if (!frame || !WaitFor([&] { return frame->IsActive() && !frame->GetTextCtrl().IsEmpty(); }))
        throw std::runtime_error("no text frame");
    return *frame;
}

// Sends the event directly to the frame, which handles it before this returns. The results can
// therefore be checked in the next line without waiting.
void UseTool(wxFrame& frame, int id) {
    wxCommandEvent event(wxEVT_MENU, id);
    frame.ProcessWindowEvent(event);
}

// Marks the text as changed, as typing would, but does not apply it. That is left to UseTool or to
// closing the sheet.
void Rewrite(ktTextEdFrame& frame, const wxString& text) {
    frame.GetTextCtrl().SetValue(text);
    frame.GetTextCtrl().MarkDirty();
}

TEST_F(CircuitSheets, TheTextOfAMatrixTakesRealKeysAndClosesWithItsSheet) {
    Do("Ref& o = d.addgeneraljoin(1,0,0)");
    // A weak reference turns null when its window is destroyed. This makes the check after Edit
    // possible, where a plain pointer would dangle.
    wxWeakRef<ktTextEdFrame> frame;
    Edit("o", [&](SheetUser& sheet) {
        frame = &OpenText(sheet, "genSMat");
        TextEdCtrl& text = frame->GetTextCtrl();
        const long firstNumber = text.GetValue().Find("0.000000000");
        // The searched text has 11 characters, which is the whole first number. Typing over the
        // selection must leave a blank right behind 0.5, as the awaited text shows; leftover
        // digits would spoil the match.
        text.SetSelection(firstNumber, firstNumber + 11);
        wxUIActionSimulator().Text("0.5");
        ASSERT_TRUE(WaitFor([&] { return text.GetValue().Contains("{ 0.5 "); }));
        UseTool(*frame, wxID_APPLY);
        EXPECT_FALSE(text.IsModified());
    });
    EXPECT_FALSE(frame);
    EXPECT_EQ(At<VqGeneralJoin>("o").smatrix(1, 1), 0.5);
}

TEST_F(CircuitSheets, ATextThatIsNoMatrixKeepsTheSheetOpenAndChangesNothing) {
    // The general matrix has to be switched on first, as its rows are locked otherwise.
    Do("Ref& o = d.addfacet(1,0,0); o.isgeneral=1");
    Edit("o", [&](SheetUser& sheet) {
        ktTextEdFrame& frame = OpenText(sheet, "genSMatTM");
        const wxString good = frame.GetTextCtrl().GetValue();
        Rewrite(frame, "no matrix");
        // Closing tries to apply the changed text. As it cannot be read, the sheet stays open and
        // the user keeps the text.
        EXPECT_FALSE(sheet.Window().Close());
        EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("Unable to load scattering matrix text block!")));

        // Cuts off the last element, so the header is readable but the second row is one element
        // short. The message names the line and offers the way back, and the frame selects the row
        // in question.
        Rewrite(frame, good.BeforeLast('{') + "\nend\n");
        UseTool(frame, wxID_APPLY);
        EXPECT_THAT(TakeMessages(), ElementsAre(testing::AllOf(HasSubstr("Unable to load scattering matrix!"),
                                                               HasSubstr("in line 5,"), HasSubstr("\"Revert\""))));
        EXPECT_THAT(FromWx(frame.GetTextCtrl().GetStringSelection()), testing::StartsWith("  2  {"));

        // Closing the sheet applies it.
        Rewrite(frame, "begin <VqSMatrix(1.1)>\r\n2\r\n1 {0 0} {0.6 0.8}\r\n2 {1 0} {0 0}\r\nend\r\n");
    });
    // The row of the text is the second index: the second element of row 1 is found at (2, 1). The
    // lines end in carriage return and line feed here, which must be accepted too. The other
    // matrix still equals a new one.
    EXPECT_EQ(At<VqFacet>("o").matrixTM(2, 1), std::complex<double>(0.6, 0.8));
    EXPECT_EQ(At<VqFacet>("o").matrixTE, VqSMatrix(2));
}

TEST_F(CircuitSheets, ASpectrumBringsItsPortsUnlessTheyAreInUse) {
    Do("Ref& o = d.addfirSection(1,0,0); Ref& other = d.addfirSection(1,3,0); Ref& s = other.smatspectrum");
    // Builds a spectrum in the section called other, writes it out as text and enters that text in
    // the sheet of o. Thus the format is the one that the program itself writes. Port 1 is put on
    // side 1, the further ones on side 2.
    const auto enterSpectrumWith = [&](int ports) {
        Do(ktFormat("s.alloc(2,%d,1); s.definewavelength(1,1.5); s.definewavelength(2,1.6)", ports).Str());
        for (int port = 1; port <= ports; ++port)
            Do(ktFormat("s.setportdata(%d,%d,1,1,a,b)", port, port == 1 ? 1 : 2).Str());
        FBuff text;
        At<VqFIRSection>("other").WriteSMatrixSpectrum(text);
        Edit("o", [&](SheetUser& sheet) {
            sheet.Choose("tailType", ports == 2 ? "both" : "freq window");
            ktTextEdFrame& frame = OpenText(sheet, "SMatrix");
            Rewrite(frame, ToWx(text.Text()));
            UseTool(frame, wxID_APPLY);
            // Revert follows an apply, so there is no pending change for it to drop, and the
            // checks below still have to find the applied state.
            UseTool(frame, wxID_REVERT);
        });
    };
    enterSpectrumWith(2);
    EXPECT_EQ(At<VqElement>("o").GetNumPorts(), 2);
    EXPECT_EQ(Number("o.tailtype"), 2);

    // The source occupies a port of o, so the three ports of the next spectrum are refused and the
    // two stay. The choice of the tail in the same sheet is kept nevertheless: tailtype goes from
    // 2 to 1.
    Do("d.addoptosource(1,1,1)");
    enterSpectrumWith(3);
    EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("is connected by link(s)/monitor(s)/optical source(s)")));
    EXPECT_EQ(At<VqElement>("o").GetNumPorts(), 2);
    EXPECT_EQ(Number("o.tailtype"), 1);
}

TEST_F(CircuitSheets, InstrumentsAreAddedEditedAndDeletedAsOneStep) {
    Do("d.addwgsection(1,0,0); Ref& m = d.addmonitor(1,1,2); m.instrumentlist.insert(facetL,1);"
       "m.instrumentlist.insert(quantumEffic,2)");
    const std::string before = Saved();
    Edit("m", [&](SheetUser& sheet) {
        sheet.Open("instruments", [&](DDialog& list) {
            FormUser(list).Press("IDB_VQ_ADD_INST");
            EXPECT_THAT(TakeMessages(), ElementsAre("Please select an instrument type"));

            // The new instrument is put in front of the chosen one and becomes the chosen one
            // itself, which is why the edit button reaches it. The list goes from facetL,
            // quantumEffic to facetL, new, quantumEffic, and deleting position 0 leaves the last
            // two.
            Pick(list, "IDC_VQ_INST_LIST_BOX", 1);
            Pick(list, "IDC_VQ_NEW_INST", 2);
            FormUser(list).Press("IDB_VQ_ADD_INST");
            const InNextSheet user([](SheetUser& instrument) {
                EXPECT_EQ(instrument.Rows(), "valueName plotInMonitor fftSize filterWidth skipStep modePol modeIndex");
                // The quotes and the comma check that a name with characters of the script
                // language is stored unharmed.
                instrument.Enter("valueName", "side modes, \"dB\"");
                instrument.Enter("fftSize", "2048*w");
            });
            FormUser(list).Press("IDB_VQ_EDIT_INST");
            Pick(list, "IDC_VQ_INST_LIST_BOX", 0);
            FormUser(list).Press("IDB_VQ_DELETE_INST");
            EXPECT_THAT(LinesOf(list, "IDC_VQ_INST_LIST_BOX"),
                        ElementsAre("side modes, \"dB\"", HasSubstr("Monitor-1")));
            list.Close();
        });
        EXPECT_EQ(sheet.Text("enableSpecMeas"), "Out");
    });
    const VqMonitor& monitor = At<VqMonitor>("m");
    ASSERT_EQ(monitor.instrumentlist.size(), 2);
    EXPECT_EQ(monitor.instrumentlist[1]->getValueName(), "side modes, \"dB\"");
    EXPECT_STREQ(monitor.instrumentlist[2]->getClassName(), "QuantumEfficInstrument");
    EXPECT_EQ(Do("m.instrumentlist.list[1].fftsize"), "2048*w");
    EXPECT_EQ(Number("m.enablespecmeas"), 1);

    // One undo has to take back the addition, the edit and the deletion together, so the saved
    // text is compared as a whole.
    Editor().GetCommandManager()->Undo();
    EXPECT_EQ(Saved(), before);
}

TEST_F(CircuitSheets, AContactEditsItsInstrumentsAndItsEndOfEachWire) {
    Do("d.addgainwgsection(1,0,0); Ref& s = d.addgainwgsection(1,3,0); Ref& wire = d.addwire(1,1,1,2,1)");
    Edit("s.contacts[1]", [](SheetUser& sheet) {
        sheet.OpenSheet("juncCurrInstrument", [](SheetUser& instrument) {
            instrument.Choose("enable", "True");
            instrument.Enter("zFrac", "0.75");
        });
        sheet.Open("wires", [](DDialog& list) {
            // The row is called wireConnPosn whichever end it belongs to. The contact is on the
            // second section, where the wire ends, so wireConn2Posn changes and the first end
            // stays at 0.5.
            const InNextSheet user([](SheetUser& wire) { wire.Enter("wireConnPosn", "0.25"); });
            FormUser(list).Press("IDC_VQ_EDIT_WIRECON");
            EXPECT_THAT(LinesOf(list, "IDC_VQ_WIRECON_LIST_BOX"),
                        ElementsAre("Wire-1                 wireConn2Posn = 0.25"));
            // The wire was accepted in its own sheet already; cancelling the list does not take
            // that back.
            FormUser(list).Press("IDCANCEL");
        });
    });
    EXPECT_EQ(Number("s.contacts[1].enablejunciinst"), 1);
    EXPECT_EQ(Number("s.contacts[1].junciinst.zfrac"), 0.75);
    EXPECT_EQ(std::pair(Number("wire.wireconn1posn"), Number("wire.wireconn2posn")), std::pair(0.5, 0.25));
}

void PressInList(SheetUser& list, int id) {
    Click(*list.Window().FindWindow(id));
}

TEST_F(CircuitSheets, TheModelsOfAGainSectionReachTheCircuit) {
    // Two gratings are made and the sheet cuts the first. The second then moves up to index 1,
    // which its values 0.01 and 0.02 prove, and the period and the function typed afterwards
    // belong to it.
    Do("Ref& s = d.addgainwgsection(1,0,0); s.insertcouplingparms(1); s.insertcouplingparms(2);"
       "s.couplingParms[2].nmodes=4; s.couplingParms[2].realkappa=(0.01,0.02)");
    Edit("s", [](SheetUser& sheet) {
        sheet.OpenSheet("ThermalModel", [](SheetUser& model) { model.Enter("Rtherm", "4000*w"); });
        sheet.OpenSheet("CurrentFlowModel", [](SheetUser& model) {
            model.OpenSheet("alConnections", [](SheetUser& list) {
                PressInList(list, ktHomoListEditorBase::kNewId);
                list.Enter("resistivity", "3000");
            });
        });
        sheet.OpenSheet("CouplingParms", [](SheetUser& list) {
            PressInList(list, ktHomoListEditorBase::kCutId);
            list.Enter("gPeriod", "0.24");
            list.Enter("apodFunc", "1-Z");
        });
    });
    EXPECT_EQ(Do("s.thermmodel.rtherm"), "4000*w");
    EXPECT_EQ(Number("s.csmodel.alconnections[1].r"), 3000);

    auto& section = At<VqGainWGSection>("s");
    ASSERT_EQ(section.couplingParms.size(), 1);
    const CouplingParms& grating = section.couplingParms[1];
    EXPECT_EQ(grating.gPeriod, 0.24);
    EXPECT_EQ(grating.Kappas().realKappa, std::complex<double>(0.01, 0.02));
    // The function depends on Z, so the variable has to be set before it is evaluated: 1 - 0.75 =
    // 0.25.
    section.GetZVariable().SetValue(0.75);
    EXPECT_EQ(grating.apodFunc.GetValue(), 0.25);
}

TEST_F(CircuitSheets, ASignalChangesOnlyWithOk) {
    Do("d.addgainwgsection(1,0,0); Ref& i = d.addcurrdrive(1,1,1); Ref& e = i.elecsig.insert(RAMP,1); e.tw=1");
    // Cancel comes first, while the width is still 1. After an OK the value would be 7 already and
    // a cancel could no longer be told from it.
    for (const auto& [button, width] : {std::pair("IDCANCEL", 1), std::pair("IDOK", 7)}) {
        Edit("i", [button = button](SheetUser& sheet) {
            sheet.Open("signal", [&](DDialog& dialog) {
                FormUser(dialog).Type("IDC_TDTW", "7");
                FormUser(dialog).Press(button);
            });
        });
        EXPECT_EQ(Number("i.elecsig.sigeltlist[1].tw"), width);
    }
}

}  // namespace
