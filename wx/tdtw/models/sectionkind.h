#pragma once

/// What the engine simulates in a waveguide section.
enum SectionKind : int {
    kPassiveSection = 0,
    kGainSection = 1,
    kEAModulatorSection = 2,
    kDispersiveSection = 3,
    kSimpleModulatorSection = 4,
};
