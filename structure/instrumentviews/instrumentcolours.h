#pragma once

#include <wx/colour.h>

/// Sensors are red, excitors yellow and electrical sources green, each in a shade that reads on the theme's sheet.
/// Outlines lie over an overlay, whose colours do not follow the theme.
enum class uiInstrumentInk {
    kSensor,
    kReferenceSensor,
    kSensorOutline,
    kExcitor,
    kImportedMode,
    kExcitorOutline,
    kSource,
    kSourceOutline,
};

wxColour uiGetInstrumentColour(uiInstrumentInk ink);
