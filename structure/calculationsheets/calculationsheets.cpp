/*
 * Builds the property sheets for a structure's FDTD and frequency-domain parameters and turns what
 * the user enters into one statement. A command reaches Edit, which copies the device's
 * parameters, lets the AddRows overload for their type fill a sheet bound to that copy, and has
 * copy and original compared when the sheet has run. The smaller sheets behind the Sides,
 * Materials and Sensors rows write into the same copy, so their changes travel in the same
 * statement. The device's own parameters are not written directly here.
 */
#include "structure/calculationsheets/calculationsheets.h"

#include "common/text/numbertext.h"
#include "editor/history/runstatement.h"
#include "editor/objects/ktcopymap.h"
#include "editor/sheets/rowrules.h"
#include "editor/sheets/runsheet.h"
#include "editor/views/uiappobject.h"
#include "structure/calculationsheets/materiallist.h"
#include "structure/calculationsheets/parameterrows.h"
#include "structure/calculationsheets/scannersheet.h"
#include "structure/fdtd/ktfdparameters.h"
#include "structure/fdtd/ktfdtdparams.h"
#include "structure/frame/fseditorframe.h"
#include "ui/grid/propertygrid.h"
#include "ui/sheets/propertysheet.h"
#include "ui/toolkit/wxtext.h"

