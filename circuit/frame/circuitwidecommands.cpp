// The commands of VqEditorFrame that act on the circuit as a whole.

#include <wx/aui/auibar.h>
#include <wx/msgdlg.h>

#include "circuit/blocks/vqbblibproject.h"
#include "circuit/blocks/vqbblibrarylist.h"
#include "circuit/blockwindows/vqbblibselectordlg.h"
#include "circuit/document/vqdevice.h"
#include "circuit/frame/vqeditorframe.h"
#include "circuit/sheets/circuitsheets.h"
#include "circuit/tools/vqelementtools.h"
#include "common/commands/statement.h"
#include "editor/history/runstatement.h"
#include "editor/options/circuitsettings.h"
#include "editor/sheets/runsheet.h"
#include "editor/views/uiappobject.h"
#include "ui/mainwindow/useractions.h"
#include "ui/projects/ktprojman.h"
#include "ui/toolkit/placement.h"
#include "wx/tdtw/calculatorwindow/tdframe.h"
#include "wx/tdtw/modelwindows/gainfitterdialog.h"

namespace {

constexpr int kLeastSamplesInZElt = 2;

/// Undo repeats the statements that made sections, and these would now get other defaults.
void ForgetUndoStepsBelow(ktProjectNode& node) {
    // Nodes that are no editors have no steps to forget, but their children are still visited.
    if (auto* editorNode = dynamic_cast<ktEditorNode*>(&node)) editorNode->GetCommandManager().TakeBaseCopy();
    for (ktProjectNode* child : node.getNodes()) ForgetUndoStepsBelow(*child);
}

/// A call of `command` for each library that `list` has and `other` lacks.
KTString CallForSurplus(const KTString& path, const char* command, const VqBBLibraryList& list,
                        const VqBBLibraryList& other) {
    KTString calls;
    for (int i = 1; i <= list.GetNumLibraries(); ++i) {
        const KTString name = GetProjectFileNameOnly(list.GetLibrary(i));
        // With A and B in `list` and B and C in `other`, this gives one call, for A. Swapping the
        // lists gives the one for C.
        if (other.FindLibrary(name) != list.GetLibrary(i)) calls += Call(path, command, name) + ";\n";
    }
    return calls;
}

}  // namespace

void VqEditorFrame::BindCircuitCommands() {
    // The conditions are functions, so each call sees the present state of the frame and not that
    // of the binding.
    const auto isEditable = [this] { return !IsReadOnly(); };
    const auto isWholeCircuit = [this] { return !IsSubCircuit() && GetCalculator(); };
    BindCommand(
        kVqIdDeviceProperties, [this] { EditDeviceProperties(*GetDevice(), uiGetDialogPosition()); }, isEditable);
    // Needs no condition, as the settings belong to the program and not to this circuit.
    BindCommand(kVqIdPreferences, [this] { EditPreferences(uiGetDialogPosition()); });
    BindCommand(
        kVqIdBBLibraries, [this] { EditBBLibraries(uiGetDialogPosition()); }, [this] { return TakesBlocks(); });
    BindCommand(
        kVqIdGainFitter, [this] { ShowGainFitter(); }, isEditable);
    BindCommand(
        kVqIdCalculator, [this] { ToggleCalculatorWindow(); }, isWholeCircuit);

    const auto checkWhileShown = [this](wxUpdateUIEvent& event) {
        event.Check(calculatorWindow_ && calculatorWindow_->IsShown());
        // Passes the event on, so that other handlers of this id, such as one that enables the
        // command, still get it.
        event.Skip();
    };
    Bind(wxEVT_UPDATE_UI, checkWhileShown, kVqIdCalculator);
}

// The device must be a VqDevice. Changes run as a statement through the command manager, and an
// empty script runs nothing.
void VqEditorFrame::EditDeviceProperties(ktDevice& device, const wxPoint& position) {
    VqDevicePropEditor sheet(this, position, static_cast<VqDevice&>(device));
    const KTString script = ktRunSheet(sheet, device, [&] { return sheet.GetChangeScript(); });
    if (!script.Empty()) ktRunStatement(GetCommandManager(), script);
}

