#include "editor/options/circuitsettings.h"

CircuitDefaults CircuitSettings;
