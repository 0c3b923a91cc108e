/*
 * Declares the property sheets of the sensors as a class tree, with ktSensorPropEditor holding the
 * rows that the others share. A sheet is constructed with a reference to its own kind of sensor,
 * and its AddRows override extends the inherited rows.
 */
#pragma once

#include "structure/instrumentsheets/ktinstrumentsheet.h"

class ktBoxSensor;
class ktModeSensorZX;
class ktSensor;
class ktSensorY;
class ktSensorZX;

class ktSensorPropEditor : public ktInstrumentPropEditor {
public:
    ktSensorPropEditor(wxWindow* parent, const wxPoint& position, ktSensor& sensor);

protected:
    void AddRows() override;
};

/* Adds no rows of its own and so shows those of ktSensorPropEditor; it is also the base of the
   mode sensor's sheet. */
class ktSensorZXPropEditor : public ktSensorPropEditor {
public:
    ktSensorZXPropEditor(wxWindow* parent, const wxPoint& position, ktSensorZX& sensor);
};

class ktModeSensorZXPropEditor : public ktSensorZXPropEditor {
public:
    ktModeSensorZXPropEditor(wxWindow* parent, const wxPoint& position, ktModeSensorZX& sensor);

protected:
    void AddRows() override;
};

class ktSensorYPropEditor : public ktSensorPropEditor {
public:
    ktSensorYPropEditor(wxWindow* parent, const wxPoint& position, ktSensorY& sensor);

protected:
    void AddRows() override;
};

class ktBoxSensorPropEditor : public ktSensorPropEditor {
public:
    ktBoxSensorPropEditor(wxWindow* parent, const wxPoint& position, ktBoxSensor& sensor);

protected:
    void AddRows() override;
};
