#pragma once

class FsEditorFrame;

/// Open the sheets of the document's calculation parameters.
inline constexpr int kCmdFDTDParameters = 418;
inline constexpr int kCmdFDParameters = 419;

/// Gives a structure's window these commands.
void FsBindCalculationSheets(FsEditorFrame& frame);