namespace {

using Row = wxPropEditorRow;

// The codes behind the labels "2D;3D". Without them the row would use the default codes, which
// count from 1, and 2D would be stored as 1.
constexpr int kDimensions[] = {2, 3};
constexpr const char* kTimeSpecs = "Time steps;Femtoseconds;Microns (c.t)";
constexpr const char* kConditions = "Electric;Magnetic;Periodic";

/// Rows whose unit the choice above them sets.
void AddTimes(ktPropertyEditor& sheet, ktParameterSet& set, const char* specName,
              std::initializer_list<const char*> names) {
    const Row* spec = ktAddRow(sheet, set, {specName, "", kTimeSpecs});
    ktRowRules::Rows times;
    for (const char* name : names) times.push_back(ktAddRow(sheet, set, {name}));
    // The closure lives on as an event handler after this call, so it holds the row pointers by
    // value. With "Femtoseconds" chosen, the index is 1 and each row in `times` shows "fs". An
    // index past the last unit clears the text.
    const auto showUnits = [&sheet, spec, times] {
        const KTString units[] = {"steps", "fs", ktMicronsString};
        const int chosen = ktGetChoice(spec);
        for (Row* time : times)
            sheet.GetPanel().GetGrid().SetRowExtra(time, ToWx(chosen < std::ssize(units) ? units[chosen] : ""));
    };
    // The handler below answers changes only, so the units for the stored choice are put in once
    // here.
    showUnits();
    sheet.Bind(wxEVT_PROPEDITOR_CHANGED, [showUnits](wxPropEditorEvent& event) {
        // Without Skip, wxWidgets would end its search at this handler, and those bound to the
        // sheet before it would miss the change.
        event.Skip();
        showUnits();
    });
}

bool EditSides(wxWindow* parent, const wxPoint& position, ktFDTDParameters& parameters) {
    ktPropertyEditor sheet(parent, "Boundaries by Side", position);
    ktRowRules rules(sheet);
    for (const char* side : {"XNeg", "XPos", "YNeg", "YPos", "ZNeg", "ZPos"}) {
        // A side's values are published with the side at the end of the name: name("Override")
        // gives "OverrideXNeg" for the first one. Thickness and condition can be edited only while
        // the override of the same side is ticked.
        const auto name = [side](const char* value) { return KTString(value) + side; };
        const Row* overridden = ktAddRow(sheet, parameters, {name("Override")});
        rules.EditableWhen({ktAddRow(sheet, parameters, {name("PmlThickness"), "cells"}),
                            ktAddRow(sheet, parameters, {name("BoundaryCondition"), "", kConditions})},
                           [overridden] { return ktIsTicked(overridden); });
    }
    if (!sheet.Execute()) return false;
    // The rows write each side by itself, so the pairing runs once over the finished set. A
    // cancelled sheet returns before it.
    parameters.PairPeriodicSides();
    return true;
}

void AddSidesRow(ktPropertyEditor& sheet, ktFDTDParameters& parameters) {
    // With two overridden sides the cell reads "2 of their own". The parameters are held by
    // reference and must outlive the sheet.
    const auto summary = [&parameters] {
        const auto count = std::ranges::count(parameters.sides, true, &ktFDTDParameters::Side::overridden);
        return count == 0 ? KTString("All alike") : numtoA(static_cast<int>(count)) + " of their own";
    };
    ktAddPopUpRow(
        sheet, &sheet, "Sides", "PML thicknesses and boundary conditions of single sides", summary,
        [&parameters](wxWindow* parent, const wxPoint& position) { return EditSides(parent, position, parameters); });
}

void AddMaterialsRow(ktPropertyEditor& sheet, ktFDTDMaterialParamsDatabase& database) {
    ktAddPopUpRow(
        sheet, &sheet, "Materials", "materials with models of their own",
        [&database] { return numtoA(database.GetNumEntries()); },
        [&database](wxWindow* parent, const wxPoint& position) {
            return ktEditDispersiveMaterials(parent, position, database);
        });
}

bool EditSensors(wxWindow* parent, const wxPoint& position, ktFDTDParameters& parameters) {
    ktPropertyEditor sheet(parent, "Sensor Parameters", position);
    sheet.AddSubheader("Recording");
    ktAddRows(sheet, parameters,
              {{"SensorMinWavelength", ktMicronsString},
               {"SensorTimeUndersample", "steps"},
               {"SensorIntegrateFlux"},
               {"SensorSpectrumRange", ktMicronsString},
               {"SensorSpectrumStepsFac"}});
    sheet.AddSubheader("Fourier Transform");
    // Both rows depend on the one choice of FourierSpec, so their units change together.
    AddTimes(sheet, parameters, "FourierSpec", {"FourierStart", "FourierLength"});
    ktAddRow(sheet, parameters, {"FourierWindow", "", "Square;Bartlett;Hann;Welch"});
    return sheet.Execute();
}

void AddSensorsRow(ktPropertyEditor& sheet, ktFDTDParameters& parameters) {
    const auto summary = [&parameters] {
        return "A sample every " + parameters.sensorTimeUndersample.GetValueString() + " steps";
    };
    ktAddPopUpRow(
        sheet, &sheet, "Sensors", "what all sensors record, and how it is transformed", summary,
        [&parameters](wxWindow* parent, const wxPoint& position) { return EditSensors(parent, position, parameters); });
}

// Edit picks between the AddRows overloads by the type of its copy. A further kind of parameters
// needs an overload before Edit can be used with it.
void AddRows(ktPropertyEditor& sheet, ktFDTDParameters& parameters) {
    sheet.AddSubheader("Calculation");
    ktAddRow(sheet, parameters, {"NumDimensions", "", "2D;3D", kDimensions});
    AddTimes(sheet, parameters, "DurationSpec", {"Duration"});
    ktAddRow(sheet, parameters, {"CentralWavelength", ktMicronsString});
    sheet.AddSubheader("Grid");
    ktAddRows(sheet, parameters, {{"GridType", "", "Match lattice;Square"}, {"GridSpacing", ktMicronsString}});
    sheet.AddSubheader("Boundaries");
    ktAddRows(sheet, parameters,
              {{"PmlThickness", "cells"},
               {"PmlStructure", "", "Match edges of device;Extend structure"},
               {"PmlFactor"},
               {"PmlExponent"},
               {"BoundaryCondition", "", kConditions}});
    AddSidesRow(sheet, parameters);
    sheet.AddSubheader("Materials");
    ktAddRows(sheet, parameters,
              {{"MinWavelength", ktMicronsString},
               {"MaxWavelength", ktMicronsString},
               {"MixingTolerance", "%"},
               {"EpsilonTolerance", "%"},
               {"GradingRixTolerance"},
               {"GradingAlphaTolerance", "1/cm"},
               {"GradingPermeabilityTolerance"},
               {"GradingParamTolerance"}});
    AddMaterialsRow(sheet, parameters.database);
    sheet.AddSubheader("Results");
    AddSensorsRow(sheet, parameters);
    ktAddScannerRow(sheet, &sheet, parameters.scanner);
}

void AddRows(ktPropertyEditor& sheet, ktFDParameters& parameters) {
    constexpr const char* kElectricOrMagnetic = "Electric;Magnetic";
    sheet.AddSubheader("Calculation");
    ktAddRows(sheet, parameters,
              {{"Discretisation", "", "Optimised;Regular"},
               {"Resolution", ktMicronsString},
               {"Priority"},
               {"Wavelength", ktMicronsString}});
    ktAddScannerRow(sheet, &sheet, parameters.scanner);
    sheet.AddSubheader("Boundaries");
    ktAddRows(sheet, parameters,
              {{"BoundaryConditionsLeft", "", kElectricOrMagnetic},
               {"BoundaryConditionsRight", "", kElectricOrMagnetic},
               {"BoundaryConditionsBottom", "", kElectricOrMagnetic},
               {"BoundaryConditionsTop", "", kElectricOrMagnetic},
               {"PmlThicknessLeft", ktMicronsString},
               {"PmlThicknessRight", ktMicronsString},
               {"PmlThicknessBottom", ktMicronsString},
               {"PmlThicknessTop", ktMicronsString}});
}

/// The sheet writes into a copy, whose differences become one statement.
template <class Parameters>
void Edit(FsEditorFrame& frame, ktAppObject* object, const char* title) {
    // Casting to a reference throws std::bad_cast for an object of another type, so a command must
    // name the type that its getter really delivers.
    auto& parameters = dynamic_cast<Parameters&>(*object);
    KTString script;
    {
        // The block ends the lives of sheet, copy and map, in that order, before the statement
        // runs. The sheet has to go first because its rows are bound to variables of the copy.
        // Only the script text is needed afterwards.
        ktCopyMap map;
        const std::unique_ptr<Parameters> copy = ktCopyOf(parameters, map);
        ktPropertyEditor sheet(&frame, title, uiGetDialogPosition());
        AddRows(sheet, *copy);
        // The comparison is passed as a callback because nothing has been entered yet at this
        // point. The copy has differences to report only after the user has worked with the sheet.
        script = ktRunSheet(sheet, parameters, [&] { return parameters.GetChangeScript(*copy, map); });
    }
    // With an empty script nothing reaches the command manager.
    if (!script.Empty()) ktRunStatement(frame.GetCommandManager(), script);
}

}  // namespace

void FsBindCalculationSheets(FsEditorFrame& frame) {
    // The device is asked for when the command runs, not when it is bound, so the sheet opens on
    // the parameters of the device that the frame has at that moment.
    frame.BindCommand(kCmdFDTDParameters, [&frame] {
        Edit<ktFDTDParameters>(frame, frame.GetDevice()->GetFDTDParameters(), "FDTD Parameters");
    });
    frame.BindCommand(kCmdFDParameters, [&frame] {
        Edit<ktFDParameters>(frame, frame.GetDevice()->GetFDParameters(), "Frequency-Domain Parameters");
    });
}
