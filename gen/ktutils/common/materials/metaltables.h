#pragma once

class CSpline;

enum class MetalTable { aluminium, aluminium2, gold, platinum, silver, tungsten, nickel, silicon };

/// Measured optical constants against the wavelength in um. Curve 1 is the refractive index; curve 2 is the extinction
/// coefficient, but for silicon the absorption per cm.
const CSpline& GetMetalTable(MetalTable table);
