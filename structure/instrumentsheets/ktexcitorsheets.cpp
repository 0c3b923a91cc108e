/*
 * Builds the sheets of the excitors as a chain of AddRows overrides, in which a derived sheet
 * first calls one of its bases and then appends its own rows. The common base adds the
 * instrument's rows, the time domain and a closing sub-header. Power and phase have helpers of
 * their own, so that a derived sheet decides where they go. Where one row chooses what the number
 * below it means, the units and the tooltip of that number are looked up by code and renewed with
 * the choice. Values go straight into the excitor that the sheet was given.
 */
#include "structure/instrumentsheets/ktexcitorsheets.h"

#include "structure/instruments/ktdipoleexcitor.h"
#include "structure/instruments/ktprofileexcitors.h"
#include "structure/instrumentsheets/codedchoices.h"
#include "structure/instrumentsheets/ktbeamsheet.h"
#include "ui/grid/propertygrid.h"
#include "ui/toolkit/wxtext.h"

namespace {

// In device-independent pixels; the dipole sheet scales it for its display.
constexpr int kValueWidthForCoherenceLabels = 280;

/// What a number means, where the row above it chooses that.
struct Meaning {
    // Shown beside the value, while help becomes the tooltip of the row.
    KTString units = "";
    KTString help = "";
};

// The code says whether the number is a duration or a bandwidth, so the wording changes along with
// the unit. A code without a case gives empty texts.
Meaning GetMeaningOfWidth(int spec) {
    const auto help = [](const char* what, const char* unit) {
        return ktFormat("%s of the time envelope in FDTD calculations in %s (ignored if time envelope shape is CW)",
                        what, unit);
    };
    switch (spec) {
        case ktExcitor::kTimeSteps: return {"steps", help("width", "time steps")};
        case ktExcitor::kFemtoseconds: return {"fs", help("width", "femtoseconds (1 fs = 1e-15 s)")};
        case ktExcitor::kTerahertz: return {"THz", help("nominal bandwidth", "terahertz (1 THz = 1e12 Hz)")};
        case ktExcitor::kMicrons: return {ktMicronsString, help("nominal bandwidth", "microns")};
        default: return {};
    }
}

// The counterpart for the coherence of a dipole; here too an unknown code gives empty texts
// instead of a wrong unit.
Meaning GetMeaningOfCoherence(int spec) {
    switch (spec) {
        case ktDipoleExcitor::kCoherenceTime: return {"fs", "coherence time in femtoseconds (1 fs = 1e-15 s)"};
        case ktDipoleExcitor::kCoherenceLength: return {ktMicronsString, "coherence length in microns"};
        case ktDipoleExcitor::kBandwidthInTerahertz: return {"THz", "coherence bandwidth in terahertz"};
        case ktDipoleExcitor::kBandwidthInMicrons: return {ktMicronsString, "coherence bandwidth in microns"};
        default: return {};
    }
}

// Sets both texts even if they are empty, so that nothing of the former choice stays on the row.
void ShowMeaning(ktPropertyEditor& sheet, wxPropEditorRow* row, const Meaning& meaning) {
    sheet.GetPanel().GetGrid().SetRowExtra(row, ToWx(meaning.units));
    sheet.GetPanel().GetGrid().SetRowTooltip(row, ToWx(meaning.help));
}

}  // namespace

ktExcitorPropEditor::ktExcitorPropEditor(wxWindow* parent, const wxPoint& position, ktExcitor& excitor)
    : ktInstrumentPropEditor(parent, position, excitor) {}

void ktExcitorPropEditor::AddRows() {
    auto& excitor = GetEdited<ktExcitor>();
    // Position, size and height come first, above the time domain.
    ktInstrumentPropEditor::AddRows();
    AddSubheader("Time Domain");
    AddWavelength("nominal wavelength of the excitor in FDTD calculations", excitor.wavelength);
    const Row* shape = AddChoice("TimeEnvShape", "shape of the time envelope in FDTD calculations",
                                 excitor.timeEnvShape, "CW;Sinusoidal rise;Sinusoidal pulse");
    // The labels have to keep the order of the codes that GetMeaningOfWidth tells apart, since the
    // first label is stored as 1.
    Row* spec = AddChoice(
        "TimeEnvWidthSpec",
        "how the width of the time envelope in FDTD calculations is specified (ignored if time envelope shape is CW)",
        excitor.timeEnvWidthSpec,
        "Width in time steps;Width in femtoseconds;Nominal bandwidth /THz;Nominal bandwidth /" + ktMicronsString);
    // The help is left empty because FollowChoice below sets it right away.
    Row* width = AddParameter("TimeEnvWidth", "", excitor.timeEnvWidth);
    // A continuous wave has no envelope width, so both rows are locked for it.
    rules_.EditableWhen({spec, width}, [shape] { return ktGetChosenCode(shape) != ktExcitor::kContinuous; });
    // Needs the width row to exist already, as the function also runs once during this call. It
    // captures the row pointer by value because it is kept for later changes.
    FollowChoice(spec, [this, width](int code) { ShowMeaning(*this, width, GetMeaningOfWidth(code)); });
    // Stands last, so that the rows a derived sheet adds after this call appear under the name of
    // the excitor's type.
    AddSubheader(ToWx(Capitalize(excitor.GetTypeName())));
}

void ktExcitorPropEditor::AddPowerRow() {
    AddParameter("Power", "power of the excitor", GetEdited<ktExcitor>().power, "W");
}

// For sheets on which the phase can be edited regardless of other rows. The dipole sheet makes its
// own phase row, as it needs the pointer for a rule.
void ktExcitorPropEditor::AddPhaseRow() {
    AddParameter("Phase", "initial phase of the excitor", GetEdited<ktExcitor>().phase, "degrees");
}

