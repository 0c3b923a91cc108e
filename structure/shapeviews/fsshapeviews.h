#pragma once

class UICObjectEditor;
class uiCanvas;

/// Tells uiObjectFactory the views of the shapes and of the device reference. A second call does nothing.
void FsRegisterShapeViews();
/// Lets the tool move and reshape these views on that canvas.
void FsAssociateShapeEditor(uiCanvas& canvas, UICObjectEditor* editor);
