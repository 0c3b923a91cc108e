#pragma once

class ktPropertyRows;
class ktScannerParameters;
class wxWindow;

/// The row of a sheet that opens the one of the scanner.
void ktAddScannerRow(ktPropertyRows& rows, wxWindow* sheet, ktScannerParameters& scanner);
