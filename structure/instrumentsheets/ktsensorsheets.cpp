/*
 * Builds the rows of the property sheets for sensors. Each constructor passes the parent window,
 * the position and the sensor on to its base class, and the virtual AddRows then fills the sheet
 * from the top down. An AddRows override of a derived sheet first runs the inherited one and then
 * adds its own subheader and rows, so the order of the calls is the order on the sheet. GetEdited
 * gives the edited object back as its concrete type, which has to match the type the constructor
 * took.
 */
#include "structure/instrumentsheets/ktsensorsheets.h"

#include "structure/instruments/ktsensors.h"

ktSensorPropEditor::ktSensorPropEditor(wxWindow* parent, const wxPoint& position, ktSensor& sensor)
    : ktInstrumentPropEditor(parent, position, sensor) {}

void ktSensorPropEditor::AddRows() {
    auto& sensor = GetEdited<ktSensor>();
    AddProp("Name", "name of the sensor", sensor.name, "");
    AddSubheader("Transform");
    AddChoice("TransformType", "type of the transform from TD to FD - Discrete Fourier Transform or Running Transform",
              sensor.transformType, "DFT;Running Transform");
    // The general instrument rows come last here, so whatever a derived sheet adds after calling
    // this method lands below them.
    ktInstrumentPropEditor::AddRows();
}

ktSensorZXPropEditor::ktSensorZXPropEditor(wxWindow* parent, const wxPoint& position, ktSensorZX& sensor)
    : ktSensorPropEditor(parent, position, sensor) {}

ktModeSensorZXPropEditor::ktModeSensorZXPropEditor(wxWindow* parent, const wxPoint& position, ktModeSensorZX& sensor)
    : ktSensorZXPropEditor(parent, position, sensor) {}

void ktModeSensorZXPropEditor::AddRows() {
    auto& sensor = GetEdited<ktModeSensorZX>();
    // ktSensorZXPropEditor has no AddRows of its own, so this runs the one of ktSensorPropEditor.
    ktSensorZXPropEditor::AddRows();
    AddSubheader("Mode Sensor");
    AddWavelength("nominal wavelength", sensor.wavelength);
    AddModeRows(sensor.mode, sensor.polarisation, &sensor.numModes, "sensor");
}

ktSensorYPropEditor::ktSensorYPropEditor(wxWindow* parent, const wxPoint& position, ktSensorY& sensor)
    : ktSensorPropEditor(parent, position, sensor) {}

void ktSensorYPropEditor::AddRows() {
    ktSensorPropEditor::AddRows();
    AddSubheader("Sensor");
    AddProp("Upward", "sensor upward (i.e. in the positive y-direction) or downward (i.e. in the negative y-direction)",
            GetEdited<ktSensorY>().upward);
}

ktBoxSensorPropEditor::ktBoxSensorPropEditor(wxWindow* parent, const wxPoint& position, ktBoxSensor& sensor)
    : ktSensorPropEditor(parent, position, sensor) {}

void ktBoxSensorPropEditor::AddRows() {
    auto& sensor = GetEdited<ktBoxSensor>();
    ktSensorPropEditor::AddRows();
    AddSubheader("Mode Volume");
    // Kept because the rule below needs the row of the switch, not just the field behind it.
    const Row* enabled =
        AddProp("VolEnable", "switch to turn on or off generating sensor data for mode volume", sensor.volEnable);
    Row* range = AddProp(
        "VolTimeRange",
        "range in percent of the last portion of the runtime over which that mode volume data would be gathered",
        sensor.volTimeRange, "%", "%g");
    Row* weight =
        AddProp("VolRunAvgWgt",
                "weight used in the exponential running averaging of mode energy and maximum mode energy density",
                sensor.volRunAvgWgt, "", "%g");
    // The lambda captures the row and not its value, so each evaluation asks for the current state
    // of the tick box. Range and weight can be edited while it is ticked.
    rules_.EditableWhen({range, weight}, [enabled] { return ktIsTicked(enabled); });
}