// Lines

ktProfileExcitorZXPropEditor::ktProfileExcitorZXPropEditor(wxWindow* parent, const wxPoint& position,
                                                           ktProfileExcitorZX& excitor)
    : ktExcitorPropEditor(parent, position, excitor) {}

void ktProfileExcitorZXPropEditor::AddRows() {
    // Has to come first: it puts up the sub-header under which the rows below belong.
    ktExcitorPropEditor::AddRows();
    AddPowerRow();
    AddPhaseRow();
    AddChoice("Polarisation", "polarisation of the excitor (electric or magnetic field parallel to layers)",
              GetEdited<ktProfileExcitorZX>().polarisation, "TE-like;TM-like");
}

ktModeExcitorZXPropEditor::ktModeExcitorZXPropEditor(wxWindow* parent, const wxPoint& position,
                                                     ktModeExcitorZX& excitor)
    : ktProfileExcitorZXPropEditor(parent, position, excitor) {}

// The polarisation stands among the solver's rows here.
void ktModeExcitorZXPropEditor::AddRows() {
    auto& excitor = GetEdited<ktModeExcitorZX>();
    // Passes over the direct base class on purpose, whose AddRows would add a second polarisation
    // row.
    ktExcitorPropEditor::AddRows();
    AddPowerRow();
    AddPhaseRow();
    // The null pointer leaves out the row for the number of modes.
    AddModeRows(excitor.mode, excitor.polarisation, nullptr, "excitor");
}

// This sheet and the Gaussian one below add no rows, so both show those of
// ktProfileExcitorZXPropEditor.
ktPlaneExcitorZXPropEditor::ktPlaneExcitorZXPropEditor(wxWindow* parent, const wxPoint& position,
                                                       ktPlaneExcitorZX& excitor)
    : ktProfileExcitorZXPropEditor(parent, position, excitor) {}

ktGaussianExcitorZXPropEditor::ktGaussianExcitorZXPropEditor(wxWindow* parent, const wxPoint& position,
                                                             ktGaussianExcitorZX& excitor)
    : ktProfileExcitorZXPropEditor(parent, position, excitor) {}

// Horizontal rectangles

ktProfileExcitorYPropEditor::ktProfileExcitorYPropEditor(wxWindow* parent, const wxPoint& position,
                                                         ktProfileExcitorY& excitor)
    : ktExcitorPropEditor(parent, position, excitor) {}

// The direction comes before power and phase; a derived sheet can append to these rows.
void ktProfileExcitorYPropEditor::AddRows() {
    ktExcitorPropEditor::AddRows();
    AddProp("Upward",
            "excitor upward (i.e. propagates in the positive y-direction) or downward (i.e. propagates in the negative "
            "y-direction)",
            GetEdited<ktProfileExcitorY>().upward);
    AddPowerRow();
    AddPhaseRow();
}

ktBeamExcitorYPropEditor::ktBeamExcitorYPropEditor(wxWindow* parent, const wxPoint& position, ktBeamExcitorY& excitor)
    : ktProfileExcitorYPropEditor(parent, position, excitor) {}

void ktBeamExcitorYPropEditor::AddRows() {
    ktProfileExcitorYPropEditor::AddRows();
    // The row gets a pointer to the excitor's own beam parameters, the type that the pop-up casts
    // back to, and takes ownership of the pop-up.
    AddProp("BeamParameters", "beam parameters", &GetEdited<ktBeamExcitorY>().beamParameters,
            std::make_unique<ktBeamYParametersPopUpEditor>(this));
}

// Dipoles

ktDipoleExcitorPropEditor::ktDipoleExcitorPropEditor(wxWindow* parent, const wxPoint& position,
                                                     ktDipoleExcitor& excitor)
    : ktExcitorPropEditor(parent, position, excitor) {
    // The labels of the coherence row are long, hence a wider value column. FromDIP converts the
    // width to the pixels of the display.
    SetValueColumnWidth(FromDIP(kValueWidthForCoherenceLabels));
}

void ktDipoleExcitorPropEditor::AddRows() {
    auto& dipole = GetEdited<ktDipoleExcitor>();
    ktExcitorPropEditor::AddRows();
    AddChoice("Polarisation", "polarisation of the excitor", dipole.polarisation,
              "X-polarisation;Y-polarisation;Z-polarisation");
    AddPowerRow();
    const Row* coherent = AddProp("Coherent", "coherent or incoherent", dipole.coherent);
    Row* phase = AddParameter("Phase", "initial phase of the excitor; ignored if the excitor is incoherent",
                              dipole.phase, "degrees");
    Row* spec = AddChoice("CoherenceSpec", "how the coherence of the dipole is specified", dipole.coherenceSpec,
                          "Coherence time in femtoseconds;Coherence length in microns;Coherence bandwidth in terahertz;"
                          "Coherence bandwidth in microns");
    // Units and help depend on the row above and are filled in by FollowChoice at the end.
    Row* coherence = AddParameter("Coherence", "", dipole.coherence);
    // The two rules are opposites: a ticked box opens the phase and locks both coherence rows, and
    // an unticked one does the reverse.
    rules_.EditableWhen({phase}, [coherent] { return ktIsTicked(coherent); });
    rules_.EditableWhen({spec, coherence}, [coherent] { return !ktIsTicked(coherent); });
    // Runs at once as well, so the coherence row has its units before the sheet is shown.
    FollowChoice(spec, [this, coherence](int code) { ShowMeaning(*this, coherence, GetMeaningOfCoherence(code)); });
}
