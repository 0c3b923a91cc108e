#pragma once

// What a structure's window needs to show instruments.

class FsEditorFrame;
class UICObjectEditor;
class uiCanvas;

/// Tells uiObjectFactory the views, and fills their right-click menus. A second call does nothing.
void FsRegisterInstrumentViews(FsEditorFrame& frame);
/// Lets the tool move and stretch these views on that canvas.
void FsAssociateInstrumentEditor(uiCanvas& canvas, UICObjectEditor* editor);
/// The commands of those menus.
void FsBindInstrumentCommands(FsEditorFrame& frame);
