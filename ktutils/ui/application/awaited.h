#pragma once

// Lets the library load until the main window and the script manager have arrived; it goes when they have.
asm(R"(
.weak _ZTI17ktTreeViewManager, _ZTI17ktNodeViewManager, _ZTI15ktScriptManager
.weak _ZN5ktApp13CreateWindowsEP7wxFrame, _ZN5ktApp13CreateMenuBarEv, _ZN5ktApp14CreateTreeCtrlEP8wxWindow
.weak _ZN5ktApp14CreateNotebookEP8wxWindow, _ZN5ktApp15CreateListBoxesEP8wxWindow, _ZN5ktApp16CreateMainWindowEP7wxFrame
)");
