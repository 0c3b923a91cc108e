/*
 * Holds what the sheets of all instruments share: the rows for position, size, height and mode,
 * and the helpers for coded choices. Execute adds the rows through the virtual AddRows and then
 * hands over to the base class, which runs the sheet. Rows are bound to fields of the instrument,
 * and a choice is stored as a code from 1 on. Two mechanisms keep rows in step while the sheet is
 * open: rules_ decides what can be edited, and FollowChoice runs a function when a certain row
 * changes.
 */
#include "structure/instrumentsheets/ktinstrumentsheet.h"

#include "common/numbers/ktnumeric.h"
#include "editor/layersheets/boundcells.h"
#include "editor/sheets/ktobjectsheets.h"
#include "editor/sheets/projectfiles.h"
#include "structure/calculationsheets/parameterrows.h"
#include "structure/instruments/ktinstrument.h"
#include "structure/instruments/modesettings.h"
#include "structure/instrumentsheets/codedchoices.h"

namespace {

// Each filter is a description and a pattern, parted by a bar as wxWidgets expects. A solver that
// imports nothing has no filter.
const char* GetFileFilter(int solver) {
    switch (solver) {
        case ktModeSettings::kImportAmf: return "ASCII mode files (*.amf)|*.amf";
        case ktModeSettings::kImportBmf: return "Binary mode files (*.bmf)|*.bmf";
        default: return "";
    }
}

}  // namespace

// An instrument with a single height has no lower spec to edit, so the base class gets a null
// pointer for it.
ktInstrumentPropEditor::ktInstrumentPropEditor(wxWindow* parent, const wxPoint& position, ktInstrument& instrument)
    : ktMaterialYTopBottomSpecPropEditor(parent, ktGetSheetTitle(instrument), position, instrument.GetTypeName(),
                                         *instrument.GetDevice(), nullptr, nullptr, &instrument.GetUpperSpec(),
                                         instrument.HasSingleY() ? nullptr : &instrument.GetLowerSpec()),
      instrument_(instrument) {}

bool ktInstrumentPropEditor::Execute(bool readOnly) {
    // A file row stores its path relative to the working folder.
    const WorkingFolderScope inProjectFolder(sPathOnly(instrument_.GetProjectFileName()));
    // Cannot move to the constructor, where a virtual call would not reach the override of the
    // derived sheet. Since the rows are added on every call, a sheet is meant to be executed once.
    AddRows();
    return ktMaterialYTopBottomSpecPropEditor::Execute(readOnly);
}

ktNameSpace* ktInstrumentPropEditor::GetNameSpace() const {
    return instrument_.GetNameSpace();
}

void ktInstrumentPropEditor::AddWavelength(const char* help, ktParameter<double>& wavelength) {
    ktAddRangedRow(*this, "Wavelength", help, wavelength, ktMicronsString, GetNameSpace(), ktPositive);
}

// ktCodesFromOne holds four codes, so a choice can have four labels at most.
wxPropEditorRow* ktInstrumentPropEditor::AddChoice(const char* name, const char* help, int& code, const char* labels) {
    return AddProp(name, help, code, labels, ktCodesFromOne.data());
}

// The first call sets the state for the value that the row starts with. Choosing the second label
// later calls the function with 2.
void ktInstrumentPropEditor::FollowChoice(const Row* choice, std::function<void(int)> follow) {
    follow(ktGetChosenCode(choice));
    // Row and function are copied, because the handler outlives this call.
    Bind(wxEVT_PROPEDITOR_CHANGED, [choice, follow](wxPropEditorEvent& event) {
        // Lets the other handlers of the same event run too; without it, a second FollowChoice on
        // one sheet would cut off the first.
        event.Skip();
        if (event.GetRow() == choice) follow(ktGetChosenCode(choice));
    });
}

