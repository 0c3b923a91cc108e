/*
 * Declares the views of the sensors, which refine uiInstrument by answering its questions about
 * colour, marks and turning. A class that does not override a question keeps the answer of its
 * base, so uiModeSensorZX has the direction mark of uiSensorZX, and uiBoxSensor shows no direction
 * at all.
 */
#pragma once

#include "structure/instrumentviews/uiinstrument.h"

/// Red; the reference sensor is brighter.
class uiSensor : public uiInstrument {
    KT_DECLARE_CLASS(uiSensor)
public:
    wxColour GetColour() const override;
    wxColour GetOutlineColour() const override;
};

class uiSensorZX : public uiSensor {
    KT_DECLARE_CLASS(uiSensorZX)
public:
    // Gives an arrowhead on a line along x and depth marks on the sides of an area.
    bool ShowsDirection() const override { return true; }
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
};

class uiModeSensorZX : public uiSensorZX {
    KT_DECLARE_CLASS(uiModeSensorZX)
public:
    bool HasEndTicks() const override { return true; }
    // Takes back the turning that uiInstrument allows for a line along x.
    bool CanRotate() const override { return false; }
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
};

class uiSensorY : public uiSensor {
    KT_DECLARE_CLASS(uiSensorY)
public:
    bool ShowsDirection() const override { return true; }
    // Chooses between dot and cross in the depth marks that ShowsDirection switches on.
    int GetYDirection() const override;
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;
};

/// Short lines inwards from its corners tell it from a flat sensor.
class uiBoxSensor : public uiSensor {
    KT_DECLARE_CLASS(uiBoxSensor)
public:
    void Draw(uiDrawOptions& options) override;
    void DrawSelection(uiDrawOptions& options) override;
    bool CanRotate() const override { return false; }
    std::unique_ptr<ktPropertyEditor> CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject& copy) override;

private:
    // Shared by Draw and DrawSelection; it does nothing in a section or for a shape that is not an
    // area.
    void DrawCornerMarks(uiDrawOptions& options) const;
};
