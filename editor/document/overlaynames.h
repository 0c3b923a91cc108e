#pragma once

#include "editor/document/ktdevice.h"

/// As it stands in the names of commands, such as "showfieldlayer".
constexpr const char* ktGetOverlayName(ktOverlay overlay) {
    constexpr const char* kNames[ktNumOverlays] = {"computational", "instrument", "constraint", "section",
                                                   "structure",     "field",      "carrier"};
    return kNames[static_cast<int>(overlay)];
}