// The number passed to AddYSpecRows picks the spec: 0 is the upper one and 1 the lower. A single
// height uses the upper spec alone.
void ktInstrumentPropEditor::AddRows() {
    AddFootprintRows(instrument_.IsRotatable());
    if (instrument_.HasSingleY()) {
        AddSubheader("Y-Position");
        return AddYSpecRows(0, "PositionY", instrument_.GetUpperSpec().GetDescription());
    }
    AddSubheader("Top Boundary");
    AddYSpecRows(0, "YMax", instrument_.GetUpperSpec().GetDescription());
    AddSubheader("Bottom Boundary");
    AddYSpecRows(1, "YMin", instrument_.GetLowerSpec().GetDescription());
}

void ktInstrumentPropEditor::AddFootprintRows(bool withAngle) {
    const KTString ofIt = KTString(" of the ") + instrument_.GetTypeName();
    KTPlacement& placement = instrument_.placement_;
    AddSubheader("Position");
    AddParameter("PositionZ", "z-position" + ofIt, placement.z, ktMicronsString);
    AddParameter("PositionX", "x-position" + ofIt, placement.x, ktMicronsString);
    if (withAngle) AddParameter("Angle", "angle" + ofIt + " in the zx-plane", placement.angle, "degrees");
    AddSubheader("Size");
    // The size in z is offered just for an instrument that is no line and is not turned: at an
    // angle of 30 degrees, SizeX is the one size row. The angle is read here, while the rows are
    // built.
    if (!instrument_.IsLine() && DoubleIsZero(placement.angle))
        AddParameter("SizeZ", "size" + ofIt + " in the z-direction", instrument_.sizeZ, ktMicronsString);
    AddParameter("SizeX", "size" + ofIt + " in the x-direction", instrument_.sizeX, ktMicronsString);
}

void ktInstrumentPropEditor::AddModeRows(ktModeSettings& mode, int& polarisation, ktParameter<int>* numModes,
                                         const char* owner) {
    // Appended to the help of the rows that the rule below locks for an imported mode.
    const KTString ifSolved = " (ignored if mode solver is not set to effective index solver)";
    const Row* solver =
        AddChoice("ModeSolver", "mode solver", mode.solver, "Effective index solver;Import .amf file;Import .bmf file");

    AddSubheader("Effective Index Solver");
    ktRowRules::Rows solverRows = {
        AddChoice("Polarisation",
                  ktFormat("polarisation of the %s (electric or magnetic field parallel to layers)", owner) + ifSolved,
                  polarisation, "TE-like;TM-like"),
        AddParameter("ModeOrder", "mode order (0 for fundamental mode)" + ifSolved, mode.order)};
    // Added between order and profile method, and put on the same list so that the same rule
    // covers it.
    if (numModes) solverRows.push_back(AddParameter("NumModes", "number of modes" + ifSolved, *numModes));
    solverRows.push_back(AddChoice("ProfileMethod", "profile method (uniform or section-variant)" + ifSolved,
                                   mode.profileMethod, "Uniform;Section-Variant"));

    AddSubheader("Import File");
    // The filter given here is a placeholder, which FollowChoice replaces before this function
    // returns.
    Row* file =
        AddFileProp("ImportFile",
                    ".amf or .bmf file from which to import the mode profile (ignored if mode solver is not set "
                    "to import from .amf or .bmf file)",
                    mode.importFile, "", "*.*", ktGetProjectFileFlags(instrument_));

    // Tests for the two imports by name, so a code without a label counts as not imported and
    // leaves the solver rows open.
    const auto isImported = [solver] {
        const int code = ktGetChosenCode(solver);
        return code == ktModeSettings::kImportAmf || code == ktModeSettings::kImportBmf;
    };
    // The two rules share one test, so either the solver rows or the file row can be edited, but
    // not both.
    rules_.EditableWhen(solverRows, std::not_fn(isImported));
    rules_.EditableWhen({file}, isImported);
    FollowChoice(solver, [this, file](int code) {
        // The cast holds because the row was made by AddFileProp.
        static_cast<KTPropFile&>(ktPropertyOf(*this, file)).setWildcard(GetFileFilter(code));
    });
}