void VqEditorFrame::EditPreferences(const wxPoint& position) {
    constexpr bool kUnitsColumn = false;
    // The sheet changes these shared settings themselves. No statement is made of it, so the
    // command manager gets no step for it.
    CircuitDefaults& settings = CircuitSettings;
    ktPropertyEditor sheet(this, "Trelion Preferences", position, kUnitsColumn);
    sheet.AddSubheader("Defaults");
    sheet.AddProp("defaultNeff", "default mode effective phase index for new sections", settings.defaultNeff, "",
                  "%.8g");
    sheet.AddProp("defaultNgroup", "default mode effective group index for new sections", settings.defaultNgroup, "",
                  "%.8g");
    sheet.AddProp("groupVelocityTol",
                  "fractional group velocity tolerance (maximum allowable group velocity error resulting from "
                  "discretisation of sections into z-elements)",
                  settings.vGroupTol, "", "%.8g");
    sheet.AddProp("numSamplesInZElt",
                  "number of samples used when integrating/averaging z-dependent quantities within z-elements "
                  "(must be >=2)",
                  settings.numSamplesInZElt, "");
    const bool changed = sheet.Execute();

    // Checked whatever Execute answered, so that no value below 2 remains: 1 is replaced, 2 stays.
    if (settings.numSamplesInZElt < kLeastSamplesInZElt) {
        wlprintf("WARNING: numSamplesInZElt had a silly value (must be >=2), it has been reset to 100\n");
        settings.numSamplesInZElt = CircuitDefaults::kUsualSamplesInZElt;
    }
    // The defaults hold for all projects, so the walk starts at the project manager and not at
    // this editor.
    if (changed) ForgetUndoStepsBelow(*ProjectManager());
}

void VqEditorFrame::EditBBLibraries(const wxPoint& position) {
    // The dialog works on a copy, so that leaving it without OK changes nothing in the circuit.
    VqBBLibraryList chosen(GetCircuit());
    chosen.CopyFrom(GetCircuit()->GetBBLibraryList());
    // Events are handled while the dialog is open, and the circuit may be gone when it closes.
    // That is why it is asked for again here, and its list and path are fetched only afterwards.
    if (VqBBLibSelectorDlg(this, position, chosen).ShowModal() != wxID_OK || !GetCircuit()) return;

    const VqBBLibraryList& present = GetCircuit()->GetBBLibraryList();
    const KTString path = GetCircuit()->GetPath();
    // Additions come before removals. Each call ends with a semicolon and a line break, so
    // finishchange can follow directly.
    const KTString calls = CallForSurplus(path, "addbblibrary", chosen, present) +
                           CallForSurplus(path, "removebblibrary", present, chosen);
    if (!calls.Empty())
        ktRunStatement(GetCommandManager(), Call(path, "startchange") + ";\n" + calls + Call(path, "finishchange"));
    // Also reached when the choice is the same as before and no statement has run.
    tools_->OnLibrariesChosen();
}

void VqEditorFrame::ToggleCalculatorWindow() {
    // Built at first use and then kept, as closing only hides it. This needs a calculator, which
    // the condition isWholeCircuit sees to for the command.
    if (!calculatorWindow_) {
        const wxPoint belowButton = GetEditorToolBar()->ClientToScreen(GetToolPosition(kVqIdCalculator));
        calculatorWindow_ = new TDFrame(this, belowButton, *GetCircuit(), *GetCalculator());
        ktCheckWindowOnScreen(calculatorWindow_);
        ListenToCalculator();
    }
    if (calculatorWindow_->IsShown()) {
        calculatorWindow_->Close();  // takes what was typed there, and hides it
    } else {
        // The circuit and the calculator may have changed while the window was hidden, so its
        // panels are renewed before it appears.
        calculatorWindow_->RefreshPanels();
        calculatorWindow_->Show();
    }
    // Asks the window itself, so the button shows what really came of closing or showing it.
    CheckTool(kVqIdCalculator, calculatorWindow_->IsShown());
    error.display();
}

void VqEditorFrame::ShowGainFitter() {
    // Without a model database no dialog opens, and what `error` holds is still displayed.
    if (TdtwLorentzModelDBase* models = GetCircuit()->GetLorentzModelDBase()) ShowGainFitterDialog(this, *models);
    error.display();
}
