/*
 * Maps the role of an ink to a colour for the current theme. The theme is asked on each call, so a
 * colour fetched anew follows a change of theme, while one that a caller stores does not.
 */
#include "structure/instrumentviews/instrumentcolours.h"

#include "ui/toolkit/theme.h"

wxColour uiGetInstrumentColour(uiInstrumentInk ink) {
    const bool dark = ktIsDarkTheme();
    switch (ink) {
        case uiInstrumentInk::kSensor: return dark ? wxColour(184, 84, 84) : wxColour(128, 0, 0);
        case uiInstrumentInk::kReferenceSensor: return dark ? wxColour(255, 56, 48) : wxColour(224, 0, 0);
        case uiInstrumentInk::kSensorOutline: return {255, 0, 0};
        case uiInstrumentInk::kExcitor: return dark ? wxColour(255, 255, 0) : wxColour(232, 176, 0);
        case uiInstrumentInk::kImportedMode: return dark ? wxColour(160, 160, 32) : wxColour(128, 128, 0);
        case uiInstrumentInk::kExcitorOutline: return {255, 255, 0};
        case uiInstrumentInk::kSource: return dark ? wxColour(56, 184, 88) : wxColour(0, 128, 0);
        case uiInstrumentInk::kSourceOutline: return {0, 255, 0};
    }
    // Each enumerator returns from its case, so this is reached just for a value outside the
    // enumeration and yields an invalid wxColour.
    return {};
}
