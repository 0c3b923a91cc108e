#pragma once

#include "editor/document/ktdevice.h"

/// As it stands in the names of commands, such as "showfieldlayer".
constexpr const char* ktGetOverlayName(ktOverlay overlay) {
    switch (overlay) {
        case ktOverlay::kComputational: return "computational";
        case ktOverlay::kInstrument: return "instrument";
        case ktOverlay::kConstraint: return "constraint";
        case ktOverlay::kSection: return "section";
        case ktOverlay::kStructure: return "structure";
        case ktOverlay::kField: return "field";
        case ktOverlay::kCarrier: return "carrier";
    }
    return "";
}
