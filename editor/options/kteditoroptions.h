#pragma once

// The user's preferences for the editor windows, which last from one run of the program to the next.

#include <wx/colour.h>
#include <wx/pen.h>

#include "common/objects/ktevents.h"
#include "ui/sheets/propertysheet.h"

class wxConfigBase;

/// The directions that a sensor's result offers first. A stored one out of range gives the default.
template <int kDefault, int kLast>
struct ktSensorDirections {
    static constexpr bool IsValid(int code) { return code >= 1 && code <= kLast; }

    int direction = kDefault;
    int refdirection = kDefault;
};
using ktSensorFluxOptions = ktSensorDirections<2, 3>;
using ktModeSensorPowerOptions = ktSensorDirections<1, 2>;

/// A field's name is also its key in the settings file.
struct ktEditorOptions {
    bool sectionViewShowMaterials = true;
    /// The values at the light and the dark end of the three colour scales.
    double rixWhiteLevel = 1, rixBlackLevel = 4;
    double alphaWhiteLevel = 0, alphaBlackLevel = 1250000;
    double permeabilityWhiteLevel = 0, permeabilityBlackLevel = 1250000;
    int animationFramesPerCycle = 32;
    wxColour structureOutline{64, 64, 255};
    /// For vzGetMapScheme.
    int fieldSchemePositive = 0, fieldSchemeNegative = 1;

    ktSensorFluxOptions sensorFlux;
    ktModeSensorPowerOptions modeSensorPower;
};

extern ktEditorOptions EditorOptions;

/// Three groups below the configuration's present path. What is missing or unreadable gets its default.
void ktLoadEditorOptions(wxConfigBase& config);
void ktSaveEditorOptions(wxConfigBase& config);

/// A black level always lies above its white level.
double ktGetRixWhiteLevel();
double ktGetRixBlackLevel();
double ktGetAlphaWhiteLevel();
double ktGetAlphaBlackLevel();
double ktGetPermeabilityWhiteLevel();
double ktGetPermeabilityBlackLevel();

wxPen ktMakeStructureOutlinePen();

/// Raises KTEVT_FIELD_SCHEME_CHANGED, without data.
ktEventSource& ktGetEditorOptionsEvents();
extern const int KTEVT_FIELD_SCHEME_CHANGED;

/// Edits EditorOptions itself.
class ktEditorOptionsDialog : public ktPropertyEditor {
public:
    ktEditorOptionsDialog(wxWindow* parent, const wxPoint& position);
};
